#include "boot/WholeFrames.h"

#include <algorithm>

#include "core/Application.h"
#include "graphics/FrameStatistics.h"
#include "ui/Interface.h"

namespace Boot {

using namespace engine;

static constexpr int MostKeptBack = 30;

// One that was lifted is listed for a frame more: the one that begins what it has tapped.
static bool IsFingerDown() {
    return std::ranges::any_of(Application::Current().Service<Interface>().pointers.All(),
                               [](const auto& finger) { return finger.phase < Pointers::Phase::Ended; });
}

bool WholeFrames::MayShow(const FrameStatistics& frame) {
    framesWithHoles = frame.holes > 0 ? framesWithHoles + 1 : 0;
    return framesWithHoles == 0 || framesWithHoles > MostKeptBack || IsFingerDown();
}

}  // namespace Boot
