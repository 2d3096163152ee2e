/*
 * Joins the scene's screens to the floor and to DessertShopDataService. A changed cache leads to
 * ApplyStatus, which passes level, cookers and availability on to the floor and the listeners; the
 * player's taps go the other way, are checked here and become commands of the service, whose truth
 * is awaited before stock or level follows. Whether there is a server is settled once, in the
 * first frame, and without one the taps are answered on the spot. Coins are read from the player's
 * profile whenever it signals a change. Waiting work runs in coroutines, so conditions checked
 * before a wait are checked again after it where they may have changed.
 */
#include "DessertShop/DessertShopManager.h"

#include "DessertShop/DessertShopServerApi.h"
#include "DessertShop/Guides.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Core/Tables/DessertShopConfigService.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "ReZazerove/Contracts/TaskProgress.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazerove/Tools/MyTool.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Changes.h"
#include "core/Now.h"

namespace DessertShop {

namespace {

// A step of a task's progress that is shown at once, and taken back unless it is confirmed: also when the scene ends.
class OptimisticStep {
public:
    OptimisticStep(std::string_view eventType, int32_t delta)
        : handle(TaskProgressOptimistic::Begin(eventType, delta)) {}
    // Two copies would hold the same handle and complete the step twice.
    OptimisticStep(const OptimisticStep&) = delete;
    // Reached without a Complete when a coroutine is destroyed in the middle of its wait; the step
    // is then taken back. While the application quits, the progress is left alone.
    ~OptimisticStep() {
        if (!Application::Current().Quitting()) Complete(false);
    }

