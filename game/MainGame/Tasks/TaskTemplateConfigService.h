#pragma once
#include "GameServerApi/Career/TaskModels.h"
#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

struct TaskTemplateConfig {
    int32_t templateId = 0;
    std::string taskCode, taskCategory;
    int32_t sortOrder = 0;
    std::string name, description;  // Chinese; may hold {{current}} and {{target}}
    int32_t targetValue = 0;
    std::string triggerEventTypes;  // JSON
    std::string triggerSceneCode, triggerFriendCode, prerequisiteTaskCode;
    std::string rewardConfig;  // JSON
    int32_t isActive = 0;
};

// What tasks are called and what they pay, by template id.
class TaskTemplateConfigService final : public Table<TaskTemplateConfigService> {
public:
    TaskTemplateConfigService();

    size_t Count() const { return byId.size(); }
    const TaskTemplateConfig* TryGet(int32_t templateId) const;
    const TaskTemplateConfig* TryResolve(const GameTaskItemModel& task) const { return TryGet(task.templateId); }
    // In the player's language; empty for none.
    static std::string ResolveName(const TaskTemplateConfig* row);
    static std::string ResolveDescription(const TaskTemplateConfig* row);

    // The table's texts and rewards win; its other columns fill what the server left empty. False without a row.
    bool ApplyContent(GameTaskItemModel& task) const;

private:
    bool Apply(const Roots& roots) override;
    void ApplyRewards(GameTaskItemModel& task, const TaskTemplateConfig& row) const;
    void FillGaps(GameTaskItemModel& task, const TaskTemplateConfig& row) const;

    RowsBy<int32_t, TaskTemplateConfig> byId;
};

}  // namespace MainGame
