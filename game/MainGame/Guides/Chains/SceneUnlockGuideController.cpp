/*
 * Drains a queue of unlocked scenes onto the zone map, with one scroll and one highlight for each
 * id. A newly queued scene, the end of an onboarding chain and the setup itself lead to
 * GuideIfAnyWaits, which keeps at most one GuideWhenReady task alive. That task waits for the
 * panels, then for its turn at the hub, and only then empties the queue, so ids stay queued when
 * it gives up early.
 */
#include "MainGame/Guides/Chains/SceneUnlockGuideController.h"

#include "MainGame/Guides/Chains/HubMoment.h"
#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Map/SceneUnlockPushHandler.h"
#include "MainGame/Map/ZonePanel.h"
#include "core/Log.h"

namespace MainGame {

REGISTER(SceneUnlockGuideController)

namespace {

constexpr std::string_view LogPrefix = "[SceneUnlockGuideController] ";

ZonePanel* ResolveZonePanel() {
    return Panels::Get<ZonePanel>(PanelType::ZonePanel);
}

bool ArePanelsReady() {
    return MainSceneGuidePanel::Instance() && ResolveZonePanel();
}

void ExecuteGuide(int32_t sceneId) {
    Log::Info("{}执行场景解锁引导 sceneId={}", LogPrefix, sceneId);
    ResolveZonePanel()->ScrollToButton(sceneId);
    ResolveZonePanel()->HighlightSceneButton(sceneId);
}

}  // namespace

SceneUnlockGuideController* SceneUnlockGuideController::Register(Component* host, SceneUnlockPushHandler* handler) {
    if (!host) return Log::Warning("{}Register: host 为 null，跳过注册", LogPrefix), nullptr;
    auto& controller = host->node.GetOrAdd<SceneUnlockGuideController>();
    controller.Initialize(handler);
    return &controller;
}

void SceneUnlockGuideController::Initialize(SceneUnlockPushHandler* handler) {
    // Returning here also keeps the two event handlers from being added twice. The field is set
    // only past both checks, so a call with null leaves room for a later one.
    if (pushHandler) return Log::Warning("{}重复 Initialize 已忽略（同一 MainScene 只初始化一次）", LogPrefix);
    if (!handler)
        return Log::Warning("{}SceneUnlockPushHandler 为 null，本次初始化未生效（待后续有效注册）", LogPrefix);
    pushHandler = handler;
    handler->PendingSceneEnqueued.Add({this, &SceneUnlockGuideController::GuideIfAnyWaits});
    if (auto* orchestrator = OnboardingOrchestrator::Instance())
        orchestrator->ChainCompleted.Add({this, &SceneUnlockGuideController::GuideIfAnyWaits});
    // Scenes queued before the handlers were added raised no event here, so the queue is looked at
    // once directly.
    GuideIfAnyWaits();
}

void SceneUnlockGuideController::GuideIfAnyWaits() {
    // A scene that arrives while the task runs needs no second task, since ConsumePending loops
    // until the queue is empty.
    if (pushHandler && pushHandler->HasPending() && !guiding.Running()) guiding = Start(GuideWhenReady());
}

Task SceneUnlockGuideController::GuideWhenReady() {
    if (!ArePanelsReady())
        Log::Info("{}引导面板未就绪，待解锁场景保留在队列（{}s 内就绪即消费）", LogPrefix, PanelReadyWaitSeconds);
    // After a timeout nothing polls any more: the next queued scene or finished chain starts a new
    // task.
    if (!co_await Until(ArePanelsReady, PanelReadyWaitSeconds, Clock::Real))
        co_return Log::Warning("{}面板就绪等待超窗口（{}s），待解锁场景保留在待消费队列", LogPrefix,
                               PanelReadyWaitSeconds);

    const OnboardingOrchestrator* orchestrator = OnboardingOrchestrator::Instance();
    // Read before the wait, because the chain may be over when the turn comes. It decides only
    // about the log lines.
    const bool isDeferred = orchestrator && orchestrator->IsRunning();
    if (isDeferred) Log::Info("{}onboarding 链正在运行，defer 场景解锁引导", LogPrefix);
    // The turn is a local of the coroutine, so it is held until the last scene has been shown.
    const Attention::Turn turn = co_await HubMoment::Take(
        "SceneUnlockGuideController", HubMoment::Leftovers::MustBeClosed, ArePanelsReady, PanelType::ZonePanel);
    if (isDeferred) Log::Info("{}onboarding 链完成，执行暂存的场景解锁引导", LogPrefix);

    // The waits above can be long, so the handler may be gone or the queue empty by now.
    if (!pushHandler || !pushHandler->HasPending()) co_return;
    MainSceneGuidePanel::Instance()->SwitchToZonePanel();
    co_await NextFrame();  // the map has been laid out
    ConsumePending();
}

// The last one stays marked.
void SceneUnlockGuideController::ConsumePending() {
    int consumed = 0;
    // The panels are tested before each id because ExecuteGuide dereferences the zone panel
    // unchecked. An id is taken out before it is shown, and a failed removal ends the loop, which
    // would otherwise peek at the same id forever.
    while (const auto sceneId = pushHandler && ArePanelsReady() ? pushHandler->TryPeekPendingSceneId() : std::nullopt) {
        if (!pushHandler->TryConsumePendingSceneId(*sceneId)) break;
        ExecuteGuide(*sceneId);
        ++consumed;
    }
    if (consumed > 0) Log::Info("{}已消费 {} 个待解锁场景引导", LogPrefix, consumed);
}

}  // namespace MainGame
