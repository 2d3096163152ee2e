/*
 * Tests the timers, the object pool, the red dots and the list, CSV and number helpers. The timer
 * tests run on a `Stage`, whose frames move the clocks by a given time, and record callbacks as
 * text in a `Hud`, so one string comparison checks both values and order.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/Tools/MyObjectPool.h"
#include "ReZazerove/Tools/MyTool.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazerove/Tools/TimerTaskManager.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace ReZazerove {
namespace {

using testing::ElementsAre;

struct Hud : Object {
    std::string shown;
    TimerTaskHandle timer;
    // Writes tenths of a second, cut off and not rounded: 0.25 becomes "2 ".
    void Show(float seconds) { shown += std::to_string(static_cast<int>(seconds * 10)) + " "; }
    void End() { shown += "end "; }
    TimerTaskManager::Options Timer(float seconds) {
        return {.duration = seconds, .onCompleted = {this, &Hud::End}, .onProgress = {this, &Hud::Show}};
    }
};

TEST(Timers, CountDownToNothingAndComplete) {
    Stage stage;
    Hud hud;
    hud.timer = TimerTaskManager::Schedule(hud.Timer(0.5f));
    // Ids start at 1 because the manager is a service of this test's own application.
    EXPECT_EQ(hud.timer.id, 1);
    TimerTaskManager::Schedule(hud.Timer(0));
    EXPECT_EQ(hud.shown, "");
    // The first timer goes from 0.5 to 0.25 and writes "2 "; the one without duration reports 0
    // and completes in the same frame.
    stage.Frame(0.25);
    EXPECT_EQ(hud.shown, "2 0 end ");
    EXPECT_FLOAT_EQ(TimerTaskManager::GetRemainingTime(hud.timer), 0.25f);
    TimerTaskManager::Pause(hud.timer);
    // Paused, so this frame adds nothing to the text and leaves 0.25 on the timer.
    stage.Frame(0.25);
    TimerTaskManager::Resume(hud.timer);
    stage.Frame(0.25);
    // The timer completed in the frame before and has been removed; this frame must add nothing,
    // and `Restart` then fails.
    stage.Frame(0.25);
    EXPECT_EQ(hud.shown, "2 0 end 0 end ");
    EXPECT_FALSE(TimerTaskManager::Restart(hud.timer));
}

TEST(Timers, FollowTheirClockAndScale) {
    Stage stage;
    Hud hud, real;
    // Stops the scaled clock only: `hud` reports its full second in each frame while `real` keeps
    // running.
    stage.application.clocks.SetTimeScale(0);
    TimerTaskManager::Schedule(hud.Timer(1));
    auto unscaled = real.Timer(0.5f);
    unscaled.timeMode = TimerTaskTimeMode::Unscaled;
    unscaled.timeScale = 2;
    unscaled.loop = true;
    real.timer = TimerTaskManager::Schedule(unscaled);
    // At double speed 0.25 s takes the whole 0.5 off, so the loop writes "0 end " and then "5 "
    // for its new round. The next frame takes off 0.25 and writes "2 ".
    stage.Frame(0.25);
    stage.Frame(0.125);
    EXPECT_EQ(hud.shown, "10 10 ");
    EXPECT_EQ(real.shown, "0 end 5 2 ");
    // A negative scale is raised to 0, so the timer stands still but still reports its 0.25 each
    // frame.
    TimerTaskManager::SetTimeScale(real.timer, -1);
    stage.Frame(0.25);
    EXPECT_EQ(real.shown, "0 end 5 2 2 ");
}

TEST(Timers, CallbacksMayCancelAddAndFailAndEndWithTheirOwner) {
    Stage stage;
    LogCapture log;
    Hud hud;
    auto gone = std::make_unique<Hud>();
    TimerTaskManager::Schedule(gone->Timer(0));
    // The owner is gone before the first frame, so this timer ends without a callback.
    gone = nullptr;
    auto cancelling = hud.Timer(0);
    // One callback does everything that could upset the loop: it cancels its own timer, adds 100
    // tasks while its own is still being advanced, and throws.
    cancelling.onProgress = {&hud, [&](float) {
                                 EXPECT_TRUE(TimerTaskManager::Cancel(hud.timer));
                                 for (int i = 0; i < 100; ++i) TimerTaskManager::Schedule(hud.Timer(0));
                                 throw std::runtime_error("broken");
                             }};
    hud.timer = TimerTaskManager::Schedule(cancelling);
    stage.Frame(0.1);
    // Still empty after the first frame: the cancelled timer does not complete, and the 100 new
    // ones have not begun.
    EXPECT_EQ(hud.shown, "");
    EXPECT_EQ(log.Count(Severity::Error, "broken"), 1u);
    stage.Frame(0.1);
    // Runs once more to show that the 100 timers completed a single time.
    stage.Frame(0.1);
    EXPECT_EQ(hud.shown.size(), 100 * std::string("0 end ").size());
}

struct Piece : Component, IMyPoolObject {
    int resets = 0;
    void Reset() override { ++resets; }
    DESCRIBE(Piece, Component)
};

TEST(MyObjectPool, HandsOutTheLatestAndNothingTwice) {
    Stage stage;
    LogCapture log;
    Node& board = stage.Scene().AddChild("board");
    Node& original = stage.Scene().AddChild("piece");
    original.SetActive(false);
    MyObjectPool<Piece> pool(original.Add<Piece>(), board, 2);
    // Nothing is idle yet, so all three are fresh copies below `board`, each reset once.
    Piece &a = pool.Get(), &b = pool.Get(), &c = pool.Get();
    EXPECT_TRUE(a.node.ActiveInTree());
    pool.Release(a);
    pool.Release(b);
    // The second release of `b` is refused with the one warning. `a` and `b` then fill the two
    // idle places, so `c` is destroyed.
    pool.Release(b);
    pool.Release(c);
    EXPECT_EQ(log.Count(Severity::Warning), 1u);
    stage.Frame();
    EXPECT_EQ(board.Children().size(), 2u);
    // `b` was released last and comes back first; this second hand-out brings its resets to 2.
    EXPECT_EQ(&pool.Get(), &b);
    EXPECT_EQ(b.resets, 2);
    EXPECT_EQ(&pool.Get(), &a);
    // Both idle members are out again, so the pool has to make another.
    EXPECT_NE(&pool.Get(), &a);
    pool.Release(a);
    // The idle entry of `a` now points to a node that has ended. `Get` drops it and makes a new
    // piece, hence a single reset.
    Destroy(a.node);
    stage.Frame();
    EXPECT_EQ(pool.Get().resets, 1);
}

TEST(RedDots, AddUpToEveryPathAbove) {
    RedDotTree tree;
    struct Badge : Object {
        std::vector<int> counts;
        void Show(int count) { counts.push_back(count); }
    } badge;
    tree.AddListener("A", {&badge, &Badge::Show});
    tree.SetCount("A/B", 3);
    tree.SetCount("A/C", 2);
    // The same count again must not notify, so the badge has seen only 3 and 5.
    tree.SetCount("A/B", 3);
    EXPECT_THAT(badge.counts, ElementsAre(3, 5));
    EXPECT_EQ(tree.GetCount(""), 5);
    EXPECT_THAT(tree.GetChildKeys("A"), ElementsAre("B", "C"));
    tree.MarkRead("A");
    // After `MarkRead` only the increase counts: `A/B` goes from 3 to 4, so `A` shows 1.
    tree.SetCount("A/B", 4);
    EXPECT_EQ(tree.GetCount("A"), 1);
    // Surplus slashes are dropped when a count is set, whereas the lookup of "D/" below finds
    // nothing.
    tree.SetCount("/D//", 1);
    EXPECT_EQ(tree.GetCount("D"), 1);
    EXPECT_EQ(tree.GetCount("D/"), 0);
    tree.RemoveListener("A", {&badge, &Badge::Show});
    // The listener empties the tree while the tree is still notifying it.
    tree.AddListener("A/B", {&badge, [&](int) { tree.Clear(); }});  // at logout, say
    tree.SetCount("A/B", 9);
    EXPECT_EQ(tree.GetCount("A/B"), 0);
    EXPECT_THAT(badge.counts, ElementsAre(3, 5, 0, 1));
}

TEST(RedDots, TheModuleTellsObserversAtOnceAndEverybodyAfterwards) {
    Stage stage;
    LogCapture log;
    ServiceContainer container;
    RedDotModule module;
    // Comes before `OnInit` on purpose; it must log an error.
    module.SetCount("Mail", 1);
    EXPECT_EQ(log.Count(Severity::Error, "[RedDotModule] SetCount called before OnInit"), 1u);
    module.OnInit(container);
    module.SetCount("Mail", 2);
    struct Badge : Object {
        int count = -1;
        void Show(int value) { count = value; }
    } badge;
    // Registering reports the current count at once, without a further change.
    module.RegisterObserver("Mail", {&badge, &Badge::Show});
    EXPECT_EQ(badge.count, 2);
    module.UnregisterObserver("Mail", {&badge, &Badge::Show});
    // The observer has been removed, so the badge keeps 2.
    module.MarkRead("Mail");
    EXPECT_EQ(badge.count, 2);
}

TEST(MyTool, Lists) {
    std::vector<std::string> list{"a", "b", "c", "d", "e"};
    // Index 9 lies behind the end and removes nothing.
    RemoveAt(list, std::vector{1, 3, 9});
    EXPECT_THAT(list, ElementsAre("a", "c", "e"));
    // Removes "c" at 1; the 0 behind it is out of order and is ignored.
    RemoveAt(list, std::vector{1, 0});
    EXPECT_THAT(list, ElementsAre("a", "e"));
    EXPECT_THAT(CSVReader::GetLines("a,b\r\n\r\n c"), ElementsAre("a,b", " c"));
    EXPECT_FALSE(CSVReader::TryGetLines(" \n"));
    // The comma inside the quotes does not split, the doubled quotes become single ones, and the
    // last comma opens an empty field.
    EXPECT_THAT(CSVReader::SplitCsvLine("a,\"b,\"\"c\"\"\","), ElementsAre("a", "b,\"c\"", ""));
}

TEST(MyTool, NumbersForPeople) {
    EXPECT_EQ(ToDisplayString(12345), "12,345");
    EXPECT_EQ(ToDisplayString(3.0), "3");
    EXPECT_EQ(ToDisplayString(2.5f), "2.5");
    // K is chosen before rounding: 999.999 rounds to 1,000 at two decimals and does not move up to
    // M.
    EXPECT_EQ(ToDisplayString(999'999, NumberAbbreviation::Short), "1,000K");
    EXPECT_EQ(ToDisplayString(-2500, NumberAbbreviation::Short, 1), "-2.5K");
    // Covers the borders of the numeral rules: negative input, the shortened 十五, 零 for skipped
    // places, 万 after a group with several digits, and more than nine 亿.
    struct {
        int value;
        const char* text;
    } numbers[] = {{-3, "零"},
                   {10, "十"},
                   {15, "十五"},
                   {101, "一百零一"},
                   {110, "一百一十"},
                   {1001, "一千零一"},
                   {10'001, "一万零一"},
                   {12'345, "一万二千三百四十五"},
                   {100'000, "十万"},
                   {100'010'000, "一亿零一万"},
                   {123'456'789, "一亿二千三百四十五万六千七百八十九"},
                   {1'200'000'000, "十二亿"}};
    for (auto [value, text] : numbers) EXPECT_EQ(IntegerToCN(value), text);
}

}  // namespace
}  // namespace ReZazerove
