/*
 * Tests the arrow game from its parts up to whole rounds. The first tests call the shape, the bump
 * feedback and the click sounds directly with numbers worked out by hand. The others set up a
 * GameStage, open a level through the road helpers, act with taps, drags and raw pointers, and
 * compare the rules' board with what the view shows. Time passes by running the stage, so a check
 * right after an action sees the state before the next frame. The last ones build the workbench
 * from templates, without a venue.
 */
#include "MatchArrow/MatchArrow.road.h"

#include "MainGame/Guides/GuidanceTipPanel.h"
#include "MatchArrow/View/ClickSounds.h"
#include "MiniGames/Rounds.test.h"
#include "core/maths/Random.h"
#include "core/reflection/Template.h"

namespace MatchArrow {
namespace {
using namespace Road;

// The const is cast away so that a test can change the very config the game reads. Write to it
// before the level's board is made.
ArrowMatchDifficultySO& DifficultyOf(int level) {
    const auto levels = ConfigRegistry::Get<ArrowMatchLevelConfigSO>("MatchArrow/Levels");
    return const_cast<ArrowMatchDifficultySO&>(*levels->GetDifficultyByLevel(level));
}

TEST(ArrowShape, RoundsABendByTheDistancesOfTheSharpPathAndIsHitAlongWhatShows) {
    ArrowShape shape;
    // The corner is given twice on purpose: a step of length zero must not add a bend or spoil a
    // direction.
    const glm::vec2 path[] = {{0, 0}, {100, 0}, {100, 0}, {100, 100}};
    shape.SetPath(path);
    ASSERT_EQ(shape.RenderPath().size(), 8u);
    // The bend runs from 50 before the corner to 50 after it, in five steps of 20 along the sharp
    // path. Point 3 is two steps in, at 50 + 40 = 90, and two fifths of a right angle is 36
    // degrees on a circle of radius 50 around (50, 50): x = 50 + 50 sin 36 = 79.39, y = 50 - 50
    // cos 36 = 9.55.
    EXPECT_LT(glm::distance(shape.RenderPath()[3].position, {79.39f, 9.55f}), 0.01f);
    EXPECT_NEAR(shape.RenderPath()[3].distance, 90, 0.01);
    // The second argument widens the reach: with 8 a point 13 off the line is hit and one 14 off
    // is not, so the stroke itself reaches between 5 and 6 to each side.
    EXPECT_TRUE(shape.Contains({20, 13}, 8));
    EXPECT_FALSE(shape.Contains({20, 14}, 8));
    EXPECT_TRUE(shape.Contains({100, 118}, 0));  // the tip
    EXPECT_FALSE(shape.Contains({100, 119}, 0));
    // The trim begins behind its own end, so nothing is left to draw.
    shape.SetTrim(30, 20);
    DrawMesh mesh;
    shape.AddLayer(mesh, {});
    EXPECT_TRUE(mesh.vertices.empty());
}

TEST(ArrowShape, ASkinNeverRunsBackwards) {
    ArrowShape shape;
    shape.SetAppearance({.skinUvRect = {{0, 0}, {1, 1}}, .skinTileLength = 100});
    // The points are spaced unevenly, 50 three times and then 180, so that a skin laid out by
    // point instead of by distance would show.
    const glm::vec2 path[] = {{0, 0}, {50, 0}, {100, 0}, {150, 0}, {330, 0}};
    shape.SetPath(path);
    shape.SetTrim(20, 330);
    DrawMesh mesh;
    shape.AddLayer(mesh, {});
    float covered = 0;
    // Steps through the stroke quad by quad, six indices each, where the first and third index are
    // corners at opposite ends. The loop stops at the first vertex with another mark, so it relies
    // on something being drawn after the stroke.
    for (size_t index = 0; mesh.vertices[mesh.indices[index]].uv2.x == -1; index += 6) {  // the stroke comes first
        const DrawVertex &from = mesh.vertices[mesh.indices[index]], &to = mesh.vertices[mesh.indices[index + 2]];
        // A tile is 100 long, so u grows by 0.01 for each unit of x. A piece running backwards
        // would have a negative width and be missing from the sum.
        EXPECT_NEAR((to.uv.x - from.uv.x) * 100, to.position.x - from.position.x, 0.01);
        covered += to.position.x - from.position.x;
    }
    // The trim keeps 20 to 330, which is 310 without gaps or overlaps.
    EXPECT_NEAR(covered, 310, 0.01);
}

TEST(Feedback, TouchesTheBlockerHalfWayThenFlashesTwice) {
    const BlockedLineFeedbackSettings bump;
    const Color own = Color::Hex(0x0000FF);
    EXPECT_FLOAT_EQ(bump.TravelAt(0.15f), 1);
    EXPECT_EQ(bump.TravelAt(0.3f), 0);
    // The colour starts at the touch, not before: 0.1 still has the line's own. The flashes at
    // 0.15 and 0.4 have the plain Color() midway between them at 0.275, and by 0.65 the own colour
    // is back.
    for (const auto& [seconds, color] : {std::pair<float, Color>(0.1f, own),
                                         {0.15f, bump.PrimaryColor},
                                         {0.275f, Color()},
                                         {0.4f, bump.PrimaryColor},
                                         {0.65f, own}})
        EXPECT_EQ(bump.ColorAt(seconds, own), color) << seconds;
}

TEST(ClickSounds, ClimbWhileTapsAreQuickAndFree) {
    ArrowMatchClickSfxPresenter sounds;
    std::string heard;
    // Only the last character of each sound's name is kept, which is its step. Gaps of 0.4 go on
    // climbing, the gap of 1.5 before 2.3 starts again at 1, and after step 5 the next quick tap
    // begins at 1 too.
    for (const double now : {0.0, 0.4, 0.8, 2.3, 2.4, 2.5, 2.6, 2.7, 2.8})
        heard += sounds.HandleMoveResolved({ArrowMoveState::Removed}, now).back();
    EXPECT_EQ(heard, "123123451");
    EXPECT_EQ(sounds.HandleMoveResolved({ArrowMoveState::Blocked}, 2.9), "match_arrow.blocked");
    // Just 0.2 after the last free tap, so it is the blocked move in between that sends the climb
    // back to 1.
    EXPECT_EQ(sounds.HandleMoveResolved({ArrowMoveState::Removed}, 3), "match_arrow.click_1");
}

TEST(Arrows, AScreenThatWaitsForTheServerComesWithItsPictures) {
    GameStage stage({.judgesFrames = true});
    GoToVenue(stage.LogInAs(Rich), Mall);
    // The answer to entering is held back for three seconds, so the tenth of a second run below
    // lies wholly inside the wait. The body has no expectation of its own, since the stage is made
    // to judge the frames.
    stage.server.Delay("/game/scene/{id}/enter", 3s);
    StartRound(stage);
    stage.Run(0.1);
}

TEST(Arrows, NoTimeRunsAndNoItemIsSpentWhileTheBoardGrowsOrTheGameSleeps) {
    GameStage stage;
    Arrange(stage.LogInAs(Rich), Mall, 20);
    GoToVenue(stage, Mall);
    EXPECT_FALSE(TheMatch(stage).CurrentBoard());
    StartRound(stage);
    stage.Await("it grows", [&] { return TheView(stage).HasActiveEntranceAnimation(); });
    // Tapped while the board is still growing. The line is free, so only the refusal of taps can
    // keep the board full.
    stage.Tap(FreeHead(stage));
    // One is claimed and its use is tried at once. The count of 1 shows that the refused use did
    // not take it.
    UseItemPanel::TryClaim("冻结");
    UseItemPanel::ConsumeItem("冻结");
    EXPECT_EQ(UseItemPanel::GetUseCount("冻结"), 1);
    EXPECT_EQ(TheMatch(stage).CurrentGameProgress().Progress01(), 1);
    EXPECT_TRUE(TheMatch(stage).CurrentBoard()->IsFull());

    AwaitArrows(stage);
    const float before = SecondsLeft(stage);
    // Five minutes asleep and one second awake must cost the clock one second, not 301.
    stage.Suspend(5min);
    stage.Run(1);
    EXPECT_NEAR(SecondsLeft(stage), before - 1, 0.2);
    // Raised directly, without the start screen, so that the clock's text is read before the new
    // board is there.
    EventCenter::Trigger(MyEventType::GameStart);
    EXPECT_NE(stage["countdown/time"].Text(), "00:00") << "while the next board is being made";
}

TEST(Arrows, TheDoorOpensOnAFirstMeetingAndWhoWasMetComesInTheRoundWhichWaitsForHer) {
    GameStage stage;
    MainGame::MapRoad::TapHouse(stage.LogInAs(Returning), Mall);
    stage.Await("the door is open", [&] { return stage.App().scenes.Active() == Mall && !stage.Has("ShopDoor"); });
    EXPECT_TRUE(stage.Has("StoryDialogPanel"));

    // Holds back the answer to the finished story, so the visitor has to turn up in the round even
    // when that answer is slow.
    stage.server.Delay("/game/story/node/complete", 3s);
    stage.ReadStory();
    StartRound(stage);
    AwaitArrows(stage);
    stage.See("GetClientWindow/苏可欣");
    const float left = SecondsLeft(stage);
    stage.Run(5);
    // Exactly equal, not nearly: the clock must stand still while her window is open, and go on
    // once it is closed.
    EXPECT_EQ(SecondsLeft(stage), left);
    stage.Tap("GetClientWindow/btn_close").Gone("GetClientWindow").Run(1);
    EXPECT_LT(SecondsLeft(stage), left);
}

// Runs the shared round tests for this venue. The spoiled config cannot be filled as asked: 2 x 5
// makes 10 cells, while two lines of at least 7 would need 14. Mending puts the default config
// back, so that a later attempt can succeed.
INSTANTIATE_TEST_SUITE_P(
    Mall, RoundTroubles,
    testing::Values(RoundRow{
        .venue = Mall,
        .level = 2,
        .win = [](GameStage& stage) { SendOff(stage); },
        .spoil = [](GameStage&) { DifficultyOf(2).boardConfig = {.width = 2, .height = 5, .minLineLength = 7}; },
        .mend = [](GameStage&) { DifficultyOf(2).boardConfig = {}; },
        .complaint = "StartMatch 失败",
        .board = [](GameStage& stage) -> BoardPlace {
            // The board is the area the cells really cover and the room is the whole node around
            // it. The two differ when the cells stop growing at their largest size.
            const MatchArrowBoardView& view = TheView(stage);
            return {.board = OnScreen(stage, view.node, view.Layout().Area),
                    .room = OnScreen(stage, view.node),
                    .fills = false};  // its cells have a largest size
        }}));

TEST(Arrows, NobodyLeavesBeforeHeHasSeenHisRewardAndFewerLivesAreNoDamage) {
    GameStage stage;
    stage.LogInAs(Rich);
    // Five lives here against three on the next level: the drop from one round to the next must
    // not be told as a loss, which the counter below would catch.
    DifficultyOf(2).initialLife = 5;
    BeginAt(stage, 2);
    EXPECT_EQ(stage.All("hearts/heart").size(), 5u);
    int losses = 0;
    TheMatch(stage).HealthLost.Add({&TheMatch(stage), [&](int32_t) { ++losses; }});
    SendOff(stage);
    // The level has already moved on to 3 while the label still shows the one just won. In this
    // gap a tap on pause must lead to the reward and open neither the start nor the pause panel.
    stage.Await("it is settled", [&] { return TheMatch(stage).CurrentLevel() == 3; });
    EXPECT_EQ(stage["GamePanel/level"].Text(), "第2关");
    stage.TapNow("GamePanel/pause").See("WinPanel/preview");
    EXPECT_FALSE(stage.Has("StartPanel") || stage.Has("PausePanel"));
    EXPECT_EQ(Matches(stage).back()["result"].To<std::string>(), "win");

    NextLevel(stage);
    AwaitArrows(stage);
    EXPECT_EQ(TheMatch(stage).CurrentLevel(), 3);
    EXPECT_EQ(stage.All("hearts/heart").size(), 3u);
    EXPECT_EQ(losses, 0);
}

TEST(Arrows, OnlyARealTapIsAMoveAndItMeansTheLineUnderThePress) {
    GameStage stage;
    BeginAt(stage.LogInAs(Rich), 30);
    const int all = LinesLeft(stage);
    // A press that is cancelled instead of lifted is no tap, even on a free arrow.
    stage.Ui().pointers.Down(0, FreeHead(stage));
    stage.Frame();
    stage.Ui().pointers.Cancel(0);
    stage.Run(0.1);
    stage.Hold(FreeHead(stage), 0.5);
    // 900 / 200 would be a scale of 4.5, so this runs into the upper limit of 2. The pinch after
    // it asks for a sixth of that and stops at the lower limit of 1.
    Pinch(stage, 200, 900);
    EXPECT_EQ(TheView(stage).GetCurrentViewScale(), 2);
    Pinch(stage, 600, 100);
    const glm::vec2 middle = stage.Middle("GamePanel/window"), up(0, 200);
    // The first finger starts in the corner of the screen, outside the window, while the second
    // moves away from it. If the pair counted as a pinch, the growing distance would raise the
    // scale above 1.
    stage.DragTogether({{glm::vec2(4), glm::vec2(8)}, {middle, middle + up}});
    EXPECT_EQ(TheView(stage).GetCurrentViewScale(), 1) << "one finger was beside the window";
    EXPECT_EQ(stage.log.Count(Severity::Warning, "firstInside=false, secondInside=true"), 1u);
    TheView(stage).ResetViewTransform();
    // None of the gestures so far may have sent a line off, though two of them were on a free one.
    EXPECT_EQ(LinesLeft(stage), all);

    const int32_t free = *TheMatch(stage).TryGetHintLine();
    // Pressed 16 beside the head and let go at 36. The slide of 20 is short enough to be a tap,
    // and the line is looked up where the finger went down, not where it left.
    const glm::vec2 besideItsHead = HeadOf(stage, free) + glm::vec2(16, 0);
    stage.Drag(besideItsHead, besideItsHead + glm::vec2(20, 0), 0.1);  // into the next cell
    EXPECT_FALSE(TheMatch(stage).CurrentBoard()->TryGetLine(free));
    EXPECT_EQ(Lives(stage), 3);
}

TEST(Arrows, TheHandOfTheFirstLevelStaysOnItsArrowOrAway) {
    GameStage stage;
    BeginAt(stage.LogInAs(Rich), 1);
    AwaitHand(stage, "an arrow").Run(0.5);
    const auto points = [] { return MainGame::GuidanceTipPanel::Instance()->IsPointing(); };
    ASSERT_TRUE(points());
    Pinch(stage, 200, 900);
    const glm::vec2 middle = stage.Middle("GamePanel/window");
    // The sign gives the side of the middle on which the arrow lies, and pulling the board further
    // that way takes the arrow out of the window. The assertion below makes sure it did.
    stage.Drag(middle, middle + glm::sign(FreeHead(stage) - middle) * glm::vec2(480, 600)).Run(0.5);
    ASSERT_FALSE(stage.Ui().Contains(stage["GamePanel/window"].node, FreeHead(stage)));
    EXPECT_FALSE(points()) << "its arrow is zoomed out of sight";
    TheView(stage).ResetViewTransform();
    stage.Run(0.5);
    EXPECT_TRUE(points());

    // While the eraser is in hand a tap on the arrow would erase it instead of sending it off, so
    // the hand has to go. Using the eraser on another line brings it back.
    UseItem(stage, "橡皮擦");
    stage.Run(0.5);
    EXPECT_FALSE(points()) << "a tap would erase it";
    stage.Tap(HeadOf(stage, BlockedLine(stage))).Run(0.5);
    EXPECT_TRUE(points());
    EXPECT_EQ(Tour::FaultsOfHands(), std::vector<std::string>());
}

TEST(Arrows, TheBoardFollowsAFlickHoweverFewFramesItTakes) {
    GameStage stage;
    BeginAt(stage.LogInAs(Rich), 45);
    const glm::vec2 middle = stage.Middle("GamePanel/window"), way(200, 0);
    glm::vec2 from, to;
    // The board's position is kept in its parent's space, so the finger's way is converted into
    // that space before the two are compared.
    ASSERT_TRUE(stage.Ui().ToLocal(*TheView(stage).node.Parent(), middle, from) &&
                stage.Ui().ToLocal(*TheView(stage).node.Parent(), middle + way, to));
    // The stretch before a drag starts is not made up for. With a threshold of 20, for example, a
    // way of 200 would move the board by nine tenths of it.
    const float wanted = (to - from).x * (1 - BoardGestures::DragStartThresholdPixels / way.x);
    Pointers& pointers = stage.Ui().pointers;
    // With 0 frames there is nothing between press and lift, with 1 the finger is seen at 100,
    // with 4 at 40, 80, 120 and 160. The last stretch arrives with the lift alone, so the lift has
    // to move the board as well.
    for (const int frames : {0, 1, 4}) {
        TheView(stage).ResetViewTransform();
        const float before = TheView(stage).node.Layout().position.x;
        pointers.Down(0, middle);
        stage.Frame();
        for (int frame = 1; frame <= frames; ++frame) {
            pointers.Move(0, middle + way * (static_cast<float>(frame) / static_cast<float>(frames + 1)));
            stage.Frame();
        }
        pointers.Up(0, middle + way);
        stage.Frame();
        EXPECT_NEAR(TheView(stage).node.Layout().position.x - before, wanted, 1) << frames;
    }
}

TEST(Arrows, AHintFetchesOneFreeArrowIntoViewWheneverHeAsks) {
    GameStage stage;
    BeginAt(stage.LogInAs(Rich), 45);
    const auto glowing = [&] {
        return std::ranges::count_if(TheView(stage).ActiveLineViews(),
                                     [](const auto& line) { return line.second.IsHighlighted(); });
    };
    const glm::vec2 middle = stage.Middle("GamePanel/window");
    stage.Ui().pointers.Wheel(middle, {0, 9});
    stage.Frame();
    EXPECT_EQ(TheView(stage).GetCurrentViewScale(), 2);
    // Drags the board away from the free arrow's side, at full zoom, until that arrow is out of
    // the window. Without this the hint would have nothing to fetch.
    stage.Drag(middle, middle + glm::sign(FreeHead(stage) - middle) * glm::vec2(480, 600));
    ASSERT_FALSE(stage.Ui().Contains(stage["GamePanel/window"].node, FreeHead(stage)));

    const auto place = [&] { return TheView(stage).node.Layout().position; };
    const glm::vec2 before = place();
    TheView(stage).PointOut(*TheMatch(stage).TryGetHintLine());
    // Read in the same frame: the board must glide to the arrow, not jump there.
    EXPECT_EQ(place(), before) << "he loses his place";
    stage.Run(0.1);
    // Pressed while the board is still gliding. From here on the finger has it, so a slide of 30
    // may move it by less than 30 and the glide may not go on underneath.
    stage.Press(middle);
    const glm::vec2 held = place();
    EXPECT_NE(held, before);
    stage.Slide(middle + glm::vec2(0, 30), 0.4).Lift();
    EXPECT_LT(glm::distance(place(), held), 30) << "his finger does not have it";

    // The second round shows that the first glow does not linger. The tap lands only if the hint
    // has really brought its arrow into the window.
    for (int hint = 0, all = LinesLeft(stage); hint < 2; ++hint) {
        stage.Tap("GamePanel/hint").Run(0.3);
        EXPECT_EQ(glowing(), 1);
        stage.Tap(FreeHead(stage));
        EXPECT_EQ(LinesLeft(stage), --all);
    }
}

TEST(Arrows, AnEraserThatTimeOvertakesIsThereAfterTheRevival) {
    GameStage stage;
    BeginAt(stage.LogInAs(Rich), 5);
    UseItem(stage, "橡皮擦");
    LetTimeRunOut(stage);
    Revive(stage);
    const int32_t blocked = BlockedLine(stage);
    // The item is tapped directly, without UseItem as before, so the eraser at work here is the
    // one that was left when the time ran out.
    stage.Tap("橡皮擦").Tap(HeadOf(stage, blocked));
    EXPECT_FALSE(TheMatch(stage).CurrentBoard()->TryGetLine(blocked));
}

TEST(Arrows, AnEraserHasEveryArrowInReachAndWaitsForATapOnOne) {
    GameStage stage;
    BeginAt(stage.LogInAs(Rich), 5);
    const int32_t blocked = BlockedLine(stage);
    const glm::vec2 middle = stage.Middle("GamePanel/window");
    // Moves the blocked arrow out of the window first, so that the taps below can reach it only if
    // the eraser brings the whole board back.
    stage.Drag(middle, middle + glm::sign(HeadOf(stage, blocked) - middle) * glm::vec2(480, 600));
    ASSERT_FALSE(stage.Ui().Contains(stage["GamePanel/window"].node, HeadOf(stage, blocked)));
    UseItem(stage, "橡皮擦");
    // One short of the cell's corner: still the arrow's cell, but beside its drawn shape. Such a
    // tap must leave the arrow and keep the eraser waiting, as the next tap shows.
    const glm::vec2 cornerOfItsCell(TheView(stage).Layout().CellSize / 2 - 1);
    stage.Tap(HeadOf(stage, blocked) + cornerOfItsCell);
    EXPECT_TRUE(TheMatch(stage).CurrentBoard()->TryGetLine(blocked));
    stage.Tap(HeadOf(stage, blocked));
    EXPECT_FALSE(TheMatch(stage).CurrentBoard()->TryGetLine(blocked));
}

TEST(Arrows, RandomTapsItemsAndRestartsInMidMotionLeaveABoardThatCanBeWon) {
    GameStage stage;
    stage.LogInAs(Rich);
    DifficultyOf(12).initialLife = 4;
    BeginAt(stage, 12);
    ArrowMatchManager& match = TheMatch(stage);
    // A fixed seed makes the same run each time, so a failure can be repeated.
    Random random(5);
    for (int step = 0; step < 900; ++step) {
        const glm::vec2 anywhere =
            stage.Middle("GamePanel/window") + glm::vec2(random.Real(-450, 450), random.Real(-550, 550));
        // Sorts the steps by size: below 1 restarts, up to 7 uses an item, 8 and 9 change the
        // screen's shape, up to 34 taps a free arrow, up to 69 taps anywhere, and the rest lets a
        // frame pass.
        const int choice = random.Range(100);
        // A failure is handled before the rest, since a failed round takes no further moves. A
        // board with fewer than four lines is replaced, which keeps the run from ending in a win.
        // The board is tested before its lines are counted because it can be absent while a new
        // one is made.
        if (match.CurrentGameProgress().IsFailed)
            EventCenter::Trigger(RoundEvents::ReviveLife);
        else if (choice < 1 || (match.CurrentBoard() && LinesLeft(stage) < 4))
            EventCenter::Trigger(MyEventType::GameStart);
        else if (choice < 8)
            match.OnItemUsedByKey(std::array{"橡皮擦", "指南针", "冻结"}[choice % 3]);
        else if (choice < 10)
            stage.Resize(choice == 8 ? glm::ivec2(1080, 2400) : glm::ivec2(1080, 1920));
        else if (choice < 70 && match.TakesTaps())
            stage.Tap(choice < 35 ? FreeHead(stage) : anywhere);
        stage.Frame();
    }
    // The last step may have used up the lives, and the board has to be playable for the win
    // below. The three seconds after it let moving arrows come to rest.
    EventCenter::Trigger(RoundEvents::ReviveLife);
    stage.Run(3);
    EXPECT_EQ(TheView(stage).ExitingCount(), 0u);
    // One view for each line in the rules: none left over from an old board and none missing.
    EXPECT_EQ(std::ssize(TheView(stage).ActiveLineViews()), LinesLeft(stage));
    for (const auto& [id, line] : TheView(stage).ActiveLineViews())
        EXPECT_EQ(line.Now(), RuntimeLineView::State::Static);
    Win(stage, [&] { SendOff(stage); });
    EXPECT_EQ(stage.log.Count(Severity::Warning, "MatchArrow."), 0u);
}

TEST(Workbench, PlaysABoardByItsButtons) {
    GameStage stage;
    stage.LogInAs(Rich);
    Node& canvas = stage.App().world.Scene().AddChild("canvas", Node::Shape::Rectangle);
    canvas.Add<Canvas>().SetOrder(9000);
    stage.App().Service<Templates>().Screen("MatchArrow/ArrowWorkbench")->Instantiate(canvas);
    stage.Tap("StartButton");
    // Generates the workbench's board a second time. This relies on the default config giving the
    // same board on each call, so a change to either side makes the taps miss.
    const GeneratedBoard same = ArrowBoardGenerator::Generate({});
    for (const int32_t lineId : same.report.SolveOrder) {
        // Taps the tail and not the head, as a click on a cell counts for the whole line lying on
        // it.
        const Cell tail = same.board.TryGetLine(lineId)->Tail();
        stage.Tap(fmt::format("Cell_{}_{}", tail.x, tail.y));
    }
    EXPECT_TRUE(stage["Status"].Text().ends_with("恭喜过关"));
}

TEST(Workbench, BringsItsScreenToABareObject) {
    GameStage stage;
    stage.See("LoginPanel");
    // The node has no canvas and no children, so the start button tapped below must come from the
    // component itself.
    stage.App()
        .Service<Templates>()
        .Parse("<Node><ArrowEliminateTempView/></Node>", "test")
        ->Instantiate(stage.App().world.Scene());
    stage.Tap("StartButton").See("Cell_0_0");
}

TEST(Workbench, WaitsUntilItIsAskedWhereItShallNotBeginByItself) {
    GameStage stage;
    stage.See("LoginPanel");
    Node& canvas = stage.App().world.Scene().AddChild("canvas", Node::Shape::Rectangle);
    canvas.Add<Canvas>().SetOrder(9000);
    // With buildOnStart off the component must not add its own start button, neither before nor
    // after the begin button calls StartGame by name.
    stage.App()
        .Service<Templates>()
        .Parse(
            "<ArrowEliminateTempView buildOnStart='false' anchor='fill'><Button name='begin' width='200' height='200' "
            "click='StartGame'/></ArrowEliminateTempView>",
            "test")
        ->Instantiate(canvas);
    stage.See("begin");
    EXPECT_FALSE(stage.Has("StartButton"));
    stage.Tap("begin").See("Cell_0_0");
    EXPECT_FALSE(stage.Has("StartButton"));
}

}  // namespace
}  // namespace MatchArrow
