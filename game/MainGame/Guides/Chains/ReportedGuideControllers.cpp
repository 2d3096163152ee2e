/*
 * Decides when each of two guide chains may play, plays it, and has its guide id put into the
 * player's profile. Story ends, progress facts, profile changes, shown panels and the end of other
 * chains lead to Evaluate, which checks the gates. StartSequence then claims the stage and starts
 * Prepare, which readies the mail, waits for the hub, checks again and calls PlayChain. A
 * completed chain is reported through GuideReports, whose answer updates the guide ids that the
 * gates read. Each way out of Prepare has to bring the stage back to Idle, or IsUnderWay refuses
 * all later triggers.
 */
#include "MainGame/Guides/Chains/ReportedGuideControllers.h"

#include <fmt/ranges.h>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Guides/Chains/ItemGuideControllers.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Guides/Hand/GuideSteps.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "MainGame/Team/TeamPanel.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

REGISTER(DCompensateGuideController, EquipAndFashionGuideController)

namespace {

using Reported = ReportedGuideController;
using DGuide = DCompensateGuideController;
using EquipGuide = EquipAndFashionGuideController;

// Without a connection, the warning begins with `line`.
bool HasServer(std::string_view line) {
    if (ServiceContainer::Find<ServerBridgeRoot>()) return true;
    Log::Warning("{}: ServerBridgeRoot 未注册", line);
    return false;
}

// Who is past the candle's tasks without it will never be offered its chain, and must not wait for that.
bool IsCandleStoryOver() {
    using Candle = CandleGuideChainController;
    // The comparison is strict: a player whose reached task is exactly at the gate's maximum may
    // still be offered the candle's chain, so he keeps waiting.
    return OnboardingProgressCache::Current().IsChainCompleted(Candle::GiveChain.ChainId()) ||
           TaskDataService::Current().MainTaskReached() > Candle::TaskGateMaxSortOrder;
}

// Without a hub instance the answer is no, so a trigger that comes before the hub exists starts
// nothing.
bool IsInMainTownOrZone() {
    const MainSceneGuidePanel* hub = MainSceneGuidePanel::Instance();
    return hub && (hub->CurrentSubPanel() == PanelType::TownPanel || hub->CurrentSubPanel() == PanelType::ZonePanel);
}

}  // namespace

// ---- The report

GuideReports& GuideReports::Current() {
    return Application::Current().Service<GuideReports>();
}

Command<GuideReportResultModel> GuideReports::Report(const std::string& guideId, const std::string& logPrefix) {
    return reports.Run(Send(guideId, logPrefix), guideId);
}

// The server takes it any number of times.
CommandTask<GuideReportResultModel> GuideReports::Send(std::string guideId, std::string logPrefix) {
    if (!HasServer(fmt::format("{}API Hub 不可用，引导指引 '{}' 上报跳过", logPrefix, guideId))) co_return NotSent();
    Log::Info("{}上报引导指引 guideId={}", logPrefix, guideId);
    // The lambda holds guideId by reference across the wait. That works because the parameter is
    // taken by value and so lives in the coroutine's frame; a reference parameter could dangle
    // here.
    const auto answer = co_await AskUntilKnown("", [&](auto& hub) { return hub.user.ReportGuide(guideId); },
                                               {.twice = Twice::IsAnswered,
                                                .rememberedSeconds = IfLost::Always,
                                                .refetch = [] { return ReconcileBelongings(); },
                                                .mustArrive = true});
    if (!answer) Log::Warning("{}引导指引 '{}' 上报失败（可安全重试）: {}", logPrefix, guideId, answer.errorMessage);
    // Apart from the check above on purpose of the data: a failed answer is logged, but ids that
    // it carries are still taken over. IsGuideReported reads them from the profile afterwards.
    if (!answer.data) co_return answer;
    UserDataService::Current().UpdateGuideIds(answer.data->guideIds);
    Log::Info("{}{}guideIds={}", logPrefix, Format("引导指引上报完成: idempotentHit={0}, ", answer.data->idempotentHit),
              fmt::join(answer.data->guideIds, ","));
    co_return answer;
}

// ---- What both do

Reported::ReportedGuideController(const Guide& guide)
    : GuideChainController(guide.name, "控制器", guide.mail), guide(guide) {}

void Reported::Subscribe() {
    // This may leave the chain null. StartSequence then refuses, and both Evaluate methods stop
    // before their gates.
    chain = LoadChain(guide.chain, "，触发时将被拒绝");
    SignalBus::Subscribe(this, &Reported::OnStoryEnded);
    SignalBus::Subscribe<StoryProgressFact>(
        {this, [this](const StoryProgressFact& fact) { Evaluate("StoryProgressFact(" + fact.storyId + ")"); }});
}

