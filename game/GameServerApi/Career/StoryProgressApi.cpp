/*
 * Reports story progress and turns refusals into instructions for the story player.
 * ReportCheckpoint posts a report, Judged awaits the answer, and a refusal goes on to Judge, which
 * maps its code to a CheckpointOutcome. GetProgress and ReportNodeComplete return the server's
 * answer as it is, the latter with just a log line added.
 */
#include "GameServerApi/Career/StoryProgressApi.h"

#include "GameServerApi/GameServerEndpoints.h"
#include "core/Log.h"

namespace ReZazerove {
namespace {

// Gives an empty text when the value is not a text, which CheckpointResult defines as the server
// not having said.
std::string TextOf(const Json& payload, std::string_view key) {
    const std::string* text = payload[key].AsText();
    return text ? *text : "";
}

// Gives -1 for a value that is no integer or does not fit. The range test has to come before the
// cast: 3000000000 would otherwise turn into -1294967296 and pass for an answer.
int32_t NumberOf(const Json& payload, std::string_view key) {
    const int64_t* number = payload[key].AsInteger();
    return number && std::in_range<int32_t>(*number) ? static_cast<int32_t>(*number) : -1;
}

CheckpointResult Judge(const ServerRequestContext& refusal) {
    const Json& payload = refusal.errorPayload;
    const std::string& message = refusal.errorMessage;
    // The line index starts at 0, not -1, and just the `Correct` cases overwrite it, so it means
    // nothing for other outcomes.
    CheckpointResult result{.bizCode = refusal.bizCode, .message = message};
    // A lambda, so the version is printed only for the codes that log it.
    auto version = [&] { return payload["authoritativeConfigVersion"].Print(); };
    switch (refusal.bizCode) {
        case 4001:
            Log::Warning("[StoryProgress] §12.3 4001 grandfather：{}, authoritativeConfigVersion={}", message,
                         version());
            result.outcome = CheckpointOutcome::Proceed;
            break;
        case 4002:
            Log::Warning("[StoryProgress] §12.3 4002 版本废弃：{}, authoritativeConfigVersion={}", message, version());
            result.outcome = CheckpointOutcome::Desync;
            break;
        case 4003:
            Log::Error("[StoryProgress] §12.3 4003 非法转移：{}", message);
            result.outcome = CheckpointOutcome::Desync;
            break;
        case 4004:
            result.outcome = CheckpointOutcome::Correct;
            result.authoritativeStepId = TextOf(payload, "authoritativeStepId");
            result.authoritativeNodePath = TextOf(payload, "authoritativeNodePath");
            result.authoritativeLineIndex = NumberOf(payload, "authoritativeLineIndex");
            Log::Warning("[StoryProgress] §12.3 4004 跳步/重放：{}, authStep={}, node={}, line={}", message,
                         result.authoritativeStepId, result.authoritativeNodePath, result.authoritativeLineIndex);
            break;
        // Only the line is corrected here. Step and node path stay empty, so the caller has to
        // keep its current ones and must not jump to an empty place.
        case 4005:
            result.outcome = CheckpointOutcome::Correct;
            result.authoritativeLineIndex = NumberOf(payload, "authoritativeLineIndex");
            Log::Warning("[StoryProgress] §12.3 4005 行序列非法：{}, authLine={}", message,
                         result.authoritativeLineIndex);
            break;
        case 4006:
            Log::Info("[StoryProgress] §12.3 4006 链已完成，幂等忽略");
            result.outcome = CheckpointOutcome::Proceed;
            break;
        // Every code not listed above ends here. Code and message stay in the result, so the
        // caller can still tell what happened before it reports again.
        default:
            result.outcome = CheckpointOutcome::Retry;
    }
    return result;
}

// Takes the request by value so that the coroutine owns it while it is suspended. ReportCheckpoint
// passes a temporary, and a reference to it would dangle after the first suspension.
TaskOf<CheckpointResult> Judged(ServerTask<StoryCheckpointResultModel> request) {
    auto answer = co_await std::move(request);
    if (!answer) co_return Judge(answer);
    // The outcome is left at its default, Proceed. Success is thus the case in which `data` is
    // filled.
    co_return CheckpointResult{.data = std::move(answer.data)};
}

}  // namespace

ServerTask<StoryProgressResultModel> StoryProgressApi::GetProgress(const std::string& chainId) const {
    return Get(endpoints->storyProgress, Query({{"chainId", UnlessBlank(chainId)}}));
}

TaskOf<CheckpointResult> StoryProgressApi::ReportCheckpoint(const StoryCheckpointRequest& request) const {
    return Judged(Post(endpoints->storyProgressCheckpoint, request));
}

ServerTask<StoryNodeCompleteResultModel> StoryProgressApi::ReportNodeComplete(
    const StoryNodeCompleteRequest& request) const {
    return Then<StoryNodeCompleteResultModel>(Post(endpoints->storyNodeComplete, request), [](auto& result) {
        // The same number means something else here than in Judge: for a checkpoint 4006 says the
        // chain is complete, for a node it says there is no progress yet. Do not pass this refusal
        // to Judge.
        if (!result && result.bizCode == 4006)
            Log::Info("[StoryProgress] §12.3 node/complete 4006 进度不存在，请先上报 checkpoint");
    });
}

}  // namespace ReZazerove
