#pragma once
#include <functional>

#include "ReZazerove/Engine.h"
#include "ui/Element.h"

namespace ReZazerove {

// Moves a window with the finger.
class WindowDragHandler : public Element {
public:
    void SetTarget(Node& value) { target = &value; }
    uint8_t Handles() const override { return Drag; }
    void OnDragBegin(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    DESCRIBE(WindowDragHandler, Element)

private:
    Ref<Node> target;
    glm::vec2 pointerStart{0}, targetStart{0};
    bool dragging = false;
};

// Tells when a window is touched anywhere.
class WindowFocusHandler : public Element {
public:
    std::function<void()> OnFocus;
    DESCRIBE(WindowFocusHandler, Element)

protected:
    void OnEnabled() override;

private:
    void Pressed(Node& top);
};

}  // namespace ReZazerove
