/*
 * Gives tours and tests short ways to reach the running arrow game, read its state and play it
 * through the screen. Lines are chosen by asking the rules, turned into screen positions through
 * the board's view, and then tapped like a player would. The readers dereference what they find,
 * so the scene must be open, and for questions about lines a board must exist.
 */
#pragma once
#include "MatchArrow/ArrowMatchManager.h"
#include "MatchArrow/View/MatchArrowBoardView.h"
#include "MiniGames/MiniGames.road.h"
#include "ui/Interface.h"

namespace MatchArrow::Road {
using namespace MiniGames::Road;

inline constexpr const char* Mall = "购物中心";

inline ArrowMatchManager& TheMatch(Player& player) {
    return *player.App().world.First<ArrowMatchManager>();
}
inline MatchArrowBoardView& TheView(Player& player) {
    return *player.App().world.First<MatchArrowBoardView>();
}
inline int LinesLeft(Player& player) {
    return TheMatch(player).CurrentBoard()->ActiveLineCount();
}
inline int Lives(Player& player) {
    return TheMatch(player).CurrentGameProgress().CurrentLife;
}
inline float SecondsLeft(Player& player) {
    return TheMatch(player).CurrentGameProgress().RemainingTimeSeconds;
}

// Taps are refused while the board grows, so whatever taps arrows has to wait here first.
inline void AwaitArrows(Player& player) {
    player.Await("the arrows have grown", [&] { return TheMatch(player).TakesTaps(); }).Settle();
}

inline void BeginAt(Player& player, int level) {
    Arrange(player, Mall, level);
    GoToVenue(player, Mall);
    StartRound(player);
    AwaitArrows(player);
}

// On the screen.
inline glm::vec2 HeadOf(Player& player, int32_t lineId) {
    const MatchArrowBoardView& view = TheView(player);
    const Cell head = TheMatch(player).CurrentBoard()->TryGetLine(lineId)->Head();
    return player.Ui().ToScreen(view.node, view.Layout().CellToLocal(head));
}
inline glm::vec2 FreeHead(Player& player) {
    return HeadOf(player, *TheMatch(player).TryGetHintLine());
}
// The solve order begins with the lines that are free now, so its last one is blocked as long as
// some line is. On a board where nothing is blocked it is a free line, and an empty board has no
// last one.
inline int32_t BlockedLine(Player& player) {
    return TheMatch(player).Game().ValidateCurrentBoard()->back();
}

// Taps the solver's answer, until no more than `left` lines are there.
inline void SendOff(Player& player, int left = 0) {
    AwaitArrows(player);
    // Worked out once for the whole run: taking a line away never blocks another, so the rest of
    // the order stays good.
    const std::vector<int32_t> order = TheMatch(player).Game().ValidateCurrentBoard().value();
    for (const int32_t lineId : order)
        if (LinesLeft(player) > left) player.Tap(HeadOf(player, lineId));
}

// Two fingers in the middle of the board, from one distance to another.
inline void Pinch(Player& player, float from, float to) {
    // Each finger stands half the distance from the middle, so 200 puts them 100 to the left and
    // 100 to the right.
    const glm::vec2 middle = player.Middle("GamePanel/window"), half(0.5f, 0);
    player.DragTogether({{middle - half * from, middle - half * to}, {middle + half * from, middle + half * to}});
    player.Frame();
}

}  // namespace MatchArrow::Road
