#pragma once
#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

using StageSceneConfig = SceneRow;

struct StageLevelConfig {
    int32_t sceneId = 0;
    std::string sceneCode;
    int32_t level = 0, tables = 0;
    std::string bgName, elementPrefabName;  // for StageVisualAssetLoader
};

// How many tables each level of the stage has and what it looks like.
class StageConfigService final : public Table<StageConfigService> {
public:
    StageConfigService();

    const std::vector<StageLevelConfig>& Levels() const { return levels; }  // ascending
    int32_t MaxLevel() const { return levels.empty() ? 0 : levels.back().level; }
    bool HasLevel(int32_t level) const { return Find(level); }
    const StageLevelConfig* Find(int32_t level) const { return FindRow(levelsByLevel, level); }
    // A miss is an error.
    const StageLevelConfig* TryGetLevel(int32_t level) const;
    const StageSceneConfig* TryGetScene(std::string_view sceneCode) const;

private:
    bool Apply(const Roots& roots) override;
    void AddLevel(const TableRow& row);

    RowsBy<int32_t, StageLevelConfig> levelsByLevel;
    std::vector<StageLevelConfig> levels;
    RowsBy<std::string, StageSceneConfig> scenesByCode;
};

}  // namespace MainGame
