#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "ReZazerove/ConfigRegistry.h"
#include "assets/AssetType.h"

namespace MainGame {
using namespace ReZazerove;

enum class OnboardingStepType : int32_t { Timeline, Story, Guide, Panel };
DESCRIBE_ENUM(OnboardingStepType, Timeline, Story, Guide, Panel)

// One step of a tutorial. One that lacks what its type needs is skipped.
struct OnboardingStep {
    std::string stepId;  // within its chain, which can be resumed here
    OnboardingStepType stepType = OnboardingStepType::Timeline;
    std::string displayName;  // for the log
    std::string storyId, guideFlowId;
    AssetReference<Template> timelinePrefab;
    std::string panelKey;   // the step ends when this panel closes
    bool fromTown = false;  // beforehand, the hub goes back to the town
    // Afterwards, in unscaled time: a pause, then a wait for a panel to close if it is showing.
    float postDelaySeconds = 0;
    std::string waitPanelClosedKey;
    float waitPanelClosedTimeoutSeconds = 15;

    const std::string& DisplayName() const { return displayName.empty() ? stepId : displayName; }
    DESCRIBE(OnboardingStep, Record, stepId, stepType, displayName, storyId, guideFlowId, timelinePrefab, panelKey,
             fromTown, postDelaySeconds, waitPanelClosedKey, waitPanelClosedTimeoutSeconds)
};

// A tutorial: steps that run one after another. Files of content/data/Onboarding.
struct OnboardingChainSO : IVersionedConfig {
    std::string chainId;  // under which its end is reported
    int32_t chainVersion = 1;
    std::vector<OnboardingStep> steps;

    const std::string& ConfigId() const override { return chainId; }
    int32_t ConfigVersion() const override { return chainVersion; }
    std::string ExportToJson() const override;
    DESCRIBE(OnboardingChainSO, Record, chainId, chainVersion, steps)
};

}  // namespace MainGame