void Reported::OnStoryEnded(const StoryEndedSignal& signal) {
    if (signal.StoryId == guide.TriggerStoryId) Start(EvaluateAfterStoryReportedRoutine());
}

Task Reported::EvaluateAfterStoryReportedRoutine() {
    // The progress cache may not yet hold a story at the moment it ends, and the D guide's gate
    // looks for it there. If a second is too short, the StoryProgressFact subscription evaluates
    // again.
    co_await Seconds(1, Clock::Real);
    Evaluate("StoryEnded");
}

std::string Reported::DescribeParts() const {
    return fmt::format("orchestrator={}, chain={}", orchestrator ? "ok" : "null", chain ? "ok" : "null");
}

bool Reported::StartSequence(Report how, const std::string& reason) {
    // Each refusal logs and yields false through the comma operator. Nothing has been changed by
    // then, so a refused trigger needs no reset.
    if (!orchestrator || !chain) return Log::Warning("{}无法播放（{}），{}", LogPrefix, DescribeParts(), reason), false;
    if (orchestrator->IsRunning()) return Log::Warning("{}已有引导链运行中，拒绝触发（{}）", LogPrefix, reason), false;
    if (IsUnderWay())
        return Log::Warning("{}播放流程已在途（{}），拒绝重复触发（{}）", LogPrefix, DescribePlayState(), reason),
               false;
    // Set before the coroutine starts, so that a trigger which arrives during its waits finds
    // IsUnderWay true and is turned away.
    stage = Stage::Preparing;
    Log::Info(LogPrefix + Format("准备播放（{0}, debugNoReport={1}）", reason, how == Report::None));
    Start(Prepare(how, reason));
    return true;
}

bool Reported::PlayChain(Report how) {
    // Once the chain has been started, IsPlaying takes over from the stage in IsUnderWay. On a
    // refusal the virtual ResetPlayState is needed instead, because the outfits' guide must also
    // restore its forced world level.
    if (StartChain(chain, how)) return stage = Stage::Idle, true;
    Log::Warning("{}StartChain 被拒（链运行中），本次触发作废，等待下次触发", LogPrefix);
    ResetPlayState();
    return false;
}

bool Reported::IsStillDue(Report how) const {
    // Preparation waits several times, and meanwhile the chain may be completed, its id reported
    // or the session closed. A debug play ignores the first two but still needs an open session.
    const bool isOver = IsChainCompleted(guide.chain.ChainId()) || IsGuideReported();
    return DataService::IsSessionOpen() && (how == Report::None || !isOver);
}

void Reported::OnChainCompleted(const std::string& chainId, std::optional<Report> own) {
    // An empty `own` means that the chain was not this controller's. Its end leaves the
    // orchestrator free, which is a fresh chance for a guide that was held back by it.
    if (!own) return Evaluate("OtherChainCompleted");
    if (own == Report::None) return OnDebugPlayCompleted();
    Log::Info("{}链 '{}' 完成，已记入会话判重", LogPrefix, chainId);
    ReportGuideCompleted();
}

void Reported::OnOwnChainAborted() {
    Log::Warning("{}链 '{}' 中止，复位播放状态（下次触发可重播）", LogPrefix, guide.chain.ChainId());
    ResetPlayState();
}

bool Reported::IsGuideReported() const {
    return UserDataService::Current().HasGuide(guide.GuideReportId);
}

void Reported::ReportIfOwed() {
    // Makes up for a report that never arrived: the chain counts as completed but the profile
    // lacks the id. Without profile data a lacking id would prove nothing, hence the first check.
    if (UserDataService::Current().HasData() && IsChainCompleted(guide.chain.ChainId()) && !IsGuideReported())
        ReportGuideCompleted();
}

void Reported::ReportGuideCompleted() const {
    // The result is not awaited. If the report fails, the next Evaluate that gets as far as
    // ReportIfOwed sends it again.
    GuideReports::Current().Report(std::string(guide.GuideReportId), LogPrefix);
}

// ---- The D

DGuide::DCompensateGuideController()
    : Reported({.name = "DCompensateGuideController",
                .chain = {"Onboarding/D引导"},
                .GuideReportId = "dCompensate",
                .TriggerStoryId = "雷天成成为客户选择分区后",
                .mail = {.MailFlowId = "D引导/邮箱领取",
                         .TargetMailTypeIdentifier = "rank_d_compensate",
                         .MailItemStepId = "点击补偿邮件",
                         .opensEmptyMail = true,
                         .missingReason = "邮件列表中未找到补 D 邮件",
                         .goesOnWith = "团队步骤"}}) {}

