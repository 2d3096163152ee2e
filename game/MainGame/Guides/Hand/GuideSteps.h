#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "core/Event.h"

namespace MainGame {

struct TaskGuidance;

// Lets several controllers veto steps of guide flows, through the guide module's one hook.
class GuideStepSkipBridge : public Object {
public:
    using Evaluator = Delegate<void(const std::string& flowId, const std::string& stepId, bool& skip)>;
    static GuideStepSkipBridge& Current();

    // An evaluator sets `skip` to veto a step. It leaves with its owner.
    void Register(const Evaluator& evaluator);
    void Unregister(const Evaluator& evaluator) { evaluators.Remove(evaluator); }
    bool Evaluate(const std::string& flowId, const std::string& stepId);

private:
    Event<const std::string&, const std::string&, bool&> evaluators;
};

namespace TaskGuidanceExecutor {
// Opens the panel, scene or story that a task names. False when it is misconfigured or was refused.
bool Execute(const TaskGuidance& guidance);
}  // namespace TaskGuidanceExecutor

}  // namespace MainGame
