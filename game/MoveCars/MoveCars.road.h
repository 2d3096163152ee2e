/*
 * Helpers that play the car park by way of its own rules: the solver reads the live board, and its
 * answer is tapped car by car.
 */
#pragma once
#include "MiniGames/MiniGames.road.h"
#include "MoveCars/DrawBoard.h"
#include "MoveCars/Rules/Solver.h"

namespace MoveCars::Road {
using namespace MiniGames::Road;

inline constexpr const char* Station = "中央车站";

inline DrawBoard& TheBoard(Player& player) {
    return *player.App().world.First<DrawBoard>();
}

inline void AwaitCars(Player& player) {
    player.Await("the cars are there", [&] { return TheBoard(player).TakesTaps(); });
}

inline void TapCar(Player& player, int index) {
    player.Tap(TheBoard(player).GetCar(index)->node);
}

// Taps the solver's answer, until no more than `left` cars are there.
inline void DriveOut(Player& player, int left = 0) {
    AwaitCars(player);
    // Solved once, before the first tap: the taps are car indices, which stay the same after
    // others have left, and hold in this order.
    const Solution solution = TrySolveBoard(TheBoard(player).Cars());
    player.Check(static_cast<bool>(solution), "the lot can be cleared");
    for (const int car : solution.taps)
        if (TheBoard(player).CurrentCarCount() > left) TapCar(player, car);
}

}  // namespace MoveCars::Road
