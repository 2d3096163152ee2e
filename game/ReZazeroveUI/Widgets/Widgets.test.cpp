/*
 * Checks the interactive widgets: scrolling cell lists, smoothed progress, swiped pages, drawers,
 * size limits and the ready-made movements. Each group has a fixture that owns the stage or
 * tracker, and the tests drive it through gestures, direct calls and simulated time before they
 * read the result. The list tests fill cells with numbers equal to their index, so the text of the
 * visible cells tells the scroll position. Gestures and tweens need Run or Frame afterwards, and
 * several tests stop the game clock to show that a movement does not depend on it.
 */
#include <gtest/gtest.h>

#include "ReZazerove/EventCenter.h"
#include "ReZazeroveUI/Widgets/DrawerSwitcher.h"
#include "ReZazeroveUI/Widgets/RectSizeConstraint.h"
#include "ReZazeroveUI/Widgets/ScrollCellsView.h"
#include "ReZazeroveUI/Widgets/SmoothProgress.h"
#include "ReZazeroveUI/Widgets/SwitchScrollRect.h"
#include "ReZazeroveUI/Widgets/UITool.h"
#include "core/Log.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace ReZazerove;

// Shows its entry, and counts how often it was given one.
class NumberCell : public ScrollCellItem {
public:
    int shown = -1, binds = 0;
    bool clean = false;
    DESCRIBE(NumberCell, ScrollCellItem)

protected:
    // The flag set by OnReset is used up here, so a second entry without a reset in between fails
    // the test. A negative entry throws after it was counted, which lets a test break the filling
    // of a list halfway.
    void OnGetData(const CellData& data) override {
        if (const int* number = data.As<int>()) shown = *number;
        EXPECT_TRUE(std::exchange(clean, false)) << "reset before each entry";
        ++binds;
        if (shown < 0) throw std::runtime_error("no such entry");
    }
    void OnReset() override { clean = true; }
};

// The cell type has to be registered before any markup that names it is shown, so the constructor
// does it for all tests.
struct ScrollCells : testing::Test {
    InterfaceStage stage;
    ScrollCells() { stage.application.types.Add<ScrollCellsView, NumberCell>(""); }

    // The list is looked up by the name 'list', so a test that makes a second one destroys the
    // first beforehand. The reference is good only as long as that node exists.
    ScrollCellsView& Make(const std::string& attributes, const std::string& cell = "width='100' height='100'") {
        stage.ShowText("<ScrollCellsView name='list' " + attributes + "><cellTemplate><NumberCell name='cell' " + cell +
                       "><Button name='tap'/></NumberCell></cellTemplate></ScrollCellsView>");
        return stage["list"].As<ScrollCellsView>();
    }
    static std::vector<int> Numbers(int count) {
        std::vector<int> numbers;
        for (int number = 0; number < count; ++number) numbers.push_back(number);
        return numbers;
    }
    // The cast relies on the template from Make, which holds a NumberCell. Each number is followed
    // by a space, also the last one.
    static std::string Shown(const ScrollCellsView& view) {
        std::string text;
        for (const auto& cell : view.ActiveCells()) text += std::to_string(static_cast<NumberCell&>(*cell).shown) + " ";
        return text;
    }
};

TEST_F(ScrollCells, TenThousandEntriesNeedOnlyTheCellsThatFit) {
    ScrollCellsView& list = Make("dragDirection='垂直' ViewSize='1 6' width='400' height='600'");
    list.InitView(Numbers(10000));
    stage.Frame();
    EXPECT_EQ(Shown(list), "0 1 2 3 4 5 ");
    // Half a line down, the first and the seventh cell are both cut in half, so seven are needed
    // instead of six.
    list.SetScrollIndex({0, 0.5f});
    EXPECT_EQ(Shown(list), "0 1 2 3 4 5 6 ");
    // The steps run up to 9999 although the last position is 10000 - 6 = 9994, so the end is held.
    // The bound on the children below shows that cells are used again and not added with each
    // step.
    for (int line = 0; line < 10000; line += 3) list.SetScrollIndex({0, static_cast<float>(line)});
    EXPECT_EQ(Shown(list), "9994 9995 9996 9997 9998 9999 ");
    EXPECT_LE(list.Content()->Children().size(), 8u);

    // Entry 9999 is in sight at 9994 and at 9993.5. Its cell must not be given its data again when
    // the list moves half a line.
    NumberCell& last = static_cast<NumberCell&>(*list.ActiveCells().back());
    const int binds = last.binds;
    list.SetScrollIndex({0, 9993.5f});
    EXPECT_EQ(last.binds, binds) << "what stays in sight is left alone";
}

