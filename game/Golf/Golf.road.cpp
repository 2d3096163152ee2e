/*
 * Leads a player through golf by touch, taking pictures and checking the state on the way: a good
 * round, then one that ends over par, then a visit with another seed. The steps build on each
 * other; DriveFromTheTee, for instance, expects its shot to be the first of the round.
 */
#include "Golf/Golf.road.h"

using namespace Golf;
using namespace Golf::Road;

namespace {
void DriveFromTheTee(Player& player) {
    const Shot shot = Advice();
    Aim(player, shot);
    player.Picture("aim");
    DrawBack(player, shot);
    player.Picture("power").Lift().Run(1.6);
    player.Check(!player.Has("action"), "no button while the ball flies");
    player.Picture("flight");
    AwaitRest(player);
    player.Check(TheRound().ShotCount() == 1, "the shot is counted");
}

void HitIntoTheSea(Player& player) {
    const glm::vec3 from = BallPlace();
    // Looks away from the point 150, 150: a ball at x 200, z 150 is played along positive x. The
    // height has no influence, as only x and z make the yaw.
    LookTowards(player, from - glm::vec3(150));
    player.Picture("sea");
    Aim(player, {45, 30});
    DrawBack(player, {45, 30});
    player.Lift();
    AwaitRest(player);
    player.Check(BallPlace() == from, "the ball is back where it was played from");
}
}  // namespace

ROAD("golf") {
    player.LogInAs(Returning);
    GoToLinks(player, 7);
    player.Picture("tee");
    DriveFromTheTee(player);
    player.Picture("approach");
    HoleOut(player);
    player.Run(0.6);
    player.Picture("holed");
    player.Check(TheRound().CurrentScoreResult() < ScoreResult::Fail, "the caddie's round has a score");

    const glm::vec3 firstHole = TheRound().HoleWorldPos();
    player.Tap("GameOverPanel/restart").Gone("GameOverPanel");
    player.Check(TheRound().HoleWorldPos() != firstHole && TheRound().ShotCount() == 0, "another hole begins");
    Swipe(player, {0, 200});
    player.Run(1);
    player.Picture("from-above");
    Swipe(player, {0, -200});
    HitIntoTheSea(player);
    // Power 2 is a pull of (2 - 5) / 0.06 = -50 pixels. With the shot into the sea these make five
    // counted shots before the ball is holed, enough for the round to fail.
    for (int fluffed = 0; fluffed < 4; ++fluffed) Play(player, {0, 2});
    HoleOut(player);
    player.See("失败");
    player.Picture("over-par");
    GoHome(player, "GamePanel");
    player.Picture("map");

    GoToLinks(player, 12);
    player.Picture("another-day");
    GoHome(player, "GamePanel");
}
