#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Component.h"
#include "core/Event.h"

namespace ReZazerove {

// Shows progress that comes in jumps as one that flows: towards each new value in a straight line, never backwards.
//
//     progress.OnDisplayedChanged.Add({this, &LoginPanel::ShowProgress});
//     SmoothProgressDriver::Attach(node, progress);
//     progress.SetReal(0.3f);
class SmoothProgressTracker final : public Object {
public:
    float MinSegmentSeconds = 0.2f;  // how long the way to a new value takes

    void SetReal(float value);  // from 0 to 1; what is lower than before is ignored
    // Or by steps: the one that is done takes all before it along.
    void DeclareSteps(std::vector<std::string> names);
    void MarkStep(std::string_view stepName);
    void MarkStep();  // the next one

    void Tick(float deltaTime);
    void Reset();

    float Real() const { return realProgress; }
    float Displayed() const { return displayedProgress; }
    bool IsDisplayCompleted() const { return completedFired; }
    Event<float> OnDisplayedChanged;
    Event<> OnCompleted;  // once, when the display reaches the end

private:
    float realProgress = 0, displayedProgress = 0;
    float segmentStartDisplayed = 0, segmentElapsedSeconds = 0;
    bool completedFired = false;
    std::vector<std::string> declaredSteps;
    size_t currentStepIndex = 0;  // as many are done
};

// Moves a tracker on each frame, in a paused game too, for as long as its node is there.
class SmoothProgressDriver final : public Component {
public:
    static SmoothProgressDriver& Attach(Node& host, SmoothProgressTracker& tracker);
    void DetachAndDestroy();

    Ref<SmoothProgressTracker> tracker;
    DESCRIBE(SmoothProgressDriver, Component)

protected:
    void OnUpdate() override;
};

}  // namespace ReZazerove
