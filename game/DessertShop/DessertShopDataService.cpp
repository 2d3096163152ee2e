/*
 * Sends the shop's commands to the server and keeps the cached status in step with the answers.
 * Each command takes a slot in stock or growth, and its Send coroutine hands AskUntilKnown a way
 * to judge a lost answer from the state read afresh. Sales, batches, upgrades and expansions first
 * wait for a loaded status, because they compare a value noted before the request with the one
 * found afterwards. A success is written into the cache, and a new status is fetched where the
 * answer alone does not settle everything.
 */
#include "DessertShop/DessertShopDataService.h"

#include "DessertShop/DessertShopServerApi.h"
#include "DessertShop/Rules/Desserts.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Profile/UserDataService.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace DessertShop {

namespace {
constexpr std::string_view NoHub = "后端未就绪: ";

// Resolved anew inside the lambda of each request, so the service holds no connection of its own.
DessertShopServerApi Server() {
    return DessertShopServerApi::CreateFromContainer();
}

// A refusal has a window in the shop, which leads out of it; a lost line leads nobody out.
std::string OnlyTheLine(const ServerRequestContext& failure) {
    return failure.fate == Fate::Refused ? "" : failure.errorMessage;
}
// It has a window, too.
std::string Nothing(const ServerRequestContext&) {
    return "";
}
}  // namespace

// ---- The cache

DessertShopDataCache& DessertShopDataCache::Current() {
    return Application::Current().Service<DessertShopDataCache>();
}

int32_t DessertShopDataCache::Stock(const std::string& toolCode) const {
    // A tool that the status does not name counts as 0. Looking it up with find keeps a mere
    // question from adding an entry, which operator[] would do.
    const auto found = status.toolProductQuantities.find(toolCode);
    return found == status.toolProductQuantities.end() ? 0 : found->second;
}

DessertShopDataService& DessertShopDataService::Current() {
    return Application::Current().Service<DessertShopDataService>();
}

DessertShopDataService::DessertShopDataService()
    : CachedDataService("DessertShopManager", DessertShopDataCache::Current(), {}) {}

TaskOf<bool> DessertShopDataService::FetchAuthority() {
    auto status = co_await Ask(NoHub, [](auto&) { return Server().GetManagementStatus(); });
    if (!Received(status, "获取经营态失败: ")) co_return false;
    // The whole status is replaced, so whatever SetStock, SetLevel or SetClaimed wrote into the
    // old one is gone. After a failed request neither the cache nor the count is touched.
    cache.Apply(std::move(*status.data));
    ++statuses;
    co_return true;
}

// hasHappened has to read the cache when it is called, not when it is made: it judges the state
// after the refetch. The callers therefore capture only the earlier value by copy.
IfLost DessertShopDataService::StateTellsBy(std::function<bool()> hasHappened, Twice twice) {
    return {.twice = twice,
            .refetch = [this] { return ReconcileBelongingsAnd(*this); },
            .hasHappened = std::move(hasHappened)};
}

void DessertShopDataService::ReadAgain() {
    // A dirty cache makes KnowsPrices false in DessertShopManager, so no further growth passes
    // CanGrow on outdated prices. TakeStock and SendClaim leave the mark alone, since they change
    // no price.
    cache.MarkDirty();
    Supersede();
    StartFetch();
}

// Who has entered the shop meanwhile has only heard of the status, which may be older than this answer, or newer.
void DessertShopDataService::TakeStock(const std::string& toolCode, int32_t stock, int32_t statusesBefore) {
    cache.SetStock(toolCode, stock);
    Supersede();
    // If the command noted 3 and the count is now 4, a status was applied while it was under way,
    // and the server is asked once more. With 3 on both sides the stock just set stands without
    // another request.
    if (statuses != statusesBefore) StartFetch();
}

// ---- Baking and selling

Command<SellResult> DessertShopDataService::Sell(const std::string& toolCode, int32_t quantity) {
    // Generate uses the same slots with the same key, so IsAwaited(toolCode) holds while either of
    // the two is under way for that tool.
    const auto sale = stock.Run(SendSale(toolCode, quantity), toolCode);
    Tell(sale, {}, {}, OnlyTheLine);  // he may have left the shop by then
    return sale;
}

