#pragma once
#include <deque>

#include "GameServerApi/Career/StoryProgressModels.h"
#include "MainGame/Core/DataService.h"

namespace ReZazerove {
struct StoryChoiceRequest;
}

namespace MainGame {

struct OnboardingStepStartedSignal;
struct StoryLineDisplayedSignal;

// Reports an onboarding story line by line, in order, and holds the dialogue until the server has heard each. The game
// does not subscribe it to its three signals: the server takes a chain's end without these reports, and a player
// should not wait for the network at every line.
class StoryCheckpointReporter : public DataService {
public:
    StoryCheckpointReporter() : DataService("StoryProgressCoordinator") {}

    void SetResume(std::string nodePath, int32_t lineIndex);  // where the next step's first line carries on
    void OnStepStarted(const OnboardingStepStartedSignal& signal);
    void OnLineDisplayed(const StoryLineDisplayedSignal& signal);
    void OnChoiceRequest(const StoryChoiceRequest& signal);
    Task ReportStepCompleted();
    void ResetContext();

    bool IsReporting() const { return !reportQueue.empty(); }
    Task WaitForDrain();
    Event<bool> InputBlockedChanged;  // for the dialogue: it takes no taps while a report is under way

private:
    struct Cursor {
        std::string nodePath;
        int32_t lineIndex = 0;  // of the next line there
    };
    void Forget() override { ResetContext(); }
    bool HasContext() const { return !context.chainId.empty() && !context.stepId.empty(); }
    StoryCheckpointRequest& Enqueue(std::string eventType);
    void Drain();
    Task Send();
    void Correct(const CheckpointResult& verdict);
    void OfferRetry(const CheckpointResult& verdict);
    void OfferRestart(const CheckpointResult& verdict);
    void Abort();

    StoryCheckpointRequest context;  // what all reports of the running step have in common
    Cursor cursor;
    std::optional<Cursor> resume;
    bool isFirstLineAfterStepStart = false;
    std::deque<StoryCheckpointRequest> reportQueue;  // the first is on its way, or waits for the player's word
    TaskHandle reportRoutine;
};

}  // namespace MainGame
