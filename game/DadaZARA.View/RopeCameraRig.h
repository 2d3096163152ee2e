#pragma once
#include <array>
#include <optional>
#include <string>

#include "DadaZARA/Gestures/RopePointerMath.h"
#include "DadaZARA/Gestures/RopeScreen.h"
#include "DadaZARA/Solver/RopeSettings.h"
#include "graphics/scenery/Scenery.h"

namespace DadaZARA {

// A framing is the camera's height in parts of that at which everything just fits. 0 means 1, and anything between
// the two is a preview: a close-up in which nothing can be touched.
namespace RopeFramingMath {

inline constexpr float FixedVerticalFov = 40, HalfVerticalFovRadians = 0.34906584f;
inline constexpr float MinFraming = 0, MaxFraming = 5, AutoFraming = 0, PlayableMinFraming = 1;
inline constexpr float HandleVisualSize = 0.17f, ContentPadding = 0.12f, MinCameraY = 0.1f;

std::optional<float> TryNormalizeFraming(float raw);  // none unless it is finite
float EffectiveFraming(float framing);
bool IsPreview(float framing);
// The height from which the top of a box around the origin just fills the view.
float FitY(float hMax, float xHalf, float zHalf, float aspect);
float CameraY(float fitY, float framing);
using RopePointerMath::ScreenToGui;
bool Contains(const engine::Box& rect, Vec2 point);  // all four edges included

}  // namespace RopeFramingMath

struct RopeFramingBounds {
    float MinX = 0, MaxX = 0, MinZ = 0, MaxZ = 0, FloorY = 0, HMax = 0;

    // From the origin, above which the camera stands.
    float HalfX() const { return Max(std::abs(MinX), std::abs(MaxX)); }
    float HalfZ() const { return Max(std::abs(MinZ), std::abs(MaxZ)); }
    std::array<Vec3, 8> Corners() const;
};

// Holds a camera straight above a rope board, as high as it takes to see the board, its ropes and a lifted handle.
// What would move the camera under a finger waits for the end of the gesture; only a new screen size does not.
class RopeCameraRig : public engine::Component, public IRopeCameraRig {
public:
    using Owner = const void*;

    // Again for every new world. `fallback` counts while there is none.
    void Bind(engine::Camera* camera, RopeWorld* boundWorld, const RopeSettings& fallback, float framing);
    engine::Camera* Cam() const { return cam.Get(); }
    RopeWorld* World() const { return world.Get(); }
    const RopeSettings& Settings() const;

    // ---- Framing
    bool SetFraming(float value, std::string& error);
    bool SetFraming(float value);
    float RawFraming() const { return rawFraming; }
    float EffectiveFraming() const { return RopeFramingMath::EffectiveFraming(appliedFraming); }
    bool Preview() const override { return RopeFramingMath::IsPreview(EffectiveFraming()); }
    bool FramingPending() const { return framingPending; }
    int FramingApplyCount() const { return framingApplyCount; }
    float FitY() const { return fitY; }
    float CameraY() const { return cameraY; }
    const RopeFramingBounds& Bounds() const { return bounds; }
    const std::string& LastLayoutError() const { return lastLayoutError; }

    // ---- The camera's part of the screen, in pixels
    engine::Box Viewport() const override { return viewport; }
    bool ContainsScreenPoint(Vec2 point) const override { return RopeFramingMath::Contains(viewport, point); }
    float ViewportAspect() const;
    std::string ViewportText() const;
    void SetMinViewportAspect(float minAspect);  // the greatest width by height; 0: any
    float MinViewportAspect() const { return minViewportAspect; }
    // Margins for panels. There is one reservation, the latest; no owner clears anybody's.
    bool SetViewportReservation(Owner owner, float left, float bottom, float right, float top);
    void ClearViewportReservation(Owner owner);
    bool HasViewportReservation() const { return reservation.owner; }

    // ---- No gesture begins while somebody suppresses it, the latest. The world's own switch is left to the game
    void SuppressInteraction(Owner owner);
    void ReleaseInteraction(Owner owner);  // no owner: anybody's
    bool InteractionSuppressed() const override { return suppressor; }

    DESCRIBE(RopeCameraRig, Component)

protected:
    void OnLateUpdate() override;

private:
    struct Reservation {
        Owner owner = nullptr;
        glm::vec4 margins{0};  // left, bottom, right, top
    };
    struct Content {
        Bounds3 extent;
        float radius;
    };
    using Tuning = std::array<float, 6>;  // what the framing takes from the world's settings
    Tuning CurrentTuning() const;
    bool GestureActive() const;
    float FloorY() const;
    float HandleHeight() const;
    float LargestRadius() const;

    void ApplyViewport();
    void UpdateLayout();
    void CommitFraming();
    Bounds3 Frame() const;
    void MeasureContent();
    RopeFramingBounds ComputeBounds() const;
    void ApplyCamera();
    void PlaceCamera(float height);
    bool ProjectionFits() const;

    engine::Ref<engine::Camera> cam;
    engine::Ref<RopeWorld> world;
    RopeSettings settings;

    Vec2 screen{-1};
    engine::Box viewport;
    float minViewportAspect = 0;
    Reservation reservation;
    Owner suppressor = nullptr;

    float rawFraming = 1, appliedFraming = 1, fitY = 1, cameraY = 1;
    bool framingPending = false;
    int framingApplyCount = 0;
    std::optional<Content> content;
    Tuning tuning{};
    RopeFramingBounds bounds;
    std::string lastLayoutError;
};

}  // namespace DadaZARA
