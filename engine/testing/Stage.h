#pragma once
#include "core/Application.h"
#include "testing/ManualTime.h"

namespace engine {

// A whole application without a display, driven by hand.
class Stage {
public:
    ManualTime time;
    Application application{&time};

    void Frame(double seconds = 1.0 / 60) {
        time.seconds += seconds;
        application.Frame();
    }
    void Run(double seconds) {
        for (double end = time.seconds + seconds - 1e-9; time.seconds < end;) Frame();
    }
    Node& Scene() { return application.world.Scene(); }
};

}  // namespace engine
