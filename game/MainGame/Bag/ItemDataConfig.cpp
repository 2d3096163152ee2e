/*
 * Turns the XML item table into rows keyed by item code and answers look-ups on them. Apply fills
 * a separate map and moves it into place only when at least one row carried a code, so a failing
 * document does not touch the entries. Look-ups by number are padded to text first and then take
 * the same path as those by code.
 */
#include "MainGame/Bag/ItemDataConfig.h"

#include "MainGame/Core/Tables/TableRow.h"
#include "core/formats/Unicode.h"

namespace MainGame {

ItemDataConfig::ItemDataConfig()
    : Table({.name = "ItemDataConfig",
             .configNames = {DataConfig::ItemData},
             .required = 0,
             .keepsTranslations = true,
             .prefersFile = true}) {}

const ItemDataConfig::Entry* ItemDataConfig::TryGetByCode(std::string_view code) const {
    return FindRow(entries, Trim(code));
}

const ItemDataConfig::Entry* ItemDataConfig::TryGet(int32_t itemCode) const {
    // The keys are text with leading zeros, so 3301 has to become "03301" to match.
    return TryGetByCode(Format("{0:D5}", itemCode));
}

std::optional<std::string> ItemDataConfig::Text(int32_t itemCode, std::string Entry::* column) const {
    // An absent row and an empty column both give nullopt, so a caller never receives an empty
    // string.
    const Entry* entry = TryGet(itemCode);
    return entry && !(entry->*column).empty() ? std::optional(entry->*column) : std::nullopt;
}

bool ItemDataConfig::Apply(const Roots& roots) {
    const pugi::xml_node section = roots.front().child("ItemData");
    if (!section) {
        Error(Format("{0} 缺少 ItemData 节点，道具数据不可用", DataConfig::ItemData));
        return false;
    }
    RowsBy<std::string, Entry> made;
    int skipped = 0;
    for (const TableRow& row : RowsOf(section)) {
        const Entry entry{.code = row.Trimmed("ItemCode"),
                          .itemId = row.Int("ItemID"),
                          .name = LocalizeDisplay(row.Trimmed("ItemName")),
                          .iconName = row.Trimmed("ItemIcon"),
                          .description = LocalizeDisplay(row.Trimmed("About")),
                          .rarity = row.Trimmed("Rarity"),
                          .obtainPath = row.Trimmed("HowToObtain"),
                          .showInShop = row.Text("ShowInShop") == "1"};
        // A row without a code could never be looked up, so it is only counted for the closing log
        // line. For a repeated code insert_or_assign returns false in `second` and keeps the later
        // row.
        if (entry.code.empty())
            ++skipped;
        else if (!made.insert_or_assign(entry.code, entry).second)
            Warn(Format("道具代码 ItemCode={0} 重复配置，后者覆盖前者", entry.code));
    }
    if (made.empty()) {
        Error(
            Format("{0} 未解析到任何道具条目，道具数据不可用（核对 XML 属性名：期望 "
                   "ItemCode/ItemID/ItemName/ItemIcon/About/Rarity/HowToObtain/ShowInShop）",
                   DataConfig::ItemData));
        return false;
    }
    // This replaces the rows that earlier look-ups pointed to, so an Entry pointer must not be
    // kept across a reload.
    entries = std::move(made);
    Info(Format("道具数据表就绪: {0} 条{1}", entries.size(),
                skipped ? Format("，跳过无 ItemCode 行 {0} 条", skipped) : ""));
    return true;
}

}  // namespace MainGame
