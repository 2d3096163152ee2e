#pragma once
#include <optional>
#include <string>

#include "DadaZARA/Gestures/RopePointerMath.h"
#include "DadaZARA/Solver/RopeSettings.h"
#include "core/Ref.h"

namespace DadaZARA {

class RopeWorld;

// Whoever decides in a world's place whether freed ropes leave by themselves: its session.
class IRopeAutoRetractPolicy {
public:
    virtual ~IRopeAutoRetractPolicy() = default;
    virtual void RouteWorldAutoRetract(bool enabled) = 0;
};

// Keeps a world's settings usable. Illegal values are repaired, never raised, and heights don't change under a moving
// handle. Settings that have no setter here are simply written; the next substep reads them.
class RopeTuning {
public:
    explicit RopeTuning(RopeWorld& world) : world(world) {}

    RopeSettings Settings;
    void Configure(RopeSettings settings);
    void EnforceGestureSafeTuning();  // every frame
    // What is finite and positive stays, all else is 0.
    static float SanitizeHeight(float value);

    // ---- Refused with a warning on a board that was given, ignored during a gesture
    void SetGridSpacing(float value);
    void SetGridHalf(int value);
    void SetFloorY(float value);
    void SetHandleHeight(float value);

    // ---- Ignored during a gesture
    void SetDragLift(float value);
    void SetRadius(float radius);  // of every rope

    // ---- Clamped to their ranges; what is not finite is ignored
    void SetPickDiameterUi(float value);
    void SetSelectScale(float value);
    void SetPointerDragSpeedUi(float value);

    // ---- Clamped, and refused unless grace < enter < leave then
    void SetSnapLengthGraceRadiusUi(float value);
    void SetSnapEnterRadiusUi(float value);
    void SetSnapLeaveRadiusUi(float value);
    const std::string& SnapConfigError() const { return snapConfigError; }  // of the last of these
    std::string SnapConfigDiagnostics() const;
    void SetCheckSnapLength(bool value);

    void SetAutoRetract(bool value);
    engine::Ref<IRopeAutoRetractPolicy> AutoRetractPolicy;

private:
    using SnapRadii = RopePointerMath::SnapRadii;
    struct Heights {
        float handleHeight, dragLift;
    };

    template <class Value>
    void SetBoardValue(Value& setting, Value value);
    void SanitizeHeights();
    void SanitizeSnapRadii();
    void SanitizePointerParams();
    SnapRadii Radii() const;
    void Store(SnapRadii radii);
    void Offer(SnapRadii radii);

    RopeWorld& world;
    std::optional<Heights> safe;  // as they were before the present gesture
    // The last legal values.
    std::optional<SnapRadii> knownSnap;
    float knownPickDiameter = RopePointerMath::PickDiameterUi.Default;
    float knownSelectScale = RopePointerMath::SelectScale.Default;
    float knownPointerDragSpeed = RopePointerMath::PointerDragSpeedUi.Default;
    std::string snapConfigError;
};

}  // namespace DadaZARA