TEST_F(ScrollCells, FingersMoveItAndItStopsHardAtItsEnds) {
    ScrollCellsView& list = Make("dragDirection='垂直' ViewSize='1 6' width='400' height='600'");
    list.InitView(Numbers(100));
    // 250 units over cells 100 high are 2.5 lines. The tolerance allows for what the gesture
    // itself takes.
    stage.Drag("list", {0, 250}, 0.5f);
    EXPECT_NEAR(list.ScrollIndex().y, 2.5f, 0.3f);
    // The glide after the first drag has to end before the next one starts, or the two would add
    // up.
    stage.Run(2);
    stage.Drag("list", {0, -800}, 0.1f);
    stage.Run(2);
    EXPECT_EQ(list.ScrollIndex().y, 0);
    // Three entries fit into six lines, so there is nowhere to scroll and a drag changes nothing.
    list.InitView(Numbers(3));
    EXPECT_FALSE(list.CanScroll());
    stage.Drag("list", {0, 250});
    EXPECT_EQ(Shown(list), "0 1 2 ");
    list.InitView(Numbers(0));
    EXPECT_EQ(Shown(list), "");
}

TEST_F(ScrollCells, StartsWhereItIsAsked) {
    ScrollCellsView& rows = Make("dragDirection='垂直' ViewSize='1 6' width='400' height='600'");
    // The start is the number asked for less the six lines in view: 8 - 6 = 2, while 3 - 6 is held
    // at 0. The furthest start is 10 - 6 = 4.
    rows.InitView(Numbers(10), 8);
    EXPECT_FLOAT_EQ(rows.ScrollIndex().y, 2);
    rows.InitView(Numbers(10), 3);
    EXPECT_FLOAT_EQ(rows.ScrollIndex().y, 0);
    EXPECT_FLOAT_EQ(rows.MaxScrollIndex().y, 4);
    // The next list has the same name, so this one must be gone before Make looks it up.
    Destroy(rows.node);
    stage.Frame();

    // Four columns make rows of four entries, so 16 entries fill four rows. The view holds two
    // columns and three rows, which leaves 2 and 1 to scroll.
    ScrollCellsView& grid = Make("dragDirection='两者' ViewSize='4 6' width='200' height='300'");
    grid.InitView(Numbers(16), 13);
    EXPECT_EQ(grid.ScrollIndex(), glm::vec2(0, 1));
    EXPECT_EQ(grid.MaxScrollIndex(), glm::vec2(2, 1));
    // An entry is its row times 4 plus its column. Rows 1 to 3 with columns 0 and 1 give these
    // six.
    EXPECT_EQ(Shown(grid), "4 5 8 9 12 13 ");
    grid.SetScrollIndex({2, 1});
    EXPECT_EQ(Shown(grid), "6 7 10 11 14 15 ");
}

TEST_F(ScrollCells, CellsWithoutASizeFillTheirLanesAndFollowTheView) {
    // Only the height is given for a cell. The width is shared out: 420 less one gap of 20 leaves
    // 400, so 200 for each of two lanes, and 250 each at a width of 520.
    ScrollCellsView& list =
        Make("dragDirection='垂直' ViewSize='2 3' width='420' height='300' spacing='20 0'", "height='100'");
    list.InitView(Numbers(9));
    const auto& cells = list.ActiveCells();
    EXPECT_EQ(cells[1]->node.Size(), glm::vec2(200, 100));
    EXPECT_EQ(cells[1]->pos, glm::ivec2(1, 0));
    // Kept to show that a new size of the view only lays the cells out again and does not give
    // them their data again.
    const int binds = static_cast<NumberCell&>(*cells[1]).binds;
    list.node.SetSize({520, 300});
    stage.Frame();
    EXPECT_EQ(cells[1]->node.Size(), glm::vec2(250, 100));
    EXPECT_EQ(static_cast<NumberCell&>(*cells[1]).binds, binds);

    ScrollCellsView& empty = Make("name='empty' dragDirection='垂直' width='400' height='600'", "width='0' height='0'");
    empty.InitView(Numbers(1000));
    EXPECT_LE(empty.ActiveCells().size(), 28u)
        << "a cell without any size is a designer's mistake, not a million cells";
}

