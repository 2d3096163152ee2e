#include "MiniGames/Session/Match.h"

#include <gtest/gtest.h>

#include <map>

#include "MiniGames/Session/MatchService.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/maths/Random.h"

namespace MiniGames {
namespace {
using State = Match::State;

template <class Answer>
Answer Failure(ServerErrorCode code, std::string messageCode = "") {
    Answer answer;
    const bool isOpen = code == ServerErrorCode::NetworkError || code == ServerErrorCode::Timeout;
    answer.Fail(code, "no", isOpen ? Fate::Unknown : Fate::Refused);
    answer.serviceMessage.messageCode = std::move(messageCode);
    return answer;
}
Match::EnterAnswer Entered(std::string id) {
    Match::EnterAnswer answer;
    answer.Succeed();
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
    LogCapture log;
    std::shared_ptr<MinigameEnterTracker> tracker = std::make_shared<MinigameEnterTracker>();
    Match New() { return Match(6, tracker, "Test"); }
};

// A server that acts once for each id, behind a wire that loses requests and answers and repeats old answers.
struct BadWire {
    template <class Answer, class Act>
    Answer Carry(std::optional<Answer>& last, const Act& act) {
        const int luck = random.Range(10);
        if (luck == 0 && last) return *last;
        if (luck == 1) return Failure<Answer>(ServerErrorCode::NetworkError);
        const Answer answer = act();
        if (luck < 4) return Failure<Answer>(ServerErrorCode::Timeout);
        return *(last = answer);
    }
    Match::EnterAnswer Enter(const std::string& eventId) {
        return Carry(lastEnter, [&] { return Entered(charged.emplace(eventId, "m" + eventId).first->second); });
    }
    Match::SettleAnswer Settle(const std::string& id, const std::string& result) {
        return Carry(lastSettle, [&] {
            const auto [entry, isFirst] = results.emplace(id, result);
            EXPECT_EQ(entry->second, result);
            return Settled(id, isFirst ? "success" : "duplicate");
        });
    }
    Random random;
    std::map<std::string, std::string> charged = {}, results = {};
    std::optional<Match::EnterAnswer> lastEnter = {};
    std::optional<Match::SettleAnswer> lastSettle = {};
};

TEST_F(Matches, AreChargedOnceAndNoWinIsLostWhateverTheWireDoes) {
    BadWire wire{Random(19)};
    size_t opened = 0, refused = 0;
    for (int round = 0; round < 2000 || !tracker->EventId().empty(); ++round) {
        Match match = New();
        const MatchResult first = wire.random.Chance(0.7) ? MatchResult::Win : MatchResult::Fail;
        if (wire.random.Chance(0.3)) match.End(first);  // before the server has answered
        while (match.Now() == State::Entering) match.Hear(wire.Enter(match.EnterEventId()));
        refused += match.Now() == State::Refused;
        if (match.Now() == State::Refused) continue;
        ++opened;
        match.End(first);
        EXPECT_FALSE(match.End(MatchResult::Fail));  // home, pressed after the end
        while (match.Now() == State::Settling) match.Hear(wire.Settle(match.Id(), match.ResultText()));
        if (first != MatchResult::Win) continue;
        ASSERT_EQ(match.Now(), State::Settled);
        ASSERT_EQ(wire.results[match.Id()], "win");
    }
    EXPECT_GT(refused, 100u);
    EXPECT_EQ(wire.charged.size(), opened);
}

TEST_F(Matches, ARefusedStartSaysWhyAndKeepsItsEventIdOnlyWhileUndecided) {
    using Answer = Match::EnterAnswer;
    const struct {
        Answer answer;
        int requests;
        const char* text;
    } cases[] = {
        {Failure<Answer>(ServerErrorCode::Failure, "SceneMessages.ENERGY_INSUFFICIENT"), 1,
         "体力不足，无法开始新的一局"},
        {Failure<Answer>(ServerErrorCode::Failure, "scenemessages.energy_insufficient"), 1, "开局失败，请重试"},
        {Entered(""), 1, "开局失败，请重试"},
        {Failure<Answer>(ServerErrorCode::Timeout), 2, "网络异常，开局失败，请重试"},
    };
    for (const auto& [answer, requests, text] : cases) {
        Match match = New();
        const std::string id = match.EnterEventId();
        int asked = 0;
        for (; match.Now() == State::Entering; ++asked) match.Hear(answer);
        EXPECT_EQ(asked, requests);
        EXPECT_EQ(match.Refusal(), text);
        EXPECT_FALSE(match.End(MatchResult::Win));
        EXPECT_EQ(New().EnterEventId() == id, requests == 2) << text;
    }
}

TEST_F(Matches, AWinThatTheServerWillNotTakeIsNotRepeated) {
    int number = 0;
    for (const auto& answer : {Settled("", "invalid"), Failure<Match::SettleAnswer>(ServerErrorCode::Failure)}) {
        Match match = New();
        match.Hear(Entered(std::to_string(++number)));
        match.End(MatchResult::Win);
        match.Hear(answer);
        EXPECT_EQ(match.Now(), State::Void);
    }
}

TEST_F(Matches, AWinStaysOwedWhenTheLoginHasLapsed) {
    Match match = New();
    match.Hear(Entered("1"));
    match.End(MatchResult::Win);
    match.Hear(Failure<Match::SettleAnswer>(ServerErrorCode::BadToken));
    EXPECT_TRUE(match.IsOwed());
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
    EXPECT_EQ(parse(R"([{"itemCode":"03301","quantity":50},{"itemCode":"","quantity":1},{"quantity":2},null,7,
                        {"itemCode":"02201"},{"itemCode":12345,"quantity":1},{"itemCode":"02101","quantity":"many"}])"),
              "03301x50 02201x0 12345x1 ");
    EXPECT_EQ(parse(R"({"itemCode":"03301","quantity":50})"), "");
}

}  // namespace
}  // namespace MiniGames
