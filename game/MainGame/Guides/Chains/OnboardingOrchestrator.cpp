/*
 * Runs one tutorial chain at a time, from a chosen step to its end, and tells listeners whether it
 * completed or aborted. StartChain refuses while a chain runs, whereas ResumeChain stops that
 * chain; both reach the coroutine Run through Begin. Run announces a step, passes over one without
 * content, waits for a clear screen and lets Execute pick the routine for its type. That routine
 * returns an empty text when the step is done, or the reason for a failure, which aborts the
 * chain. The cutscene is a member that outlives a single run and so has to be released by hand.
 */
#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"

#include "MainGame/Common/BlockedTaps.h"
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Guides/Chains/HubMoment.h"
#include "MainGame/Guides/GuideOverlayPanel.h"
#include "MainGame/Story/Playback/Curtain.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/Pictures.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "motion/Timeline.h"
#include "ui/Motion.h"

// A chain is one task. What a step waits for is a local of that step and goes with it, so the late end of an earlier
// step, or of an earlier chain, finds nobody who listens.
namespace MainGame {
namespace {

// The first of something that a step waits for.
template <class T>
struct Awaited : Object {
    // The first value stays. After Give(true), a later Give(false) changes nothing.
    std::optional<T> value;
    void Give(T given) {
        if (!value) value = std::move(given);
    }
    // A value given before anyone waits is not lost, since the wait looks at the state and not at
    // an event. The condition keeps a pointer to this object, which must therefore outlive the
    // wait.
    ConditionWait Arrival() const {
        return Until([this] { return value.has_value(); });
    }
};

// A null chain and one without steps are treated alike. Past this check the callers may use the
// first step.
bool IsEmpty(const OnboardingOrchestrator::Chain& chain) {
    return !chain || chain->steps.empty();
}

void ShowHub() {
    if (!Panels::IsPresent(PanelType::MainSceneGuidePanel)) Panels::Show(PanelType::MainSceneGuidePanel);
}

// The result is a valid index as long as the chain has steps, which ResumeChain checks first. An
// empty id and an unknown one both give 0; of several steps with the same id the first is taken.
size_t LocateEntryStepIndex(const OnboardingChainSO& chain, const std::string& stepId) {
    if (stepId.empty()) return 0;
    const auto step = std::ranges::find(chain.steps, stepId, &OnboardingStep::stepId);
    if (step != chain.steps.end()) return static_cast<size_t>(step - chain.steps.begin());
    Log::Warning("[OnboardingOrchestrator] LocateEntryStepIndex: 未找到 stepId={}，从头开始", stepId);
    return 0;
}

// For what a step opens by itself. What he opened meanwhile, or what came by itself, would lie over it.
Task UntilWhole(std::function<bool()> hasItsPictures) {
    // The turn keeps other screens from coming up by themselves, the sheet keeps his taps from
    // opening any. Both are locals and last until the wait is over.
    const Attention::Turn turn = Attention::Current().Seize("a page on its way");
    const BlockedTaps blocked(Application::Current().world.Scene());
    // The wait has a limit and its result is not looked at, so a picture that never arrives delays
    // the page but does not stop the chain.
    co_await Until(hasItsPictures, LongestWaitForPictures);
}

// Does not wait for the panel. One that is already loaded is left alone, so repeated calls cost
// nothing.
void PreloadPanel(PanelType panel) {
    if (Panels::Get(panel)) return;
    Log::Info("[OnboardingOrchestrator] 预载面板 '{}'", EnumName(panel));
    Panels::PreloadAsync(panel);
}

}  // namespace

OnboardingOrchestrator* OnboardingOrchestrator::Instance() {
    return ServiceContainer::Find<OnboardingOrchestrator>();
}

void OnboardingOrchestrator::OnCreated() {
    if (auto* container = ServiceContainer::DefaultOrNull()) container->Register<OnboardingOrchestrator>(this);
}

void OnboardingOrchestrator::OnDestroyed() {
    // While the application quits, the coordinator is left untouched. The cutscene is released in
    // both cases.
    if (!Application::Current().Quitting()) StoryProgressCoordinator::Current().ResetContext();
    cutscene.Release();
}

// A panel that is merely loaded does not count, which matters because panels are preloaded long
// before they are shown. One that is paused does count.
bool OnboardingOrchestrator::IsPanelShown(const std::string& panelKey) {
    const AbstractBasePanel* panel = Panels::Get(panelKey);
    return panel && (panel->State() == PanelState::Running || panel->State() == PanelState::Paused);
}

// ---- A chain

bool OnboardingOrchestrator::StartChain(Chain chain, Report report) {
    // Only a running chain makes this return false. An empty chain counts as completed at once and
    // gives true.
    if (isRunning) {
        Log::Warning("[OnboardingOrchestrator] StartChain('{}') 被拒：链 '{}' 运行中",
                     chain ? chain->chainId : "<null>", currentChainId);
        return false;
    }
    if (IsEmpty(chain)) {
        Log::Info("[OnboardingOrchestrator] 链路为空，仅显示主场景");
        // Cleared before the event, so a listener that asks for the last chain gets null and not
        // an earlier one.
        lastCompletedChain = nullptr;
        ShowHub();
        ChainCompleted();
    } else {
        Begin(std::move(chain), 0, {}, report);
    }
    return true;
}

void OnboardingOrchestrator::ResumeChain(Chain chain, const std::string& resumeStepId,
                                         const std::string& storyStateJson) {
    if (IsEmpty(chain)) {
        Log::Warning("[OnboardingOrchestrator] ResumeChain: 链路为空，仅显示主场景");
        ShowHub();
        return ChainCompleted();
    }
    Log::Info("[OnboardingOrchestrator] ResumeChain: chainId={} resumeStepId={} hasStoryState={}", chain->chainId,
              resumeStepId, !storyStateJson.empty());
    // Stopping the task drops its locals, but the cutscene belongs to the orchestrator and has to
    // go separately. The stopped chain raises neither of the two end events.
    if (isRunning) running.Stop(), cutscene.Release();
    const size_t first = LocateEntryStepIndex(*chain, resumeStepId);
    // The saved state fits only the step it was saved in. If "2" is asked for and the chain has
    // only "1" and "3", the run starts at index 0, whose id is not "2", and the state is dropped.
    Begin(chain, first, chain->steps[first].stepId == resumeStepId ? storyStateJson : "", Report::ToServer);
}

void OnboardingOrchestrator::Begin(Chain chain, size_t firstStep, std::string storyState, Report report) {
    // Set before the task starts, because a chain of skipped steps is over inside Start and clears
    // the flag there. Set afterwards, it would stay true and each later StartChain would be
    // refused.
    isRunning = true;
    currentChainId = chain->chainId;
    ShowHub();
    // One that is over at once may have started the next.
    if (const TaskHandle run = Start(Run(std::move(chain), firstStep, std::move(storyState), report)); run.Running())
        running = run;
}

Task OnboardingOrchestrator::Run(Chain chain, size_t firstStep, std::string storyState, Report report) {
    // Held for the whole chain, but pop-ups may still come between its steps. The stricter turns
    // are taken further down, for the short times when a pop-up would be in the way.
    const Attention::Turn turn = Attention::Current().Seize(chain->chainId, Attention::Lets::PopUps);
    for (size_t index = firstStep; index < chain->steps.size(); ++index) {
        // This reference is used across the waits below. The chain is passed by value, so the task
        // owns a share of it and the step stays alive.
        const OnboardingStep& step = chain->steps[index];
        Log::Info("[OnboardingOrchestrator] 步骤 [{}/{}] {} (type={})", index + 1, chain->steps.size(),
                  step.DisplayName(), EnumName(step.stepType));
        // Comes before the check for content, so a step that is then skipped has been announced
        // too.
        SignalBus::Publish(OnboardingStepStartedSignal{chain->chainId, step.stepId, step.storyId, chain->chainVersion});
        if (const std::string_view missing = WhatIsMissing(step); !missing.empty()) {
            Log::Warning("[OnboardingOrchestrator] {}", missing);
            continue;
        }
        co_await UntilScreenIsClear();  // of the reward of the step before, for one
        if (step.fromTown) {
            // The town is shown only when its pictures are there. That can take a while, so the
            // screen has to be clear once more before the switch.
            co_await UntilWhole(HubMoment::HasTownItsPictures);
            co_await UntilScreenIsClear();
            HubMoment::ShowTown();
        }
        // The next panel loads meanwhile, or the town would flash by before it.
        if (index + 1 < chain->steps.size() && !chain->steps[index + 1].panelKey.empty())
            Panels::PreloadAsync(chain->steps[index + 1].panelKey);
        // Only the step at which the run begins gets the saved story state. If it begins at index
        // 2, the story at index 3 starts from its beginning.
        const std::string failure = co_await Execute(step, index == firstStep ? storyState : "");
        if (!failure.empty()) co_return AbortChain(*chain, failure);
        co_await PauseAfter(step);
    }
    // Also reached when each step was skipped, so a chain without usable content counts as
    // completed.
    CompleteChain(chain, report);
}

// Takes a copy of the step, which lives in the task for as long as the waits last.
Task OnboardingOrchestrator::PauseAfter(OnboardingStep step) {
    if (step.postDelaySeconds > 0) {
        Log::Info("[OnboardingOrchestrator] 步骤结束后延时 {}s 再推进下一步", step.postDelaySeconds);
        // He could leave the page that the next step is about. A pop-up would lie below the sheet.
        const Attention::Turn turn = Attention::Current().Seize("a pause");
        const BlockedTaps blocked(Application::Current().world.Scene());
        // Real time: the pause keeps its length when the game clock is slowed or stopped.
        co_await Seconds(step.postDelaySeconds, Clock::Real);
    }
    const std::string& key = step.waitPanelClosedKey;
    // A panel that is not showing now is not waited for, even if it would open a moment later.
    if (key.empty() || !IsPanelShown(key)) co_return;
    // At least one second, so a limit of 0 in the data becomes 1 while the default of 15 stays.
    const float limit = std::max(step.waitPanelClosedTimeoutSeconds, 1.0f);
    Log::Info("[OnboardingOrchestrator] 等待面板 '{}' 关闭后再进入下一步（上限 {}s）", key, limit);
    // False means that the time ran out. The chain goes on all the same, so a panel left open
    // cannot hold it up for good.
    if (co_await Until([&key] { return !IsPanelShown(key); }, limit))
        Log::Info("[OnboardingOrchestrator] 面板 '{}' 已关闭，继续推进", key);
    else
        Log::Warning("[OnboardingOrchestrator] 等待面板 '{}' 关闭超时（{}s），继续推进", key, limit);
}

void OnboardingOrchestrator::CompleteChain(const Chain& chain, Report report) {
    // Cleared before the event at the end, so a listener may start the next chain from inside it.
    // lastCompletedChain is also set by then and names this chain.
    isRunning = false;
    StoryProgressCoordinator& coordinator = StoryProgressCoordinator::Current();
    if (report == Report::ToServer) coordinator.ReportChainCompleted(*chain);
    coordinator.ResetContext();
    lastCompletedChain = chain;
    Log::Info("[OnboardingOrchestrator] 链路执行完成");
    ChainCompleted();
}

void OnboardingOrchestrator::AbortChain(const OnboardingChainSO& chain, const std::string& reason) {
    // The flag is cleared before the event here too, so a listener can start another chain.
    // lastCompletedChain keeps its former value.
    isRunning = false;
    StoryProgressCoordinator::Current().ResetContext();
    Log::Warning("[OnboardingOrchestrator] 链 '{}' 中止：{}（不上报、不发完成事件，等待下次评估/重登重播）",
                 chain.chainId, reason);
    ChainAborted(chain.chainId);
}

// ---- The four kinds of step

std::string_view OnboardingOrchestrator::WhatIsMissing(const OnboardingStep& step) {
    // An empty result means that the step can run. The texts are literals, so the returned view
    // stays valid. A type outside the four, as a number in the data might give, falls through to
    // the last line and is skipped.
    switch (step.stepType) {
        case OnboardingStepType::Timeline:
            return step.timelinePrefab.HasValidKey() ? "" : "Timeline 步骤未配置内容，跳过";
        case OnboardingStepType::Story:
            if (step.storyId.empty()) return "Story 步骤未配置 StoryId，跳过";
            if (!ServiceContainer::Find<IStoryModule>()) return "IStoryModule 未注册，跳过 Story 步骤";
            return ServiceContainer::Find<IStoryPlaybackController>()
                       ? ""
                       : "IStoryPlaybackController 未注册，跳过 Story 步骤";
        case OnboardingStepType::Guide:
            if (step.guideFlowId.empty()) return "Guide 步骤未配置 GuideFlowId，跳过";
            return ServiceContainer::Find<IGuideModule>() ? "" : "IGuideModule 未注册，跳过 Guide 步骤";
        case OnboardingStepType::Panel:
            return step.panelKey.empty() ? "Panel 步骤未配置 PanelKey，跳过" : "";
    }
    return "未知步骤类型，跳过";
}

// Not a coroutine itself: it hands back the routine's own task for Run to wait on. Unknown types
// never get here, since WhatIsMissing has sorted them out, so the default stands for Panel.
OnboardingOrchestrator::Step OnboardingOrchestrator::Execute(const OnboardingStep& step, std::string storyState) {
    switch (step.stepType) {
        case OnboardingStepType::Timeline:
            return PlayCutscene(step.timelinePrefab);
        case OnboardingStepType::Story:
            return PlayStory(step.storyId, std::move(storyState), Type().name);
        case OnboardingStepType::Guide:
            return RunGuide(step.guideFlowId, Type().name);
        default:
            return ShowPanel(step.panelKey);
    }
}

OnboardingOrchestrator::Step OnboardingOrchestrator::PlayCutscene(AssetReference<Template> file) {
    const Attention::Turn turn = Attention::Current().Seize(file.key);
    cutscene.Load(file);
    {
        constexpr double Patience = 1;
        // The sheet ends with this block, before the cutscene begins, so that taps such as the one
        // on skip get through.
        const BlockedTaps blocked(node);  // until it is there, the hub would take them
        Templates& screens = Application::Current().Service<Templates>();
        // A file that is there within a second shows no notice. Otherwise the notice is hung into
        // the sheet and disappears with it, and the wait goes on in Enter().
        if (!co_await Until([this] { return cutscene.File().Done(); }, Patience))
            screens.Screen("MainGame/Profile/CutsceneIsLate")->Instantiate(*blocked.sheet);
        if (!co_await cutscene.Enter()) {
            cutscene.Release();
            co_return "Timeline 资源加载失败";
        }
    }
    Awaited<std::string_view> end;
    // Connected before Begin(), so an end that is raised while it starts is not missed.
    cutscene.Ended.Add({&end, &Awaited<std::string_view>::Give});
    // A cutscene that has entered but does not begin counts as done, not as failed: the empty text
    // lets the chain go on.
    if (!cutscene.Begin()) {
        cutscene.Release();
        co_return "";
    }
    if (const Timeline* director = FindDirector(*cutscene.Scene()))
        Log::Info("[OnboardingOrchestrator] Timeline 开始播放，duration={:.2f}s, wrap={}", director->Duration(),
                  director->loops ? "Loop" : "None");
    // The slot is emptied before the call, so the callback runs for the first cutscene only, even
    // if it leads back here.
    std::exchange(FirstTimelineReady, {})();
    co_await end.Arrival();
    Log::Info("[OnboardingOrchestrator] {}", *end.value);
    // The last picture is handed to the curtain and stays up until the next step covers it.
    // Without this the town would flash by in between.
    Curtain::Hold(cutscene.TakeStage());
    co_return "";
}

OnboardingOrchestrator::Step OnboardingOrchestrator::PlayStory(std::string storyId, std::string storyState,
                                                               std::string_view host) {
    // The callback is bound to this local. If the chain is stopped, the local goes with the task
    // and a late outcome reaches nobody.
    Awaited<StoryOutcome> end;
    if (!ServiceContainer::Find<IStoryPlaybackController>()->Play(storyId, storyState,
                                                                  {&end, &Awaited<StoryOutcome>::Give}))
        co_return fmt::format("Story '{}' 启动失败（Controller.Play 被拒，已有剧情在播）", storyId);
    Log::Info("[{}] Story '{}' 已启动（resumeState={}），等待结束", host, storyId, !storyState.empty());
    co_await end.Arrival();
    // Any outcome but Ended aborts the chain, so a story that was broken off is not reported as
    // seen.
    if (end.value != StoryOutcome::Ended) co_return fmt::format("Story '{}' 未播完", storyId);
    Log::Info("[{}] Story '{}' 结束，推进到下一步", host, storyId);
    co_return "";
}

OnboardingOrchestrator::Step OnboardingOrchestrator::RunGuide(std::string flowId, std::string_view host) {
    co_await Panels::PreloadAsync(PanelType::GuideOverlayPanel);
    // The preload gives no result to check, so the lookup decides whether it worked.
    if (!Panels::Get(PanelType::GuideOverlayPanel)) co_return "面板 'GuideOverlayPanel' 预载失败";
    co_await UntilScreenIsClear();  // a pop-up may have come meanwhile
    co_await UntilWhole([] { return HasItsPictures(PanelType::GuideOverlayPanel); });

    Awaited<bool> completed;
    // Subscribed before the flow starts, as it may end inside StartFlow. Flows with another id are
    // ignored.
    SignalBus::Subscribe<GuideFlowEndedSignal>({&completed, [&](const GuideFlowEndedSignal& signal) {
                                                    if (signal.FlowId == flowId) completed.Give(signal.Completed);
                                                }});
    Log::Info("[{}] 启动引导流程 '{}'", host, flowId);
    GuideOverlayPanel::StartFlow(flowId);
    // A flow that has already ended has left its value, and one that runs is the current one. Only
    // when neither holds did it fail to start; without this check the wait below would never end.
    if (!completed.value && ServiceContainer::Find<IGuideModule>()->CurrentFlowId() != flowId)
        co_return fmt::format("引导流 '{}' 未能启动", flowId);
    co_await completed.Arrival();
    if (!*completed.value) co_return fmt::format("引导流 '{}' 被强制停止（Completed=false）", flowId);
    Log::Info("[{}] 引导 '{}' 结束，推进到下一步", host, flowId);
    co_return "";
}

OnboardingOrchestrator::Step OnboardingOrchestrator::ShowPanel(std::string panelKey) {
    Log::Info("[OnboardingOrchestrator] 展示面板 '{}'，等待关闭信号", panelKey);
    co_await Panels::PreloadAsync(panelKey);
    if (!Panels::Get(panelKey)) co_return fmt::format("Panel 步骤面板 '{}' 加载失败", panelKey);
    co_await UntilWhole([&panelKey] { return HasItsPictures(panelKey); });

    Awaited<bool> closed;
    // Subscribed before Show, so a panel that closes at once is still noticed. The signal ends the
    // step, not the disappearance of the panel.
    SignalBus::Subscribe<OnboardingPanelClosedSignal>({&closed, [&](const OnboardingPanelClosedSignal& signal) {
                                                           if (signal.PanelKey == panelKey) closed.Give(true);
                                                       }});
    Panels::Show(panelKey);
    co_await closed.Arrival();
    Log::Info("[OnboardingOrchestrator] 面板 '{}' 已关闭，推进到下一步", panelKey);
    co_return "";
}

// ---- Beside the chains

bool OnboardingOrchestrator::PlayStoryFollowUp(const std::string& storyId) {
    // Logs the reason and returns false, so that each check below fits on one line.
    const auto refuse = [](std::string_view why) {
        Log::Warning("[OnboardingOrchestrator] {}", why);
        return false;
    };
    auto* stories = ServiceContainer::Find<IStoryPlaybackController>();
    if (isRunning) return refuse("链路运行中，拒绝 followUp story");
    if (storyId.empty()) return refuse("PlayStoryFollowUp: storyId 为空");
    if (!stories) return refuse("IStoryPlaybackController 未注册，无法播放 followUp story");
    // Played without a callback, since nobody waits for its end. It does not set isRunning either
    // and leaves the state of the chains as it is.
    if (!stories->Play(storyId))
        return refuse(fmt::format("followUp story '{}' 启动失败（Controller.Play 被拒，已有剧情在播）", storyId));
    Log::Info("[OnboardingOrchestrator] followUp story '{}' 已启动（纯过场，不推进链）", storyId);
    return true;
}

void OnboardingOrchestrator::PreloadChain(const OnboardingChainSO& chain) {
    for (const OnboardingStep& step : chain.steps) {
        // Several story or guide steps ask for the same panel; once it is loaded, PreloadPanel
        // returns at once.
        if (step.stepType == OnboardingStepType::Story) PreloadPanel(PanelType::StoryDialogPanel);
        if (step.stepType == OnboardingStepType::Guide) PreloadPanel(PanelType::GuideOverlayPanel);
        if (step.stepType != OnboardingStepType::Timeline) continue;
        // There is room for one cutscene, so the first usable Timeline step gets it. A second one
        // finds a valid file and is loaded only when its turn comes, in PlayCutscene.
        if (!step.timelinePrefab.HasValidKey())
            Log::Warning("[OnboardingOrchestrator] Timeline 步骤未配置内容，跳过预加载");
        else if (cutscene.File().Valid())
            Log::Info("[OnboardingOrchestrator] Timeline 资源已在预加载中，跳过");
        else
            cutscene.Load(step.timelinePrefab);
    }
}

REGISTER(OnboardingOrchestrator)

}  // namespace MainGame