// The team is shown in any case, but nobody is sent to pair off what he does not have.
void DGuide::Subscribe() {
    Reported::Subscribe();
    // The handler only ever sets `skip` to true and otherwise leaves it as it came, so it does not
    // overrule another handler that wants the step skipped.
    GuideStepSkipBridge::Current().Register(
        {this, [](const std::string& flowId, const std::string& stepId, bool& skip) {
             if (flowId == "D引导/对碰" && stepId == "点击对碰" && TeamPanel::HasNothingToPairOff()) skip = true;
         }});
}

void DGuide::Evaluate(const std::string& reason) {
    if (!orchestrator || !chain) return Log::Warning("{}评估（{}）无法继续：{}", LogPrefix, reason, DescribeParts());
    if (orchestrator->IsRunning() || IsUnderWay() || !DataService::IsSessionOpen()) return;
    // The fetch runs beside this evaluation and evaluates again by itself when it has succeeded.
    // The Running check keeps frequent triggers from starting several at once.
    if (!IsProgressKnown() && !progressFetch.Running()) progressFetch = Start(FetchProgressThenEvaluateRoutine(reason));
    // Comes before the story checks, since an owed report needs neither a free screen nor a
    // completed trigger story.
    ReportIfOwed();
    if (!NoStoryPlays()) return;
    if (IsChainCompleted(guide.TriggerStoryId)) return TryTrigger(reason);
    Log::Info("{}触发条件未满足：剧情 '{}' 未完成（{}），等待下次评估", LogPrefix, guide.TriggerStoryId, reason);
}

// Either mark is enough to refuse. The chain may be completed while its report is still on its
// way, or the id may be in the profile while the chain is not marked.
void DGuide::TryTrigger(const std::string& reason) {
    if (IsChainCompleted(chain->chainId))
        return Log::Info("{}链 '{}' 已完成，跳过触发（{}）", LogPrefix, chain->chainId, reason);
    if (IsGuideReported())
        return Log::Info("{}引导指引 '{}' 已上报过（已触发过），跳过触发（{}）", LogPrefix, guide.GuideReportId,
                         reason);
    if (!HasGivenUp(guide.chain)) StartSequence(Report::ToServer, reason);
}

Task DGuide::FetchProgressThenEvaluateRoutine(std::string reason) {
    if (!HasServer(LogPrefix + "进度缓存未加载且 API Hub 不可用，兜底拉取跳过")) co_return;
    Log::Info("{}进度缓存未加载（{}），兜底拉取 GetProgress（completedChains 判据用）", LogPrefix, reason);
    const GameServerApiHub hub = GameServerApiHub::CreateFromContainer();
    const auto answer = co_await hub.storyProgress.GetProgress("");
    if (!answer || !answer.data)
        co_return Log::Warning("{}兜底拉取 GetProgress 失败: {}", LogPrefix, answer.errorMessage);
    // The session may have closed during the request. Loading the answer then would fill the cache
    // again after it had been reset for the logout.
    if (!DataService::IsSessionOpen()) co_return;
    // If another load has come first, Load merges the marks already held, so a late answer does
    // not lose them.
    OnboardingProgressCache::Current().Load(answer.data);
    Log::Info("{}兜底拉取完成，重新评估", LogPrefix);
    Evaluate("ProgressFetched(" + reason + ")");
}

Task DGuide::Prepare(Report how, std::string reason) {
    if (how == Report::None && GameConfigs::IsDebug()) co_await RequestTestMail();
    co_await EnsureMailListReadyRoutine();  // the player does as he likes meanwhile
    // The turn is kept in a local until the coroutine ends, so the chain is started while it is
    // still held. The check for being due comes after this last wait, as its result could go stale
    // during any earlier one.
    const Attention::Turn turn = co_await TakeHub();
    if (!IsStillDue(how)) co_return ResetPlayState();
    if (PlayChain(how))
        Log::Info(LogPrefix +
                  Format("链 '{0}' 已启动（debugNoReport={1}, {2}）", chain->chainId, how == Report::None, reason));
}

