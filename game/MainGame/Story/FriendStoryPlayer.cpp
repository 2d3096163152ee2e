/*
 * Decides when stories about friends, training and rewards are due, gets them played, and does the
 * bookkeeping afterwards. Events, roster updates and entry into the main scene lead to the TryPlay
 * methods; many of these describe a Rule and pass it to Queue, which hands it to
 * StoryTriggerQueue. Stories a caller waits for go straight to the playback controller. An entry
 * in `pendingPopups` follows a queued story until it ends or is dropped; at its end it is marked
 * as played and reported, and a newly met friend may then be shown in a window. Marks on the
 * device, kept per player, carry one-shot and postponed stories over a restart.
 */
#include "MainGame/Story/FriendStoryPlayer.h"

#include <cmath>

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "MainGame/Story/StoryPendingService.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Training/TrainingDataCache.h"
#include "MainGame/Training/TrainingVideoFlow.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Time.h"
#include "device/Device.h"

namespace MainGame {

// A story that plays once, through the queue, and is reported afterwards.
struct FriendStoryPlayer::Rule {
    std::string storyId;
    int32_t tier = 0, priority = 0;
    // The friend whose red dots are refreshed when the story ends; empty when it belongs to nobody
    // in particular.
    std::string code = {};
    // Queue copies the whole rule into callbacks that run much later, yet both keys are only
    // views. They must point at literals or constants, never at a string built for the call.
    std::string_view oneShotKey = {};  // must not be set; is set when the story begins
    std::string_view pendingKey = {};  // must be set; is cleared then
    // Passed on to the queue with the request. A gate may wait, so a story can be queued before
    // its conditions hold.
    StoryRequest::Gate gate = StoryTriggerQueue::AlwaysTrue;
    Delegate<void()> onOver = {};  // however it went
    std::string logLine = {};      // when it is queued
};

// A story that plays once, at once, for a caller who waits.
struct FriendStoryPlayer::DirectStory {
    std::string storyId;
    // The end line is read only after the story, when this struct is long gone, so the views need
    // text that lives as long as the program.
    std::string_view oneShotKey, endLine, refusedLine;
};

namespace {

const std::string Zsf = "zsf", Ltc = "ltc";
const std::string TipStory = "告诉玩家需要提升好感度";
const std::string ZsfDownlineStory = "vad成为下线";
const std::string LtcZoneStory = "雷天成成为客户选择分区后";
const std::string FirstTrainingStory = "vad首次培训完成";
// These names are part of the keys stored on players' devices. After a rename the old marks are no
// longer found: played stories would be offered again and postponed ones forgotten.
constexpr std::string_view DownlineAfterPending = "ZsfDownlineAfterPending",
                           FirstTrainingPending = "ZsfFirstTrainingPending",
                           FirstTrainingPlayed = "ZsfFirstTrainingStoryPlayed",
                           FirstNoDPlayed = "ZsfFirstNoDStoryPlayed", FirstDPlayed = "ZsfFirstDStoryPlayed";
// Upper limits for the gates, in seconds, so that a roster, panel or bag that never gets ready
// does not hold a gate open for good.
constexpr double FriendWaitSeconds = 8, WinPanelWaitSeconds = 30, BagWaitSeconds = 5;
constexpr int32_t FriendTraining = 1;

struct FriendStories {
    std::string_view code, firstMeet, downline;
};
// One row per friend, searched by either `code` or `firstMeet`. A friend without a row gets no
// first meeting and no downline story from the methods below.
constexpr FriendStories StoriesByFriendCode[] = {
    {"zsf", "初遇vad", "vad成为下线"},       {"ltc", "初遇雷天成", "雷天成成为下线"},
    {"jmy", "初遇姜民宇", "姜民宇成为下线"}, {"wdt", "初遇魏大同", "魏大同成为下线"},
    {"lcy", "初遇林纯伊", "林纯伊成为下线"}, {"lx", "初遇陆肖", "陆肖成为下线"},
    {"skx", "初遇苏可欣", "苏可欣成为下线"}, {"gdq", "初遇顾德全", "顾德全成为下线"},
};

// `column` picks the field to compare and serves as the projection of the search. The result
// points into the constant table, so it stays valid, and is null when no row matches.
const FriendStories* FindStories(std::string_view FriendStories::* column, std::string_view value) {
    const auto found = std::ranges::find(StoriesByFriendCode, value, column);
    return found == std::end(StoriesByFriendCode) ? nullptr : found;
}

// ---- Marks on the device, each player's own

std::string OwnKey(std::string_view key) {
    // Two players on one device keep separate marks because the player id ends the key. The id is
    // read at each call, so a mark belongs to whoever is logged in at that moment.
    return fmt::format("{}.{}", key, UserDataService::Current().PlayerId());
}

bool IsMarked(std::string_view key) {
    return ILocalStorage::Current().GetInt(OwnKey(key)) == 1;
}

void Mark(std::string_view key) {
    ILocalStorage::Current().SetInt(OwnKey(key), 1);
}

std::string DailyKey(std::string_view storyId) {
    // The day turns at the player's local midnight, not at midnight UTC. On 7 March 2025 the key
    // ends in 20250307, and on the next day a new key is unmarked again without any clean-up.
    const DateTime today = DateTime::At(UtcNow(), TimeZone::Local);
    return fmt::format("DailyStory_{}_{}", storyId, today.Format("yyyyMMdd"));
}

// ---- The roster

const FriendViewData* Friend(std::string_view code) {
    return FriendDataCache::Current().TryGetByFriendCode(code);
}

// Empty for a relation that the roster lacks; that is logged when the caller says in which matter.
std::string CodeOf(int32_t relationId, std::string_view matter = {}) {
    const FriendViewData* relation = FriendDataCache::Current().TryGet(relationId);
    if (!relation && !matter.empty())
        Log::Warning("[FriendStoryPlayer] {}：FriendDataCache 未命中 relationId={}，无法确定 friendCode", matter,
                     relationId);
    // The empty string matches neither a row of the table nor the codes compared below, so callers
    // need no separate test for a missing relation.
    return relation ? relation->friendId : "";
}

// Affection for a friend, trust for a customer. In whole per cent, halves to even: 199 of 200 is full.
bool HasReached(const FriendViewData* relation, int32_t status, int32_t thresholdPct) {
    // The maximum is a divisor below, so a relation without one counts as not reached rather than
    // as full.
    if (!relation || relation->status != status || relation->metricMax < 1) return false;
    const float pct =
        static_cast<float>(relation->CurrentMetricValue()) * 100 / static_cast<float>(relation->metricMax);
    // With a threshold of 70, 139 of 200 gives 69.5, which rounds to 70 and passes; 137 of 200
    // gives 68.5, which rounds to 68 and does not.
    return std::nearbyint(pct) >= static_cast<float>(thresholdPct);
}

bool IsZsfFondEnough(int32_t thresholdPct, std::string_view storyId) {
    const FriendViewData* zsf = Friend(Zsf);
    // Logged only for a known friend in another status. One who is missing from the roster falls
    // through to HasReached, which answers false for null.
    if (zsf && zsf->status != RelationStatus::Friend)
        Log::Info("[FriendStoryPlayer] vad当前 status={}(非攻略中)，跳过「{}」（攻略中专属，顾客/下线不触发）",
                  zsf->status, storyId);
    return HasReached(zsf, RelationStatus::Friend, thresholdPct);
}

// ---- Gates

// Somebody who has just become a friend may not be in the roster yet. The story plays in any case.
TaskOf<bool> EnsureFriendDataGate(std::string friendCode) {
    // The code is taken by value so that it lives in the coroutine's frame; the lambda below
    // refers to it across the wait.
    if (Friend(friendCode)) co_return true;
    co_await FriendDataService::Current().EnsureLoaded();
    const bool known = co_await Until([&] { return Friend(friendCode) != nullptr; }, FriendWaitSeconds, Clock::Scaled);
    Log::Info("[FriendStoryPlayer] 后续引导数据就绪校验 friendCode={} 就绪={}", friendCode, known);
    co_return true;
}

TaskOf<bool> EnsureZsfFriendGate() {
    // Loads only when he is missing. Unlike the gate above, this one refuses if he is still
    // missing after the load, as the reminder makes no sense without him.
    if (!Friend(Zsf)) co_await FriendDataService::Current().EnsureLoaded();
    Log::Info("[FriendStoryPlayer] 每日聊天提醒 zsf 存在判定: {}", Friend(Zsf) != nullptr);
    co_return Friend(Zsf) != nullptr;
}

TaskOf<bool> EnsureHasTrainingItemGate() {
    BagDataService& bag = BagDataService::Current();
    if (!co_await bag.AwaitAuthoritative(false, BagWaitSeconds))
        Log::Warning("[FriendStoryPlayer] 背包缓存未就绪（本次不播，下次进入主场景重试）");
    const bool has = bag.HasItemWithPrefix(FriendStoryPlayer::TrainingItemPrefix);
    Log::Info("[FriendStoryPlayer] 培训引导背包含培训道具判定: {}", has);
    co_return has;
}

bool IsWinPanelRunning() {
    const AbstractBasePanel* panel = Panels::Get(PanelType::WinPanel);
    // A panel that exists but is not yet running does not count, so the gate below keeps waiting
    // until it is.
    return panel && panel->State() == PanelState::Running;
}

TaskOf<bool> WaitForWinPanelGate() {
    // The story may be queued before the victory panel is up, so the gate holds it back until
    // then. When the time runs out it refuses.
    const bool shown = co_await Until(IsWinPanelRunning, WinPanelWaitSeconds, Clock::Scaled);
    if (!shown)
        Log::Warning("[FriendStoryPlayer] 等待胜利弹窗超时(30s)，跳过播放培训材料介绍剧情（已复位，下次触发可重试）");
    co_return shown;
}

}  // namespace

// ---- What all rules share

FriendStoryPlayer& FriendStoryPlayer::Current() {
    return Application::Current().Service<FriendStoryPlayer>();
}

FriendStoryPlayer::FriendStoryPlayer() : DataService("FriendStoryPlayer") {
    FriendScreenEvents& screens = FriendScreenEvents::Current();
    // These subscriptions last as long as the service; Forget does not remove them. Both zone
    // handlers hear the same event, and each returns unless the relation is its own friend.
    screens.OnChallengeSucceeded.Add({this, &FriendStoryPlayer::OnChallengeSucceeded});
    screens.OnZoneSet.Add({this, &FriendStoryPlayer::OnZsfZoneSet});
    screens.OnZoneSet.Add({this, &FriendStoryPlayer::OnLtcZoneSet});
    On(&FriendStoryPlayer::OnFriendTrainingCompleted);
    // A training can finish by a pushed fact or by the film's flow, and both lead to the same
    // handler. That handler only sets a mark; closing the tip, subscribed next, is what queues the
    // story.
    TrainingVideoFlow::Current().settled.Add({this, &FriendStoryPlayer::OnFriendTrainingCompleted});
    SignalBus::Subscribe<TrainFinishTipClosedSignal>({this, [this](const auto&) { TryPlayZsfFirstTrainingStory(); }});
}

void FriendStoryPlayer::Bootstrap() {
    // Forget takes this handler away again, so Bootstrap has to run anew for the next player, or
    // affection and trust are checked only on entry into the main scene.
    FriendDataCache::Current().CacheUpdated.AddOnce({this, &FriendStoryPlayer::OnFriendCacheUpdated});
}

void FriendStoryPlayer::Forget() {
    FriendDataCache::Current().CacheUpdated.Remove({this, &FriendStoryPlayer::OnFriendCacheUpdated});
    FriendScreenEvents::Current().WindowClosed.Remove({this, &FriendStoryPlayer::OnGetClientClosed});
    // Cleared before the panels are closed: should a story's end still come in, HandleStoryEnded
    // finds no entry and neither marks nor reports it for the wrong player.
    pendingPopups.clear();
    pendingTipFriendCode.clear();
    // Only what lives in memory is reset. The marks on the device stay, as their keys name the
    // player they belong to.
    FirstMiniGameClearedThisSession = PendingZsfNoDFirst = PendingZsfDFirst = false;
    // They would stay through the change of scenes.
    for (const PanelType panel : {PanelType::StoryDialogPanel, PanelType::GetClientWindow}) Panels::Close(panel);
    // One that is still loading has no panel to say so, and would come up over the login.
    if (auto* controller = ServiceContainer::Find<IStoryPlaybackController>()) controller->OnPanelClosed();
}

bool FriendStoryPlayer::HasPlayedOrCompleted(std::string_view storyId) {
    return StoryProgressCoordinator::Current().HasPlayedOrCompleted(storyId);
}

// Read to its end, by itself or in the list. What follows 高远's story of the team stands in no list.
void FriendStoryPlayer::MarkPlayedLocally(const std::string& storyId) {
    // This has to come before the coordinator is told. Afterwards the story would count as played,
    // the test would fail, and the sequel would never be marked as waiting.
    if (storyId == ZsfDownlineStory && !HasPlayedOrCompleted(storyId)) MarkZsfDownlineAfterPending();
    StoryProgressCoordinator::Current().MarkPlayedLocally(storyId);
}

// Can be called at each entry into the scene, since each step checks for itself whether its story
// is due, already played or already waiting. The last one runs on as a coroutine until the roster
// is loaded.
void FriendStoryPlayer::TryPlayMainSceneStories() {
    TryPlayFirstMiniGameGiftStory();
    TryPlayDailyChatReminder();
    OnFriendCacheUpdated();
    TryPlayZsfDownlineAfterStory();
    TryPlayZsfFirstTrainingStory();
    TryPlayTrainingGuide();
    Start(CatchUpOnLtcZoneStory());
}

// Its gate, or the caller, commits to it with an entry in `pendingPopups`.
StoryRequest FriendStoryPlayer::RequestFor(const std::string& storyId, int32_t tier, int32_t priority,
                                           StoryRequest::Gate gate) {
    StoryRequest request{.storyId = storyId, .tier = tier, .priority = priority, .evaluateGate = std::move(gate)};
    // The two ways out differ: an ended story is marked and reported, while a dropped one only
    // loses its entry and can be asked for again. The id is captured by value because both run
    // later.
    request.onStoryEnded = {this, [this, storyId] { HandleStoryEnded(storyId); }};
    request.onDropped = {this, [this, storyId] { pendingPopups.erase(storyId); }};
    return request;
}

// The keys change only when the story begins: one that never gets its turn is offered again.
void FriendStoryPlayer::Queue(const Rule& rule) {
    // An entry means the story is already on its way, so repeated calls, such as one at each
    // roster update, do not queue it twice.
    if (HasPlayedOrCompleted(rule.storyId) || pendingPopups.contains(rule.storyId)) return;
    if (!rule.oneShotKey.empty() && IsMarked(rule.oneShotKey)) return;
    if (!rule.pendingKey.empty() && !IsMarked(rule.pendingKey)) return;
    // Entered at once and not in the gate, so a second call is turned away even while the first is
    // still waiting for its turn.
    pendingPopups[rule.storyId] = {.code = rule.code};
    StoryRequest request = RequestFor(rule.storyId, rule.tier, rule.priority, rule.gate);
    // The rule is captured by value, as callers pass a temporary that is gone before the story
    // begins.
    const auto turnKeys = [rule] {
        if (!rule.oneShotKey.empty()) Mark(rule.oneShotKey);
        if (!rule.pendingKey.empty()) ILocalStorage::Current().DeleteKey(OwnKey(rule.pendingKey));
    };
    request.onStarted = {this, turnKeys};
    // The handler set by RequestFor is copied first and then wrapped, so the shared bookkeeping
    // still runs. `onOver` goes before it, both here and when the story is dropped.
    request.onStoryEnded = {this, [rule, usual = request.onStoryEnded] { rule.onOver(), usual(); }};
    request.onDropped = {this, [rule, usual = request.onDropped] { rule.onOver(), usual(); }};
    if (!rule.logLine.empty()) Log::Info("{}{}", LogPrefix, rule.logLine);
    StoryTriggerQueue::Current().Request(std::move(request));
}

// True means that the story has taken over and `onDone` follows when it is through; false means
// that the caller must go on by itself at once, and `onDone` will not be called.
bool FriendStoryPlayer::PlayDirectly(const DirectStory& story, Delegate<void()> onDone) {
    auto* controller = ServiceContainer::Find<IStoryPlaybackController>();
    // A second tap while the dialogue still loads: only the first goes on, or the player would pay twice.
    if (controller && controller->CurrentStoryId() == story.storyId) return true;
    if (IsMarked(story.oneShotKey)) return false;
    const auto goOn = [this, endLine = story.endLine, onDone](StoryOutcome outcome) {
        // Nothing goes on after an aborted story. The mark is set by then, so at the next try the
        // caller gets false and proceeds without the story.
        if (outcome == StoryOutcome::Aborted) return;
        Log::Info("{}{}", LogPrefix, endLine);
        onDone();
    };
    if (!controller || !controller->Play(story.storyId, {}, {this, goOn}))
        return Log::Warning("{}{}", LogPrefix, story.refusedLine), false;
    // Marked only once the controller has accepted the story; a refused one keeps its chance for
    // the next time.
    Mark(story.oneShotKey);
    return true;
}

void FriendStoryPlayer::HandleStoryEnded(const std::string& storyId) {
    // Taking the entry out makes the end count once: a second call for the same story finds
    // nothing and returns. It also frees the place for a later request.
    auto entry = pendingPopups.extract(storyId);
    Log::Info("[FriendStoryPlayer] 剧情结束: storyId={} pending含={}", storyId, !entry.empty());
    if (entry.empty()) return;
    // Done before the report and whatever its outcome, so the story does not come again while the
    // answer is under way or if the report fails.
    MarkPlayedLocally(storyId);
    StoryPendingService::Current().RefreshRedDots(entry.mapped().code);
    if (Friend(entry.mapped().code)) entry.mapped().reportOnly = true;  // won already, with the fragments of his card
    // The entry is copied here, after `reportOnly` may have changed, because the node is gone when
    // the answer arrives. Without acceptance no window opens.
    const auto reported = [this, storyId, popup = entry.mapped()](const auto& accepted) {
        if (accepted) OnReported(storyId, popup);
    };
    StoryProgressCoordinator::Current().ReportStoryCompleted(storyId).truth.Then(this, reported);
}

void FriendStoryPlayer::OnReported(const std::string& storyId, const PendingPopup& popup) {
    if (popup.reportOnly) return Log::Info("[FriendStoryPlayer] 上报成功（仅上报，无弹窗）: storyId={}", storyId);
    const GetClientWindowContext context{popup.code, popup.identity};
    // The window comes only after the report was accepted. For the first friend its closing then
    // leads to the tip, through the handler added next.
    Reveal(context);
    MaybeArmFollowUp(context);
    Log::Info("[FriendStoryPlayer] 上报成功，弹出获得角色弹窗: code={} identity={}", popup.code,
              EnumName(popup.identity));
}

void FriendStoryPlayer::Reveal(const GetClientWindowContext& gained) {
    Start(RevealInTurn(gained));
}

// With a question's rank, as it may come in a round. The queue of pop-ups would forget it with its scene. The window
// does not fit a phone that a film has laid on its side.
Task FriendStoryPlayer::RevealInTurn(GetClientWindowContext gained) {
    const auto stands = [] { return Device::Current().Orientation() != ScreenOrientation::LandscapeLeft; };
    // `turn` stays in scope until the window is gone, which is why the coroutine waits at its end
    // instead of returning after the load.
    const Attention::Turn turn = co_await Attention::Current().Take(
        {.who = gained.CharacterCode, .rank = Attention::Rank::Question, .when = stands});
    Panels::Load(PanelType::GetClientWindow, gained);
    co_await Until([] { return !Panels::IsPresent(PanelType::GetClientWindow); });
}

// ---- The tip that follows the first friend

void FriendStoryPlayer::MaybeArmFollowUp(const GetClientWindowContext& context) {
    if (context.CharacterCode != Zsf || HasPlayedOrCompleted(TipStory)) return;
    FriendScreenEvents::Current().WindowClosed.AddOnce({this, &FriendStoryPlayer::OnGetClientClosed});
}

// Another friend's window may close first.
void FriendStoryPlayer::OnGetClientClosed(const GetClientWindowContext& context) {
    if (context.CharacterCode != Zsf) return;
    // Removed only once the right window has closed, so the handler stays in place while windows
    // of other friends come and go.
    FriendScreenEvents::Current().WindowClosed.Remove({this, &FriendStoryPlayer::OnGetClientClosed});
    // Tested again, as the tip may have been played since the handler was added. Queue would turn
    // it away too, but then `onOver` would not run and `pendingTipFriendCode` would stay set.
    if (!HasPlayedOrCompleted(TipStory)) QueueFollowUpStory();
}

void FriendStoryPlayer::QueueFollowUpStory() {
    // Set from now until the tip is over, whether it was played or dropped; `onOver` below clears
    // it.
    pendingTipFriendCode = Zsf;
    Queue({.storyId = TipStory,
           .priority = 32,
           .code = Zsf,
           .gate = [] { return EnsureFriendDataGate(Zsf); },
           .onOver = {this, [this] { pendingTipFriendCode.clear(); }}});
}

// ---- First meetings

void FriendStoryPlayer::TryPlaySceneFirstMeets(const std::string& sceneName) {
    if (sceneName.empty()) return Log::Warning("[FriendStoryPlayer] TryPlaySceneFirstMeets 场景名为空，跳过");
    Log::Info("[FriendStoryPlayer] 场景初遇触发请求: scene={}", sceneName);
    Start(FindFirstMeet(sceneName));
}

// Until the progress is known, somebody whom the player has met long ago would be chosen. He may leave meanwhile.
Task FriendStoryPlayer::FindFirstMeet(std::string sceneName) {
    const Scenes& scenes = Application::Current().scenes;
    // The scene is remembered at the start and compared at each check, so leaving it ends a wait
    // that has no time limit of its own.
    const auto hasLeft = [&scenes, venue = scenes.Active()] { return scenes.Active() != venue; };
    co_await Until([&hasLeft] { return hasLeft() || OnboardingProgressCache::Current().Progress; });
    if (hasLeft()) co_return;
    if (!co_await StoryTriggerConfigService::Current().WaitLoaded())
        co_return Log::Warning("[FriendStoryPlayer] 剧情配置未就绪，跳过场景初遇: scene={}", sceneName);
    const std::optional<FirstMeet> meeting = TryGetNextSceneFirstMeet(sceneName);
    if (!meeting)
        co_return Log::Info("[FriendStoryPlayer] 场景初遇无待播条目 scene={}（均已播过 / 无配置）", sceneName);
    Log::Info("[FriendStoryPlayer] 场景初遇选中 scene={} story={} friend={}（每次进场景只播一条，其余下次进入再触发）",
              sceneName, meeting->info->storyName, meeting->friendCode);
    RequestFirstMeetByConfig(*meeting);
}

std::optional<FriendStoryPlayer::FirstMeet> FriendStoryPlayer::NextFirstMeet(
    const std::function<bool(std::string_view)>& isWanted) const {
    const StoryTriggerConfigService& table = StoryTriggerConfigService::Current();
    // The first fitting row in the order of the ids wins. It must be a known first meeting, name a
    // scene, and be neither played nor on its way.
    for (const int32_t id : table.GetAllStoryTriggerIds()) {
        const StoryTriggerInfo* row = table.TryGetStoryTriggerInfo(id);
        const FriendStories* stories = FindStories(&FriendStories::firstMeet, row->storyName);
        if (stories && !row->triggerScene.empty() && isWanted(row->triggerScene) &&
            !HasPlayedOrCompleted(row->storyName) && !pendingPopups.contains(row->storyName))
            return FirstMeet{row, std::string(stories->code)};
    }
    return std::nullopt;
}

std::optional<FriendStoryPlayer::FirstMeet> FriendStoryPlayer::TryGetNextSceneFirstMeet(
    std::string_view sceneName) const {
    return NextFirstMeet([&](std::string_view scene) { return scene == sceneName; });
}

// Takes the next open meeting whatever its scene, and so tells where one is to be had. It only
// looks and commits to nothing.
std::optional<FriendStoryPlayer::FirstMeet> FriendStoryPlayer::TryGetNextFirstMeetScene() const {
    return NextFirstMeet([](std::string_view) { return true; });
}

std::optional<std::string> FriendStoryPlayer::TryGetFirstMeetStoryId(std::string_view friendCode) {
    const FriendStories* stories = FindStories(&FriendStories::code, friendCode);
    return stories ? std::optional(std::string(stories->firstMeet)) : std::nullopt;
}

const StoryTriggerInfo* FriendStoryPlayer::TryGetFirstMeetInfoForScene(std::string_view sceneName,
                                                                       std::string_view friendCode) {
    const std::optional<std::string> storyId = TryGetFirstMeetStoryId(friendCode);
    const StoryTriggerConfigService& table = StoryTriggerConfigService::Current();
    for (const int32_t id : table.GetAllStoryTriggerIds())
        if (const StoryTriggerInfo* row = table.TryGetStoryTriggerInfo(id);
            row->storyName == storyId && !sceneName.empty() && row->triggerScene == sceneName)
            return row;
    return nullptr;
}

// Only the gate commits, so that two who ask in one frame find the same row, and one meeting takes place.
void FriendStoryPlayer::RequestFirstMeetByConfig(const FirstMeet& meeting) {
    const auto gate = [this, meeting] { return ConfigFirstMeetGate(meeting); };
    // The priority is the row's own number from the configuration, unlike the fixed numbers given
    // to other stories here.
    StoryTriggerQueue::Current().Request(RequestFor(meeting.info->storyName, 0, meeting.info->storyId, gate));
}

TaskOf<bool> FriendStoryPlayer::ConfigFirstMeetGate(FirstMeet meeting) {
    Log::Info("[FriendStoryPlayer] 场景初遇放行（无任务门）: storyId={} scene={}", meeting.info->storyName,
              meeting.info->triggerScene);
    // With `reportOnly` false the window of the new friend can open after the report.
    // HandleStoryEnded still turns it to true if he is in the roster by the end of the story.
    pendingPopups[meeting.info->storyName] = {.code = meeting.friendCode, .reportOnly = false};
    co_return true;
}

// ---- Affection and trust

bool FriendStoryPlayer::IsAffectionStoryPlayable(std::string_view friendCode, int32_t thresholdPct,
                                                 std::string_view storyId) {
    return !HasPlayedOrCompleted(storyId) && HasReached(Friend(friendCode), RelationStatus::Friend, thresholdPct);
}

void FriendStoryPlayer::TryPlayAffectionStory(const std::string& storyId, int32_t priority,
                                              const std::string& friendCode, int32_t thresholdPct) {
    Log::Info("[FriendStoryPlayer] TryPlayAffectionStory 入口: storyId={} code={} threshold={}%", storyId, friendCode,
              thresholdPct);
    // Nothing is tested yet. The gate looks at the roster when the queue asks, so what counts is
    // the affection at that time and not at the time of the request.
    const auto gate = [=, this] { return AffectionGate(storyId, friendCode, thresholdPct); };
    StoryTriggerQueue::Current().Request(RequestFor(storyId, 1, priority, gate));
}

TaskOf<bool> FriendStoryPlayer::AffectionGate(std::string storyId, std::string friendCode, int32_t thresholdPct) {
    const FriendViewData* relation = Friend(friendCode);
    if (!relation) {
        Log::Info("[FriendStoryPlayer] 好感度门控朋友不存在，跳过: storyId={} code={}", storyId, friendCode);
        co_return false;
    }
    const bool eligible = IsAffectionStoryPlayable(friendCode, thresholdPct);
    Log::Info("[FriendStoryPlayer] 好感度门控 storyId={} code={} status={} affection={}/{} eligible={}", storyId,
              friendCode, relation->status, relation->affection, relation->metricMax, eligible);
    // Only a story that may play gets an entry; after a refusal there is nothing to clean up.
    if (eligible) pendingPopups[storyId] = {.code = friendCode};
    co_return eligible;
}

// Runs after roster updates as well as on entry into the main scene. While the roster lacks the
// friend all three do nothing, so an early call does no harm.
void FriendStoryPlayer::OnFriendCacheUpdated() {
    TryPlayZsfAffection70Hint();
    TryPlayZsfAffection100Story();
    TryPlayZsfTrust100Story();
}

void FriendStoryPlayer::TryPlayZsfAffection70Hint() {
    const std::string story = "vad好感度70聊天";
    // The chat only points to the deeper story, so it is pointless once that story itself has been
    // played.
    if (IsZsfFondEnough(70, story) && !HasPlayedOrCompleted("vad好感度70"))
        Queue({.storyId = story, .tier = 1, .priority = 69, .logLine = "vad好感度达到70%，播放深度剧情提示"});
}

void FriendStoryPlayer::TryPlayZsfAffection100Story() {
    const std::string story = "vad好感度100推广";
    if (IsZsfFondEnough(100, story))
        Queue({.storyId = story, .tier = 1, .priority = 99, .logLine = "vad好感度达到100%，播放推广引导剧情"});
}

void FriendStoryPlayer::TryPlayZsfTrust100Story() {
    // Only a customer can reach this one, while the two before it need the status of a friend, so
    // a change of status moves him from one set to the other.
    if (HasReached(Friend(Zsf), RelationStatus::Customer, 100))
        Queue(
            {.storyId = "vad信任度100", .tier = 1, .priority = 98, .logLine = "vad信任度达到100%，播放信任度100剧情"});
}

// ---- Milestones

void FriendStoryPlayer::OnChallengeSucceeded(int32_t relationId, int32_t promotedToStatus) {
    // Other promotions also arrive here and are passed over; only a new downline has a story in
    // the table.
    if (promotedToStatus != RelationStatus::Downline) return;
    const std::string code = CodeOf(relationId, "下线转化");
    const FriendStories* stories = FindStories(&FriendStories::code, code);
    if (!stories) return;
    Rule rule{.storyId = std::string(stories->downline), .tier = 2, .code = code};
    // Queue makes the same test without a word; it is repeated here to leave a line in the log.
    if (HasPlayedOrCompleted(rule.storyId))
        return Log::Info("[FriendStoryPlayer] 下线剧情已播过/已完成，跳过: storyId={}", rule.storyId);
    rule.logLine = fmt::format("检测到 {} 转化为下线，排队播放 '{}'", code, rule.storyId);
    Queue(rule);
}

void FriendStoryPlayer::MarkZsfDownlineAfterPending() {
    // The mark is on the device, so the sequel survives a restart. It waits for the next entry
    // into the main scene and is cleared when the sequel begins.
    Mark(DownlineAfterPending);
    Log::Info("[FriendStoryPlayer] vad成为下线剧情已播完，置位'成为下线后'待播标记");
}

void FriendStoryPlayer::TryPlayZsfDownlineAfterStory() {
    Queue({.storyId = "vad成为下线后",
           .tier = 1,
           .priority = 97,
           .pendingKey = DownlineAfterPending,
           .logLine = "vad成为下线剧情已播完，回主场景播放'成为下线后'衔接剧情"});
}

void FriendStoryPlayer::OnZsfZoneSet(int32_t relationId) {
    const std::string story = "vad成为顾客奖励";
    if (CodeOf(relationId, "vad成为顾客") != Zsf) return;
    if (HasPlayedOrCompleted(story)) return Log::Info("[FriendStoryPlayer] vad成为顾客奖励已播过/已完成，跳过");
    Queue({.storyId = story, .tier = 2, .code = Zsf, .logLine = "vad已设分区成为顾客，排队播放成为顾客奖励剧情"});
}

void FriendStoryPlayer::OnLtcZoneSet(int32_t relationId) {
    const std::string& story = LtcZoneStory;
    if (CodeOf(relationId, "雷天成选择分区后") != Ltc) return;
    if (HasPlayedOrCompleted(story)) return Log::Info("[FriendStoryPlayer] 雷天成选择分区后已播过/已完成，跳过");
    Queue({.storyId = story,
           .tier = 2,
           .code = Ltc,
           .oneShotKey = "LtcZoneSetStoryPlayed",
           .logLine = "雷天成已设分区成为客户，排队播放选择分区后剧情"});
}

// The first D waits for its end, so it comes again when the game was left in its middle.
Task FriendStoryPlayer::CatchUpOnLtcZoneStory() {
    co_await Until([] { return FriendDataCache::Current().IsLoaded(); });
    // A zone already chosen stands in for the event that was missed. Played or waiting stories are
    // turned away by Queue.
    if (Friend(Ltc) && Friend(Ltc)->zone != RelationZone::None)
        Queue({.storyId = LtcZoneStory, .tier = 2, .code = Ltc});
}

void FriendStoryPlayer::TryPlayZsfDispatchIntro(std::string_view friendCode, int32_t status) {
    if (friendCode != Zsf || status != RelationStatus::Downline) return;
    Queue({.storyId = "vad介绍派遣",
           .priority = 50,
           .oneShotKey = "ZsfDispatchIntroPlayed",
           .logLine = "进入vad团队详情（已下线），播放介绍派遣剧情"});
}

void FriendStoryPlayer::MarkZsfNoDFirst(int32_t relationId) {
    // Remembered in memory only, and lost at Forget. The lasting mark is written when the story
    // begins, and from then on later results are ignored.
    if (CodeOf(relationId) != Zsf || IsMarked(FirstNoDPlayed) || !First(PendingZsfNoDFirst)) return;
    Log::Info("[FriendStoryPlayer] vad本次派遣未获得D，置位待播标记（奖励窗口关闭后播放）");
}

void FriendStoryPlayer::MarkZsfDFirst(int32_t relationId) {
    if (CodeOf(relationId) != Zsf || IsMarked(FirstDPlayed) || !First(PendingZsfDFirst)) return;
    Log::Info("[FriendStoryPlayer] vad本次派遣获得D，置位待播标记（奖励窗口关闭后播放）");
}

void FriendStoryPlayer::TryPlayZsfNoDFirstStory() {
    // The flag is taken down whether or not Queue accepts the story, so one result leads to one
    // attempt at most.
    if (!std::exchange(PendingZsfNoDFirst, false)) return;
    Queue({.storyId = "vad首次未获得D",
           .priority = 100,
           .oneShotKey = FirstNoDPlayed,
           .logLine = "vad首次派遣未获得D，播放引导培训剧情"});
}

void FriendStoryPlayer::TryPlayZsfDFirstStory() {
    if (!std::exchange(PendingZsfDFirst, false)) return;
    Queue({.storyId = "vad首次获得D",
           .priority = 100,
           .oneShotKey = FirstDPlayed,
           .logLine = "vad首次派遣获得D，播放祝贺剧情"});
}

void FriendStoryPlayer::OnFriendTrainingCompleted(const FriendTrainingCompletedFact& fact) {
    if (fact.trainingType != FriendTraining || !fact.relationId || CodeOf(*fact.relationId) != Zsf) return;
    if (fact.pendingVideo == true || fact.phase == TrainingPhaseName::Video) return;  // he still waits for his film
    if (IsMarked(FirstTrainingPlayed) || HasPlayedOrCompleted(FirstTrainingStory)) return;
    // Kept on the device, since the tip may not be closed before the game is left; the main scene
    // then offers the story instead.
    Mark(FirstTrainingPending);
    Log::Info("[FriendStoryPlayer] vad朋友培训完成，置位待播标记（提示窗关闭后播放）");
}

// Called both when the tip closes and on entry into the main scene. It needs the pending mark set
// and the played mark not set; the beginning of the story reverses both.
void FriendStoryPlayer::TryPlayZsfFirstTrainingStory() {
    Queue({.storyId = FirstTrainingStory,
           .priority = 101,
           .oneShotKey = FirstTrainingPlayed,
           .pendingKey = FirstTrainingPending,
           .logLine = "vad首次培训完成，播放引导再次派遣剧情"});
}

// ---- Rewards, training, the day

void FriendStoryPlayer::TryPlayFirstMiniGameGiftStory() {
    // The flag is not taken down here, so later entries ask again; Queue stops the repeats once
    // the story is waiting or played.
    if (FirstMiniGameClearedThisSession)
        Queue({.storyId = "介绍礼物", .logLine = "咖啡厅首次通关，排队播放礼物介绍剧情"});
}

void FriendStoryPlayer::TryPlayTrainingMaterialIntro() {
    Queue({.storyId = "培训材料介绍",
           .priority = 100,
           .gate = WaitForWinPanelGate,
           .logLine = "胜利奖励含培训素材，排队播放培训材料介绍剧情（等待胜利弹窗弹出后开播）"});
}

void FriendStoryPlayer::TryPlayFirstSrFragmentStory() {
    Queue({.storyId = "首次获得SR碎片", .priority = 100, .logLine = "胜利奖励含SR碎片，排队播放首次获得SR碎片剧情"});
}

void FriendStoryPlayer::TryPlayTrainingGuide() {
    Queue({.storyId = "引导培训",
           .priority = 100,
           .gate = EnsureHasTrainingItemGate,
           .logLine = "进入主场景，检查培训引导（背包含培训道具则播放）"});
}

// It is neither reported nor counted as played: only its key keeps it to once a day.
void FriendStoryPlayer::TryPlayDailyChatReminder() {
    StoryTriggerQueue& queue = StoryTriggerQueue::Current();
    // It bypasses Queue and has no entry in `pendingPopups`, so the queue itself is asked whether
    // it is already waiting.
    if (queue.IsQueued(DailyReminder) || HasPlayedToday(DailyReminder)) return;
    queue.Request({.storyId = DailyReminder,
                   .priority = 100,
                   .evaluateGate = EnsureZsfFriendGate,
                   .onStoryEnded = {this, [] { MarkPlayedToday(DailyReminder); }}});
    Log::Info("[FriendStoryPlayer] 触发每日聊天提醒剧情（今日首播）");
}

bool FriendStoryPlayer::HasPlayedToday(std::string_view storyId) {
    // The stored key carries story, day and player, as IsMarked adds the player to what DailyKey
    // returns.
    return IsMarked(DailyKey(storyId));
}

void FriendStoryPlayer::MarkPlayedToday(std::string_view storyId) {
    Mark(DailyKey(storyId));
}

// ---- Stories that the caller waits for

bool FriendStoryPlayer::TryPlayLtcNoZoneGuide(int32_t relationId, Delegate<void()> onZoneOpen) {
    // For any other friend the answer is false before PlayDirectly is reached, and the caller
    // opens the zone window itself. On true it must wait, as `onZoneOpen` follows the story.
    return CodeOf(relationId) == Ltc &&
           PlayDirectly({"雷天成成为客户未选择分区", "LtcNoZoneGuidePlayed", "未选择分区引导剧情结束，打开分区窗",
                         "雷天成未选择分区引导不可用/播放被拒，直接弹分区窗"},
                        std::move(onZoneOpen));
}

bool FriendStoryPlayer::TryPlayZsfFirstPromotionGuide(std::string_view friendCode, Delegate<void()> onGuideDone) {
    return friendCode == Zsf &&
           PlayDirectly({"引导玩家对战智怪", "ZsfFirstPromotionGuidePlayed", "智怪引导剧情结束，打开对战",
                         "vad首次推广引导不可用/播放被拒，直接进入对战"},
                        std::move(onGuideDone));
}

bool FriendStoryPlayer::TryPlayPersonalTrainingIntro(Delegate<void()> onDone) {
    // Tied to no friend: the mark is one per player, so the introduction comes before the first
    // personal training only, whoever is trained.
    return PlayDirectly({"个人培训介绍", "PersonalTrainingIntroPlayed", "个人培训介绍剧情结束，继续发送培训请求",
                         "个人培训介绍不可用/播放被拒，直接继续培训"},
                        std::move(onDone));
}

}  // namespace MainGame
