/*
 * Logs the platform and the recording state at the first Init; the initialised flag makes later
 * calls do nothing.
 */
#include "ReZazeroveUI/Platform/ScreenCaptureGuard.h"

#include "ReZazerove/Tools/LogWords.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "device/Device.h"

namespace ReZazerove {

void ScreenCaptureGuard::Init() {
    if (!First(initialised)) return;
    Log::Info("[ScreenCaptureGuard] 初始化完成：platform={}，当前录屏中={}", Device::Current().Info().platform,
              TrueOrFalse(IsCapturing));
}

}  // namespace ReZazerove
