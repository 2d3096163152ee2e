#pragma once
#include <string>

#include "DadaZARA/Solver/RopeMath.h"

namespace DadaZARA {

enum class RopePointerPhase { Down, Move, Up, Cancel };

struct RopePointerEvent {
    int Id;  // of a finger, 0 or more, or MousePointerId
    RopePointerPhase Phase;
    Vec2 Position;  // pixels from the lower left
};
inline constexpr int MousePointerId = -1;

// What a finger does is tuned in UI units, of which a viewport's short side has 360, so it feels alike on every phone.
namespace RopePointerMath {

inline constexpr float ReferenceShortSide = 360;

struct Range {
    float Min, Max, Default;
    bool Holds(float value) const { return value >= Min && value <= Max; }
    float Clamp(float value) const { return value < Min ? Min : value > Max ? Max : value; }
};
inline constexpr Range PixelsPerUnit{1, 8, 1};
inline constexpr Range PickDiameterUi{24, 96, 48}, SelectScale{1, 1.5f, 1.15f}, PointerDragSpeedUi{0, 2400, 720};
inline constexpr Range SnapLengthGraceUi{1, 18, 8}, SnapEnterUi{6, 36, 26}, SnapLeaveUi{6, 72, 36};

float ScreenShortSide(Vec2 viewport);
float PixelsPerLogicalUnit(Vec2 viewport);
float ToPixels(float logicalUnits, Vec2 viewport);
// On a plane this far in front of a camera that looks straight at it.
float WorldUnitsPerPixel(float cameraHeightAbovePlane, float verticalFovDegrees, float viewportHeight);
// To and from coordinates whose y goes down.
inline Vec2 ScreenToGui(Vec2 point, float screenHeight) {
    return {point.x, screenHeight - point.y};
}
inline Vec2 GuiToScreen(Vec2 point, float screenHeight) {
    return ScreenToGui(point, screenHeight);
}

// A socket becomes the candidate within `enter` and stays it within `leave`; `grace` is for one that the rope only
// just fails to reach.
struct SnapRadii {
    float grace = SnapLengthGraceUi.Default, enter = SnapEnterUi.Default, leave = SnapLeaveUi.Default;
};
bool TryValidateSnapRadii(SnapRadii radii, std::string& error);

}  // namespace RopePointerMath
}  // namespace DadaZARA
