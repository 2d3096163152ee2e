/*
 * Decides from the load reports of two pictures, and from the time, whether taps are kept away.
 * Hear closes the gate and starts the moment after loading; Update, which has to run each frame,
 * ends that moment or gives up on a hanging load.
 */
#include "MainGame/Story/Playback/StoryClickGate.h"

#include "core/Log.h"
#include "core/Now.h"

namespace MainGame {

void StoryClickGate::Hear(Picture picture, StoryLoad change) {
    loading[picture] = change == StoryLoad::Begun;
    // Kept until both pictures are done: a background applied during a portrait's load still earns
    // its delay afterwards.
    assetLoadApplied |= change == StoryLoad::Applied;
    if (IsAssetLoading()) {
        // A second load beginning meanwhile does not restart the timeout.
        assetLoadStartTime = assetLoadStartTime.value_or(Now(Clock::Unscaled));
        return clickHoldUntil.reset();
    }
    assetLoadStartTime.reset();
    if (!std::exchange(assetLoadApplied, false) || assetReadyClickDelay <= 0) return;
    clickHoldUntil = Now(Clock::Unscaled) + assetReadyClickDelay;
    Log::Info("[StoryDialogPanel] 背景/立绘全部就绪，点击延迟 {:.2f}s 后解锁: frame={}", assetReadyClickDelay,
              FrameNumber());
}

void StoryClickGate::Update() {
    if (clickHoldUntil && Now(Clock::Unscaled) >= *clickHoldUntil) {
        clickHoldUntil.reset();
        Log::Info("[StoryDialogPanel] 资源就绪点击延迟到期，点击解锁: frame={}", FrameNumber());
    }
    if (!assetLoadStartTime || assetLoadGateTimeout <= 0 ||
        Now(Clock::Unscaled) - *assetLoadStartTime <= assetLoadGateTimeout)
        return;
    Log::Warning(
        "[StoryDialogPanel] 背景/立绘加载闸门超时（{:.1f}s）强制解锁点击: bgLoading={} portraitLoading={} frame={}",
        assetLoadGateTimeout, loading[Background], loading[Portrait], FrameNumber());
    Open();
}

void StoryClickGate::Open() {
    loading[Background] = loading[Portrait] = assetLoadApplied = false;
    assetLoadStartTime = clickHoldUntil = std::nullopt;
}

}  // namespace MainGame
