#include "DessertShop/DessertShopManager.h"

#include "DessertShop/Guides.h"
#include "MainGame/Bag/BagDataCache.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Core/Tables/DessertShopConfigService.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazerove/Tools/MyTool.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "assets/Catalog.h"

namespace DessertShop {

namespace {

// A step of a task's progress that is shown at once, and taken back unless it is confirmed: also when the scene ends.
class OptimisticStep {
public:
    OptimisticStep(std::string_view eventType, int32_t delta)
        : handle(TaskProgressOptimistic::Begin(eventType, delta)) {}
    OptimisticStep(const OptimisticStep&) = delete;
    ~OptimisticStep() {
        if (!Application::Current().Quitting()) Complete(false);
    }

    bool Complete(bool succeeded) {
        if (handle.IsValid()) TaskProgressOptimistic::Complete(std::exchange(handle, {}), succeeded);
        return succeeded;
    }

private:
    TaskOptimisticHandle handle;
};

template <class T>
Task Deliver(TaskOf<T> work, Answer<T> answer) {
    answer.Give(co_await std::move(work));
}

// The balance that an answer names. An upgrade's 0 may just as well mean that it names none.
std::optional<double> BalanceOf(const SellResult& sale) {
    return sale.balanceAfter;
}
std::optional<double> BalanceOf(const ManagementUpgradeLevelResult& upgrade) {
    return upgrade.balanceAfter > 0 ? std::optional(upgrade.balanceAfter) : std::nullopt;
}
std::optional<double> BalanceOf(const ManagementExpandResult&) {
    return std::nullopt;
}

template <class T>
ServerTask<T> UpdatingPurse(ServerTask<T> command) {
    const RequestResult<T> result = co_await std::move(command);
    if (const auto balance = result.data ? BalanceOf(*result.data) : std::nullopt)
        PublishFact(CoinBalanceChangedFact{.balanceAfter = balance});
    else if (result || result.IsUnknownOutcome())
        co_await UserProfileRefresher::Refresh();
    co_return result;
}

// A command that moves coins runs on the application: the purse is right also for a player who leaves meanwhile.
template <class T>
Answer<RequestResult<T>> Pay(ServerTask<T> command) {
    Answer<RequestResult<T>> answer;
    Application::Current().Start(Deliver(UpdatingPurse(std::move(command)), answer));
    return answer;
}

void ToastFailure(const ServerRequestContext& result, std::string_view plain, std::string_view withReason) {
    if (result.IsSuccess()) return;
    Toast(result.errorMessage.empty() ? GetText(plain) : Fill(GetText(withReason), {{"err", result.errorMessage}}));
}

void LeaveAfterError() {
    Log::Info("[DessertShopManager] 数据请求失败，返回主场景");
    if (auto* scenes = SceneTransitionManager::Instance())
        scenes->LoadScene("MainScene", {{"targetSubPanel", "ZonePanel"}});
}

void TraceAnchors(Object& owner) {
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
    floor.config = config;
    floor.autoSpawnCustomer = autoSpawnCustomer;
    iconConfigHandle =
        Application::Current().Service<Catalog>().Load<DessertShopProductSO>(DessertShopProductSO::Address);
    iconConfigHandle.WhenDone({this, &DessertShopManager::OnIconsLoaded});
    DessertShopConfigService::Current().EnsureLoaded({this, &DessertShopManager::OnProductTableLoaded});
}

void DessertShopManager::OnFirstFrame() {
    Log::Info("[DessertShopManager] 已启动");
    modal.Register();
    if (auto* scenes = SceneTransitionManager::Instance()) scenes->RegisterReadinessKey(ReadinessKey);
    totalCoins = ReadGlobalCoin();
    Panels::Show(DessertShopPanels::GamePanel);
    TaskDataService::Current().CacheChanged.AddOnce({this, &DessertShopManager::OnTaskCacheUpdated});
    TraceAnchors(*this);
    StartBackend();
}

void DessertShopManager::OnUpdate() {
    floor.Advance(Application::Current().clocks.Delta(Clock::Scaled));
}

void DessertShopManager::OnDestroyed() {
    statusLoad.Cancel();
    modal.Unregister();
    iconConfigHandle.Release();
}

void DessertShopManager::StartBackend() {
    try {
        api = DessertShopServerApi::CreateFromContainer();
    } catch (const std::logic_error& error) {
        Log::Warning("[DessertShopManager] 后端未就绪: {}", error.what());
        MarkDessertShopReady();
        return ShowRetryPopup();
    }
    SignalBus::Subscribe(this, &DessertShopManager::OnUserDataChanged);
    RefreshStatus();
}

void DessertShopManager::MarkDessertShopReady() {
    if (std::exchange(readinessMarked, true)) return;
    if (auto* scenes = SceneTransitionManager::Instance()) scenes->MarkReady(ReadinessKey);
    Log::Info("[DessertShopManager] 场景就绪标记已上报");
}

// Its one button leaves the shop, so one window is enough.
void DessertShopManager::ShowErrorAndExitPopup(std::string_view description) {
    if (std::exchange(errorShown, true)) return;
    SelectionsWindow::Open({.Title = GetText("请求失败"),
                            .Description = GetText(description),
                            .Options = {{GetText("确认"), {this, LeaveAfterError}}}},
                           {.cannotWait = true});
}

// ---- Pictures

void DessertShopManager::OnIconsLoaded(const Operation&) {
    if (!iconConfigHandle.Result())
        Log::Error("[DessertShopManager] 图标表加载失败：address={}, status={}。甜品/厨具图标将不显示。",
                   DessertShopProductSO::Address, EnumName(iconConfigHandle.Status()));
    iconConfigLoaded = true;
    if (IsVisualDataReady()) OnVisualDataReady();
}

void DessertShopManager::OnProductTableLoaded(bool succeeded) {
    for (int index = 0; succeeded && index < CookerCount; ++index)
        floor.SetMaxStock(index, DessertShopConfigService::Current().GetMaxStock(floor.GetCookerToolCode(index)));
    catalogLoaded = true;
    if (IsVisualDataReady()) OnVisualDataReady();
}

std::string DessertShopManager::GetProductIcon(std::string_view productCode) const {
    const auto icons = iconConfigHandle.Result();
    return icons ? icons->GetProductIcon(productCode) : "";
}

std::string DessertShopManager::GetToolIcon(std::string_view toolCode) const {
    const auto icons = iconConfigHandle.Result();
    return icons ? icons->GetToolIcon(toolCode) : "";
}

std::string DessertShopManager::GetFoodIcon(FoodType food) const {
    return GetProductIcon(DessertShopCookerMapping::FoodTypeToProductCode(food));
}

// ---- The status

Answer<bool> DessertShopManager::RefreshStatus() {
    return api ? statusLoad.Again() : Answer<bool>::Ready(false);
}

TaskOf<bool> DessertShopManager::LoadStatus() {
    floor.ExpectStatus();
    RequestResult<ManagementStatusModel> status = co_await api->GetManagementStatus();
    const bool isThere = status && status.data;
    if (isThere) {
        ApplyStatus(std::move(*status.data));
    } else {
        if (!status) Log::Warning("[DessertShopManager] 获取经营态失败: {}", status.errorMessage);
        Log::Warning("[DessertShopManager] 经营态请求失败，等待重试");
        ShowRetryPopup();
    }
    MarkDessertShopReady();
    co_return isThere;
}

void DessertShopManager::ApplyStatus(ManagementStatusModel status) {
    const bool opens = status.unlocked && !floor.GameAvailable();
    cachedStatus = std::move(status);
    if (cachedStatus.basic) SetLevel(cachedStatus.basic->shopLevel);
    floor.ApplyStatus(cachedStatus);
    Log::Verbose("[DessertShopManager] 厨具可用性已刷新：{}/{} 可用（unlocked && claimed）",
                 floor.AvailableCookerCount(), CookerCount);
    OnStatusRefreshed();
    floor.SetGameAvailable(cachedStatus.unlocked);
    Log::Info("[DessertShopManager] 经营态: shopId={}, unlocked={}, shopLevel={}, pendingRewards={}",
              cachedStatus.shopId, cachedStatus.unlocked, currentLevel,
              cachedStatus.pendingRewards ? "non-empty" : "null");
    cachedStatus.unlocked ? modal.MarkReady() : TryStartOnboarding();
    if (opens) OnTaskCacheUpdated();
}

std::optional<double> DessertShopManager::NextUpgradeCost() const {
    return cachedStatus.basic ? cachedStatus.basic->nextUpgradeCost : std::nullopt;
}

void DessertShopManager::SetLevel(int32_t level) {
    currentLevel = std::max(level, 1);
    OnLevelChanged({currentLevel});
}

// ---- Coins: those of the player's profile

int64_t DessertShopManager::ReadGlobalCoin() const {
    const std::optional<double> balance = UserDataService::Current().TryGetCoin();
    return (balance ? WholeCoins(*balance) : std::nullopt).value_or(totalCoins);
}

void DessertShopManager::OnUserDataChanged(const UserDataChangedSignal& signal) {
    if (signal.Kind != UserDataChangeKind::Coin && signal.Kind != UserDataChangeKind::Full) return;
    SetCoins(ReadGlobalCoin(), 0);
    Log::Verbose("[DessertShop] 全局商券变更刷新: total={}", totalCoins);
}

void DessertShopManager::SetCoins(int64_t total, int64_t delta) {
    totalCoins = total;
    OnCoinChanged({total, delta});
}

int64_t DessertShopManager::CalcReward(int32_t foodCount) const {
    return int64_t{foodCount} * (config.baseRewardPerFood + currentLevel - 1);
}

// ---- Cooking and serving

void DessertShopManager::StartProduce(int index) {
    if (!ShopFloor::IsCooker(index)) return;
    if (!floor.IsCookerAvailable(index)) return Log::Verbose("[DessertShop] 厨具 {} 未解锁，无法生产", index);
    if (floor.IsProducing(index)) return Log::Verbose("[DessertShop] 厨具 {} 正在生产中", index);
    if (floor.GetStock(index) >= floor.GetMaxStock(index)) return Log::Verbose("[DessertShop] 厨具 {} 库存已满", index);
    Start(Produce(index));
}

// The server's time to answer counts toward the run.
Task DessertShopManager::Produce(int index) {
    const std::string toolCode = floor.GetCookerToolCode(index);
    const int32_t stockBefore = floor.GetStock(index);
    floor.BeginRun(index);
    RequestResult<GenerateToolResult> batch;
    if (api) batch = co_await api->GenerateTool(toolCode);
    if (!api || batch) {
        floor.SetStock(index,
                       batch.data.value_or(GenerateToolResult()).currentQuantity.value_or(floor.GetMaxStock(index)));
    } else {
        Log::Warning("[DessertShop] 厨具 {} 补货失败: {}", index, batch.errorMessage);
        const bool isKnown = co_await RefreshStatus();
        if (!isKnown || cachedStatus.toolProductQuantities[toolCode] <= stockBefore) {
            floor.EndRun(index);
            Log::Warning("[DessertShop] 厨具 {} 补货请求失败，已重置", index);
            co_return ShowErrorAndExitPopup("厨具补货请求失败，请返回登录页重试。");
        }
    }
    co_await Until([&] { return floor.GetProduceProgress(index) >= 1; });
    floor.EndRun(index);
}

void DessertShopManager::Debug_FillAllStock() {
    for (int index = 0; index < CookerCount; ++index) floor.SetStock(index, floor.GetMaxStock(index));
}

Answer<bool> DessertShopManager::TryServeCustomer(int slot) {
    using Portion = ShopFloor::Portion;
    const Portion portion = floor.PortionFor(slot);
    if (portion.obstacle == Portion::NoCustomer || slotBusy[static_cast<size_t>(slot)])
        return Answer<bool>::Ready(false);
    if (portion.obstacle != Portion::None) return SayWhyNot(slot, portion), Answer<bool>::Ready(false);
    if (api) return Run(Sell(portion));
    const int64_t reward = CalcReward(portion.quantity);
    SetCoins(totalCoins + reward, reward);
    return Answer<bool>::Ready(floor.Serve(portion, floor.GetStock(portion.cooker) - portion.quantity));
}

void DessertShopManager::SayWhyNot(int slot, const ShopFloor::Portion& portion) const {
    const FoodType food = floor.GetCustomer(slot)->foodType;
    if (portion.obstacle == ShopFloor::Portion::NoStock) {
        Log::Verbose("[DessertShop] slot {} 需要 {} 但无厨具生产/库存为 0", slot, EnumName(food));
        return Toast("暂时没有可卖的甜品，先去制作吧");
    }
    Log::Verbose("[DessertShop] slot {} 需要 {}，但厨具 {} 正在生产动画中，拒绝出售", slot, EnumName(food),
                 floor.CookerOf(food));
    Toast("正在加紧制作，再等等吧");
}

TaskOf<bool> DessertShopManager::Sell(ShopFloor::Portion portion) {
    const std::string toolCode = floor.GetCookerToolCode(portion.cooker);
    int32_t remaining = floor.GetStock(portion.cooker) - portion.quantity;
    bool& isBusy = slotBusy[static_cast<size_t>(portion.slot)] = true;
    OptimisticStep step(DessertShopEvents::DessertSold, portion.quantity);

    const RequestResult<SellResult> sale = co_await Pay(api->SellProduct(toolCode, portion.quantity));
    bool isSold = sale.IsSuccess();
    if (sale.data && sale.data->remainingQuantity >= 0) remaining = sale.data->remainingQuantity;
    if (sale && !sale.data) Log::Verbose("[DessertShop] sell 响应无 balanceAfter，等待 income tick 兜底");
    if (!sale) {
        Log::Warning("[DessertShop] sell 失败: {}", sale.errorMessage);
        const bool isKnown = co_await RefreshStatus();
        isSold = isKnown && sale.IsUnknownOutcome() && floor.GetStock(portion.cooker) <= remaining;
        remaining = floor.GetStock(portion.cooker);
    }
    isBusy = false;
    if (step.Complete(isSold)) co_return floor.Serve(portion, remaining);
    ShowErrorAndExitPopup("出售请求失败，请返回登录页重试。");
    co_return false;
}

// ---- Growing

Answer<bool> DessertShopManager::Run(TaskOf<bool> command) {
    Answer<bool> answer;
    Start(Deliver(std::move(command), answer));
    return answer;
}

Answer<bool> DessertShopManager::Write(TaskOf<bool> command) {
    if (!opInFlight) return Run(HoldWriteSlot(std::move(command)));
    Toast("操作进行中");
    return Answer<bool>::Ready(false);
}

// Until the status that follows is there too: no second tap meets an old price.
TaskOf<bool> DessertShopManager::HoldWriteSlot(TaskOf<bool> command) {
    OnBusyChanged(opInFlight = true);
    const bool isDone = co_await OrEmpty(std::move(command));
    OnBusyChanged(opInFlight = false);
    co_return isDone;
}

Answer<bool> DessertShopManager::LevelUp() {
    if (api) return Write(Upgrade());
    SetLevel(currentLevel + 1);
    return Answer<bool>::Ready(true);
}

TaskOf<bool> DessertShopManager::Upgrade() {
    const int32_t before = currentLevel;
    OptimisticStep step(DessertShopEvents::ShopUpgraded, 1);
    const auto upgrade = co_await Pay(api->UpgradeLevel());
    if (upgrade.data) {
        SetLevel(upgrade.data->currentLevel);
        Log::Verbose("[DessertShop] 升级成功 → level={}, balance={}, pending={}", currentLevel,
                     upgrade.data->balanceAfter, upgrade.data->pendingRewards ? "non-empty" : "null");
    }
    if (!upgrade) Log::Warning("[DessertShop] 升级失败: {}", upgrade.errorMessage);
    if (!upgrade.IsUnknownOutcome()) step.Complete(upgrade.data.has_value());
    co_await RefreshStatus();
    if (step.Complete(upgrade.data || currentLevel > before)) co_return true;
    ToastFailure(upgrade, "升级失败", "升级失败: {{err}}");
    co_return false;
}

Answer<bool> DessertShopManager::Expand() {
    return api ? Write(Enlarge()) : Answer<bool>::Ready(true);
}

TaskOf<bool> DessertShopManager::Enlarge() {
    const int32_t before = cachedStatus.ExpansionLevel();
    BagDataCache::Current().MarkDirty();
    const auto expansion = co_await Pay(api->Expand());
    if (expansion.data)
        Log::Verbose("[DessertShop] 拓展成功 -> expansionLevel={}, totalBonus={}", expansion.data->currentLevel,
                     expansion.data->totalCoinBonusPercent);
    if (!expansion) Log::Warning("[DessertShop] 拓展失败: {}", expansion.errorMessage);
    co_await RefreshStatus();
    if (expansion.data || cachedStatus.ExpansionLevel() > before) co_return true;
    ToastFailure(expansion, "拓展失败", "拓展失败: {{err}}");
    co_return false;
}

Answer<bool> DessertShopManager::ClaimReward(const std::string& category, int32_t level) {
    if (api) return Write(Claim(category, level));
    Log::Warning("[DessertShop] 后端未就绪，忽略领取奖励 category={} level={}", category, level);
    return Answer<bool>::Ready(false);
}

TaskOf<bool> DessertShopManager::Claim(std::string category, int32_t level) {
    const auto claim = co_await api->ClaimReward(category, level);
    if (claim.data)
        Log::Verbose("[DessertShop] 领取奖励成功 category={} level={} totalBonus={}", category, level,
                     claim.data->totalCoinBonusPercent);
    if (!claim)
        Log::Warning("[DessertShop] 领取奖励失败 category={} level={}: {}", category, level, claim.errorMessage);
    co_await RefreshStatus();
    co_return claim.data || cachedStatus.IsClaimed(category, level);
}

// ---- The first visit

void DessertShopManager::TryStartOnboarding() {
    if (!std::exchange(onboardingBegun, true)) Start(TaskGateThenRunOnboarding());
}

// Who is past the story, or has none to see, still gets his shop.
Task DessertShopManager::TaskGateThenRunOnboarding() {
    const auto chain = onboardingChain.Get();
    TaskDataService& tasks = TaskDataService::Current();
    const bool knowsTasks = co_await tasks.AwaitSnapshot();
    bool isFirstVisit = false;
    if (!chain || chain->steps.empty()) {
        Log::Warning("[DessertShopManager] 未配置引导链路 onboardingChain，跳过");
    } else if (knowsTasks && tasks.IsMainTaskPastSortOrder(OnboardingTaskGateMaxSortOrder)) {
        Log::Info("[DessertShopManager] 任务门拦截：主线任务 sortOrder>{}，跳过初遇引导链",
                  OnboardingTaskGateMaxSortOrder);
    } else {
        isFirstVisit = true;
        co_await DessertShopOnboardingRunner::RunChain(chain);
        Log::Info("[DessertShopManager] 新手剧情完成 -> 解锁场景并获得顾客");
    }
    const bool isOpen = co_await UnlockSceneBackend();
    if (const auto guidance = firstSaleTask.Get(); guidance && isOpen && isFirstVisit)
        GuidanceRunner::Current().Start({.task = guidance});
}

// Only the status opens the shop: the server would refuse every sale of one that it holds locked.
TaskOf<bool> DessertShopManager::UnlockSceneBackend() {
    const auto unlock = co_await api->UnlockScene();
    if (unlock.data)
        Log::Info("[DessertShopManager] 场景解锁成功: unlocked={}, alreadyUnlocked={}", unlock.data->unlocked,
                  unlock.data->alreadyUnlocked);
    if (!unlock) Log::Warning("[DessertShopManager] 场景解锁失败: {}", unlock.errorMessage);
    co_await RefreshStatus();
    if (floor.GameAvailable()) co_return true;
    ToastFailure(unlock, "解锁失败", "解锁失败: {{err}}");
    ShowRetryPopup();
    co_return false;
}

// ---- The way back

void DessertShopManager::OnTaskCacheUpdated() {
    if (Running()) Start(TryGuideReturnToMain());
}

Task DessertShopManager::TryGuideReturnToMain() {
    co_await NextFrame();  // the claim that has brought the task ends whatever guidance runs
    const auto way = returnToMainTask.Get();
    const GameTaskItemModel* task = TaskDataService::Current().TryGetCurrentMainTask();
    if (!way || !task || task->sortOrder != returnToMainSortOrder) co_return;
    if (!floor.GameAvailable() || GuidanceRunner::Current().IsRunning()) co_return;
    Log::Info(
        "[GuideTrace] TryGuideReturnToMain 触发 returnToMainTask='{}' targetScene='{}' targetPage='{}' targetNode='{}' "
        "sortOrder={}",
        way->taskGuidanceId, way->targetScene, way->targetPage, way->targetNode, task->sortOrder);
    Log::Info("[DessertShopManager] 当前主线任务 sortOrder={} 达标，启动返回主场景引导", task->sortOrder);
    GuidanceRunner::Current().Start({.task = way, .taskItem = task});
}

REGISTER(DessertShopManager)

}  // namespace DessertShop
