/*
 * Gives roads and tests their shared vocabulary for this game: finding the manager and the
 * bottles, waiting for calm, pouring by taps and asking the solver for a way. Most helpers need a
 * running round with its panel present, since they dereference what they look up.
 */
#pragma once
#include "MiniGames/MiniGames.road.h"
#include "WaterSort/GamePanel.h"
#include "WaterSort/Rules/Solver.h"

namespace WaterSort::Road {
using namespace MiniGames::Road;

inline constexpr const char* Cafe = "咖啡厅";

inline WaterSortManager& TheManager(Player& player) {
    return *player.App().world.First<WaterSortManager>();
}
inline GamePanel& ThePanel() {
    return *Panels::Get<GamePanel>(PanelType::GamePanel);
}
// The index must be below the board's bottle count; beyond it there is no view to dereference.
inline BottoleView& Bottle(int32_t index) {
    return *ThePanel().GetBottleView(index);
}

inline void AwaitBottles(Player& player, double secondsMore = 0.9) {
    player.Await("the bottles stand", [&] { return TheManager(player).IsPlaying() && !ThePanel().IsPouring(); });
    player.Run(secondsMore);
}

// As soon as both are free, whatever else is being poured.
inline void Pour(Player& player, const WaterSortPourAction& pour) {
    const BottoleView &source = Bottle(pour.SourceBottleIndex), &target = Bottle(pour.TargetBottleIndex);
    player.Await("both bottles are free", [&] { return !source.IsBusy() && !target.IsBusy(); });
    player.Tap(source.node).Tap(target.node);
    player.Check(source.IsBusy() && target.IsBusy(), "two taps pour");
}

// The answer fits only the board as it stands now; any other pour in between makes it stale.
inline std::vector<WaterSortPourAction> Solution(Player& player) {
    const WaterSortSolveResult result = WaterSortSolver().Solve(*TheManager(player).CurrentBoard());
    player.Check(result.IsSolvable, "the board can be sorted");
    return result.Actions;
}

// Taps the solver's answer.
inline void SortAll(Player& player) {
    AwaitBottles(player);
    for (const WaterSortPourAction& pour : Solution(player)) Pour(player, pour);
}

inline glm::vec2 Layer(int32_t index, int32_t layer) {
    // Aims at the middle of a layer, counted from the bottom. With a capacity of 4, layer 0 lies
    // at 0.125 and layer 3 at 0.875 of the height.
    const float fill = (static_cast<float>(layer) + 0.5f) / BottoleView::BottleCapacity;
    return Bottle(index).Liquid().WorldMiddleAt(fill);
}

}  // namespace WaterSort::Road
