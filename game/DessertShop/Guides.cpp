/*
 * Leads a player through the shop twice: with a chain of scenes on the first visit and with a
 * pointing hand at a first sale. PlayFirstVisit runs the chain as a coroutine, step after step,
 * and then waits for the unlocking, which happens whether or not the chain was played. The sale is
 * a state machine: an arrival signal starts it, events of the floor move its phase, and the target
 * slot and cooker tell which events concern it. Finish clears all of that and brings it back to
 * Idle.
 */
#include "DessertShop/Guides.h"

#include "DessertShop/DessertShopManager.h"
#include "MainGame/Comic/Cutscene.h"
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Story/Playback/Curtain.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Changes.h"
#include "motion/Timeline.h"

namespace DessertShop {

// ---- The first visit

namespace {

constexpr std::string_view Runner = "DessertShopOnboardingRunner";

// Takes back what a step or a chain has set up, however it ends.
template <class Undo>
struct AtEnd {
    // Runs when the scope is left, be it by co_return, by an exception or because a suspended
    // coroutine is destroyed. While the application quits it is skipped, as the objects it would
    // touch may be gone.
    Undo undo;
    ~AtEnd() {
        if (!Application::Current().Quitting()) undo();
    }
};
template <class Undo>
AtEnd(Undo) -> AtEnd<Undo>;

// Gives back an empty text when the show is over and otherwise the reason why it could not be
// played, which Play logs before the chain goes on.
OnboardingOrchestrator::Step PlayTimeline(AssetReference<Template> timeline) {
    constexpr double GraceSeconds = 5;
    const Attention::Turn turn = Attention::Current().Seize(timeline.key);
    CutsceneShow cutscene(Runner);
    // Declared after cutscene, so it runs before cutscene is destroyed, on the early returns too.
    const AtEnd release{[&] { cutscene.Release(); }};
    cutscene.Load(timeline);
    if (!co_await cutscene.Enter()) co_return "Timeline 资源加载失败";
    const Ref<Timeline> director = FindDirector(*cutscene.Scene());
    if (!director) co_return "内容里没有 Timeline";
    co_await Until([] {  // its first picture stands there when the loading page goes
        const SceneTransitionManager* scenes = SceneTransitionManager::Instance();
        return !scenes || !scenes->IsLoading();
    });
    // The director belongs to a loaded scene and may vanish during the wait. That ends the step
    // quietly, with no failure to log.
    if (!director) co_return "";
    director->Play();
    // The wait ends when the timeline stops or is gone. The limit keeps a stuck one from holding
    // up the chain: 12 seconds of film are given 17.
    co_await Until([&] { return !director || !director->Playing(); }, director->Duration() + GraceSeconds);
    // The stage has to be taken out before release runs at the end of the scope.
    Curtain::Hold(cutscene.TakeStage());
    co_return "";
}

// Whatever is neither a timeline nor a story is run as a guide, so RunChain must sort out Panel
// steps beforehand.
OnboardingOrchestrator::Step Execute(const OnboardingStep& step) {
    if (step.stepType == OnboardingStepType::Timeline) return PlayTimeline(step.timelinePrefab);
    if (step.stepType == OnboardingStepType::Story) return OnboardingOrchestrator::PlayStory(step.storyId, "", Runner);
    return OnboardingOrchestrator::RunGuide(step.guideFlowId, Runner);
}

// The counter lies bare while a cut-scene or a story loads, and a window opened then would hide the guide's targets.
Task Play(OnboardingStep step) {
    // Stays null for a guide, whose targets need the player's taps; the blocking and unblocking
    // below then do nothing.
    const Ref<AbstractBasePanel> counter =
        step.stepType == OnboardingStepType::Guide ? nullptr : Panels::Get(DessertShopPanels::GamePanel);
    if (counter) counter->SetInputBlocked(true);
    // Holds its own copy of the reference and tests it again, since the panel can be closed while
    // the step plays.
    const AtEnd unblock{[counter] {
        if (counter) counter->SetInputBlocked(false);
    }};
    co_await UntilScreenIsClear();
    const std::string failure = co_await Execute(step);
    if (!failure.empty()) Log::Warning("[{}] {}，跳过", Runner, failure);
    // The input block lasts through this extra frame, because unblock runs when the coroutine
    // ends.
    co_await NextFrame();
}

}  // namespace

// Takes the shared pointer by value: the coroutine's own share keeps the steps alive over all its
// waits, and the loop holds references into them.
Task DessertShopOnboardingRunner::RunChain(std::shared_ptr<const OnboardingChainSO> chain) {
    if (!chain || chain->steps.empty()) co_return Log::Info("[{}] 链路为空，跳过", Runner);
    Log::Info("[{}] 开始引导链路: {}, 共 {} 步", Runner, chain->chainId, chain->steps.size());
    const AtEnd reset{[] { StoryProgressCoordinator::Current().ResetContext(); }};
    int number = 0;
    for (const OnboardingStep& step : chain->steps) {
        Log::Info("[{}] 步骤 [{}/{}] {} (type={})", Runner, ++number, chain->steps.size(), step.DisplayName(),
                  EnumName(step.stepType));
        // Published before the step is checked, so listeners also hear of steps that are then
        // passed over.
        SignalBus::Publish(OnboardingStepStartedSignal{chain->chainId, step.stepId, step.storyId, chain->chainVersion});
        if (step.stepType == OnboardingStepType::Panel) {
            Log::Error("[{}] 未知步骤类型 {}，跳过", Runner, EnumName(step.stepType));
        } else if (const std::string_view missing = OnboardingOrchestrator::WhatIsMissing(step); !missing.empty()) {
            Log::Warning("[{}] {}", Runner, missing);
        } else {
            co_await Play(step);
        }
    }
    // Skipped steps do not prevent the report: a chain of three with one that lacks its asset
    // still counts as completed. An empty chain has returned earlier and reports nothing.
    StoryProgressCoordinator::Current().ReportChainCompleted(*chain);
    Log::Info("[{}] 引导链路执行完成", Runner);
}

Task PlayFirstVisit(DessertShopManager& shop) {
    constexpr int32_t OnboardingTaskGateMaxSortOrder = 3;
    const auto chain = shop.onboardingChain.Get();
    TaskDataService& tasks = TaskDataService::Current();
    // Without a snapshot the task gate stays open, and the chain is played rather than withheld on
    // a guess.
    const bool knowsTasks = co_await tasks.AwaitSnapshot();
    if (!chain || chain->steps.empty()) {
        Log::Warning("[DessertShopManager] 未配置引导链路 onboardingChain，跳过");
    } else if (knowsTasks && tasks.MainTaskReached() > OnboardingTaskGateMaxSortOrder) {
        Log::Info("[DessertShopManager] 任务门拦截：主线任务 sortOrder>{}，跳过初遇引导链",
                  OnboardingTaskGateMaxSortOrder);
    } else {
        co_await DessertShopOnboardingRunner::RunChain(chain);
        Log::Info("[DessertShopManager] 新手剧情完成 -> 解锁场景并获得顾客");
    }
    // Also for who is past the story.
    co_await DessertShopDataService::Current().Unlock().truth;
    // Asks the floor whether the game can be played now, instead of reading the answer to the
    // unlocking, and offers a retry if it cannot.
    if (!shop.floor.GameAvailable()) shop.ShowRetryPopup();
}

// ---- The first sale

static constexpr std::string_view LOG_PREFIX = "[DessertSoldGuidance] ";

void DessertSoldGuidanceController::OnEnabled() {
    using Self = DessertSoldGuidanceController;
    manager = DessertShopManager::Instance();
    if (!manager) return Log::Warning("{}DessertShopManager 未找到", LOG_PREFIX);
    SignalBus::Subscribe(this, &Self::OnArrived);
    manager->floor.OnCustomerChanged.AddOnce({this, &Self::OnCustomerChanged});
    manager->floor.OnProduceStateChanged.AddOnce({this, &Self::OnProduceStateChanged});
    manager->floor.OnCustomerServeCompleted.AddOnce({this, &Self::OnCustomerServeCompleted});
}

void DessertSoldGuidanceController::OnArrived(const GuidanceArrivedSignal& signal) {
    const auto task = openDessertShopTask.Get();
    // Arrivals of other tasks are ignored, as are those that come before a manager was found.
    if (!Running() || !manager || !task || signal.TaskGuidanceId != task->taskGuidanceId) return;
    // A tap where it points is an arrival too; the hand is gone by then.
    if (signal.Handle == leg)
        return Log::Info("{}玩家点击引导锚点 '{}'，收起 tip 等待事件推进", LOG_PREFIX, signal.ResolvedTargetNode);
    // The comma puts both the log and Finish under the condition. Finish also empties
    // currentEventData, so it must come before the new data is stored.
    if (phase != Phase::Idle) Log::Info("{}流程进行中收到新信号，重置并重新开始", LOG_PREFIX), Finish();
    Log::Info("{}收到 Arrived 信号，开始多阶段引导", LOG_PREFIX);
    currentEventData = signal.EventData;
    CheckCustomer();
}

// Picks the lowest slot whose customer is not about to leave: with slot 0 free and slot 1 leaving,
// slot 2 is taken. If nobody fits, the phase remains CheckingCustomer, and the next arrival
// reported to OnCustomerChanged carries on from there.
void DessertSoldGuidanceController::CheckCustomer() {
    phase = Phase::CheckingCustomer;
    for (int slot = 0; slot < CustomerSlotCount; ++slot) {
        const auto customer = manager->floor.GetCustomer(slot);
        if (!customer || manager->floor.ShouldLeave(slot)) continue;
        targetSlotIndex = slot;
        Log::Info("{}找到顾客 slot={} food={}", LOG_PREFIX, slot, EnumName(customer->foodType));
        return CheckStock(customer->foodType);
    }
    Log::Info("{}无顾客，等待生成...", LOG_PREFIX);
}

void DessertSoldGuidanceController::OnCustomerChanged(const CustomerChangedEvent& change) {
    // The customer the hand points at has gone. GuideToCustomer finds the slot empty and starts
    // the search again.
    if (phase == Phase::GuidingCustomer && change.slotIndex == targetSlotIndex && !change.demand)
        return GuideToCustomer();
    if (phase != Phase::CheckingCustomer || !change.demand) return;
    targetSlotIndex = change.slotIndex;
    Log::Info("{}顾客到达 slot={} food={}", LOG_PREFIX, change.slotIndex, EnumName(change.demand->foodType));
    CheckStock(change.demand->foodType);
}

// Chooses the next phase from the state of the cooker that makes this food. With no stock the path
// is GuidingTool, then WaitingProduction once a run starts, then GuidingCustomer once it has
// baked; with stock it goes straight to the customer.
void DessertSoldGuidanceController::CheckStock(FoodType food) {
    const ShopFloor& floor = manager->floor;
    const int cooker = targetCookerIndex = floor.CookerOf(food);
    if (cooker < 0) {
        Log::Warning("{}foodType={} 无法映射到 cookerIndex，终止", LOG_PREFIX, EnumName(food));
        Finish();
    } else if (floor.IsProducing(cooker)) {
        // Nothing is pointed at during a run; OnProduceStateChanged goes on when it ends.
        phase = Phase::WaitingProduction;
    } else if (floor.GetStock(cooker) < 1) {
        Log::Info("{}cooker{} 库存=0，引导点工具", LOG_PREFIX, cooker);
        phase = Phase::GuidingTool;
        Redirect(toolAnchorTemplate, cooker);
    } else {
        Log::Info("{}cooker{} 库存={}，引导点顾客", LOG_PREFIX, cooker, floor.GetStock(cooker));
        GuideToCustomer();
    }
}

void DessertSoldGuidanceController::OnProduceStateChanged(const ProduceStateEvent& run) {
    if (run.cookerIndex != targetCookerIndex) return;
    if (run.isProducing && phase == Phase::GuidingTool) {
        Log::Info("{}cooker{} 开始生产，等完成", LOG_PREFIX, run.cookerIndex);
        phase = Phase::WaitingProduction;
    } else if (!run.isProducing && phase == Phase::WaitingProduction) {
        // A run that ended without baking leaves nothing to serve, so the guidance is given up.
        if (!run.hasBaked) return Finish();
        Log::Info("{}cooker{} 生产完成，引导点顾客", LOG_PREFIX, run.cookerIndex);
        GuideToCustomer();
    }
}

// Production takes time and the customer may leave meanwhile, hence the second look. The fresh
// search can lead back here, but then with a slot that has just been found occupied, so the calls
// do not go round in circles.
void DessertSoldGuidanceController::GuideToCustomer() {
    if (!manager->floor.GetCustomer(targetSlotIndex)) {
        Log::Info("{}目标顾客已离开，重新检查顾客", LOG_PREFIX);
        return CheckCustomer();
    }
    phase = Phase::GuidingCustomer;
    Redirect(customerAnchorTemplate, targetSlotIndex);
}

void DessertSoldGuidanceController::OnCustomerServeCompleted(const CustomerServedEvent& served) {
    if (phase != Phase::GuidingCustomer || served.slotIndex != targetSlotIndex) return;
    Log::Info("{}顾客 slot={} 已服务完成，引导结束", LOG_PREFIX, served.slotIndex);
    // Lasts until Finish sets Idle. Since it differs from Idle, Finish still knows that a guidance
    // was running and clears the hand away.
    phase = Phase::Done;
    Log::Info("{}引导流程完成", LOG_PREFIX);
    Finish();
}

// Anchors count from 1 and indices from 0: with the default template, cooker 0 becomes
// "dessert_class1". The handle is kept so that OnArrived knows its own arrivals and Finish stops
// no foreign run.
void DessertSoldGuidanceController::Redirect(const std::string& anchorTemplate, int index) {
    leg = GuidanceRunner::Current().Start({.task = openDessertShopTask.Get(),
                                           .overrideTargetNode = Format(anchorTemplate, index + 1),
                                           .eventData = currentEventData});
}

// Another guidance, as the one that leads out of the shop, goes on.
void DessertSoldGuidanceController::Finish() {
    // Changes sets the phase and tells whether it was different. A call while idle, as from
    // OnDisabled, thus resets the fields but leaves the hand and tip alone.
    const bool wasGuiding = Changes(phase, Phase::Idle);
    currentEventData = {};
    targetSlotIndex = targetCookerIndex = -1;
    if (!wasGuiding || Application::Current().Quitting()) return;
    // Its own run is stopped. If nothing runs, as after a tap on the target, there may still be a
    // tip to hide.
    if (GuidanceRunner& runner = GuidanceRunner::Current(); runner.IsCurrent(leg))
        runner.Stop();
    else if (!runner.IsRunning())
        GuidanceRunner::HideTipPanel();
}

REGISTER(DessertSoldGuidanceController)

}  // namespace DessertShop
