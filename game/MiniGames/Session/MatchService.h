#pragma once
#include <map>
#include <set>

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

    // The match of the next round there: a new one, or the one that an earlier start has asked for and given up.
    std::shared_ptr<Match> NextAt(int32_t sceneId, const std::string& tag);
    bool IsOrdered(int32_t sceneId) const;  // an earlier start has asked for that one
    // Charges a match of NextAt, if that is still to do. The venue's last win decides its level: it waits for that, but
    // not for long. While the line is cut, it is refused without having been sent.
    Command<GameSceneEnterResultModel> Open(const std::shared_ptr<Match>& match);
    // Not sent when the match is not open, or has had its result.
    Command<GameMatchSettleResultModel> End(const std::shared_ptr<Match>& match, MatchResult result);
    // Sends the wins again that this account's earlier logins have left unsettled.
    void ResumeOwedWins();
    // The level that comes next at this venue; 0 when the server does not say.
    Answer<int32_t> FetchCurrentLevel(int32_t sceneId, const std::string& tag);

    Event<const Match&> settled;  // or void

private:
    static constexpr double LastWinSeconds = 5;  // that a start waits for it

    struct Venue {
        MinigameEnterTracker tracker;
        std::shared_ptr<Match> last, lastWin;
    };
    void Forget() override { venues.clear(), ended.clear(); }
    CommandTask<GameSceneEnterResultModel> SendOpening(std::shared_ptr<Match> match);
    TaskOf<bool> LetPass(std::shared_ptr<Match> win);  // whether a round may be asked for after it
    Command<GameMatchSettleResultModel> Settle(const std::shared_ptr<Match>& match);
    CommandTask<GameMatchSettleResultModel> SendSettlement(std::shared_ptr<Match> match);
    Task Follow(std::shared_ptr<Match> match, Command<GameMatchSettleResultModel> settlement);
    TaskOf<int32_t> FetchProgress(int32_t sceneId, std::string tag);

    std::map<int32_t, Venue> venues;
    std::set<std::string> ended;                       // the ids of matches that have had their result
    CommandSlots openings{*this}, settlements{*this};  // by venue, by match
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
