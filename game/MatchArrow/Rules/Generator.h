#pragma once
#include "MatchArrow/Rules/BoarderData.h"
#include "MatchArrow/Rules/Config.h"

namespace MatchArrow {

// Knuth's subtractive generator. The levels' seeds were chosen with it, so neither it nor the order of draws may
// change.
class SubtractiveRandom {
public:
    explicit SubtractiveRandom(int32_t seed);
    int32_t Raw();  // 0 to 2147483646
    double NextDouble() { return Raw() / static_cast<double>(Modulus); }
    int Next(size_t count) { return static_cast<int>(NextDouble() * static_cast<double>(count)); }
    double NextNormal();

    template <class List>
    void Shuffle(List& list) {
        for (size_t count = list.size(); count > 1; --count) std::swap(list[count - 1], list[Next(count)]);
    }

private:
    static constexpr int32_t Modulus = INT32_MAX;
    static int32_t Subtract(int32_t from, int32_t amount);
    int32_t state[56] = {};  // from 1
    int first = 0, second = 21;
};

struct ArrowGenerationReport {
    int32_t Seed = 0;
    int32_t RestartCount = 0, RestartAttemptCount = 0, LocalRollbackCount = 0;
    int64_t ElapsedMilliseconds = 0;
    int32_t FinalStateValidationCount = 0, InProgressValidationCount = 0;
    int32_t GrowthCandidateBuildCount = 0, GrowthFrameCount = 0;
    std::vector<int32_t> SolveOrder;
};

struct GeneratedBoard {
    BoarderData board{1, 1};
    ArrowGenerationReport report;
};

// Fills a board with lines that can all leave; a few cells may stay empty. The same configuration and seed give the
// same board on every processor. Any thread.
struct ArrowBoardGenerator {
    static constexpr int EmptyBoardRestartAttemptLimit = 8;
    // Throws std::runtime_error, which names seed and size, when not one line fits.
    static GeneratedBoard Generate(const ArrowBoardConfig& rawConfig);
    static int32_t CombineSeed(int32_t seed, int32_t restart);
};

}  // namespace MatchArrow
