/*
 * Works out whether, and at which screen point, a finger would meet a node. The public tests turn
 * down hidden or locked nodes, pick a point with MiddleOf or a small grid, ask the interface what
 * lies on top there, and judge whether that belongs to the node. TouchPoint and IsWithinReach also
 * refuse a disabled control, while IsUncovered accepts one and compares panels alone. Nothing is
 * kept between calls.
 */
#include "ReZazeroveUI/Guide/Reach.h"

#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "core/Application.h"
#include "graphics/scenery/Scenery.h"
#include "ui/Interface.h"
#include "ui/Seen.h"
#include "ui/widgets/Control.h"

namespace ReZazerove {
namespace {

Interface& Ui() {
    return Application::Current().Service<Interface>();
}

// The topmost that can be touched there, as if the guide were not.
Node* TopAt(glm::vec2 point, const Node* guide) {
    auto* group = guide ? guide->Get<CanvasGroup>() : nullptr;
    // Switched off for this one query and then put back as it was, so a group that took no hits
    // before still takes none.
    const bool took = group && std::exchange(group->takesHits, false);
    Node* top = Ui().pointers.TopAt(point);
    if (group) group->takesHits = took;
    return top;
}

bool Meets(Node& node, glm::vec2 point, const Node* guide) {
    if (!IsInSight(node, point)) return false;
    Node* top = TopAt(point, guide);
    // A label on a button is met when the button or another part of it is on top, but not when
    // nothing is.
    if (const Control* control = node.InAncestors<Control>()) return top && top->InAncestors<Control>() == control;
    // What takes no touches itself, as a piece on a board, is met wherever nothing foreign lies before it.
    if (!top || top->IsBelow(node)) return true;
    if (!node.HasRect()) return !top->InAncestors<Control>() && !LockedAt(*top);
    return !top->InAncestors<Control>() &&
           top->InAncestors<AbstractBasePanel>() == node.InAncestors<AbstractBasePanel>();
}

bool TakesTouches(Node& node) {
    if (!IsVisible(node) || LockedAt(node)) return false;
    const Control* control = node.InAncestors<Control>();
    return !control || control->Interactable();
}

}  // namespace

bool IsVisible(Node& node) {
    return node.HasRect() ? Seen(node).Visible() : node.ActiveInTree();
}

glm::vec2 MiddleOf(Node& node) {
    if (node.HasRect()) return Ui().ToScreen(node, node.Area().Centre());
    // Without a main camera, or under a canvas, the node's own origin is converted instead.
    const Camera* camera = Application::Current().Service<Scenery>().MainCamera();
    return camera && !node.InAncestors<Canvas>() ? glm::vec2(camera->View().ToScreen(node.WorldPosition()))
                                                 : Ui().ToScreen(node, {0, 0});
}

bool IsInSight(Node& node, glm::vec2 point) {
    if (!Box{{0, 0}, Ui().Screen()}.Contains(point)) return false;
    // The walk starts at the parent, so a mask on the node itself is not asked.
    for (Node* above = node.Parent(); above; above = above->Parent())
        if (const auto* mask = above->Get<ClipMask>(); mask && mask->Enabled() && !mask->Lets(point)) return false;
    return true;
}

std::optional<glm::vec2> TouchPoint(Node& node, const Node* guide) {
    if (!TakesTouches(node)) return std::nullopt;
    if (const glm::vec2 middle = MiddleOf(node); Meets(node, middle, guide)) return middle;
    // The grid needs an area to sample. Its first point is the middle once more, and its outermost
    // lie 5% inside the edges.
    if (!node.HasRect()) return std::nullopt;
    // Its middle may lie under something, as a veil's does under its window.
    for (const float y : {0.5f, 0.25f, 0.75f, 0.05f, 0.95f})
        for (const float x : {0.5f, 0.25f, 0.75f, 0.05f, 0.95f})
            if (const glm::vec2 point = Ui().ToScreen(node, node.Area().At({x, y})); Meets(node, point, guide))
                return point;
    return std::nullopt;
}

bool IsWithinReach(Node& node, const Node* guide) {
    return TakesTouches(node) && Meets(node, MiddleOf(node), guide);
}

bool IsUncovered(Node& node, const Node* guide) {
    const glm::vec2 middle = MiddleOf(node);
    if (!IsVisible(node) || LockedAt(node) || !IsInSight(node, middle)) return false;
    const Node* top = TopAt(middle, guide);
    // Two nodes outside any panel compare as null with null, which counts as the same panel.
    return !top || top->InAncestors<AbstractBasePanel>() == node.InAncestors<AbstractBasePanel>();
}

}  // namespace ReZazerove
