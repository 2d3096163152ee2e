/*
 * Keeps a tree of nodes and works out where they lie. World matrices and rectangles are cached:
 * setters only mark what has become stale, and ToWorld and Resolved compute it on the next read,
 * going up through the parents first. Changes to the tree, the active flag and the components are
 * handed on to the World of the current Application, which therefore has to exist by then.
 */
#include "core/Node.h"

#include <algorithm>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>
#include <stdexcept>

#include "core/Application.h"
#include "core/Changes.h"

namespace engine {

// Worked out from the layout when it is first read after a change. A rectangle is only ever resolved after its
// parent, so below an unresolved one none is resolved, and marking stops there.
struct Node::Rect {
    RectLayout layout;
    glm::vec2 size{0}, anchor{0};  // the point between the anchors that `layout.position` counts from
    bool resolved = false;
};

Node::Node(std::string name, Shape shape) : name(std::move(name)) {
    if (shape == Shape::Rectangle) rect = std::make_unique<Rect>();
}

// Leaves the parent's `children` as it is: a node deleted on its own must already be out of that
// list, or the parent would delete it again.
Node::~Node() {
    for (Component* component : components) {
        Application::Current().world.Forget(*component);
        delete component;
    }
    for (Node* child : children) delete child;
}

void Node::SetActive(bool value) {
    if (active == value) return;
    active = value;
    if (parent && parent->live) Application::Current().world.Follow(*this);
}

Node& Node::AddChild(std::string childName, Shape shape) {
    return AddChild(std::make_unique<Node>(std::move(childName), shape));
}

Node& Node::AddChild(std::unique_ptr<Node> child) {
    Node& node = *child.release();
    node.parent = this;
    children.push_back(&node);
    // The subtree may have been read while it stood apart, and what it cached then knows nothing
    // of this parent.
    node.MarkResized();
    World& world = Application::Current().world;
    if (settled && !node.settled) world.Build(node);
    if (live) world.Follow(node);
    return node;
}

void Node::SetParent(Node& value, bool keepWorldPlacement) {
    if (&value == parent) return;
    if (value.IsBelow(*this)) throw std::logic_error("node " + name + " cannot move below itself");
    // Read before the move, while the old parent still counts.
    const glm::mat4 world = ToWorld();
    if (parent) std::erase(parent->children, this);
    parent = &value;
    value.children.push_back(this);
    // Has to come before SetPosition below, which subtracts a rectangle's anchor: that must be the
    // one in the new parent.
    MarkResized();
    if (keepWorldPlacement) {
        // Under a parent at x 10 with scale 2, a node at world x 30 with scale 1 gets local x (30
        // - 10) / 2 = 10 and scale 0.5.
        const glm::mat4 local = glm::inverse(value.ToWorld()) * world;
        const glm::vec3 lengths(glm::length(glm::vec3(local[0])), glm::length(glm::vec3(local[1])),
                                glm::length(glm::vec3(local[2])));
        SetPosition(glm::vec3(local[3]));
        SetScale(lengths);
        // An axis of length zero has no direction to divide out, so the old rotation stays.
        if (lengths.x > 0 && lengths.y > 0 && lengths.z > 0)
            SetRotation(glm::quat_cast(glm::mat3(glm::vec3(local[0]) / lengths.x, glm::vec3(local[1]) / lengths.y,
                                                 glm::vec3(local[2]) / lengths.z)));
    }
    ++Application::Current().world.treeVersion;
    Application::Current().world.Follow(*this);
}

int Node::Place() const {
    if (!parent) return 0;
    return static_cast<int>(std::find(parent->children.begin(), parent->children.end(), this) -
                            parent->children.begin());
}

void Node::SetPlace(int place) {
    if (!parent) return;
    auto& siblings = parent->children;
    const int last = static_cast<int>(siblings.size()) - 1, from = Place(),
              to = place < 0 || place > last ? last : place;
    const auto at = [&](int index) { return siblings.begin() + index; };
    // Only the nodes between the two places shift. In A B C D, moving A to 2 gives B C A D, and
    // moving D to 1 gives A D B C.
    if (from < to)
        std::rotate(at(from), at(from) + 1, at(to) + 1);
    else if (to < from)
        std::rotate(at(to), at(from), at(from) + 1);
    else
        return;
    ++Application::Current().world.treeVersion;
}

Node* Node::Find(std::string_view path) {
    const size_t slash = path.find('/');
    const std::string_view first = path.substr(0, slash);
    for (Node* child : children)
        if (child->name == first) {
            if (slash == std::string_view::npos) return child;
            // Siblings may share a name: when the rest of the path is not below this one, the
            // search goes on with the next.
            if (Node* found = child->Find(path.substr(slash + 1))) return found;
        }
    return nullptr;
}

Node* Node::FindDeep(std::string_view wanted) {
    if (name == wanted) return this;
    for (Node* child : children)
        if (Node* found = child->FindDeep(wanted)) return found;
    return nullptr;
}

bool Node::IsBelow(const Node& other) const {
    for (auto* node = this; node; node = node->parent)
        if (node == &other) return true;
    return false;
}

Component& Node::Add(const TypeInfo& type) {
    if (!type.create) throw std::logic_error(std::string(type.name) + " is no component that can be made");
    World& world = Application::Current().world;
    // The outer value is put back even after a throw, so that making one component may add another
    // on a different node.
    Node* const outer = std::exchange(world.constructing, this);
    Component* component = nullptr;
    try {
        component = type.create();
    } catch (...) {
        world.constructing = outer;
        throw;
    }
    world.constructing = outer;
    component->ownType = &type;
    components.push_back(component);
    if (settled) world.Build(*this);
    if (live) world.Follow(*component);
    return *component;
}

// ---- Placement ----

void Node::ReportMoves() {
    reportsMoves = true;
    if (!First(movedReported)) return;
    Application::Current().world.moved.emplace_back(this);
}

void Node::MarkMoved() {
    if (reportsMoves) ReportMoves();
    // ToWorld places the parents before the node, so below an unplaced node none is placed and
    // marking can stop. The report comes first, so that a change made to an unread node is still
    // reported.
    if (!placed) return;
    placed = false;
    for (Node* child : children) child->MarkMoved();
}

void Node::MarkResized() {
    MarkMoved();
    if (!rect || !rect->resolved) return;
    rect->resolved = false;
    // Children without a rectangle do not depend on the size, and a rectangle below them does not
    // look past them; MarkMoved has already dealt with their matrices.
    for (Node* child : children)
        if (child->rect) child->MarkResized();
}

const Node::Rect& Node::Resolved() const {
    if (!rect) throw std::logic_error("node " + name + " has no rectangle");
    if (!rect->resolved) {
        const RectLayout& layout = rect->layout;
        const bool inRect = parent && parent->rect;
        const Box around = inRect ? parent->Area() : Box();
        // In a parent 200 wide with its pivot in the middle, reaching from -100 to 100, anchors 0
        // and 1, pivot 0.5 and size -20 give a width of 200 - 20 = 180 and an anchor at -100 + 200
        // * 0.5 = 0.
        rect->size = around.Size() * (layout.anchorMax - layout.anchorMin) + layout.size;
        rect->anchor = around.min + around.Size() * glm::mix(layout.anchorMin, layout.anchorMax, layout.pivot);
        rect->resolved = true;
    }
    return *rect;
}

glm::vec3 Node::Position() const {
    if (!rect) return position;
    return {Resolved().anchor + rect->layout.position, position.z};
}

void Node::SetPosition(glm::vec3 value) {
    if (rect) {
        // The reverse of Position: x and y live in the layout, and only z in `position`.
        rect->layout.position = glm::vec2(value) - Resolved().anchor;
        position.z = value.z;
    } else {
        if (position == value) return;
        position = value;
    }
    MarkMoved();
}

void Node::SetRotation(glm::quat value) {
    if (rotation == value) return;
    rotation = value;
    MarkMoved();
}

void Node::SetAngle(float degrees) {
    SetRotation(glm::angleAxis(glm::radians(degrees), glm::vec3(0, 0, 1)));
}

void Node::SetScale(glm::vec3 value) {
    if (scale == value) return;
    scale = value;
    MarkMoved();
}

const glm::mat4& Node::ToWorld() const {
    if (!placed) {
        glm::mat4 local = glm::mat4_cast(rotation);
        // Scaling the columns applies the scale along the node's own axes, before the turn.
        for (int axis = 0; axis < 3; ++axis) local[axis] *= scale[axis];
        local[3] = glm::vec4(Position(), 1);
        toWorld = parent ? parent->ToWorld() * local : local;
        placed = true;
    }
    return toWorld;
}

void Node::SetWorldPosition(glm::vec3 value) {
    SetPosition(parent ? glm::vec3(glm::inverse(parent->ToWorld()) * glm::vec4(value, 1)) : value);
}

const RectLayout& Node::Layout() const {
    return Resolved().layout;
}

void Node::SetLayout(const RectLayout& value) {
    if (!rect) throw std::logic_error("node " + name + " has no rectangle");
    if (rect->layout == value) return;
    rect->layout = value;
    MarkResized();
}

void Node::SetAnchoredPosition(glm::vec2 value) {
    if (Resolved().layout.position == value) return;
    rect->layout.position = value;
    // The position enters neither size nor anchor, so the rectangles below stay resolved.
    MarkMoved();
}

void Node::SetSize(glm::vec2 value) {
    RectLayout layout = Layout();
    // Only the difference is added, so what the anchors span is kept: with a span of 200 and size
    // -20, asking for 150 gives -20 + (150 - 180) = -50.
    layout.size += value - Size();
    SetLayout(layout);
}

// With margins left 10 and right 30 in a width of 200 and pivot 0.5, the size is -40, so 160 wide,
// and the position is halfway from 10 to -30, which is -10: the edges lie at 10 and 170. The fit
// flags go back to false.
void Node::Stretch(float left, float top, float right, float bottom) {
    const glm::vec2 pivot = Layout().pivot, low(left, bottom), high(right, top);
    SetLayout({.anchorMin = glm::vec2(0),
               .anchorMax = glm::vec2(1),
               .pivot = pivot,
               .position = glm::mix(low, -high, pivot),
               .size = -(low + high)});
}

glm::vec2 Node::Size() const {
    return Resolved().size;
}

Box Node::Area() const {
    const Rect& own = Resolved();
    // The pivot is the origin of the node's own space: a width of 100 with pivot 0.25 reaches from
    // -25 to 75.
    const glm::vec2 min = -own.layout.pivot * own.size;
    return {min, min + own.size};
}

void Node::WorldCorners(glm::vec3 (&corners)[4]) const {
    const Box area = Area();
    const glm::vec2 local[4] = {area.min, {area.min.x, area.max.y}, area.max, {area.max.x, area.min.y}};
    for (int i = 0; i < 4; ++i) corners[i] = glm::vec3(ToWorld() * glm::vec4(local[i], 0, 1));
}

}  // namespace engine
