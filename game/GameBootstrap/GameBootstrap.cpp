/*
 * Brings the game up from one object that outlives scenes. OnCreated applies the configs, then
 * builds storage, connection, modules, audio and platform in that order, sharing services through
 * a container. The first frame starts EnterGame, which waits for localization before it lets the
 * modules enter. Suspending flushes the storage, and quitting does so after the modules have had
 * their turn to exit.
 */
#include "GameBootstrap/GameBootstrap.h"

#include "GameBootstrap/ShopDoor.h"
#include "GameBootstrap/StoryAssetProvider.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/Storage/DataStorage.h"
#include "ReZazeroveUI/Adverts/VideoAdPlayer.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Platform/AdService.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "ReZazeroveUI/Platform/ScreenCaptureGuard.h"
#include "ReZazeroveUI/Settings/SettingPanel.h"
#include "ReZazeroveUI/Story/StoryModule.h"
#include "ReZazeroveUI/Toasts/ToastManager.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "ServerConnection/Session/Installation.h"
#include "ServerConnection/Session/PlatformCodeServerAuthProvider.h"
#include "assets/Assets.h"
#include "boot/GameServer.h"
#include "boot/StartLanguage.h"
#include "core/Log.h"
#include "device/Device.h"
#include "storage/Preferences.h"
#include "ui/Interface.h"

