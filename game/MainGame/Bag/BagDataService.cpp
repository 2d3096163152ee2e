/*
 * Keeps the bag in step with the server and sends the use of items. Whole lists come through
 * FetchAuthority or ApplyPreloaded; in between, facts patch single quantities at once and ask for
 * a fetch to confirm them. SendUse does not touch the cache itself but publishes its result as
 * facts, which OnInventoryChanged applies like those from elsewhere. The Reconcile functions fetch
 * anew what a command with a lost answer may have changed.
 */
#include "MainGame/Bag/BagDataService.h"

#include <algorithm>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "crypto/Crypto.h"

namespace MainGame {
namespace {

// Only a value that clearly grants no time disqualifies a ticket.
bool IsValidUnlimitedEffect(const Json& value) {
    if (const int64_t* seconds = value.AsInteger()) return *seconds > 0;
    // Text is unwrapped when it holds a JSON object, so the text {"seconds":0} fails like the
    // object itself. Text that holds no object proves nothing and passes.
    if (const std::string* text = value.AsText()) {
        std::string error;
        const std::optional<Json> inner = ParseJson(*text, error);
        return !inner || !inner->AsObject() || IsValidUnlimitedEffect(*inner);
    }
    if (!value.AsObject()) return true;
    const Json& seconds = value["seconds"];
    // An object has to name its seconds, as a number or as text: "1800" passes, while 0 and a
    // missing value fail. Unreadable text fails too, because an empty optional is never greater
    // than 0.
    return seconds.HasValue() && ParseInt(seconds.AsText() ? *seconds.AsText() : seconds.Print()) > 0;
}

bool IsTicket(const InventoryItemModel& row, std::string_view effectType) {
    // The known code or id is enough by itself. The effect's value is checked just for rows that
    // are recognised by their effect type.
    return Trim(row.itemCode) == BagDataService::UnlimitedEnergyTicketItemCode ||
           row.itemId == BagDataService::UnlimitedEnergyTicketItemId ||
           (EqualsIgnoreCase(row.effectType, effectType) && IsValidUnlimitedEffect(row.effectValue));
}

}  // namespace

BagDataService& BagDataService::Current() {
    return Application::Current().Service<BagDataService>();
}

BagDataService::BagDataService()
    : CachedDataService("BagDataService", BagDataCache::Current(),
                        {.order = FetchPolicy::Order::CacheQueuedStarter, .isDebounced = true}) {
    On(&BagDataService::OnInventoryChanged);
    On(&BagDataService::OnTrainingSelected);
    OnInvalidated(DomainId::Bag, "背包域", "触发权威对账", [this] { NotifyMutation(); });
}

// ---- What it holds

std::optional<int32_t> BagDataService::TryGetQty(std::string_view itemCode) const {
    if (!cache.IsLoaded() || itemCode.empty()) return std::nullopt;
    return cache.GetQty(itemCode);
}

bool BagDataService::HasItem(std::string_view itemCode, int32_t minimum) const {
    // An empty optional compares as less than any number, so a bag that is not loaded gives false
    // even for a minimum of 0.
    return TryGetQty(itemCode) >= minimum;
}

bool BagDataService::HasItemWithPrefix(std::string_view prefix) const {
    const auto fits = [&](const auto& row) { return IsUsableInventoryRow(row) && row.itemCode.starts_with(prefix); };
    return cache.IsLoaded() && !prefix.empty() && std::ranges::any_of(cache.GetAll(), fits);
}

std::vector<InventoryItemModel> BagDataService::ScanUnlimitedEnergyTickets(std::string_view effectType) const {
    std::vector<InventoryItemModel> tickets;
    if (!cache.IsLoaded()) return tickets;
    // Callers pass an empty type to mean the default one, as GetUnlimitedEnergyTicketCount does.
    if (effectType.empty()) effectType = DefaultUnlimitedEnergyEffectType;
    for (const InventoryItemModel& row : cache.GetAll())
        if (IsUsableInventoryRow(row) && IsTicket(row, effectType)) tickets.push_back(row);
    return tickets;
}

std::optional<InventoryItemModel> BagDataService::TryGetUnlimitedEnergyTicket(std::string_view effectType) const {
    const std::vector<InventoryItemModel> tickets = ScanUnlimitedEnergyTickets(effectType);
    if (tickets.empty()) return std::nullopt;
    // Codes are compared as text, which matches the order of the numbers as long as they have the
    // same length. The check above is needed because an empty list has no element to dereference.
    return *std::ranges::min_element(tickets, {}, &InventoryItemModel::itemCode);
}

int32_t BagDataService::GetUnlimitedEnergyTicketCount() const {
    int32_t total = 0;
    for (const InventoryItemModel& ticket : ScanUnlimitedEnergyTickets({})) total += ticket.quantity;
    return total;
}

// ---- The server's word

TaskOf<bool> BagDataService::FetchAuthority() {
    auto rows =
        co_await Ask("创建 API Hub 失败（保留旧缓存）: ", [](auto& hub) { return hub.inventory.GetInventory(); });
    // A failed fetch leaves before ReplaceAll, so the old rows stay on show.
    if (!Received(rows, "获取背包失败（保留旧缓存）: ")) co_return false;
    Log::Info("{}权威对账完成: itemCount={}", LogPrefix, rows.data->size());
    cache.ReplaceAll(std::move(*rows.data));
    co_return true;
}

void BagDataService::ApplyPreloaded(std::vector<InventoryItemModel> rows) {
    InitializeForSession();
    Log::Info("{}预加载回填完成: itemCount={}", LogPrefix, rows.size());
    cache.ReplaceAll(std::move(rows));
    MarkApplied();
}

void BagDataService::PatchQuantity(const std::string& itemCode, int32_t quantity) {
    Supersede();
    cache.SetQty(itemCode, quantity);
}

void BagDataService::OnInventoryChanged(const InventoryChangedFact& fact) {
    // Without a code or a quantity there is nothing to patch, and just a fetch can tell what has
    // changed. With both, the patch shows the new number at once and the fetch can follow at the
    // usual pace.
    if (fact.itemCode.empty() || !fact.quantity) return NotifyMutationImmediate();
    PatchQuantity(fact.itemCode, *fact.quantity);
    NotifyMutation();
}

void BagDataService::OnTrainingSelected(const TrainingSelectedFact& fact) {
    if (fact.remainQuantity) PatchQuantity(fact.itemCode, *fact.remainQuantity);
    NotifyMutation();
}

// ---- Using items

Command<UseConsumableResultModel> BagDataService::UseConsumable(const std::string& itemCode, int32_t useCount) {
    return uses.Run(SendUse(itemCode, useCount));
}

// The code is taken by value: UseConsumable gets a reference, and the caller's string may be gone
// while this coroutine is still waiting.
CommandTask<UseConsumableResultModel> BagDataService::SendUse(std::string itemCode, int32_t useCount) {
    if (itemCode.empty()) co_return NotSent("道具编码为空");
    // Made once, outside the lambda, so that a repeated request carries the same id and the server
    // can tell it from a second use.
    const std::string id = "use_" + crypto::NewUuid();
    auto used = co_await AskUntilKnown("创建 API Hub 失败（道具使用·字符串编码）: ",
                                       [&](auto& hub) { return hub.inventory.UseConsumable(itemCode, useCount, id); },
                                       {.twice = Twice::IsAnswered, .refetch = ReconcileUse});
    if (!used) {
        if (used.errorMessage.empty()) used.errorMessage = GetText("使用失败");
        co_return used;
    }
    // The use succeeded but brought no result. One is made up from the request and the quantity
    // now in the cache, and no facts are published from it.
    if (!used.data) {
        used.data = {.itemCode = itemCode, .usedCount = useCount, .remainQuantity = cache.GetQty(itemCode)};
        co_return used;
    }
    const UseConsumableResultModel& result = *used.data;
    // An empty code in the result is replaced by the one that was sent, since OnInventoryChanged
    // would take a fact without a code as a reason to fetch everything. Remaining seconds that are
    // missing or 0 become nullopt, so no LifeChangedFact goes out.
    ReportConsumableUsed(result.itemCode.empty() ? itemCode : result.itemCode, result.remainQuantity,
                         result.lifeRemainingSeconds > 0 ? result.lifeRemainingSeconds : std::nullopt);
    if (!result.effects.unlimitedUntil.empty()) EnergyServiceAccessor::Settle();
    co_return used;
}

void BagDataService::ReportConsumableUsed(const std::string& itemCode, int32_t remainQuantity,
                                          std::optional<int32_t> lifeRemainingSeconds) {
    PublishFact(InventoryChangedFact{.itemCode = itemCode, .quantity = remainQuantity});
    if (lifeRemainingSeconds) PublishFact(LifeChangedFact{.lifeRemainingSeconds = *lifeRemainingSeconds});
}

Task AnnounceRewards(std::vector<GrantedReward> rewards) {
    // The fact is left empty on purpose of its effect: with no code and no quantity,
    // OnInventoryChanged fetches the whole bag instead of patching one item.
    if (!rewards.empty()) PublishFact(InventoryChangedFact());
    if (std::ranges::any_of(rewards, UserProfileRefresher::IsCurrencyCode, &GrantedReward::itemCode))
        co_await UserProfileRefresher::Refresh();
}

std::vector<GrantedReward> AsGranted(const std::vector<RewardItem>& promised) {
    std::vector<GrantedReward> granted;
    for (const RewardItem& reward : promised) granted.push_back({reward.itemCode, reward.quantity, reward.rewardKind});
    return granted;
}

TaskOf<bool> ReconcileBelongingsAnd(AuthorityFetch& domain) {
    const Answer<bool> belongings =
        BagDataService::Current().Run(ReconcileBelongings());  // together: each may take 10 s
    // Both results are awaited before they are combined. Two co_awaits joined by && would skip the
    // second after a first false, and the caller would go on before the belongings are known.
    const bool hasDomain = co_await domain.Reconcile();
    const bool hasBelongings = co_await belongings;
    co_return hasDomain&& hasBelongings;
}

TaskOf<bool> ReconcileBelongings() {
    // Started before the bag and awaited after it, so that the two requests overlap.
    const Answer<bool> profile = UserProfileRefresher::Refresh();
    const bool hasBag = co_await BagDataService::Current().Reconcile();
    const bool hasProfile = co_await profile;
    co_return hasBag&& hasProfile;
}

// The energy comes last: its view counts the tickets in the bag.
TaskOf<bool> ReconcileUse() {
    const bool isSure = co_await ReconcileBelongings();
    EnergyServiceAccessor::Settle();
    // Speaks for the bag and the profile alone. The energy is settled even when they failed, and
    // its outcome is not part of the result.
    co_return isSure;
}

}  // namespace MainGame
