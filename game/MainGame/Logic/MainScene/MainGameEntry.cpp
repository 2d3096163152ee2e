/*
 * Sets up the town scene and reports when it can be seen. The first frame registers a readiness
 * key, runs the build steps and starts a routine; one frame later that routine shows the hub,
 * switches it to a requested sub-panel, lets pop-ups through and reports the key. Leaving the
 * scene takes back what was announced on entering.
 */
#include "MainGame/Logic/MainScene/MainGameEntry.h"

#include "MainGame/Logic/Story/StoryPlaybackController.h"
#include "MainGame/Services/Chat/DailyChatService.h"
#include "MainGame/Services/Core/PlayerServices.h"
#include "MainGame/Services/Mail/MailService.h"
#include "MainGame/Services/Notices/LoginNoticeService.h"
#include "MainGame/Services/Notices/WorldNoticeMarqueeService.h"
#include "MainGame/Services/Reminders/LocalNotificationManager.h"
#include "MainGame/Services/Reminders/RedDotServices.h"
#include "MainGame/Services/Tasks/TaskDataService.h"
#include "MainGame/View/Hub/MainSceneGuidePanel.h"
#include "ReZazerove/Flows.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "core/Log.h"

namespace MainGame {
namespace {

// A parameter that is absent or no string reads as empty, which FollowSceneParameters takes as no
// wish.
std::string SceneParameter(const std::string& key) {
    const PanelData value = SceneTransitionManager::Instance()->GetSceneParam(key);
    const auto* text = value.As<std::string>();
    return text ? *text : "";
}

void PlayMusic() {
    if (AudioManager* audio = AudioManager::Instance()) audio->PlaySceneBGM();
}

void EnsureTaskManager() {
    TaskDataService::Current().EnsureGuidanceConfigRegistered();
    TaskDataService::Current().ResolveOrCreate();
}

void StartPushFedServices() {
    DailyChatService::Current().Initialize();
    // The counterpart is in OnDestroyed, which tells the chat that the town is no longer active.
    DailyChatService::Current().NotifyMainSceneActive(true);
    MailService::Current().Initialize();
    TrainRedDotService::Current().Initialize();
    SigninRedDotService::Current().Initialize();
    AchievementRedDotService::Current().Initialize();
    LoginNoticeService::Current().Initialize();
    WorldNoticeMarqueeService::Current().Initialize();
}

}  // namespace

void MainGameEntry::OnFirstFrame() {
    // Registered before anything is built, so that the key is already known while the scene is not
    // yet ready.
    SceneTransitionManager::Instance()->RegisterReadinessKey(ReadinessKey);
    BuildScene();
    Start(StartOnboardingRoutine());
}

// Services find that they exist already; what is added to this node lives as long as the scene.
void MainGameEntry::BuildScene() {
    // The names go with the steps into RunGuardedSteps, next to the prefix for a failure, so each
    // should say which part of the town is concerned.
    const std::vector<GuardedStep> steps = {
        {"music", PlayMusic},
        {"stories", StoryPlaybackController::EnsureRegistered},
        {"tasks", EnsureTaskManager},
        {"pushes", StartPushFedServices},
        {"energy", RegisterPlayerServices},
        {"reminders", [] { LocalNotificationManager::Current().InitializeForSession(); }},
        {"pop-ups", [this] { modal.Register(); }},
    };
    RunGuardedSteps("[MainGameEntry] 场景构建步骤失败: ", steps);
}

Task MainGameEntry::StartOnboardingRoutine() {
    co_await NextFrame();  // what the build has added gets its first frame
    ShowMainSceneOnly();
}

void MainGameEntry::ShowMainSceneOnly() {
    // The order matters: the hub must exist before a sub-panel can be chosen on it, and the
    // readiness comes last, so that the mask does not lift from a half-arranged town.
    Panels::Show(PanelType::MainSceneGuidePanel);
    FollowSceneParameters();
    ReleasePopups();
    MarkSceneReady();
}

// Who comes home from a venue finds himself where he left.
void MainGameEntry::FollowSceneParameters() {
    const std::string subPanel = SceneParameter("targetSubPanel");
    MainSceneGuidePanel* hub = MainSceneGuidePanel::Instance();
    // Without a hub the wish is dropped, and the scene still becomes ready.
    if (subPanel.empty() || !hub) return;
    Log::Info("[MainGameEntry] 跨场景参数指定切换到子面板 '{}'", subPanel);
    hub->SwitchPanel(subPanel);
}

void MainGameEntry::ReleasePopups() {
    modal.MarkReady();
}

void MainGameEntry::MarkSceneReady() {
    // The exchange returns the old value, so the first call reports and later ones return at once.
    // OnDestroyed reads the same flag.
    if (std::exchange(readinessMarked, true)) return;
    SceneTransitionManager::Instance()->MarkReady(ReadinessKey);
    Log::Info("[MainGameEntry] 场景就绪标记已上报，撤加载遮罩");
    WorldNoticeMarqueeService::Current().NotifyMainSceneReady();
}

void MainGameEntry::OnDestroyed() {
    DailyChatService::Current().NotifyMainSceneActive(false);
    modal.Unregister();
    // A scene that goes before its routine has run, within its first frame for example, still
    // reports its key, or the transition could wait for a mark that no one would set.
    if (auto* scenes = SceneTransitionManager::Instance(); scenes && !readinessMarked) scenes->MarkReady(ReadinessKey);
}

REGISTER(MainGameEntry)

}  // namespace MainGame