namespace ReZazerove {

namespace {
// The instance is held by the current Application instead of a static variable, so it belongs to
// that application.
struct TheOne {
    Ref<GameBootstrap> instance;
};
Ref<GameBootstrap>& Registered() {
    return Application::Current().Service<TheOne>().instance;
}

struct PlatformLogin final : IPlatformLogin {
    std::string Platform() const override { return PlatformBridge::Instance().Adapter().PlatformName(); }
    TaskOf<std::string> LoginPlatform() override {
        std::string code;
        // Turns the callback into a result. The code lives in the coroutine while the login is
        // awaited, and since the second callback does nothing, it stays empty unless the first is
        // called.
        co_await PlatformBridge::Instance().Adapter().Login([&code](const std::string& given) { code = given; }, [] {});
        co_return code;
    }
};
}  // namespace

GameBootstrap* GameBootstrap::Instance() {
    return Registered().Get();
}

void GameBootstrap::OnCreated() {
    // A second instance leaves before it registers anything, so the first one's services stay in
    // place.
    if (Instance()) {
        Log::Warning("[Bootstrap] 场景中存在多个 GameBootstrap 实例，已销毁重复实例。");
        return Destroy(node);
    }
    Registered() = this;
    node.SetParent(Application::Current().world.Persistent());
    // Comes before the services, so that log level and envelope mode are set when they start.
    ApplyConfigs();
    container = std::make_shared<ServiceContainer>();
    ServiceContainer::SetDefault(container);
    try {
        // Must precede the steps below: modules and platform are handed localStorage.
        CreateStorage();
    } catch (const std::exception& error) {
        // Without its memory the game would forget who plays.
        Log::Error("[Bootstrap] 本地存储创建失败: {}", error.what());
        if (screen) screen->ShowMessage(Boot::Translated("存档无法打开，游戏不能继续。请重新安装最新版本。"));
        // Leaves without connection, modules or the suspend and quit handlers.
        return SetEnabled(false);
    }
    // The connection is registered before the modules start, so they can find it in the container.
    // Audio follows the modules because it needs settingModule.
    CreateConnection();
    CreateModules();
    StartAudio();
    StartPlatform();
    Application::Current().suspended.Add({this, &GameBootstrap::FlushStorage});
    Application::Current().quit.Add({this, &GameBootstrap::OnQuit});
}

void GameBootstrap::ApplyConfigs() {
    const auto configs = ConfigRegistry::Get<GameConfigs>("GameConfigs");
    // Without configs the debug log is off and strict envelopes are on.
    NewPlatformDebugLog::SetEnabled(configs && configs->newPlatformTestDebug);
    ApiEnvelopeCodec::SetStrictSuccess(!configs || configs->apiEnvelopeStrict);
    if (!configs)
        return Log::Warning(
            "[Bootstrap] 未加载到 GameConfigs，新平台联调埋点已强制关闭；响应信封严格模式按新后端口径开启");
    DebugLogger::SetLevel(configs->logLevel);
    Application::Current().targetFrameRate = configs->TargetFrameRate;
    Log::Info("[Bootstrap] 新平台联调埋点(NewPlatformDebugLog)={}",
              configs->newPlatformTestDebug ? "已开启" : "已关闭");
    Log::Info("[Bootstrap] 响应信封严格模式(ApiEnvelopeCodec.StrictSuccess)={}",
              configs->apiEnvelopeStrict ? "已开启（success=false 视为业务失败）" : "已关闭（只认 code，兼容旧行为）");
}

void GameBootstrap::CreateStorage() {
    Installation& installation = Installation::Current();
    // Caught in OnCreated, which then shows the message and stops the start.
    if (!installation.files) throw std::runtime_error("there is no folder for data");
    preferences = std::make_shared<Preferences>(*installation.files);
    // The factory has to be registered before Create asks for a backend. It is given the object,
    // not the pointer, so the member preferences keeps that object alive.
    DataStorageRegistry::Register(std::make_shared<PreferenceStorageFactory>(*preferences));
    localStorage = DataStorageRegistry::Create(storageBackendId);
    container->Register<ILocalStorage>(localStorage);
}

void GameBootstrap::CreateConnection() {
    container->Register<IPlatformLogin>(std::make_shared<PlatformLogin>());
    serverBridgeRoot = std::make_shared<ServerBridgeRoot>(Boot::GameServer::Current().Profile());
    serverBridgeRoot->session.userChanged.Add(
        {this, [](const std::string& userId) { PlatformBridge::Instance().Adapter().SetPlayerUserID(userId); }});
    container->Register<ServerBridgeRoot>(serverBridgeRoot);
    // A plain pointer into serverBridgeRoot, which must therefore live as long as this service is
    // used.
    container->Register<LongConnectionService>(&serverBridgeRoot->longConnection);
}

void GameBootstrap::CreateModules() {
    settingModule = std::make_shared<SettingModule>(localStorage);
    localizationModule = std::make_shared<LocalizationModule>(localStorage);
    const auto guide = std::make_shared<GuideModule>();
    const auto redDots = std::make_shared<RedDotModule>();
    // Story gets a bare pointer to the localization module; the member localizationModule keeps it
    // alive.
    const auto story = std::make_shared<StoryModule>(std::make_shared<StoryAssetProvider>(), localizationModule.get());
    container->Register<ISettingModule>(settingModule);
    container->Register<ILocalizationModule>(localizationModule);
    container->Register<IGuideModule>(guide);
    container->Register<IRedDotModule>(redDots);
    container->Register<IStoryModule>(story);
    // Starts after the registrations, so a module can look up another wherever it stands in the
    // list.
    modules.Start({localizationModule, settingModule, guide, redDots, story}, *container);
}

void GameBootstrap::StartAudio() {
    auto& assets = Application::Current().Service<Assets>();
    // An empty name and an asset that fails to load both leave the pointer null, and either leads
    // to the error message.
    const auto load = [&]<class T>(std::shared_ptr<const T>& asset, const std::string& name) {
        if (!name.empty()) asset = assets.Load<T>(name);
        return asset != nullptr;
    };
    AudioManager& audio = *AudioManager::Instance();
    if (AudioManager::Catalog catalog; load(catalog, audioCatalog))
        audio.Initialize(catalog);
    else
        Log::Error(
            "[Bootstrap] 音频配置错误：audioCatalog（AudioGlobalCatalogSO）未配置，全局 SFX/UI "
            "与分类音量不可用。请检查启动场景 GameBootstrap 配置。");
    if (AudioManager::Bank bank; load(bank, defaultSceneBank))
        audio.SetSceneBank(bank);
    else
        Log::Error(
            "[Bootstrap] 音频配置错误：defaultSceneBank（SceneAudioBankSO）未配置，场景默认 BGM 与场景 SFX "
            "不可用。请检查启动场景 GameBootstrap 配置。");
    Application::Current().Service<Interface>().sound.Add(
        {&audio, [&audio](const std::string& name) { audio.PlayUI(name); }});
    // Comes last, when the catalog and bank that loaded are already in place.
    FollowSettings(*settingModule);
}

void GameBootstrap::StartPlatform() {
    PlatformBridge& platform = PlatformBridge::Instance();
    // Config, player store and advert player are handed over before InitPlatform.
    platform.SetConfig(ConfigRegistry::Get<PlatformBridgeConfig>("PlatformBridgeConfig"));
    platform.Adapter().SetLocalPlayerInfoStore(std::make_shared<LocalPlayerInfoStore>(localStorage));
    platform.SetVideoAdPlayer(std::make_shared<VideoAdPlayer>());
    platform.InitPlatform();
    ScreenCaptureGuard::Instance().Init();
    const auto configs = ConfigRegistry::Get<GameConfigs>("GameConfigs");
    // Capture is prevented unless the configs are there and say debug; missing configs count as a
    // release.
    ScreenCaptureGuard::Instance().SetPreventCapture(!configs || !configs->isDebug);
    // Looks the panel up at each call, as the UIManager may not exist yet or may have gone; the
    // page is then empty.
    AdService::Instance().CurrentPageProvider = [] {
        const UIManager* panels = UIManager::Instance();
        return panels ? panels->PeekType() : "";
    };
}

// ---- The game begins, sleeps and ends

void GameBootstrap::OnFirstFrame() {
    UIManager::WhenReady({this, [] { ShopDoor::Hang(); }});
    Start(EnterGame());
}

Task GameBootstrap::EnterGame() {
    Log::Info("[Bootstrap] 等待 LocalizationModule 初始化完成...");
    co_await Until([this] { return localizationModule->IsReady(); });  // it gives up by itself when it takes too long
    Log::Info("[Bootstrap] LocalizationModule 初始化完成。");
    // Held back until localization is ready, so modules do not enter the game before it.
    modules.EnterGame();
    if (UIManager* panels = UIManager::Instance()) panels->SetToastService(std::make_shared<RichTextToastService>());
    Device::Current().KeepAwake(true);
}

void GameBootstrap::FlushStorage() {
    // Does nothing before storage exists or when nothing has changed. A failed flush is logged and
    // the game goes on.
    if (localStorage && localStorage->IsDirty() && !localStorage->FlushToDisk())
        Log::Error("[Bootstrap] 存储落盘异常: {}", "FlushToDisk");
}

void GameBootstrap::OnQuit() {
    Device::Current().KeepAwake(false);
    // Before the flush, so that what modules store while exiting still reaches the disk.
    if (driveModuleLifecycleOnQuit) modules.Exit();
    FlushStorage();
}

void GameBootstrap::OnDestroyed() {
    // A duplicate destroyed in OnCreated also ends here, and must not remove the hooks of the
    // registered instance.
    if (Instance() != this) return;
    AdService::Instance().CurrentPageProvider = nullptr;
    PlatformBridge::Instance().SetVideoAdPlayer(nullptr);
}

REGISTER(GameBootstrap)

}  // namespace ReZazerove
