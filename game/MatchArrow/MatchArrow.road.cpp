/*
 * Plays one long tour through the arrow game, checking numbers and taking pictures on the way. The
 * first level is won by following the guiding hand, the second is paused, timed out, restarted and
 * won, and level 45 then goes through zooming, a hint, the items, lost lives and two revivals. The
 * helpers pass nothing to each other but the state of the running round, so their order counts:
 * looking, asking for a hint and using the items must leave three lives for the step that loses
 * them.
 */
#include "MatchArrow/MatchArrow.road.h"

using namespace MatchArrow;
using namespace MatchArrow::Road;

namespace {
void FollowTheHand(Tour::Player& player) {
    for (int step = 0; step < LevelGuide::MAX_HINT_STEPS; ++step) {
        AwaitHand(player, "an arrow").Run(0.6);
        if (step == 0) player.Picture("guide");
        // Counted before the tap, because a move takes its line off the board at once while the
        // picture of it is still sliding out.
        const int before = LinesLeft(player);
        player.TapNow(HandTarget());
        player.CheckEqual(LinesLeft(player), before - 1, "arrows after the hand's tap");
        player.Run(0.1);
    }
    player.Picture("sliding");
    player.Check(!MiniGameGuide::IsShowing(), "the hand goes after three arrows");
}

void LookCloser(Tour::Player& player) {
    const MatchArrowBoardView& view = TheView(player);
    const int before = LinesLeft(player);
    const glm::vec2 home = view.node.Layout().position;
    Pinch(player, 200, 360);
    // The fingers go from 200 to 360 apart, and 360 / 200 = 1.8.
    player.Check(std::abs(view.GetCurrentViewScale() - 1.8f) < 0.1f, "the board follows a pinch");
    player.DragBy("GamePanel/window", {240, -300}).Picture("zoomed");
    // The finger travels about 384, the length of (240, -300), so 250 leaves room for the stretch
    // a drag loses before it starts.
    player.Check(glm::distance(view.node.Layout().position, home) > 250, "the board follows a drag");
    player.DragBy("GamePanel/window", {-240, 300}).DragBy("GamePanel/zoom", {-600, 0});
    player.CheckEqual(view.GetCurrentViewScale(), 1.0f, "the scale with the slider at its start");

    // The arrow pressed is a blocked one, so if the long press counted as a tap it would cost a
    // life and the check below would see it.
    player.Press(HeadOf(player, BlockedLine(player))).Run(0.5);
    player.Picture("preview").Lift();
    player.Check(LinesLeft(player) == before && Lives(player) == 3, "looking is no move");
}

void AskForAHint(Tour::Player& player) {
    // Read before the button is tapped. The board does not change in between, so the same search
    // gives the same line again.
    const int32_t free = *TheMatch(player).TryGetHintLine();
    player.Tap("GamePanel/hint").Picture("hint");
    player.Check(TheView(player).ActiveLineViews().at(free).IsHighlighted(), "an arrow that can leave glows");
    player.Tap(HeadOf(player, free));
}

void UseEveryItem(Tour::Player& player) {
    UseItem(player, "指南针");
    player.Picture("compass");
    // Chosen before the eraser is in hand. An ordinary tap on this line would be answered with
    // Blocked and leave it where it is.
    const int32_t blocked = BlockedLine(player);
    UseItem(player, "橡皮擦");
    player.Run(0.3);
    player.Picture("eraser").Tap(HeadOf(player, blocked));
    player.Check(!TheMatch(player).CurrentBoard()->TryGetLine(blocked) && Lives(player) == 3,
                 "a blocked arrow is erased");
    const float before = SecondsLeft(player);
    UseItem(player, "冻结");
    // The item gives thirty seconds, and the two missing here allow for the time that runs while
    // it is used.
    player.Check(SecondsLeft(player) > before + 28, "half a minute more");
}

// Needs three lives at the start. A blocked move leaves the board as it was, so each pass bumps
// the same line again.
void LoseAllLives(Tour::Player& player) {
    for (int life = 3; life > 0; --life) {
        player.CheckEqual(Lives(player), life, "lives");
        player.Tap(HeadOf(player, BlockedLine(player))).Run(0.15);
        if (life == 2) player.Picture("bump");
    }
    player.See("FailPanel2");
}
}  // namespace

ROAD("match-arrow") {
    player.LogInAs(Rich);
    Arrange(player, Mall, 1);
    GoToVenue(player, Mall);
    player.Picture("start");
    StartRound(player);
    FollowTheHand(player);
    Win(player, [&] { SendOff(player); });
    player.Picture("win");

    NextLevel(player);
    AwaitArrows(player);
    player.Run(0.3);
    player.Check(!MiniGameGuide::IsShowing(), "no hand on the second level");
    Pause(player);
    // Read after the pause has begun, so that three more seconds must leave exactly this number.
    const float paused = SecondsLeft(player);
    player.Run(3);
    player.CheckEqual(SecondsLeft(player), paused, "the clock in a pause");
    Resume(player);
    LetTimeRunOut(player);
    GiveUpAndRestart(player);
    Win(player, [&] { SendOff(player); });
    GoHome(player, "WinPanel");

    Arrange(player, Mall, 45);
    GoToVenue(player, Mall);
    player.Tap("图鉴").Picture("collection").Tap("CollectionPanel/close");
    StartRound(player);
    player.Run(0.3);
    player.Picture("growing");
    AwaitArrows(player);
    player.Picture("level-45");
    LookCloser(player);
    AskForAHint(player);
    UseEveryItem(player);
    LoseAllLives(player);
    player.Picture("no-lives");
    Revive(player, "FailPanel2");
    player.CheckEqual(Lives(player), 3, "lives after the revival");
    // Stops at 40 lines, which keeps the round unfinished for the clock to end and gives a count
    // by which the board is known again after the revival.
    SendOff(player, 40);
    player.Picture("clearing");
    LetTimeRunOut(player);
    Revive(player);
    player.Check(SecondsLeft(player) > 28 && LinesLeft(player) == 40, "the same board with half a minute");
    Win(player, [&] {
        SendOff(player);
        // The rules are done with the last line before its view has left, so the picture waits for
        // the views.
        player.Await("the last arrow is out", [&] { return TheView(player).ExitingCount() == 0; }).Run(0.4);
        player.Picture("cleared");
    });
    GoHome(player, "WinPanel");
}
