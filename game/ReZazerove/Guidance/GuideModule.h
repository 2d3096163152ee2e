#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "ReZazerove/GameModule.h"
#include "core/Event.h"

namespace ReZazerove {

// One thing that the player is asked to tap.
struct GuideStep : Record {
    std::string stepId;
    std::string anchorId;                   // of the GuideAnchor to point at
    std::string hintLocKey;                 // Chinese text of the bubble; none without it
    int32_t holePadding = 8;                // pixels around the target that count as it
    bool advanceOnBackgroundClick = false;  // a tap beside the hole leads on, without touching the target
    bool hideGuideImage = false;            // for targets that fill the screen
    DESCRIBE(GuideStep, Record, stepId, anchorId, hintLocKey, holePadding, advanceOnBackgroundClick, hideGuideImage)
};
// content/data/Guide/FLOW.xml
struct GuideFlowSO : Record {
    std::string flowId;
    std::vector<GuideStep> steps;
    DESCRIBE(GuideFlowSO, Record, flowId, steps)
};

struct GuideFlowStartedSignal {
    std::string FlowId;
};
struct GuideStepEnteredSignal {
    std::string FlowId, StepId, AnchorId, HintLocKey;
    int32_t HolePadding;
    bool AdvanceOnBackgroundClick, HideGuideImage;
};
struct GuideFlowEndedSignal {
    std::string FlowId;
    bool Completed;  // false: it was stopped
};

// Plays one tutorial at a time. It draws nothing: an overlay listens to the signals, shows the way to the anchor, and
// reports taps with AdvanceStep. A step waits until its anchor is on the screen, without a limit and deaf to taps;
// whoever shows it decides when to give up.
class IGuideModule : public IGameModule {
public:
    virtual bool IsRunning() const = 0;
    virtual std::string CurrentFlowId() const = 0;
    virtual std::string CurrentStepId() const = 0;          // already while it waits for its anchor
    virtual void StartFlow(const std::string& flowId) = 0;  // refused while another one runs
    virtual void StopFlow() = 0;
    virtual void AdvanceStep() = 0;

    // Passes over a step when it answers true. Whoever sets it takes it away again.
    std::function<bool(const std::string& flowId, const std::string& stepId)> StepSkipEvaluator;
};

class GuideModule final : public IGuideModule {
public:
    ModuleMetadata Metadata() const override { return ModuleMetadata::Of<GuideModule>().Provides<IGuideModule>(); }
    void OnInit(IServiceContainer&) override {}
    void OnExitGame() override { StopFlow(); }
    void OnDestroyModule() override { StopFlow(); }

    bool IsRunning() const override { return flow != nullptr; }
    std::string CurrentFlowId() const override { return flowId; }
    std::string CurrentStepId() const override;
    void StartFlow(const std::string& flowId) override;
    void StopFlow() override;
    void AdvanceStep() override;

private:
    const GuideStep* Step() const;
    void EnterStep(size_t index);
    void PublishStepEntered();
    void OnAnchorRegistered(const std::string& anchorId);
    void EndFlow(bool completed);

    std::shared_ptr<const GuideFlowSO> flow;
    std::string flowId;
    size_t step = 0;
    bool waiting = false;  // for the anchor of `step`
};

}  // namespace ReZazerove
