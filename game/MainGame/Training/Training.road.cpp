/*
 * Plays the school from the player's side against the local server: his own training, his
 * downlines' trainings, the star quiz and the archive. The parts share one login and run in a
 * fixed order, each starting where the one before has left the screen. Later parts also lean on
 * earlier ones, as the archive shows the lesson watched in the first. The short looks at the end
 * each open a single window for its picture.
 */
#include "MainGame/Training/Training.road.h"

#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazerove/SignalBus.h"
#include "localserver/State.h"
#include "ui/widgets/Bars.h"

namespace MainGame {
namespace {

using namespace TrainingSteps;

// The training is followed through its whole time: 3 minutes in there must be no reminder, and
// after 10 more there must be one.
void TrainOneself(Player& player) {
    // Taken before anything is tapped, because the checks below compare differences and not fixed
    // amounts.
    const int64_t books = player.Owned("02202"), trainings = TrainingsDone(player);
    const double thinking = player.Account()["eq"].To<double>().value_or(0);
    player.Tap("trainTab").Picture("school").Tap("btn_self").Picture("desk").Tap("开始培训").See("ClassItem_Topic2");
    player.Run(0.3);
    // Opens a topic and closes the choice again, so that leaving without a lesson is walked too.
    // ChooseLesson then taps the topic anew.
    player.Picture("topics").Tap("ClassItem_Topic2").Picture("lessons").Tap("Button Close");
    ChooseLesson(player, 2, 5);
    player.CheckEqual(player.Owned("02202"), books - 1, "course books");
    player.Skip(3min);
    player.Run(3);
    player.Picture("preparing").Tap("TrainScenePanel/btn_back").Tap("townTab");
    player.Check(!player.Has("trainingBubble"), "no reminder before the time");

    player.Skip(10min);
    player.See("trainingBubble");
    player.Picture("reminder").Tap("trainingBubble").Tap("State/培训视频").See("VideoPopupWindow");
    player.Run(0.3);
    player.Picture("lesson").Tap("VideoPopupWindow/Button Play").Run(10);
    player.Check(Lies(player) && !player.Has("VideoPopupWindow/Button Back"), "a lesson is watched to its end");
    player.Picture("film").See("TrainFinishTipWindow");
    player.Run(1.5);
    player.Picture("gains").Check(!Lies(player), "the phone stands again");
    // The gain is worked out from the server's account, so the number in the window is checked
    // against what was really booked.
    const double gain = player.Account()["eq"].To<double>().value_or(0) - thinking;
    player.Check(gain > 0, "the lesson has paid");
    player.CheckEqual(player["numEq"].Text(), fmt::format("+{}", gain), "the gain");
    player.CheckEqual(TrainingsDone(player), trainings + 1, "trainings");
    player.Tap("TrainFinishTipWindow/btn_close").See("开始培训");
    player.Tap("TrainScenePanel/btn_back").Gone("trainingBubble");
}

// Brings two downlines into different states, one waiting for his video and one still training, to
// see that neither is offered again.
void TrainDownlines(Player& player) {
    const int64_t books = player.Owned("02201");
    player.Tap("trainTab").Tap("btn_downline").Picture("classroom").Tap("btn_add").Tap("TrainDownlineWindow/雷天成");
    player.Picture("who").Tap("btn_ok");
    ChooseLesson(player, 3, 7);
    player.CheckEqual(player.Owned("02201"), books - 1, "course books");
    // The first training is over after this but its video is not watched, so its downline must be
    // missing from the choice that opens next.
    player.Skip(10min);
    player.Tap("btn_add").See("TrainDownlineWindow/高远");
    player.Check(!player.Has("TrainDownlineWindow/雷天成"), "who waits for his video is not free");
    player.Tap("btn_ok");
    ChooseLesson(player, 1, 1);
    player.Run(3);
    // Now one waits and the other has only just begun, so a tap on the add button brings a toast
    // that nobody is free.
    player.Picture("class").Tap("btn_add").SeeToast("暂无可用培训的下线").Picture("nobody-free");
    player.Tap("TrainDownlineWindow/close").Tap("desks/看视频");
    WatchLesson(player);
    player.Run(1.5);
    player.Picture("downline-gains").Check(player["numAq"].Text() != "+0", "the downline has gained");
    player.Tap("TrainFinishTipWindow/btn_close").Gone("desks/雷天成");
    // Only the first training was settled by watching. The second is the one that is left.
    player.CheckEqual(player.Account()["trainings"].AsList()->size(), 1u, "trainings that go on");
    player.Tap("TrainDownlineScenePanel/btn_back");
}

// Fails the quiz once and then passes it, to see that the star rises from 3 to 4 only with the
// pass.
void TakeQuiz(Player& player) {
    player.server.Edit(Rich, [](auto&, localserver::Player& account) {
        for (localserver::Relation& relation : account.relations) relation.monthlyD = 6;
    });
    player.Tap("townTab").Tap("promote").Tap("goExam").See("option_true");
    player.Picture("question");
    // Answers "true" five times, which is not right throughout, so handing it in must fail.
    // PassStarQuiz later takes the right answers from the server's own table.
    AnswerStarQuiz(player, "ttttt");
    player.Picture("answered").Tap("TrainChoicePopupWindow/btn_submit").SeeToast("答对").Picture("failed");
    player.Check(ScreenBox(player["答对"].node).Intersection(ScreenBox(player["statement"].node)).Empty(),
                 "the toast leaves the next question free");
    player.Tap("option_true").Check(player.Has("TrainChoicePopupWindow/failed"), "he still reads that he has failed");
    player.Check(player.Account()["starLevel"] == engine::Json(3), "no star for that");
    player.Tap("TrainChoicePopupWindow/close").Gone("TrainChoicePopupWindow").Tap("promote");
    PassStarQuiz(player);
    player.Tap("btn_submit").SeeToast("晋升成功").Tap("PromoteWindow/close");
    player.Check(player.Account()["starLevel"] == engine::Json(4), "the next star");
}

// Watches a film in the small window and on the whole screen and checks that it counts once for
// the prize draw.
void BrowseArchive(Player& player) {
    Object counter;
    int watched = 0;
    SignalBus::Subscribe<ActivityVideoWatchedSignal>({&counter, [&](const auto&) { ++watched; }});
    player.Tap("archives").See("ArchivesClassItem_2");
    player.Run(3);
    // One of the topic's three lessons is watched. The marks below show it to be 5, the one played
    // in TrainOneself.
    player.CheckEqual(player["ArchivesClassItem_2/progressBar"].As<engine::ProgressBar>().value, 1 / 3.0f,
                      "the share that he has watched");
    player.Picture("archive").Tap("ArchivesClassItem_2").Run(0.4);
    player.Check(player.Has("ArchivesVideoItem_5/IsFinish") && !player.Has("ArchivesVideoItem_4/IsFinish"),
                 "the marks");
    player.Picture("archive-topic").Tap("ArchivesVideoItem_4").Run(1);
    player.CheckEqual(player["clock"].Text(), "00:00/00:14", "it waits on its first picture");
    player.Picture("archive-player").Tap("Button Play（Center）").Run(3.5);
    player.Picture("archive-film").Back().Run(2);
    // By now 3.5 and 2 seconds have been played, so the clock is past 5. The texts are compared as
    // strings: "00:05/00:14" is greater than "00:05" because it is longer.
    player.Check(!Lies(player) && player["clock"].Text() > "00:05", "it goes on in the small window");
    player.Picture("archive-goes-on").Tap("Button 全屏").Check(Lies(player), "the whole screen again");
    player.See("ArchivesVideoItem_4");
    player.Run(0.5);
    player.Check(!Lies(player), "the phone stands again");
    player.CheckEqual(watched, 1, "videos that count for the prize draw");
    player.Tap("VideoSelect/Button Back").Run(0.4);
    player.Tap("ClassSelect/Button Back").Gone("ArchivesPanel");
}

// The account is changed before the login. TrainOneself and TrainOnce each add a training to these
// 4, so there are 6 when the quiz begins.
ROAD("training") {
    player.server.Change(Rich, R"({"starTrainings":4})");
    player.frameSeconds = 1.0 / 30;
    player.LogInAs(Rich);
    TrainOneself(player);
    TrainOnce(player, 4, 10);
    TrainDownlines(player);
    TakeQuiz(player);
    BrowseArchive(player);
}

LOOK("TrainFinishTipWindow") {
    player.Open(PanelType::TrainFinishTipWindow, TrainFinishTipParam{"zsf", false, 2, 30, 0, 12}).Run(1.2);
}

LOOK("TrainLessons") {
    player.Open(PanelType::TrainScenePanel).Tap("开始培训").Tap("ClassItem_Topic1").Run(0.5);
}

LOOK("VideoPopupWindow") {
    player.Open(PanelType::VideoPopupWindow, TrainingVideoParam{.BrowseVideoId = 5}).Run(0.5);
}

}  // namespace
}  // namespace MainGame