TEST_F(ScrollCells, ReversedOnesBeginAtTheLowerRight) {
    ScrollCellsView& list = Make("dragDirection='水平' reverse='true' ViewSize='4 1' width='400' height='100'");
    list.InitView(Numbers(10));
    EXPECT_EQ(Shown(list), "0 1 2 3 ");
    // The first cell touches the right edge: half the view is 200, less half a cell, which puts
    // its centre at 150.
    EXPECT_EQ(glm::vec2(list.ActiveCells()[0]->node.WorldPosition()) - glm::vec2(list.node.WorldPosition()),
              glm::vec2(150, 0));
    stage.Drag("list", {200, 0}, 0.5f);
    EXPECT_GT(list.ScrollIndex().x, 1.5f);
    list.SetScrollIndex({0, 0});
    // 250 units are 2.5 cells, so cells 2 to 6 are at least partly in sight. Both ends of the
    // range are included.
    list.DragView({250, 0});
    EXPECT_EQ(std::pair(list.StartIndex(), list.EndIndex()), std::pair(2, 6));
    list.InitView(Numbers(0));
    // An end before the start marks the empty range, so a loop from start to end does not run at
    // all.
    EXPECT_EQ(std::pair(list.StartIndex(), list.EndIndex()), std::pair(0, -1));
}

TEST_F(ScrollCells, ADesignerSaysHowFarTheyGoWithAFingerAndAfterIt) {
    // Returns two distances in lines: how far the list was when the finger left it, and how much
    // further it went by itself in the three seconds after. Each call removes its list so that the
    // next can use the same name.
    const auto dragged = [&](const std::string& attributes) {
        ScrollCellsView& list = Make("dragDirection='垂直' ViewSize='1 6' width='400' height='600' " + attributes);
        list.InitView(Numbers(100));
        stage.Drag("list", {0, 200}, 0.1f);
        const float released = list.ScrollIndex().y;
        stage.Run(3);
        const float glided = list.ScrollIndex().y - released;
        Destroy(list.node);
        stage.Frame();
        return std::pair(released, glided);
    };
    const auto [way, glide] = dragged("");
    // A higher sensitivity acts while the finger is down, so only the first distance is compared.
    // Damping is checked on the second.
    EXPECT_NEAR(dragged("dragSensitivity='2'").first, way * 2, 0.2f);
    EXPECT_GT(glide, 0.5f);
    EXPECT_EQ(dragged("dragDamping='1'").second, 0);
}

TEST_F(ScrollCells, ACellThatThrowsLeavesNoHoleBehind) {
    ScrollCellsView& list = Make("dragDirection='垂直' ViewSize='1 6' width='400' height='600'");
    std::vector<int> numbers = Numbers(20);
    // Entry 8 is out of sight at the start, where 0 to 5 are shown, so filling the list succeeds
    // and only scrolling there throws.
    numbers[8] = -1;
    list.InitView(numbers);
    // Position 4 needs entries 4 to 9, so the filling breaks off at 8. Position 2 needs 2 to 7 and
    // has to work again afterwards.
    EXPECT_THROW(list.SetScrollIndex({0, 4}), std::runtime_error);
    list.SetScrollIndex({0, 2});
    EXPECT_EQ(Shown(list), "2 3 4 5 6 7 ");
    // Counts the active nodes themselves, since a cell that was left on by the failure would not
    // have to appear in the list of active cells.
    int active = 0;
    for (Node* cell : list.Content()->Children()) active += cell->Active();
    EXPECT_EQ(active, 6);
}

