/*
 * Decides when the candle's and the capsule's guides start, and at which step. Signals, cache
 * changes and finished waits end in Evaluate, which keeps no earlier verdict: it reads bag,
 * friends, tasks and recorded progress afresh and offers its tiers in order to TryPlayByGate. A
 * tier that answers true ends the round, even if it only waits for the hub or for a letter. The
 * candle's data arrives piece by piece, so ready flags hold its verdict back until each wait has
 * called Evaluate again. A finished chain leads back there through OnChainCompleted.
 */
#include "MainGame/Guides/Chains/ItemGuideControllers.h"

#include <fmt/ranges.h>

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/CommandsUnderWay.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/Playback/StoryPreviewSession.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

REGISTER(CandleGuideChainController, CapsuleGuideChainController)

namespace {

using Candle = CandleGuideChainController;
using Capsule = CapsuleGuideChainController;

// Used both for the mail steps and for the check after the gift, which must look at the same mail.
constexpr const char* CandlesLetter = "first_meeting";
constexpr std::string_view WillTryAgain = "，本链不播放（后续评估仍会重试）";

bool Holds(std::string_view itemCode) {
    return BagDataService::Current().HasItem(itemCode);
}

bool IsOnServer(std::string_view chainId) {
    return OnboardingProgressCache::Current().IsChainCompleted(chainId);
}

// Looked up anew at each call. Null while the cache has no entry with her code, so each use needs
// a check.
const FriendViewData* LinJiaHui() {
    return FriendDataCache::Current().TryGetByFriendCode(Candle::LinJiaHuiCode);
}

// False also while she is not in the cache, so false alone does not mean that 100 is reached. With
// an entry, 99 gives true and 100 gives false.
bool IsLjhAffectionBelow100() {
    return LinJiaHui() && LinJiaHui()->CurrentMetricValue() < 100;
}

// Goes by the completed chains in the progress cache, not by a story having ended here.
bool FirstMeetCompleted() {
    return IsOnServer(Candle::FirstMeetChainId);
}

// Task 3 itself still lets the candle through; 4 shuts the gate.
bool IsPastTheCandle() {
    return TaskDataService::Current().MainTaskReached() > Candle::TaskGateMaxSortOrder;
}

// A profile that has not come counts as locked.
bool IsLifeUnlocked() {
    const UserData* profile = UserDataService::Current().Profile();
    return profile && profile->TutorialCompleted == 1;
}

}  // namespace

// ---- The candle: what may make a chain due

Candle::CandleGuideChainController()
    : GuideChainController(
          "CandleGuideChainController", "蜡烛链控制器",
          {.MailFlowId = "蜡烛/邮箱领取", .TargetMailTypeIdentifier = CandlesLetter, .isTheAim = true}) {}

// Bag and friend changes also show that their data has come, so those handlers set a ready flag,
// while the story signals merely ask again. Tasks have no subscription here: taskReady is set by
// AwaitTaskThenEvaluate alone.
void Candle::Subscribe() {
    BagDataService::Current().CacheChanged.Add({this, &Candle::OnBagCacheChanged});
    FriendDataCache::Current().CacheUpdated.Add({this, &Candle::OnFriendDataChanged});
    SignalBus::Subscribe(this, &Candle::OnStoryProgressFact);
    SignalBus::Subscribe(this, &Candle::OnStoryEnded);
    Log::Info("{}控制器就绪（主场景），发起首次评估；当前快照 {}", LogPrefix, DescribeGateState());
}

void Candle::EvaluateFromMainScene() {
    Log::Info("{}进主场景评估入口（ShowMainSceneOnly）触发", LogPrefix);
    GuideChainController::EvaluateFromMainScene();
}

void Candle::OnBagCacheChanged() {
    // Set before Evaluate, or IsDataReady would turn back and wait for data that is already here.
    bagReady = true;
    Log::Info("{}评估入口：背包缓存变化（BagDataService.CacheChanged）", LogPrefix);
    Evaluate("BagCacheChanged");
}

