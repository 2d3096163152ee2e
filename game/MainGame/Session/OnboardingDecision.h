#pragma once
#include <optional>
#include <string>

#include "GameServerApi/Career/StoryProgressModels.h"
#include "MainGame/MainGame.h"

namespace MainGame {

// What is known of a player as he enters the main scene.
struct OnboardingSituation {
    std::string chainId;                               // of the new player's chain; empty when that has no steps
    std::optional<StoryProgressResultModel> progress;  // none: the server could not be asked
    bool hasProfile = true, hasCharacter = true;
    bool isPastFirstTasks = false;
    bool hasRunOnboarding = false;  // since this login
};

enum class OnboardingPath { NoProfile, PastFirstTasks, ChainCompleted, ResumeChain, StartChain, NewPlayer, HubOnly };
struct OnboardingDecision {
    OnboardingPath path;
    std::string resumeStepId = {};
    bool isForNow = false;  // the progress is not known: to be decided again when it is
};
OnboardingDecision DecideOnboarding(const OnboardingSituation& player);

// Outlives the scene, until the logout: an introduction begins once for each login.
bool& HasRunOnboarding();

}  // namespace MainGame
