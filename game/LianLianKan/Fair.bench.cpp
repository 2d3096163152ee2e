// How often a careful player clears a tray of the diner in time. Of the dishes that are not shut in he takes one, runs
// his eyes over the others for its like, and sees whether the two can be linked; then he takes the next. He is not
// quick.
#include "MiniGames/Fair.bench.h"
#include "LianLianKan/LianLianKan.road.h"

namespace LianLianKan {
namespace {

class CarefulPlayer {
public:
    CarefulPlayer(const Boarder& board, const LianLianKanSkinSO& skin, uint32_t seed)
        : random(seed), left(board.timeLimit) {
        tiles = Tiles::Deal(board, skin.GetGrids(board.pieceTypeCount, random), random);
    }

    bool Wins() {
        while (!tiles.IsCleared() && left > 0) {
            if (const auto pair = Search()) {
                tiles.Put(pair->first, nullptr), tiles.Put(pair->second, nullptr);
                left -= 2 * Tap;
            } else {
                tiles.Shuffle(random);
            }
        }
        return left > 0;
    }

private:
    static constexpr double TakeIn = 0.3, RunOver = 0.03, FollowLink = 0.3, Tap = 0.4;  // seconds

    std::optional<std::pair<Coordinate, Coordinate>> Search() {
        Path within = tiles.Live();
        std::erase_if(within, [this](Coordinate dish) { return !CanBeLinked(dish); });
        random.Shuffle(within);
        for (const Coordinate dish : within) {
            left -= TakeIn;
            for (const Coordinate other : within) {
                left -= RunOver;
                if (other == dish || !tiles.AreAlike(dish, other)) continue;
                left -= FollowLink;
                if (tiles.TryFindPath(dish, other)) return std::pair(dish, other);
            }
        }
        return {};
    }

    // It has a free side, or lies beside one like it.
    bool CanBeLinked(Coordinate dish) const {
        constexpr Coordinate Sides[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
        return std::ranges::any_of(
            Sides, [&](Coordinate side) { return !tiles.At(dish + side) || tiles.AreAlike(dish, dish + side); });
    }

    Random random;
    Tiles tiles{{0, 0}};
    double left;
};

BENCH(fair) {
    const Tour::Player player;
    const auto levels = ConfigRegistry::Get<LianLianKanLevelSO>("LianLianKan/Levels");
    const auto skin = ConfigRegistry::Get<LianLianKanSkinSO>("LianLianKan/Menu");
    ReportFairness("diner", levels->levelConfigs, 200, [&](const LevelBoardConfig& level, uint32_t seed) {
        return CarefulPlayer(level.boarder, *skin, seed).Wins();
    });
}

}  // namespace
}  // namespace LianLianKan
