/*
 * Plays pop-ups through the queue on a ToolkitStage and checks which come, in what order and when.
 * Say queues short texts for one and the same panel, and ReadAll closes them in turn and strings
 * the texts together, so an expected string such as "ab" is the order of showing. SlowPanel holds
 * a panel's loading back until `done` is set, which lets a test step in while the head still
 * loads. The tests at the end do the same for the questions of SelectionsWindow.
 */
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Common/Toolkit.test.h"
#include "MainGame/Tips/FloatingTip.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"

using namespace MainGame;
using enum PanelShowPriority;

namespace {

void Say(const char* text, const PanelShowOptions& options = {}) {
    LoadQueued(PanelType::CommonBlockTipsPanel, text, options);
}

// Closes one after the other, and tells what they said.
std::string ReadAll(ToolkitStage& stage) {
    std::string read;
    // The limit ends the loop if a panel will not close; the comparison in the test then fails
    // instead of hanging.
    while (stage.queue->IsQueued(PanelType::CommonBlockTipsPanel) && read.size() < 20) {
        read += stage.See("tx_content").Text();
        stage.Tap("btn_back");
    }
    return read;
}

void ChangeScene(ToolkitStage& stage) {
    SceneTransitionManager::Instance()->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade);
    stage.Await("the next scene", [] { return !SceneTransitionManager::Instance()->IsLoading(); }).Arrive();
}

}  // namespace

TEST(PanelShowQueue, ShowsOneAtATimeByPriorityAndThenByArrival) {
    ToolkitStage stage;
    Say("a");
    Say("e");
    Say("g", {.priority = Low});
    Say("d", {.priority = High});
    Say("f");
    Say("b", {.priority = Critical});
    Say("!", {.showNow = true});
    // The search for its place runs from the tail and stops behind "b", which is just as critical.
    // It never reaches "!", which therefore stays in front in spite of its normal priority.
    Say("c", {.priority = Critical});
    EXPECT_EQ(ReadAll(stage), "a!bcdefg");

    Say("a");
    Say("b");
    // The "a" on the screen has the same key, but Cancel looks only at those that wait.
    EXPECT_TRUE(stage.queue->Cancel(PanelType::CommonBlockTipsPanel));
    EXPECT_FALSE(stage.queue->Cancel(PanelType::CommonBlockTipsPanel));
    EXPECT_EQ(ReadAll(stage), "a");
}

TEST(PanelShowQueue, WaitsForTheGateAndForgetsWhatWaitedWithTheScene) {
    ToolkitStage stage;
    stage.gate.open = false;
    Say("b");
    Say("a", {.priority = High});
    stage.Run(0.5);
    EXPECT_FALSE(stage.Has("tx_content"));
    stage.gate.open = true;
    stage.gate.ModalBecameAllowed();
    EXPECT_EQ(ReadAll(stage), "ab");

    for (const char* text : {"a", "b", "c"}) Say(text);
    ChangeScene(stage);
    // Two and not three, since "a" is the head and no longer in the queue.
    EXPECT_EQ(stage.log.Count(Severity::Info, "清空 2 条待显示弹窗"), 1u);
    Say("d");
    EXPECT_EQ(ReadAll(stage), "d");

    const auto slow = SlowPanel::Provide("DIntroPanel", "MainGame/Tips/DIntroPanel");
    LoadQueued(PanelType::DIntroPanel);
    // The unloading clears the queue and stops the task that waits for the load, so nobody is left
    // to show the panel when it is done.
    ChangeScene(stage);
    slow->done = true;
    stage.Run(1);
    EXPECT_FALSE(stage.Has("DIntroPanel")) << "it still loaded when its scene went";
}

TEST(PanelShowQueue, ComesWhenNothingElseHasThePlayersAttentionAndAQuestionDoesNotAskTheGate) {
    ToolkitStage stage;
    Attention::Turn film = Attention::Current().Seize("film");
    stage.gate.open = false;
    Say("b", {.priority = High});
    Say("a", {.cannotWait = true});
    stage.Run(1);
    EXPECT_FALSE(stage.Has("tx_content"));
    film.reset();
    // "b" is ahead by priority, but the gate is closed to it, and Next passes over it to the first
    // that may come.
    EXPECT_EQ(stage.See("tx_content").Text(), "a");
    stage.Tap("btn_back").Run(1);
    EXPECT_FALSE(stage.Has("tx_content"));
    stage.gate.open = true;
    EXPECT_EQ(ReadAll(stage), "b");
}

