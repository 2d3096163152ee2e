#pragma once
#include <cstdint>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"
#include "DadaZARA.Levels/Layout/RopeSolution.h"
#include "DadaZARA/Gestures/RopePointerMath.h"
#include "core/Task.h"
#include "core/maths/Random.h"

namespace DadaZARA {

class RopeWorld;
struct BoardSocket;
struct RopeHandle;

// Seconds are simulated ones.
struct RopeSolutionReplayOptions {
    float Dt = 1.0f / 60;
    float DtSpread = 0;  // uneven frames: each is longer than Dt by up to so much, the same in every run
    float ArriveRadius = 0.035f;
    float StepTimeoutSeconds = 4;  // for carrying, and again for settling
    float RetractTimeoutSeconds = 8;
    // A player who thinks so long after each move. Ropes leave meanwhile, and their steps are left out.
    float PauseSeconds = 0;
    int PointerId = 9001;
};

struct RopeSolutionReplayStats {
    bool Success = false;
    std::string Failure;  // a short code: "arrive-timeout"
    int CompletedSteps = 0, Transits = 0, Frames = 0;
    float SimulatedSeconds = 0;
    float MaxLengthError = 0, MaxPenetration = 0, MaxCrowding = 0, MaxLiftY = 0;
    float MinSocketPixels = LargestFloat;  // between any two handles
    int Crossings = 0;                     // segments that went through another rope, if the solver measures them
    int MostParticles = 0;                 // of all ropes in play together
    bool AllRetracted = false;
    int RopeCountAtEnd = 0;
};

// Plays a solution as a finger would, one fixed tick a frame. World, layout and solution must outlive the run.
class RopeSolutionReplay {
public:
    RopeSolutionReplay(RopeWorld& world, const RopeLayoutV2& layout, const RopeSolution& solution,
                       RopeSolutionReplayOptions options = {})
        : world(world), layout(layout), solution(solution), options(options) {}

    RopeSolutionReplayStats Stats;

    // All steps, and then until every rope has left.
    engine::Task Run();
    // One move. Gives its failure, or nothing.
    engine::TaskOf<std::string> Play(RopeSolutionStep step);

private:
    engine::TaskOf<std::string> RunSteps();
    engine::TaskOf<std::string> RunStep(const RopeSolutionStep& step, RopeHandle& handle, const BoardSocket& target);
    engine::TaskOf<std::string> Carry(const RopeSolutionStep& step, RopeHandle& handle, BoardPoint target);
    engine::Task WaitForRetraction(float seconds);
    std::string Verdict(const RopeHandle& handle, const BoardSocket& target) const;

    int IndexOfRope(std::string_view ropeId) const;  // -1 for none
    bool Inject(RopePointerPhase phase, Vec3 place);
    std::string Abort(std::string reason);
    float Tick();
    void Accumulate();

    RopeWorld& world;
    const RopeLayoutV2& layout;
    const RopeSolution& solution;
    RopeSolutionReplayOptions options;
    engine::Random frames{1};
};

}  // namespace DadaZARA
