#pragma once
#include <map>
#include <optional>
#include <string>

#include "MainGame/Guides/Chains/MailboxErrand.h"
#include "MainGame/Guides/Chains/OnboardingOrchestrator.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "core/Application.h"
#include "core/World.h"

namespace MainGame {

// Watches the player's state in the main scene and decides when a tutorial chain of its own plays. Whatever may have
// made one due calls Evaluate; a chain that is due waits for its turn in the hub, and is judged again then.
class GuideChainController : public Component {
public:
    virtual void EvaluateFromMainScene() { Evaluate("ShowMainSceneOnly"); }
    static bool IsChainCompleted(std::string_view chainId);  // in this session, or on the server

    DESCRIBE(GuideChainController, Component)

protected:
    struct ChainSlot {
        std::string_view ResourcesPath;
        std::string ChainId() const { return std::string(ResourcesPath.substr(ResourcesPath.rfind('/') + 1)); }
    };
    using Report = OnboardingOrchestrator::Report;

    // `title` is what the log calls it where it cannot work.
    GuideChainController(std::string_view name, std::string_view title, const MailboxErrand::Terms& mail);
    void OnFirstFrame() override;

    virtual void Subscribe() = 0;
    virtual void Evaluate(const std::string& reason) = 0;  // the reason is for the log
    // `own` is the report of the chain if this controller has started it. Unless it was for debugging, it is recorded.
    virtual void OnChainCompleted(const std::string& chainId, std::optional<Report> own) = 0;
    virtual void OnOwnChainAborted() {}

    // Without it, who has seen a chain cannot be told from who has not. The main scene evaluates again when it comes.
    static bool IsProgressKnown();
    bool IsOrchestratorIdle() const { return orchestrator && !orchestrator->IsRunning(); }
    bool IsPlaying() const { return playing.has_value(); }
    // These two say no when it is not the moment, and see to another evaluation when it has come.
    bool NoStoryPlays();
    bool MayTakeHub(const ChainSlot& slot);
    bool HasGivenUp(const ChainSlot& slot) const;
    TaskOf<Attention::Turn> TakeHub() const;

    // None, with an error that ends in `consequence`, for a chain that is missing or has no steps.
    OnboardingOrchestrator::Chain LoadChain(const ChainSlot& slot, std::string_view consequence) const;
    bool StartChain(const OnboardingOrchestrator::Chain& chain, Report report, const std::string& fromStepId = {});

    // While it is false, the first look into the bag is awaited; an evaluation follows.
    bool IsBagReady(const std::string& reason);
    virtual void OnBagReady() { Evaluate("BagReady"); }

    const std::string LogPrefix;
    Ref<OnboardingOrchestrator> orchestrator;
    bool bagReady = false;

private:
    static constexpr int MostAborts = 2;  // then a chain rests until the scene is entered again
    struct Play {
        std::string chainId;
        Report report;
    };

    void WaitForHub();
    Task AwaitHubThenEvaluate();
    Task AwaitBagThenEvaluate(std::string reason);
    void HandleChainCompleted();
    void HandleChainAborted(const std::string& chainId);

    std::string_view title;
    Attention::Turn hub;  // during an evaluation for which it was taken
    MailboxErrand mailbox;
    std::optional<Play> playing;
    std::map<std::string, int> aborts;
    TaskHandle awaitingHub, awaitingBag;
};

// The one of the present main scene, or none.
template <class Controller>
struct OnePerScene {
    static Controller* Instance() { return Application::Current().world.First<Controller>(); }
};

}  // namespace MainGame