TEST_F(ScrollCells, ATapTellsWhichEntry) {
    ScrollCellsView& list = Make("dragDirection='垂直' ViewSize='1 3' width='100' height='300'");
    int chosen = -1;
    EventCenter::Add<int>(MyEventType::SelectObject, {&list, [&](const int& index) { chosen = index; }});
    list.InitView(Numbers(50));
    // The buttons can only be set on cells that exist, so the list is filled first, and filled
    // again once they are set. The jump to 20 may bring other cells into use, which is why they
    // are set a second time.
    for (const auto& cell : list.ActiveCells()) cell->button = cell->node.Find("tap")->Get<Button>();
    list.InitView(Numbers(50), 20);
    for (const auto& cell : list.ActiveCells()) cell->button = cell->node.Find("tap")->Get<Button>();
    list.InitView(Numbers(50), 20);
    // 20 less the three lines in view makes 17 the first entry, so the second cell stands for 18.
    stage.ui.pointers.Tap(*list.ActiveCells()[1]->node.Find("tap"));
    EXPECT_EQ(chosen, 18);
}

// ---- Progress

struct Progress : testing::Test {
    // Declared before the tracker, so it is there first and goes last, and takes in whatever the
    // tracker logs.
    LogCapture log;
    SmoothProgressTracker tracker;
    std::vector<float> shown;
    int completions = 0;
    Progress() {
        tracker.OnDisplayedChanged.Add({&tracker, [this](float value) { shown.push_back(value); }});
        tracker.OnCompleted.Add({&tracker, [this] { ++completions; }});
    }
};

TEST_F(Progress, FlowsToEachNewValueAndNeverBack) {
    // In 0.1 seconds half of the remaining way is covered: 0 to 0.25 on the way to 0.5. The 1.5 is
    // held at 1, so the next step goes from 0.25 by half of 0.75 to 0.625.
    tracker.SetReal(0.5f);
    tracker.Tick(0.1f);
    EXPECT_FLOAT_EQ(tracker.Displayed(), 0.25f);
    tracker.SetReal(1.5f);
    tracker.Tick(0.1f);
    EXPECT_FLOAT_EQ(tracker.Displayed(), 0.625f);
    tracker.SetReal(0.4f);
    EXPECT_EQ(log.Count(Severity::Warning, "真进度回退被忽略: current=1.000, requested=0.400"), 1u);
    // This is below the current 1 as well, but so close that it is not reported as a step back.
    // The count of log lines further down proves it.
    tracker.SetReal(0.99995f);
    // A tick of no length changes nothing and tells nobody. The first long tick reaches the end,
    // and the second must not announce the value or the completion again.
    tracker.Tick(0);
    tracker.Tick(5);
    tracker.Tick(5);
    EXPECT_EQ(shown, (std::vector{0.25f, 0.625f, 1.0f}));
    EXPECT_EQ(completions, 1);
    EXPECT_EQ(log.Lines().size(), 1u);
    tracker.Reset();
    EXPECT_EQ(shown.back(), 0);
    EXPECT_FALSE(tracker.IsDisplayCompleted());
}

TEST_F(Progress, AStepTakesThoseBeforeItAlong) {
    // Marking a step before any were declared does not disturb the count that follows.
    tracker.MarkStep("a");
    tracker.DeclareSteps({"a", "b", "c", "d"});
    // 'c' is the third of four steps, so the progress is 3 / 4. The pointer then stands behind it,
    // which is why 'b' is no longer found and nothing goes back.
    tracker.MarkStep("c");
    EXPECT_FLOAT_EQ(tracker.Real(), 0.75f);
    tracker.MarkStep("b");
    EXPECT_EQ(log.Count(Severity::Warning, "未找到 step=b（当前指针 index=3, total=4）"), 1u);
    // Without a name the next step in order is taken, here 'd', the last one.
    tracker.MarkStep();
    EXPECT_FLOAT_EQ(tracker.Real(), 1);
}

