/*
 * Helpers with which a scripted player or a test plays the diner through its manager: they wait
 * for the board, find a pair and tap its tiles.
 */
#pragma once
#include "LianLianKan/LianLianKanManager.h"
#include "MiniGames/MiniGames.road.h"

namespace LianLianKan::Road {
using namespace MiniGames::Road;

inline constexpr const char* Diner = "快餐店";

inline LianLianKanManager& TheGame() {
    return *LianLianKanManager::Instance();
}

inline size_t TilesLeft() {
    return TheGame().Board().Live().size();
}

inline void AwaitTiles(Player& player) {
    player.Await("the board takes taps", [] { return TheGame().TakesTaps(); });
}

inline void TapTile(Player& player, Coordinate at) {
    player.Tap(TheGame().TryGetCell(at)->node);
}

// Links the first pair that there is, until no more than `left` tiles are there.
inline void LinkPairs(Player& player, size_t left = 0) {
    for (size_t before = TilesLeft(); before > left; before -= 2) {
        // Taps are refused while the last link is shown, and a board without a pair is shuffled at
        // its end. Waiting first therefore also gives the pair below its value.
        AwaitTiles(player);
        const auto [first, second] = TheGame().TryGetHintPair().value();
        TapTile(player, first);
        TapTile(player, second);
        player.CheckEqual(TilesLeft(), before - 2, "tiles after a link");
    }
}

}  // namespace LianLianKan::Road