// Each failure here is only logged. Prepare goes on regardless and treats the mail as missing if
// it does not turn up.
Task DGuide::RequestTestMail() {
    if (!HasServer(LogPrefix + "【调试】API Hub 不可用，跳过 GM 测试邮件请求")) co_return;
    const std::string type(guide.mail.TargetMailTypeIdentifier);
    Log::Info("{}【调试】请求 GM 测试邮件 typeIdentifier={}", LogPrefix, type);
    const GameServerApiHub hub = GameServerApiHub::CreateFromContainer();
    const auto sent = co_await hub.gm.SendTestMail(type, 1);
    if (!sent || !sent.data) co_return Log::Warning("{}【调试】GM 测试邮件请求失败: {}", LogPrefix, sent.errorMessage);
    Log::Info("{}【调试】GM 测试邮件已发送（typeIdentifier={}, mailIds={}）", LogPrefix, sent.data->typeIdentifier,
              fmt::join(sent.data->mailIds, ","));
}

Task DGuide::EnsureMailListReadyRoutine() {
    const std::string_view type = guide.mail.TargetMailTypeIdentifier;
    // Relies on the order of TargetMailState: every state declared after Missing counts as a mail
    // that is there.
    const auto hasTargetMail = [type] {
        return MailboxErrand::ResolveTargetMailState(type) > MailboxErrand::TargetMailState::Missing;
    };
    Log::Info("{}预拉邮件列表（容错判定 / 邮件锚点注册用）", LogPrefix);
    co_await MailService::Current().RefreshList();
    // Ends as soon as the mail is in the list. One that shows up after 3 seconds ends the wait
    // then; one that needs 6 exceeds the limit of 5, and the chain is played without waiting
    // further.
    if (!co_await Until(hasTargetMail, MailListReadyTimeoutSeconds))
        Log::Warning("{}等待目标邮件（{}）进列表超时（{}s），将按邮件缺失容错", LogPrefix, type,
                     MailListReadyTimeoutSeconds);
}

std::string DGuide::DescribePlayState() const {
    return Format("preparing={0}, playing={1}", stage == Stage::Preparing, IsPlaying());
}

// Nothing to reset here: PlayChain has already set the stage to Idle when the chain started.
void DGuide::OnDebugPlayCompleted() {
    Log::Info("{}调试播放的链完成，不上报 node/complete、不计入会话判重、不上报引导指引", LogPrefix);
}

// ---- Outfits and equipment

EquipGuide::EquipAndFashionGuideController()
    : Reported({.name = "EquipAndFashionGuideController",
                .chain = {"Onboarding/装备时装引导"},
                .GuideReportId = "equipAndFashion",
                .TriggerStoryId = "甜品店活动赠送蜡烛后",
                .mail = {.MailFlowId = "装备时装引导/邮箱领取",
                         .TargetMailTypeIdentifier = "fashion_gift",
                         .goesOnWith = "视频步骤"}}) {}

void EquipGuide::Subscribe() {
    Reported::Subscribe();
    SignalBus::Subscribe(this, &EquipGuide::OnUserDataChanged);
    SignalBus::Subscribe(this, &EquipGuide::OnIntroClosed);
    // Without a UIManager only the trigger by shown panels is lost; the signals still lead to
    // Evaluate.
    if (UIManager* panels = UIManager::Instance())
        panels->OnPanelVisibilityChanged.Add({this, &EquipGuide::OnPanelVisibilityChanged});
    ApplyWorldLevelPolicy("Init");
}

// The scene may end in the middle of a play, after Prepare has lifted the forced world level.
// Applying the policy again brings back level 0 for a guide that is not over.
void EquipGuide::OnDestroyed() {
    if (!Application::Current().Quitting()) ApplyWorldLevelPolicy("OnDestroy");
}

void EquipGuide::OnUserDataChanged(const UserDataChangedSignal& signal) {
    using enum UserDataChangeKind;
    const std::string reason = fmt::format("UserDataChanged({})", EnumName(signal.Kind));
    // Prepare lifts the forced level for the introduction and the chain. Applying the policy while
    // they are under way would set the level back to 0 in the middle of the play.
    if ((signal.Kind == Full || signal.Kind == Guide || signal.Kind == WorldLevel) && !IsUnderWay())
        ApplyWorldLevelPolicy(reason);
    Evaluate(reason);
}

void EquipGuide::OnPanelVisibilityChanged(const std::string& panelKey, bool isVisible) {
    if (isVisible && (panelKey == Key(PanelType::TownPanel) || panelKey == Key(PanelType::ZonePanel)))
        Evaluate(panelKey + "Shown");
}