// ---- Pages, drawers, limits

struct PagesAndDrawers : testing::Test {
    LogCapture log;
    InterfaceStage stage;
    PagesAndDrawers() {}
};

TEST_F(PagesAndDrawers, AProgressDriverRunsInAPausedGame) {
    SmoothProgressTracker tracker;
    auto& driver = SmoothProgressDriver::Attach(stage.ShowText("<Node/>"), tracker);
    // The game clock stands still, so the driver has to tick the tracker in real time.
    stage.application.clocks.SetTimeScale(0);
    tracker.SetReal(1);
    stage.Run(0.5);
    EXPECT_TRUE(tracker.IsDisplayCompleted());
    driver.DetachAndDestroy();
    // Once detached, the driver no longer ticks the tracker, so the displayed value stays at 0
    // although the real one is 1.
    tracker.Reset();
    tracker.SetReal(1);
    stage.Run(0.5);
    EXPECT_EQ(tracker.Displayed(), 0);
}

TEST_F(PagesAndDrawers, ASwipeTurnsThePageAndListsOnItStillScroll) {
    stage.ShowText(R"(<SwitchScrollRect name="pages" width="400" height="600"><Node name="content">
        <ScrollView name="first"><Image name="tall" anchor="top" width="400" height="1200"/></ScrollView>
        <Image name="second"/><Image name="third"/></Node></SwitchScrollRect>)");
    auto& pages = stage["pages"].As<SwitchScrollRect>();
    std::string turned;
    pages.OnSwitch.Add({&pages, [&](int index) { turned += std::to_string(index); }});
    // The half second after the drag gives the page time to turn or spring back before the index
    // is read.
    const auto swipe = [&](glm::vec2 by) {
        stage.Drag("pages", by, 0.5f);
        stage.Run(0.5);
        return pages.CurrentIndex();
    };
    EXPECT_EQ(swipe({0, 200}), 0);
    EXPECT_LT(stage["first"].As<ScrollView>().Position().y, 0.7f) << "the list moved, not the pages";
    // 60 of 400 is 0.15 and stays below the limit of a fifth, while 120 of 400 is 0.3 and turns
    // the page.
    EXPECT_EQ(swipe({-60, 0}), 0) << "less than a fifth springs back";
    EXPECT_EQ(swipe({-120, 0}), 1);
    // Nearly a whole page width still turns one page only. On the last page a further swipe ends
    // where it began and raises no event, so only 1 and 2 were reported.
    EXPECT_EQ(swipe({-390, 0}), 2);
    EXPECT_EQ(swipe({-300, 0}), 2);
    EXPECT_EQ(turned, "12");
    EXPECT_NEAR(stage["third"].node.WorldPosition().x, stage["pages"].node.WorldPosition().x - 200, 1);
    // There are pages 0 to 2. An index outside gives back a tween that is not running, and the
    // page stays.
    EXPECT_FALSE(pages.SwitchTo(3).Running());
    EXPECT_EQ(log.Count(Severity::Error, "SwitchScrollRect: Index out of range"), 1u);
    pages.SetIndex(0);
    EXPECT_EQ(turned, "120");
}

