#pragma once
#include <map>
#include <set>

#include "GameServerApi/Career/StoryProgressModels.h"
#include "MainGame/Core/DataService.h"
#include "MainGame/Story/StoryCheckpointReporter.h"

namespace MainGame {

struct OnboardingChainSO;

// Tells the server that a chain or a story has been played to its end, so that it records that and grants what belongs
// to it. A report that gets no answer is sent again, with the same event id, for as long as the session lasts; the
// answer is true once the server has it, and by then OnboardingProgressCache and a StoryProgressFact say so. A second
// report of one that is still under way is false at once.
//
//     StoryProgressCoordinator::Current().ReportStoryCompleted(storyId).Then(this, &Me::OnReported);
class StoryProgressCoordinator : public DataService {
public:
    static constexpr double FirstResendSeconds = 1, LongestResendSeconds = 30;

    static StoryProgressCoordinator& Current();
    StoryProgressCoordinator() : DataService("StoryProgressCoordinator") {}

    Answer<bool> ReportChainCompleted(const OnboardingChainSO& chain);
    Answer<bool> ReportStoryCompleted(const std::string& storyId);  // never one that is being previewed
    void ResetContext() { checkpoints.ResetContext(); }             // the running step is over

    // Played in this session, whatever has become of its report, or completed on the server.
    bool HasPlayedOrCompleted(std::string_view storyId) const;
    void MarkPlayedLocally(const std::string& storyId);

    StoryCheckpointReporter checkpoints;

private:
    enum class Kind { Chain, Story };
    void Forget() override { playedStoryIds.clear(), outbox.clear(); }
    Answer<bool> Post(Kind kind, StoryNodeCompleteRequest request);
    TaskOf<bool> Report(Kind kind, StoryNodeCompleteRequest request);

    std::set<std::string, std::less<>> playedStoryIds;
    std::map<std::string, Answer<bool>> outbox;  // by chain
};

}  // namespace MainGame
