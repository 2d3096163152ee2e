/*
 * Converts between UI units, pixels and world units, and checks the snap radii before they are
 * accepted. The scale depends on the short side of the viewport alone, so turning a phone does not
 * change it.
 */
#include "DadaZARA/Gestures/RopePointerMath.h"

#include <fmt/core.h>

#include "DadaZARA/Gestures/RopeCamera.h"

namespace DadaZARA::RopePointerMath {
namespace {

std::string SnapFault(SnapRadii radii) {
    const auto [grace, enter, leave] = radii;
    // Comes first because a NaN would also fail the range checks, with a message that misleads.
    if (!std::isfinite(grace) || !std::isfinite(enter) || !std::isfinite(leave))
        return "吸附半径必须是有限数（拒绝 NaN/Infinity）";
    const auto outside = [](std::string_view name, const Range& range) {
        return fmt::format("{}超范围（{:g}~{:g} 逻辑单位）", name, range.Min, range.Max);
    };
    if (!SnapLengthGraceUi.Holds(grace)) return outside("绳长临界吸附半径", SnapLengthGraceUi);
    if (!SnapEnterUi.Holds(enter)) return outside("吸附进入半径", SnapEnterUi);
    if (!SnapLeaveUi.Holds(leave)) return outside("吸附离开半径", SnapLeaveUi);
    // The ranges overlap, so the order needs a check of its own: a grace of 18 and an enter radius
    // of 6 are each within range.
    if (grace >= enter)
        return fmt::format("绳长临界吸附半径必须小于普通吸附进入半径（当前 临界 {:.0f} ≥ 进入 {:.0f}）", grace, enter);
    if (enter >= leave)
        return fmt::format("吸附离开半径必须大于进入半径（当前 进入 {:.0f} ≥ 离开 {:.0f}）", enter, leave);
    return {};
}

}  // namespace

float ScreenShortSide(Vec2 viewport) {
    return Min(Max(viewport.x, 1), Max(viewport.y, 1));
}

float PixelsPerLogicalUnit(Vec2 viewport) {
    // 1080 by 1920 gives 1080 / 360 = 3; a side of 240 would give 0.67 and is raised to 1.
    return PixelsPerUnit.Clamp(ScreenShortSide(viewport) / ReferenceShortSide);
}

float ToPixels(float logicalUnits, Vec2 viewport) {
    return Max(logicalUnits, 0) * PixelsPerLogicalUnit(viewport);
}

float WorldUnitsPerPixel(float cameraHeightAbovePlane, float verticalFovDegrees, float viewportHeight) {
    // 0 means that there is no scale, as when the camera is at or below the plane.
    if (cameraHeightAbovePlane <= 0 || !std::isfinite(cameraHeightAbovePlane) || !std::isfinite(verticalFovDegrees))
        return 0;
    return 2 * cameraHeightAbovePlane * RopeCamera::HalfSpread(verticalFovDegrees) / Max(viewportHeight, 1);
}

bool TryValidateSnapRadii(SnapRadii radii, std::string& error) {
    // Overwrites the caller's text on success too, leaving it empty.
    error = SnapFault(radii);
    if (error.empty()) return true;
    error += "，本次修改已拒绝";
    return false;
}

}  // namespace DadaZARA::RopePointerMath
