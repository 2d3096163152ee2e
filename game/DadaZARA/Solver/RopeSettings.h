#pragma once
#include "DadaZARA/Solver/RopeMath.h"

namespace DadaZARA {

class IBoard;

// What can be tuned for a whole world; a rope's material belongs to the rope. Nothing is checked here: RopeTuning
// repairs what it takes over. "Ui" lengths are units of which the viewport's short side has 360.
struct RopeSettings {
    // ---- The board, while none is bound
    float GridSpacing = 0.625f;  // also the cell of MoveExtensionCells
    int GridHalf = 5;
    float FloorY = 0;
    float HandleHeight = 0.13f;

    // ---- The solver
    Vec3 Gravity{0, -9.81f, 0};
    int SubSteps = 8;           // these two only give the step
    float SimulationRate = 60;  // with which a warm start settles
    float InternalDamping = 8;  // a second; of deformation, not of a rope's motion as a whole
    bool EnableSleeping = true;
    bool AdaptiveSampling = true;          // fewer particles on straight stretches, more near contacts
    bool CacheResponsiveContacts = true;   // candidate pairs outlive a substep
    bool ResponsiveIslandSleeping = true;  // ropes that touch no moving one sleep on their own
    bool AdaptiveSolverIterations = true;  // passes end once little is left to correct
    int ResponsiveMainPasses = 3;          // 2 to 6 are run
    int ResponsiveCleanupPasses = 3;       // 0 to 6
    int ResponsiveSubstepCap = 4;          // 3 to 8, for each frame

    // ---- The pointer
    float PickDiameterUi = 48;
    bool CheckSnapLength = true;
    float SnapLengthGraceRadiusUi = 8;  // within it, a drop that is a little short of rope still snaps
    float SnapEnterRadiusUi = 26;
    float SnapLeaveRadiusUi = 36;
    float SelectScale = 1.15f;
    float PointerDragSpeedUi = 720;  // a second; 0: MaxDragSpeed

    // ---- Handles
    float MaxDragSpeed = 14;
    float MaxLiftSpeed = 6;
    float MaxDropSpeed = 2.5f;
    float DragLift = 0.65f;
    float MoveExtensionCells = 2;  // by how much one move may lengthen a rope
    float ReachSlack = 0.12f;      // kept back from that for detours
    float MaxReachScale = 0.95f;

    // ---- The reel that takes in slack
    bool KeepTaut = true;
    float ReelTightenSpeed = 3;
    float TightenSlackTolerance = 0.005f;  // what a free rope may keep and still sleep
    float ReelTensionStrain = 0.025f;      // no more than 0.005 of it is used

    // ---- The judge
    bool AutoRetract = true;
    float FreeEnterScale = 1.06f;  // radii within which it measures distances
    float FreeHoldTime = 0.3f;     // seconds without a crossing until a rope is free

    float MaxPinStepRadii = 0.55f;  // a handle's way in one substep

    RopeSettings Clone() const { return *this; }
    int SubstepCap() const;

    // Whether a level plays as under `expected`. A board supplies its own grid and heights; AutoRetract is left out.
    bool PublishedEquivalentTo(const RopeSettings& expected, const IBoard* board, bool& autoRetractDiffers) const;
};

// The rules under which published levels were proved and must be played. They stay when the defaults change.
RopeSettings CreateRulesSettings(bool autoRetract);

}  // namespace DadaZARA
