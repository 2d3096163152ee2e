/*
 * Brings the program from the start screen to the login and from there to the main scene. Begin()
 * waits for the language and the tables, fills in the hooks and services, subscribes to the
 * signals and only then opens the login panel. From there on signals drive it: a completed login
 * starts the session's loads and the preload flow, and LoadingFinishedSignal closes the panel and
 * switches scenes. Tables that fail or are late are logged, but do not keep the login shut.
 */
#include "MainGame/Session/LoadingSceneEntry.h"

#include <pugixml.hpp>

#include "GameServerApi/GameServerApiHub.h"
#include "GameServerApi/ServerApiHooks.h"
#include "MainGame/Bag/ItemDataConfig.h"
#include "MainGame/Bag/ItemIconLibrary.h"
#include "MainGame/Bag/XmlItemCatalogService.h"
#include "MainGame/Chat/ChatContentConfigService.h"
#include "MainGame/Common/Taps.h"
#include "MainGame/Core/ServerMessageResolver.h"
#include "MainGame/Equipment/EquipDataService.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Notices/LoginNoticeService.h"
#include "MainGame/Notices/WorldNoticeMarqueeService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Session/PlayerServices.h"
#include "MainGame/Session/SessionResetRegistry.h"
#include "MainGame/Shop/ShopDataService.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "MainGame/Tasks/TaskTemplateConfigService.h"
#include "MainGame/Tips/ScreenWatchers.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Adverts/RemotePanels.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "boot/StartLanguage.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/Now.h"