void EquipGuide::Evaluate(const std::string& reason) {
    const UserData* profile = UserDataService::Current().Profile();
    // Unlike the D guide, this one does not fetch missing progress. It returns silently and
    // depends on a later trigger.
    if (!Running() || !chain || !profile || !IsOrchestratorIdle() || IsUnderWay() || !IsProgressKnown()) return;
    ReportIfOwed();
    if (IsChainCompleted(chain->chainId) || IsGuideReported()) return;
    // The server's level is asked, not the shown one, which the policy holds at 0 until the guide
    // is over. With 1 on the server and 0 shown, the gate opens; the shown level would keep it
    // shut for good.
    if (profile->ServerWorldLevel() < MinWorldLevel || !IsCandleStoryOver() || !IsInMainTownOrZone()) return;
    if (!HasGivenUp(guide.chain)) StartSequence(Report::ToServer, reason);
}

bool EquipGuide::ForcePlayForDebug() {
    if (IsGuideReported())
        Log::Info("{}【调试】引导指引 '{}' 已上报过，调试播放仍继续（绕过判定）", LogPrefix, guide.GuideReportId);
    return Reported::ForcePlayForDebug();
}

// The chain begins when the player has closed the introduction.
Task EquipGuide::Prepare(Report how, std::string) {
    constexpr PanelType Intro = PanelType::EquipAndFashionIntroPanel;
    // Not awaited: the list can arrive while the panel loads and the player reads the
    // introduction.
    MailService::Current().RefreshList();
    co_await Panels::PreloadAsync(Intro);
    const Attention::Turn turn = co_await TakeHub();
    // A guide that started by itself must still find the player in the town or zone panel, since
    // he may have moved on during the waits. A debug play may begin elsewhere.
    if (!IsStillDue(how) || (how == Report::ToServer && !IsInMainTownOrZone())) co_return ResetPlayState();
    // Done only once the guide is sure to be shown. From here on, a way out without a chain must
    // go through ResetPlayState, which applies the policy again.
    UserDataService::Current().ClearForcedWorldLevel();
    // Must precede Show, because OnIntroClosed ignores a close signal in any other stage.
    stage = Stage::Introducing;
    Panels::Show(Intro);
    // Two things end the wait: the close signal, which moves the stage back to Preparing, or the
    // panel being gone without one. The second keeps the guide from waiting forever, and the chain
    // follows in both cases.
    co_await Until([this] { return stage != Stage::Introducing || !Panels::IsPresent(Intro); });
    if (!DataService::IsSessionOpen()) co_return ResetPlayState();
    if (PlayChain(how))
        Log::Info(LogPrefix + Format("链 '{0}' 已启动（debugNoReport={1}）", chain->chainId, how == Report::None));
}

std::string EquipGuide::DescribePlayState() const {
    return Format("introPending={0}, playing={1}, preparing={2}", stage == Stage::Introducing, IsPlaying(),
                  stage == Stage::Preparing);
}

// Unlike the D guide, a debug play leaves the guide id here too. Once it is in the profile, the
// guide no longer starts by itself and the policy stops forcing level 0.
void EquipGuide::OnDebugPlayCompleted() {
    Log::Info("{}调试播放的链完成，不上报 node/complete、不计入会话判重", LogPrefix);
    ReportGuideCompleted();
}

// The policy comes first: what it announces must not find the guide idle, and start it again at once.
void EquipGuide::ResetPlayState() {
    ApplyWorldLevelPolicy("ResetPlayState");
    Reported::ResetPlayState();
}

// A chain that has been played counts, whatever has become of its guide id.
void EquipGuide::ApplyWorldLevelPolicy(std::string_view reason) {
    UserDataService& user = UserDataService::Current();
    if (!user.Profile()) return;
    // Kept to log real changes only. With 2 on the server and the guide not over, the first call
    // goes from 2 to 0 and is logged; the next finds 0 before and after and stays silent.
    const int32_t before = user.Profile()->WorldLevel();
    const bool isOver = IsGuideReported() || IsChainCompleted(guide.chain.ChainId());
    isOver ? user.ClearForcedWorldLevel() : user.ForceWorldLevel(0);
    // Asked for anew instead of reusing a pointer from before the change, and checked again for
    // null.
    const UserData* profile = user.Profile();
    if (!profile || profile->WorldLevel() == before) return;
    if (isOver)
        Log::Info("{}世界等级策略（{}）：引导已完成，使用服务端值 worldLevel={}", LogPrefix, reason,
                  profile->WorldLevel());
    else
        Log::Info("{}世界等级策略（{}）：引导未完成，客户端强制 worldLevel=0（服务端={}）", LogPrefix, reason,
                  profile->ServerWorldLevel());
}

}  // namespace MainGame
