/*
 * Reads the stage's scenes and levels from one config into tables for lookup, and keeps the levels
 * in a sorted list besides. Rows are checked while loading; the TryGet methods go through Demand,
 * while Find in the header looks quietly.
 */
#include "MainGame/Map/StageConfigService.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"

namespace MainGame {

StageConfigService::StageConfigService()
    : Table({.name = "StageConfigService", .configNames = {DataConfig::StageConfigs}}) {}

const StageLevelConfig* StageConfigService::TryGetLevel(int32_t level) const {
    return Demand(levelsByLevel, "Level", level, "关卡配置");
}

const StageSceneConfig* StageConfigService::TryGetScene(std::string_view sceneCode) const {
    return Demand(scenesByCode, "SceneCode", sceneCode, "关卡场景");
}

bool StageConfigService::Apply(const Roots& roots) {
    scenesByCode = ReadScenes(roots.front(), "StageScenes");
    for (const TableRow& row : Section(roots.front(), "StageLevels")) AddLevel(row);
    // MaxLevel takes the last element, so the order matters: levels 3, 1, 2 become 1, 2, 3 and
    // give 3.
    std::ranges::stable_sort(levels, {}, &StageLevelConfig::level);
    if (levels.empty()) Error("解析到 0 条关卡（检查 XML 属性名是否为 Level/Tables/BgName/ElementPrefabName）");
    Info(Format("配置加载完成: scenes={0}, levels={1}, maxLevel={2}", scenesByCode.size(), levels.size(), MaxLevel()));
    return true;
}

void StageConfigService::AddLevel(const TableRow& row) {
    // The values are matched by position, so they must follow the order of the fields in
    // StageLevelConfig.
    const StageLevelConfig entry{row.Int("SceneID"), row.Text("SceneCode"), row.Int("Level"),
                                 row.Int("Tables"),  row.Text("BgName"),    row.Text("ElementPrefabName")};
    // Only this check drops a row. Those below report a bad table count or an empty name, but the
    // level stays in use.
    if (entry.level < 1) return Skip(row, "Level 缺失/非正数的关卡行");
    Keep(levelsByLevel, "Level", entry.level, entry);
    levels.push_back(entry);
    if (entry.tables < 1)
        Error(Format("Level={0} 的 Tables={1} 非法（应为正数），该关进度条会异常", entry.level, entry.tables));
    if (entry.bgName.empty() || entry.elementPrefabName.empty())
        Warn(Format("Level={0} 的 BgName/ElementPrefabName 有空值，该关视觉会回退默认", entry.level));
}

}  // namespace MainGame
