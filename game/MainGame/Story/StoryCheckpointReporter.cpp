/*
 * Turns story signals into a queue of checkpoint reports and sends them one at a time. A step's
 * start sets the context that its reports share, and the cursor tracks node and line from there. A
 * single Send task works through the queue, whose front stays in place until the server has
 * answered. Input is blocked when the queue stops being empty and released in Abort, so clearing
 * the queue by another way would leave the dialogue locked.
 */
#include "MainGame/Story/StoryCheckpointReporter.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Story/StoryCheckpointPresenter.h"
#include "MainGame/Story/StoryNodePath.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "crypto/Crypto.h"

namespace MainGame {

static std::string PresentNodePath() {
    const IStoryModule* story = ServiceContainer::Find<IStoryModule>();
    if (!story) return "";
    const std::string current = NormalizeNodePath(story->GetCurrentNodePath());
    // Between nodes the current path can be empty, and the previous one then stands in.
    return current.empty() ? NormalizeNodePath(story->GetPreviousNodePath()) : current;
}

// ---- What happens in the story

void StoryCheckpointReporter::SetResume(std::string nodePath, int32_t lineIndex) {
    resume.reset();
    if (!nodePath.empty()) resume = {std::move(nodePath), lineIndex};
}

void StoryCheckpointReporter::OnStepStarted(const OnboardingStepStartedSignal& signal) {
    // Reports still queued for the previous step are dropped. A stored resume point survives, for
    // the first line to pick up.
    Abort();
    context = {.chainId = signal.ChainId, .configVersion = signal.ConfigVersion, .stepId = signal.StepId};
    if (!signal.StoryId.empty()) context.storyId = signal.StoryId;
    cursor = {};
    isFirstLineAfterStepStart = true;
}

void StoryCheckpointReporter::OnLineDisplayed(const StoryLineDisplayedSignal&) {
    const std::string toNode = PresentNodePath();
    if (!HasContext() || toNode.empty()) return;
    // The resume point is used up by the first line. With {"a", 3}, a line at "a" is reported as 3
    // and the next as 4; if the story is at "b" instead, a move from "a" to "b" goes first and the
    // line is reported as 0.
    if (std::exchange(isFirstLineAfterStepStart, false)) cursor = std::exchange(resume, {}).value_or(Cursor{toNode});
    if (toNode != cursor.nodePath) {
        StoryCheckpointRequest& move = Enqueue("ReachRewardNode");
        move.fromNode = cursor.nodePath;
        move.toNode = toNode;
        cursor = {toNode};
    }
    StoryCheckpointRequest& line = Enqueue("DialogueLine");
    line.nodePath = toNode;
    line.lineIndex = cursor.lineIndex++;
    Drain();
}

void StoryCheckpointReporter::OnChoiceRequest(const StoryChoiceRequest& signal) {
    if (!HasContext()) return;
    StoryCheckpointRequest& choice = Enqueue("BranchTaken");
    choice.fromNode = cursor.nodePath;
    choice.choiceKey = std::to_string(signal.ChoiceIndex);
    Drain();
}

Task StoryCheckpointReporter::ReportStepCompleted() {
    co_await WaitForDrain();
    // Checked only after the wait, during which the context may have been reset.
    if (!HasContext()) co_return;
    Enqueue("StepCompleted");
    Drain();
    co_await WaitForDrain();
}

void StoryCheckpointReporter::ResetContext() {
    Abort();
    context = {};
    cursor = {};
    resume.reset();
    isFirstLineAfterStepStart = false;
}

// ---- The queue

StoryCheckpointRequest& StoryCheckpointReporter::Enqueue(std::string eventType) {
    // Announced only when the queue stops being empty, so a burst of reports blocks input once.
    if (reportQueue.empty()) InputBlockedChanged(true);
    StoryCheckpointRequest& request = reportQueue.emplace_back(context);
    request.eventType = std::move(eventType);
    request.clientEventId = crypto::NewUuid();
    return request;
}

Task StoryCheckpointReporter::WaitForDrain() {
    co_await Until([this] { return !IsReporting(); });
}

void StoryCheckpointReporter::Drain() {
    // A running Send also picks up what was queued meanwhile; a second one would send the front
    // twice.
    if (!reportRoutine.Running()) reportRoutine = Start(Send());
}

Task StoryCheckpointReporter::Send() {
    const auto hub = TryHub("Hub 构造失败: ");
    if (!hub) Log::Warning("{}Hub 不可用，丢弃队列", LogPrefix);
    while (hub && !reportQueue.empty()) {
        const CheckpointResult verdict = co_await hub->storyProgress.ReportCheckpoint(reportQueue.front());
        // Leaves the queue as it is, so a retry sends the same report with the same clientEventId.
        if (verdict.outcome == CheckpointOutcome::Retry) co_return OfferRetry(verdict);
        if (verdict.outcome == CheckpointOutcome::Desync) co_return OfferRestart(verdict);
        if (verdict.outcome == CheckpointOutcome::Correct) co_return Correct(verdict);
        if (verdict.data && !verdict.data->grantedRewards.empty()) Toast("获得奖励");
        // The last report is left for Abort to clear. Popped here, it would leave an empty queue,
        // and Abort would return before unblocking the input.
        if (reportQueue.size() == 1) break;
        reportQueue.pop_front();
    }
    Abort();
}

void StoryCheckpointReporter::Abort() {
    std::exchange(reportRoutine, {}).Stop();
    if (reportQueue.empty()) return;
    reportQueue.clear();
    InputBlockedChanged(false);
}

// ---- When the server does not agree

void StoryCheckpointReporter::Correct(const CheckpointResult& verdict) {
    Log::Info("{}纠正本地游标 biz={} step={} node={} line={}", LogPrefix, verdict.bizCode, verdict.authoritativeStepId,
              verdict.authoritativeNodePath, verdict.authoritativeLineIndex);
    // Only what the server filled in is taken over; an empty text or a negative line index keeps
    // the local value.
    if (!verdict.authoritativeStepId.empty()) context.stepId = verdict.authoritativeStepId;
    if (!verdict.authoritativeNodePath.empty()) cursor.nodePath = verdict.authoritativeNodePath;
    if (verdict.authoritativeLineIndex >= 0) cursor.lineIndex = verdict.authoritativeLineIndex;
    // The remaining reports are dropped, not sent again; later lines count on from the corrected
    // cursor.
    Abort();
}

void StoryCheckpointReporter::OfferRetry(const CheckpointResult& verdict) {
    Log::Info("{}上报失败(重试) biz={} msg={}", LogPrefix, verdict.bizCode, verdict.message);
    // Input stays blocked while the question is open, since the queue is not cleared. Send has
    // ended by the time of the answer, so Drain can start it anew.
    AskToReportAgain({this, &StoryCheckpointReporter::Drain});
}

void StoryCheckpointReporter::OfferRestart(const CheckpointResult& verdict) {
    Log::Error("{}上报失配(需重启) biz={} msg={}", LogPrefix, verdict.bizCode, verdict.message);
    AskToBeginAgainOrLeave({this, &StoryCheckpointReporter::Abort});
}

}  // namespace MainGame
