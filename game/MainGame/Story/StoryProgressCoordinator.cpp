#include "MainGame/Story/StoryProgressCoordinator.h"

#include "GameServerApi/GameServerApiHub.h"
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
    for (const std::string& path : {story->GetPreviousNodePath(), story->GetCurrentNodePath()})
        if (std::string named = NormalizeNodePath(path); !named.empty()) return named;
    return fallback;
}

}  // namespace

StoryProgressCoordinator& StoryProgressCoordinator::Current() {
    return Application::Current().Service<StoryProgressCoordinator>();
}

Answer<bool> StoryProgressCoordinator::ReportChainCompleted(const OnboardingChainSO& chain) {
    if (chain.chainId.empty()) return Answer<bool>::Ready(false);
    std::string storyId;
    for (const OnboardingStep& step : chain.steps)
        if (step.stepType == OnboardingStepType::Story) storyId = step.storyId;
    StoryNodeCompleteRequest request{.chainId = chain.chainId,
                                     .nodePath = LastNodePath(storyId.empty() ? chain.chainId : storyId),
                                     .configVersion = chain.chainVersion};
    if (!storyId.empty()) request.storyId = storyId;
    Log::Info("{}整链结束上报 node/complete chainId={} nodePath={} storyId={}", LogPrefix, chain.chainId,
              request.nodePath, storyId);
    return Post(Kind::Chain, std::move(request));
}

Answer<bool> StoryProgressCoordinator::ReportStoryCompleted(const std::string& storyId) {
    if (storyId.empty()) return Answer<bool>::Ready(false);
    if (StoryPreviewSession::Current().IsPreviewStoryId(storyId)) {
        Log::Warning("[StoryProgressCoordinator][preview] 预览会话中，跳过独立剧情上报 storyId={}", storyId);
        return Answer<bool>::Ready(false);
    }
    const auto versions = ConfigRegistry::Get<StoryVersionMapSO>(StoryVersionMapSO::ResourcesPath);
    StoryNodeCompleteRequest request{.chainId = storyId,
                                     .storyId = storyId,
                                     .nodePath = LastNodePath(storyId),
                                     .configVersion = versions ? versions->GetStoryVersion(storyId) : 1};
    Log::Info("{}独立剧情上报 node/complete storyId={} nodePath={} configVersion={}", LogPrefix, storyId,
              request.nodePath, request.configVersion);
    return Post(Kind::Story, std::move(request));
}

Answer<bool> StoryProgressCoordinator::Post(Kind kind, StoryNodeCompleteRequest request) {
    std::erase_if(outbox, [](const auto& report) { return report.second.IsReady(); });
    if (outbox.contains(request.chainId)) return Answer<bool>::Ready(false);
    const Answer<bool> answer = Run(Report(kind, request));
    outbox.emplace(request.chainId, answer);
    return answer;
}

TaskOf<bool> StoryProgressCoordinator::Report(Kind kind, StoryNodeCompleteRequest request) {
    const std::string_view report = kind == Kind::Chain ? "整链结束上报" : "独立剧情上报";
    const std::string subject = (kind == Kind::Chain ? "chainId=" : "storyId=") + request.chainId;
    const auto hub = TryHub("Hub 构造失败: ");
    if (!hub) {
        Log::Warning("{}Hub 不可用，跳过{} {}", LogPrefix, report, subject);
        co_return false;
    }
    request.clientEventId = crypto::NewUuid();
    for (double pause = FirstResendSeconds;; pause = std::min(2 * pause, LongestResendSeconds)) {
        const auto outcome = co_await hub->storyProgress.ReportNodeComplete(request);
        if (outcome) break;
        Log::Warning("{}{}失败 {} err={}", LogPrefix, report, subject, outcome.errorMessage);
        if (outcome.IsDecided()) co_return false;
        co_await Seconds(pause, Clock::Real);
    }
    Log::Info("{}{}成功 {}", LogPrefix, report, subject);
    OnboardingProgressCache::Current().MarkChainCompleted(request.chainId);
    PublishFact(StoryProgressFact{.storyId = request.storyId.value_or(request.chainId), .nodeId = request.nodePath});
    if (kind == Kind::Story) PublishFact(InventoryChangedFact{});
    co_return true;
}

bool StoryProgressCoordinator::HasPlayedOrCompleted(std::string_view storyId) const {
    if (storyId.empty()) return false;
    return playedStoryIds.contains(storyId) || OnboardingProgressCache::Current().IsChainCompleted(storyId);
}

void StoryProgressCoordinator::MarkPlayedLocally(const std::string& storyId) {
    if (!storyId.empty()) playedStoryIds.insert(storyId);
}

}  // namespace MainGame
