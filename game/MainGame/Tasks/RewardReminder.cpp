#include "MainGame/Core/CommandsUnderWay.h"
#include "MainGame/Guides/Hand/Detours.h"
#include "MainGame/Guides/Hand/GuidanceSolver.h"
#include "MainGame/Guides/IdleReminder.h"
#include "MainGame/Guides/Pointing.h"
#include "MainGame/Map/ZonePanel.h"
#include "MainGame/Story/StoryTriggerQueue.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "ui/widgets/Label.h"

namespace MainGame {
namespace {

bool IsThere(std::string_view anchorId) {
    return GuideAnchorRegistry::TryGet(anchorId) != nullptr;
}

// Something else has him or is on its way to him, or a friend waits for his answer or writes to him.
bool IsHeBusy() {
    return SceneTransitionManager::Instance()->IsLoading() || !Attention::Current().IsClear() ||
           !StoryTriggerQueue::Current().IsIdle() || IsAnyCommandUnderWay() || IsThere("message.choices") ||
           IsThere("message.typing");
}

// A venue that he can open comes first. A house is brought to where no bar lies over its door.
IGuideAnchor* FindWayFromMap(const GameTaskItemModel& task, bool mayScroll) {
    auto* map = Panels::Get<ZonePanel>(PanelType::ZonePanel);
    const auto opening = map ? map->TryGetFirstUnlockableScene() : std::nullopt;
    IGuideAnchor* way =
        opening ? GuideAnchorRegistry::TryGet(opening->anchorId) : GuidanceSolver::FindWayFromMap(SceneOf(task));
    if (map && mayScroll && way && way->Target().IsBelow(map->node)) map->ScrollToTarget(way->AnchorId());
    return way;
}

}  // namespace

// Leads whoever has done his task back to its reward, wherever he is: out of the page or the venue, and then to the
// town. There the task's own widget reminds him. Who follows the hand finds the next one at once.
// The game itself takes him to the map when a venue opens or a round is over. Whoever lingers there is led on, too.
class RewardReminder : public BasePanel {
public:
    UILayerType Layer() const override { return UILayerType::Tip; }
    int RenderSortingOrder() const override { return 64; }
    DESCRIBE(RewardReminder, BasePanel, guide, hint, words, text)

protected:
    void OnStart() override { GuideAnchorRegistry::OnAnchorClicked().Add({this, &RewardReminder::OnAnchorClicked}); }

    void OnUpdate() override {
        const TaskManager& tasks = TaskManager::Current();
        const GameTaskItemModel* task = tasks.CurrentMainTask();
        const bool isDone = task && task->status == TaskStatus::Completed && !tasks.IsClaiming();
        const bool hasComeHome = Changes(isHome, IsThere("main.town_button")) && isHome;
        if (Changes(doneTask, isDone ? task->taskId : 0) || hasComeHome) reminder.Rest(), reminder.isUrgent = isDone;
        const bool isCovered = UIManager::Instance()->HasAnyActive(UILayerType::Window);
        const bool lingers = task && task->status == TaskStatus::InProgress && !isCovered &&
                             Panels::IsPresent(PanelType::ZonePanel) && !IsOnItsWay(*task);
        if (!(isDone || lingers) || IsHeBusy()) return reminder.Rest();
        if (IsThere("main.task_button") && !isCovered) {
            reminder.isUrgent = false;  // he sees it
            return reminder.Rest();
        }
        reminder.thresholdSeconds = isDone ? 10 : 7;
        if (reminder.IsDue()) PointTheWay(*task);
    }
    void OnDisabled() override {
        BasePanel::OnDisabled();
        reminder.Rest();
    }

private:
    void OnAnchorClicked(const std::string& anchorId) {
        if (std::exchange(wayId, {}) == anchorId) reminder.isUrgent = doneTask != 0;
    }

    // From where nothing leads back, as from a round or the choice of a present, he is not called away.
    void PointTheWay(const GameTaskItemModel& task) {
        constexpr double SecondsBetweenLooks = 0.2;
        if (const double now = Now(Clock::Unscaled); !reminder.IsSeen() && now >= nextLook) {
            nextLook = now + SecondsBetweenLooks;
            IGuideAnchor* found =
                doneTask ? GuidanceSolver::FindWayToReward() : FindWayFromMap(task, !reminder.HasTarget());
            wayId = found ? found->AnchorId() : "";
            if (found) SetHint(*hint, *words, doneTask ? text : found->Target().Get<GuideAnchor>()->hint);
        }
        IGuideAnchor* way = GuideAnchorRegistry::TryGet(wayId);
        way ? reminder.Point(*guide, way->Target(), hint.Get()) : reminder.Rest();
    }

    Ref<Node> guide, hint;
    Ref<Label> words;
    std::string text;

    IdleReminder reminder;
    int32_t doneTask = 0;
    double nextLook = 0;  // unscaled
    bool isHome = false;
    std::string wayId;  // at which the hand pointed, until the next tap
};

REGISTER(RewardReminder)

}  // namespace MainGame
