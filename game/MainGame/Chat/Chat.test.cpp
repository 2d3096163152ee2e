/*
 * Plays the friends' chat and the quiz through their windows, against a local server whose answers
 * can be delayed, refused or cut. Each test logs in on its own GameStage, taps what a player would
 * tap and reads the result from the screen, at times also from the server's state. The chat and
 * the quiz send to the same path, ChatPath, so the faults set on it reach both.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Core/Tables/DataManager.h"
#include "MainGame/Friends/Friends.road.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "localserver/State.h"

namespace MainGame {
namespace {

using FriendSteps::Answer, FriendSteps::OnServer;

const std::string ChatPath = "/game/friend/{relationId}/chat";

// Counts the bubbles of the chat that is open now; a finished exchange has three: the question,
// the answer and the reply.
size_t Bubbles(GameStage& stage) {
    return stage["bubbles"].node.Children().size();
}

TEST(FriendsChat, AFailureBringsBackItsOwnQuestionOnly) {
    GameStage stage;
    stage.LogInAs(Returning).Open("MainMessageWindow").Tap("雷天成");
    stage.server.Refuse(ChatPath, "");
    stage.Tap("Selection_2").SeeToast("回答失败，请重试").See("Selection_2");

    // A refusal is used up by one request, so the second attempt needs its own.
    stage.server.Refuse(ChatPath, "");
    stage.server.Delay(ChatPath, 3s);
    stage.Tap("Selection_2").See("sending");
    EXPECT_FALSE(stage.Has("Selection_1"));
    // He leaves while the refusal is still three seconds away, so it arrives when another friend's
    // question is on the screen.
    stage.Tap("btn_back").Tap("高远");
    const std::string own = stage.See("Selection_1/txt_content").Text();
    stage.SeeToast("回答失败，请重试");
    // The failure belongs to the first chat and must not put that chat's choices into this one.
    EXPECT_EQ(stage["Selection_1/txt_content"].Text(), own);
    Answer(stage, "Selection_1");
    EXPECT_EQ(OnServer(stage, "zsf", "position"), 1);
    // The refused answers have left no position on the server.
    EXPECT_EQ(OnServer(stage, "ltc", "position"), 0);

    stage.Tap("btn_back").See("高远");
    // One friend has been answered and the other has not. A smaller y is further down, as y grows
    // upwards on this screen.
    EXPECT_LT(stage.Middle("高远").y, stage.Middle("雷天成").y) << "open questions come first";
}

TEST(FriendsChat, ARefusalIsSeenInANewWindowToo) {
    GameStage stage;
    stage.LogInAs(Returning).Open("MainMessageWindow").Tap("雷天成");
    stage.server.Refuse(ChatPath, "");
    // Five seconds leave time to release the window and open it again before the refusal comes.
    stage.server.Delay(ChatPath, 5s);
    stage.Tap("Selection_2").See("sending");
    UIManager::Instance()->ReleasePanel("MainMessageWindow");  // as a venue does
    stage.Run(0.5);
    // The new window never saw the tap, so it must learn from elsewhere than the old window that
    // an answer is under way.
    stage.Open("MainMessageWindow").Tap("雷天成").See("sending");
    stage.SeeToast("回答失败，请重试").See("Selection_2", 1);
}

TEST(FriendsChat, ThePlayersWordsStandThereOnceTheServerHasThem) {
    GameStage stage;
    stage.LogInAs(Returning).Open("MainMessageWindow").Tap("雷天成");
    // Read before the tap, because the choices are gone afterwards.
    const std::string words = stage.See("Selection_1/txt_content").Text();
    const size_t before = Bubbles(stage);
    stage.server.Delay(ChatPath, 3s);
    stage.Tap("Selection_1").Run(1);
    // One second into a delay of three nothing has been added: the player's bubble waits for the
    // server.
    EXPECT_EQ(Bubbles(stage), before);
    stage.See("bubbles/" + words);
    EXPECT_EQ(Bubbles(stage), before + 1);
    EXPECT_FALSE(stage.Has("Selection_1"));
    stage.Run(1.2);
    // The reply comes about a second after the player's own words, as a bubble of its own.
    EXPECT_EQ(Bubbles(stage), before + 2);
}

TEST(FriendsChat, TwoAreAnsweredSideBySide) {
    GameStage stage;
    stage.LogInAs(Returning).Open("MainMessageWindow");
    // The delay covers two requests, so that both answers are under way at the same time.
    stage.server.Delay(ChatPath, 4s, 2);
    for (const char* name : {"雷天成", "高远"}) {
        stage.Tap(name).Tap("Selection_1").See("sending");
        stage.Tap("btn_back");
    }
    stage.Tap("雷天成").See("sending");
    EXPECT_FALSE(stage.Has("Selection_1"));
    // It counts in whichever chat is open, so the same check serves for both friends.
    const auto isOver = [&] { return Bubbles(stage) == 3; };
    stage.Await("his reply", isOver);
    stage.Tap("btn_back").Tap("高远").Await("the other reply", isOver);
    // Coming back to a chat whose answer is still under way must not send it again.
    EXPECT_EQ(stage.server.Requests(ChatPath), 2);
}

TEST(FriendsChat, AnOpenQuestionFollowsTheLanguage) {
    GameStage stage({.language = "en-US"});
    stage.LogInAs(Returning);
    const auto relationId = static_cast<int32_t>(OnServer(stage, "ltc", "id"));
    const auto isChinese = [&] {
        // True only if both are Chinese: the choice on the screen, and the last message that the
        // service keeps for the list.
        return DataManager::ContainsChinese(stage["Selection_1/txt_content"].Text()) &&
               DataManager::ContainsChinese(DailyChatService::Current().GetConversation(relationId)->lastMessage);
    };
    stage.Open("MainMessageWindow", relationId).See("Selection_1");
    EXPECT_FALSE(isChinese());
    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("zh-CN");
    stage.Run(1);
    EXPECT_TRUE(isChinese());
}

// Her question may arrive before the list of friends that has her.
TEST(FriendsChat, TranslatesANewFriendsNameOnce) {
    GameStage stage({.language = "zh-HK"});
    stage.LogInAs(Returning);
    PublishFact(DailyChatArrivedFact{.relationId = 4711, .friendCode = "ljh", .dialogue = "Hello?"});
    // The conversation is found by its last message, so the test needs no name for the friend.
    stage.Open("MainMessageWindow").Tap("Hello?").See("btn_back");
    // The warning tells of a text that was looked up as a key but has no entry, as would happen to
    // a name that is already translated.
    EXPECT_EQ(stage.log.Count(Severity::Warning, "缺词条"), 0u);
}

TEST(FriendsChat, TheReplyComesAlsoBehindAClosedWindow) {
    GameStage stage;
    stage.LogInAs(Returning);
    const auto relationId = static_cast<int32_t>(OnServer(stage, "ltc", "id"));
    stage.server.Delay(ChatPath, 2s);
    // The window is gone before the answer arrives after two seconds; the rest of the 3.2 seconds
    // is for the reply.
    stage.Open("MainMessageWindow", relationId).Tap("Selection_1").Tap("btn_back").Gone("MainMessageWindow").Run(3.2);
    EXPECT_FALSE(stage.Has("FavorabilityChangeWindow"));
    stage.Open("MainMessageWindow", relationId).Run(1);
    EXPECT_EQ(Bubbles(stage), 3u);
}

TEST(FriendsQuiz, BeginsAnewAfterACloseAndSharesItsAnswersWithTheChat) {
    GameStage stage;
    stage.LogInAs(Returning).Open("DailyProblemWindow").See("今日可与 3 位朋友答题");
    stage.server.Delay(ChatPath, 1s);
    // He closes the window while his answer is under way, and the three seconds let it arrive
    // without him.
    stage.Tap("btn_start").Tap("Selection_1").Tap("DailyProblemWindow/close").Run(3);

    // The first friend was answered before the close, so the new round skips her and goes on to
    // the next.
    stage.Open("DailyProblemWindow").Tap("btn_start").SeeToast("获取 林小满 题目失败，跳过").See("高远");
    stage.server.Refuse(ChatPath, "");
    stage.Tap("Selection_1").SeeToast("答题失败").Tap("btn_next").Tap("Selection_1").See("btn_next");
    // The expected gain is worked out from the server's own number after the answer, and the
    // format writes a gain of 3 as +3.
    EXPECT_EQ(stage["txt_resultMetric"].Text(),
              fmt::format("雷天成\n好感度 {:+}", OnServer(stage, "ltc", "metric") - 45));
    stage.Tap("btn_next").Tap("btn_done").Run(1);

    stage.Open("MainMessageWindow").Tap("雷天成").Run(1);
    EXPECT_EQ(Bubbles(stage), 3u);
    // The answer that failed in the quiz has left this question open in the chat.
    stage.Tap("btn_back").Tap("高远").See("Selection_1");
}

TEST(FriendsQuiz, ADoubleTapOnItsButtonAnswersNothing) {
    GameStage stage;
    stage.LogInAs(Returning).Open("DailyProblemWindow");
    // Measured before the tap, while the button is still there.
    const Box button = ScreenBox(stage["btn_start"].node);
    stage.Tap("btn_start").See("Selection_3");
    // A second tap on the same spot must not hit a choice that has just appeared under the finger.
    EXPECT_TRUE(button.Intersection(ScreenBox(stage["Selection_3"].node)).Empty());
}

TEST(FriendsQuiz, AnAnswerThatArrivedIsNoFailureAndNoGainForAFullHeart) {
    GameStage stage;
    stage.LogInAs(Returning).Open("DailyProblemWindow");
    // The request reaches the server but its answer is lost, so the client has to find out that it
    // counted.
    stage.server.Cut(ChatPath);
    stage.Tap("btn_start").Tap("Selection_1").See("btn_next");
    EXPECT_EQ(stage["txt_resultMetric"].Text(), "林小满\n好感度 +0");
}

}  // namespace
}  // namespace MainGame
