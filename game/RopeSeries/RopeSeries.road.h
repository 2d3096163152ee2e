/*
 * Gives the pier's tests their shared steps: finding its published levels, going there over the
 * map and waiting for a board.
 */
#pragma once
#include "DadaZARA.Scene/Ropes.road.h"
#include "MiniGames/MiniGames.road.h"

namespace RopeSeries::Road {
using namespace DadaZARA::RopeRoad;

inline constexpr const char* Pier = "绳结码头";

inline DadaZARA::RopePublishedLevels& Levels(Tour::Player& player) {
    return Host(player).published;
}

inline void GoToPier(Tour::Player& player) {
    MainGame::MapRoad::TapHouse(player, Pier);
    player.AwaitScene(Pier);
}

// The number alone is not enough: loading and building must be over too. An edited board is
// awaited as 0.
inline void AwaitLevel(Tour::Player& player, int number) {
    player.Await(fmt::format("level {} stands", number), [&] {
        return Levels(player).CurrentPublishedNumber() == number && !Levels(player).IsPublishedLoading() &&
               !Host(player).Session()->IsBusy();
    });
    player.Frame();
}

}  // namespace RopeSeries::Road
