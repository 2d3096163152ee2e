#pragma once
#include <map>

#include "MainGame/Core/DataService.h"
#include "MiniGames/Session/Match.h"

namespace MiniGames {

// Takes matches to the server and brings them its answers. It outlives the venue's scene, so a result is reported and
// its reward booked wherever the player has gone meanwhile. A win is also kept on the phone, under its account, until
// the server has decided on it: so it outlives a logout and the game itself.
class MatchService : public DataService {
public:
    static MatchService& Current();
    MatchService();

    // Charges a round. It waits for the venue's last win to be settled, which decides its level.
    std::shared_ptr<Match> Open(int32_t sceneId, const std::string& tag);
    bool HasUndecidedStart(int32_t sceneId) { return !venues[sceneId].tracker->EventId().empty(); }
    // False when the match has had its result.
    bool End(const std::shared_ptr<Match>& match, MatchResult result);
    // Sends the wins again that this account's earlier logins have left unsettled.
    void ResumeOwedWins();
    // The level that comes next at this venue; 0 when the server does not say.
    Answer<int32_t> FetchCurrentLevel(int32_t sceneId, const std::string& tag);
    // Why there is no way to the server; empty when there is one.
    static std::string ConnectionTrouble();

    Event<const Match&> entered;  // or refused
    Event<const Match&> settled;  // or void, or overdue

private:
    struct Venue {
        std::shared_ptr<MinigameEnterTracker> tracker = std::make_shared<MinigameEnterTracker>();
        std::shared_ptr<Match> last;  // that has asked the server
        bool hurry = false;           // a start waits for the settlement of `last`
    };
    void Forget() override { venues.clear(); }
    Task EnterMatch(std::shared_ptr<Match> match);
    TaskOf<bool> WaitForLastMatch(int32_t sceneId);
    Task Settle(std::shared_ptr<Match> match);
    TaskOf<int32_t> FetchProgress(int32_t sceneId, std::string tag);

    std::map<int32_t, Venue> venues;
};

// Passes on the energy that came with an answer.
namespace MinigameProgressReporter {
void ReportEnergy(std::optional<int32_t> energy, std::string_view sceneLabel);
}

namespace MinigameSettleRewardReporter {
// The rewards of a settlement; bag and purse hear of them if it counts.
std::vector<RewardItem> ReportSettled(const Json& rewards, std::string_view status);
std::vector<RewardItem> ParseRewards(const Json& rewards);  // entries of another shape are left out
bool ShouldPublishFact(std::string_view status, size_t rewardCount);
}  // namespace MinigameSettleRewardReporter

}  // namespace MiniGames
