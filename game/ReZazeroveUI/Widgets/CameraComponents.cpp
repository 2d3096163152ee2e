/*
 * Links cameras and the screen: finds the selectable object under a fresh tap, narrows the
 * viewport on wide screens, and places a node in the world under an interface element.
 * SetCameraWidth works from the aspect or pixel area that the camera has at that moment, so it
 * belongs after a change of viewport. Each late update reads the viewport back from the camera to
 * lay out the bars, which therefore follow whoever changed it. The bars hang below the persistent
 * node and not below the camera, so the controller destroys them itself.
 */
#include "ReZazeroveUI/Widgets/CameraComponents.h"

#include <algorithm>
#include <cmath>
#include <glm/trigonometric.hpp>

#include "ReZazerove/EventCenter.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "graphics/scenery/Scenery.h"
#include "physics/Physics.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"

namespace ReZazerove {

// ---- Picking

ISelectableObject* CameraRaycastSelector::ObjectAt(glm::vec2 point) const {
    constexpr float Reach = 100;
    const Camera* camera = node.Get<Camera>();
    if (!camera) return nullptr;
    const Ray ray = camera->View().RayThrough(point);
    Physics& physics = Physics::Current();
    physics.FollowNodes();
    const auto hit = physics.Linecast(ray.origin, ray.origin + ray.direction * Reach, layerMask);
    return hit ? hit->collider.node.Get<ISelectableObject>() : nullptr;
}

void CameraRaycastSelector::OnUpdate() {
    for (const auto& pointer : Application::Current().Service<Interface>().pointers.All()) {
        if (pointer.phase != Pointers::Phase::Began || pointer.taken) continue;
        ISelectableObject* object = ObjectAt(pointer.position);
        // The first fresh tap settles the frame: if it meets nothing selectable, later pointers
        // are not tried.
        if (!object || !object->Selectable()) return;
        onSelectObject(object);
        return EventCenter::Trigger(MyEventType::SelectObject, object);
    }
}

// ---- Width

Box CameraWidthController::CalcMinAspectViewport(const Box& area, float minAspectRatio) {
    const glm::vec2 size = area.Size();
    // The floor keeps a ratio of zero or less from leaving a viewport without width, which
    // TargetAspect and the camera could not use.
    const float ratio = std::max(minAspectRatio, 0.01f);
    if (size.x <= 0 || size.y <= 0 || size.x / size.y <= ratio) return area;
    // The surplus is split evenly: an area of 1000 x 1000 with a ratio of 0.5 has 250 to spare on
    // each side, so the result runs from x 250 to 750 at full height.
    const float spare = (size.x - size.y * ratio) / 2;
    return {{area.min.x + spare, area.min.y}, {area.max.x - spare, area.max.y}};
}

void CameraWidthController::RefreshMinAspectViewport() {
    Camera* camera = node.Get<Camera>();
    if (!camera) return;
    // At least one pixel each way, because the screen size is a divisor below.
    const glm::vec2 screen = glm::max(Application::Current().Service<Scenery>().Screen(), glm::vec2(1));
    TargetViewport = CalcMinAspectViewport({{0, 0}, screen}, minAspectRatio);
    TargetAspect = TargetViewport.Size().x / TargetViewport.Size().y;
    camera->viewport = {TargetViewport.min / screen, TargetViewport.max / screen};
    if (!camera->orthographic) camera->aspect = TargetAspect;
    // Half a pixel of tolerance, so that rounding alone is not logged as a narrowed viewport.
    if (TargetViewport.Size().x >= screen.x - 0.5f) return;
    const Rect& part = camera->viewport;
    Log::Info("{}",
              Format("宽高比大于最小宽高比，调整摄像机 viewport 到: (x:{0:F2}, y:{1:F2}, width:{2:F2}, height:{3:F2})",
                     part.min.x, part.min.y, part.Size().x, part.Size().y));
}

void CameraWidthController::SetCameraWidth(float width, float viewDistance) {
    Camera* camera = node.Get<Camera>();
    if (width <= 0 || !camera) return;
    targetWidth = width;
    const Rect pixels = camera->Pixels();
    // A camera without an aspect of its own takes that of the pixels it covers.
    const float own = camera->aspect > 0 ? camera->aspect : pixels.Size().x / std::max(1.0f, pixels.Size().y);
    const float aspect = std::max(own, 0.01f);
    if (camera->orthographic) {
        // The width seen is 2 * halfHeight * aspect, so 10 units at an aspect of 0.5 need a
        // halfHeight of 10.
        camera->halfHeight = width / (2 * aspect);
        return;
    }
    const float distance = viewDistance > 0 ? viewDistance : std::abs(node.WorldPosition().y);
    if (distance <= 0.0001f)
        return Log::Warning(
            "CameraWidthController.SetCameraWidth：透视相机需要一个正的距离。当前相机不在 y>0 的俯视位置，请显式传 "
            "viewDistance。");
    // Width divided by aspect is the height to be seen, and half of it over the distance is the
    // tangent of half the vertical angle. Width 10, distance 10 and aspect 0.5 give atan(1), 45
    // degrees, and so a field of view of 90.
    const float angle = glm::degrees(2 * std::atan(width / (2 * distance * aspect)));
    if (!std::isfinite(angle))
        return Log::Warning("CameraWidthController.SetCameraWidth：反解出的 FOV 非法，参数未应用。");
    camera->fieldOfView = std::clamp(angle, 1.0f, 179.0f);
}

void CameraWidthController::OnLateUpdate() {
    const Camera* camera = node.Get<Camera>();
    // Two empty boxes hide the bars. This covers a camera that is not running or draws into a
    // target, as well as a clear colour.
    if (!camera || !camera->Running() || camera->target || letterboxColor.alpha == 0) return ShowBars({}, {});
    const Rect& part = camera->viewport;
    ShowBars({{0, 0}, {part.min.x, 1}}, {{part.max.x, 0}, {1, 1}});
}

// Behind all of the interface, which may use the whole width.
void CameraWidthController::ShowBars(const Box& left, const Box& right) {
    const float pixel = 0.5f / std::max(1.0f, Application::Current().Service<Scenery>().Screen().x);
    const bool shows = left.Size().x > pixel || right.Size().x > pixel;
    // The bars are built when first needed; after that they are only switched on and off.
    if (!shows && !bars) return;
    if (!bars) {
        bars = &Application::Current().world.Persistent().AddChild("letterbox", Node::Shape::Rectangle);
        bars->Add<Canvas>().SetOrder(-1000);
        for (const char* side : {"left", "right"}) PartOf<Image>(*bars, side).hit = false;
    }
    bars->SetActive(shows);
    for (const auto& [side, place] : {std::pair("left", left), {"right", right}}) {
        Image& bar = PartOf<Image>(*bars, side);
        if (bar.color != letterboxColor) bar.SetColor(letterboxColor);
        // The anchors alone give the bar its extent, as shares of the screen, so it needs no size
        // in pixels.
        bar.node.SetLayout({.anchorMin = place.min, .anchorMax = place.max, .size = glm::vec2(0)});
    }
}

void CameraWidthController::OnDestroyed() {
    Destroy(bars.Get());
}

// ---- Places

void ResetPosAtStart::ResetPos() {
    auto& application = Application::Current();
    const Camera* camera = application.Service<Scenery>().MainCamera();
    if (!onScreenPos || !camera) return;
    const glm::vec2 point = application.Service<Interface>().ToScreen(*onScreenPos, {0, 0});
    const Ray ray = camera->View().RayThrough(point);
    // Solves origin.z + way * direction.z = worldPosZ. A ray that runs parallel to this plane
    // divides by zero, and the node then stays where it is.
    const float way = (worldPosZ - ray.origin.z) / ray.direction.z;
    if (std::isfinite(way)) node.SetWorldPosition(ray.origin + ray.direction * way + deltaAfterSet);
}

REGISTER(CameraRaycastSelector, CameraWidthController, ResetPosAtStart)

}  // namespace ReZazerove