void Candle::OnFriendDataChanged() {
    // An update is enough, whether or not she is in it: LinJiaHui() may still be null afterwards.
    friendReady = true;
    Log::Info("{}评估入口：朋友域缓存更新（FriendDataCache.CacheUpdated）", LogPrefix);
    Evaluate("FriendDataChanged");
}

void Candle::OnStoryProgressFact(const StoryProgressFact& fact) {
    Log::Info(LogPrefix + Format("评估入口：StoryProgressFact(storyId={0})，completedChains已含test1={1} | {2}",
                                 fact.storyId, FirstMeetCompleted(), DescribeGateState()));
    Evaluate("StoryProgressFact(" + fact.storyId + ")");
}

void Candle::OnStoryEnded(const StoryEndedSignal& signal) {
    // The end of a previewed story is no step in the player's own progress, so it must not set off
    // a guide.
    if (StoryPreviewSession::Current().IsActive())
        return Log::Info("{}评估跳过：GM 剧情预览会话中（StoryEnded storyId={}）", LogPrefix, signal.StoryId);
    Log::Info("{}评估入口：剧情结束（StoryEnded storyId={}）", LogPrefix, signal.StoryId);
    Evaluate("StoryEnded(" + signal.StoryId + ")");
}

// The id matters for the log alone. Evaluate turns back while a chain runs, and this call makes up
// for the rounds lost meanwhile.
void Candle::OnChainCompleted(const std::string& chainId, std::optional<Report>) {
    Log::Info("{}评估入口：主场景链完成 '{}'", LogPrefix, chainId.empty() ? "<空链>" : chainId);
    Evaluate("ChainCompleted");
}

// ---- The candle: judging

void Candle::Evaluate(const std::string& reason) {
    if (!orchestrator) return Log::Warning("{}评估（{}）跳过：OnboardingOrchestrator 未注册", LogPrefix, reason);
    if (orchestrator->IsRunning())
        return Log::Info("{}评估（{}）跳过：OnboardingOrchestrator 正在跑链（链结束后由 ChainCompleted 重新评估）",
                         LogPrefix, reason);
    if (!NoStoryPlays())
        return Log::Info("{}评估（{}）跳过：已有剧情播放中（IStoryPlaybackController.IsPlaying）", LogPrefix, reason);
    // Stands after the plain refusals because IsDataReady has an effect: it may start a wait that
    // calls Evaluate again later.
    if (!DataService::IsSessionOpen() || !IsProgressKnown() || !IsDataReady(reason)) return;
    // Asked only now that IsDataReady has seen the wait for the task snapshot end.
    if (IsPastTheCandle())
        return Log::Info("{}任务门拦截：主线任务 sortOrder>{}（{}），蜡烛链不触发 | {}", LogPrefix,
                         TaskGateMaxSortOrder, reason, DescribeGateState());

    const bool hasCandle = Holds(CandleItemCode), ljhBelow100 = IsLjhAffectionBelow100();
    Log::Info(LogPrefix + Format("评估（{0}）门控判定：hasCandle={1} ljhBelow100={2} test1已完成={3} | {4}", reason,
                                 hasCandle, ljhBelow100, FirstMeetCompleted(), DescribeGateState()));
    // The gate stands before the call because TryPlayByGate acts. At value 40 without a candle and
    // with test1 done, the mail chain has its turn; with a candle in the bag, the gift chain from
    // its start. A chain already completed answers false and the next tier is tried.
    if (ljhBelow100 && !hasCandle && FirstMeetCompleted() && TryPlayByGate(MailChain, reason)) return;
    if (ljhBelow100 && hasCandle && TryPlayByGate(GiveChain, reason)) return;
    // The game was left between the gift and the chain's end: her thanks and what follows are still to come.
    const bool isInLetter =
        MailboxErrand::ResolveTargetMailState(CandlesLetter) == MailboxErrand::TargetMailState::Claimable;
    // She is asked for again because ljhBelow100 is false for a missing entry too. A claimable
    // letter means that the candle was never fetched, let alone given. A mail list that has not
    // loaded also leaves isInLetter false; the wait for the letter in TryPlayByGate then brings a
    // second look with a fresh list.
    const bool wasGiven = LinJiaHui() && !ljhBelow100 && !hasCandle && !isInLetter && FirstMeetCompleted();
    // Starts past the gift itself, as there is no candle left to give.
    if (wasGiven && TryPlayByGate(GiveChain, reason, AfterGiftStepId)) return;
    Log::Info(
        "{}评估（{}）两档均未命中：不触发蜡烛链 （a档需 无蜡烛&&好感度<100&&test1完成；b档需 有蜡烛&&好感度<100） | {}",
        LogPrefix, reason, DescribeGateState());
}

