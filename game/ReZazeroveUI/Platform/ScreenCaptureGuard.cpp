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

void ScreenCaptureGuard::SetPreventCapture(bool enable) {
    if (Device::Current().PreventCapture(enable))
        Log::Info("[ScreenCaptureGuard] Android FLAG_SECURE {}", enable ? "已开启（禁止截屏/录屏）" : "已关闭");
}

}  // namespace ReZazerove
