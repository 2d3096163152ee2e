/*
 * Turns progress that jumps into a displayed value that follows evenly. SetReal, called directly
 * or through MarkStep, raises the target and starts a new segment from what is displayed now. Tick
 * moves the display along that segment and raises OnCompleted when it arrives at 1; the driver
 * calls it on each update with unscaled time.
 */
#include "ReZazeroveUI/Widgets/SmoothProgress.h"

#include <algorithm>

#include "core/Log.h"
#include "core/Now.h"
#include "core/maths/Maths.h"

namespace ReZazerove {

namespace {
constexpr std::string_view LogPrefix = "[SmoothProgressTracker] ";
constexpr float Tolerance = 0.0001f;
}  // namespace

void SmoothProgressTracker::SetReal(float value) {
    value = std::clamp(value, 0.0f, 1.0f);
    // A value lower by no more than Tolerance counts as rounding and is dropped below without a
    // warning.
    if (value < realProgress - Tolerance)
        return Log::Warning("{}真进度回退被忽略: current={:.3f}, requested={:.3f}", LogPrefix, realProgress, value);
    if (value <= realProgress) return;
    realProgress = value;
    segmentStartDisplayed = displayedProgress;
    segmentElapsedSeconds = 0;
}

void SmoothProgressTracker::Tick(float deltaTime) {
    if (deltaTime <= 0 || displayedProgress >= realProgress - Tolerance) return;
    segmentElapsedSeconds += deltaTime;
    // On the way from 0.2 to 0.6 in 0.2 seconds, 0.05 seconds make a quarter, so 0.3 shows. The
    // lower bound avoids dividing by 0.
    const float share = std::min(segmentElapsedSeconds / std::max(MinSegmentSeconds, Tolerance), 1.0f);
    const float way = realProgress - segmentStartDisplayed;
    const float next = std::clamp(segmentStartDisplayed + way * share, displayedProgress, realProgress);
    if (Maths::Approximately(next, displayedProgress)) return;
    displayedProgress = next;
    OnDisplayedChanged(next);
    if (completedFired || displayedProgress < 1 - Tolerance) return;
    displayedProgress = 1;
    completedFired = true;
    OnCompleted();
}

void SmoothProgressTracker::DeclareSteps(std::vector<std::string> names) {
    declaredSteps = std::move(names);
    currentStepIndex = 0;
}

void SmoothProgressTracker::MarkStep(std::string_view stepName) {
    const size_t total = declaredSteps.size();
    if (total == 0) return Log::Warning("{}未声明 steps，无法 MarkStep({})", LogPrefix, stepName);
    if (stepName.empty()) return MarkStep();
    const auto next = declaredSteps.begin() + static_cast<std::ptrdiff_t>(currentStepIndex);
    // Searches only the steps not yet done, so a name declared twice is found one after the other.
    const auto found = std::find(next, declaredSteps.end(), stepName);
    if (found == declaredSteps.end())
        return Log::Warning("{}未找到 step={}（当前指针 index={}, total={}）", LogPrefix, stepName, currentStepIndex,
                            total);
    // Of four steps, naming the third puts the index at 2; MarkStep then makes it 3 and the
    // progress 0.75.
    currentStepIndex = static_cast<size_t>(found - declaredSteps.begin());
    MarkStep();
}

void SmoothProgressTracker::MarkStep() {
    if (declaredSteps.empty()) return;
    currentStepIndex = std::min(currentStepIndex + 1, declaredSteps.size());
    SetReal(static_cast<float>(currentStepIndex) / static_cast<float>(declaredSteps.size()));
}

void SmoothProgressTracker::Reset() {
    declaredSteps.clear();
    currentStepIndex = 0;
    // Written directly, since SetReal refuses to go back.
    realProgress = displayedProgress = segmentStartDisplayed = segmentElapsedSeconds = 0;
    completedFired = false;
    OnDisplayedChanged(0);
}

// ---- Driver

SmoothProgressDriver& SmoothProgressDriver::Attach(Node& host, SmoothProgressTracker& tracker) {
    auto& driver = host.Add<SmoothProgressDriver>();
    driver.tracker = &tracker;
    return driver;
}

void SmoothProgressDriver::DetachAndDestroy() {
    tracker = nullptr;
    Destroy(*this);
}

void SmoothProgressDriver::OnUpdate() {
    if (tracker) tracker->Tick(FrameSeconds(Clock::Unscaled));
}

}  // namespace ReZazerove
