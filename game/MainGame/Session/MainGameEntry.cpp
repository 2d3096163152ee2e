/*
 * Builds the main scene, decides once per entry what the player sees first, and reports when the
 * loading mask may go. OnFirstFrame() builds everything, then a coroutine gathers the facts in
 * WhoEnters(), has DecideOnboarding() choose a path and carries it out in Follow(). A path leads
 * to the introduction, to character selection or straight to the hub. Two gates are opened
 * separately: readinessMarked stands for the mask, modal for the pop-ups, which the introduction
 * holds back until its chain completes or aborts. A decision made on thin knowledge is kept in
 * isDecidedForNow and made again when the progress arrives.
 */
#include "MainGame/Session/MainGameEntry.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Common/People/Characters.h"
#include "MainGame/Guides/Aim.h"
#include "MainGame/Guides/Chains/HubMoment.h"
#include "MainGame/Guides/Chains/ItemGuideControllers.h"
#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Guides/Chains/ReportedGuideControllers.h"
#include "MainGame/Guides/Chains/SceneUnlockGuideController.h"
#include "MainGame/Guides/Hand/RelationGuideControllers.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Map/ZonePanel.h"
#include "MainGame/Notices/LoginNoticeService.h"
#include "MainGame/Notices/WorldNoticeMarqueeService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Push/MainGameLongConnectionHost.h"
#include "MainGame/Reminders/LocalNotificationManager.h"
#include "MainGame/Reminders/RedDotServices.h"
#include "MainGame/Session/NewPlayerFlow.h"
#include "MainGame/Session/PlayerServices.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/Playback/StoryPlaybackController.h"
#include "MainGame/Story/StoryTriggers.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "MainGame/Tips/ScreenWatchers.h"
#include "ReZazerove/Flows.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Attention/Backstage.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/Changes.h"
#include "core/LaterFrame.h"
#include "core/Log.h"