// The code is taken by value because the coroutine goes on after the caller's string may have
// gone.
CommandTask<SellResult> DessertShopDataService::SendSale(std::string toolCode, int32_t quantity) {
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    // Read after EnsureLoaded, since an empty cache would give 0 and no stock falls below that.
    // With 5 before and 3 in the refetched status, the sale counts as done; with 5 again it does
    // not.
    const int32_t before = cache.Stock(toolCode);
    const int32_t statusesBefore = statuses;
    // Made before the request goes out, so that it spans the whole wait. It is asked only after
    // the new balance has been published.
    const PurseSoFar purse;
    auto sale = co_await AskUntilKnown(
        NoHub, [=](auto&) { return Server().SellProduct(toolCode, quantity); },
        StateTellsBy([=, this] { return cache.Stock(toolCode) < before; }));
    if (!sale) {
        Log::Warning("[DessertShop] sell 失败: {}", sale.errorMessage);
    } else if (!sale.data) {
        Log::Verbose("[DessertShop] sell 响应无 balanceAfter，等待 income tick 兜底");
        // A success may come without data, yet DessertShopManager::Sell reads remainingQuantity
        // from it. The result is therefore filled from the request and the cached stock, and no
        // balance is published.
        sale.data.emplace();
        sale.data->toolCode = toolCode;
        sale.data->quantity = quantity;
        sale.data->remainingQuantity = cache.Stock(toolCode);
    } else {
        TakeStock(toolCode, sale.data->remainingQuantity, statusesBefore);
        PublishFact(CoinBalanceChangedFact{.balanceAfter = sale.data->balanceAfter});
        purse.RefreshIfOvertaken();
    }
    co_return sale;
}

Command<GenerateToolResult> DessertShopDataService::Generate(const std::string& toolCode) {
    const auto batch = stock.Run(SendBatch(toolCode), toolCode);
    Tell(batch, {}, {}, OnlyTheLine);
    return batch;
}

CommandTask<GenerateToolResult> DessertShopDataService::SendBatch(std::string toolCode) {
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    const int32_t before = cache.Stock(toolCode);
    const int32_t statusesBefore = statuses;
    // A batch moves the stock the other way from a sale: 2 before and 8 after the refetch means
    // that it was baked, 2 and 2 that it was not.
    auto batch = co_await AskUntilKnown(
        NoHub, [=](auto&) { return Server().GenerateTool(toolCode); },
        StateTellsBy([=, this] { return cache.Stock(toolCode) > before; }));
    if (!batch) {
        Log::Warning("[DessertShop] 厨具 {} 补货失败: {}", DessertShopCookerMapping::ToolCodeToIndex(toolCode),
                     batch.errorMessage);
    } else if (batch.data && batch.data->currentQuantity) {
        TakeStock(toolCode, *batch.data->currentQuantity, statusesBefore);
    } else {
        // With the cached stock filled in, Produce does not fall back to a full tray.
        batch.data = {.toolCode = toolCode, .currentQuantity = cache.Stock(toolCode)};
    }
    co_return batch;
}

// ---- Growing

Command<ManagementUpgradeLevelResult> DessertShopDataService::LevelUp() {
    // The keys tell the buttons which command is running, while DessertShopManager::IsBusy asks
    // for any of them. One growing command thus holds back the others that the manager offers.
    const auto upgrade = growth.Run(SendLevelUp(), "level");
    Tell(upgrade, {}, {}, Because("升级失败", "升级失败: {{err}}"));
    return upgrade;
}

CommandTask<ManagementUpgradeLevelResult> DessertShopDataService::SendLevelUp() {
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    // A lambda, not a value, because the level is read at three moments: before the request, after
    // a refetch, and to fill a result that came without data.
    const auto level = [this] { return cache.Status().basic.value_or(ManagementStatusBasic()).shopLevel; };
    const int32_t before = level();
    const PurseSoFar purse;
    auto upgrade = co_await AskUntilKnown(
        NoHub, [](auto&) { return Server().UpgradeLevel(); }, StateTellsBy([=] { return level() > before; }));
    if (!upgrade) {
        Log::Warning("[DessertShop] 升级失败: {}", upgrade.errorMessage);
        co_return upgrade;
    }
    if (!upgrade.data) {
        upgrade.data.emplace().currentLevel = level();
        co_return upgrade;
    }
    const ManagementUpgradeLevelResult& result = *upgrade.data;
    Log::Verbose("[DessertShop] 升级成功 → level={}, balance={}, pending={}", result.currentLevel, result.balanceAfter,
                 result.pendingRewards ? "non-empty" : "null");
    // Only the level is patched here. The rest of basic, with the cost of the next upgrade,
    // belongs to the old level until the status that ReadAgain asks for has arrived.
    cache.SetLevel(result.currentLevel);
    if (result.balanceAfter > 0) {  // 0 may just as well mean that it names none
        PublishFact(CoinBalanceChangedFact{.balanceAfter = result.balanceAfter});
        purse.RefreshIfOvertaken();
    } else {
        UserProfileRefresher::Refresh();
    }
    ReadAgain();
    co_return upgrade;
}

