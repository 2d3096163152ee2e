/*
 * Plays the diner from log-in on and takes pictures on the way. Level 1 is played with the guide's
 * hand, the next one with a pause, a loss and a revival, level 24 with the collection and the
 * items, and level 40 to a loss, a restart and the way home from the pause panel. The steps share
 * one running game, so each relies on the screen that the step before has left.
 */
#include "LianLianKan/LianLianKan.road.h"

using namespace LianLianKan;
using namespace LianLianKan::Road;

namespace {
void FollowTheHand(Player& player) {
    const size_t before = TilesLeft();
    // Two taps to a pair; the six tiles checked below stand for a MAX_HINT_STEPS of 3.
    for (int tap = 0; tap < 2 * LevelGuide::MAX_HINT_STEPS; ++tap) {
        AwaitHand(player, "a tile").Run(0.6);
        if (tap == 1) player.Picture("guide");
        player.Tap(player.Middle(HandTarget())).Run(0.1);
    }
    player.Run(0.6);
    player.CheckEqual(TilesLeft(), before - 6, "tiles after the hand's taps");
    player.Check(!MiniGameGuide::IsShowing(), "the hand goes after three pairs");
}

void UseEveryItem(Player& player) {
    const size_t before = TilesLeft();
    UseItem(player, "提示");
    player.Picture("hint").CheckEqual(player.All("hinted").size(), 2u, "marks of the hint");
    // The hint's picture comes first, since the bomb takes the pair that the hint marks and so
    // ends the hint.
    UseItem(player, "炸弹");
    player.Run(0.08);
    player.Picture("link").CheckEqual(TilesLeft(), before - 2, "tiles after the bomb");
    // A copy, since the shuffle changes the manager's own board.
    const Tiles unshuffled = TheGame().Board();
    UseItem(player, "洗牌");
    const auto hasChanged = [&](Coordinate at) { return unshuffled.At(at) != TheGame().Board().At(at); };
    player.Check(std::ranges::any_of(unshuffled.Live(), hasChanged), "the faces have moved");
}
}  // namespace

ROAD("lian-lian-kan") {
    player.LogInAs(Rich);
    Arrange(player, Diner, 1);
    GoToVenue(player, Diner);
    player.Picture("start");
    StartRound(player);
    FollowTheHand(player);
    Win(player, [&] { LinkPairs(player); });
    player.Picture("win");

    NextLevel(player);
    player.Run(0.8);
    player.Check(!MiniGameGuide::IsShowing(), "no hand on the second level");
    Pause(player);
    const float left = TheGame().GetCountdownRemainingSeconds();
    player.Run(2);
    player.CheckEqual(TheGame().GetCountdownRemainingSeconds(), left, "the time during a pause");
    Resume(player);
    // Eight tiles stay, so that the round is still open when the time runs out.
    LinkPairs(player, 8);
    LetTimeRunOut(player);
    player.Picture("lost");
    Revive(player);
    Win(player, [&] { LinkPairs(player); });
    GoHome(player, "WinPanel");

    Arrange(player, Diner, 24);
    GoToVenue(player, Diner);
    player.Tap("图鉴").Picture("collection").Tap("CollectionPanel/close");
    StartRound(player);
    UseEveryItem(player);
    Win(player, [&] { LinkPairs(player); });

    Arrange(player, Diner, 40);
    PayForRound(player, "WinPanel", "next");
    player.Run(1);
    player.Picture("rush-hour");
    LetTimeRunOut(player);
    GiveUpAndRestart(player);
    Pause(player);
    GoHome(player, "PausePanel");
}
