#include "MainGame/Guides/IdleReminder.h"
#include "MainGame/Guides/Pointing.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Changes.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

// Leads whoever has done his task on another page back to the town, where its reward waits. There the task's own widget
// reminds him.
class RewardReminder : public Component {
public:
    DESCRIBE(RewardReminder, Component, townTab, guide, hint, words, text)

protected:
    void OnUpdate() override {
        const TaskManager& tasks = TaskManager::Current();
        const GameTaskItemModel* task = tasks.CurrentMainTask();
        const bool isDone = task && task->status == TaskStatus::Completed && !tasks.IsClaiming();
        if (Changes(doneTask, isDone ? task->taskId : 0)) reminder.isUrgent = isDone;
        if (townTab->On() && !SceneTransitionManager::Instance()->IsLoading()) reminder.isUrgent = false;  // he sees it
        if (!isDone || townTab->On()) return reminder.Rest();
        if (!reminder.IsDue() || !reminder.Point(*guide, townTab->node)) return;
        SetHint(*hint, *words, text);
        PointAt(*guide->FindDeep("hand"), townTab->node, hint.Get());
    }
    void OnDisabled() override { reminder.Rest(); }

private:
    Ref<Toggle> townTab;
    Ref<Node> guide, hint;
    Ref<Label> words;
    std::string text;

    IdleReminder reminder;
    int32_t doneTask = 0;
};

REGISTER(RewardReminder)

}  // namespace MainGame
