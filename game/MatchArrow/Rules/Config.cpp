/*
 * Turns raw settings into values that a board and a match can start from. Sizes, lengths and
 * limits are forced into range, a level leads to its difficulty, and start options are merged from
 * a scene parameter and a fallback. OnLoaded sends each difficulty through OnValidate while
 * Resolve normalizes the board it picked, so both ways pass through CloneNormalized.
 */
#include "MatchArrow/Rules/Config.h"

#include <fmt/ranges.h>

#include <chrono>

#include "MiniGames/LevelRanges.h"
#include "core/Log.h"
#include "core/reflection/DataClass.h"

namespace MatchArrow {

REGISTER_DATA(ArrowMatchLevelConfigSO)

ArrowBoardConfig ArrowBoardConfig::CloneNormalized() const {
    ArrowBoardConfig sound = *this;
    sound.width = std::max(2, width);
    sound.height = std::max(2, height);
    // Counted from the raised sizes, so it is at least 4 and cells - 2 at least 2. The clamps rely
    // on that, as a lower bound above the upper one is undefined. On a 2x2 board both lengths end
    // as 2.
    const int32_t cells = sound.TotalCellCount();
    sound.minLineLength = std::clamp(minLineLength, 2, cells - 2);
    sound.averageLineLength = std::clamp(averageLineLength, sound.minLineLength, cells - 2);
    sound.lengthStandardDeviation = std::max(0.1f, lengthStandardDeviation);
    sound.bendiness = std::clamp(bendiness, 0.0f, 1.0f);
    sound.lineAttemptLimit = std::max(1, lineAttemptLimit);
    sound.solverIterationLimit = std::max(cells, solverIterationLimit);
    sound.localRollbackLineCount = std::max(1, localRollbackLineCount);
    sound.localRollbackAttemptLimit = std::max(0, localRollbackAttemptLimit);
    return sound;
}

int32_t ArrowBoardConfig::ResolveSeed() const {
    using namespace std::chrono;
    if (!useRandomSeed) return seed;
    // Keeps the low 32 bits, which may be negative. Another call reads the clock again, so whoever
    // wants to repeat a board must keep this value.
    return static_cast<int32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void ArrowMatchDifficultySO::OnValidate() {
    boardConfig = boardConfig.CloneNormalized();
    initialLife = std::max(1, initialLife);
    initialGameDurationSeconds = std::max(1.0f, initialGameDurationSeconds);
}

const ArrowMatchLevelRangeConfig* ArrowMatchLevelConfigSO::TryGetLevelConfig(int32_t level) const {
    return MiniGames::FindLevelRow(levelConfigs, level);
}

const ArrowMatchDifficultySO* ArrowMatchLevelConfigSO::GetDifficultyByLevel(int32_t level) const {
    const auto* range = TryGetLevelConfig(level);
    // Null for a missing row and for a row without difficulty alike. Otherwise it points into
    // levelConfigs and dies with that entry.
    return range && range->difficulty ? &*range->difficulty : nullptr;
}

void ArrowMatchLevelConfigSO::OnLoaded() {
    for (auto& range : levelConfigs) {
        MiniGames::MendRange(range);
        if (range.difficulty) range.difficulty->OnValidate();
    }
}

ArrowMatchStartOptions ArrowMatchStartOptions::Resolve(const ArrowMatchParam& param,
                                                       const ArrowMatchFallbackConfig& fallback) {
    std::vector<const char*> fallbackNotes;
    const auto given = [&]<class T>(const char* name, const std::optional<T>& value, const T& otherwise) {
        if (!value) fallbackNotes.push_back(name);
        return value.value_or(otherwise);
    };
    const auto positive = [&]<class T>(const char* name, std::optional<T> value, T otherwise, T least) {
        // An empty optional compares below any value, so missing, zero, negative and NaN are all
        // noted as fallbacks. Only the fallback is raised to the least: a given 0.05 seconds
        // stays, a fallback of 0.05 becomes 0.1.
        return given(name, value > T() ? value : std::nullopt, std::max(least, otherwise));
    };
    const ArrowMatchStartOptions options{
        given("boardConfig", param.boardConfig, fallback.boardConfig).CloneNormalized(),
        positive("initialLife", param.initialLife, fallback.initialLife, 1),
        positive("initialGameDurationSeconds", param.initialGameDurationSeconds, fallback.initialGameDurationSeconds,
                 0.1f),
        positive("highlightDirectExitDurationSeconds", param.highlightDirectExitDurationSeconds,
                 fallback.highlightDirectExitDurationSeconds, 0.1f),
        positive("freezeCountdownDurationSeconds", param.freezeCountdownDurationSeconds,
                 fallback.freezeCountdownDurationSeconds, 0.1f),
        given("autoStart", param.autoStart, fallback.autoStart)};
    if (!fallbackNotes.empty())
        Log::Info("MatchArrow.Manager: 启动参数缺失/非法，字段使用 fallback: {}", fmt::join(fallbackNotes, ", "));
    return options;
}

}  // namespace MatchArrow