TEST(PanelShowQueue, NobodyWaitsForADownloadAndItsPanelComesAfterwards) {
    ToolkitStage stage;
    const auto slow = SlowPanel::Provide("DIntroPanel", "MainGame/Tips/DIntroPanel");
    LoadQueued(PanelType::DIntroPanel);
    Attention::Turn story;
    const auto tell = [](Attention::Turn& told) -> Task {
        told = co_await Attention::Current().Take({.who = "story", .rank = Attention::Rank::Story});
    };
    stage.App().Start(tell(story));
    // The queue keeps its turn for the first second of a load. At 0.5 the story still has to wait;
    // at 1.5 the turn has been given up and the story has it.
    stage.Run(0.5);
    EXPECT_FALSE(story) << "it may be there at once";
    stage.Run(1);
    ASSERT_TRUE(story);
    slow->done = true;
    stage.Run(1);
    // The panel is loaded now, but its turn is gone, so the queue has put it back in front and
    // asks for another.
    EXPECT_FALSE(stage.Has("DIntroPanel"));
    story.reset();
    stage.See("DIntroPanel");
}

TEST(PanelShowQueue, AQuestionDoesNotWaitForTheDownloadOfAnotherPopUp) {
    // At 0.3 the queue still holds its turn, and the question overtakes when LoadHead gives that
    // up. At 2.0 the turn is gone already, and Enqueue itself lets the question pass.
    for (const double alreadyLoading : {0.3, 2.0}) {
        SCOPED_TRACE(alreadyLoading);
        ToolkitStage stage;
        const auto slow = SlowPanel::Provide("DIntroPanel", "MainGame/Tips/DIntroPanel");
        LoadQueued(PanelType::DIntroPanel);
        stage.Run(alreadyLoading);
        Say("b");
        Say("a", {.cannotWait = true});
        EXPECT_EQ(stage.See("tx_content", 1).Text(), "a");
        slow->done = true;
        // The overtaken head goes back behind the urgent ones but before all others, so it comes
        // ahead of "b".
        stage.Tap("btn_back").See("DIntroPanel");
        stage.Tap("DIntroPanel/btn_back");
        EXPECT_EQ(ReadAll(stage), "b");
    }
}

TEST(PanelShowQueue, LeavesTheWordsToOneThatWasOpenedOutOfTurnWhileItLoaded) {
    ToolkitStage stage;
    const auto slow = SlowPanel::Provide("CommonBlockTipsPanel", "MainGame/Tips/CommonBlockTipsPanel");
    Say("b");
    // When the load is done the queue finds the panel present. It puts "b" back and takes the open
    // panel as its head by key alone, so closing "a" is what brings "b".
    Panels::Load(PanelType::CommonBlockTipsPanel, "a");
    slow->done = true;
    EXPECT_EQ(ReadAll(stage), "ab");
}

TEST(PanelShowQueue, OneThatWasClearedWhileItLoadedStaysAway) {
    ToolkitStage stage;
    const auto slow = SlowPanel::Provide("DIntroPanel", "MainGame/Tips/DIntroPanel");
    LoadQueued(PanelType::DIntroPanel);
    stage.queue->Clear();
    Panels::Load(PanelType::CommonBlockTipsPanel, "a");  // out of turn
    // Its panel is open already, so it has to wait until "a" is closed.
    Say("b");
    slow->done = true;
    stage.Run(0.5);
    EXPECT_FALSE(Panels::IsPresent(PanelType::DIntroPanel));
    EXPECT_EQ(ReadAll(stage), "ab");
}

