#include "MiniGames/Session/Match.h"

#include "ReZazerove/Tools/LogWords.h"
#include "core/Log.h"
#include "crypto/Crypto.h"

namespace MiniGames {
using namespace MinigameEnterSession;

std::string_view MinigameEnterSession::ResolveErrorText(std::string_view messageCode,
                                                        std::string_view fallbackTextKey) {
    constexpr std::pair<std::string_view, std::string_view> Texts[] = {
        {"EnergyMessages.ENERGY_INSUFFICIENT", KeyEnergyNotEnough},
        {"SceneMessages.ENERGY_INSUFFICIENT", KeyEnergyNotEnough},
        {"SceneMessages.SCENE_LOCKED", "场景未解锁"},
        {"StageMessages.SCENE_LOCKED", "场景未解锁"},
        {"AuthMessages.LOGIN_EXPIRED", "登录已失效，请重新登录"},
        {"AuthMessages.YOUR_USER_TOKEN_HAS_EXPIRED_PLEASE_LOG_IN_AGAIN", "登录已失效，请重新登录"},
        {"ValidationMessages.JSON_OBJECT_REQUIRED", "请求参数有误，请重试"},
        {"EnergyMessages.INVALID_EVENT", "请求参数有误，请重试"},
        {"EnergyMessages.EVENT_CONFLICT", "请求状态异常，请重试"},
        {"SystemMessages.IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD", "请求状态异常，请重试"},
    };
    for (const auto& [code, text] : Texts)
        if (code == messageCode) return text;
    return fallbackTextKey.empty() ? KeyEnterFailed : fallbackTextKey;
}

const std::string& MinigameEnterTracker::EnsureEventId() {
    if (eventId.empty()) eventId = "enter_" + crypto::NewUuid();
    return eventId;
}

Match::Match(int32_t sceneId, std::shared_ptr<MinigameEnterTracker> tracker, std::string tag)
    : sceneId(sceneId), tag(std::move(tag)), tracker(std::move(tracker)) {}

// ---- Entering

void Match::Hear(const EnterAnswer& answer) {
    if (state != State::Entering) return;
    const bool hasMatch = answer && answer.data && !answer.data->matchId.empty();
    const bool isEcho = hasMatch && !tracker->TakeMatch(answer.data->matchId);
    if (isEcho || !answer.IsDecided()) return HearUndecided(answer);

    const std::string event = tracker->EventId();
    tracker->Clear();
    if (!answer) {
        Log::Warning("[{}] enter 失败: event={}, code={}, messageCode={}, error={}", tag, event,
                     EnumName(answer.errorCode), OrEmptyMark(answer.MessageCode()), OrEmptyMark(answer.errorMessage));
        return Refuse(answer.MessageCode());
    }
    if (!hasMatch) {
        Log::Warning("[{}] enter 响应异常（{}，event={}），中止本局并回开始界面。", tag,
                     answer.data ? "matchId 为空" : "data 为空", event);
        return Refuse({});
    }
    id = answer.data->matchId;
    level = answer.data->currentLevel;
    state = result == MatchResult::None ? State::Open : State::Settling;
    Log::Info("[{}] enter 成功: event={}, matchId={}, currentLevel={}, energy={}->{}", tag, event, id, level,
              answer.data->energyBefore, answer.data->energyAfter);
}

void Match::HearUndecided(const EnterAnswer& answer) {
    if (retries == MaxAutoRetry) {
        Log::Warning("[{}] enter 仍无确定结果（event={}），中止本局并回开始界面。", tag, tracker->EventId());
        return Refuse({}, KeyEnterNetworkFailed);
    }
    Log::Warning("[{}] enter 结果未知（event={}, code={}, error={}），复用原 ID 重试第 {} 次。", tag,
                 tracker->EventId(), EnumName(answer.errorCode), OrEmptyMark(answer.errorMessage), ++retries);
}

void Match::Refuse(std::string_view messageCode, std::string_view fallbackTextKey) {
    if (state != State::Entering) return;
    state = State::Refused;
    refusal = ResolveErrorText(messageCode, fallbackTextKey);
    Log::Warning("[{}] 进局失败，中止本局并返回开始界面：{}（messageCode={}）", tag, refusal, OrEmptyMark(messageCode));
}

// ---- Settling

bool Match::End(MatchResult how) {
    if (!IsLive() || how == MatchResult::None) return false;
    result = how;
    if (state == State::Open) state = State::Settling;
    return true;
}

void Match::ResumeWin(std::string matchId) {
    id = std::move(matchId);
    tracker->TakeMatch(id);
    state = State::Settling;
    result = MatchResult::Win;
    settleAttempts = QuickAttempts;
}

void Match::Hear(const SettleAnswer& answer) {
    if (state != State::Settling) return;
    ++settleAttempts;
    const bool isEcho = answer.data && !answer.data->matchId.empty() && answer.data->matchId != id;
    if (isEcho || !answer) {
        Log::Warning("[{}] settle 失败: {}", tag, isEcho ? "响应属于另一局" : answer.errorMessage);
        const bool mayRepeat = settleAttempts < (result == MatchResult::Win ? MostAttempts : QuickAttempts);
        // A login that has lapsed says nothing about the match.
        const bool isUndecided = isEcho || !answer.IsDecided() || answer.errorCode == ServerErrorCode::BadToken;
        if (!mayRepeat || !isUndecided) state = State::Void;
        return;
    }
    const auto data = answer.data.value_or(GameMatchSettleResultModel());
    Log::Info("[{}] settle 成功: status={}, result={}, currentLevel={}", tag, data.status, data.result,
              data.currentLevel);
    state = data.status == StatusInvalid ? State::Void : State::Settled;
    nextLevel = data.currentLevel;
}

double Match::SecondsToNextAttempt() const {
    return settleAttempts < QuickAttempts ? 0.25 * (1 << settleAttempts) : 15;
}

}  // namespace MiniGames
