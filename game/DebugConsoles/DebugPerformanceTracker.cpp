/*
 * Each frame's length goes into a ring of the last 60 and into a running mean, and the texts are
 * composed from these on demand. Update must run once a frame before they are read, since the
 * getters only read what it left behind. Lengths are held in seconds and turned into milliseconds
 * on the way out.
 */
#include "DebugConsoles/DebugPerformanceTracker.h"

#include "device/Memory.h"

namespace DebugConsoles {

using namespace engine;

// Both bounds are inclusive: 45 FPS against a target of 60 gives 0.75, which is under 0.95 but
// over 0.7, so yellow.
static const char* Verdict(float value, float good, float bearable) {
    return value >= good ? "green" : value >= bearable ? "yellow" : "red";
}

DebugPerformanceTracker& DebugPerformanceTracker::Current() {
    return Application::Current().Service<DebugPerformanceTracker>();
}

void DebugPerformanceTracker::Update(float seconds) {
    frameTimeHistory[currentIndex] = lastFrameTime = seconds;
    currentIndex = (currentIndex + 1) % HistorySize;
    sampleCount = std::min(sampleCount + 1, HistorySize);
    // The first frame is taken whole, so the mean need not climb from 0. Later ones move it by a
    // tenth of the difference: 0.020 followed by 0.030 gives 0.021.
    smoothedFrameTime += (smoothedFrameTime > 0 ? SmoothingFactor : 1) * (seconds - smoothedFrameTime);

    const bool wasSpiking = std::exchange(spikeDetected, seconds * 1000 > SpikeThresholdMs);
    spikeDurationMs = wasSpiking ? spikeDurationMs + seconds * 1000 : 0;
}

float DebugPerformanceTracker::GetMinFrameTimeMs() const {
    // Slots not yet written hold 0 and would win the minimum, so only the filled ones are
    // searched. The maximum can take the whole array.
    return sampleCount ? std::ranges::min(std::span(frameTimeHistory).first(sampleCount)) * 1000 : 0;
}

float DebugPerformanceTracker::GetMaxFrameTimeMs() const {
    return std::ranges::max(frameTimeHistory) * 1000;
}

std::string DebugPerformanceTracker::GetFrameRateComparison() const {
    const auto target = static_cast<float>(Application::Current().targetFrameRate);
    return Format("<color={0}>实际(Actual): {1:F1} FPS ({2:F1}ms)</color>\n目标(Target): {3}",
                  target < 1 ? "white" : Verdict(GetCurrentFPS() / target, 0.95f, 0.7f), GetCurrentFPS(),
                  GetCurrentFrameTimeMs(),
                  target < 1 ? "无限制(Unlimited)" : Format("{0} FPS ({1:F1}ms)", target, 1000 / target));
}

std::string DebugPerformanceTracker::GetPerformanceSummary() const {
    std::string text =
        Format("<color={0}>当前帧率(Current FPS): {1:F1}</color>\n", Verdict(GetCurrentFPS(), 50, 30), GetCurrentFPS());
    text += Format("帧时间(Frame Time): {0:F1}ms (平滑(Smoothed): {1:F1}ms)\n", GetCurrentFrameTimeMs(),
                   GetSmoothedFrameTimeMs());
    if (spikeDetected) text += Format("<color=red>⚠ 卡顿中(Spiking): {0:F0}ms</color>\n", spikeDurationMs);
    text += Format("最小帧时间(Min): {0:F1}ms | 最大帧时间(Max): {1:F1}ms\n", GetMinFrameTimeMs(), GetMaxFrameTimeMs());
    return text + GetFrameRateComparison() + "\n";
}

std::string DebugPerformanceTracker::GetMemoryInfo() {
    const MemoryUse use = MemoryUse::Now();
    const auto megabytes = [](int64_t bytes) { return static_cast<double>(bytes >> 20); };
    return Format("托管内存(Heap): {0:F1}MB / {1:F1}MB\n", megabytes(use.heapUsed), megabytes(use.heapReserved)) +
           Format("总内存(Total): {0:F1}MB\n", megabytes(use.resident));
}

}  // namespace DebugConsoles
