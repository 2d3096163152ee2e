#pragma once
#include <memory>
#include <set>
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

// What the starts at one venue have in common: the event id of a start whose outcome is unknown, which the next start
// says again, so that it is charged once.
class MinigameEnterTracker {
public:
    const std::string& EventId() const { return eventId; }
    const std::string& EnsureEventId();
    void Clear() { eventId.clear(); }
    // False for a match that an earlier start was given.
    bool TakeMatch(const std::string& matchId) { return matchIds.insert(matchId).second; }

private:
    std::string eventId;
    std::set<std::string> matchIds;
};

// What the server says of a settlement.
inline constexpr std::string_view StatusSuccess = "success", StatusDuplicate = "duplicate", StatusInvalid = "invalid";

enum class MatchResult { None, Win, Fail };

// One paid round, from its price to its reward. It sends nothing and knows no clock: its state says what to ask the
// server next, and it is told the answers.
//
//     Entering ──▶ Open ──▶ Settling ──▶ Settled        a result that comes while it is Entering waits for the id
//        │                     │
//        ▼                     ▼
//     Refused                 Void
class Match {
public:
    enum class State { Entering, Open, Settling, Settled, Refused, Void };
    using EnterAnswer = RequestResult<GameSceneEnterResultModel>;
    using SettleAnswer = RequestResult<GameMatchSettleResultModel>;

    static constexpr int MaxAutoRetry = 1;    // of a start
    static constexpr int QuickAttempts = 4;   // of a settlement; a failure gets no more
    static constexpr int MostAttempts = 240;  // of a win: for about the hour that the server keeps a match

    // `tag` heads its lines in the log.
    Match(int32_t sceneId, std::shared_ptr<MinigameEnterTracker> tracker, std::string tag);

    const int32_t sceneId;
    const std::string tag;

    State Now() const { return state; }
    // It is being played, or is about to be.
    bool IsLive() const { return result == MatchResult::None && state != State::Refused; }

    // ---- Entering
    const std::string& EnterEventId() { return tracker->EnsureEventId(); }
    void Hear(const EnterAnswer& answer);
    void Refuse(std::string_view messageCode, std::string_view fallbackTextKey = {});
    const std::string& Refusal() const { return refusal; }  // the key of a text for the player
    const std::string& Id() const { return id; }
    int32_t Level() const { return level; }

    // ---- Its end. The first result counts.
    bool End(MatchResult how);
    MatchResult Result() const { return result; }
    const char* ResultText() const { return result == MatchResult::Win ? "win" : "fail"; }

    // ---- Settling
    void ResumeWin(std::string matchId);  // in place of entering: a win of an earlier login, overdue already
    void Hear(const SettleAnswer& answer);
    int SettleAttempts() const { return settleAttempts; }
    double SecondsToNextAttempt() const;
    bool IsOwed() const { return result == MatchResult::Win && state == State::Settling; }
    bool IsOverdue() const { return IsOwed() && settleAttempts >= QuickAttempts; }
    int32_t NextLevel() const { return nextLevel; }  // 0 where the server has not said it

    std::vector<RewardItem> rewards;

private:
    void HearUndecided(const EnterAnswer& answer);

    std::shared_ptr<MinigameEnterTracker> tracker;
    State state = State::Entering;
    MatchResult result = MatchResult::None;
    std::string id, refusal;
    int32_t level = 0, nextLevel = 0;
    int retries = 0, settleAttempts = 0;
};

namespace MinigameEnterSession {
inline constexpr std::string_view KeyEnterFailed = "开局失败，请重试";
inline constexpr std::string_view KeyEnterNetworkFailed = "网络异常，开局失败，请重试";
inline constexpr std::string_view KeyEnergyNotEnough = "体力不足，无法开始新的一局";
// The key of what the player is told about a start that failed.
std::string_view ResolveErrorText(std::string_view messageCode, std::string_view fallbackTextKey = {});
}  // namespace MinigameEnterSession

}  // namespace MiniGames
