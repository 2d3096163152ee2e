/*
 * Checks which words an outcome gets and when the player sees them. The first test calls WhatToSay
 * and Because directly with made-up outcomes. The other two run Tell on a stage with a server and
 * a clock, where commands are answered by hand or are ready from the start, and read the toasts as
 * time is moved on.
 */
#include "MainGame/Core/Telling.h"

#include "MainGame/Core/Commands.test.h"
#include "MainGame/Signin/SigninDataService.h"
#include "testing/Stage.h"

namespace MainGame {
namespace {

using Outcome = RequestResult<NoData>;

Outcome Failed(ServerErrorCode code, Fate fate) {
    Outcome outcome;
    outcome.Fail(code, "理由", fate);
    return outcome;
}

Outcome Done() {
    Outcome outcome;
    outcome.Succeed();
    return outcome;
}

}  // namespace

TEST(Telling, SaysWhatIsTrueAndNothingTwice) {
    using Code = ServerErrorCode;
    const struct {
        Outcome outcome;
        Words words;
        std::string said;
    } cases[] = {
        {Done(), {.done = "升级成功"}, "升级成功"},
        {Failed(Code::Failure, Fate::Refused), {.done = "升级成功"}, "理由"},
        {Failed(Code::Failure, Fate::Refused), {.refused = "领取失败：{{error}}"}, "领取失败：理由"},
        {Failed(Code::NetworkError, Fate::NotSent), {.refused = "领取失败：{{error}}"}, "领取失败：理由"},
        {Failed(Code::Unknown, Fate::NotSent), {.refused = "领取失败"}, "理由"},  // the one before it is under way
        {Failed(Code::BadToken, Fate::Refused), {.refused = "领取失败"}, ""},     // the question about the login comes
        {Failed(Code::Timeout, Fate::Unknown), {.refused = "领取失败"}, ""},
        {{}, {.refused = "领取失败"}, ""},  // a logout
    };
    Stage stage;
    for (const auto& one : cases) EXPECT_EQ(WhatToSay(one.outcome, one.words), one.said);

    const auto because = Because("推进失败", "推进失败: {{err}}");
    Outcome refusal = Failed(Code::Failure, Fate::Refused);
    EXPECT_EQ(because(refusal), "推进失败: 理由");
    refusal.errorMessage.clear();
    EXPECT_EQ(because(refusal), "推进失败");
    EXPECT_EQ(WhatToSay(refusal, {.refused = "领取失败：{{error}}"}), "领取失败：未知错误");
}

TEST(Telling, SaysAtOnceWhatIsKnownAndInTurnWhatAnOutageHasHeldUp) {
    PlayerStage stage;
    stage.Enter();
    const std::vector<std::string> texts = {"升级成功", "购买成功", "领取成功"};
    std::vector<Answer<Outcome>> commands(texts.size());
    int shown = 0;
    for (size_t i = 0; i < texts.size(); ++i)
        Tell<Outcome>(commands[i], {.done = texts[i]}, [&](const Outcome&) { ++shown; });
    // The three Tellings were made in the loop above. One failed and one good Reconcile then stand
    // for an outage that ends, so Pauses::Returns() differs when the answers come and the texts
    // count as late.
    stage.server.Refuse("/game/signin/status", "", {.status = 503});
    EXPECT_FALSE(stage.Wait(SigninDataService::Current().Reconcile()));
    EXPECT_TRUE(stage.Wait(SigninDataService::Current().Reconcile()));
    for (const Answer<Outcome>& command : commands) command.Give(Done());
    // Only the toasts wait their turn; `show` has run for all three although one text is up.
    EXPECT_EQ(shown, 3);
    const auto expectToRead = [&](const std::string& text) {
        EXPECT_EQ(stage.Toast(), text);
        stage.Run(2);
        EXPECT_EQ(stage.Toast(), text);
    };
    expectToRead(texts[0]);
    // This command is asked for after the outage, so its text cuts in at once and the queue waits
    // for it.
    Tell<Outcome>(Answer<Outcome>::Ready(Done()), {.done = "派遣成功"});
    expectToRead("派遣成功");
    // The toast that cut in came at 2 s and holds the line until 4.5 s. The clock stands at 4 s
    // here, so 0.6 s more lets the next late text through.
    stage.Run(0.6);
    expectToRead(texts[1]);

    DataService::ResetAllForLogout();
    stage.Run(5);
    EXPECT_EQ(stage.Toast(), texts[1]);
}

TEST(Telling, DoesNotGoOnAboutALineThatIsBack) {
    PlayerStage stage;
    stage.Enter();
    // Each Telling is made and used with no return of the line in between, so the ten equal texts
    // are said at once and none is left to follow in the 20 seconds after.
    for (int tap = 0; tap < 10; ++tap)
        Tell<Outcome>(Answer<Outcome>::Ready(Failed(ServerErrorCode::NetworkError, Fate::NotSent)), {});
    const size_t read = stage.Toasts().size();
    stage.Run(20);
    EXPECT_EQ(stage.Toasts().size(), read);
}

}  // namespace MainGame
