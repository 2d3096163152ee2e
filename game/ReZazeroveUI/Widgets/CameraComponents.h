#pragma once
#include "ReZazerove/Engine.h"
#include "core/Component.h"
#include "core/Event.h"
#include "core/maths/Box.h"
#include "ui/Theme.h"

namespace engine {
class Camera;
}

namespace ReZazerove {

// Something in the world that a player may pick by a tap.
class ISelectableObject {
public:
    virtual ~ISelectableObject() = default;
    virtual bool Selectable() const = 0;
    virtual void SetSelectable(bool value) = 0;
};

// On a camera: tells which selectable object a tap meets, to its own listeners and as SelectObject. It meets the
// nearest Collider, up to 100 units away: what lies behind another one, or behind the interface, is not meant.
class CameraRaycastSelector : public Component {
public:
    uint32_t layerMask = ~0u;  // a bit for each layer of colliders that counts; taps go through the others
    Event<ISelectableObject*> onSelectObject;
    DESCRIBE(CameraRaycastSelector, Component, layerMask)

protected:
    void OnUpdate() override;

private:
    ISelectableObject* ObjectAt(glm::vec2 point) const;
};

// On a camera: keeps its picture from getting wider than a phone's, with bars on both sides.
class CameraWidthController : public Component {
public:
    float targetWidth = 10;                      // of the scene, in world units, as SetCameraWidth had it last
    float minAspectRatio = 0.5f;                 // the greatest width by height
    Paint letterboxColor{Color::Hex(0x000000)};  // clear: no bars, and what lies below shows

    Box TargetViewport;  // pixels
    float TargetAspect = 0;

    void RefreshMinAspectViewport();
    static Box CalcMinAspectViewport(const Box& area, float minAspectRatio);
    // Shows this much of the world. Perspective cameras need a distance; without one it is their height above ground.
    void SetCameraWidth(float width, float viewDistance = 0);
    DESCRIBE(CameraWidthController, Component, targetWidth, minAspectRatio, letterboxColor)

protected:
    void OnFirstFrame() override { RefreshMinAspectViewport(); }
    void OnLateUpdate() override;
    void OnDisabled() override { ShowBars({}, {}); }
    void OnDestroyed() override;

private:
    void ShowBars(const Box& left, const Box& right);  // in parts of the screen
    Ref<Node> bars;
};

// Puts its node, once, where an element of the interface is seen, at a depth of the world.
class ResetPosAtStart : public Component {
public:
    Ref<Node> onScreenPos;
    float worldPosZ = 333;
    glm::vec3 deltaAfterSet{0};
    void ResetPos();
    DESCRIBE(ResetPosAtStart, Component, onScreenPos, worldPosZ, deltaAfterSet, ResetPos)

protected:
    void OnFirstFrame() override { ResetPos(); }
};

}  // namespace ReZazerove
