#pragma once
#include <chrono>
#include <cstdint>
#include <string_view>

namespace DadaZARA {

// What a world tells about its own work. Nothing in here has any effect on it.
struct RopeStats {
    // ---- The last frame: its four stages; Solve is Simulate and Mesh, Frame all of them
    float PrepareMs = 0, SimulateMs = 0, MeshMs = 0, JudgeMs = 0, SolveMs = 0, FrameMs = 0;
    // Inside Simulate. The broadphase is counted in the contact build too.
    float ProbeBroadphaseMs = 0, ProbeContactBuildMs = 0, ProbeConstraintMs = 0, ProbeContactSolveMs = 0;
    void ResetProbe() { ProbeBroadphaseMs = ProbeContactBuildMs = ProbeConstraintMs = ProbeContactSolveMs = 0; }
    int ActualSubsteps = 0;  // fewer than planned when the world fell asleep

    // ---- Since the world was made
    int64_t ResponsiveSubstepCount = 0, ResponsiveMainPassCount = 0, ResponsiveCleanupPassCount = 0;
    int64_t ResponsiveSkippedCleanupRopePasses = 0, ResponsiveEarlyMainCount = 0;
    int64_t StrandJobBatches = 0, ContactJobBatches = 0;

    // ---- Since the last reset. This solver accepts every substep; the other five are there for the reports' columns
    int64_t AcceptedSteps = 0;
    int64_t RejectedSteps = 0, LimitedSteps = 0, RefinedSteps = 0, PartialSteps = 0, TensionRecoverySteps = 0;
    std::string_view LastLimitReason = "None";  // what held the driven handle back: "Contact" or "Length"
    void ResetSteps() {
        AcceptedSteps = RejectedSteps = LimitedSteps = RefinedSteps = PartialSteps = TensionRecoverySteps = 0;
        LastLimitReason = "None";
    }
};

class Stopwatch {
public:
    float Milliseconds() const { return std::chrono::duration<float, std::milli>(Clock::now() - start).count(); }
    // The same, and starts again.
    float Lap() {
        const float passed = Milliseconds();
        start = Clock::now();
        return passed;
    }

private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point start = Clock::now();
};

}  // namespace DadaZARA
