/*
 * Reads the task templates from their table and lays them over the tasks that the server sends.
 * Apply turns the rows into templates by id; ApplyContent later finds the one for a task, replaces
 * its texts and rewards, and fills its gaps. The JSON columns are kept as text and parsed for each
 * task they are applied to, so a malformed one is reported then and not at loading.
 */
#include "MainGame/Tasks/TaskTemplateConfigService.h"

#include "MainGame/Core/Tables/TableRow.h"
#include "core/formats/Json.h"

namespace MainGame {

static constexpr const char* ConfigNodeName = "TaskTemplates";

static TaskTemplateConfig ReadTask(const TableRow& row) {
    return {.templateId = row.Int("TemplateID"),
            .taskCode = row.Text("TaskCode"),
            .taskCategory = row.Text("TaskCategory"),
            .sortOrder = row.Int("SortOrder"),
            .name = row.Text("TaskName"),
            .description = row.Text("Description"),
            .targetValue = row.Int("TargetValue"),
            .triggerEventTypes = row.Text("TriggerEventTypes"),
            .triggerSceneCode = row.Text("TriggerSceneCode"),
            .triggerFriendCode = row.Text("TriggerFriendCode"),
            .prerequisiteTaskCode = row.Text("PrerequisiteTaskCode"),
            .rewardConfig = row.Text("RewardConfig"),
            .isActive = row.Int("IsActive")};
}

TaskTemplateConfigService::TaskTemplateConfigService()
    : Table({.name = "TaskTemplateConfigService", .configNames = {DataConfig::TaskTemplates}, .warnsAtTimeout = true}) {
}

bool TaskTemplateConfigService::Apply(const Roots& roots) {
    for (const TableRow& row : Section(roots.front(), ConfigNodeName, "，任务模板配置为空")) {
        if (const auto id = row.Number("TemplateID"))
            Keep(byId, "TemplateID", *id, ReadTask(row));
        else
            Skip(row, "TemplateID 缺失/非数字的行");
    }
    // Tells a section that is there but gave no template, which hints at renamed attributes, from
    // a section that is missing. Loading counts as done in either case.
    if (roots.front().child(ConfigNodeName) && byId.empty())
        Error(
            "解析到 0 条任务模板（检查 XML 属性名是否与解析器一致，如 TemplateID/TaskName/Description/RewardConfig）");
    Info(Format("配置加载完成: templates={0}", byId.size()));
    return true;
}

// Ids below 1 mean that the task has no template, and are not looked up.
const TaskTemplateConfig* TaskTemplateConfigService::TryGet(int32_t templateId) const {
    return templateId > 0 ? FindRow(byId, templateId) : nullptr;
}

std::string TaskTemplateConfigService::ResolveName(const TaskTemplateConfig* row) {
    return row ? LocalizeDisplay(row->name) : "";
}

std::string TaskTemplateConfigService::ResolveDescription(const TaskTemplateConfig* row) {
    return row ? LocalizeDisplay(row->description) : "";
}

// ---- The server's tasks

bool TaskTemplateConfigService::ApplyContent(GameTaskItemModel& task) const {
    // Without a row the task stays as the server sent it. The warning tells a table that lacks the
    // task from one that is not loaded yet.
    const TaskTemplateConfig* row = TryResolve(task);
    if (!row) {
        WarnOnce(IsLoaded() ? Format("表中无该任务（templateId={0}, taskCode={1}），内容按服务器文本渲染",
                                     task.templateId, task.taskCode)
                            : "配置尚未加载完成，本次任务内容按服务器文本渲染（预热见 SessionBootstrap）");
        return false;
    }
    // An empty column must be skipped here, or it would wipe the server's text.
    if (!row->name.empty()) task.taskName = ResolveName(row);
    if (!row->description.empty()) task.description = ResolveDescription(row);
    if (!row->rewardConfig.empty()) ApplyRewards(task, *row);
    FillGaps(task, *row);
    return true;
}

void TaskTemplateConfigService::ApplyRewards(GameTaskItemModel& task, const TaskTemplateConfig& row) const {
    // Parsed into a local first, so the server's rewards stay in place unless the table yields
    // some.
    std::optional<RewardConfig> rewards;
    if (std::string error; !ReadJsonText(row.rewardConfig, rewards, error))
        Warn(Format("templateId={0} 的 RewardConfig 解析失败，沿用服务器奖励配置: {1}", row.templateId, error));
    if (rewards) task.rewardConfig = std::move(*rewards);
}

void TaskTemplateConfigService::FillGaps(GameTaskItemModel& task, const TaskTemplateConfig& row) const {
    if (task.taskCategory.empty()) task.taskCategory = row.taskCategory;
    // Numbers below 1 count as unset: a sort order of 0 takes the table's 3, while a 5 from the
    // server stays.
    if (task.sortOrder < 1 && row.sortOrder > 0) task.sortOrder = row.sortOrder;
    if (task.targetValue < 1 && row.targetValue > 0) task.targetValue = row.targetValue;
    if (task.triggerSceneCode.empty()) task.triggerSceneCode = row.triggerSceneCode;
    if (task.triggerFriendCode.empty()) task.triggerFriendCode = row.triggerFriendCode;
    // Returns from the whole method, so columns handled after this point would be skipped for
    // tasks that have their triggers.
    if (!task.triggerEventTypes.empty() || row.triggerEventTypes.empty()) return;
    if (std::string error; !ReadJsonText(row.triggerEventTypes, task.triggerEventTypes, error))
        Warn(Format("templateId={0} 的 TriggerEventTypes 解析失败，忽略该字段: {1}", row.templateId, error));
}

}  // namespace MainGame
