#include "MainGame/Guides/Hand/GuidanceSolver.h"
#include "MainGame/Guides/WayReminder.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Changes.h"

namespace MainGame {

// Leads whoever has done his task back to its reward, wherever he is: out of the page or the venue, and then to the
// town. There the task's own widget reminds him. Who follows the hand finds the next one at once. From where nothing
// leads back, as from a round or the choice of a present, he is not called away.
class RewardReminder : public WayReminder {
public:
    RewardReminder() { reminder.thresholdSeconds = 10; }
    DESCRIBE(RewardReminder, WayReminder, text)

protected:
    void OnUpdate() override {
        const TaskManager& tasks = TaskManager::Current();
        const GameTaskItemModel* task = tasks.CurrentMainTask();
        const bool isDone = task && task->status == TaskStatus::Completed && !tasks.IsClaiming();
        const bool hasComeHome = Changes(isHome, GuideAnchorRegistry::TryGet("main.town_button") != nullptr) && isHome;
        if (Changes(doneTask, isDone ? task->taskId : 0) || hasComeHome) reminder.Rest(), reminder.isUrgent = isDone;
        if (!isDone || IsHeBusy()) return reminder.Rest();
        if (SeesTheReward()) {
            reminder.isUrgent = false;
            return reminder.Rest();
        }
        Lead([this] { return Way{GuidanceSolver::FindWayToReward(), text}; });
    }
    void OnFollowed() override { reminder.isUrgent = doneTask != 0; }

private:
    static bool SeesTheReward() {
        return GuideAnchorRegistry::TryGet("main.task_button") &&
               !UIManager::Instance()->HasAnyActive(UILayerType::Window);
    }

    std::string text;
    int32_t doneTask = 0;
    bool isHome = false;
};

REGISTER(RewardReminder)

}  // namespace MainGame
