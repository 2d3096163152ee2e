/*
 * Chooses how a player who enters the main scene is introduced, from what is known of him. The
 * checks stand in order of precedence, and the first that holds decides.
 */
#include "MainGame/Session/OnboardingDecision.h"

#include <algorithm>

#include "core/Application.h"

namespace MainGame {

OnboardingDecision DecideOnboarding(const OnboardingSituation& player) {
    using enum OnboardingPath;
    if (!player.hasProfile) return {NoProfile};
    if (player.isPastFirstTasks) return {PastFirstTasks};

    const StoryProgressResultModel known = player.progress.value_or(StoryProgressResultModel());
    const bool hasChain = !player.chainId.empty();
    if (hasChain && std::ranges::count(known.completedChains, player.chainId)) return {ChainCompleted};
    const auto begun = std::ranges::find(known.inProgress, player.chainId, &StoryProgressItemModel::chainId);
    if (hasChain && player.hasCharacter && begun != known.inProgress.end()) return {ResumeChain, begun->currentStepId};

    // Stands after the resuming, so a chain already begun goes on even when hasRunOnboarding is
    // set. One completed chain, whichever it is, also rules out a new introduction.
    if (player.hasRunOnboarding || !known.completedChains.empty()) return {HubOnly};
    if (!player.hasCharacter) return {NewPlayer};
    // Somebody with a character whose progress is unknown may have seen it all.
    if (hasChain && player.progress) return {StartChain};
    return {.path = HubOnly, .isForNow = hasChain};
}

bool& HasRunOnboarding() {
    struct Onboarding {
        bool hasRun = false;
    };
    return Application::Current().Service<Onboarding>().hasRun;
}

}  // namespace MainGame
