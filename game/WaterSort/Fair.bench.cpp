// How often a careful player wins a board of the café, who sees only what the screen shows. He knows how much of each
// drink there is, imagines the hidden layers in several ways, and pours where most of them can still be sorted. Once he
// has a way, he follows it until a layer shows itself that he had imagined otherwise.
#include "MiniGames/Fair.bench.h"
#include "WaterSort/Rules/Generator.h"
#include "WaterSort/Rules/Solver.h"
#include "WaterSort/WaterSort.road.h"
#include "core/maths/Random.h"

namespace WaterSort {
namespace {

class CarefulPlayer {
public:
    CarefulPlayer(WaterSortBoardState board, uint32_t seed) : board(std::move(board)), random(seed) {
        for (const WaterBottleState& bottle : this->board.GetBottles()) hiddenBelow.push_back(bottle.Count());
        for (int32_t i = 0; i < this->board.BottleCount(); ++i) Look(i);
    }

    bool Wins() {
        constexpr int MostPours = 400;
        for (int pours = 0; pours < MostPours && !board.IsCompleted(); ++pours) {
            if (way.empty() && !FindWay()) return false;
            const WaterSortPourAction pour = way.back();
            way.pop_back();
            board.TryApplyPour(pour.SourceBottleIndex, pour.TargetBottleIndex);
            const bool isNews = Look(pour.SourceBottleIndex);  // what is poured was in sight
            if (isNews) way.clear();
        }
        return board.IsCompleted();
    }

private:
    // Whether a layer has shown itself. In a hidden bottle that is the run on top.
    bool Look(int32_t index) {
        const WaterBottleState& bottle = board.GetBottle(index);
        int32_t& hidden = hiddenBelow[static_cast<size_t>(index)];
        const int32_t known = board.IsBottleHidden(index) ? bottle.Count() - bottle.GetTopSegmentLength() : 0;
        if (known >= hidden) return false;
        hidden = known;
        return true;
    }

    WaterSortBoardState Imagine() {
        std::vector<int32_t> unseen;
        for (int32_t i = 0; i < board.BottleCount(); ++i)
            for (int32_t layer = 0; layer < hiddenBelow[static_cast<size_t>(i)]; ++layer)
                unseen.push_back(board.GetBottle(i).GetUnitAt(layer));
        random.Shuffle(unseen);
        std::vector<WaterBottleState> bottles;
        for (int32_t i = 0; i < board.BottleCount(); ++i) {
            std::vector<int32_t> units = board.GetBottle(i).Units();
            for (int32_t layer = 0; layer < hiddenBelow[static_cast<size_t>(i)]; ++layer) {
                units[static_cast<size_t>(layer)] = unseen.back();
                unseen.pop_back();
            }
            bottles.emplace_back(board.BottleCapacity(), units);
        }
        return WaterSortBoardState(std::move(bottles));
    }

    // Each imagined board has a way of its own. Of those that bring a hidden layer to light he takes the one after
    // which most of the boards can still be sorted.
    bool FindWay() {
        const bool knowsAll = std::ranges::all_of(hiddenBelow, [](int32_t count) { return count == 0; });
        std::vector<WaterSortBoardState> worlds;
        std::vector<std::vector<WaterSortPourAction>> ways;
        for (int i = 0; i < (knowsAll ? 1 : Worlds); ++i) {
            worlds.push_back(Imagine());
            ways.push_back(UntilNews(solver.Solve(worlds.back()).Actions));
        }
        int64_t best = 0;
        for (const std::vector<WaterSortPourAction>& one : ways) {
            if (one.empty()) continue;
            const int64_t sorted = std::ranges::count_if(worlds, [&](WaterSortBoardState world) {
                for (const WaterSortPourAction& pour : one)
                    world.TryApplyPour(pour.SourceBottleIndex, pour.TargetBottleIndex);
                return solver.Solve(world).IsSolvable;
            });
            if (sorted <= best) continue;
            best = sorted;
            way.assign(one.rbegin(), one.rend());
        }
        return best > 0;
    }

    std::vector<WaterSortPourAction> UntilNews(std::vector<WaterSortPourAction> pours) const {
        WaterSortBoardState after = board;
        for (size_t i = 0; i < pours.size(); ++i) {
            const auto source = static_cast<size_t>(pours[i].SourceBottleIndex);
            after.TryApplyPour(pours[i].SourceBottleIndex, pours[i].TargetBottleIndex);
            if (hiddenBelow[source] == 0 || after.GetBottles()[source].Count() > hiddenBelow[source]) continue;
            pours.resize(i + 1);
            break;
        }
        return pours;
    }

    static constexpr int Worlds = 24;
    WaterSortBoardState board;
    engine::Random random;
    WaterSortSolver solver{10'000};
    std::vector<int32_t> hiddenBelow;      // how many layers of each bottle he has not seen
    std::vector<WaterSortPourAction> way;  // the next pour last
};

BENCH(fair) {
    const Tour::Player player;
    const auto levels = ConfigRegistry::Get<WaterSortLevelConfigSO>("WaterSort/Levels");
    ReportFairness("cafe", levels->levelConfigs, 40, [](const WaterSortLevelEntry& entry, uint32_t seed) {
        return CarefulPlayer(WaterSortBoardGenerator::Generate(entry.levelConfig, static_cast<int32_t>(seed)).board,
                             seed)
            .Wins();
    });
}

}  // namespace
}  // namespace WaterSort
