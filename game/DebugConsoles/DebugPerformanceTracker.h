#pragma once
#include <array>
#include <string>

namespace DebugConsoles {

// Frame times, and the texts about them and about memory; the texts carry colour tags. A service.
class DebugPerformanceTracker {
public:
    static constexpr float SpikeThresholdMs = 33.33f, SmoothingFactor = 0.1f;
    static constexpr size_t HistorySize = 60;
    static DebugPerformanceTracker& Current();

    void Update(float unscaledDeltaTime);
    void Reset() { *this = {}; }

    float GetCurrentFPS() const { return smoothedFrameTime > 0 ? 1 / smoothedFrameTime : 60; }
    float GetCurrentFrameTimeMs() const { return lastFrameTime * 1000; }
    float GetSmoothedFrameTimeMs() const { return smoothedFrameTime * 1000; }
    bool IsSpikeDetected() const { return spikeDetected; }
    float GetSpikeDurationMs() const { return spikeDetected ? spikeDurationMs : 0; }
    // Of the last HistorySize frames; 0 before the first.
    float GetMinFrameTimeMs() const;
    float GetMaxFrameTimeMs() const;

    std::string GetFrameRateComparison() const;
    std::string GetPerformanceSummary() const;
    static std::string GetMemoryInfo();

private:
    std::array<float, HistorySize> frameTimeHistory{};
    size_t currentIndex = 0, sampleCount = 0;
    float smoothedFrameTime = 0, lastFrameTime = 0, spikeDurationMs = 0;
    bool spikeDetected = false;
};

}  // namespace DebugConsoles
