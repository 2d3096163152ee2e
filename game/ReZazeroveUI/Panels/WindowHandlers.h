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

// The dark behind a window. It comes and goes with the board before it, and the two make a sound. While another window
// with an awning is open above, this one is out of sight, so that no sign peeps out behind the other.
class Veil : public Component {
public:
    DESCRIBE(Veil, Component, speaks)

protected:
    void OnCreated() override;
    void OnLateUpdate() override;
    void OnDisabled() override { sight = 1, panelMoved = false; }

private:
    bool IsOutdone(const Node& window) const;

    bool speaks = true;  // off where the window has a jingle of its own
    float darkness = 1;
    bool panelMoved = false, hasAwning = false;
    float sight = 1;  // how much of the window is seen
};

}  // namespace ReZazerove
