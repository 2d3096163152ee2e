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

CommandOf<StoryProgressCoordinator::Reported> StoryProgressCoordinator::ReportStoryCompleted(
    const std::string& storyId) {
    if (storyId.empty()) return Answer<Reported>::Ready(NotSent());
    if (StoryPreviewSession::Current().IsPreviewStoryId(storyId)) {
        Log::Warning("[StoryProgressCoordinator][preview] 预览会话中，跳过独立剧情上报 storyId={}", storyId);
        return Answer<Reported>::Ready(NotSent());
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

CommandOf<StoryProgressCoordinator::Reported> StoryProgressCoordinator::Post(Kind kind,
                                                                             const StoryNodeCompleteRequest& request) {
    return reports.Run(Report(kind, request), request.chainId);
}

TaskOf<StoryProgressCoordinator::Reported> StoryProgressCoordinator::Report(Kind kind,
                                                                            StoryNodeCompleteRequest request) {
    const std::string_view report = kind == Kind::Chain ? "整链结束上报" : "独立剧情上报";
    const std::string subject = (kind == Kind::Chain ? "chainId=" : "storyId=") + request.chainId;
    if (!TryHub("Hub 构造失败: ")) {
        Log::Warning("{}Hub 不可用，跳过{} {}", LogPrefix, report, subject);
        co_return NotSent();
    }
    Reported reported;
    const auto isKnownThere = [&] { return std::ranges::count(toldChains, request.chainId) > 0; };
    do {
        request.clientEventId = crypto::NewUuid();
        reported = co_await AskUntilKnown(
            "Hub 构造失败: ", [&](auto& hub) { return hub.storyProgress.ReportNodeComplete(request); },
            {.twice = Twice::IsAnswered,
             .refetch = [this] { return FetchProgress(); },
             .hasHappened = isKnownThere,
             .mustArrive = true});
        // After a long outage the server has forgotten the id, and may never have had the report: a new one then.
    } while (reported.fate == Fate::NotSent && reported.errorCode == ServerErrorCode::NetworkError);
    if (!reported) {
        Log::Warning("{}{}失败 {} err={}", LogPrefix, report, subject, reported.errorMessage);
        co_return reported;
    }
    Log::Info("{}{}成功 {}", LogPrefix, report, subject);
    OnboardingProgressCache::Current().MarkChainCompleted(request.chainId);
    PublishFact(StoryProgressFact{.storyId = request.storyId.value_or(request.chainId), .nodeId = request.nodePath});
    if (kind == Kind::Story) PublishFact(InventoryChangedFact{});
    co_return reported;
}

TaskOf<StoryProgressCoordinator::Progress> StoryProgressCoordinator::AskForProgress() {
    constexpr int MostRequests = 3;
    OnboardingProgressCache::Current().Progress.reset();  // it may be that of a player who was in before
    Progress progress;
    for (int asked = 0; asked < MostRequests && !progress.IsDecided(); ++asked)
        progress = co_await Ask("Hub 构造失败: ", [](auto& hub) { return hub.storyProgress.GetProgress(""); });
    if (progress) OnboardingProgressCache::Current().Load(progress.data);
    NoteFetch(progress.IsSuccess());
    co_return progress;
}

TaskOf<bool> StoryProgressCoordinator::FetchProgress() {
    const auto progress = co_await Ask("Hub 构造失败: ", [](auto& hub) { return hub.storyProgress.GetProgress(""); });
    NoteFetch(progress.IsSuccess());
    toldChains.clear();
    if (!progress || !progress.data) co_return false;
    toldChains = progress.data->completedChains;
    OnboardingProgressCache::Current().Load(progress.data);
    co_return true;
}

// While nobody knows what has been played, no story and no tutorial comes.
void StoryProgressCoordinator::NoteFetch(bool succeeded) {
    Refetches::Current().Note(*this, succeeded, [this] { Run(FetchProgress()); });
}

bool StoryProgressCoordinator::HasPlayedOrCompleted(std::string_view storyId) const {
    if (storyId.empty()) return false;
    return playedStoryIds.contains(storyId) || OnboardingProgressCache::Current().IsChainCompleted(storyId);
}

void StoryProgressCoordinator::MarkPlayedLocally(const std::string& storyId) {
    if (!storyId.empty()) playedStoryIds.insert(storyId);
}

}  // namespace MainGame