// Goes through bag, friends and tasks in turn and starts at most one wait in a round. The end of
// that wait evaluates again and so reaches the next.
bool Candle::IsDataReady(const std::string& reason) {
    if (!bagReady) {
        Log::Info("{}评估（{}）本轮不判定：背包权威数据未就绪，转等待首拉", LogPrefix, reason);
        return IsBagReady(reason);
    }
    if (!friendReady) {
        Log::Info("{}评估（{}）本轮不判定：朋友域数据未就绪，转等待首拉", LogPrefix, reason);
        // Further signals during the load find it running and do not start a second one.
        if (!awaitingFriend.Running()) awaitingFriend = Start(EnsureFriendDataThenEvaluate(reason));
        return false;
    }
    if (taskReady) return true;
    Log::Info("{}评估（{}）本轮不判定：任务快照未就绪，转等待首拉", LogPrefix, reason);
    if (!awaitingTask.Running()) awaitingTask = Start(AwaitTaskThenEvaluate(reason));
    return false;
}

void Candle::OnBagReady() {
    Log::Info("{}背包权威数据就绪，重新评估", LogPrefix);
    GuideChainController::OnBagReady();
}

// The limit keeps an absent friend from holding up the evaluation for good. The flag is set either
// way, so friendReady means that the wait is over; if she is still missing, no tier opens.
Task Candle::EnsureFriendDataThenEvaluate(std::string reason) {
    constexpr double LimitSeconds = 8;
    if (!LinJiaHui()) {
        co_await FriendDataService::Current().EnsureLoaded();
        co_await Until([] { return LinJiaHui() != nullptr; }, LimitSeconds, Clock::Scaled);
    }
    friendReady = true;
    Log::Info(LogPrefix + Format("朋友域数据就绪校验 friendCode=ljh 就绪={0}（{1}）", LinJiaHui() != nullptr, reason));
    Evaluate("FriendReady");
}

// A timeout sets the flag as well, so the other gates get their turn even if no snapshot comes.
Task Candle::AwaitTaskThenEvaluate(std::string reason) {
    if (!co_await TaskDataService::Current().AwaitSnapshot())
        Log::Warning("{}任务快照等待超时（{}），任务门降级放行", LogPrefix, reason);
    taskReady = true;
    Log::Info("{}任务快照就绪，重新评估", LogPrefix);
    Evaluate("TaskReady");
}

// The server sends the letter when it has heard of the first meeting. Until then the town is the player's, and so is a
// mail box that he has opened himself.
Task Candle::AwaitLetterThenEvaluate() {
    // A command still under way may be the one that tells the server of the first meeting. A list
    // fetched before its answer could lack the letter.
    co_await Until([] { return !IsAnyCommandUnderWay(); });
    MailService& mail = MailService::Current();
    co_await mail.Reconcile();
    // A list that has not come is asked for again.
    co_await Until([&mail] { return mail.IsUpToDate() && !MailboxErrand::IsMailboxOpen(); });
    // Stays set from here on. Whether the box is open is asked afresh in TryPlayByGate.
    letterReady = true;
    Evaluate("LetterReady");
}

