/*
 * Tests Match with answers made by hand, so no server takes part. Failure, Entered and Settled
 * build those answers, and the fixture brings a stage whose frames move the clock that a match
 * lapses by. The last test is about the parsing of rewards in the match service.
 */
#include "MiniGames/Session/Match.h"

#include <gtest/gtest.h>

#include "MiniGames/Session/MatchService.h"
#include "core/Application.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace MiniGames {
namespace {
using State = Match::State;

template <class Answer>
Answer Failure(ServerErrorCode code, std::string messageCode = "") {
    Answer answer;
    // These two leave open whether the server has acted, so their fate is Unknown. Match then
    // gives the network text instead of the general one.
    const bool isOpen = code == ServerErrorCode::NetworkError || code == ServerErrorCode::Timeout;
    answer.Fail(code, "no", isOpen ? Fate::Unknown : Fate::Refused);
    answer.serviceMessage.messageCode = std::move(messageCode);
    return answer;
}
Match::EnterAnswer Entered(std::string id) {
    Match::EnterAnswer answer;
    answer.Succeed();
    // No end and no server time are given; the test that needs them adds them.
    answer.data = {.matchId = std::move(id), .currentLevel = 1};
    return answer;
}
Match::SettleAnswer Settled(std::string id, std::string status = "success") {
    Match::SettleAnswer answer;
    answer.Succeed();
    answer.data = {.matchId = std::move(id), .status = std::move(status), .currentLevel = 2};
    return answer;
}

struct Matches : testing::Test {
    Stage stage;
    LogCapture log;
    Match New() { return Match(6, "Test"); }
};

TEST_F(Matches, ARefusedStartSaysWhy) {
    using Answer = Match::EnterAnswer;
    // The second code differs from the first only in its case and gets the general text, so codes
    // are compared exactly. The fourth answer is a success that names no match, which is refused
    // as well.
    const std::pair<Answer, const char*> cases[] = {
        {Failure<Answer>(ServerErrorCode::Failure, "SceneMessages.ENERGY_INSUFFICIENT"), "体力不足，无法开始新的一局"},
        {Failure<Answer>(ServerErrorCode::Failure, "scenemessages.energy_insufficient"), "开局失败，请重试"},
        {Failure<Answer>(ServerErrorCode::Failure, "AssetMessages.LIFE_EXHAUSTED"), "开局失败，请重试"},
        {Entered(""), "开局失败，请重试"},
        {Failure<Answer>(ServerErrorCode::Timeout), "网络异常，开局失败，请重试"},
    };
    for (const auto& [answer, text] : cases) {
        Match match = New();
        match.Hear(answer, "enter_1");
        EXPECT_EQ(match.Refusal(), text);
        // A refused match is not Open, so End turns it down too.
        EXPECT_FALSE(match.IsPlayable() || match.End(MatchResult::Win));
    }
}

TEST_F(Matches, AreOpenForAsLongAsTheServerSaysByItsOwnClock) {
    // The same moment in seconds and in milliseconds has to give the same 3600 seconds.
    for (const int64_t unit : {1, 1000}) {  // a second
        Match::EnterAnswer answer = Entered("1");
        answer.data->expiresAt = "2026-03-01T10:00:00Z";
        answer.data->serverTime = 1'772'355'600 * unit;  // 9:00
        Match match = New();
        match.Hear(answer, "enter_1");
        EXPECT_TRUE(match.IsPlayable());
        // One second is left after this frame. The next one reaches the end itself, which no
        // longer counts as playable.
        stage.Frame(3599);
        EXPECT_TRUE(match.IsPlayable());
        stage.Frame(1);
        EXPECT_FALSE(match.IsPlayable());
        EXPECT_TRUE(match.End(MatchResult::Win)) << "the server decides on a round that was begun in time";
        EXPECT_FALSE(match.End(MatchResult::Fail)) << "home, pressed after the end";
    }
}

TEST_F(Matches, AWinThatTheServerWillNotTakeIsVoid) {
    // Two ways lead to Void: a success with the status "invalid", and a command that failed. The
    // empty id does not matter here, as Match does not compare ids; the service does.
    for (const auto& answer : {Settled("", "invalid"), Failure<Match::SettleAnswer>(ServerErrorCode::Failure)}) {
        Match match = New();
        match.Hear(Entered("1"), "enter_1");
        match.End(MatchResult::Win);
        match.Hear(answer);
        EXPECT_EQ(match.Now(), State::Void);
    }
}

TEST(Rewards, OfAnotherShapeAreLeftOut) {
    Application application;
    LogCapture log;
    const auto parse = [](std::string_view text) {
        std::string error, found;
        for (const RewardItem& item : MinigameSettleRewardReporter::ParseRewards(*ParseJson(text, error)))
            found += fmt::format("{}x{} ", item.itemCode, item.quantity);
        return found;
    };
    // Three of the eight entries stay. A missing quantity counts as 0, and a code given as an
    // integer is taken by its digits. An empty or missing code, an entry that is no object and a
    // quantity in words each drop their entry only.
    EXPECT_EQ(parse(R"([{"itemCode":"03301","quantity":50},{"itemCode":"","quantity":1},{"quantity":2},null,7,
                        {"itemCode":"02201"},{"itemCode":12345,"quantity":1},{"itemCode":"02101","quantity":"many"}])"),
              "03301x50 02201x0 12345x1 ");
    // A single object in place of a list gives no rewards, even if it is well formed.
    EXPECT_EQ(parse(R"({"itemCode":"03301","quantity":50})"), "");
}

}  // namespace
}  // namespace MiniGames