    bool Complete(bool succeeded) {
        // The exchange empties the handle, so the destructor finds nothing left to do after an
        // explicit Complete. The argument is returned to let callers chain on it.
        if (handle.IsValid()) TaskProgressOptimistic::Complete(std::exchange(handle, {}), succeeded);
        return succeeded;
    }

private:
    TaskOptimisticHandle handle;
};

template <class Result>
Answer<bool> HasHappened(const CommandOf<Result>& command) {
    const Answer<bool> happened;
    // Tied to the application and not to the scene, so the answer is given even if the player has
    // left the shop. The lambda's copy and the returned Answer stand for the same one.
    command.truth.Then(&Application::Current(),
                       [happened](const Result& outcome) { happened.Give(outcome.IsSuccess()); });
    return happened;
}

void LeaveAfterError() {
    Log::Info("[DessertShopManager] 数据请求失败，返回主场景");
    if (auto* scenes = SceneTransitionManager::Instance())
        scenes->LoadScene("MainScene", {{"targetSubPanel", "ZonePanel"}});
}

void TraceAnchors(Object& owner) {
    // The handler keeps a view of the word, not a copy, so pass only text that outlives the owner,
    // like the literals below.
    const auto trace = [&](Event<const std::string&>& event, std::string_view what) {
        event.Add({&owner, [what](const std::string& id) {
                       if (id.starts_with("tpd") || id.starts_with("dessert_"))
                           Log::Info("[GuideTrace] Anchor {} '{}'", what, id);
                   }});
    };
    trace(GuideAnchorRegistry::OnAnchorRegistered(), "注册");
    trace(GuideAnchorRegistry::OnAnchorUnregistered(), "注销");
    trace(GuideAnchorRegistry::OnAnchorClicked(), "被点击");
    const UIManager* panels = UIManager::Instance();
    Log::Info("[GuideTrace] 甜品店进入 scene={} topPage={} anchors=[{}]", Application::Current().scenes.Active(),
              panels ? panels->PeekTopmostPage() : "<null>", fmt::join(GuideAnchorRegistry::EnumerateIds(), ","));
}

}  // namespace

// ---- The scene's life

DessertShopManager::DessertShopManager() : floor(Luck().Next()) {}

DessertShopManager* DessertShopManager::Instance() {
    return Application::Current().world.First<DessertShopManager>();
}

void DessertShopManager::OnCreated() {
    // The floor works on its own copy, so a later change to config here would not reach it.
    floor.config = config;
    floor.autoSpawnCustomer = autoSpawnCustomer;
    Start(icons.Load());
    DessertShopConfigService::Current().EnsureLoaded({this, &DessertShopManager::OnProductTableLoaded});
}

void DessertShopManager::OnFirstFrame() {
    Log::Info("[DessertShopManager] 已启动");
    modal.Register();
    // Must come before StartBackend, which marks this key ready at once when there is no backend.
    if (auto* scenes = SceneTransitionManager::Instance()) scenes->RegisterReadinessKey(ReadinessKey);
    totalCoins = ReadGlobalCoin();
    StartBackend();
    Panels::Show(DessertShopPanels::GamePanel);
    TaskDataService::Current().CacheChanged.AddOnce({this, &DessertShopManager::OnTaskCacheUpdated});
    // Called directly as well, for tasks that were loaded before this scene began to listen.
    OnTaskCacheUpdated();
    TraceAnchors(*this);
}

void DessertShopManager::OnUpdate() {
    floor.Advance(Application::Current().clocks.Delta(Clock::Scaled));
}

void DessertShopManager::OnDestroyed() {
    modal.Unregister();
}

void DessertShopManager::StartBackend() {
    try {
        // Called only to see whether it throws; the result is dropped. A std::logic_error means
        // that the shop plays without a server for this visit, as isOnline is set nowhere else.
        DessertShopServerApi::CreateFromContainer();
        isOnline = true;
    } catch (const std::logic_error& error) {
        Log::Warning("[DessertShopManager] 后端未就绪: {}", error.what());
        // The key is reported on failure too, so that nothing goes on waiting for it while the
        // window is open.
        MarkDessertShopReady();
        return ShowRetryPopup();
    }
    SignalBus::Subscribe(this, &DessertShopManager::OnUserDataChanged);
    // Listening starts before LoadStatus, so the first answer is not missed.
    DessertShopDataService::Current().CacheChanged.AddOnce({this, &DessertShopManager::ApplyStatus});
    ApplyStatus();  // as of his last visit
    Start(LoadStatus());
}

void DessertShopManager::MarkDessertShopReady() {
    if (auto* scenes = SceneTransitionManager::Instance()) scenes->MarkReady(ReadinessKey);
    Log::Info("[DessertShopManager] 场景就绪标记已上报");
}

// Its one button leaves the shop, so one window is enough.
void DessertShopManager::ShowErrorAndExitPopup(std::string_view description) {
    if (!First(errorShown)) return;
    SelectionsWindow::Open({.Title = GetText("请求失败"),
                            .Description = GetText(description),
                            .Options = {{GetText("确认"), {this, LeaveAfterError}}}},
                           {.cannotWait = true});
}

void DessertShopManager::OnProductTableLoaded(bool succeeded) {
    // A table that failed to load leaves every cooker with the maximum it had.
    for (int index = 0; succeeded && index < CookerCount; ++index)
        floor.SetMaxStock(index, DessertShopConfigService::Current().GetMaxStock(floor.GetCookerToolCode(index)));
}

// ---- The status

// One lost answer shuts nobody out. A status that fails later, in mid-play, is tried again by itself.
Task DessertShopManager::LoadStatus() {
    constexpr double Patience = 15;  // then no other try begins: he waits before a closed door
    const double end = Now(Clock::Unscaled) + Patience;
    bool isThere = co_await DessertShopDataService::Current().RefreshFromServer();
    // At most three requests in all. If the first fails after 4 s, the second begins at 4.5 s;
    // should that one fail at 16 s, the loop ends with a try unused.
    for (int tries = 0; !isThere && tries < 2 && Now(Clock::Unscaled) < end; ++tries) {
        co_await Seconds(0.5);
        isThere = co_await DessertShopDataService::Current().RefreshFromServer();
    }
    if (!isThere) {
        Log::Warning("[DessertShopManager] 经营态请求失败，等待重试");
        ShowRetryPopup();
    } else if (!floor.GameAvailable()) {
        Start(PlayFirstVisit(*this));
    }
    MarkDessertShopReady();
}

void DessertShopManager::ApplyStatus() {
    if (!DessertShopDataCache::Current().IsLoaded()) return;  // after a logout
    const ManagementStatusModel& status = CachedStatus();
    // Without basic the level stays as it was; it does not fall back to 1.
    if (status.basic) SetLevel(status.basic->shopLevel);
    floor.ApplyStatus(status);
    Log::Verbose("[DessertShopManager] 厨具可用性已刷新：{}/{} 可用（unlocked && claimed）",
                 floor.AvailableCookerCount(), CookerCount);
    // The listeners find level and cookers up to date here, but GameAvailable still as it was
    // before this status, since it is set in the next step.
    OnStatusRefreshed();
    floor.SetGameAvailable(status.unlocked);
    Log::Info("[DessertShopManager] 经营态: shopId={}, unlocked={}, shopLevel={}, pendingRewards={}", status.shopId,
              status.unlocked, currentLevel, status.pendingRewards ? "non-empty" : "null");
    if (status.unlocked) modal.MarkReady();
}

std::optional<double> DessertShopManager::NextUpgradeCost() const {
    return CachedStatus().basic ? CachedStatus().basic->nextUpgradeCost : std::nullopt;
}

void DessertShopManager::SetLevel(int32_t level) {
    // CalcReward relies on a level of at least 1. The event is sent even if the level is the same,
    // as every applied status with a basic part comes through here.
    currentLevel = std::max(level, 1);
    OnLevelChanged({currentLevel});
}

// ---- Coins: those of the player's profile

int64_t DessertShopManager::ReadGlobalCoin() const {
    const std::optional<double> balance = UserDataService::Current().TryGetCoin();
    // Falls back to the last known total both when the profile has no balance and when WholeCoins
    // makes nothing of it, so the display does not drop to 0.
    return (balance ? WholeCoins(*balance) : std::nullopt).value_or(totalCoins);
}

void DessertShopManager::OnUserDataChanged(const UserDataChangedSignal& signal) {
    if (signal.Kind != UserDataChangeKind::Coin && signal.Kind != UserDataChangeKind::Full) return;
    // The delta is 0 because the signal brings a new total and not a gain; a sale without a server
    // passes its reward instead.
    SetCoins(ReadGlobalCoin(), 0);
    Log::Verbose("[DessertShop] 全局商券变更刷新: total={}", totalCoins);
}

void DessertShopManager::SetCoins(int64_t total, int64_t delta) {
    totalCoins = total;
    OnCoinChanged({total, delta});
}

int64_t DessertShopManager::CalcReward(int32_t foodCount) const {
    // With a base of 10, two portions earn 20 at level 1 and 2 * (10 + 3 - 1) = 24 at level 3. The
    // count is widened first, so the product is formed in 64 bits.
    return int64_t{foodCount} * (config.baseRewardPerFood + currentLevel - 1);
}

// ---- Cooking and serving

void DessertShopManager::StartProduce(int index) {
    if (!ShopFloor::IsCooker(index)) return;
    if (!floor.IsCookerAvailable(index)) return Log::Verbose("[DessertShop] 厨具 {} 未解锁，无法生产", index);
    // A run begins before the server is asked, so this also stops a second tap during that wait.
    if (floor.IsProducing(index)) return Log::Verbose("[DessertShop] 厨具 {} 正在生产中", index);
    if (floor.GetStock(index) >= floor.GetMaxStock(index)) return Log::Verbose("[DessertShop] 厨具 {} 库存已满", index);
    Start(Produce(index));
}

// The server's time to answer counts toward the run.
Task DessertShopManager::Produce(int index) {
    floor.BeginRun(index);
    // The full tray is what a run yields without a server; online, the server's figure replaces
    // it.
    int32_t stock = floor.GetMaxStock(index);
    if (isOnline) {
        DessertShopDataService& shop = DessertShopDataService::Current();
        const std::string tool = floor.GetCookerToolCode(index);
        co_await Until([&] { return !shop.IsAwaited(tool); });  // a guest is just being served from its tray
        const auto batch = shop.Generate(tool);
        WhenRefused(batch, [this] { ShowErrorAndExitPopup("厨具补货请求失败，请返回登录页重试。"); });
        const RequestResult<GenerateToolResult> made = co_await batch.truth;
        // Any failure ends the run, a lost connection included, while the window above opens only
        // for a refusal.
        if (!made) {
            floor.BreakOffRun(index);
            co_return Log::Warning("[DessertShop] 厨具 {} 补货请求失败，已重置", index);
        }
        stock = made.data->currentQuantity.value_or(stock);
    }
    // The tray is filled while the run still goes on; MayServe turns guests away until it has
    // ended.
    floor.SetStock(index, stock);
    // If a run takes 3 s and the answer came after 1 s, this waits 2 s more; had it come after 4
    // s, it would pass at once.
    co_await Until([&] { return floor.GetProduceProgress(index) >= 1; });
    floor.EndRun(index);
}

void DessertShopManager::Debug_FillAllStock() {
    for (int index = 0; index < CookerCount; ++index) floor.SetStock(index, floor.GetMaxStock(index));
}

Answer<bool> DessertShopManager::TryServeCustomer(int slot) {
    const ShopFloor::Portion portion = floor.PortionFor(slot);
    // IsServing is asked first, so a second tap on a guest being served is dropped without a
    // toast.
    if (IsServing(slot) || !MayServe(slot, portion)) return Answer<bool>::Ready(false);
    if (!isOnline) {
        const int64_t reward = CalcReward(portion.quantity);
        SetCoins(totalCoins + reward, reward);
        return Answer<bool>::Ready(floor.Serve(portion, floor.GetStock(portion.cooker) - portion.quantity));
    }
    // The coroutine gets a copy of this Answer and gives the result through it after this method
    // has returned.
    const Answer<bool> served;
    Start(Serve(portion, served));
    return served;
}

// If not, the player reads why.
bool DessertShopManager::MayServe(int slot, const ShopFloor::Portion& portion) const {
    using enum ShopFloor::Portion::Obstacle;
    // An empty slot is turned down silently, and it has to be done here: the next line
    // dereferences the customer.
    if (portion.obstacle == None || portion.obstacle == NoCustomer) return portion.obstacle == None;
    const FoodType food = floor.GetCustomer(slot)->foodType;
    if (portion.obstacle == NoStock) {
        Log::Verbose("[DessertShop] slot {} 需要 {} 但无厨具生产/库存为 0", slot, EnumName(food));
        Toast("暂时没有可卖的甜品，先去制作吧");
    } else {
        Log::Verbose("[DessertShop] slot {} 需要 {}，但厨具 {} 正在生产动画中，拒绝出售", slot, EnumName(food),
                     floor.CookerOf(food));
        Toast("正在加紧制作，再等等吧");
    }
    return false;
}

Task DessertShopManager::Serve(ShopFloor::Portion portion, Answer<bool> served) {
    // Sets the flag and binds the reference to it in one go. at() throws for a slot out of range
    // instead of writing beside the array.
    bool& isBusy = slotBusy.at(static_cast<size_t>(portion.slot)) = true;
    const bool isServed = co_await Sell(portion);
    // Freed before the answer is given, so a listener that serves the same slot again at once is
    // not turned away.
    isBusy = false;
    served.Give(isServed);
}

// Of guests who want the same one waits for the other: what became of a lost sale is read from the product's stock.
TaskOf<bool> DessertShopManager::Sell(ShopFloor::Portion portion) {
    DessertShopDataService& shop = DessertShopDataService::Current();
    const int slot = portion.slot, guest = portion.guest;
    const auto isAwaited = [&] { return shop.IsAwaited(floor.GetCookerToolCode(portion.cooker)); };
    // Asked again after each wait, because another guest's sale may have taken the tool first, and
    // because the new portion may name a different cooker.
    while (isAwaited()) {
        co_await Until([&] { return !isAwaited(); });
        portion = floor.PortionFor(slot);
        // Stock and guest may both have changed during the wait. The noted guest keeps a newcomer
        // in the same slot from being served on the old tap.
        if (!MayServe(slot, portion) || portion.guest != guest) co_return false;
    }
    const auto sale = shop.Sell(floor.GetCookerToolCode(portion.cooker), portion.quantity);
    WhenRefused(sale, [this] { ShowErrorAndExitPopup("出售请求失败，请返回登录页重试。"); });
    // Begun only once the sale is really on its way, so a guest who merely waits moves no task.
    OptimisticStep step(DessertShopEvents::DessertSold, portion.quantity);
    const RequestResult<SellResult> outcome = co_await sale.truth;
    // Complete runs in either case, but Serve and the access to data only after a success, for
    // which SendSale has always filled in the data.
    co_return step.Complete(outcome.IsSuccess()) && floor.Serve(portion, outcome.data->remainingQuantity);
}

// A server that refuses what the shop offers knows of another one: he is led out, and comes back to that.
template <class Result>
void DessertShopManager::WhenRefused(const CommandOf<Result>& command, std::function<void()> show) {
    // Tied to this manager, so no window opens once the scene has gone. Lost answers and bad
    // tokens do not open it either.
    command.truth.Then(this, [show](const Result& outcome) {
        if (outcome.fate == Fate::Refused && !outcome.IsBadToken()) show();
    });
}

// ---- Growing

// The prices may be missing because their answer was lost: then a tap asks for them.
bool DessertShopManager::MayGrow() const {
    if (CanGrow()) return true;
    // When nothing is under way, only outdated prices can have stopped CanGrow, so a new status is
    // fetched. This tap still fails; a later one can succeed.
    if (!IsBusy()) DessertShopDataService::Current().StartFetch();
    Toast("操作进行中");
    return false;
}

Answer<bool> DessertShopManager::LevelUp() {
    if (!isOnline) {
        // Without a server the level rises for this visit only, and costs nothing.
        SetLevel(currentLevel + 1);
        return Answer<bool>::Ready(true);
    }
    if (!MayGrow()) return Answer<bool>::Ready(false);
    const Answer<bool> upgraded;
    Start(Upgrade(DessertShopDataService::Current().LevelUp(), upgraded));
    return upgraded;
}

Task DessertShopManager::Upgrade(Command<ManagementUpgradeLevelResult> upgrade, Answer<bool> upgraded) {
    OptimisticStep step(DessertShopEvents::ShopUpgraded, 1);
    const RequestResult<ManagementUpgradeLevelResult> outcome = co_await upgrade.truth;
    // Set before the answer is given, so whoever waits for it already reads the new CurrentLevel.
    if (outcome) SetLevel(outcome.data->currentLevel);
    upgraded.Give(step.Complete(outcome.IsSuccess()));
}

Answer<bool> DessertShopManager::Expand() {
    // Reports success but changes nothing, as the expansion level lives only in the server's
    // status.
    if (!isOnline) return Answer<bool>::Ready(true);
    if (!MayGrow()) return Answer<bool>::Ready(false);
    return HasHappened(DessertShopDataService::Current().Expand());
}

Answer<bool> DessertShopManager::ClaimReward(const std::string& category, int32_t level) {
    if (!isOnline) {
        Log::Warning("[DessertShop] 后端未就绪，忽略领取奖励 category={} level={}", category, level);
        return Answer<bool>::Ready(false);
    }
    if (!MayGrow()) return Answer<bool>::Ready(false);
    DessertShopDataService* service = &DessertShopDataService::Current();  // he may have left the shop by then
    const auto claim = service->ClaimReward(category, level);
    claim.truth.Then(service, [service](const auto& outcome) {
        // The window belongs to the service, like the callback itself, so it can still open after
        // the shop has been left.
        if (!HasFailed(outcome)) return;
        SelectionsWindow::Open({.Title = GetText("上报失败"),
                                .Description = GetText("奖励领取上报失败，请稍后重试。"),
                                .Options = {{GetText("关闭"), {service, [] {}}}}});
    });
    return HasHappened(claim);
}

// ---- The way back

void DessertShopManager::OnTaskCacheUpdated() {
    if (Running()) Start(TryGuideReturnToMain());
}

Task DessertShopManager::TryGuideReturnToMain() {
    co_await NextFrame();           // the claim that has brought the task ends whatever guidance runs
    co_await UntilScreenIsClear();  // and shows its reward first
    const auto way = returnToMainTask.Get();
    const GameTaskItemModel* task = TaskDataService::Current().TryGetCurrentMainTask();
    // Checked only after both waits, since the main task may have changed or another guidance
    // begun in the meantime. With the default of 13, a task at 12 or 14 starts nothing.
    if (!way || !task || task->sortOrder != returnToMainSortOrder || GuidanceRunner::Current().IsRunning()) co_return;
    Log::Info(
        "[GuideTrace] TryGuideReturnToMain 触发 returnToMainTask='{}' targetScene='{}' targetPage='{}' targetNode='{}' "
        "sortOrder={}",
        way->taskGuidanceId, way->targetScene, way->targetPage, way->targetNode, task->sortOrder);
    Log::Info("[DessertShopManager] 当前主线任务 sortOrder={} 达标，启动返回主场景引导", task->sortOrder);
    GuidanceRunner::Current().Start({.task = way, .taskItem = task});
}

REGISTER(DessertShopManager)

}  // namespace DessertShop