TEST_F(PagesAndDrawers, ADrawerGoesRoundItsPlacesAndWaitsWhileItMoves) {
    stage.ShowText(
        R"(<UIDrawerSwitcher positions="0 0, 0 300, 0 500" drawer="drawer" switchButton="open" canvasGroup="drawer">
        <CanvasGroup name="drawer" width="400" height="400"/><Button name="open" anchor="bottom" width="200" height="112"/></UIDrawerSwitcher>)");
    const auto height = [&] { return stage["drawer"].node.Layout().position.y; };
    auto& switcher = stage["UIDrawerSwitcher"].As<UIDrawerSwitcher>();
    std::string places;
    switcher.OnSwitchAction.Add({&switcher, [&](int index) { places += std::to_string(index); }});
    // The first tap leads to the first place, where the drawer already is, so the height does not
    // change but the switch is reported as 0.
    stage.Tap("open");
    stage.Run(0.4);
    EXPECT_EQ(height(), 0);
    stage.application.clocks.SetTimeScale(0);
    // The second tap comes while the drawer moves and is dropped: it ends at 300, not at 500. It
    // moves although the game clock is stopped.
    stage.Tap("open").Tap("open");
    EXPECT_TRUE(stage["drawer"].As<CanvasGroup>().locked);
    stage.Run(0.4);
    EXPECT_EQ(height(), 300);
    EXPECT_FALSE(stage["drawer"].As<CanvasGroup>().locked);
    // Without a duration the drawer is at its place when the call returns, with no frame in
    // between.
    switcher.switchDuration = 0;
    switcher.SwitchDrawer();
    EXPECT_EQ(height(), 500);
    // After the last place comes the first again, so the reported places end in 0.
    switcher.SwitchDrawer();
    EXPECT_EQ(places, "0120");
    switcher.positions.clear();
    switcher.SwitchDrawer();
    EXPECT_EQ(log.Count(Severity::Warning, "DrawerSwitcher 配置有误"), 1u);
}

TEST_F(PagesAndDrawers, ABubbleGrowsWithItsWordsUpToItsLimit) {
    stage.ShowText(R"(<Column anchor="topLeft"><Label name="bubble" wrap="true" RectSizeConstraint.constrainWidth="true"
        RectSizeConstraint.minWidth="100" RectSizeConstraint.maxWidth="300"/></Column>)");
    auto& words = stage["bubble"].As<Label>();
    // A new text takes effect on the size with the next frame, so the width is read only after
    // one.
    const auto widthOf = [&](const char* text) {
        words.SetText(text);
        stage.Frame();
        return words.node.Size().x;
    };
    EXPECT_EQ(widthOf("好"), 100);
    EXPECT_GT(widthOf("四个字吧"), 100);
    EXPECT_EQ(widthOf("一句比三百个单位长得多的话，所以要换行"), 300);
    EXPECT_GT(words.node.Size().y, 100) << "in several lines";
    auto& limits = stage["bubble"].As<RectSizeConstraint>();
    limits.SetValue(limits.maxWidth, 240);
    EXPECT_EQ(words.node.Size().x, 240) << "at once";
    // A maximum below the minimum is raised to the minimum, 100 here, so the two can never
    // contradict each other.
    limits.SetValue(limits.maxWidth, 10);
    EXPECT_EQ(limits.maxWidth, 100);
}

TEST_F(PagesAndDrawers, ALimitedPageIsAsWideAsBeforeOnceThePhoneStandsAgain) {
    stage.ShowText(R"(<Node anchor="fill"><Image name="page" anchor="fill" left="32" right="32"
        RectSizeConstraint.constrainWidth="true" RectSizeConstraint.maxWidth="1100"/></Node>)");
    // The wide screen comes first: 1920 less 64 is 1856, which is cut to 1100. Back upright, 1080
    // less 64 is 1016, and the page must follow its anchors again instead of keeping the cut size.
    for (const auto& [screen, width] : {std::pair(glm::vec2(1920, 1080), 1100.0f), {{1080, 1920}, 1016}}) {
        stage.ui.SetScreen(screen);
        stage.Frame();
        EXPECT_NEAR(stage["page"].Size().x, width, 0.01f);
    }
}

// ---- Movements

struct Movements : testing::Test {
    // The three members are set up in this order, each from the one before it, so they must not be
    // rearranged.
    InterfaceStage stage;
    Node& node = stage.ShowText("<Image name='thing' color='#FF000080' width='100' height='100'/>");
    Image& image = *node.Get<Image>();
};

