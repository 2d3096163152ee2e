/*
 * Plays the car park as a player would: level 1 with the hand leading the taps, the items on level
 * 20, and a crowded level 40 that is left half way. DriveOut supplies the taps that clear a lot,
 * and Win is handed them to end the round.
 */
#include "MoveCars/MoveCars.road.h"

using namespace MoveCars;
using namespace MoveCars::Road;

namespace {
void FollowTheHand(Tour::Player& player) {
    for (int step = 0; step < LevelGuide::MAX_HINT_STEPS; ++step) {
        AwaitHand(player, "a car").Run(0.6);
        if (step == 0) player.Picture("guide");
        // Read before the tap, which has to take exactly one car off: so the hand must point at a
        // car that can leave, not at one that just drives up.
        const int32_t before = TheBoard(player).CurrentCarCount();
        player.Tap(HandTarget());
        player.CheckEqual(TheBoard(player).CurrentCarCount(), before - 1, "cars after the hand's tap");
    }
    player.Run(0.3);
    player.Check(!MiniGameGuide::IsShowing(), "the hand goes after three cars");
}

void UseEveryItem(Tour::Player& player) {
    const DrawBoard& board = TheBoard(player);
    player.Tap("翻转赛车").Picture("item").Tap("noThanks").Gone("UseItemPanel");
    UseItem(player, "翻转赛车");
    player.Run(0.5);
    player.Picture("turning");
    for (int car = 0; car < 3; ++car) {
        // A copy, since `board` is live and the tap changes the direction in place.
        const Direction before = board.Cars()[car].direction;
        TapCar(player, car);
        player.Check(IsReverse(board.Cars()[car].direction, before), "a tapped car turns round");
    }
    player.Gone("reverseMask");

    UseItem(player, "删除赛车");
    // Turned cars stay on the lot, so the three that are missing are those this item took.
    player.CheckEqual(board.CurrentCarCount(), board.TotalCarCount() - 3, "cars after the tow truck");
    player.Run(0.6);
    player.Picture("towing");
    UseItem(player, "刷新赛车");
    player.Run(0.5);
}
}  // namespace

ROAD("move-cars") {
    player.LogInAs(Rich);
    Arrange(player, Station, 1);
    GoToVenue(player, Station);
    player.Picture("start");
    StartRound(player);
    FollowTheHand(player);
    Win(player, [&] { DriveOut(player); });
    player.Picture("win");

    NextLevel(player);
    AwaitCars(player);
    player.Run(0.3);
    player.Check(!MiniGameGuide::IsShowing(), "no hand on the second level");
    Pause(player);
    player.Picture("pause");
    Resume(player);
    Win(player, [&] { DriveOut(player); });
    GoHome(player, "WinPanel");

    Arrange(player, Station, 20);
    GoToVenue(player, Station);
    player.Tap("图鉴").Picture("collection").Tap("CollectionPanel/close");
    StartRound(player);
    AwaitCars(player);
    player.Picture("level-20");
    UseEveryItem(player);
    Win(player, [&] { DriveOut(player); });

    Arrange(player, Station, 40);
    PayForRound(player, "WinPanel", "next");
    // Stops once four cars are out: with 20 cars `left` is 16. A tap that just drives a car up
    // does not count towards it.
    DriveOut(player, TheBoard(player).TotalCarCount() - 4);
    player.Picture("rush-hour");
    Pause(player);
    GoHome(player, "PausePanel");
}
