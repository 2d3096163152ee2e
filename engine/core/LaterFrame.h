#pragma once
#include "core/Task.h"

namespace engine {

// For work that is cut up to keep frames short. NextFrame goes on in the next pass over the tasks, and for whoever
// comes from a tap, a hook or an answer that is still in the present frame.
inline Task LaterFrame() {
    co_await EndOfFrame();
    co_await NextFrame();
}

}  // namespace engine
