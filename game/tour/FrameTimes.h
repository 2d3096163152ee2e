#pragma once
#include "core/Event.h"

namespace Tour {

// Tells after each frame how many milliseconds of the processor it has cost the main thread, without drawing. What
// phone and server do between frames is not in it, nor the time in which other programs had the processor. A service.
struct FrameTimes {
    engine::Event<double> measured;
};

}  // namespace Tour
