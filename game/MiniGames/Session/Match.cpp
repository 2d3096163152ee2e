/*
 * Keeps the state of one paid round and moves it on as answers come in. The answer to the start
 * leads from Entering to Open or Refused, End leads to Settling, and the answer to the settlement
 * to Settled or Void. Each of these steps first checks the state it starts from, so a late or
 * repeated call changes nothing. ResumeWin alone sets its state unasked.
 */
#include "MiniGames/Session/Match.h"

#include "MainGame/Core/ServerMessageResolver.h"
#include "ReZazerove/Tools/LogWords.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Time.h"
#include "crypto/Crypto.h"

namespace MiniGames {
using namespace MinigameEnterSession;

std::string_view MinigameEnterSession::ResolveErrorText(std::string_view messageCode,
                                                        std::string_view fallbackTextKey) {
    using MainGame::ServerMessageResolver;
    // The server's own text goes first, then the caller's fallback, then the general one.
    const auto text = ServerMessageResolver::OwnText(messageCode, ServerMessageResolver::StartingARound);
    if (!text.empty()) return text;
    return fallbackTextKey.empty() ? KeyEnterFailed : fallbackTextKey;
}

const std::string& MinigameEnterTracker::EnsureEventId() {
    if (eventId.empty()) eventId = "enter_" + crypto::NewUuid();
    return eventId;
}

// How long the match lasts, by the server's own clock; that names its time in seconds or in milliseconds.
static std::optional<double> SecondsOf(const GameSceneEnterResultModel& entered) {
    // Tells the units apart by size: 1'772'355'600 is below it, so it is seconds and becomes
    // 1'772'355'600'000.
    constexpr int64_t FirstMilliseconds = 100'000'000'000;
    const std::optional<int64_t> end = ParseInstant(entered.expiresAt, TimeZone::Utc);
    // Without a readable end or a server time there is no duration, and lapsesAt stays infinite.
    if (!end || entered.serverTime < 1) return {};
    const int64_t now = entered.serverTime < FirstMilliseconds ? entered.serverTime * 1000 : entered.serverTime;
    return static_cast<double>(*end - now) / 1000;
}

Match::Match(int32_t sceneId, std::string tag)
    : sceneId(sceneId), tag(std::move(tag)), askedAt(engine::Now(Clock::Real)) {}

// ---- Entering

void Match::Hear(const EnterAnswer& answer, const std::string& eventId) {
    if (state != State::Entering) return;
    // Asked before the plain failure, so that a start of unknown outcome gets the network text.
    if (!answer.IsDecided()) {
        Log::Warning("[{}] enter 仍无确定结果（event={}），中止本局并回开始界面。", tag, eventId);
        return Refuse({}, KeyEnterNetworkFailed);
    }
    if (!answer) {
        Log::Warning("[{}] enter 失败: event={}, code={}, messageCode={}, error={}", tag, eventId,
                     EnumName(answer.errorCode), OrEmptyMark(answer.MessageCode()), OrEmptyMark(answer.errorMessage));
        return Refuse(answer.MessageCode());
    }
    if (!answer.data || answer.data->matchId.empty()) {
        Log::Warning("[{}] enter 响应异常（{}，event={}），中止本局并回开始界面。", tag,
                     answer.data ? "matchId 为空" : "data 为空", eventId);
        return Refuse({});
    }
    id = answer.data->matchId;
    level = answer.data->currentLevel;
    // Counted from the making of the match, not from the answer: made at 100 and answered at 103
    // with 3600 seconds, it lapses at 3700. A slow line thus cannot make it outlast the server's
    // end.
    if (const auto seconds = SecondsOf(*answer.data)) lapsesAt = askedAt + *seconds;
    state = State::Open;
    Log::Info("[{}] enter 成功: event={}, matchId={}, currentLevel={}, energy={}->{}", tag, eventId, id, level,
              answer.data->energyBefore, answer.data->energyAfter);
}

void Match::Refuse(std::string_view messageCode, std::string_view fallbackTextKey) {
    if (state != State::Entering) return;
    state = State::Refused;
    refusal = ResolveErrorText(messageCode, fallbackTextKey);
    Log::Warning("[{}] 进局失败，中止本局并返回开始界面：{}（messageCode={}）", tag, refusal, OrEmptyMark(messageCode));
}

bool Match::IsPlayable() const {
    return state == State::Entering || (state == State::Open && engine::Now(Clock::Real) < lapsesAt);
}

// ---- Settling

bool Match::End(MatchResult how) {
    // Time is not asked for here: a match that has lapsed while open can still be ended.
    if (state != State::Open || how == MatchResult::None) return false;
    result = how;
    state = State::Settling;
    return true;
}

void Match::ResumeWin(std::string matchId) {
    id = std::move(matchId);
    state = State::Settling;
    result = MatchResult::Win;
    // With isOverdue set, MatchService::Follow does not announce once more that the reward comes
    // later.
    isPlayed = isOverdue = true;
}

void Match::Hear(const SettleAnswer& answer) {
    if (state != State::Settling) return;
    if (!answer) {
        Log::Warning("[{}] settle 失败: {}", tag, answer.errorMessage);
        state = State::Void;
        return;
    }
    // A success may come without data; an empty model then stands in for the lines below.
    const auto data = answer.data.value_or(GameMatchSettleResultModel());
    Log::Info("[{}] settle 成功: status={}, result={}, currentLevel={}", tag, data.status, data.result,
              data.currentLevel);
    // Any status but "invalid" settles the match, "duplicate" included.
    state = data.status == StatusInvalid ? State::Void : State::Settled;
    nextLevel = data.currentLevel;
}

}  // namespace MiniGames
