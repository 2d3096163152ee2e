/*
 * Carries the rules that tutorial chains share, while a subclass says in Evaluate what is due. The
 * gates NoStoryPlays, MayTakeHub and IsBagReady answer at once. When they say no for want of the
 * moment, they start a wait that ends in another evaluation. StartChain remembers the chain as its
 * own, and the orchestrator's two events lead back here to close it, record it or count the abort.
 */
#include "MainGame/Guides/Chains/GuideChainController.h"

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/CommandsUnderWay.h"
#include "MainGame/Guides/Chains/HubMoment.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "core/Log.h"

namespace MainGame {

// LogPrefix is declared before mailbox, so it is already built when it is handed on.
GuideChainController::GuideChainController(std::string_view name, std::string_view title,
                                           const MailboxErrand::Terms& mail)
    : LogPrefix(fmt::format("[{}] ", name)), title(title), mailbox(*this, LogPrefix, mail) {}

void GuideChainController::OnFirstFrame() {
    orchestrator = OnboardingOrchestrator::Instance();
    // Without an orchestrator nothing is subscribed and no evaluation is made.
    if (!orchestrator) return Log::Warning("{}OnboardingOrchestrator 未注册，{}不生效", LogPrefix, title);
    orchestrator->ChainCompleted.Add({this, &GuideChainController::HandleChainCompleted});
    orchestrator->ChainAborted.Add({this, &GuideChainController::HandleChainAborted});
    mailbox.Register();
    Subscribe();
    Evaluate("Start");
}

bool GuideChainController::IsChainCompleted(std::string_view chainId) {
    return StoryProgressCoordinator::Current().HasPlayedOrCompleted(chainId);
}

bool GuideChainController::IsProgressKnown() {
    return OnboardingProgressCache::Current().Progress.has_value();
}

// ---- The moment

bool GuideChainController::NoStoryPlays() {
    if (!HubMoment::IsStoryPlaying()) return true;
    WaitForHub();
    return false;
}

// While no turn is held this only starts the wait and says no. The evaluation after the wait holds
// the turn and gets a yes. A chain that has given up doesn't wait at all.
bool GuideChainController::MayTakeHub(const ChainSlot& slot) {
    if (HasGivenUp(slot)) return false;
    if (!hub) WaitForHub();
    return hub != nullptr;
}

bool GuideChainController::HasGivenUp(const ChainSlot& slot) const {
    const auto it = aborts.find(slot.ChainId());
    // The second abort is enough. The count lives in this component, so a new one starts from
    // none.
    return it != aborts.end() && it->second >= MostAborts;
}

TaskOf<Attention::Turn> GuideChainController::TakeHub() const {
    return HubMoment::Take(LogPrefix, HubMoment::Leftovers::MayBeOpen);
}

void GuideChainController::WaitForHub() {
    // Several evaluations share one wait.
    if (!awaitingHub.Running()) awaitingHub = Start(AwaitHubThenEvaluate());
}

Task GuideChainController::AwaitHubThenEvaluate() {
    // The turn is held just for this evaluation, which is when MayTakeHub can say yes.
    hub = co_await TakeHub();
    Evaluate("HubFree");
    hub.reset();  // a chain that it has begun has a turn of its own
}

bool GuideChainController::IsBagReady(const std::string& reason) {
    const bool wasReady = bagReady;  // a wait that ends at once has done the evaluation
    if (!wasReady && !awaitingBag.Running()) awaitingBag = Start(AwaitBagThenEvaluate(reason));
    return wasReady;
}

Task GuideChainController::AwaitBagThenEvaluate(std::string reason) {
    constexpr double LimitSeconds = 5;
    // After five seconds without an answer bagReady stays false, and the next IsBagReady begins a
    // new wait.
    if (!co_await BagDataService::Current().AwaitAuthoritative(false, LimitSeconds))
        co_return Log::Warning("{}背包权威数据等待超时（{}），本轮评估作废，等下次入口重试", LogPrefix, reason);
    bagReady = true;
    OnBagReady();
}

// ---- A chain

// An empty one would complete within its start, and be started again.
OnboardingOrchestrator::Chain GuideChainController::LoadChain(const ChainSlot& slot,
                                                              std::string_view consequence) const {
    auto chain = ConfigRegistry::Get<OnboardingChainSO>(std::string(slot.ResourcesPath));
    if (chain && !chain->steps.empty()) return chain;
    Log::Error("{}链资产加载失败: Resources/{}{}", LogPrefix, slot.ResourcesPath, consequence);
    return nullptr;
}

bool GuideChainController::StartChain(const OnboardingOrchestrator::Chain& chain, Report report,
                                      const std::string& fromStepId) {
    if (!IsOrchestratorIdle()) return false;
    // Noted before the start, since a chain may complete within it and HandleChainCompleted looks
    // for its own here.
    playing = Play{chain->chainId, report};
    mailbox.Begin();
    if (fromStepId.empty()) return orchestrator->StartChain(chain, report);
    // ResumeChain is given no report; the one in playing still decides at the end whether it is
    // recorded.
    orchestrator->ResumeChain(chain, fromStepId);
    return true;
}

// A listener before this one may have started the next chain already.
void GuideChainController::HandleChainCompleted() {
    const auto last = orchestrator->LastCompletedChain();
    const std::string chainId = last ? last->chainId : "";
    std::optional<Report> own;
    if (playing && playing->chainId == chainId) {
        // Emptied before OnChainCompleted, so that a subclass may start its next chain from there
        // without having it wiped out.
        own = std::exchange(playing, {})->report;
        mailbox.GoOnWhileMailboxIsOpen();
    }
    if (own == Report::ToServer) StoryProgressCoordinator::Current().MarkPlayedLocally(chainId);
    // Chains of other controllers are passed on too, with no report of its own.
    OnChainCompleted(chainId, own);
}

void GuideChainController::HandleChainAborted(const std::string& chainId) {
    if (!playing || playing->chainId != chainId) return;
    // An abort while a command is in doubt is not held against the chain, so a bad connection
    // doesn't use up its two attempts.
    if (!IsAnyCommandUnderWay()) ++aborts[chainId];  // else it was the line
    mailbox.GiveUp();
    OnOwnChainAborted();
    // Only now, so that OnOwnChainAborted still finds the chain playing.
    playing.reset();
}

}  // namespace MainGame
