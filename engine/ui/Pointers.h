#pragma once
#include <cstdint>
#include <glm/vec2.hpp>
#include <span>
#include <vector>

#include "core/Event.h"
#include "core/Node.h"
#include "ui/Element.h"

namespace engine {

class Interface;

// Fingers and the mouse: who is under them, and what they do to it.
//
// A press goes to the topmost node there and from it upwards to the first that handles presses; clicks, drags, the
// wheel and hovering look for their own. A release comes before its click. A click needs a release over the same
// control, however long it took, and is judged then. Whoever went inactive meanwhile hears nothing.
class Pointers {
public:
    explicit Pointers(Interface& ui) : ui(ui) {}

    // ---- From the device, in its order; they take effect in the next frame. Pixels from the lower left, and how many
    // seconds ago the system saw a touch.
    void Down(int id, glm::vec2 position, double ago = 0) { Queue({Input::Kind::Down, id, position, {}}, ago); }
    void Move(int id, glm::vec2 position) { Queue({Input::Kind::Move, id, position, {}}); }
    void Up(int id, glm::vec2 position, double ago = 0) { Queue({Input::Kind::Up, id, position, {}}, ago); }
    void Cancel(int id) { Queue({Input::Kind::Cancel, id, {}, {}}); }  // the system took the finger: no click
    void Wheel(glm::vec2 position, glm::vec2 notches) { Queue({Input::Kind::Wheel, 0, position, notches}); }

    // ---- For those who poll
    enum class Phase : uint8_t { Began, Moved, Held, Ended, Cancelled };
    struct Pointer {
        int id;
        glm::vec2 position, delta;
        Phase phase;
        bool taken;  // the press went to the interface
    };
    // One each, an ended one for one frame more.
    std::span<const Pointer> All() const { return list; }

    // ---- Questions
    // The topmost of all that can be touched at this point.
    Node* TopAt(glm::vec2 point);
    // When the system saw what the hooks hear of now, in seconds of Clock::Real. Who tells a double tap compares these:
    // slow frames hear of both taps late.
    double Time() const { return time; }
    // The last control that was pressed.
    Node* Selected() const { return selected.Get(); }

    // ---- By code
    // As if tapped, for every element on this node. False if it can't be used now.
    bool Tap(Node& node);
    // Hands a drag that is under way to another element, which hears its beginning now.
    void HandDragTo(Node& node, PointerEvent& event);

    Event<Node&> pressed;      // the topmost node that a touch began on, handler or not
    float dragThreshold = 14;  // canvas units

private:
    friend class Interface;
    friend class Control;
    struct Input {
        enum class Kind : uint8_t { Down, Move, Up, Cancel, Wheel } kind;
        int id;
        glm::vec2 position, wheel;
        double time = 0;
    };
    struct Press {
        PointerEvent event;
        Ref<Node> pressed, clicked, dragged, hit;
        std::vector<Ref<Node>> entered;
        bool down = false, dragging = false;
    };
    void Queue(Input input, double ago = 0);
    void Step();
    bool Handle(const Input& input);
    void Begin(Press& press);
    void Move(Press& press, glm::vec2 position);
    void End(Press& press, bool cancelled);
    void Hover(Press& press, Node* top);
    Press& PressOf(int id);
    Pointer& Listed(int id, glm::vec2 position, Phase phase);
    bool Reaches(const Element& element, glm::vec2 point) const;

    static void Click(Node& top, Node* handler, PointerEvent& event);

    using Hook = void (Element::*)(PointerEvent&);
    static Node* FindHandler(Node* from, uint8_t handled);
    static void Send(const Ref<Node>& node, uint8_t handled, Hook hook, PointerEvent& event);

    Interface& ui;
    std::vector<Input> queue, taking;
    double time = 0;
    std::vector<Pointer> list;
    std::vector<Press> presses;
    Ref<Node> selected;
};

}  // namespace engine
