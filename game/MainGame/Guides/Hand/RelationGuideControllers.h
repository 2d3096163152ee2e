#pragma once
#include <optional>
#include <string>
#include <vector>

#include "MainGame/Core/Signals.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "core/Component.h"

// The two controllers that take a task's hand on from the hub to a person's card, and to the button on his screen.
namespace MainGame {

class FriendsClientsWindow;
class TeamPanel;

// A controller's own runs of the guidance runner, one anchor after another. It never touches somebody else's.
class OwnGuidance {
public:
    enum class Outcome { Pointing, NoTask, RedirectRefused, RunnerBusy, NotStarted };
    Outcome Ensure(std::shared_ptr<const GuidanceTaskSO> operateTask, const std::string& anchorId);
    bool IsRunning() const;
    void Release();

private:
    GuidanceRunHandle ownHandle;
};

// Chooses from the roster who can take a gift, and points the way until the gifts are on the screen. A player who
// strays finds the hand again where he left it.
class GiftGuideController : public Component {
public:
    static constexpr double DATA_WAIT_TIMEOUT = 15, WAIT_LOG_INTERVAL = 1, REPOINT_INTERVAL = 1.5;
    DESCRIBE(GiftGuideController, Component, navigateTask, operateTask)

protected:
    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override;

private:
    struct PlanStep {
        std::string Name, AnchorId;
    };
    struct Plan {
        std::vector<PlanStep> steps;
        PanelType pageOfCard;
        int32_t relationId;
    };

    void HandleArrived(const GuidanceArrivedSignal& signal);
    void FinishController();
    Task RunFlow();
    static TaskOf<bool> AwaitRoster();
    static std::optional<Plan> BuildPlan();
    TaskOf<bool> Follow(Plan plan);
    TaskOf<bool> Walk(Plan plan, size_t index);
    static bool IsStillTaker(const Plan& plan);
    bool PointAt(const std::string& anchorId);

    ConfigLink<GuidanceTaskSO> navigateTask{"TaskGuide/gift_sent"}, operateTask{"TaskGuide/gift_operate"};
    OwnGuidance own;
    TaskHandle flow;
};

// After a guidance that ends on the roster or the team: points at the person whom the task is about, then at what is
// to be done with him next. It never settles for another person, and gives up as soon as the player strays.
class TeamGuideController : public Component {
public:
    static constexpr double PANEL_WAIT_TIMEOUT = 10;
    static constexpr std::string_view CustomerMadeGuidanceId = "evt.customer.made",
                                      CustomerTrustGuidanceId = "evt.metric.customer_trust";
    DESCRIBE(TeamGuideController, Component, navigateTasks, operateTask)

protected:
    void OnEnabled() override;
    void OnDisabled() override;

private:
    enum class Phase { Idle, WaitingForData, GuidingToFriend, GuidingToGift };
    enum class GuideRoute { Friends, Team };

    void HandleArrived(const GuidanceArrivedSignal& signal);
    void OnPanelVisibilityChanged(const std::string& panelKey, bool isVisible);
    void Begin(Phase first, Task task);
    void FinishController();
    void GiveUp(std::string_view why);
    bool PointAt(const std::string& anchorId, Phase next);

    Task FriendsFlow();
    std::optional<std::string> ResolveFriendAnchor(FriendsClientsWindow& roster);
    Task TeamFlow();
    TaskOf<bool> PinTrustCustomer();
    std::optional<std::string> ResolveMemberAnchor(TeamPanel& team) const;
    Task GiftFlow();
    bool IsPageOfPointedAt() const;
    std::optional<std::string> ResolveReadyActionAnchor() const;
    std::optional<int32_t> WantedRelationId() const;  // 0: nobody in particular; none: somebody unknown

    std::vector<ConfigLink<GuidanceTaskSO>> navigateTasks;
    ConfigLink<GuidanceTaskSO> operateTask;

    Phase phase = Phase::Idle;
    GuideRoute route = GuideRoute::Friends;
    std::string activeFriendCode, activeGuidanceId, pointedCard;
    int32_t pinnedRelationId = 0;
    OwnGuidance own;
    TaskHandle flow;
};

}  // namespace MainGame
