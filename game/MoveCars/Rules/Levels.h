#pragma once
#include <string>
#include <vector>

#include "MoveCars/Rules/Lot.h"
#include "core/maths/Random.h"
#include "core/reflection/Reflect.h"

namespace MoveCars {
using namespace engine;

// The shape of a lot. Its file draws it row by row, "#" for a bay and "." for a hole.
struct BoardPreset {
    std::string name;
    int32_t rows = 6, cols = 8;
    std::vector<int32_t> flatData;  // 1 for a bay; it counts only while it has rows × cols of them
    std::vector<std::string> shape;

    int32_t GetCell(int32_t r, int32_t c) const { return Has(r, c) ? flatData[static_cast<size_t>(c + r * cols)] : 0; }
    void SetCell(int32_t r, int32_t c, int32_t value);
    void Resize(int32_t newRows, int32_t newCols);  // all bays
    int32_t GetTotalGridCount() const;
    void ReadShape();
    DESCRIBE(BoardPreset, Record, name, rows, cols, flatData, shape)

private:
    bool Has(int32_t r, int32_t c) const;
};

struct LevelConfig {
    std::vector<int32_t> 关卡区间;      // its first and last level, in either order
    std::vector<BoardPreset> 棋盘预设;  // of which a round draws one
    bool Covers(int32_t level) const;
    DESCRIBE(LevelConfig, Record, 关卡区间, 棋盘预设)
};

struct LevelConfig_SO {
    std::vector<LevelConfig> 关卡配置;
    BoardPreset 默认预设;

    // Draws only when an entry covers the level.
    const BoardPreset& SelectBoardPreset(int32_t level, Random& random) const;
    void OnLoaded();

    // ---- Without a caller in the game
    const std::string& GetBoardPresetName(int32_t level, Random& random) const {
        return SelectBoardPreset(level, random).name;
    }
    const BoardPreset& GetBoardPresetByName(std::string_view name) const;

    DESCRIBE(LevelConfig_SO, Record, 关卡配置, 默认预设)
};

struct PackingRules {
    glm::ivec2 carLength{2, 2};  // the shortest and the longest, in either order
    double perturbation = 0.8;   // how often the most hemmed-in cells are taken first
};

// Parks cars until no other fits. They may lock one another: see ClearDeadLock.
Lot PackCars(const BoardPreset& preset, const PackingRules& rules, Random& random);

}  // namespace MoveCars
