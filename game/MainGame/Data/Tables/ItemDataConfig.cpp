/*
 * Reads the item table from XML and finds its entries by code. Apply builds a new map from the
 * rows and puts it in place only when it holds at least one entry; otherwise it logs an error and
 * returns false, and the entries stay as they were. Lookups bring their key into the form of the
 * stored one first: text is trimmed, a number padded.
 */
#include "MainGame/Data/Tables/ItemDataConfig.h"

#include <pugixml.hpp>

#include "core/Application.h"
#include "core/Format.h"
#include "core/Log.h"
#include "core/Unicode.h"

namespace MainGame {

ItemDataConfig& ItemDataConfig::Instance() {
    return Application::Current().Service<ItemDataConfig>();
}

const ItemDataConfig::Entry* ItemDataConfig::TryGetByCode(std::string_view code) const {
    const auto found = entries.find(std::string(Trim(code)));
    return found == entries.end() ? nullptr : &found->second;
}

// Codes keep their leading zeros, so 3301 is looked up as "03301".
const ItemDataConfig::Entry* ItemDataConfig::TryGet(int32_t itemCode) const {
    return TryGetByCode(Format("{0:D5}", itemCode));
}

bool ItemDataConfig::Apply(const Roots& roots) {
    const pugi::xml_node section = roots.front().child("ItemData");
    if (!section)
        return Log::Error("[ItemDataConfig] {} 缺少 ItemData 节点，道具数据不可用", DataConfig::ItemData), false;
    const DataManager& data = DataManager::GetInstance();
    std::unordered_map<std::string, Entry> made;
    int skipped = 0;
    for (const pugi::xml_node row : section.children("info")) {
        const auto text = [&](const char* name) { return std::string(Trim(row.attribute(name).value())); };
        // Oddities do not cost a row its place: an ItemID that is no number becomes 0. ShowInShop
        // is compared untrimmed, unlike the other fields, so " 1" counts as false.
        Entry entry{.code = text("ItemCode"),
                    .itemId = ParseInt(text("ItemID")).value_or(0),
                    .name = data.LocalizeDisplay(text("ItemName")),
                    .iconName = text("ItemIcon"),
                    .description = data.LocalizeDisplay(text("About")),
                    .rarity = text("Rarity"),
                    .obtainPath = text("HowToObtain"),
                    .showInShop = std::string_view(row.attribute("ShowInShop").value()) == "1"};
        if (entry.code.empty()) {
            ++skipped;
            continue;
        }
        // The later row replaces the earlier one whole. Nothing is merged, so a name that only the
        // first row had is gone.
        if (made.contains(entry.code))
            Log::Warning("[ItemDataConfig] 道具代码 ItemCode={} 重复配置，后者覆盖前者", entry.code);
        const std::string code = entry.code;
        made[code] = std::move(entry);
    }
    if (made.empty())
        return Log::Error(
                   "[ItemDataConfig] {} 未解析到任何道具条目，道具数据不可用（核对 XML 属性名：期望 "
                   "ItemCode/ItemID/ItemName/ItemIcon/About/Rarity/HowToObtain/ShowInShop）",
                   DataConfig::ItemData),
               false;
    // Pointers from TryGet and TryGetByCode lead into the old rows and must not be kept across
    // this.
    entries = std::move(made);
    Log::Info("[ItemDataConfig] 道具数据表就绪: {} 条{}", entries.size(),
              skipped ? Format("，跳过无 ItemCode 行 {0} 条", skipped) : "");
    return true;
}

}  // namespace MainGame
