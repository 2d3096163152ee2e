/*
 * Compares two sets of settings and builds the set that published levels are played with.
 * PublishedEquivalentTo walks a list of member pointers, and the type of each field picks the Same
 * that compares it: floats approximately, vectors by their distance, whole numbers and flags
 * exactly.
 */
#include "DadaZARA/Solver/RopeSettings.h"

#include <algorithm>

#include "core/maths/Maths.h"

namespace DadaZARA {
namespace {

bool Same(float a, float b) {
    return engine::Maths::Approximately(a, b);
}
bool Same(Vec3 a, Vec3 b) {
    // Vectors less than 0.00001 apart are the same.
    return Squared(a - b) < 1e-10f;
}
// Flags land here as well, because bool promotes to int while float would need a conversion.
bool Same(int a, int b) {
    return a == b;
}

}  // namespace

int RopeSettings::SubstepCap() const {
    // A cap of 2 is read as 3 and one of 12 as 8.
    return std::clamp(ResponsiveSubstepCap, 3, 8);
}

bool RopeSettings::PublishedEquivalentTo(const RopeSettings& expected, const IBoard* board,
                                         bool& autoRetractDiffers) const {
    using S = RopeSettings;
    // A field takes part only if it is listed below, so one added to RopeSettings must be added
    // there too.
    const auto same = [&](auto... fields) { return (Same(this->*fields, expected.*fields) && ...); };
    // Set before the comparison, so the caller gets the answer whether or not the rest matches.
    autoRetractDiffers = AutoRetract != expected.AutoRetract;
    return (board || same(&S::GridSpacing, &S::GridHalf, &S::FloorY, &S::HandleHeight)) &&
           same(&S::Gravity, &S::SubSteps, &S::SimulationRate, &S::InternalDamping, &S::EnableSleeping,
                &S::AdaptiveSampling, &S::CacheResponsiveContacts, &S::ResponsiveIslandSleeping,
                &S::AdaptiveSolverIterations, &S::ResponsiveMainPasses, &S::ResponsiveCleanupPasses,
                &S::ResponsiveSubstepCap, &S::PickDiameterUi, &S::CheckSnapLength, &S::SnapLengthGraceRadiusUi,
                &S::SnapEnterRadiusUi, &S::SnapLeaveRadiusUi, &S::SelectScale, &S::PointerDragSpeedUi, &S::MaxDragSpeed,
                &S::MaxLiftSpeed, &S::MaxDropSpeed, &S::DragLift, &S::MoveExtensionCells, &S::ReachSlack,
                &S::MaxReachScale, &S::KeepTaut, &S::ReelTightenSpeed, &S::TightenSlackTolerance, &S::ReelTensionStrain,
                &S::FreeEnterScale, &S::FreeHoldTime, &S::MaxPinStepRadii);
}

RopeSettings CreateRulesSettings(bool autoRetract) {
    // Designated initialisers must follow the order in which the struct declares its fields, or
    // this does not compile.
    return {.GridSpacing = 0.625f,
            .GridHalf = 5,
            .FloorY = 0,
            .HandleHeight = 0.13f,
            .Gravity = {0, -9.81f, 0},
            .SubSteps = 8,
            .SimulationRate = 60,
            .InternalDamping = 8,
            .EnableSleeping = true,
            .PickDiameterUi = 48,
            .SnapLengthGraceRadiusUi = 8,
            .SnapEnterRadiusUi = 26,
            .SnapLeaveRadiusUi = 36,
            .SelectScale = 1.15f,
            .PointerDragSpeedUi = 720,
            .MaxDragSpeed = 14,
            .MaxLiftSpeed = 6,
            .MaxDropSpeed = 2.5f,
            .DragLift = 0.65f,
            .MoveExtensionCells = 2,
            .ReachSlack = 0.12f,
            .MaxReachScale = 0.95f,
            .KeepTaut = true,
            .ReelTightenSpeed = 3,
            .TightenSlackTolerance = 0.005f,
            .ReelTensionStrain = 0.025f,
            .AutoRetract = autoRetract,
            .FreeEnterScale = 1.06f,
            .FreeHoldTime = 0.3f,
            .MaxPinStepRadii = 0.55f};
}

}  // namespace DadaZARA
