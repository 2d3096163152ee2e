/*
 * Carries one story at a time from request to end. Play and PlayPreview each build a record and
 * hand it to Begin, which loads the story and asks for the dialogue panel; the panel's answer
 * shows it and starts the wait for backgrounds, and that wait ends by starting the story. These
 * steps run through callbacks and tasks, so a step that resumes late compares the serial it was
 * given with the current one. The end signal, a closed panel, a failure and destruction meet in
 * Finish, which takes the record away first, so a second call finds nothing to do.
 */
#include "MainGame/Story/Playback/StoryPlaybackController.h"

#include "MainGame/Common/People/CharacterAssetLoader.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/Playback/StoryAssets.h"
#include "MainGame/Story/Playback/StoryPreviewSession.h"
#include "ReZazerove/PersistentServices.h"
#include "ReZazerove/Story/StorySystemSettingsSO.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Story/StoryDialogPanelBase.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

REGISTER(StoryPlaybackController)

namespace {

constexpr PanelType Dialogue = PanelType::StoryDialogPanel;
constexpr double LongestPreload = 10;  // seconds; then the story begins, and its backgrounds come when they come

struct TheController {
    Ref<StoryPlaybackController> instance;
};

StoryDialogPanelBase* DialoguePanel() {
    return Panels::Get<StoryDialogPanelBase>(Dialogue);
}

// The last story's panel may still be on its way out. Its farewell must not be taken for the next story's.
void FlushDialoguePanel() {
    if (auto* panel = DialoguePanel()) panel->FlushPendingExit();
}

// One that has ended still fades, and whatever follows would be seen through it.
Task TellOnceItHasLeft(IStoryPlaybackController::Done onDone, StoryOutcome outcome) {
    // Past this limit the caller is told anyway, so a panel that stays up cannot hold the outcome
    // back for good.
    constexpr double LimitSeconds = 1;
    const auto hasLeft = [] {
        const auto* panel = DialoguePanel();
        return !panel || !panel->node.Active() || panel->State() != PanelState::Started;
    };
    // At least a frame passes even when no panel is there, so onDone runs after Finish has let go
    // of the record and may begin another story at once.
    co_await NextFrame();
    co_await Until(hasLeft, LimitSeconds);
    onDone(outcome);
}

}  // namespace

// All that one run needs. Dropping the record also drops its preloader and its turn, so Finish
// keeps it alive until its own last line.
struct StoryPlaybackController::Playback {
    std::string storyId, savedStateJson;
    Done onDone;
    // started turns true just before the module is told to start; until then end signals are
    // ignored and a closed panel counts as an abort.
    bool isPreview = false, started = false;
    std::unique_ptr<StoryAssetPreloader> preloader;
    TaskHandle preloadRoutine;
    // Taken while the record is being built. It must stay below storyId, because members are
    // initialised in order of declaration and this one reads it.
    Attention::Turn turn = Attention::Current().Seize(storyId);
};

// ---- Its life

StoryPlaybackController::StoryPlaybackController() : characterAssetLoader(std::make_unique<CharacterAssetLoader>()) {}
StoryPlaybackController::~StoryPlaybackController() = default;

StoryPlaybackController* StoryPlaybackController::Instance() {
    return Application::Current().Service<TheController>().instance.Get();
}

void StoryPlaybackController::EnsureRegistered() {
    IServiceContainer& container = ServiceContainer::Default();
    if (container.IsRegistered<IStoryPlaybackController>()) return;
    // OnCreated fills the instance, and the next line reads it back, so it has to have run by the
    // time Create returns.
    if (!Instance()) PersistentServices::Create<StoryPlaybackController>("StoryPlaybackController");
    container.Register<IStoryPlaybackController>(Instance());
}

void StoryPlaybackController::OnCreated() {
    // A second controller removes itself before it touches the shared instance. Its own
    // OnDestroyed then finds no playback and changes nothing.
    if (Instance()) return Destroy(node);
    Application::Current().Service<TheController>().instance = this;
    PersistentServices::Protect(&node);
}

void StoryPlaybackController::OnDestroyed() {
    Finish(StoryOutcome::Aborted, "控制器销毁（OnDestroy）");
}

// Gives a reference into the record, good only until the playback ends; copy it to keep it longer.
// When idle it refers to a static empty string.
const std::string& StoryPlaybackController::CurrentStoryId() const {
    static const std::string none;
    return playback ? playback->storyId : none;
}

// ---- A playback is accepted

