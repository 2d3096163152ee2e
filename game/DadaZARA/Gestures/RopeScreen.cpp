/*
 * Answers where the board is on the screen and how large a pixel or a UI unit is in the world.
 * Each question goes back to the active camera and viewport at the moment of asking, so nothing
 * here has to be refreshed when they change. The drag speeds build on these scales: a speed in UI
 * units becomes pixels, then metres at the height of the dragged end.
 */
#include "DadaZARA/Gestures/RopeScreen.h"

#include <fmt/core.h>

#include "DadaZARA/World/RopeWorld.h"

namespace DadaZARA {

std::optional<RopeCamera> RopeScreen::ActiveCamera() const {
    return Cam ? Cam : world.View().SceneCamera();
}

engine::Box RopeScreen::ActiveViewport() const {
    if (CameraRig && !CameraRig->Viewport().Empty()) return CameraRig->Viewport();
    if (const auto camera = ActiveCamera(); camera && !camera->Pixels().Empty()) return camera->Pixels();
    // At least one pixel each way, so that later divisions have something to divide by.
    return {Vec2(0), glm::max(world.View().ScreenSize(), 1.0f)};
}

bool RopeScreen::PointInViewport(Vec2 point) const {
    // The rig decides alone, even if its viewport is empty and ActiveViewport falls back to
    // another. Without rig and camera no point is ruled out.
    if (CameraRig) return CameraRig->ContainsScreenPoint(point);
    const auto camera = ActiveCamera();
    return !camera || camera->Pixels().Contains(point);
}

float RopeScreen::UiPixelsPerUnit() const {
    return RopePointerMath::PixelsPerLogicalUnit(ActiveViewport().Size());
}

float RopeScreen::PickDiameterPixels() const {
    return world.Settings().PickDiameterUi * UiPixelsPerUnit();
}

float RopeScreen::WorldUnitsPerPixel(float worldY) const {
    const auto camera = ActiveCamera();
    if (!camera) return 0;
    return RopePointerMath::WorldUnitsPerPixel(camera->Position().y - worldY, camera->FieldOfView(),
                                               ActiveViewport().Size().y);
}

float RopeScreen::LogicalToWorld(float logicalUnits, float worldY) const {
    // At 0.01 metres a pixel and 3 pixels a unit, 10 units are 0.3 metres.
    return WorldUnitsPerPixel(worldY) * Max(logicalUnits, 0) * UiPixelsPerUnit();
}

std::optional<Vec3> RopeScreen::TryPointerWorldAt(Vec2 screenPoint, float planeY) const {
    const auto camera = ActiveCamera();
    return camera ? camera->OnPlane(screenPoint, planeY) : std::nullopt;
}

std::optional<Vec3> RopeScreen::TryPointerWorld(float planeY) const {
    return TryPointerWorldAt(world.gestures.LastPointerPosition(), planeY);
}

float RopeScreen::PointerWorldUnitsPerPixel() const {
    const RopeHandle* dragged = world.gestures.DraggingHandle();
    // Without a drag it takes the height that an end would be lifted to, so the scale is about the
    // same before and after the press.
    return WorldUnitsPerPixel(dragged ? dragged->Pin.y : world.HandleHeight() + Max(world.Settings().DragLift, 0));
}

float RopeScreen::PointerDragWorldSpeed() const {
    const RopeSettings& settings = world.Settings();
    // 0 turns the conversion off, and the fixed speed in metres holds.
    if (settings.PointerDragSpeedUi <= 0) return settings.MaxDragSpeed;
    // 720 units a second at 3 pixels a unit are 2160 pixels; at 0.005 metres a pixel that is 10.8
    // metres a second.
    return settings.PointerDragSpeedUi * UiPixelsPerUnit() * PointerWorldUnitsPerPixel();
}

float RopeScreen::PinSpeedCap() const {
    if (world.Ropes.empty()) return 0;
    const RopeSettings& settings = world.Settings();
    // The radius of the first rope stands for all. With radius 0.05, half a radius a step and 4
    // substeps, 0.05 * 0.5 * 4 * 60 is 6 metres a second.
    return Min(settings.MaxDragSpeed,
               world.Ropes[0].Radius * settings.MaxPinStepRadii * static_cast<float>(settings.SubstepCap()) * 60);
}

std::string RopeScreen::PointerSpeedDiagnostics() const {
    const float units = world.Settings().PointerDragSpeedUi, speed = PointerDragWorldSpeed(), cap = PinSpeedCap();
    if (units <= 0) return fmt::format("动态换算关闭（逻辑速度 0），沿用 MaxDragSpeed {:.1f} m/s", speed);
    std::string text =
        fmt::format("{:.0f} 逻辑单位/s · {:.0f} px/s · {:.2f} m/s", units, UiPixelsPerUnit() * units, speed);
    if (cap > 0) text += fmt::format("（步长上限约 {:.2f} m/s，有效 {:.2f} m/s）", cap, Min(speed, cap));
    return text;
}

}  // namespace DadaZARA
