/*
 * Fits root canvases to the screen or to a camera's view, and decides how alpha, use, grey and
 * clipping reach the nodes below. Setters return early on an equal value, and otherwise refit the
 * canvas or tell the interface that order or inheritance is stale. Groups and greys pass their
 * share on through Influence, while the free functions climb the tree themselves. A safe area
 * divides by the root canvas's scale, so it relies on Fit having set that first.
 */
#include "ui/Canvas.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <glm/matrix.hpp>

#include "graphics/Material.h"
#include "ui/Interface.h"

namespace engine {

// ---- Canvas

bool Canvas::IsRoot() const {
    return !node.Parent() || !node.Parent()->InAncestors<Canvas>();
}

Canvas& Canvas::Root() {
    Canvas* root = this;
    while (Canvas* above = root->node.Parent() ? root->node.Parent()->InAncestors<Canvas>() : nullptr) root = above;
    return *root;
}

void Canvas::SetOrder(std::optional<int> value) {
    // No order and an order of 0 differ, so clearing a 0 still counts as a change.
    if (order == value) return;
    order = value;
    ui.OrderChanged();
}

void Canvas::SetView(const glm::mat4& viewProjection, const Rect& nowViewport) {
    if (view == viewProjection && viewport == nowViewport) return;
    view = viewProjection;
    viewport = nowViewport;
    Fit();
}

void Canvas::OnEnabled() {
    ui.canvases.push_back(this);
    Fit();
}

void Canvas::OnDisabled() {
    std::erase(ui.canvases, this);
}

void Canvas::Fit() {
    if (space == CanvasSpace::World || !IsRoot() || !node.HasRect()) return;
    const glm::vec2 pixels = space == CanvasSpace::Overlay ? ui.Screen() : viewport.Size();
    // An empty viewport would give a logarithm of zero and a useless scale, so the old layout
    // stays until there are pixels.
    if (pixels.x <= 0 || pixels.y <= 0) return;
    const glm::vec2 ratio = pixels / reference;
    // Mixing logarithms weighs both ratios as factors: 2160 x 1920 pixels give 2 and 1, so at 0.5
    // the scale is about 1.41, not 1.5. Upright, 1536 x 2048 would get 1.23, but the next step
    // lowers it to 1.067, which makes 1440 x 1920 units.
    float scale = std::exp2(glm::mix(std::log2(ratio.x), std::log2(ratio.y), matchHeight));
    // Screens are drawn for the whole reference: an upright tablet gets more room at the sides, and never less height.
    if (matchHeight > 0 && pixels.y >= pixels.x) scale = std::min(scale, ratio.y);
    const RectLayout before = node.Layout();
    node.SetLayout({.position = space == CanvasSpace::Overlay ? pixels * 0.5f : glm::vec2(0), .size = pixels / scale});
    if (space == CanvasSpace::Overlay) {
        node.SetScale(scale);
    } else {
        // The piece of the view that lies at this distance, found through three of its corners.
        const glm::mat4 toWorld = glm::inverse(view);
        const auto point = [&](float x, float y, float depth) {
            const glm::vec4 found = toWorld * glm::vec4(x, y, depth, 1);
            return glm::vec3(found) / found.w;
        };
        // The plane's distance counts from where depth is -1, along the middle of the view, and
        // not from the camera itself.
        const glm::vec3 front = point(0, 0, -1), away = glm::normalize(point(0, 0, 1) - front);
        const glm::vec4 seen = view * glm::vec4(front + away * planeDistance, 1);
        // Projecting that spot back gives the depth at which all three corners are read.
        const float depth = seen.z / seen.w;
        const glm::vec3 corner = point(-1, -1, depth), right = point(1, -1, depth) - corner,
                        up = point(-1, 1, depth) - corner;
        const glm::vec3 x = glm::normalize(right), y = glm::normalize(up);
        node.SetRotation(glm::quat_cast(glm::mat3(x, y, glm::cross(x, y))));
        // Height alone is enough, because the size set above has the proportions of the viewport.
        node.SetScale(glm::length(up) / node.Size().y);
        node.SetPosition(corner + (right + up) * 0.5f);
    }
    // Raised last, so that listeners find the new scale in place.
    if (!(before == node.Layout())) resized();
}

// ---- Groups

void CanvasGroup::SetAlpha(float value) {
    if (alpha == value) return;
    alpha = value;
    ui.InheritanceChanged(node);
}

void CanvasGroup::SetInteractable(bool value) {
    if (interactable == value) return;
    interactable = value;
    ui.InheritanceChanged(node);
}

void CanvasGroup::Influence(Inherited& own, Inherited& below) const {
    // On entry `own` holds what comes from above: 0.5 inside 0.5 gives 0.25, or 0.5 if parents are
    // ignored.
    own.alpha = below.alpha = glm::clamp(alpha, 0.0f, 1.0f) * (ignoresParents ? 1 : own.alpha);
    own.interactable = below.interactable = interactable && (ignoresParents || own.interactable);
}

bool InteractableAt(const Node& node) {
    for (auto* above = &node; above; above = above->Parent()) {
        bool refused = false, last = false;
        EachElement(*above, [&](Element& element) {
            if (!element.Type().Is(CanvasGroup::StaticType().key)) return;
            const auto& group = static_cast<CanvasGroup&>(element);
            refused |= !group.interactable;
            last |= group.ignoresParents;
        });
        // A refusal on this node counts before its wish to ignore parents, which only ends the
        // climb.
        if (refused) return false;
        if (last) return true;
    }
    return true;
}

bool LockedAt(const Node& node) {
    // Unlike InteractableAt, this climbs on past groups that ignore their parents.
    for (auto* above = &node; above; above = above->Parent())
        if (const auto* group = above->Get<CanvasGroup>(); group && group->locked) return true;
    return false;
}

bool CoveredAt(const Node& node) {
    for (auto* above = &node; above; above = above->Parent())
        if (const auto* group = above->Get<CanvasGroup>(); group && group->covered) return true;
    return false;
}

// ---- Grey

GreyOut::GreyOut() = default;

void GreyOut::SetAmount(float value) {
    if (amount == value) return;
    const bool wasOn = amount > 0;
    amount = value;
    if (material) material->Set("_GrayIntensity", amount);
    // A new strength reaches the pictures through the material they share; only crossing zero
    // changes which material they need.
    if (wasOn != (amount > 0)) ui.InheritanceChanged(node);
}

const std::shared_ptr<Material>& GreyOut::Grey() const {
    if (!material)
        if (const auto shared = ui.SharedMaterial("UI/Grayscale")) {
            // A copy, so that the strength set here stays out of the shared material. Without a
            // shared one it stays null, and the next call tries again.
            material = std::make_shared<Material>(*shared);
            material->Set("_GrayIntensity", amount);
        }
    return material;
}

void GreyOut::Influence(Inherited& own, Inherited& below) const {
    // Overwrites a grey from above, so the nearest one wins; at 0 the outer one stays in force.
    if (amount > 0) own.grey = below.grey = this;
}

// ---- Masks

ClipMask::ClipMask() : region(ui.Pool()) {}

Rect ClipMask::Area() const {
    const Box area = node.Area();
    return {area.min + glm::vec2(margin.left, margin.bottom), area.max - glm::vec2(margin.right, margin.top)};
}

void ClipMask::OnMoved() {
    region.Set(Area(), node.ToWorld());
}

void ClipMask::Record(Painter& painter) {
    // The margin is a plain field that reports no change, so the region is set again here and not
    // only on moves.
    region.Set(Area(), node.ToWorld());
    painter.PushClip(region);
}

void ClipMask::RecordAfter(Painter& painter) {
    painter.PopClip();
}

bool ClipMask::Lets(glm::vec2 point) const {
    glm::vec2 local;
    return ui.ToLocal(node, point, local) && Area().Contains(local);
}

// ---- Safe area

void SafeArea::OnEnabled() {
    ui.screenChanged.AddOnce({this, &SafeArea::Fit});
    Fit();
}

void SafeArea::OnDisabled() {
    ui.screenChanged.Remove({this, &SafeArea::Fit});
}

void SafeArea::Fit() {
    Canvas* canvas = node.InAncestors<Canvas>();
    if (!canvas) return;
    const Insets& covered = ui.Covered();
    // Insets are pixels and the node wants units: 90 pixels at a scale of 1.5 are 60.
    const float scale = canvas->Root().Scale();
    node.Stretch(left ? covered.left / scale : 0, top ? covered.top / scale : 0, right ? covered.right / scale : 0,
                 bottom ? covered.bottom / scale : 0);
}

REGISTER(Canvas, CanvasGroup, GreyOut, ClipMask, SafeArea)

}  // namespace engine
