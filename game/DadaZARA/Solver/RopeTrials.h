#pragma once
#include "DadaZARA/Solver/XpbdRope.h"

// Other ways to reel and to step one rope, for tools that experiment with it. A world uses none of them.
namespace DadaZARA {

// A reel that changes only the segment at its end, and adds or removes particles there.
namespace RopeReelEdge {

float TransferAtReel(XpbdRope& rope, bool start, float delta);  // returns what was really paid out
bool SplitReelEdge(XpbdRope& rope, bool start);                 // if it has grown long enough
bool WantsMergeReelEdge(const XpbdRope& rope, bool start);
void MergeReelEdge(XpbdRope& rope, bool start);

}  // namespace RopeReelEdge

// A step that may be taken back, wholly or in part: made before its prediction, used up to its finish.
class RopeStepTrial {
public:
    explicit RopeStepTrial(XpbdRope& rope) : rope(rope), before(rope.CaptureDeployment()) {}

    void RestoreReelStep();
    void RestorePrediction();
    void RestoreStepVelocity() { rope.V = before.Velocities; }
    bool WereNearbySegments(int a, int b) const;
    // The textbook's velocities, and friction for those on the floor.
    void UpdateVelocity(float h);
    void ApplyFloorFriction(float h, float floorY, float gravity, float friction);

    // The step has made no turn, segment or whole length worse than is allowed or than it was.
    bool IsTrialLengthAdmissible(float materialLimit) const;

    enum class Toward { Uniform, ContactArc };  // equal segments, or their lengths at the start of the step
    // Moves the rest lengths a part of the way there; their sum stays. A `maxSpan` of 0 is none.
    void RedistributeMaterial(Toward target, float maxSpan = 0);

    // ---- The shape that the step has arrived at, to be tried again in part
    void CaptureMotionTrial() { trial = rope.CaptureDeployment(); }
    // 0 is the start of the step, 1 the captured shape. The pins follow.
    void ApplyMotionTrial(float fraction);

    struct Turn {
        bool start;
        int pivot;
        Vec3 goal;
        float maxStep;  // of the end
        bool horizontalOnly = false;
    };
    // Swings the captured shape from one end to the pivot about that particle. False when nothing moves.
    bool RotateEndSpan(const Turn& turn);

private:
    XpbdRope& rope;
    XpbdRope::DeploymentSnapshot before, trial;
};

}  // namespace DadaZARA