bool StoryPlaybackController::Play(const std::string& storyId, const std::string& savedStateJson, Done onDone) {
    // Flushed only when idle, since a running story needs its panel. The question is asked again
    // below because whatever runs during the flush could have begun a story.
    if (!IsPlaying()) FlushDialoguePanel();
    if (IsPlaying()) {
        Log::Warning("[StoryPlaybackController] Play 被拒：已有剧情在播（current={}），拒绝 storyId={}",
                     CurrentStoryId(), storyId);
        return false;
    }
    if (storyId.empty()) return Log::Warning("[StoryPlaybackController] storyId 为空，拒绝 Play"), false;
    // Comes after the refusals, so a rejected call leaves a preview as it was.
    StoryPreviewSession::Current().End("非预览播放开始，清除残留预览会话");
    return Begin(std::make_unique<Playback>(Playback{storyId, savedStateJson, std::move(onDone)}));
}

bool StoryPlaybackController::PlayPreview(const std::string& storyId) {
    if (!IsPlaying()) FlushDialoguePanel();
    if (IsPlaying()) {
        Log::Warning("[StoryPlaybackController][preview] PlayPreview 被拒：已有剧情在播（current={}）",
                     CurrentStoryId());
        return false;
    }
    const auto [alias, triedPaths] = StoryPreviewSession::TryResolvePreviewId(storyId);
    if (alias.empty()) {
        Log::Warning("[StoryPlaybackController][preview] 未找到剧情资源 storyId='{}'，已尝试: {}", storyId, triedPaths);
        return false;
    }
    // A title found in the root folder gets an empty folder prefix, so its alias equals its id. An
    // id that already carries its folder also equals its alias, but is no cause for a warning;
    // hence the search for a slash.
    if (alias == storyId && alias.find('/') == alias.npos)
        Log::Warning(
            "[StoryPlaybackController][preview] storyId='{}' 位于 Stories/ 根目录，别名与真实 id "
            "相同（身份隔离失效）；后端上报仍由预览守卫拦截",
            storyId);
    // Opened before Begin, so that the session already stands when the story is loaded.
    StoryPreviewSession::Current().Begin(storyId, alias);
    if (Begin(std::make_unique<Playback>(Playback{.storyId = alias, .isPreview = true}))) return true;
    // Needed when Begin refuses before it has taken the record, as with no story module. After a
    // failed load Finish has already ended the session, and this call does nothing.
    StoryPreviewSession::Current().End("Play 被拒（LoadStory/编排失败）");
    return false;
}

// False means that nothing was begun and onDone will not be called. True means accepted: a later
// failure, even one inside PreparePanel, reaches the caller through onDone as Failed.
bool StoryPlaybackController::Begin(std::unique_ptr<Playback> wanted) {
    if (!storyModule) storyModule = ServiceContainer::Find<IStoryModule>();
    if (!storyModule) return Log::Warning("[StoryPlaybackController] IStoryModule 未注册，拒绝 Play"), false;
    playback = std::move(wanted);
    // Goes up with each record, so two runs of the same story can still be told apart.
    ++serial;
    Log::Info(Format("[StoryPlaybackController] Play storyId={0} savedState={1}", playback->storyId,
                     !playback->savedStateJson.empty()));
    if (!LoadStory()) {
        Log::Warning("[StoryPlaybackController] LoadStory 失败 storyId={}，中止", playback->storyId);
        playback->onDone = {};  // the caller hears it from the result
        return CleanupPlayback(), false;
    }
    playback->preloader = std::make_unique<StoryAssetPreloader>(*characterAssetLoader);
    PreparePanel();
    return true;
}

// Used by Begin, and again by StartStory if the module has changed hands. Ownership is taken only
// after a successful load, so a failed one leaves the owner alone.
bool StoryPlaybackController::LoadStory() {
    if (!storyModule->LoadStory(playback->storyId)) return false;
    storyModule->SetOwner(this);
    // Removes the binding of an earlier load, so that the name is free for the new one.
    storyModule->UnbindExternalFunction("ui_load");
    // The module keeps this function and may call it after the controller is gone, so it holds a
    // Ref and tests it. A script that calls ui_load without an argument makes at() throw.
    storyModule->BindExternalFunction("ui_load", [self = Ref(this)](const std::vector<std::string>& arguments) {
        if (self) self->OnUiLoad(arguments.at(0));
        return std::string();
    });
    return true;
}