TEST_F(Movements, FadesEndInADefinedStateHoweverTheyEnd) {
    // With the game clock stopped, the fades show that they run in real time.
    stage.application.clocks.SetTimeScale(0);
    UITool::FadeOut(node, 0.2f);
    stage.Run(0.3);
    EXPECT_FALSE(node.Active());
    EXPECT_EQ(image.color.alpha, 128) << "ready for the next time, in its own colour";
    // The node is active and fully transparent as soon as the call returns, so it never flashes
    // up. Killing the tween brings the image's own alpha of 128 back at once.
    Tween showing = UITool::FadeIn(node, 0.2f);
    EXPECT_TRUE(node.Active());
    EXPECT_EQ(image.color.alpha, 0);
    showing.Kill();
    EXPECT_EQ(image.color.alpha, 128);

    // From here on the node has a canvas group, which is used for fading in place of the image. A
    // fade-out killed early leaves the node active at full alpha, unlike one that has run to its
    // end.
    auto& group = node.Add<CanvasGroup>();
    UITool::FadeOut(node, 0.2f).Kill();
    EXPECT_TRUE(node.Active());
    EXPECT_EQ(group.Alpha(), 1);
    // The 0.5 is only where the shrinking leads. At the end the scale is set to 0, and showing the
    // node again starts from the size it is given.
    UITool::FadeOutWithScale(group, 0.5f, 0.2f);
    stage.Run(0.3);
    EXPECT_EQ(group.Alpha(), 0);
    EXPECT_EQ(node.Scale(), glm::vec3(0));
    UITool::FadeInWithScale(group, 0.5f, 0.2f);
    EXPECT_EQ(node.Scale().x, 0.5f);
    stage.Run(0.3);
    EXPECT_EQ(group.Alpha(), 1);
    EXPECT_EQ(node.Scale().x, 1);
}

TEST_F(Movements, AWholeTurnIsSeenAndEndsUpright) {
    UITool::ShowWithRotate(node, 0.2f);
    // Just past half of the 0.2 seconds. The w of a rotation is the cosine of half its angle, so a
    // value below 0.7 means the node has turned by more than about 90 degrees. A shortest way from
    // 0 to 360 degrees would not move at all.
    stage.Run(0.11);
    EXPECT_LT(std::abs(node.Rotation().w), 0.7f);
    stage.Run(0.3);
    EXPECT_FLOAT_EQ(node.Rotation().w, 1);
}

TEST_F(Movements, BreathingAndBlinkingGoOnUntilTheyAreStopped) {
    UITool::Breath_Tween(&node, 1.1f, 0.9f, 0.2f);
    EXPECT_FLOAT_EQ(node.Scale().x, 1.1f);
    stage.Run(0.1);
    // Starts a second breath while the first still runs, then a blink on top, to show that they
    // get along on one node.
    UITool::Breath_Tween(&node, 1.1f, 0.9f, 0.2f);
    UITool::Shine(node, 0.2f);
    stage.Run(5.1);
    EXPECT_TRUE(Tweens::Current().AnyOf(node));
    Tweens::Current().Kill(node);
    // Time goes on after the kill, so a movement that starts itself anew would be noticed here.
    stage.Run(0.1);
    EXPECT_FALSE(Tweens::Current().AnyOf(node));
}

TEST_F(Movements, CurvesBendTowardsTheirMiddle) {
    // Four points stand at 0.25, 0.5, 0.75 and 1 of the way. The second is a quarter of the start,
    // half of the middle and a quarter of the end, which gives (1, 1, 0).
    const auto points = UITool::CreatBezier({0, 0, 0}, {1, 2, 0}, {2, 0, 0}, 4);
    ASSERT_EQ(points.size(), 4u);
    EXPECT_EQ(points[1], glm::vec3(1, 1, 0));
    EXPECT_EQ(points[3], glm::vec3(2, 0, 0));
    // Half of the way is (1, 0, 0), and turning it by 90 degrees about the start gives (0, 1, 0).
    const glm::vec3 middle = UITool::CreateBezierMiddlePoint({0, 0, 0}, {2, 0, 0}, 0.5f, 90);
    EXPECT_NEAR(middle.x, 0, 1e-6f);
    EXPECT_NEAR(middle.y, 1, 1e-6f);
    // Turning does not change the length, so on a way of length 1 the length is the share drawn by
    // chance, whatever the angle.
    const float length = glm::length(UITool::CreateBezierMiddlePoint({0, 0, 0}, {1, 0, 0}));
    EXPECT_GE(length, 0.2f);
    EXPECT_LE(length, 0.7f);
}

}  // namespace
