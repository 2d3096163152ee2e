// How often a player clears a lot of the station who lets cars out while any can leave, and else drives one up without
// thinking ahead. There is neither a clock nor a life to lose, but cars can shut one another in.
#include "MiniGames/Fair.bench.h"
#include "MoveCars/MoveCars.road.h"

namespace MoveCars {
namespace {

bool Wins(const LevelConfig_SO& levels, int32_t level, uint32_t seed) {
    constexpr PackingRules Rules{.carLength = {2, 3}};
    auto next = static_cast<int32_t>(8 * seed);
    Random random(static_cast<uint64_t>(DrawSeed(levels, level, Rules, [&] { return next++; })));
    Lot lot = PackCars(levels.SelectBoardPreset(level, random), Rules, random);
    ClearDeadLock(lot);
    const auto any = [&](const std::vector<int>& cars) {
        return cars[static_cast<size_t>(random.Range(static_cast<int>(cars.size())))];
    };
    while (!IsBoardDeadLocked(lot)) {
        if (lot.Left() == 0) return true;
        std::vector<int> cars = lot.FindDirectlyExitableCars();
        if (cars.empty()) cars = lot.Present();
        lot.Drive(any(cars));
    }
    return false;
}

BENCH(fair) {
    const Tour::Player player;
    const auto levels = ConfigRegistry::Get<LevelConfig_SO>("MoveCars/Levels");
    ReportFairness("station", levels->关卡配置, 200, [&](const LevelConfig& level, uint32_t seed) {
        return Wins(*levels, level.关卡区间.front(), seed);
    });
}

}  // namespace
}  // namespace MoveCars
