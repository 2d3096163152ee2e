#pragma once
#include <glm/vec2.hpp>
#include <string>
#include <vector>

#include "core/maths/Random.h"
#include "core/reflection/Reflect.h"

namespace LianLianKan {
using namespace engine;

using Coordinate = glm::ivec2;  // the column from the left, the row from the top

enum class CellType : int32_t { Open, Closed };  // nothing is dealt on a closed cell, and links may cross it
DESCRIBE_ENUM(CellType, Open, Closed)

// A level's board. Its file draws it row by row, "#" for a tile and "." for a gap.
struct Boarder {
    int32_t width = 8, height = 8;
    int32_t pieceTypeCount = 6;  // faces to deal from
    float timeLimit = 120;
    std::vector<CellType> cells;  // row by row; those that it lacks are open
    std::vector<std::string> shape;

    bool IsInRange(Coordinate at) const { return at.x >= 0 && at.y >= 0 && at.x < width && at.y < height; }
    size_t GetIndex(Coordinate at) const { return static_cast<size_t>(at.x + at.y * width); }
    size_t Count() const { return static_cast<size_t>(std::max(width, 0) * std::max(height, 0)); }
    CellType GetCell(Coordinate at) const;  // closed outside
    void SetCell(Coordinate at, CellType type);
    std::vector<Coordinate> OpenCoordinates() const;  // row by row
    size_t OpenCount() const { return OpenCoordinates().size(); }
    void EnsureSize() { cells.resize(Count(), CellType::Open); }
    void Validate();

    // ---- Without a caller in the game
    void InitializeCells(CellType defaultType) { cells.assign(Count(), defaultType); }

    DESCRIBE(Boarder, Record, width, height, pieceTypeCount, timeLimit, cells, shape)
};

struct LevelBoardConfig {
    int32_t levelStart = 1, levelEnd = 1;
    Boarder boarder;
    DESCRIBE(LevelBoardConfig, Record, levelStart, levelEnd, boarder)
};

struct LianLianKanLevelSO {
    std::vector<LevelBoardConfig> levelConfigs;

    // Levels past the table replay its last board. None only for an empty table.
    const LevelBoardConfig* TryGetLevelConfig(int32_t level) const;
    const Boarder* GetBoard(int32_t level) const;
    void OnLoaded();
    DESCRIBE(LianLianKanLevelSO, Record, levelConfigs)
};

// A face. Tiles match when their ids are equal.
struct GridInfo {
    int32_t id = 0;
    std::string sprite;
    std::string title;  // in the collection
    DESCRIBE(GridInfo, Record, id, sprite, title)
};

struct MatchEffect {
    std::string line, lineEffect;  // screens: a straight piece of a link, and its corner
    DESCRIBE(MatchEffect, Record, line, lineEffect)
};

struct LianLianKanSkinSO {
    std::string skinId;
    std::vector<GridInfo> grids;
    std::string gridBg, sellectEffect, tipEffect;  // screens: a tile, and the marks of a chosen and a hinted one
    MatchEffect matchEffect;

    // So many neighbouring faces, from any of them on and round the end.
    std::vector<const GridInfo*> GetGrids(int32_t number, Random& random) const;

    // ---- Without a caller in the game
    const GridInfo* GetGrid(int32_t gridID) const;

    DESCRIBE(LianLianKanSkinSO, Record, skinId, grids, gridBg, sellectEffect, tipEffect, matchEffect)
};

}  // namespace LianLianKan
