/*
 * Moves a dragged target by the pointer's travel, measured in the space of the target's parent,
 * and turns a press on the window's nodes into an OnFocus call.
 */
#include "ReZazeroveUI/Panels/WindowHandlers.h"

#include "ui/Interface.h"

namespace ReZazerove {

void WindowDragHandler::OnDragBegin(PointerEvent& event) {
    Node* parent = target ? target->Parent() : nullptr;
    dragging = parent && parent->HasRect() && ui.ToLocal(*parent, event.pressPosition, pointerStart);
    if (dragging) targetStart = target->Layout().position;
}

void WindowDragHandler::OnDrag(PointerEvent& event) {
    glm::vec2 point;
    // Worked from the start each time, so errors don't add up: start 10, pointer from 3 to 8,
    // gives 15.
    if (dragging && target && ui.ToLocal(*target->Parent(), event.position, point))
        target->SetAnchoredPosition(targetStart + point - pointerStart);
}

void WindowFocusHandler::OnEnabled() {
    ui.pointers.pressed.AddOnce({this, &WindowFocusHandler::Pressed});
}

void WindowFocusHandler::Pressed(Node& top) {
    if (Running() && OnFocus && top.IsBelow(node)) OnFocus();
}

}  // namespace ReZazerove