// False lets the next tier have its turn.
bool Candle::TryPlayByGate(const ChainSlot& slot, const std::string& reason, const std::string& fromStepId) {
    const std::string id = slot.ChainId();
    if (IsChainCompleted(id)) {
        Log::Info(LogPrefix +
                  Format("档位命中已判重跳过（{0}）：链 '{1}' 已播过（本会话={2}, 服务端completedChains={3}）", reason,
                         id, !IsOnServer(id), IsOnServer(id)));
        return false;
    }
    // Compares addresses, so callers must pass MailChain itself and not a copy. A start at a later
    // step depends on the letter too, since a claimable one disproves the gift. The gift chain
    // from its start does not: the candle is already in the bag.
    const bool dependsOnLetter = &slot == &MailChain || !fromStepId.empty();
    if (dependsOnLetter && (!letterReady || MailboxErrand::IsMailboxOpen())) {
        // Also the way back when the player has the box open: the wait ends once it is closed, and
        // evaluates again.
        if (!awaitingLetter.Running()) awaitingLetter = Start(AwaitLetterThenEvaluate());
    } else if (MayTakeHub(slot)) {
        PlayChain(slot, fromStepId);
    }
    // True even if nothing was started, so that a lower tier cannot slip in while this one waits.
    return true;
}

void Candle::PlayChain(const ChainSlot& slot, const std::string& fromStepId) {
    const auto chain = LoadChain(slot, WillTryAgain);
    // The caller still answers true, so a chain that fails to load does not hand the turn to the
    // next tier.
    if (!chain) return;
    Log::Info("{}尝试启动蜡烛链 '{}'（含 {} 步），门控快照 {}", LogPrefix, chain->chainId, chain->steps.size(),
              DescribeGateState());
    if (StartChain(chain, Report::ToServer, fromStepId))
        return Log::Info("{}启动蜡烛链 '{}'", LogPrefix, chain->chainId);
    Log::Warning("{}启动蜡烛链 '{}' 被拒（Orchestrator 已有链在跑），本链本会话不会自动重试到链结束前", LogPrefix,
                 chain->chainId);
}

// For the log alone: gathers what the gates read at this moment and changes nothing.
std::string Candle::DescribeGateState() const {
    std::vector<std::string> roster;
    for (const FriendViewData& one : FriendDataCache::Current().GetAll())
        roster.push_back(fmt::format("{}(rel={},status={},metric={})", one.friendId, one.relationId, one.status,
                                     one.CurrentMetricValue()));
    const FriendViewData* ljh = LinJiaHui();
    // Progress that has not come is told apart from an empty list: in the first case nothing is
    // known of test1, in the second it is known not to be done.
    const auto& progress = OnboardingProgressCache::Current().Progress;
    const std::string chains = !progress ? "<Progress为null>"
                               : progress->completedChains.empty()
                                   ? "<空>"
                                   : fmt::format("[{}]", fmt::join(progress->completedChains, ","));
    return Format("快照[hasCandle={0} ljh在缓存={1}", Holds(CandleItemCode), ljh != nullptr) +
           (ljh ? Format("(status={0},metric={1})", ljh->status, ljh->CurrentMetricValue()) : "") +
           fmt::format(" 已解锁朋友数={} 朋友列表=[{}]", roster.size(), fmt::join(roster, ", ")) +
           Format(" test1已完成={0} 邮箱链已判重={1} 赠送链已判重={2} completedChains={3}", FirstMeetCompleted(),
                  IsChainCompleted(MailChain.ChainId()), IsChainCompleted(GiveChain.ChainId()), chains) +
           Format(" 就绪[背包={0} 朋友={1} 任务={2}] 任务超限={3}]", bagReady, friendReady, taskReady,
                  IsPastTheCandle());
}

// ---- The capsule

Capsule::CapsuleGuideChainController()
    : GuideChainController(
          "CapsuleGuideChainController", "胶囊链控制器",
          {.MailFlowId = "胶囊/邮箱领取", .TargetMailTypeIdentifier = TicketMailType, .isTheAim = true}) {}

