#pragma once
#include <set>

#include "GameServerApi/Career/StoryProgressModels.h"
#include "MainGame/Core/DataService.h"
#include "MainGame/Story/StoryCheckpointReporter.h"

namespace MainGame {

struct OnboardingChainSO;

// Tells the server that a chain or a story has been played to its end, so that it records that and grants what belongs
// to it. A report goes on until the server has it; by then OnboardingProgressCache and a StoryProgressFact say so. One
// that is still under way is not sent a second time.
//
//     StoryProgressCoordinator::Current().ReportStoryCompleted(storyId).truth.Then(this, &Me::OnReported);
class StoryProgressCoordinator : public DataService {
public:
    using Reported = RequestResult<StoryNodeCompleteResultModel>;

    static StoryProgressCoordinator& Current();
    StoryProgressCoordinator() : DataService("StoryProgressCoordinator") {}

    // What has been played, for OnboardingProgressCache. The login asks for it, and nobody waits: it may come when the
    // player is in town already.
    using Progress = RequestResult<StoryProgressResultModel>;
    Answer<Progress> LoadProgress();

    CommandOf<Reported> ReportChainCompleted(const OnboardingChainSO& chain);
    CommandOf<Reported> ReportStoryCompleted(const std::string& storyId);  // never one that is being previewed
    void ResetContext() { checkpoints.ResetContext(); }                    // the running step is over

    // Played in this session, whatever has become of its report, or completed on the server.
    bool HasPlayedOrCompleted(std::string_view storyId) const;
    void MarkPlayedLocally(const std::string& storyId);

    StoryCheckpointReporter checkpoints;

private:
    enum class Kind { Chain, Story };
    void Forget() override { playedStoryIds.clear(); }
    CommandOf<Reported> Post(Kind kind, const StoryNodeCompleteRequest& request);
    TaskOf<Reported> Report(Kind kind, StoryNodeCompleteRequest request);
    TaskOf<bool> LookUp(std::string chainId, bool& isKnownThere);
    TaskOf<Progress> FetchProgress();

    std::set<std::string, std::less<>> playedStoryIds;
    CommandSlots reports{*this};  // by chain
};

}  // namespace MainGame
