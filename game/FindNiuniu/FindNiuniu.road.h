/*
 * Steps shared by the journey, the tests and the benchmark. They read the answer from the running
 * game's board, but act on it through taps on the view's cells, so input and view take part.
 */
#pragma once
#include "FindNiuniu/FindNiuniuManager.h"
#include "FindNiuniu/View/CowBoardView.h"
#include "MiniGames/MiniGames.road.h"

namespace FindNiuniu::Road {
using namespace MiniGames::Road;

inline constexpr const char* Pasture = "FindNiuniu";

inline FindNiuniuManager& TheGame() {
    return *Application::Current().world.First<FindNiuniuManager>();
}

inline glm::vec2 Cell(Player& player, int index) {
    return player.Middle(Application::Current().world.First<CowBoardView>()->Cell(index).node);
}

// Those that are not revealed yet, with a cow or without.
inline Cells Hidden(bool withCow) {
    const CowBoard& board = *TheGame().Board();
    Cells cells;
    for (int cell = 0; cell < board.CellCount(); ++cell)
        if (!board.IsRevealed(cell) && board.Answer[cell] == withCow) cells.push_back(cell);
    return cells;
}

inline void Reveal(Player& player, int index) {
    // Two quick taps on one cell open it; settling first keeps earlier taps out of the pair.
    player.Settle().Tap(Cell(player, index)).Tap(Cell(player, index));
}

inline void FindCows(Player& player) {
    // Hidden hands over its own list, which stays whole while cows are being opened.
    for (const int cow : Hidden(true)) Reveal(player, cow);
}

inline void LoseAllLives(Player& player) {
    // The list is asked for anew each time, because an opened cell costs no second life.
    for (int lives = TheGame().LifeLeft(); lives > 0; --lives) Reveal(player, Hidden(false).front());
    player.See("FailPanel2");
}

}  // namespace FindNiuniu::Road
