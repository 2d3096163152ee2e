#pragma once
#include <vector>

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

// Between a prediction and its finish: going back on it, wholly or in part.
namespace RopeStepBack {

void RestoreReelStep(XpbdRope& rope);
void RestorePrediction(XpbdRope& rope);
void RestoreStepVelocity(XpbdRope& rope);
bool WereNearbySegments(const XpbdRope& rope, int a, int b);
// The textbook's velocities, and friction for those on the floor.
void UpdateVelocity(XpbdRope& rope, float h);
void ApplyFloorFriction(XpbdRope& rope, float h, float floorY, float gravity, float friction);

// The step has made no turn, segment or whole length worse than is allowed or than it was.
bool IsTrialLengthAdmissible(const XpbdRope& rope, float materialLimit);

enum class Toward { Uniform, ContactArc };  // equal segments, or their lengths at the start of the step
// Moves the rest lengths a part of the way there; their sum stays. A `maxSpan` of 0 is none.
void RedistributeMaterial(XpbdRope& rope, Toward target, float maxSpan = 0);

}  // namespace RopeStepBack

// A shape that a step arrived at, to be tried again in part.
class RopeMotionTrial {
public:
    static RopeMotionTrial CaptureMotionTrial(const XpbdRope& rope);
    // 0 is the start of the step, 1 the captured shape. The pins follow.
    void ApplyMotionTrial(XpbdRope& rope, float fraction) const;

    struct Turn {
        bool start;
        int pivot;
        Vec3 goal;
        float maxStep;  // of the end
        bool horizontalOnly = false;
    };
    // Swings the captured shape from one end to the pivot about that particle. False when nothing moves.
    bool RotateEndSpan(XpbdRope& rope, const Turn& turn) const;

private:
    XpbdRope::DeploymentSnapshot trial;
};

}  // namespace DadaZARA
