#pragma once
#include "ReZazeroveUI/Platform/PlatformBridge.h"

namespace ReZazerove {

// The player's choice stands before the motor. `GameConfig` keeps it, and has its default.
class VibrationManager {
public:
    static bool& EnableVibration() { return Application::Current().Service<VibrationManager>().enabled; }
    static void VibrateShort() {
        if (EnableVibration()) PlatformBridge::Instance().Adapter().VibrateShort();
    }
    static void VibrateLong() {
        if (EnableVibration()) PlatformBridge::Instance().Adapter().VibrateLong();
    }

private:
    bool enabled = true;
};

}  // namespace ReZazerove