TEST(PanelShowQueue, PreemptsAlsoWhatStillLoads) {
    ToolkitStage stage;
    const auto slow = SlowPanel::Provide("DIntroPanel", "MainGame/Tips/DIntroPanel");
    LoadQueued(PanelType::DIntroPanel);
    Say("c");
    // Closing has no effect on a panel that still loads, so the queue also drops it as its head;
    // it does not come back later.
    Say("a", {.preempt = true});
    slow->done = true;
    stage.Run(0.5);
    EXPECT_FALSE(Panels::IsPresent(PanelType::DIntroPanel));
    EXPECT_EQ(stage["tx_content"].Text(), "a");
    // "a" is replaced where it stands and not queued again, and "c" keeps its place: hence "bc".
    Say("b", {.preempt = true});  // the same panel
    EXPECT_EQ(ReadAll(stage), "bc");

    LoadQueued(PanelType::DIntroPanel);
    // Nothing holds the panel's load back this time, so here the preempted one can be closed in
    // the usual way.
    Say("a", {.preempt = true});
    EXPECT_FALSE(Panels::IsPresent(PanelType::DIntroPanel));
    EXPECT_EQ(ReadAll(stage), "a");
}

TEST(PanelShowQueue, SkipsWhatCannotBeLoadedAndThePlayerIsTold) {
    ToolkitStage stage;
    stage.Expect("NoSuchPanel").Expect("FloatingTip");
    LoadQueued("NoSuchPanel");
    // A failed load gives up head and turn, and the same loop goes on to this one.
    Say("a");
    EXPECT_TRUE(stage.Has("资源加载失败，请检查网络后重试"));
    EXPECT_EQ(ReadAll(stage), "a");
    // The second half needs the tip to be loaded afresh, which happens only once Panels no longer
    // holds it.
    ASSERT_TRUE(stage.RunUntil([] { return !Panels::Get(FloatingTip::RegistryKey); }));

    // The tip's own failure calls for no further tip.
    SlowPanel::Provide(FloatingTip::RegistryKey)->done = true;
    LoadQueued("NoSuchPanel");
    stage.Run(0.2);
    EXPECT_EQ(stage.log.Count(Severity::Warning, "面板加载失败: key=FloatingTip"), 1u);
}

TEST(SelectionsWindow, ABadQuestionLetsTheNextOneIn) {
    ToolkitStage stage;
    stage.Expect("Options[1].OnSelected 未提供").Expect("Description 为空").Expect("回调异常");
    std::string chosen;
    const auto option = [&](const char* label) {
        return SelectionsWindowOption{label, {&stage.gate, [&chosen, label] { chosen += label; }}};
    };
    SelectionsWindow::Open({"first", "<b>Eve</b>", {{"throw", {&stage.gate, [] { throw std::runtime_error("no"); }}}}});
    // This one lacks a callback for "y" and the next has a blank description. The tap on "ok"
    // below works only if neither stands in the way, nor the exception from "throw".
    SelectionsWindow::Open({"bad", "words", {option("x"), {"y", {}}}});
    SelectionsWindow::Open({"bad", " ", {option("x")}});
    SelectionsWindow::Open({"last", "words", {option("ok")}});

    // The tags count as letters: 3 for the opening one, 3 for the word and 4 for the closing one.
    EXPECT_EQ(stage.See("desc").As<Label>().CharacterCount(), 10);  // no markup
    stage.Tap("throw");
    stage.Tap("ok").Gone("SelectionsWindow");
    EXPECT_EQ(chosen, "ok");
}

TEST(SelectionsWindow, ALongAnswerMakesAllButtonsHigher) {
    ToolkitStage stage;
    const Delegate<void()> nothing{&stage.gate, [] {}};
    const std::string speech = "Sign in with the number that I used last time, and keep all that I have made so far";
    SelectionsWindow::Open({"title", "words", {{"No", nothing}, {speech, nothing}}});
    stage.Settle();
    // 112 is the height with short answers, as the end of this test checks, so the long one must
    // add at least 104 and reach 216.
    EXPECT_GE(stage["btn_option_1"].Size().y, 112 + 2 * 52);
    EXPECT_EQ(stage["btn_option_0"].Size(), stage["btn_option_1"].Size());
    stage.Picture("long-answer");  // complains of what is cut

    stage.Tap("No").Gone("SelectionsWindow");
    // Opened once more with a short answer, the window must not keep the height it grew to.
    SelectionsWindow::Open({"title", "words", {{"Yes", nothing}}});
    EXPECT_EQ(stage.See("btn_option_0").Size().y, 112);
}
