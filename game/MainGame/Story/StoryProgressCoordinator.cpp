/*
 * Reports finished chains and stories to the server and tells which stories count as played. Both
 * report methods fill a request and pass it through Post to Report, which asks until the outcome
 * is known and, on success, marks the chain in OnboardingProgressCache and publishes facts.
 * FetchProgress loads the server's list into the same cache, for LoadProgress as well as for
 * LookUp, which settles whether an uncertain report has arrived. HasPlayedOrCompleted joins that
 * cache with playedStoryIds, the marks set by MarkPlayedLocally.
 */
#include "MainGame/Story/StoryProgressCoordinator.h"

#include <algorithm>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Guides/Chains/OnboardingChainSO.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Story/Playback/StoryPreviewSession.h"
#include "MainGame/Story/StoryNodePath.h"
#include "MainGame/Story/StoryVersionMapSO.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "crypto/Crypto.h"

namespace MainGame {
namespace {

// Where the story that has just been played has ended.
std::string LastNodePath(const std::string& fallback) {
    const IStoryModule* story = ServiceContainer::Find<IStoryModule>();
    if (!story) return fallback;
    // The previous node goes before the current one. An empty path is passed over, and if both are
    // empty the fallback stands.
    for (const std::string& path : {story->GetPreviousNodePath(), story->GetCurrentNodePath()})
        if (std::string named = NormalizeNodePath(path); !named.empty()) return named;
    return fallback;
}

}  // namespace

StoryProgressCoordinator& StoryProgressCoordinator::Current() {
    return Application::Current().Service<StoryProgressCoordinator>();
}

CommandOf<StoryProgressCoordinator::Reported> StoryProgressCoordinator::ReportChainCompleted(
    const OnboardingChainSO& chain) {
    if (chain.chainId.empty()) return Answer<Reported>::Ready(NotSent());
    std::string storyId;
    // There is no early exit, so with story steps "a" and then "b" the chain is reported with "b".
    for (const OnboardingStep& step : chain.steps)
        if (step.stepType == OnboardingStepType::Story) storyId = step.storyId;
    StoryNodeCompleteRequest request{.chainId = chain.chainId,
                                     .nodePath = LastNodePath(storyId.empty() ? chain.chainId : storyId),
                                     .configVersion = chain.chainVersion};
    // Stays unset for a chain without a story step; Report then names the chain in its fact
    // instead.
    if (!storyId.empty()) request.storyId = storyId;
    Log::Info("{}整链结束上报 node/complete chainId={} nodePath={} storyId={}", LogPrefix, chain.chainId,
              request.nodePath, storyId);
    return Post(Kind::Chain, std::move(request));
}

CommandOf<StoryProgressCoordinator::Reported> StoryProgressCoordinator::ReportStoryCompleted(
    const std::string& storyId) {
    if (storyId.empty()) return Answer<Reported>::Ready(NotSent());
    if (StoryPreviewSession::Current().IsPreviewStoryId(storyId)) {
        Log::Warning("[StoryProgressCoordinator][preview] 预览会话中，跳过独立剧情上报 storyId={}", storyId);
        return Answer<Reported>::Ready(NotSent());
    }
    const auto versions = ConfigRegistry::Get<StoryVersionMapSO>(StoryVersionMapSO::ResourcesPath);
    // A story on its own is reported as a chain with the same id, which is why
    // HasPlayedOrCompleted can look up a story id among the completed chains. Without a version
    // map it goes out as version 1.
    StoryNodeCompleteRequest request{.chainId = storyId,
                                     .storyId = storyId,
                                     .nodePath = LastNodePath(storyId),
                                     .configVersion = versions ? versions->GetStoryVersion(storyId) : 1};
    Log::Info("{}独立剧情上报 node/complete storyId={} nodePath={} configVersion={}", LogPrefix, storyId,
              request.nodePath, request.configVersion);
    return Post(Kind::Story, std::move(request));
}

CommandOf<StoryProgressCoordinator::Reported> StoryProgressCoordinator::Post(Kind kind,
                                                                             const StoryNodeCompleteRequest& request) {
    return reports.Run(Report(kind, request), request.chainId);
}

// The request is a copy of its own, as the coroutine runs on after the caller's object is gone and
// writes a new event id into it for each round.
TaskOf<StoryProgressCoordinator::Reported> StoryProgressCoordinator::Report(Kind kind,
                                                                            StoryNodeCompleteRequest request) {
    const std::string_view report = kind == Kind::Chain ? "整链结束上报" : "独立剧情上报";
    const std::string subject = (kind == Kind::Chain ? "chainId=" : "storyId=") + request.chainId;
    if (!TryHub("Hub 构造失败: ")) {
        Log::Warning("{}Hub 不可用，跳过{} {}", LogPrefix, report, subject);
        co_return NotSent();
    }
    Reported reported;
    bool isKnownThere = false;
    do {
        // Set outside the lambda, so that all tries within one round carry the same id.
        request.clientEventId = crypto::NewUuid();
        // The refetch has LookUp write isKnownThere, and hasHappened reads it. The lambdas may
        // hold references to these locals, because they live in the coroutine's frame while it
        // waits.
        reported = co_await AskUntilKnown(
            "Hub 构造失败: ", [&](auto& hub) { return hub.storyProgress.ReportNodeComplete(request); },
            {.twice = Twice::IsAnswered,
             .refetch = [&] { return LookUp(request.chainId, isKnownThere); },
             .hasHappened = [&] { return isKnownThere; },
             .mustArrive = true});
        // After a long outage the server has forgotten the id, and may never have had the report: a new one then.
    } while (reported.fate == Fate::NotSent && reported.errorCode == ServerErrorCode::NetworkError);
    // A failed report ends here, without a mark in the cache and without facts.
    if (!reported) {
        Log::Warning("{}{}失败 {} err={}", LogPrefix, report, subject, reported.errorMessage);
        co_return reported;
    }
    Log::Info("{}{}成功 {}", LogPrefix, report, subject);
    // Done before the facts go out, so that whoever reacts to them finds the chain completed.
    OnboardingProgressCache::Current().MarkChainCompleted(request.chainId);
    PublishFact(StoryProgressFact{.storyId = request.storyId.value_or(request.chainId), .nodeId = request.nodePath});
    if (kind == Kind::Story) PublishFact(InventoryChangedFact{});
    co_return reported;
}

// In the server's own list: OnboardingProgressCache also holds what only the game has marked.
TaskOf<bool> StoryProgressCoordinator::LookUp(std::string chainId, bool& isKnownThere) {
    // The result says whether the list could be read, isKnownThere what it said. A failed look
    // thus returns false and is not mistaken for a list that lacks the chain.
    const Progress told = co_await FetchProgress();
    isKnownThere = told.data && std::ranges::count(told.data->completedChains, chainId) > 0;
    co_return told.data.has_value();
}

Answer<StoryProgressCoordinator::Progress> StoryProgressCoordinator::LoadProgress() {
    OnboardingProgressCache::Current().ResetForLogout();  // it may be that of a player who was in before
    return Run(FetchProgress());
}

// While nobody knows what has been played, no story and no tutorial comes.
TaskOf<StoryProgressCoordinator::Progress> StoryProgressCoordinator::FetchProgress() {
    const Progress told = co_await Ask("Hub 构造失败: ", [](auto& hub) { return hub.storyProgress.GetProgress(""); });
    // Noted after success as well as failure, together with the call that fetches the progress
    // again.
    Refetches::Current().Note(*this, told.IsSuccess(), [this] { Run(FetchProgress()); });
    // Without data the cache keeps what it had, so a failed fetch does not wipe known progress.
    if (told.data) OnboardingProgressCache::Current().Load(told.data);
    co_return told;
}

bool StoryProgressCoordinator::HasPlayedOrCompleted(std::string_view storyId) const {
    if (storyId.empty()) return false;
    // Either source is enough: the local mark counts even if no report has been confirmed, the
    // cache also knows what was completed in earlier sessions.
    return playedStoryIds.contains(storyId) || OnboardingProgressCache::Current().IsChainCompleted(storyId);
}

void StoryProgressCoordinator::MarkPlayedLocally(const std::string& storyId) {
    // An empty id is not stored, in line with HasPlayedOrCompleted, which answers false for it.
    if (!storyId.empty()) playedStoryIds.insert(storyId);
}

}  // namespace MainGame
