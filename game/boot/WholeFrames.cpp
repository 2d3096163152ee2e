#include "boot/WholeFrames.h"

#include <algorithm>

#include "core/Application.h"
#include "core/Now.h"
#include "graphics/FrameStatistics.h"
#include "ui/Interface.h"

namespace Boot {

using namespace engine;

static constexpr double LongestKeptBack = 0.5;
static constexpr int FewestKeptBack = 5;  // the frame that opens a screen may itself take long

// One that was lifted is listed for a frame more: the one that begins what it has tapped.
static bool IsFingerDown() {
    return std::ranges::any_of(Application::Current().Service<Interface>().pointers.All(),
                               [](const auto& finger) { return finger.phase < Pointers::Phase::Ended; });
}

bool WholeFrames::MayShow(const FrameStatistics& frame) {
    const double now = Now(Clock::Real);
    framesWithHoles = frame.holes > 0 ? framesWithHoles + 1 : 0;
    if (framesWithHoles <= 1) firstAt = now;
    const bool hasTakenLong = framesWithHoles > FewestKeptBack && now - firstAt >= LongestKeptBack;
    return framesWithHoles == 0 || hasTakenLong || IsFingerDown();
}

}  // namespace Boot
