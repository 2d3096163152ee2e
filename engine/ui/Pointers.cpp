/*
 * Turns queued input from fingers, mouse and wheel into hook calls on elements, and keeps a list
 * of pointers for those who poll. Queue stamps an input with its time; Step refreshes the list and
 * feeds the inputs in order to Handle, which goes on to Begin, Move, End or Hover. These share one
 * Press per id, which remembers who was found for pressing, clicking and dragging. TopAt finds the
 * node under a point, FindHandler climbs from there to one that handles the event, and Send calls
 * the hook on it.
 */
#include "ui/Pointers.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <utility>

#include "core/Application.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"

namespace engine {

// ---- What is there

bool Pointers::Reaches(const Element& element, glm::vec2 point) const {
    // Three questions that are dropped on the way up: groups after one that ignores its parents,
    // canvases after the nearest, masks after a canvas with an order of its own.
    bool groupsAsked = true, clipsAsked = true, canvasAsked = true;
    for (const Node* node = &element.node; node; node = node->Parent()) {
        bool passes = true;
        EachElement(*node, [&](Element& above) {
            if (clipsAsked) passes &= above.Lets(point);
            const TypeInfo& type = above.Type();
            if (groupsAsked && type.Is(CanvasGroup::StaticType().key)) {
                const auto& group = static_cast<CanvasGroup&>(above);
                passes &= group.takesHits;
                if (group.ignoresParents) groupsAsked = false;
            } else if (canvasAsked && type.Is(Canvas::StaticType().key)) {
                const auto& canvas = static_cast<Canvas&>(above);
                passes &= canvas.takesHits;
                canvasAsked = false;
                // Masks don't reach into a canvas that is drawn elsewhere.
                if (canvas.Order()) clipsAsked = false;
            }
        });
        if (!passes) return false;
    }
    return true;
}

Node* Pointers::TopAt(glm::vec2 point) {
    const auto& order = ui.Order();
    // Goes from the back, as the last in the order lies on top. Reaches climbs the tree, so it is
    // asked only of elements that the point touches.
    for (size_t i = order.size(); i-- > 0;) {
        Element& element = *order[i];
        glm::vec2 local;
        if (element.Running() && ui.ToLocal(element.node, point, local) && element.Touched(local) &&
            Reaches(element, point))
            return &element.node;
    }
    return nullptr;
}

Node* Pointers::FindHandler(Node* from, uint8_t handled) {
    // A locked start ends the search, so the event doesn't pass on to a handler above it.
    if (!from || LockedAt(*from)) return nullptr;
    for (; from; from = from->Parent()) {
        bool handles = false;
        EachElement(*from, [&](Element& element) { handles |= element.Running() && (element.Handles() & handled); });
        if (handles) return from;
    }
    return nullptr;
}

void Pointers::Send(const Ref<Node>& node, uint8_t handled, Hook hook, PointerEvent& event) {
    if (!node || !node->ActiveInTree()) return;
    EachElement(*node, [&](Element& element) {
        // Asked of each element again, for FindHandler is content with one on the node that
        // handles the event.
        if (!element.Running() || !(element.Handles() & handled)) return;
        Guarded([&] { (element.*hook)(event); });
    });
}

void Pointers::Click(Node& top, Node* handler, PointerEvent& event) {
    // Those that only watch hear first, from the top up to the handler and no further; without a
    // handler the walk goes on to the root.
    for (Node* node = &top; node; node = node == handler ? nullptr : node->Parent())
        EachElement(*node, [&](Element& element) {
            if (element.Running()) Guarded([&] { element.OnClickSeen(event); });
        });
    Send(handler, Element::Click, &Element::OnClick, event);
}

// ---- What happens

void Pointers::Queue(Input input, double ago) {
    // What the system saw 0.25 seconds ago, at a clock of 10, is stamped 9.75. Handle passes this
    // on to Time(), so waiting in the queue doesn't distort the gap between two taps.
    input.time = Application::Current().clocks.RealNow() - ago;
    queue.push_back(input);
}

Pointers::Press& Pointers::PressOf(int id) {
    const auto known =
        std::find_if(presses.begin(), presses.end(), [&](const Press& press) { return press.event.id == id; });
    if (known != presses.end()) return *known;
    // The reference that is returned holds only until another id is added, since the vector may
    // move its presses then.
    presses.emplace_back().event.id = id;
    return presses.back();
}

Pointers::Pointer& Pointers::Listed(int id, glm::vec2 position, Phase phase) {
    auto known = std::find_if(list.begin(), list.end(), [&](const Pointer& pointer) { return pointer.id == id; });
    if (known == list.end()) known = list.insert(list.end(), {id, position, {}, phase, false});
    // Who looks once a frame must see the beginning, and where it was; what followed it shows in the next frame.
    if (known->phase == Phase::Began && phase != Phase::Began) return *known;
    // Several moves in one frame add up: 3 and then 4 pixels give a delta of 7.
    known->delta += position - known->position;
    known->position = position;
    known->phase = phase;
    return *known;
}

void Pointers::Step() {
    if (list.empty() && queue.empty()) return;
    std::erase_if(list, [](const Pointer& pointer) {
        return pointer.phase == Phase::Ended || pointer.phase == Phase::Cancelled;
    });
    for (Pointer& pointer : list) {
        // The press knows the newest position even where Listed held it back. Down at 10 and a
        // move to 14 in one frame are listed as Began at 10; the next frame gets a delta of 4 and
        // Moved here.
        const glm::vec2 position = PressOf(pointer.id).event.position;
        pointer.delta = position - std::exchange(pointer.position, position);
        pointer.phase = pointer.delta == glm::vec2(0) ? Phase::Held : Phase::Moved;
    }
    // What can't be told in the same frame as what came before it waits for the next one, with all that follows it.
    taking.swap(queue);
    size_t taken = 0;
    while (taken < taking.size() && Handle(taking[taken])) ++taken;
    // What hooks queued meanwhile is newer, so the inputs left over go in front of it.
    queue.insert(queue.begin(), taking.begin() + static_cast<std::ptrdiff_t>(taken), taking.end());
    taking.clear();
}

bool Pointers::Handle(const Input& input) {
    const auto listed =
        std::find_if(list.begin(), list.end(), [&](const Pointer& pointer) { return pointer.id == input.id; });
    const bool began = listed != list.end() && listed->phase == Phase::Began;
    const bool ended = listed != list.end() && (listed->phase == Phase::Ended || listed->phase == Phase::Cancelled);
    time = input.time;
    switch (input.kind) {
        case Input::Kind::Down: {
            // The end has to stay in the list for its frame, so a new press with the same id
            // waits.
            if (ended) return false;
            Press& press = PressOf(input.id);
            // A second Down without an Up in between: the first press ends as cancelled, without a
            // click.
            if (press.down) End(press, true);
            press.event = {.id = input.id, .position = input.position, .pressPosition = input.position};
            press.down = true;
            Listed(input.id, input.position, Phase::Began);
            Begin(press);
            Listed(input.id, input.position, Phase::Began).taken = press.hit.Get() != nullptr;
            break;
        }
        case Input::Kind::Move:
            if (Press& press = PressOf(input.id); press.down) {
                Listed(input.id, input.position, Phase::Moved);
                Move(press, input.position);
            } else {  // a mouse without a button
                press.event.delta = input.position - press.event.position;
                press.event.position = input.position;
                Hover(press, TopAt(input.position));
            }
            break;
        case Input::Kind::Up:
        case Input::Kind::Cancel: {
            // A tap with Down and Up in one frame is spread over two: the Up waits, and pollers
            // see Began first.
            if (began) return false;
            Press& press = PressOf(input.id);
            if (!press.down) break;
            const bool cancelled = input.kind == Input::Kind::Cancel;
            // The way from the last move to the release still counts as dragging. A cancel carries
            // no position, so the press's own is used below.
            if (!cancelled && input.position != press.event.position) Move(press, input.position);
            Listed(input.id, press.event.position, cancelled ? Phase::Cancelled : Phase::Ended);
            End(press, cancelled);
            break;
        }
        case Input::Kind::Wheel: {
            PointerEvent event{
                .id = -1, .position = input.position, .wheel = input.wheel, .hit = TopAt(input.position)};
            Send(FindHandler(event.hit, Element::Wheel), Element::Wheel, &Element::OnWheel, event);
            break;
        }
    }
    return true;
}

void Pointers::Begin(Press& press) {
    PointerEvent& event = press.event;
    Node* top = TopAt(event.position);
    event.hit = top;
    press.hit = top;
    press.dragging = false;
    ui.keyboard.Touched(top);
    if (top) pressed(*top);
    Hover(press, top);
    // All three are looked up before the first of them hears anything, so what OnPress changes
    // doesn't alter who may click or drag.
    press.clicked = FindHandler(top, Element::Click);
    press.pressed = FindHandler(top, Element::Press);
    press.dragged = FindHandler(top, Element::Drag);
    Send(press.pressed, Element::Press, &Element::OnPress, event);
    // Comes before any movement, so the element can still change needsThreshold before Move reads
    // it.
    Send(press.dragged, Element::Drag, &Element::OnDragExpected, event);
}

void Pointers::Move(Press& press, glm::vec2 position) {
    PointerEvent& event = press.event;
    event.delta = position - event.position;
    event.position = position;
    Node* top = TopAt(position);
    event.hit = top;
    Hover(press, top);
    if (!press.dragged) return;
    if (!press.dragging) {
        const Canvas* canvas = press.dragged->InAncestors<Canvas>();
        const float scale = canvas ? const_cast<Canvas*>(canvas)->Root().Scale() : 1;
        // Measured from where the press began, not from the last move. At a scale of 2 the 14
        // canvas units are 28 pixels, and at exactly 28 the drag begins.
        if (event.needsThreshold && glm::distance(position, event.pressPosition) < dragThreshold * scale) return;
        // Set before OnDragBegin is sent, for HandDragTo does nothing without it. If that hook
        // hands the drag on, the OnDrag below already goes to the new element.
        press.dragging = true;
        // Whoever was pressed lets go, unless it is dragged itself.
        if (!(press.pressed == press.dragged)) {
            Send(press.pressed, Element::Press, &Element::OnRelease, event);
            press.pressed = nullptr;
        }
        // Dragging something else, such as a list around a button, rules out the click for the
        // rest of this press.
        if (!(press.clicked == press.dragged)) event.mayClick = false;
        Send(press.dragged, Element::Drag, &Element::OnDragBegin, event);
    }
    Send(press.dragged, Element::Drag, &Element::OnDrag, event);
}

void Pointers::End(Press& press, bool cancelled) {
    PointerEvent& event = press.event;
    event.delta = {0, 0};
    press.down = false;
    // No top means no click, yet a cancelled press is still sent its release and the end of its
    // drag.
    Node* top = cancelled ? nullptr : TopAt(event.position);
    event.hit = top;
    Send(press.pressed, Element::Press, &Element::OnRelease, event);
    // Judged now: what was pressed must still be there, in use, and under the finger.
    if (top && event.mayClick) top = TopAt(event.position);
    if (top && event.mayClick && !LockedAt(*top)) {
        Node* handler = FindHandler(top, Element::Click);
        // Without a handler then and now both are null and equal, so press and release must at
        // least share the same topmost node.
        if (press.clicked == handler && (handler || press.hit == top)) Click(*top, handler, event);
    }
    if (press.dragging) Send(press.dragged, Element::Drag, &Element::OnDragEnd, event);
    press.dragging = false;
    Hover(press, nullptr);
    press.pressed = press.clicked = press.dragged = press.hit = nullptr;
}

// Everything from the node under the pointer upwards is entered, and left when it is not there any more.
void Pointers::Hover(Press& press, Node* top) {
    // Each node is copied and taken off the list before its hook runs. After an erase the index
    // stays, as the next one has moved into its place. Send tells nothing to a node that is gone
    // or inactive.
    for (size_t i = 0; i < press.entered.size();) {
        const Ref<Node> node = press.entered[i];
        if (node && top && top->IsBelow(*node) && node->ActiveInTree()) {
            ++i;
            continue;
        }
        press.entered.erase(press.entered.begin() + static_cast<std::ptrdiff_t>(i));
        Send(node, Element::Hover, &Element::OnExit, press.event);
    }
    // Climbs from handler to handler, so the innermost enters first. Those on the list already
    // don't hear it again.
    for (Node* node = FindHandler(top, Element::Hover); node; node = FindHandler(node->Parent(), Element::Hover)) {
        if (std::find(press.entered.begin(), press.entered.end(), Ref<Node>(node)) != press.entered.end()) continue;
        press.entered.emplace_back(node);
        Send(node, Element::Hover, &Element::OnEnter, press.event);
    }
}

// ---- By code

bool Pointers::Tap(Node& node) {
    if (!node.ActiveInTree() || !InteractableAt(node) || FindHandler(&node, Element::Click) != &node) return false;
    const glm::vec2 middle = node.HasRect() ? ui.ToScreen(node, node.Area().Centre()) : glm::vec2(0);
    PointerEvent event{.id = -1, .position = middle, .pressPosition = middle, .hit = &node};
    const Ref<Node> target(&node);
    time = Application::Current().clocks.RealNow();
    // Leaves the presses alone, so a finger that is down keeps its own. The release comes before
    // the click, as in End.
    Send(target, Element::Press, &Element::OnPress, event);
    Send(target, Element::Press, &Element::OnRelease, event);
    Click(node, &node, event);
    return true;
}

void Pointers::HandDragTo(Node& node, PointerEvent& event) {
    Press& press = PressOf(event.id);
    // Does nothing before the drag has begun, or if the node has it already. The element that had
    // it is sent nothing here.
    if (!press.dragging || press.dragged == &node) return;
    press.dragged = &node;
    Send(press.dragged, Element::Drag, &Element::OnDragExpected, event);
    Send(press.dragged, Element::Drag, &Element::OnDragBegin, event);
}

}  // namespace engine
