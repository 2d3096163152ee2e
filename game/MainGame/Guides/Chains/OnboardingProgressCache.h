#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "GameServerApi/Career/StoryProgressModels.h"
#include "MainGame/MainGame.h"
#include "core/Event.h"

namespace MainGame {

// Which chains and stories the server knows as completed, so that guides and triggers need not ask it.
struct OnboardingProgressCache {
    static OnboardingProgressCache& Current();

    // Fetched at login, and on a bad line there only later. While there is none, nothing counts as completed and
    // nothing can be marked.
    std::optional<StoryProgressResultModel> Progress;
    void Load(std::optional<StoryProgressResultModel> progress);
    Event<> Loaded;  // there was none before

    bool IsChainCompleted(std::string_view chainId) const;  // or a story's name
    void MarkChainCompleted(const std::string& chainId);
    void ResetForLogout() { Progress.reset(); }
};

}  // namespace MainGame