void StoryPlaybackController::OnUiLoad(const std::string& panelKey) {
    if (playback && playback->isPreview)
        return Log::Info("[StoryPlaybackController][preview] 忽略 ui_load('{}')，预览不打开任何面板", panelKey);
    const FriendViewData* tipFriend =
        FriendDataCache::Current().TryGetByFriendCode(FriendStoryPlayer::Current().PendingTipFriendCode());
    // The context goes along only when the script asks for this very panel and the pending friend
    // is in the cache. If either is missing, the panel opens by its key alone.
    if (panelKey != Key(PanelType::MyTeamPanel) || !tipFriend) return Panels::Load(panelKey);
    const MyTeamPanelContext context{tipFriend->relationId, tipFriend->friendId, tipFriend->npcConfig};
    Panels::Load(panelKey, context);
    Log::Info("[StoryPlaybackController] ui_load 打开 MyTeamPanel 并注入引导朋友: code={} relationId={}",
              context.CharacterCode, context.RelationId);
}

// ---- The panel, the backgrounds, the first line

void StoryPlaybackController::PreparePanel() {
    UIManager* panels = UIManager::Instance();
    if (!panels) return Log::Warning("[StoryPlaybackController] UIManager 不存在，无法准备面板"), CleanupPlayback();
    // Serial and id are copied because the answer may come after the record has been replaced. If
    // run 4 asks, is closed, and run 5 begins, the answer for 4 finds serial 5 and stops there.
    const auto answered = [this, expected = serial, storyId = playback->storyId](AbstractBasePanel* panel) {
        OnPanelReady(panel, expected, storyId);
    };
    panels->EnsurePanelReady(Key(Dialogue), {this, answered});
}

// A late answer leaves alone whatever plays by now.
void StoryPlaybackController::OnPanelReady(AbstractBasePanel* answer, uint32_t expectedSerial,
                                           const std::string& expectedStoryId) {
    if (!playback)
        return Log::Warning("[StoryPlaybackController] 面板预载完成但播放已取消（isPlaying=false），expectedStoryId={}",
                            expectedStoryId);
    if (serial != expectedSerial)
        return Log::Warning("[StoryPlaybackController] 面板预载完成但 storyId 已变（期望={}，当前={}），清理本次",
                            expectedStoryId, playback->storyId);
    // The cast gives null for a missing panel and for one of another type; the panel manager is
    // then asked directly before the playback is given up.
    auto* panel = dynamic_cast<StoryDialogPanelBase*>(answer);
    if (!panel) panel = DialoguePanel();
    if (!panel) {
        Log::Warning("[StoryPlaybackController] 面板预载失败（GetPanel 返回 null），清理: expectedStoryId={}",
                     expectedStoryId);
        return CleanupPlayback();
    }
    try {
        ShowPanel(*panel);
    } catch (const std::exception& error) {
        Log::Error("[StoryPlaybackController] onReady 异常，清理播放: {}", error.what());
        // The record goes before the panel is closed, so the OnPanelClosed that may follow finds
        // no playback and cannot report a second outcome.
        CleanupPlayback();
        Panels::Close(Dialogue);
    }
}

void StoryPlaybackController::ShowPanel(StoryDialogPanelBase& panel) {
    const uint32_t mine = serial;
    const std::string packKey = storyModule->GetLocalizationPackKey(playback->storyId);
    // The panel gets its module and texts before it is shown, as the showing may already make use
    // of them.
    panel.Configure(storyModule.Get(), ServiceContainer::Find<ILocalizationModule>(), packKey);
    Panels::ShowAsGlobal(Dialogue);
    if (!playback || serial != mine) return;  // somebody has closed it at once

    const std::vector<std::string> globalTags = storyModule->GetGlobalTags();
    if (globalTags.empty()) Log::Warning("[StoryPlaybackController] globalTags 为空，跳过背景预热");
    // Caught here, a failed preload costs only the backgrounds. Left to the caller's catch, it
    // would end the whole playback.
    try {
        if (!globalTags.empty()) playback->preloader->PreloadBackgrounds(globalTags, packKey);
    } catch (const std::exception& error) {
        Log::Error("[StoryPlaybackController] 背景预热异常（不阻塞播放）: {}", error.what());
    }
    const TaskHandle routine = Start(WaitForPreloads());
    // With nothing left to load, the task can get as far as StartStory inside Start, and the
    // playback may be over or replaced on return. The handle must not land in another run's
    // record.
    if (playback && serial == mine) playback->preloadRoutine = routine;
}

