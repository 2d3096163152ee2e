// How often a player clears a lot of the station who lets cars out while any can leave, and else drives one up without
// thinking ahead. There is neither a clock nor a life to lose, but cars can shut one another in.
#include "MiniGames/Fair.bench.h"
#include "MoveCars/MoveCars.road.h"

namespace MoveCars {
namespace {

bool Wins(const LevelConfig& level, uint32_t seed) {
    Random random(seed);
    const auto any = [&](const auto& list) {
        return list[static_cast<size_t>(random.Range(static_cast<int>(list.size())))];
    };
    Lot lot = PackCars(any(level.棋盘预设), {.carLength = {2, 3}}, random);
    ClearDeadLock(lot);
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
    ReportFairness("station", levels->关卡配置, 200, Wins);
}

}  // namespace
}  // namespace MoveCars