namespace MainGame {
namespace {

// A parameter that is not set or is not a string gives an empty text, which the callers take as
// "none asked for".
std::string SceneParameter(const std::string& key) {
    const PanelData value = SceneTransitionManager::Instance()->GetSceneParam(key);
    const auto* text = value.As<std::string>();
    return text ? *text : "";
}

// Takes its text by value, because the coroutine outlives the temporary that it is called with.
// The wait ends after ten seconds at the latest, so the panel may still be absent afterwards and
// is checked for null.
Task FocusOnMap(std::string sceneName) {
    co_await Until([] { return Panels::IsPresent(PanelType::ZonePanel); }, 10);
    co_await NextFrame();  // it has been laid out
    auto* map = Panels::Get<ZonePanel>(PanelType::ZonePanel);
    if (!map || sceneName.empty() || Aim::IsAnyIn(map->node)) co_return;  // a guide shows another place
    Log::Info("[MainGameEntry] 定位 ZonePanel 到目标场景按钮 '{}'", sceneName);
    map->ScrollToTargetImmediate(sceneName);
}

void ShowDebugConsole() {
    if (GameConfigs::IsDebug()) Panels::Load(PanelType::DebugGmConsolePanel);
}

void EnsureTaskManager() {
    TaskDataService::Current().EnsureGuidanceConfigRegistered();
    TaskDataService::Current().ResolveOrCreate();
}

// The mini-games stand on this module, so their part of an arrival is known here only by its name.
void SendOwedWins(Node& town) {
    // Where the type is not registered, the town is simply built without it.
    if (const TypeInfo* sender = Application::Current().types.Find("MiniGames", "OwedWinsSender")) town.Add(*sender);
}

void StartPushFedServices() {
    DailyChatService::Current().Initialize();
    // OnDestroyed() takes this back with false when the scene goes.
    DailyChatService::Current().NotifyMainSceneActive(true);
    MailService::Current().Initialize();
    TrainRedDotService::Current().Initialize();
    SigninRedDotService::Current().Initialize();
    AchievementRedDotService::Current().Initialize();
    LoginNoticeService::Current().Initialize();
    WorldNoticeMarqueeService::Current().Initialize();
}

// Tries the cache, then the server. The two kinds of nothing differ: nullopt means that the
// progress is unknown, an empty model that the server has answered and knows of none. The decision
// needs that difference, so a failure must not be turned into an empty model.
TaskOf<std::optional<StoryProgressResultModel>> FindProgress(std::string chainId) {
    if (const auto& cached = OnboardingProgressCache::Current().Progress) {
        Log::Info("[MainGameEntry] 命中预加载缓存，跳过 GetProgress 网络请求");
        co_return cached;
    }
    Log::Info("[MainGameEntry] 缓存未命中，回退 GetProgress 网络请求");
    if (!ServiceContainer::Find<ServerBridgeRoot>()) {
        Log::Warning("[MainGameEntry] Hub 构造失败，降级本地判断: ServerBridgeRoot 未注册");
        co_return std::nullopt;
    }
    // Without a chain there is nothing to ask the server about, though a cached progress has been
    // returned above even then.
    if (chainId.empty()) co_return std::nullopt;
    const GameServerApiHub hub = GameServerApiHub::CreateFromContainer();
    const auto answer = co_await hub.storyProgress.GetProgress(chainId);
    // Success without data is the empty model, not nullopt.
    if (answer) co_return answer.data.value_or(StoryProgressResultModel());
    Log::Warning("[MainGameEntry] GetProgress 失败，降级本地判断: {}", answer.errorMessage);
    co_return OnboardingProgressCache::Current().Progress;  // it may have come another way meanwhile
}

// The server's answer to the report may still be on its way when the player next comes home.
void UpdateOnboardingCache(const std::string& chainId) {
    // Enters the finished chain locally without waiting for the server. A chain that is listed
    // already is left alone, and where no progress was known an empty one is made to hold the
    // entry.
    OnboardingProgressCache& cache = OnboardingProgressCache::Current();
    if (chainId.empty() || cache.IsChainCompleted(chainId)) return;
    if (!cache.Progress) cache.Progress.emplace();
    cache.MarkChainCompleted(chainId);
    Log::Info("[MainGameEntry] 缓存已更新: chainId={} 加入 completedChains", chainId);
}

}  // namespace

void MainGameEntry::OnFirstFrame() {
    // Registered before anything is built or awaited, so that the mask waits for this key from the
    // start. From here on it has to be marked on every way out, also when the scene is destroyed
    // early.
    SceneTransitionManager::Instance()->RegisterReadinessKey(ReadinessKey);
    // Comes before the routine, because Follow() uses the orchestrator and the story trigger that
    // are created here.
    BuildScene();
    Start(StartOnboardingRoutine());
}

// Services find that they exist already; what is added to this node lives as long as the scene.
void MainGameEntry::BuildScene() {
    // "tutorials" and "story triggers" also set orchestrator and linJiaHuiStoryTrigger, on which
    // the handlers and Follow() rely, so neither can be dropped without changing those.
    const std::vector<GuardedStep> steps = {
        {"music", PlaySceneMusic},
        {"tutorials", [this] { AddOrchestrator(); }},
        {"stories", StoryPlaybackController::EnsureRegistered},
        {"dialogue", [] { Panels::PreloadAsync(PanelType::StoryDialogPanel); }},
        {"console", ShowDebugConsole},
        {"tasks", EnsureTaskManager},
        {"story triggers", [this] { AddStoryTriggers(); }},
        {"pushes", StartPushFedServices},
        {"capture guard", CaptureGuardOverlayService::EnsureCreated},
        {"load failures", PanelLoadFailureTipService::EnsureCreated},
        {"energy", RegisterPlayerServices},
        {"notifications", [] { LocalNotificationManager::Current().InitializeForSession(); }},
        {"owed wins", [this] { SendOwedWins(node); }},
        {"guides", [this] { AddGuideControllers(); }},
        {"pop-ups", [this] { modal.Register(); }},
    };
    RunGuardedSteps("[MainGameEntry] 场景构建步骤失败: ", steps);
}

void MainGameEntry::AddOrchestrator() {
    orchestrator = &node.Add<OnboardingOrchestrator>();
    // The handlers are attached before any chain can start. Either end of a chain releases the
    // pop-ups, so a missed one would hold them back for the rest of the visit.
    orchestrator->ChainCompleted.Add({this, &MainGameEntry::OnChainCompleted});
    orchestrator->ChainAborted.Add({this, &MainGameEntry::OnChainAborted});
    SignalBus::Subscribe(this, &MainGameEntry::OnCharacterSelectionConfirmed);
}

void MainGameEntry::AddStoryTriggers() {
    // Set before the two subscriptions below, whose handlers go to it directly.
    linJiaHuiStoryTrigger = &node.Add<LinJiaHuiFriendStoryTrigger>();
    TaskDataCache::Current().CacheUpdated.Add({this, &MainGameEntry::OnTaskCacheUpdated});
    OnboardingProgressCache::Current().Loaded.Add({this, &MainGameEntry::OnProgressLoaded});
    FriendStoryPlayer::Current().Bootstrap();
}

// Of those that are due at once, the first has its turn first.
void MainGameEntry::AddGuideControllers() {
    auto& capsule = node.Add<CapsuleGuideChainController>();
    auto& candle = node.Add<CandleGuideChainController>();
    auto& equipAndFashion = node.Add<EquipAndFashionGuideController>();
    // The turn follows this list and not the order of adding: capsule, equipment and fashion,
    // candle, then compensation. GiftGuideController is left out of it, so OfferWhatIsDue() does
    // not ask that one.
    chainControllers = {&capsule, &equipAndFashion, &candle, &node.Add<DCompensateGuideController>()};
    node.Add<GiftGuideController>();
}

void MainGameEntry::InitSceneUnlockGuide() {
    // Called on reaching the hub and after every completed chain, so an existing controller ends
    // it here. When the push handler is not there yet, nothing is added and the next call tries
    // again.
    if (node.Get<SceneUnlockGuideController>()) return;
    if (SceneUnlockPushHandler* handler = MainGameLongConnectionHost::SceneUnlockHandler())
        return void(SceneUnlockGuideController::Register(this, handler));
    Log::Info("[MainGameEntry] MainGameLongConnectionHost 或 SceneUnlockPushHandler 未就绪，跳过场景解锁引导");
}

void MainGameEntry::OnTaskCacheUpdated() {
    Log::Info("[MainGameEntry] TaskDataCache.CacheUpdated，重评估任务门控剧情");
    linJiaHuiStoryTrigger->TryTrigger();
}

// On a bad line it comes when the player has long been in town, and nothing was due before.
void MainGameEntry::OnProgressLoaded() {
    // As long as pop-ups are held back, the first decision or a chain is still under way. What is
    // due is then offered on the hub path, not from here.
    if (!modal.CanShowModal()) return;
    // The flag is lowered as it is read, so a provisional decision is made again once and later
    // arrivals of progress only offer what is due.
    if (std::exchange(isDecidedForNow, false)) return void(Start(DecideAgain()));
    OfferWhatIsDue();
}

// ---- The introduction

Task MainGameEntry::StartOnboardingRoutine() {
    co_await LaterFrame();  // what the build has added gets its first frame
    const auto chain = newUserChain.Get();
    Log::Info("[MainGameEntry] 进入主场景: chain={}, hasRunOnboarding={}", chain ? newUserChain.path : "<null>",
              HasRunOnboarding());
    const OnboardingDecision decision = DecideOnboarding(co_await WhoEnters());
    // Kept before the path is followed, so OnProgressLoaded() can already tell whether the
    // decision was provisional.
    isDecidedForNow = decision.isForNow;
    Follow(decision);
}

// Collects the facts for the decision and asks the server only where the answer could change it.
// Both waits happen while the mask is still up on a first entry, so each one that can be skipped
// shortens the loading.
TaskOf<OnboardingSituation> MainGameEntry::WhoEnters() {
    const auto chain = newUserChain.Get();
    const UserDataService& user = UserDataService::Current();
    TaskDataService& tasks = TaskDataService::Current();
    // A chain without steps is treated like no chain at all: its id stays empty.
    OnboardingSituation player{.chainId = chain && !chain->steps.empty() ? chain->chainId : ""};
    if (user.HasCharacter()) {
        // With the limit of 3, a player who has reached main task 4 is past the gate, and one at 3
        // is not. Without a snapshot the gate is not judged, and the progress is asked for
        // instead.
        if (co_await tasks.AwaitSnapshot())
            player.isPastFirstTasks = tasks.MainTaskReached() > OnboardingTaskGateMaxSortOrder;
        // Whoever is past them enters whatever it says, and does not wait for it behind the mask.
        if (!player.isPastFirstTasks) player.progress = co_await FindProgress(player.chainId);
    } else {
        // Whoever has none begins at the beginning: nothing that the server could tell is worth a wait.
        player.progress = OnboardingProgressCache::Current().Progress;
    }
    // Read after the waits above, since the user data may have changed while they lasted.
    player.hasProfile = user.HasData();
    player.hasCharacter = user.HasCharacter();
    player.hasRunOnboarding = HasRunOnboarding();
    co_return player;
}

// Whoever was let into the town because nothing was known of him may have left in the middle of his introduction. It
// goes on at the next quiet moment.
Task MainGameEntry::DecideAgain() {
    // The facts are gathered afresh, now that the progress is known, and not taken over from the
    // first decision.
    const OnboardingDecision decision = DecideOnboarding(co_await WhoEnters());
    // Only these two paths begin an introduction. With any other outcome the player keeps the town
    // he is in and is merely offered what is due.
    if (decision.path != OnboardingPath::ResumeChain && decision.path != OnboardingPath::StartChain)
        co_return OfferWhatIsDue();
    // Held in a local until the routine ends, so the turn still covers showing the town and
    // starting the chain.
    const Attention::Turn hub = co_await HubMoment::Take("[MainGameEntry] ", HubMoment::Leftovers::MustBeClosed);
    HubMoment::ShowTown();
    Follow(decision);
}

void MainGameEntry::Follow(const OnboardingDecision& decision) {
    const auto chain = newUserChain.Get();
    // HubOnly leaves the flag as it was: its log line below reads it to tell a chain that has run
    // from a player who needs none. WhoEnters() passes it to the next decision.
    if (decision.path != OnboardingPath::HubOnly) HasRunOnboarding() = true;
    switch (decision.path) {
        case OnboardingPath::NoProfile:
            Log::Error("[MainGameEntry] 玩家资料缺失，无法进入小镇");
            OfferToEnterAgain();
            // The mask has to go on this path too, or it would cover the offer to enter again. The
            // pop-ups are not released.
            return MarkSceneReady();
        case OnboardingPath::PastFirstTasks:
            Log::Info("[MainGameEntry] 任务门拦截：主线任务 sortOrder>{}，跳过新手引导链",
                      OnboardingTaskGateMaxSortOrder);
            return ShowMainSceneOnly();
        case OnboardingPath::ChainCompleted:
            Log::Info("[MainGameEntry] 服务端显示链路 '{}' 已完成，跳过 onboarding", chain->chainId);
            return ShowMainSceneOnly();
        case OnboardingPath::ResumeChain:
            Log::Info("[MainGameEntry] 恢复链路 '{}' step={}", chain->chainId, decision.resumeStepId);
            // The chain takes the place of the hub, so ShowMainSceneOnly() is not called. The
            // pop-ups stay held until OnChainCompleted() or OnChainAborted().
            orchestrator->ResumeChain(chain, decision.resumeStepId);
            return void(Start(MarkReadyAfterStories()));
        case OnboardingPath::StartChain:
            Log::Info("[MainGameEntry] 已选角(identityCode={})但引导链未完成，跳过重生剧情+选角，直接启动引导链",
                      UserDataService::Current().Profile()->IdentityCode);
            orchestrator->StartChain(chain);
            return void(Start(MarkReadyAfterStories()));
        case OnboardingPath::NewPlayer:
            // Only loaded ahead here. The chain starts in OnCharacterSelectionConfirmed(), after
            // the player has chosen, and the new player flow is handed MarkSceneReady() to lift
            // the mask.
            if (chain) orchestrator->PreloadChain(*chain);
            return node.Add<NewPlayerFlow>().Begin(rebirthTimelineAsset, {this, &MainGameEntry::MarkSceneReady});
        case OnboardingPath::HubOnly:
            Log::Info("[MainGameEntry] {}", HasRunOnboarding()
                                                ? "引导链已执行过，跳过，仅显示主场景"
                                                : "completedChains 非空（老用户）或链路为空，仅显示主场景");
            return ShowMainSceneOnly();
    }
}

void MainGameEntry::OnCharacterSelectionConfirmed(const CharacterSelectionConfirmedSignal& signal) {
    Log::Info("[MainGameEntry] 收到选角完成信号: identityCode={}, character={}", signal.IdentityCode,
              signal.Character ? signal.Character->characterName : "<null>");
    Panels::Close(PanelType::SelectCharacterPanel);
    orchestrator->StartChain(newUserChain.Get());
}

// Of any chain, also a later tutorial's.
void MainGameEntry::OnChainCompleted() {
    const auto last = orchestrator->LastCompletedChain();
    Log::Info("[MainGameEntry] 链完成（{}），放行弹窗门控", last ? last->chainId : "<null>");
    // Only the introduction is written to the cache. A later tutorial that ends here releases the
    // pop-ups just the same, but leaves the cache untouched.
    if (last && last == newUserChain.Get()) UpdateOnboardingCache(last->chainId);
    linJiaHuiStoryTrigger->TryTrigger();
    InitSceneUnlockGuide();
    // Last, so that a story or guide that has become due is offered before the pop-ups are let in.
    // ShowMainSceneOnly() keeps the same order.
    modal.MarkReady();
}

void MainGameEntry::OnChainAborted(const std::string& chainId) {
    Log::Info("[MainGameEntry] 链中止（{}），放行弹窗门控（不写缓存、不触发后续链）", chainId);
    // A broken-off chain must open this gate as well. It is not entered as completed, so a later
    // decision can still take the introduction up again.
    modal.MarkReady();
}

// ---- The hub

void MainGameEntry::ShowMainSceneOnly() {
    // Comes first, because FollowSceneParameters() needs the hub's instance and gives up without
    // one.
    Panels::Show(PanelType::MainSceneGuidePanel);
    FollowSceneParameters();
    OfferWhatIsDue();
    InitSceneUnlockGuide();
    modal.MarkReady();
    Start(MarkReadyAfterStories());
}

// The loading page opens on a story that is due, not on the town before it.
Task MainGameEntry::MarkReadyAfterStories() {
    // On a second decision the mask has long been lifted, and there is nothing to wait for.
    if (readinessMarked) co_return;
    const auto visit = Backstage::Enter();
    // One later frame gives a story or chain that was just begun the chance to appear before the
    // mask goes.
    co_await LaterFrame();
    MarkSceneReady();
}

// Asks all of them each time instead of stopping at the first that is due. The order decides who
// comes first: the friend story trigger, the guides in the order of their list, then the main
// scene stories.
void MainGameEntry::OfferWhatIsDue() {
    linJiaHuiStoryTrigger->TryTrigger();
    for (const Ref<GuideChainController>& controller : chainControllers) controller->EvaluateFromMainScene();
    FriendStoryPlayer::Current().TryPlayMainSceneStories();
}

// Who comes home from a venue finds himself where he left.
void MainGameEntry::FollowSceneParameters() {
    const std::string subPanel = SceneParameter("targetSubPanel");
    MainSceneGuidePanel* hub = MainSceneGuidePanel::Instance();
    if (subPanel.empty() || !hub) return;
    Log::Info("[MainGameEntry] 跨场景参数指定切换到子面板 '{}'", subPanel);
    hub->SwitchPanel(subPanel);
    // Only the zone panel has a place to scroll to; with any other panel the switch itself is all.
    if (subPanel == Key(PanelType::ZonePanel)) Start(FocusOnMap(SceneParameter("targetZoneScene")));
}

void MainGameEntry::MarkSceneReady() {
    // Several paths lead here, and the new player flow calls it too. The key is reported and the
    // marquee told only the first time.
    if (!First(readinessMarked)) return;
    SceneTransitionManager::Instance()->MarkReady(ReadinessKey);
    Log::Info("[MainGameEntry] 场景就绪标记已上报，撤加载遮罩");
    WorldNoticeMarqueeService::Current().NotifyMainSceneReady();
}

void MainGameEntry::OnDestroyed() {
    DailyChatService::Current().NotifyMainSceneActive(false);
    modal.Unregister();
    // A scene that goes before it was ready still reports its key, so that nothing keeps waiting
    // for it. This bypasses MarkSceneReady(), because the marquee must not be told that the town
    // is ready.
    if (auto* scenes = SceneTransitionManager::Instance(); scenes && !readinessMarked) scenes->MarkReady(ReadinessKey);
}

REGISTER(MainGameEntry)

}  // namespace MainGame
