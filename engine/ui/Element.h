#pragma once
#include <cstdint>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "core/Component.h"
#include "core/Event.h"
#include "core/Node.h"

namespace engine {

class GreyOut;
class Interface;
class Painter;

// The length that an element asks for on one axis; below 0 where it has no opinion. Of several elements on a node the
// highest priority speaks, among equals the one that wants most.
struct Wish {
    float least = -1;  // never smaller, if there is room at all
    float preferred = -1;
    float grow = -1;  // its share of what is left over
    int priority = 0;
};

// What a node takes over from those above it when it is drawn.
struct Inherited {
    float alpha = 1;
    bool interactable = true;
    const GreyOut* grey = nullptr;
    // Where pressed buttons draw what is on them. Touches don't notice it.
    float zoom = 1;
    glm::vec3 offset{0};

    void Move(float by, glm::vec3 shift) {
        offset += zoom * shift;
        zoom *= by;
    }
    glm::mat4 Placed(glm::mat4 toWorld) const {
        for (int axis = 0; axis < 3; ++axis) toWorld[axis] *= zoom;
        toWorld[3] = glm::vec4(glm::vec3(toWorld[3]) * zoom + offset, 1);
        return toWorld;
    }
};

// A finger or a mouse as handlers meet it. Points are pixels of the screen, from the lower left.
struct PointerEvent {
    int id = 0;
    glm::vec2 position{0}, pressPosition{0}, delta{0};
    glm::vec2 wheel{0};
    Node* hit = nullptr;         // the topmost node under it, handler or not
    bool mayClick = true;        // a handler that clears it prevents this press's click
    bool needsThreshold = true;  // OnDragExpected may clear it: then every first move drags
};

// The base of every interface component. All hooks below are optional.
class Element : public Component {
public:
    static constexpr bool HasRectangle = true;

    // ---- Layout
    // Asked by layout groups above and for nodes that fit their content; widths first, so heights may depend on them.
    virtual Wish WishFor(int axis) {
        (void)axis;
        return {};
    }

    // ---- Drawing
    virtual void Record(Painter&) {}       // before the children
    virtual void RecordAfter(Painter&) {}  // after them
    // Changes what this node and the nodes below it inherit.
    virtual void Influence(Inherited& own, Inherited& below) const { (void)own, (void)below; }
    // What this node inherits is new, or may be.
    virtual void OnInherited(const Inherited&) {}

    // ---- Pointers. An event goes to the nearest node, from the topmost one upwards, on which an element handles it,
    // and there to all that do.
    enum Handled : uint8_t { Press = 1, Click = 2, Drag = 4, Hover = 8, Wheel = 16 };
    virtual uint8_t Handles() const { return 0; }
    // Whether a touch at this point of the node's own space meets the element.
    virtual bool Touched(glm::vec2 point) const {
        (void)point;
        return false;
    }
    // Whether touches at this place of the screen may reach what is below this node; for masks.
    virtual bool Lets(glm::vec2 point) const {
        (void)point;
        return true;
    }
    virtual void OnPress(PointerEvent&) {}
    virtual void OnRelease(PointerEvent&) {}  // wherever the pointer is by then; before the click
    virtual void OnClick(PointerEvent&) {}
    // Just before a click, for all from the topmost node up to the one that takes it, or to the root if none does.
    virtual void OnClickSeen(PointerEvent&) {}
    virtual void OnEnter(PointerEvent&) {}
    virtual void OnExit(PointerEvent&) {}
    virtual void OnDragExpected(PointerEvent&) {}  // pressed on something that can be dragged
    virtual void OnDragBegin(PointerEvent&) {}
    virtual void OnDrag(PointerEvent&) {}
    virtual void OnDragEnd(PointerEvent&) {}
    virtual void OnWheel(PointerEvent&) {}

    DESCRIBE(Element, Component)

protected:
    Element();
    ~Element() override;

    // The rectangle has another size than before, for whatever reason.
    virtual void OnResized() {}
    virtual void OnMoved() {}
    // Each frame in unscaled time, from Animate() until it returns false.
    virtual bool OnAnimate(float seconds) {
        (void)seconds;
        return false;
    }
    void Animate();
    // What it does there only pleases: it is done on the beats of the clocks, and not while its screen lies under
    // another.
    bool calm = false;

    // The wish may be another now: whatever depends on it is laid out again.
    void WishChanged();

    Interface& ui;

private:
    friend class Interface;
    glm::vec2 knownSize{-1};
    uint32_t walk = 0;  // the last one that met it
    bool animated = false;
};

// The child of this name with this component; made if there is none. For elements that put themselves together.
template <class T>
T& PartOf(Node& parent, const char* name) {
    Node* child = parent.Find(name);
    if (!child) child = &parent.AddChild(name, Node::Shape::Rectangle);
    return child->GetOrAdd<T>();
}

// All enabled elements of a node.
template <class Visit>
void EachElement(const Node& node, const Visit& visit) {
    for (size_t i = 0; i < node.Components().size(); ++i) {
        Component* component = node.Components()[i];
        if (component->Enabled() && component->Type().Is(Element::StaticType().key))
            visit(static_cast<Element&>(*component));
    }
}

}  // namespace engine
