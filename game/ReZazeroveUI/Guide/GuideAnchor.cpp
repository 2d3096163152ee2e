/*
 * Keeps an element findable by id while it is enabled, reports clicks on it and can carry out such
 * a click from code. Enabling enters the anchor in the registry and disabling takes it out, while
 * an id set in between moves the entry. A click from code gathers the elements that would take a
 * tap, reports the click and then calls them.
 */
#include "ReZazeroveUI/Guide/GuideAnchor.h"

#include <limits>

#include "core/Log.h"
#include "ui/Interface.h"
#include "ui/widgets/Control.h"

namespace ReZazerove {

void GuideAnchor::OnEnabled() {
    if (autoRegister) ManualRegister(id);
}

void GuideAnchor::ManualRegister(const std::string& value) {
    if (value.empty()) return Log::Info("GuideAnchor on '{}' has empty anchorId; will not be registered.", node.Name());
    SetAnchorId(value);
}

void GuideAnchor::OnDisabled() {
    GuideAnchorRegistry::Unregister(*this);
}

void GuideAnchor::SetAnchorId(const std::string& value) {
    // An anchor that is not running only stores the id, and OnEnabled registers it later.
    if (!Running()) {
        id = value;
        return;
    }
    // Another anchor may have taken the id meanwhile; asking again takes it back.
    if (value == id && GuideAnchorRegistry::TryGet(id) == this) return;
    // The old entry is taken out while id still has the value it was registered under.
    GuideAnchorRegistry::Unregister(*this);
    id = value;
    GuideAnchorRegistry::Register(*this, *this);
}

void GuideAnchor::OnClickSeen(PointerEvent&) {
    // Clicks without any control above them count, but those on a disabled control do not.
    if (const auto* control = node.InAncestors<Control>(); !control || control->Interactable()) NotifyClicked();
}

static std::vector<Element*> TakersOfTaps(const Node& node) {
    std::vector<Element*> takers;
    EachElement(node, [&](Element& element) {
        const auto* control = dynamic_cast<Control*>(&element);
        if ((element.Handles() & Element::Click) && (!control || control->Interactable())) takers.push_back(&element);
    });
    return takers;
}

// Compares the centre of each control with each finger in screen coordinates and gives null if
// there is no finger or no control.
Node* GuideAnchor::ControlAtFinger() const {
    Node* nearest = nullptr;
    float least = std::numeric_limits<float>::max();
    for (const Pointers::Pointer& finger : ui.pointers.All())
        node.EachInSubtree<Control>([&](Control& control) {
            const glm::vec2 middle = ui.ToScreen(control.node, control.node.Area().Centre());
            const float distance = glm::distance(middle, finger.position);
            if (distance < least) least = distance, nearest = &control.node;
        });
    return nearest;
}

bool GuideAnchor::TryInvokeTarget() {
    Node* target = &node;
    std::vector<Element*> takers = TakersOfTaps(node);
    // For a choice, only the control nearest to a finger is tapped, not every one below this node.
    if (isChoice && (target = ControlAtFinger())) takers = TakersOfTaps(*target);
    // With nobody to take the tap, no click is reported either.
    if (takers.empty()) return false;
    NotifyClicked();
    PointerEvent tap{.hit = target};
    for (Element* taker : takers) taker->OnClick(tap);
    return true;
}

REGISTER(GuideAnchor)

}  // namespace ReZazerove
