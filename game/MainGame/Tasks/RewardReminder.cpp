#include "MainGame/Core/CommandsUnderWay.h"
#include "MainGame/Guides/Chains/HubMoment.h"
#include "MainGame/Guides/Hand/GuidanceSolver.h"
#include "MainGame/Guides/IdleReminder.h"
#include "MainGame/Guides/Pointing.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Story/StoryTriggerQueue.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Guide/Reach.h"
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

}  // namespace

// Leads whoever has done his task back to its reward, wherever he is: out of the page or the venue, and then to the
// town. There the task's own widget reminds him. Who follows the hand finds the next one at once.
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
        if (Changes(doneTask, isDone ? task->taskId : 0) || hasComeHome) reminder.isUrgent = isDone;
        if (HubMoment::IsStoryPlaying() || (isHome && IsAfterStory() && IsAnswerOnItsWay()))
            storySeenAt = Now(Clock::Unscaled);
        if (!isDone || IsHeBusy()) return reminder.Rest();
        if (IsThere("main.task_button") && !UIManager::Instance()->HasAnyActive(UILayerType::Window)) {
            reminder.isUrgent = false;  // he sees it
            return reminder.Rest();
        }
        if (!IsAfterStory() && reminder.IsDue()) PointTheWay();
    }
    void OnDisabled() override {
        BasePanel::OnDisabled();
        reminder.Rest();
    }

private:
    // Seconds, in which a tutorial that a story brings takes him to the town by itself. It may wait for a letter, so
    // they begin anew with what the server has still to say.
    static constexpr double AfterStory = 3;
    bool IsAfterStory() const { return Now(Clock::Unscaled) - storySeenAt < AfterStory; }
    static bool IsAnswerOnItsWay() { return IsAnyCommandUnderWay() || MailService::Current().IsListAskedFor(); }

    void OnAnchorClicked(const std::string& anchorId) {
        if (std::exchange(wayId, {}) == anchorId) reminder.isUrgent = doneTask != 0;
    }

    // From where nothing leads back, as from a round or the choice of a present, he is not called away.
    void PointTheWay() {
        IGuideAnchor* way = GuideAnchorRegistry::TryGet("dessert_task");  // that shop has a task card of its own
        if (!way || !IsWithinReach(way->Target())) way = GuidanceSolver::FindWayToTown();
        if (!way) return reminder.Rest();
        wayId = way->AnchorId();
        if (!reminder.Point(*guide, way->Target())) return;
        SetHint(*hint, *words, text);
        PointAt(*guide->FindDeep("hand"), way->Target(), hint.Get());
    }

    Ref<Node> guide, hint;
    Ref<Label> words;
    std::string text;

    IdleReminder reminder;
    int32_t doneTask = 0;
    double storySeenAt = -AfterStory;  // unscaled
    bool isHome = false;
    std::string wayId;  // at which the hand pointed, until the next tap
};

REGISTER(RewardReminder)

}  // namespace MainGame
