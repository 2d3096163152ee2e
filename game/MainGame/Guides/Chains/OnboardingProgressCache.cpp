/*
 * Holds the completed chains and stories as one list and answers lookups by a linear search in it.
 * Marks made between two loads are carried over into the newer list.
 */
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"

#include <algorithm>

#include "core/Application.h"

namespace MainGame {

OnboardingProgressCache& OnboardingProgressCache::Current() {
    return Application::Current().Service<OnboardingProgressCache>();
}

void OnboardingProgressCache::Load(std::optional<StoryProgressResultModel> progress) {
    // With A and B held and only A fetched, B is added again and A is not doubled.
    const auto before = std::exchange(Progress, std::move(progress));
    if (before)
        for (const std::string& chainId : before->completedChains) MarkChainCompleted(chainId);  // may be newer
    else if (Progress)
        Loaded();
}

bool OnboardingProgressCache::IsChainCompleted(std::string_view chainId) const {
    return Progress && std::ranges::count(Progress->completedChains, chainId) > 0;
}

void OnboardingProgressCache::MarkChainCompleted(const std::string& chainId) {
    if (Progress && !chainId.empty() && !IsChainCompleted(chainId)) Progress->completedChains.push_back(chainId);
}

}  // namespace MainGame
