#pragma once
#include <limits>
#include <string>
#include <vector>

#include "GameServerApi/Career/SceneModels.h"
#include "MiniGames/MiniGames.h"
#include "ServerConnection/Requests/ServerRequestContext.h"

namespace MiniGames {

struct RewardItem {
    std::string itemCode;
    int32_t quantity = 0;
    std::string icon = {};  // empty for an item that the catalog does not know
};

// The event id of a start at one venue, for as long as its outcome is unknown: the server charges it once.
class MinigameEnterTracker {
public:
    const std::string& EventId() const { return eventId; }
    const std::string& EnsureEventId();
    void Clear() { eventId.clear(); }

private:
    std::string eventId;
};

// What the server says of a settlement.
inline constexpr std::string_view StatusSuccess = "success", StatusDuplicate = "duplicate", StatusInvalid = "invalid";

enum class MatchResult { None, Win, Fail };

// One paid round, from its price to its reward. It sends nothing: it is told what has become of its commands.
//
//     Entering ──▶ Open ──▶ Settling ──▶ Settled
//        │                     │
//        ▼                     ▼
//     Refused                 Void
class Match {
public:
    enum class State { Entering, Open, Settling, Settled, Refused, Void };
    using EnterAnswer = RequestResult<GameSceneEnterResultModel>;
    using SettleAnswer = RequestResult<GameMatchSettleResultModel>;

    // `tag` heads its lines in the log.
    Match(int32_t sceneId, std::string tag);

    const int32_t sceneId;
    const std::string tag;

    State Now() const { return state; }

    // ---- Entering
    void Hear(const EnterAnswer& answer, const std::string& eventId);
    void Refuse(std::string_view messageCode, std::string_view fallbackTextKey = {});
    const std::string& Refusal() const { return refusal; }  // the key of a text for the player
    const std::string& Id() const { return id; }
    int32_t Level() const { return level; }
    // Whether a round may begin in it, now or once it is open. The server keeps a match for an hour.
    bool IsPlayable() const;

    // ---- Its end. The first result of an open match counts.
    bool End(MatchResult how);
    MatchResult Result() const { return result; }
    const char* ResultText() const { return result == MatchResult::Win ? "win" : "fail"; }

    // ---- Settling
    void ResumeWin(std::string matchId);  // in place of entering: a win of an earlier login, overdue already
    void Hear(const SettleAnswer& answer);
    bool IsOwed() const { return result == MatchResult::Win && state == State::Settling; }
    int32_t NextLevel() const { return nextLevel; }  // 0 where the server has not said it

    std::vector<RewardItem> rewards;
    bool isPlayed = false;   // a round has begun in it
    bool isOverdue = false;  // the player has been told that his reward comes later
    bool isShown = false;    // the win panel shows its rewards

private:
    State state = State::Entering;
    MatchResult result = MatchResult::None;
    std::string id, refusal;
    int32_t level = 0, nextLevel = 0;
    const double askedAt;  // real time
    double lapsesAt = std::numeric_limits<double>::infinity();
};

namespace MinigameEnterSession {
inline constexpr std::string_view KeyEnterFailed = "开局失败，请重试";
inline constexpr std::string_view KeyEnterNetworkFailed = "网络异常，开局失败，请重试";
// The key of what the player is told about a start that failed.
std::string_view ResolveErrorText(std::string_view messageCode, std::string_view fallbackTextKey = {});
}  // namespace MinigameEnterSession

}  // namespace MiniGames
