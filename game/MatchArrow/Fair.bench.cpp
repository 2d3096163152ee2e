// How often a careful player clears a board of the mall in time and with the lives that he has. He follows the way of
// an arrow with his eyes; where another is in it, he looks at that one first. Once in a while he overlooks it.
#include "MiniGames/Fair.bench.h"
#include "MatchArrow/MatchArrow.road.h"
#include "core/maths/Random.h"

namespace MatchArrow {
namespace {

class CarefulPlayer {
public:
    CarefulPlayer(const ArrowMatchDifficultySO& level, uint32_t seed)
        : random(seed), lives(level.initialLife), left(level.initialGameDurationSeconds) {
        ArrowBoardConfig config = level.boardConfig;
        if (std::exchange(config.useRandomSeed, false)) config.seed = static_cast<int32_t>(seed);
        board = ArrowBoardGenerator::Generate(config).board;
    }

    bool Wins() {
        std::vector<int32_t> waiting;  // each for the next
        while (!board.IsCleared() && lives > 0 && left > 0) {
            if (waiting.empty()) waiting.push_back(AnyLine());
            const int32_t blocker = Follow(waiting.back());
            const bool taps = blocker == BoarderData::EmptyLineId || random.Real() < Overlooks;
            if (taps) left -= Tap;
            if (blocker != BoarderData::EmptyLineId) {
                lives -= taps;
                waiting.push_back(blocker);
            } else {
                board.RemoveLine(waiting.back());
                waiting.pop_back();
            }
        }
        return lives > 0 && left > 0;
    }

private:
    static constexpr double TakeIn = 0.5, FollowCell = 0.08, Tap = 0.4;  // seconds
    static constexpr double Overlooks = 0.003;

    int32_t AnyLine() {
        const std::vector<int32_t> lines = board.GetActiveLineIds();
        return lines[static_cast<size_t>(random.Range(static_cast<int>(lines.size())))];
    }

    int32_t Follow(int32_t lineId) {
        const ArrowLineData& line = *board.TryGetLine(lineId);
        left -= TakeIn;
        for (Cell cell = line.Head() + line.Step(); board.IsInside(cell); cell += line.Step()) {
            left -= FollowCell;
            if (const int32_t other = board.GetLineId(cell); other != BoarderData::EmptyLineId && other != lineId)
                return other;
        }
        return BoarderData::EmptyLineId;
    }

    Random random;
    BoarderData board{1, 1};
    int32_t lives;
    double left;
};

BENCH(fair) {
    const Tour::Player player;
    const auto levels = ConfigRegistry::Get<ArrowMatchLevelConfigSO>("MatchArrow/Levels");
    ReportFairness("mall", levels->levelConfigs, 100, [](const ArrowMatchLevelRangeConfig& level, uint32_t seed) {
        return CarefulPlayer(*level.difficulty, seed).Wins();
    });
}

}  // namespace
}  // namespace MatchArrow
