#pragma once
#include <optional>
#include <string>

#include "DadaZARA/Gestures/RopeCamera.h"
#include "core/Ref.h"

namespace DadaZARA {

class RopeWorld;

// Whatever frames the board on the screen.
class IRopeCameraRig {
public:
    virtual ~IRopeCameraRig() = default;
    virtual engine::Box Viewport() const = 0;  // in pixels
    virtual bool Preview() const = 0;          // a framing in which nothing is to be touched
    virtual bool InteractionSuppressed() const { return false; }
    virtual bool ContainsScreenPoint(Vec2 point) const { return Viewport().Contains(point); }
};

// Between a world's metres, the pixels of its viewport, and the UI units in which a finger is tuned.
class RopeScreen {
public:
    explicit RopeScreen(RopeWorld& world) : world(world) {}

    std::optional<RopeCamera> Cam;  // of a world that is not seen; others have their view's
    engine::Ref<IRopeCameraRig> CameraRig;
    std::optional<RopeCamera> ActiveCamera() const;

    // The rig's, else the camera's, else the whole screen.
    engine::Box ActiveViewport() const;
    bool PointInViewport(Vec2 point) const;
    float UiPixelsPerUnit() const;
    float PickDiameterPixels() const;
    // Metres on the plane at this height; 0 without a camera.
    float LogicalToWorld(float logicalUnits, float worldY) const;
    std::optional<Vec3> TryPointerWorldAt(Vec2 screenPoint, float planeY) const;
    std::optional<Vec3> TryPointerWorld(float planeY) const;  // where a pointer was last seen

    // ---- How fast a dragged end follows the finger
    float PointerWorldUnitsPerPixel() const;
    float PointerDragWorldSpeed() const;
    float PinSpeedCap() const;  // what the limit on one substep comes to at 60 frames a second
    std::string PointerSpeedDiagnostics() const;

private:
    float WorldUnitsPerPixel(float worldY) const;

    RopeWorld& world;
};

}  // namespace DadaZARA
