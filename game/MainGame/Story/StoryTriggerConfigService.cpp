/*
 * Reads the table of friends' stories into StoryTriggerInfo records and answers questions about
 * them by story number. Apply fills storyInfos from the rows under the StoryTriggerData node and
 * keeps that node, so that a row can also be had as it was written. ReadTrigger turns one row into
 * a record, and the two list parsers split its cells at '|'. Lookups work on whatever the last
 * Apply left behind.
 */
#include "MainGame/Story/StoryTriggerConfigService.h"

#include "MainGame/Core/Tables/TableRow.h"
#include "core/formats/Unicode.h"

namespace MainGame {
namespace {

constexpr const char* StageColumn = "State";

// A word that MapStage doesn't know is left out and keeps no place: "朋友|x|下线" gives 0 and 2.
std::vector<int32_t> ParseStageList(std::string_view cell) {
    std::vector<int32_t> stages;
    for (const std::string_view part : PartsOfCell(cell, '|'))
        if (const int32_t stage = StoryTriggerConfigService::MapStage(Trim(part)); stage >= 0) stages.push_back(stage);
    return stages;
}

// What is no number keeps its place, as 0.
std::vector<int32_t> ParseIntList(std::string_view cell) {
    std::vector<int32_t> numbers;
    // An empty part is skipped, unlike a wrong one: "30||x" gives 30 and 0.
    for (const std::string_view part : PartsOfCell(cell, '|'))
        if (!part.empty()) numbers.push_back(ParseInt(part).value_or(0));
    return numbers;
}

StoryTriggerInfo ReadTrigger(const TableRow& row) {
    return {.storyId = row.Int("StoryID"),
            .storyName = row.Text("StoryName"),
            .character = row.Text("Character"),
            .stages = ParseStageList(row.Text(StageColumn)),
            .stageAffection = ParseIntList(row.Text("Affection")),
            .taskThresholdExpr = row.Text("taskId"),
            .taskDesc = row.Text("task"),
            .preStoryId = row.Int("PrerequisiteStoryID"),
            .preStoryName = row.Text("PrerequisiteStory"),
            .triggerScene = row.Text("TriggerScene"),
            .judgeChainId = row.Text("OnChain")};
}

}  // namespace

StoryTriggerConfigService::StoryTriggerConfigService()
    : Table({.name = "StoryTriggerConfigService", .configNames = {DataConfig::StoryTriggerData}}) {}

StoryTriggerConfigService::~StoryTriggerConfigService() = default;

// The last row with an id wins, as it does in Apply, where a later row overwrites the earlier one,
// so the row and the record belong together. While section is still null, an empty node is
// searched and an empty node comes back.
pugi::xml_node StoryTriggerConfigService::TryGetStoryTrigger(int32_t storyId) const {
    pugi::xml_node last;  // of two with one id
    for (const pugi::xml_node& row : (section ? *section : pugi::xml_node()).children("info"))
        if (TableRow(row).Number("StoryID") == storyId) last = row;
    return last;
}

int32_t StoryTriggerConfigService::MapStage(std::string_view name) {
    return name == "朋友" ? 0 : name == "客户" ? 1 : name == "下线" ? 2 : -1;
}

std::vector<int32_t> StoryTriggerConfigService::GetAllStoryTriggerIds() const {
    std::vector<int32_t> ids;
    for (const auto& [id, story] : storyInfos) ids.push_back(id);
    return ids;
}

bool StoryTriggerConfigService::Apply(const Roots& roots) {
    // An xml_node is only a handle into its document, so what section points at lives no longer
    // than the document behind these roots.
    section = std::make_unique<pugi::xml_node>(roots.front().child("StoryTriggerData"));
    if (!*section) {
        Warn("未找到 StoryTriggerData 节点（检查 XML 结构），剧情配置为空");
        return true;
    }
    bool hasStages = false;
    for (const TableRow& row : RowsOf(*section)) {
        const auto id = row.Number("StoryID");
        // A row without a readable number has no key to be stored under, and its stage column
        // doesn't count for hasStages either. A table with only such rows therefore gives both
        // warnings below.
        if (!id) continue;
        storyInfos[*id] = ReadTrigger(row);
        hasStages = hasStages || row.Has(StageColumn);
    }
    if (storyInfos.empty()) Warn("解析到 0 条剧情（检查 XML 属性名是否与解析器一致，如 StoryID/StoryName/State）");
    if (!hasStages)
        Warn(Format("整表未找到阶段列（候选：{0}），阶段与好感度门控将全部不判。请核对策划表列名是否再次变更。",
                    StageColumn));
    return true;
}

}  // namespace MainGame