// Reads playback without a test after each frame, and so depends on Finish stopping this routine
// whenever the record goes.
Task StoryPlaybackController::WaitForPreloads() {
    const Clocks& clocks = Application::Current().clocks;
    const float gracePeriod = StorySystemSettingsSO::OrDefaults()->preloadGracePeriod;
    const double deadline = clocks.Now(Clock::Unscaled) + LongestPreload;
    double elapsed = 0;
    bool barShown = false;
    while (!playback->preloader->AllDone() && clocks.Now(Clock::Unscaled) < deadline) {
        // The grace period counts scaled time, the deadline unscaled. With the game's time at a
        // standstill the bar does not come up, yet the story still begins after ten seconds.
        elapsed += clocks.Delta(Clock::Scaled);
        // With a grace period of 0.5, a load that takes 0.3 seconds passes without a bar. Once
        // shown, the bar is moved on each further frame.
        if (auto* panel = DialoguePanel(); panel && elapsed >= gracePeriod) {
            if (First(barShown)) {
                panel->ShowLoadingProgress();
                Log::Info("[StoryPlaybackController] 预热超 {}s 未就绪，显示进度条", gracePeriod);
            }
            panel->SetLoadingProgress(playback->preloader->Progress());
        }
        co_await NextFrame();
    }
    if (auto* panel = DialoguePanel(); panel && barShown) panel->HideLoadingProgress();
    Log::Info("[StoryPlaybackController] 预热就绪（耗时 {:.2f}s），StartStory storyId={}", elapsed, playback->storyId);
    StartStory();
}

// Listeners of the first line may end this playback, and begin the next.
void StoryPlaybackController::StartStory() {
    // Copied because the record may be gone before the module's StartStory returns, while the id
    // is still needed for the log.
    const std::string storyId = playback->storyId, savedStateJson = playback->savedStateJson;
    // Flag and subscription come before the start, or an end signalled within that call would be
    // missed.
    playback->started = true;
    SignalBus::Subscribe(this, &StoryPlaybackController::OnStoryEnded);
    const bool loaded = storyModule->Owner() == this || LoadStory();  // a replay may have had the module meanwhile
    // After a success nothing of the playback is touched, since it may no longer be this one.
    if (loaded && storyModule->StartStory(storyId, savedStateJson)) return;
    Log::Warning("[StoryPlaybackController] StartStory 失败 storyId={}，清理并关面板", storyId);
    CleanupPlayback();
    Panels::Close(Dialogue);
}

// ---- The ways out

void StoryPlaybackController::OnStoryEnded(const StoryEndedSignal& signal) {
    // Other owners, such as the review panel, play through the same module, so an end counts only
    // if it names the story that was started here.
    if (!playback || !playback->started || signal.StoryId != playback->storyId) return;
    Log::Info("[StoryPlaybackController] StoryEndedSignal storyId={}，释放预热 handle", signal.StoryId);
    Finish(StoryOutcome::Ended, "剧情结束信号");
}

void StoryPlaybackController::OnPanelClosed() {
    if (!playback) return;
    Log::Info("[StoryPlaybackController] OnPanelClosed 兜底释放预热 handle(currentStoryId={})", playback->storyId);
    Finish(HasEnded() ? StoryOutcome::Ended : StoryOutcome::Aborted, "面板关闭（OnPanelClosed）");
}

// The panel hears of the end first, and may have closed before the signal comes here.
bool StoryPlaybackController::HasEnded() const {
    return playback->started && storyModule && storyModule->Owner() == this && !storyModule->CanContinue() &&
           !storyModule->IsEndPending() && storyModule->GetCurrentChoices().empty();
}

// The story stays loaded, for those who report where it ended.
void StoryPlaybackController::Finish(StoryOutcome outcome, std::string_view reason) {
    // Moved out before anything else is called: IsPlaying is false from here, and a call that
    // comes back into Finish returns at the next line.
    const std::unique_ptr<Playback> over = std::move(playback);
    if (!over) return;
    over->preloadRoutine.Stop();
    SignalBus::Unsubscribe(this, &StoryPlaybackController::OnStoryEnded);
    // If a replay has taken the module over, its ownership is left standing.
    if (storyModule && storyModule->Owner() == this) storyModule->SetOwner(nullptr);
    if (auto* panel = DialoguePanel()) panel->HideLoadingProgress();
    if (over->isPreview) StoryPreviewSession::Current().End(reason);
    // Started on the application and not on this component, so the caller still gets its answer
    // when the controller is being destroyed.
    if (over->onDone) Application::Current().Start(TellOnceItHasLeft(over->onDone, outcome));
}

}  // namespace MainGame
