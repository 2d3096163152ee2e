/*
 * Answers whether an item code stands in one of two configured lists: items kept out of the bag,
 * and items whose gain gets its own show. Matching is exact, so both lists go through
 * ReportBadCodes when loaded, which logs unusable entries but removes none. BagHiddenItems asks
 * the packaged list and remembers which codes it has logged, until Reset.
 */
#include "MainGame/Bag/ItemLists.h"

#include <algorithm>

#include "MainGame/Core/FirstWith.h"
#include "ReZazerove/ConfigRegistry.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(BagHiddenItemConfigSO, GetRareItemTableSO)

// Codes are compared as they are written, so one with a blank would never match.
static void ReportBadCodes(std::string_view path, const std::vector<std::string>& codes) {
    // "Config/GetRareItemTable" gives "GetRareItemTable". Without a slash rfind returns npos, and
    // npos + 1 wraps to 0, which keeps the whole path.
    const std::string_view list = path.substr(path.rfind('/') + 1);
    std::set<std::string_view> seen;
    for (size_t index = 0; index < codes.size(); ++index) {
        const std::string& code = codes[index];
        if (IsBlank(code))
            Log::Error("[{}] 第 {} 条 itemCode 为空，已忽略（{}）", list, index, list);
        else if (Trim(code) != code)
            Log::Error("[{}] itemCode 含首尾空白：\"{}\"，与运行时值失配，请去掉（{}）", list, code, list);
        else if (!seen.insert(code).second)
            Log::Error("[{}] itemCode 重复登记：{}，请删掉多余条目（{}）", list, code, list);
    }
}

bool BagHiddenItemConfigSO::IsHidden(std::string_view itemCode) const {
    // Blank codes are turned away first, since a blank entry left in the list would otherwise
    // match them.
    return !IsBlank(itemCode) && FirstWith(entries, &Entry::itemCode, itemCode);
}

void BagHiddenItemConfigSO::OnLoaded() const {
    std::vector<std::string> codes;
    for (const Entry& entry : entries) codes.push_back(entry.itemCode);
    ReportBadCodes(ResourcesPath, codes);
}

bool BagHiddenItems::IsHidden(std::string_view itemCode) {
    if (itemCode.empty()) return false;
    const auto config = ConfigRegistry::Get<BagHiddenItemConfigSO>(BagHiddenItemConfigSO::ResourcesPath);
    // Without the list nothing is hidden, so a failed load shows too much rather than too little.
    if (!config || !config->IsHidden(itemCode)) return false;
    if (Application::Current().Service<BagHiddenItems>().logged.emplace(itemCode).second)
        Log::Info("[BagHiddenItems] 背包隐藏生效：{}（仅不渲染，持有量不受影响）", itemCode);
    return true;
}

void BagHiddenItems::Reset() {
    Application::Current().Service<BagHiddenItems>().logged.clear();
}

bool GetRareItemTableSO::Contains(std::string_view itemCode) const {
    return !IsBlank(itemCode) && std::ranges::find(itemCodes, itemCode) != itemCodes.end();
}

void GetRareItemTableSO::OnLoaded() const {
    ReportBadCodes(ResourcesPath, itemCodes);
}

}  // namespace MainGame
