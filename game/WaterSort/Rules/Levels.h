#pragma once
#include <algorithm>
#include <optional>
#include <vector>

#include "core/maths/Color.h"
#include "core/reflection/Reflect.h"

// The few numbers that a board is made of, and where a round gets them from.
namespace WaterSort {
using namespace engine;

struct DrinkDefinition {
    int32_t id = 1;
    Color displayColor;
    DESCRIBE(DrinkDefinition, Record, id, displayColor)
};

struct DefaultPalette {
    static Color GetColor(int index);  // round and round
};

struct WaterSortLevelConfig {
    int32_t totalBottleCount = 4;   // that get liquid at the start
    int32_t filledBottleCount = 3;  // the liquid, counted in full bottles
    int32_t emptyBottleCount = 2;   // that stand behind them
    int32_t bottleCapacity = 4;
    int32_t drinkTypeCount = 4;
    int32_t hiddenBottleCount = 0;    // that show only what has been on top
    int32_t deadlockRetryLimit = 32;  // shuffles
    bool enableDeadlockCheck = true;
    std::vector<DrinkDefinition> drinkDefinitions;

    int32_t TotalBottleCount() const { return std::max(totalBottleCount, 1); }
    int32_t BoardBottleCount() const { return TotalBottleCount() + std::max(emptyBottleCount, 0); }
    int32_t TotalDrinkUnits() const {
        return std::clamp(filledBottleCount, 1, TotalBottleCount()) * std::max(bottleCapacity, 2);
    }
    int32_t InitialDistributionEmptySlotCount() const {
        return TotalBottleCount() * std::max(bottleCapacity, 2) - TotalDrinkUnits();
    }

    // Every number in its range, and a definition for each of the drinks 1, 2, 3 …
    WaterSortLevelConfig CloneNormalized() const;

    DESCRIBE(WaterSortLevelConfig, Record, totalBottleCount, filledBottleCount, emptyBottleCount, bottleCapacity,
             drinkTypeCount, hiddenBottleCount, deadlockRetryLimit, enableDeadlockCheck, drinkDefinitions)
};

struct WaterSortLevelEntry {
    int32_t level = 1;
    WaterSortLevelConfig levelConfig;
    DESCRIBE(WaterSortLevelEntry, Record, level, levelConfig)
};

struct WaterSortLevelConfigSO {
    std::vector<WaterSortLevelEntry> levelConfigs;
    // A level without an entry gets the highest. None from an empty table.
    const WaterSortLevelEntry* GetLevelConfigByLevel(int32_t level) const;
    DESCRIBE(WaterSortLevelConfigSO, Record, levelConfigs)
};

// What the scene may be loaded with, and what stands in for whatever that leaves out.
struct WaterSortSceneParamKeys {
    static constexpr const char* WaterSortParam = "WaterSortParam";
};
struct WaterSortParam {
    std::optional<WaterSortLevelConfig> levelConfig;
    std::optional<bool> autoStart;
};
struct WaterSortFallbackConfig {
    WaterSortLevelConfig levelConfig;
    bool autoStart = true;
    DESCRIBE(WaterSortFallbackConfig, Record, levelConfig, autoStart)
};

struct WaterSortStartOptions {
    WaterSortLevelConfig LevelConfig;
    bool AutoStart = false;
};

}  // namespace WaterSort
