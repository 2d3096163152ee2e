#pragma once
#include <memory>
#include <string>

#include "MainGame/Comic/Cutscene.h"
#include "MainGame/Guides/Chains/OnboardingChainSO.h"
#include "core/Component.h"

namespace MainGame {

// Runs one tutorial at a time over the hub, step by step, and tells the server when it is complete. A step that lacks
// its content is passed over; one that cannot be loaded, started or finished aborts the chain, which can then be played
// again. It lives as long as the main scene, and a chain that the scene's end cuts short raises nothing.
class OnboardingOrchestrator : public Component {
public:
    using Chain = std::shared_ptr<const OnboardingChainSO>;
    enum class Report { ToServer, None };

    static OnboardingOrchestrator* Instance();  // none outside of the main scene

    // False while another runs. An empty one completes at once.
    bool StartChain(Chain chain, Report report = Report::ToServer);
    // From that step, or from the first if there is none such; in place of one that runs.
    void ResumeChain(Chain chain, const std::string& resumeStepId, const std::string& storyStateJson = {});
    void PreloadChain(const OnboardingChainSO& chain);
    bool PlayStoryFollowUp(const std::string& storyId);  // one story, outside of any chain

    bool IsRunning() const { return isRunning; }
    const Chain& LastCompletedChain() const { return lastCompletedChain; }  // none after an empty one
    static bool IsPanelShown(const std::string& panelKey);

    // ---- Steps that the chains of other scenes have too. `host` is for the log, and must outlive the step.
    using Step = TaskOf<std::string>;                                   // why it has failed; empty when all is well
    static std::string_view WhatIsMissing(const OnboardingStep& step);  // why it is passed over; empty when it is not
    static Step PlayStory(std::string storyId, std::string storyState, std::string_view host);
    static Step RunGuide(std::string flowId, std::string_view host);

    // The next chain may be started from these two.
    Event<> ChainCompleted;
    Event<const std::string& /* chainId */> ChainAborted;
    Event<> FirstTimelineReady;  // a cut-scene is on screen; forgets its listeners then

    DESCRIBE(OnboardingOrchestrator, Component)

protected:
    void OnCreated() override;
    void OnDestroyed() override;

private:
    void Begin(Chain chain, size_t firstStep, std::string storyState, Report report);
    Task Run(Chain chain, size_t firstStep, std::string storyState, Report report);
    Step Execute(const OnboardingStep& step, std::string storyState);
    Step PlayCutscene(AssetReference<Template> file);
    static Step ShowPanel(std::string panelKey);
    static Task PauseAfter(OnboardingStep step);
    void CompleteChain(const Chain& chain, Report report);
    void AbortChain(const OnboardingChainSO& chain, const std::string& reason);

    TaskHandle running;
    bool isRunning = false;
    std::string currentChainId;
    Chain lastCompletedChain;
    CutsceneShow cutscene{"OnboardingOrchestrator"};
};

}  // namespace MainGame