namespace MainGame {

static constexpr double LongestLoad = 6;  // seconds, of all tables together; what comes later is used all the same

// ---- Before the login

Task LoadingSceneEntry::Begin() {
    if (!ServiceContainer::Find<ILocalStorage>()) co_return;  // the screen says why
    const double startedAt = Now(Clock::Real);
    Log::Info("[LoadingSceneEntry] 开始于启动后 {:.2f}s", startedAt);
    // Runs beside this routine and is not awaited, so the measurement delays nothing.
    Start(NoteFirstFrame(startedAt));
    PanelLoadFailureTipService::EnsureCreated();
    DataManager& data = DataManager::GetInstance();
    data.Preload(DataConfig::ServerMessages);  // while the language comes
    data.Preload(DataConfig::ItemData);
    if (auto* remotePanels = RemoteCatalogsPanelBootstrap::Instance())
        remotePanels->Register();  // the login's are here already
    else
        Log::Warning(
            "[LoadingSceneEntry] 场景里没有 RemoteCatalogsPanelBootstrap，直接打开登录页，远程页面可能无法加载");
    if (auto* localization = ServiceContainer::Find<ILocalizationModule>()) {
        Log::Info("[LoadingSceneEntry] 等待 LocalizationModule 初始化...");
        co_await Until([localization] { return localization->IsReady(); });  // which gives up by itself
        Log::Info("[LoadingSceneEntry] LocalizationModule 初始化完成。");
        data.Initialize(localization);
    }
    co_await LoadTables();
    RegisterServices();
    // Subscribed before the login panel opens: a login that ended sooner would publish its signal
    // to nobody, and the preload would not start.
    SignalBus::Subscribe(this, &LoadingSceneEntry::OnLoginCompleted);
    SignalBus::Subscribe(this, &LoadingSceneEntry::OnLoadingFinished);
    SignalBus::Subscribe(this, &LoadingSceneEntry::OnPreloadFailed);
    Log::Info("[LoadingSceneEntry] 已订阅 Login/Preload 信号");
    PlaySceneMusic();
    co_await OpenLoginPanel();
}

// When the player first sees the loading page.
Task LoadingSceneEntry::NoteFirstFrame(double startedAt) {
    // Begun at 1.20 s and resumed at 1.25 s, it logs 1.25 since the start of the program and 0.05
    // since the start of this routine.
    co_await NextFrame();
    const double now = Now(Clock::Real);
    Log::Info("[LoadingSceneEntry] 首帧于启动后 {:.2f}s（流程开始后 {:.2f}s）", now, now - startedAt);
}

// All three loads are begun before the first wait, so they share one time limit instead of adding
// up their own.
Task LoadingSceneEntry::LoadTables() {
    auto& messages = ServerMessageResolver::Current();
    auto& items = ItemDataConfig::Current();
    auto& icons = ItemIconLibrary::Current();
    messages.EnsureLoaded();
    items.EnsureLoaded();
    icons.EnsureLoaded();
    // Ended means no longer under way, whether it went well or not. A table that fails early
    // therefore does not use up the whole time limit.
    const auto ended = [&] {
        return !messages.IsLoading() && !items.IsLoading() && (icons.IsReady() || icons.IsFailed());
    };
    // After six seconds the login goes on regardless. An item table that is still on its way then
    // is logged as failed below, although it can be used once it arrives.
    co_await Until(ended, LongestLoad);
    if (!items.IsLoaded())
        Log::Error("[LoadingSceneEntry] 道具清单预热失败（ItemData.xml），道具名称/图标/稀有度将不可用。");
    if (!icons.IsReady()) Log::Warning("[LoadingSceneEntry] 物品图标表预热失败，物品图标将不显示。");
}

// The hooks let the server API layer call up into this module without depending on it. They look
// up the current service at each call and hold no pointer to one.
void LoadingSceneEntry::RegisterServices() {
    SetMessageRenderer(ServerMessageResolver::Render);
    ServerApiHooks& hooks = ServerApiHooks::Current();
    hooks.resetSession = SessionResetRegistry::ResetAll;
    hooks.applyTaskContent = [](GameTaskItemModel& task) { TaskTemplateConfigService::Current().ApplyContent(task); };
    hooks.taskName = [](int32_t templateId) {
        return TaskTemplateConfigService::ResolveName(TaskTemplateConfigService::Current().TryGet(templateId));
    };
    hooks.applyChatContent = [](AnsweredChatTopicModel& topic) { ChatContentConfigService::Current().Enrich(topic); };
    auto* container = ServiceContainer::DefaultOrNull();
    // Without a container the hooks set so far stay in place, but no service is registered and the
    // language hook is not set.
    if (!container) return;
    // The loading scene can be entered more than once in a run, and a refresher that is registered
    // already is kept.
    if (!container->IsRegistered<ILocalizationDataRefresher>())
        container->Register<ILocalizationDataRefresher>(&DataManager::GetInstance());
    container->Register<IItemCatalogService>(std::make_shared<XmlItemCatalogService>());
    RegisterPlayerServices();
    // Asked anew at each call, so a language that is changed later is followed. Without a
    // localization module the code is empty.
    hooks.clientLanguageCode = [] {
        const auto* localization = ServiceContainer::Find<ILocalizationModule>();
        return localization ? localization->CurrentLanguageCode() : "";
    };
}

// It is the mini-games', which stand on this module and are not part of every program.
void LoadingSceneEntry::PreloadEnergyPanel() {
    // A program without the mini-games is a normal case and passes in silence. Only a panel that
    // should be there and does not load is worth the warning below.
    if (!Application::Current().types.Find("MiniGames", EnumName(PanelType::StaminaWindow))) return;
    const auto report = [](AbstractBasePanel* panel) {
        panel ? Log::Info("[LoadingSceneEntry] 体力弹窗预载完成（panelKey=StaminaWindow）。")
              : Log::Warning(
                    "[LoadingSceneEntry] 体力弹窗预载失败（panelKey=StaminaWindow），请检查它是否已在面板目录中登记。");
    };
    Panels::PreloadAsync(PanelType::StaminaWindow, {this, report});
}

Task LoadingSceneEntry::OpenLoginPanel() {
    UIManager* panels = UIManager::Instance();
    if (!panels) {
        Log::Error("[LoadingSceneEntry] UIManager 不存在，无法打开登录页");
        // This way out leaves the start screen standing, since it has to carry the message.
        co_return screen->ShowMessage(Boot::Translated("游戏没有完整启动，请重新打开。"));
    }
    PreloadEnergyPanel();
    CaptureGuardOverlayService::EnsureCreated();
    ClickFeedbackController::EnsureCreated();
    panels->Show(EnumName(PanelType::LoginPanel));
    co_await Seconds(1);  // it fades in over the same town
    Destroy(screen->node);
}

// ---- After it

void LoadingSceneEntry::OnLoginCompleted(const LoginCompletedSignal& signal) {
    Log::Info("[LoadingSceneEntry] 收到 LoginCompletedSignal: way={}", EnumName(signal.Way));
    // Everything below talks to the server, so without the bridge nothing is begun and the login
    // panel stays open.
    if (!ServiceContainer::Find<ServerBridgeRoot>())
        return Log::Error("[LoadingSceneEntry] ServerBridgeRoot 未注册到 DI 容器，无法继续");
    // Beside the preload, which waits for none of these.
    SceneDataService::Current().InitializeForSession();
    SceneDataService::Current().LoadFromServer();
    PreloadOnboardingProgress();
    MailService::Current().Initialize();
    LoginNoticeService::Current().Initialize();
    WorldNoticeMarqueeService::Current().Initialize();
    ShopDataService::Current().EnsureLoaded();
    EquipDataService::Current().EnsureLoaded();
    // Its PreloadCompletedSignal is not subscribed to here. The switch of scenes waits for
    // LoadingFinishedSignal instead.
    preloadFlow.Run();
}

// Nobody waits for it: the town asks again, or is told when it comes.
void LoadingSceneEntry::PreloadOnboardingProgress() {
    StoryProgressCoordinator::Current().LoadProgress().Then(this, [](const auto& answer) {
        if (!answer)
            return Log::Warning("[LoadingSceneEntry] 预加载 GetProgress 失败（静默，MainScene 会回退）: {}",
                                answer.errorMessage);
        // A successful answer without data counts as an empty progress and is logged as 0 and 0,
        // not as a failure.
        const StoryProgressResultModel progress = answer.data.value_or(StoryProgressResultModel());
        Log::Info("[LoadingSceneEntry] 预加载 GetProgress 成功: completedChains={}, inProgress={}",
                  progress.completedChains.size(), progress.inProgress.size());
    });
}

void LoadingSceneEntry::OnLoadingFinished(const LoadingFinishedSignal& signal) {
    Log::Info("[LoadingSceneEntry] 收到 LoadingFinishedSignal: isNewUser={}, playerId={}, identityCode={}, hasData={}",
              signal.IsNewUser, signal.Profile.playerId, signal.IsNewUser ? "<null>" : signal.Profile.identityCode,
              UserDataService::Current().HasData());
    SwitchToMainScene();
}

void LoadingSceneEntry::SwitchToMainScene() {
    Log::Info("[LoadingSceneEntry] 关闭登录页并切换到 MainScene");
    if (UIManager* panels = UIManager::Instance()) panels->Close(EnumName(PanelType::LoginPanel));
    SceneTransitionManager::Instance()->LoadSceneAsync(mainSceneName, SceneTransitionAnimations::Fade);
}

// Nothing is closed or switched here, so the login panel stays. The flow has cleared its running
// task before this signal, so another completed login can run it again.
void LoadingSceneEntry::OnPreloadFailed(const PreloadFailedSignal& signal) {
    Log::Error("[LoadingSceneEntry] 预加载失败: stage={}, error={}", signal.StageLabel, signal.ErrorMessage);
}

REGISTER(LoadingSceneEntry)

}  // namespace MainGame
