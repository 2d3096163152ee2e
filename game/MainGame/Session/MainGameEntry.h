#pragma once
#include "MainGame/Guides/Chains/OnboardingChainSO.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "MainGame/Session/OnboardingDecision.h"
#include "core/Component.h"

namespace MainGame {

class GuideChainController;
class LinJiaHuiFriendStoryTrigger;
class OnboardingOrchestrator;
struct CharacterSelectionConfirmedSignal;

// Builds "MainScene" each time that it is entered, decides whether the player needs an introduction, and lifts the
// loading mask when there is something to see. Pop-ups wait until the introduction is over.
class MainGameEntry : public Component {
public:
    static constexpr const char* ReadinessKey = "MainSceneReady";
    static constexpr int32_t OnboardingTaskGateMaxSortOrder = 3;  // who is past this main task needs no introduction

    DESCRIBE(MainGameEntry, Component, newUserChain, rebirthTimelineAsset)

protected:
    void OnFirstFrame() override;
    void OnDestroyed() override;

private:
    void BuildScene();
    void AddOrchestrator();
    void AddStoryTriggers();
    void AddGuideControllers();
    void InitSceneUnlockGuide();
    void OnTaskCacheUpdated();
    void OnProgressLoaded();

    Task StartOnboardingRoutine();
    TaskOf<OnboardingSituation> WhoEnters();
    Task DecideAgain();
    void Follow(const OnboardingDecision& decision);
    void OnCharacterSelectionConfirmed(const CharacterSelectionConfirmedSignal& signal);
    void OnChainCompleted();
    void OnChainAborted(const std::string& chainId);

    void ShowMainSceneOnly();
    void FollowSceneParameters();
    void OfferWhatIsDue();
    Task MarkReadyAfterStories();
    void MarkSceneReady();

    ConfigLink<OnboardingChainSO> newUserChain;
    AssetReference<Template> rebirthTimelineAsset;

    Ref<OnboardingOrchestrator> orchestrator;
    Ref<LinJiaHuiFriendStoryTrigger> linJiaHuiStoryTrigger;
    std::vector<Ref<GuideChainController>> chainControllers;
    ModalReadiness modal{"MainScene"};
    bool readinessMarked = false, isDecidedForNow = false;
};

}  // namespace MainGame