void Capsule::Subscribe() {
    // The flag comes first in the comma expression, so Evaluate already sees it.
    BagDataService::Current().CacheChanged.Add({this, [this] { bagReady = true, Evaluate("BagCacheChanged"); }});
    TaskDataCache::Current().CacheUpdated.Add({this, [this] { Evaluate("TaskDataChanged"); }});
    SignalBus::Subscribe(this, &Capsule::OnUserDataChanged);
}

void Capsule::OnUserDataChanged(const UserDataChangedSignal& signal) {
    // Of the profile the gates read only TutorialCompleted, so other kinds of change need no new
    // round.
    if (signal.Kind == UserDataChangeKind::Full || signal.Kind == UserDataChangeKind::Tutorial)
        Evaluate("UserDataChanged");
}

void Capsule::OnChainCompleted(const std::string& chainId, std::optional<Report> own) {
    if (own == Report::None) Log::Info("{}调试播放的链 '{}' 完成，不计入会话判重", LogPrefix, chainId);
    Evaluate("ChainCompleted");
}

void Capsule::Evaluate(const std::string& reason) {
    if (!DataService::IsSessionOpen() || !IsProgressKnown() || !IsOrchestratorIdle() || !NoStoryPlays()) return;
    // The clock of life needs neither bag nor task, so it is judged before both.
    if (TryPlayByGate(DebugIndexLife, IsLifeUnlocked()) || !IsBagReady(reason)) return;
    if (!TaskDataService::Current().IsMainTaskInProgress(TaskGateSortOrder))
        return Log::Info("{}任务门未开启（sortOrder={} 非 InProgress 或任务数据未就绪，{}），等待下次评估", LogPrefix,
                         TaskGateSortOrder, reason);
    const bool hasCapsule = Holds(CapsuleItemCode), hasTicket = Holds(TicketItemCode);
    // The way runs from mail to shop to bag and is judged from its far end, so nobody is sent back
    // for what he holds. With capsule and ticket the bag chain comes first, with a ticket alone
    // the shop, with neither the mail.
    if (TryPlayByGate(DebugIndexBag, hasCapsule) || TryPlayByGate(DebugIndexShop, hasTicket)) return;
    TryPlayByGate(DebugIndexMail, !hasCapsule && !hasTicket);
}

// False lets the next chain have its turn.
bool Capsule::TryPlayByGate(int32_t index, bool gate) {
    // The index is not checked here: callers pass the enumerators, whose order must match
    // chainSlots.
    const ChainSlot& slot = chainSlots[index];
    if (!gate || IsChainCompleted(slot.ChainId())) return false;
    // Nothing is loaded while the hub is not free. Null in either case still ends the round with
    // true.
    const auto chain = MayTakeHub(slot) ? LoadChain(slot, WillTryAgain) : nullptr;
    // Not awaited: as long as the list is not up to date, MailboxErrand keeps the steps of a
    // missing mail, because this mail is the chain's aim.
    if (chain && index == DebugIndexMail) MailService::Current().RefreshList();  // while its story is told
    if (chain && StartChain(chain, Report::ToServer))
        Log::Info("{}启动胶囊链 '{}'（debugNoReport=False）", LogPrefix, chain->chainId);
    return true;
}

bool Capsule::PlayChainDebug(int32_t index) {
    if (!orchestrator) return Log::Warning("{}Orchestrator 未就绪，调试播放不可用", LogPrefix), false;
    // The signed size keeps the comparison signed. Four slots allow 0 to 3.
    if (index < 0 || index >= std::ssize(chainSlots))
        return Log::Warning("{}调试播放索引越界: {}（有效 0~{}）", LogPrefix, index, std::size(chainSlots) - 1), false;
    if (orchestrator->IsRunning())
        return Log::Warning("{}链运行中，调试播放被拒（等当前链结束再试）", LogPrefix), false;
    const auto chain = LoadChain(chainSlots[index], "");
    if (!chain || !StartChain(chain, Report::None)) return false;
    Log::Info("{}[调试] 直接播放胶囊链 '{}'（绕过所有门，不上报）", LogPrefix, chain->chainId);
    return true;
}

}  // namespace MainGame
