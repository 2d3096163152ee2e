/*
 * Plays a flow of guide steps and publishes a signal at its start, at each step shown and at its
 * end. StartFlow loads the flow and calls EnterStep, which looks for the next step that can be
 * shown and either publishes it or waits for its anchor to register; AdvanceStep moves on from
 * there, and both running out of steps and StopFlow lead to EndFlow. A null `flow` means idle.
 * Listeners and the skip evaluator may call back into the module, so `flow` is tested again after
 * them.
 */
#include "ReZazerove/Guidance/GuideModule.h"

#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Tools/LogWords.h"
#include "core/Log.h"
#include "core/reflection/DataClass.h"

namespace ReZazerove {

REGISTER_DATA(GuideFlowSO)

const GuideStep* GuideModule::Step() const {
    // Null both when idle and when `step` is past the end; the latter is what ends the loop in
    // EnterStep.
    return flow && step < flow->steps.size() ? &flow->steps[step] : nullptr;
}

std::string GuideModule::CurrentStepId() const {
    return Step() ? Step()->stepId : "";
}

void GuideModule::StartFlow(const std::string& id) {
    if (id.empty()) return Log::Warning("[GuideModule] StartFlow called with empty flowId");
    if (flow) return Log::Warning("[GuideModule] StartFlow('{}') rejected: flow '{}' is already running", id, flowId);
    auto asset = ConfigRegistry::Get<GuideFlowSO>("Guide/" + id);
    if (!asset) return Log::Error("[GuideModule] Resources/Guide/{} not found", id);
    // Callers wait for the end of the flow that they asked for, whatever its file says.
    if (asset->flowId != id) Log::Warning("[GuideModule] Guide/{} has flowId '{}'", id, asset->flowId);

    // All state is set before the signal goes out, so its listeners already see the flow running.
    flow = asset;
    flowId = id;
    step = 0;
    if (asset->steps.empty())
        Log::Warning("[GuideModule] Flow '{}' has no steps; firing Started + Ended immediately", id);
    else
        Log::Info("[GuideModule] StartFlow '{}' (stepCount={})", id, asset->steps.size());
    SignalBus::Publish(GuideFlowStartedSignal{id});
    if (flow != asset) return;  // a listener has stopped it
    // An empty flow still gets its end signal, so whoever waits for the end is not left hanging.
    if (asset->steps.empty())
        EndFlow(true);
    else
        EnterStep(0);
}

void GuideModule::EnterStep(size_t index) {
    // With step 0 skipped, step 1 lacking an anchor id and step 2 on the screen, the loop stops at
    // 2 and publishes only that one.
    for (step = index; Step(); ++step) {
        const GuideStep& entered = *Step();
        bool skipped = StepSkipEvaluator && StepSkipEvaluator(flowId, entered.stepId);
        // Must come before `entered` is used again: the step belongs to the asset, which the
        // module no longer holds once the flow has ended.
        if (!flow) return;  // it has stopped the flow
        if (skipped) {
            Log::Info("[GuideModule] step[{}] '{}' 命中业务跳过判定，跳过该步", step, entered.stepId);
        } else if (entered.anchorId.empty()) {
            Log::Error("[GuideModule] step[{}] '{}' has empty anchorId; skipping", step, entered.stepId);
        } else if (GuideAnchorRegistry::TryGet(entered.anchorId)) {
            return PublishStepEntered();
        } else {
            Log::Info("[GuideModule] step[{}] '{}' waiting for anchor '{}' to register", step, entered.stepId,
                      entered.anchorId);
            waiting = true;
            GuideAnchorRegistry::OnAnchorRegistered().AddOnce({this, &GuideModule::OnAnchorRegistered});
            return;
        }
    }
    EndFlow(true);
}

void GuideModule::OnAnchorRegistered(const std::string& anchorId) {
    // The event comes for anchors of all kinds; only the one that the current step waits for
    // counts.
    if (!waiting || !Step() || Step()->anchorId != anchorId) return;
    // Cleared before publishing, or a listener that advances at once would be refused by
    // AdvanceStep.
    waiting = false;
    GuideAnchorRegistry::OnAnchorRegistered().Remove({this, &GuideModule::OnAnchorRegistered});
    PublishStepEntered();
}

void GuideModule::PublishStepEntered() {
    const GuideStep& entered = *Step();
    Log::Info("[GuideModule] step entered flow='{}' step='{}' anchor='{}' bgAdvance={}", flowId, entered.stepId,
              entered.anchorId, TrueOrFalse(entered.advanceOnBackgroundClick));
    // Nothing here touches the flow after the signal, since a listener may have advanced or
    // stopped it.
    SignalBus::Publish(GuideStepEnteredSignal{flowId, entered.stepId, entered.anchorId, entered.hintLocKey,
                                              entered.holePadding, entered.advanceOnBackgroundClick,
                                              entered.hideGuideImage});
}

void GuideModule::AdvanceStep() {
    if (!flow) return Log::Warning("[GuideModule] AdvanceStep called while no flow is running");
    if (waiting)
        return Log::Warning("[GuideModule] step '{}' 等待锚点 '{}' 注册中，忽略本次推进请求（防跳步）", Step()->stepId,
                            Step()->anchorId);
    // From the last step this index equals the number of steps, so EnterStep goes straight to
    // EndFlow(true).
    EnterStep(step + 1);
}

void GuideModule::StopFlow() {
    // OnExitGame and OnDestroyModule both come here; the second call finds no flow and publishes
    // nothing.
    if (!flow) return;
    Log::Info("[GuideModule] StopFlow flow='{}' step='{}'", flowId, CurrentStepId());
    EndFlow(false);
}

void GuideModule::EndFlow(bool completed) {
    if (std::exchange(waiting, false))
        GuideAnchorRegistry::OnAnchorRegistered().Remove({this, &GuideModule::OnAnchorRegistered});
    // Idle before anybody hears of it, so that a listener may start the next flow at once.
    flow = nullptr;
    // The id is taken out first because the signal still needs it after the member has been
    // emptied.
    std::string ended = std::exchange(flowId, {});
    Log::Info("[GuideModule] flow ended id='{}' completed={}", ended, TrueOrFalse(completed));
    SignalBus::Publish(GuideFlowEndedSignal{ended, completed});
}

}  // namespace ReZazerove
