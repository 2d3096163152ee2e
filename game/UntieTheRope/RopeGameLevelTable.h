#pragma once
#include <string>
#include <vector>

#include "core/reflection/Reflect.h"

namespace UntieTheRope {

struct RopeGameLevelEntry {
    int LevelNumber = 1;
    std::string BoardId;
    int BoardRevision = 1;
    std::string LayoutId;
    int LayoutRevision = 1;
    std::string DisplayName, DifficultyBand;
    bool Enabled = true;
    DESCRIBE(RopeGameLevelEntry, engine::Record, LevelNumber, BoardId, BoardRevision, LayoutId, LayoutRevision,
             DisplayName, DifficultyBand, Enabled)
};

// Which board and layout of the content catalog each level is.
struct RopeGameLevelTable {
    static constexpr const char* Address = "DadaZARA/RopeGameLevelTable";
    static constexpr int MinLevelNumber = 1, MaxLevelNumber = 100, ExpectedLevelCount = 100;

    std::vector<RopeGameLevelEntry> Levels;
    const RopeGameLevelEntry* TryGet(int levelNumber) const;  // the first of that number, unless it is disabled
    bool Validate(std::string& error) const;                  // for authors

    DESCRIBE(RopeGameLevelTable, engine::Record, Levels)
};

}  // namespace UntieTheRope
