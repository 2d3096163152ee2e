#pragma once
#include <optional>

#include "MainGame/Story/Playback/StoryAssets.h"

namespace MainGame {

// Keeps taps away while a picture loads, and for a moment after a new one has appeared, so that it is seen. A load that
// hangs keeps them away only so long. Times are unscaled seconds.
class StoryClickGate {
public:
    enum Picture { Background, Portrait };
    float assetLoadGateTimeout = 5, assetReadyClickDelay = 1;  // 0: none

    void Hear(Picture picture, StoryLoad change);
    void Update();
    void Open();

    bool IsLoading(Picture picture) const { return loading[picture]; }
    bool IsAssetLoading() const { return loading[Background] || loading[Portrait]; }
    bool IsClickHoldActive() const { return clickHoldUntil.has_value(); }
    bool IsResourceGated() const { return IsAssetLoading() || IsClickHoldActive(); }
    DESCRIBE(StoryClickGate, Record, assetLoadGateTimeout, assetReadyClickDelay)

private:
    bool loading[2] = {}, assetLoadApplied = false;
    std::optional<double> assetLoadStartTime, clickHoldUntil;
};

}  // namespace MainGame
