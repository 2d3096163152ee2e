/*
 * Replaces the group count shown for chosen items with one from a local table. Resolve looks the
 * item up in an index that is built from the entries at first use, and falls back to the server's
 * count. What it returns is for display, and each item's override is logged once until Reset.
 */
#include "MainGame/Shop/ShopQuantityOverrideSO.h"

#include <set>

#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {
namespace {

std::set<std::string>& LoggedOverrides() {
    // A type of its own gives this set its own place among the application's services.
    struct Logged : std::set<std::string> {};
    return Application::Current().Service<Logged>();
}

}  // namespace

std::optional<int32_t> ShopQuantityOverrideSO::TryGetQuantity(std::string_view itemCode) const {
    if (itemCode.empty()) return std::nullopt;
    // Built once, so entries changed after the first lookup have no effect.
    if (!index) index = BuildIndex();
    const auto found = index->find(itemCode);
    return found == index->end() ? std::nullopt : std::optional(found->second);
}

ShopQuantityOverrideSO::Index ShopQuantityOverrideSO::BuildIndex() const {
    Index quantities;
    for (size_t place = 0; place < entries.size(); ++place) {
        const auto& [itemCode, quantity] = entries[place];
        if (itemCode.empty())
            Log::Error("[ShopQuantityOverride] 第 {} 条覆盖缺少 itemCode，已忽略（{}）", place, ResourcesPath);
        else if (quantity < 1)
            Log::Error("[ShopQuantityOverride] 覆盖数量非法：{} → {}，须 ≥1；该条已忽略（按服务端数量展示）", itemCode,
                       quantity);
        else if (!quantities.insert_or_assign(itemCode, quantity).second)
            Log::Error("[ShopQuantityOverride] itemCode 重复登记：{}，以最后一条为准（请删掉多余条目）", itemCode);
    }
    return quantities;
}

int32_t ShopQuantityOverrides::Resolve(const ShopQuantityOverrideSO* table, const std::string& itemCode,
                                       int32_t remoteQuantity) {
    const int32_t shown = table ? table->TryGetQuantity(itemCode).value_or(remoteQuantity) : remoteQuantity;
    // An override equal to the server's count changes nothing and is not logged.
    if (shown != remoteQuantity && LoggedOverrides().insert(itemCode).second)
        Log::Info(
            "[ShopQuantityOverrides] 覆盖生效：{} 远程每份数量={} → 本地展示={}（只改展示，实际发货仍由服务端决定）",
            itemCode, remoteQuantity, shown);
    return shown;
}

void ShopQuantityOverrides::Reset() {
    LoggedOverrides().clear();
}

}  // namespace MainGame
