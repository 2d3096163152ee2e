#pragma once
#include <memory>
#include <optional>
#include <string>

#include "MainGame/Core/Signals.h"
#include "MainGame/Guides/Hand/GuidanceSolver.h"

namespace ReZazerove {
struct GameTaskItemModel;
}

namespace MainGame {

// Leads the player to a target, tap by tap, with a pointing hand. It never moves him and forces nothing: a tap on
// another anchor, half a minute without progress or five seconds without a way end it. One guidance runs at a time,
// across scenes; it ends in GuidanceArrivedSignal or GuidanceStoppedSignal.
class GuidanceRunner : public Object {
public:
    static constexpr double TIMEOUT_SECONDS = 30, PATH_ERROR_WAIT_SECONDS = 5;
    static GuidanceRunner& Current();
    GuidanceRunner();

    struct Request {
        std::shared_ptr<const GuidanceTaskSO> task;
        std::optional<std::string> overrideTargetNode;
        const GameTaskItemModel* taskItem = nullptr;  // fills the node's placeholders, and may name the scene
        Json eventData;                               // fills them too, and comes back with the arrival
        std::string runtimeTargetScene;
    };
    // Replaces what runs. The run may be over before the call returns; without a task the handle is invalid.
    GuidanceRunHandle Start(const Request& request);
    void Stop() { Stop(GuidanceStopReason::OwnerRequested); }
    static void HideTipPanel();

    bool IsRunning() const { return run.has_value(); }
    GuidanceRunHandle CurrentHandle() const { return run ? run->handle : GuidanceRunHandle(); }
    std::string CurrentTaskGuidanceId() const { return CurrentHandle().TaskGuidanceId; }

    // ---- For the owner of a run. He who arrived last stays one until the next start, to begin his next leg.
    bool IsCurrent(const GuidanceRunHandle& owner) const { return run && run->handle == owner; }
    bool IsArrivalContinuation(const GuidanceRunHandle& owner) const {
        return owner.Generation > 0 && owner.Generation == arrivalContinuationGeneration;
    }
    bool CanActAsOwner(const GuidanceRunHandle& owner) const {
        return IsCurrent(owner) || IsArrivalContinuation(owner);
    }
    bool IsGenerationCurrent(const GuidanceRunHandle& owner) const {
        return owner.Generation > 0 && owner.Generation == lastIssuedGeneration;
    }
    bool TryStop(const GuidanceRunHandle& owner, GuidanceStopReason reason);
    bool TryHideTip(const GuidanceRunHandle& owner);
    std::optional<GuidanceRunHandle> TryRedirect(const GuidanceRunHandle& owner, const Request& next);

private:
    struct Run {
        GuidanceRunHandle handle;
        std::shared_ptr<const GuidanceTaskSO> task;
        std::string targetNode, overrideTargetScene;
        Json eventData;
        std::optional<GuidanceInstruction> lastInstruction;
        double lastActivityTime = 0;
        std::optional<double> waitingSince;
        bool isBlocked = false;  // a global panel shows: the hand is away and the time-outs stand
        bool tipPanelLoading = false;
    };

    void Tick();
    void Reevaluate();
    void TrackWaiting(const GuidanceInstruction& instruction, const GuidanceSolver::Place& place);
    void Point(const GuidanceInstruction& instruction);
    void OnTipPanelLoaded(AbstractBasePanel* panel);
    void OnAnchorClicked(const std::string& anchorId);
    void OnSceneLoaded(const std::string& scene);
    void OnTaskClaimed(const TaskClaimedSignal& signal);
    void OnPanelVisibilityChanged(const std::string&, bool) { Reevaluate(); }
    void Stop(GuidanceStopReason reason);
    void Arrive(std::string_view detail);

    std::optional<Run> run;
    int32_t lastIssuedGeneration = 0, arrivalContinuationGeneration = 0;
};

}  // namespace MainGame