Command<ManagementExpandResult> DessertShopDataService::Expand() {
    const auto expansion = growth.Run(SendExpansion(), "expansion");
    Tell(expansion, {}, {}, Because("拓展失败", "拓展失败: {{err}}"));
    return expansion;
}

CommandTask<ManagementExpandResult> DessertShopDataService::SendExpansion() {
    if (!co_await EnsureLoaded()) co_return NotSent("网络未就绪");
    const int32_t before = cache.Status().ExpansionLevel();
    auto expansion = co_await AskUntilKnown(
        NoHub, [](auto&) { return Server().Expand(); },
        StateTellsBy([=, this] { return cache.Status().ExpansionLevel() > before; }));
    if (!expansion) {
        Log::Warning("[DessertShop] 拓展失败: {}", expansion.errorMessage);
        co_return expansion;
    }
    if (!expansion.data) {
        expansion.data.emplace().currentLevel = cache.Status().ExpansionLevel();
        co_return expansion;
    }
    Log::Verbose("[DessertShop] 拓展成功 -> expansionLevel={}, totalBonus={}", expansion.data->currentLevel,
                 expansion.data->totalCoinBonusPercent);
    Run(ReconcileBelongings());  // it has cost coins and items
    ReadAgain();
    co_return expansion;
}

std::string DessertShopDataService::RewardKey(const std::string& category, int32_t level) {
    // Category "a" at level 2 gives "a 2", so each reward has a slot key of its own.
    return fmt::format("{} {}", category, level);
}

Command<ManagementClaimRewardResult> DessertShopDataService::ClaimReward(const std::string& category, int32_t level) {
    const auto claim = growth.Run(SendClaim(category, level), RewardKey(category, level));
    // Unlike OnlyTheLine, Nothing also silences a lost connection: DessertShopManager::ClaimReward
    // opens a window for failures itself.
    Tell(claim, {.done = "领取成功"}, {}, Nothing);
    return claim;
}

CommandTask<ManagementClaimRewardResult> DessertShopDataService::SendClaim(std::string category, int32_t level) {
    // No earlier value is noted, as for a stock or a level: a claim is a yes or no, which the
    // refetched status answers by itself.
    auto claim = co_await AskUntilKnown(
        NoHub, [=](auto&) { return Server().ClaimReward(category, level); },
        StateTellsBy([=, this] { return cache.Status().IsClaimed(category, level); }, Twice::IsRefused));
    if (!claim) {
        Log::Warning("[DessertShop] 领取奖励失败 category={} level={}: {}", category, level, claim.errorMessage);
    } else if (!claim.data) {
        claim.data.emplace().category = category;
    } else {
        Log::Verbose("[DessertShop] 领取奖励成功 category={} level={} totalBonus={}", category, level,
                     claim.data->totalCoinBonusPercent);
        // This setter notifies the listeners itself, which SetStock and SetLevel do not, so the
        // reward shows as claimed before the fetch returns.
        cache.SetClaimed(category, level);
        Supersede();
        StartFetch();  // the bonuses; no price has changed
    }
    co_return claim;
}

// Only the status opens the shop: the server would refuse every sale of one that it holds locked.
Command<ManagementUnlockResult> DessertShopDataService::Unlock() {
    const auto unlock = growth.Run(SendUnlock(), "unlock");
    Tell(unlock, {}, {}, Because("解锁失败", "解锁失败: {{err}}"));
    return unlock;
}

CommandTask<ManagementUnlockResult> DessertShopDataService::SendUnlock() {
    auto unlock = co_await AskUntilKnown(
        NoHub, [](auto&) { return Server().UnlockScene(); }, StateTellsBy({}, Twice::IsAnswered));
    if (unlock.data)
        Log::Info("[DessertShopManager] 场景解锁成功: unlocked={}, alreadyUnlocked={}", unlock.data->unlocked,
                  unlock.data->alreadyUnlocked);
    if (!unlock) Log::Warning("[DessertShopManager] 场景解锁失败: {}", unlock.errorMessage);
    // Awaited after a failure too, and before the result is handed on, so whoever waits for the
    // command continues only when the state has been asked for again.
    co_await Reconcile();
    co_return unlock;
}

}  // namespace DessertShop
