#pragma once
#include <algorithm>
#include <optional>
#include <vector>

#include "core/reflection/Reflect.h"

// What designers say about boards and levels.
namespace MatchArrow {
using namespace engine;

struct ArrowBoardConfig {
    int32_t width = 8, height = 10;
    bool useRandomSeed = false;
    int32_t seed = 20260528;
    int32_t minLineLength = 2, averageLineLength = 6;
    float lengthStandardDeviation = 2.5f;
    float bendiness = 0.45f;              // 0 runs straight, 1 turns wherever it can
    int32_t lineAttemptLimit = 180;       // steps that a line's growth may take, at least
    int32_t solverIterationLimit = 4096;  // lines that the proof may take off
    int32_t localRollbackLineCount = 4, localRollbackAttemptLimit = 6;

    int32_t TotalCellCount() const { return std::max(0, width) * std::max(0, height); }
    int32_t MaxLineLength() const { return std::max(TotalCellCount() - 2, minLineLength); }
    ArrowBoardConfig CloneNormalized() const;
    int32_t ResolveSeed() const;

    DESCRIBE(ArrowBoardConfig, Record, width, height, useRandomSeed, seed, minLineLength, averageLineLength,
             lengthStandardDeviation, bendiness, lineAttemptLimit, solverIterationLimit, localRollbackLineCount,
             localRollbackAttemptLimit)
};

struct ArrowMatchDifficultySO {
    ArrowBoardConfig boardConfig;
    int32_t initialLife = 3;
    float initialGameDurationSeconds = 300;

    void OnValidate();
    DESCRIBE(ArrowMatchDifficultySO, Record, boardConfig, initialLife, initialGameDurationSeconds)
};

struct ArrowMatchLevelRangeConfig {
    int32_t levelStart = 1, levelEnd = 1;
    std::optional<ArrowMatchDifficultySO> difficulty;
    DESCRIBE(ArrowMatchLevelRangeConfig, Record, levelStart, levelEnd, difficulty)
};

struct ArrowMatchLevelConfigSO {
    std::vector<ArrowMatchLevelRangeConfig> levelConfigs;

    // The first entry that has the level, else the last one.
    const ArrowMatchLevelRangeConfig* TryGetLevelConfig(int32_t level) const;
    const ArrowMatchDifficultySO* GetDifficultyByLevel(int32_t level) const;
    void OnLoaded();
    DESCRIBE(ArrowMatchLevelConfigSO, Record, levelConfigs)
};

// What whoever loads the scene may ask for. The level table still wins over board, lives and time.
struct ArrowMatchParam {
    std::optional<ArrowBoardConfig> boardConfig;
    std::optional<int32_t> initialLife;
    std::optional<float> initialGameDurationSeconds, highlightDirectExitDurationSeconds, freezeCountdownDurationSeconds;
    std::optional<bool> autoStart;
};
namespace ArrowMatchSceneParamKeys {
inline constexpr const char* ArrowMatchParam = "ArrowMatchParam";
}

struct ArrowMatchFallbackConfig {
    ArrowBoardConfig boardConfig;
    int32_t initialLife = 3;
    float initialGameDurationSeconds = 300, highlightDirectExitDurationSeconds = 10,
          freezeCountdownDurationSeconds = 30;
    bool autoStart = true;
    DESCRIBE(ArrowMatchFallbackConfig, Record, boardConfig, initialLife, initialGameDurationSeconds,
             highlightDirectExitDurationSeconds, freezeCountdownDurationSeconds, autoStart)
};

struct ArrowMatchStartOptions {
    ArrowBoardConfig BoardConfig;
    int32_t InitialLife = 1;
    float InitialGameDurationSeconds = 1, HighlightDirectExitDurationSeconds = 1, FreezeCountdownDurationSeconds = 1;
    bool AutoStart = false;

    // Field by field: the parameter's where it makes sense, else the fallback's.
    static ArrowMatchStartOptions Resolve(const ArrowMatchParam& param, const ArrowMatchFallbackConfig& fallback);
};

}  // namespace MatchArrow
