/*
 * Tests golf's courses, ball, touch controls and camera in the running game. Links logs in and
 * enters with a fixed seed, and must exist before the helpers reach for the round, the ball or the
 * terrain. The tests of the ball mostly go past the interface: DragAt sets it down, and Fly
 * launches it and steps the physics until it rests. Those of controls and camera use touches and
 * whole frames, so they also cover timing.
 */
#include "Golf/Golf.road.h"

#include "GameStage/Senses.h"
#include "Golf/View/Island.h"

namespace Golf {
namespace {
using namespace Road;

struct Links : GameStage {
    Links() {
        LogInAs(Returning);
        GoToLinks(*this, 3);
    }
};

// A vector of length 1, with yaw clockwise from Forward and pitch upwards from the ground: 90 and
// 0 give positive x.
glm::vec3 Direction(float yaw, float pitch) {
    return FromYaw(yaw) * std::cos(glm::radians(pitch)) + Up * std::sin(glm::radians(pitch));
}

// Plays a shot without the rest of the game, looking at every step. Gives the seconds until the ball rests.
double Fly(glm::vec3 velocity) {
    World& world = Application::Current().world;
    const Terrain& terrain = The<Terrain>();
    Ball& ball = TheBall();
    const glm::vec3 hole = TheRound().HoleWorldPos();
    ball.QueueLaunch(velocity);
    int steps = 0;
    // The ball is asked whether it rests only after a step, as it may still count as stationary
    // while the launch is merely queued.
    do {
        world.RunPhysicsSteps(World::PhysicsStep);
        world.RunUpdates();
        const glm::vec3 place = ball.Body().Position();
        // In the cup a ball may lie below the terrain's ground, but only within 0.7 of the middle
        // and less than 1 below the hole.
        const bool isInCup = glm::length(Level(place - hole)) < 0.7f && place.y > hole.y - 1;
        if (place.y < terrain.GroundAt(place).y && !isInCup) {
            ADD_FAILURE() << "under the ground at " << place.x << " " << place.z;
            // The limit of 3000 steps ends the loop for a ball that never comes to rest.
            break;
        }
    } while (!ball.IsStationary() && ++steps < 3000);
    return steps * World::PhysicsStep;
}

// Also used just to set the ball down. The drag tells the surface: 0.05 on the green, 0.2 on
// grass, 3 in sand, and 0 when the ball hangs too high to touch any.
float DragAt(glm::vec3 place, float height = 0.19f) {
    TheBall().ResetBall(The<Terrain>().GroundAt(place) + Up * height);
    return TheBall().GetSurfaceDragPreset().drag;
}

TEST(Golf, AHundredCoursesAreLaidOutAndEveryFullShotOnThemEndsAboveTheGround) {
    Links links;
    const TerrainData& land = *The<Terrain>().Data();
    const auto count = [&] {
        return std::ranges::count(land.GetHoles({0, 0}, {256, 256}).values, TerrainData::Cell::Hole);
    };
    // A fixed seed, so that a failing shot fails again in the next run.
    Random random(1);
    std::vector<double> seconds;
    for (int course = 0; course < 100; ++course) {
        SCOPED_TRACE(course);
        TheRound().currentDifficulty = static_cast<Difficulty>(course % 3);
        TheRound().RestartGame();
        ASSERT_TRUE(TheRound().IsLaidOut());
        const glm::vec3 tee = TheRound().TeeWorldPos(), hole = TheRound().HoleWorldPos();
        const DistanceBand band = GetDistanceRatioForDifficulty(TheRound().currentDifficulty);
        // The distance may miss the band by 2: a minRatio of 0.5 asks for more than 212.15 - 2 =
        // 210.15.
        EXPECT_GT(glm::distance(tee, hole), band.minRatio * 424.3f - 2);
        EXPECT_LT(glm::distance(tee, hole), band.maxRatio * 424.3f + 2);
        // One cup is four open cells. More would mean that the hole of an earlier course was left
        // open.
        EXPECT_EQ(count(), 4);
        EXPECT_EQ(DragAt(tee), 0.2f) << "the tee is on grass";
        for (const float side : {0, 90, 180, 270}) EXPECT_EQ(DragAt(hole + FromYaw(side) * 1.6f), 0.05f) << "a green";

        // Only the first shot starts at the tee; the other three go on from wherever the ball has
        // ended up. The flattest and the steepest pitch are part of every course.
        TheBall().ResetBall(tee + Up * 0.3f);
        for (const float pitch : {0.0f, random.Real(0, 70), random.Real(0, 70), 70.0f})
            seconds.push_back(Fly(Direction(random.Real(0, 360), pitch) * 30.0f));
    }
    // Sorted for the median and the longest of the 400 shots.
    std::ranges::sort(seconds);
    EXPECT_LT(seconds[seconds.size() / 2], 8);
    EXPECT_LT(seconds.back(), 18);
    EXPECT_EQ(links.log.Count(Severity::Warning, "[GolfManager]"), 0u);
}

TEST(Golf, TheCupTakesAPuttFromEverySideButNotADrive) {
    Links links;
    // The ball starts on the far side from where it is sent: with side 90 it lies at smaller x
    // than the hole and rolls towards positive x. Each try has a new round, so GameOver can only
    // come from this putt.
    const auto drops = [&](float side, float distance, float power) {
        TheRound().RestartGame();
        DragAt(TheRound().HoleWorldPos() - FromYaw(side) * distance);
        EXPECT_LT(Fly(FromYaw(side) * power), 15);
        return TheRound().GameOver();
    };
    for (float side = 0; side < 360; side += 22.5f) {
        EXPECT_TRUE(drops(side, 3, 6.5f)) << side;
        EXPECT_FALSE(drops(side, 3, 30)) << side;
    }
    const Senses senses(links);
    ASSERT_TRUE(drops(10, 3, 6.5f));
    EXPECT_TRUE(senses.Times("golfPutt") == 1 && senses.Times("golfCup") == 1);
    // The ball still lies in the cup from the putt above; the check in Fly does the testing here.
    EXPECT_LT(Fly(Direction(80, 5) * 30.0f), 15) << "not even out of the cup does a ball get under the ground";
}

TEST(Golf, NoPuttComesToRestHangingOverTheCup) {
    Links links;
    constexpr float CupRadius = 0.7f, Away = 2;
    for (float power = 3.3f; power < 4; power += 0.007f) {  // enough to reach the cup, hardly to drop
        TheRound().RestartGame();
        // Powers 0.007 apart turn the direction by 5000 * 0.007 = 35 degrees, so the hundred or so
        // putts come from all around the cup.
        const glm::vec3 hole = TheRound().HoleWorldPos(), way = FromYaw(5000 * power);
        DragAt(hole - way * Away);
        Fly(way * power);
        // Either it dropped, or its middle rests outside the rim.
        EXPECT_TRUE(TheRound().GameOver() || glm::length(Level(BallPlace() - hole)) > CupRadius) << power;
    }
}

TEST(Golf, TheViewDoesNotLeapAsTheBallDrops) {
    Links links;
    const Node& camera = The<CamCtrl>().node;
    int dropped = 0;
    for (float power = 4.9f; power < 5.45f; power += 0.1f) {  // hardly enough: it falls at the near rim
        TheRound().RestartGame();
        const glm::vec3 hole = TheRound().HoleWorldPos(), way = *Heading(hole - BallPlace());
        DragAt(hole - way * 3.0f);
        links.Run(2);
        TheBall().QueueLaunch(way * power);
        float height = camera.Position().y, leap = 0;  // in one frame
        links.RunUntil(
            [&] {
                // The condition only serves to look at each frame. exchange hands out the last
                // height while storing the new one, and the false after the comma lets the run
                // last its full 2 seconds.
                const float before = std::exchange(height, camera.Position().y);
                return leap = std::max(leap, std::abs(height - before)), false;
            },
            2);
        EXPECT_LT(leap, 0.2f) << power;
        dropped += TheRound().GameOver();
    }
    // Unless some of the putts drop, the loop has shown nothing about the view during a fall.
    EXPECT_GT(dropped, 2);
}

TEST(Golf, SandBrakesAndABallThatIsLostComesBackWithItsShotCounted) {
    Links links;
    const glm::vec3 bunker(146, 0, 69), fairway(122, 0, 54);
    EXPECT_EQ(DragAt(fairway, 3), 0);
    // The same push of 9 along x must carry 0.5 to 3.5 in the sand and 6 to 12 on the fairway.
    for (const auto& [from, drag, least, most] : {std::tuple(bunker, 3.0f, 0.5f, 3.5f), {fairway, 0.2f, 6.0f, 12.0f}}) {
        EXPECT_EQ(DragAt(from, 0.2f), drag);
        Fly({9, 0, 0});
        EXPECT_GT(BallPlace().x - from.x, least);
        EXPECT_LT(BallPlace().x - from.x, most);
    }

    const std::pair<glm::vec3, float> intoLakeAndOpenSea[] = {{{168, 0, 106}, 0}, {{244, 0, 126}, 90}};
    for (const auto& [from, yaw] : intoLakeAndOpenSea) {
        DragAt(from);
        // Taken once the ball has been set down, since it must come back to exactly this place.
        const glm::vec3 before = BallPlace();
        const int shots = TheRound().ShotCount();
        Fly(Direction(yaw, 45) * (yaw == 0 ? 20.0f : 30.0f));
        EXPECT_EQ(BallPlace(), before) << yaw;
        EXPECT_EQ(TheRound().ShotCount(), shots + 1);
    }
}

TEST(Golf, OnlyAReleaseAfterADragOffTheButtonsShoots) {
    Links links;
    const glm::vec3 view = ForwardOf(The<CamCtrl>().node);
    links.Press("action").Slide(links.Middle("GamePanel")).Lift().Run(0.5);
    EXPECT_LT(glm::distance(ForwardOf(The<CamCtrl>().node), view), 0.001f) << "a drag from the button turns nothing";

    links.Tap("action");
    Swipe(links, {500, -800});
    links.Run(0.5);
    // The 500 pixels sideways turn the aim by 20 degrees. The 800 upwards would be 800 * 0.15 =
    // 120 degrees, but the pitch stops at 70.
    EXPECT_LT(glm::distance(TheBall().GetLaunchDirection(), Direction(YawOf(view) + 20, 70)), 0.001f);
    EXPECT_LT(glm::distance(ForwardOf(The<CamCtrl>().node), view), 0.001f) << "the view is locked";

    links.Tap("action").Tap(links.Middle("GamePanel")).Run(0.2);
    EXPECT_EQ(TheRound().ShotCount(), 0) << "a tap is no shot";
    // Pull leaves finger 0 down. Finger 1 then presses home and slides off it, and both lift;
    // neither that nor the same slide with a single finger may shoot.
    Pull(links, {0, 900});
    links.Press("home", 1).Slide(links.Middle("GamePanel"), 0.1, 1).Lift(0).Lift(1).Run(0.2);
    links.Press("home").Slide(links.Middle("GamePanel")).Lift().Run(0.2);
    EXPECT_EQ(TheRound().ShotCount(), 0) << "the end of a press on a button is no release";
    float speed = 0;
    // Read at the launch itself, before drag can slow the ball.
    TheBall().OnBallLaunched.Add({&TheBall(), [&] { speed = glm::length(TheBall().Body().Velocity()); }});
    // The tap that did nothing before now shoots, because a pull has come in between. Its 900
    // pixels would be 5 + 900 * 0.06 = 59, held at 30.
    links.Tap(links.Middle("GamePanel")).Run(0.2);
    EXPECT_EQ(TheRound().ShotCount(), 1);
    EXPECT_NEAR(speed, 30, 0.001f) << "the most that there is, however far one drags";
}

TEST(Golf, ADragMayBeginOnTheWords) {
    Links links;
    const glm::vec3 view = ForwardOf(The<CamCtrl>().node);
    const glm::vec2 place = links.Middle("howTo");
    links.Press(place).Slide(place - glm::vec2(200, 0)).Lift().Run(0.5);
    EXPECT_GT(glm::distance(ForwardOf(The<CamCtrl>().node), view), 0.01f);
}

TEST(Golf, TheCameraKeepsItsHeightsAndComesBackBehindTheBallFacingTheHole) {
    Links links;
    const CamCtrl& camera = The<CamCtrl>();
    for (const auto& [way, height] : {std::pair(900, 20.0f), {-900, 4.0f}}) {
        // Swiped twice, to be sure of meeting the end of the range.
        for (int again = 0; again < 2; ++again) Swipe(links, {0, way});
        links.Run(2);
        EXPECT_NEAR(camera.node.Position().y - BallPlace().y, height, 0.01f);
    }
    LookTowards(links, Forward);
    Aim(links, {30, 8});
    DrawBack(links, {30, 8});
    links.Lift().Run(0.7);
    EXPECT_EQ(camera.Mode(), CameraMode::Follow);
    // The button is still away 1.4 s after the ball rests and is back at 1.6 s, so the camera's
    // return has to end between the two.
    links.Await("rest", [] { return TheBall().IsStationary(); }).Run(1.4);
    EXPECT_FALSE(links.Has("action"));
    links.Run(0.2);
    EXPECT_TRUE(links.Has("action"));
    EXPECT_LT(glm::distance(*Heading(ForwardOf(camera.node)), *Heading(TheRound().HoleWorldPos() - BallPlace())),
              0.01f);
}

TEST(Golf, TheCameraStopsBeforeAWallAndTurnsLateAndSlowlyWithABallOffItsLine) {
    Links links;
    const Node& camera = The<CamCtrl>().node;
    const glm::vec3 ahead = *Heading(ForwardOf(camera));
    Node& wall = links.App().world.Scene().AddChild("wall");
    // The wall's middle is 3.5 behind the ball, and the camera has to stop at 2.96, on the ball's
    // side of it.
    wall.SetPosition(BallPlace() - ahead * 3.5f + Up * 2.0f);
    wall.SetRotation(glm::angleAxis(glm::radians(YawOf(ahead)), Up));
    wall.Add<BoxCollider>();
    links.Run(2);
    EXPECT_NEAR(glm::length(Level(camera.Position() - BallPlace())), 2.96f, 0.02f);
    Destroy(wall);

    // High up and without gravity the ball flies level, so only SetVelocity below changes its
    // line.
    TheBall().Body().useGravity = false;
    TheBall().ResetBall({150, 80, 150});
    TheBall().QueueLaunch(Forward);
    links.Run(3);
    TheBall().Body().SetVelocity({0.5f, 0, 0});
    // The times add up: still 0 degrees 1.9 s after the ball turns, about 38 at 3.5 s and the full
    // 90 at 7.5 s.
    for (const auto& [seconds, yaw] : {std::pair(1.9, 0.0f), {1.6, 38.0f}, {4.0, 90.0f}}) {
        links.Run(seconds);
        EXPECT_NEAR(YawOf(ForwardOf(camera)), yaw, 3);
    }
}

TEST(Golf, TheWayHomeIsOpenAfterAHoleAndWithoutACourse) {
    Links links;
    TheRound().OnBallInHole();
    links.See("GameOverPanel/restart");
    GoHome(links, "GamePanel");

    GoToLinks(links, 3);
    // Asking for ground at least 100 high leaves no place for a course, so the round begins
    // without one.
    TheRound().course.minWorldHeight = 100;
    TheRound().RestartGame();
    links.Run(0.5);
    EXPECT_FALSE(links.Has("action") || links.Has("holeTip"));
    GoHome(links, "GamePanel");
}

}  // namespace
}  // namespace Golf
