#pragma once
#include "ReZazerove/Engine.h"
#include "core/Application.h"
#include "core/Event.h"

namespace ReZazerove {

// Nothing here notices a recording or a screenshot; the events are there for a platform that does.
class ScreenCaptureGuard {
public:
    static ScreenCaptureGuard& Instance() { return Application::Current().Service<ScreenCaptureGuard>(); }
    void Init();
    void SetPreventCapture(bool) {}  // has no effect: players may take pictures of the game
    bool IsCapturing = false;
    Event<bool> OnCaptureStateChanged;
    Event<> OnScreenshotDetected;

private:
    bool initialised = false;
};

}  // namespace ReZazerove
