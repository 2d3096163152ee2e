#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/Component.h"
#include "core/Ref.h"
#include "core/maths/Box.h"

namespace engine {

class World;

// Where a rectangle lies in its parent's. Lengths are canvas units, y goes up.
struct RectLayout {
    glm::vec2 anchorMin{0.5f}, anchorMax{0.5f};  // fractions of the parent
    glm::vec2 pivot{0.5f};                       // fraction of the own size; position, turn and scale refer to it
    glm::vec2 position{0};                       // of the pivot, from its place between the anchors
    glm::vec2 size{100};                         // added to what the anchors span
    bool fitWidth = false, fitHeight = false;    // the layout pass gives it the size of its content
    bool operator==(const RectLayout&) const = default;
};

// An object of a scene: a name, an active flag, ordered children, a placement and components. Its parent owns it.
// Interface nodes have a rectangle besides; it is right whenever it is read.
class Node final : public Object {
public:
    enum class Shape : uint8_t { Point, Rectangle };
    explicit Node(std::string name = {}, Shape shape = Shape::Point);
    ~Node() override;

    const std::string& Name() const { return name; }
    void SetName(std::string value) { name = std::move(value); }

    // The own flag. Hooks of the whole subtree run inside SetActive.
    bool Active() const { return active; }
    void SetActive(bool value);
    bool ActiveInTree() const { return live; }

    // ---- Tree ----
    Node* Parent() const { return parent; }
    std::span<Node* const> Children() const { return children; }
    Node& AddChild(std::string name, Shape shape = Shape::Point);
    // Takes in a subtree that was put together apart: its components are built, created and enabled in here.
    Node& AddChild(std::unique_ptr<Node> child);
    void SetParent(Node& value, bool keepWorldPlacement = false);
    int Place() const;                      // among its siblings; later ones are drawn above
    void SetPlace(int place);               // the final place; too large or negative means last
    Node* Find(std::string_view path);      // "card/phone", inactive ones included
    Node* FindDeep(std::string_view name);  // this node or the first below it, depth first
    bool IsBelow(const Node& other) const;  // or the same

    // ---- Components ----
    std::span<Component* const> Components() const { return components; }
    template <class T>
    T& Add() {
        static_assert(std::is_same_v<typename T::DescribedClass, T>, "a component class needs its own DESCRIBE");
        return static_cast<T&>(Add(T::StaticType()));
    }
    Component& Add(const TypeInfo& type);
    // T may be a base class or an interface.
    template <class T>
    T* Get() const {
        for (auto* component : components)
            if (auto* found = dynamic_cast<T*>(component)) return found;
        return nullptr;
    }
    template <class T>
    T& GetOrAdd() {
        if (T* found = Get<T>()) return *found;
        return Add<T>();
    }
    template <class T>
    T* InAncestors() const {
        for (auto* node = this; node; node = node->parent)
            if (T* found = node->Get<T>()) return found;
        return nullptr;
    }
    // This node and all below, inactive ones included, depth first in child order.
    template <class T>
    T* InSubtree() const {
        if (T* found = Get<T>()) return found;
        for (auto* child : children)
            if (T* found = child->InSubtree<T>()) return found;
        return nullptr;
    }
    template <class T, class Visit>
    void EachInSubtree(const Visit& visit) const {
        for (size_t i = 0; i < components.size(); ++i)
            if (auto* found = dynamic_cast<T*>(components[i])) visit(*found);
        for (size_t i = 0; i < children.size(); ++i) children[i]->EachInSubtree<T>(visit);
    }

    // ---- Placement, relative to the parent ----
    glm::vec3 Position() const;
    void SetPosition(glm::vec3 value);
    glm::quat Rotation() const { return rotation; }
    void SetRotation(glm::quat value);
    void SetAngle(float degrees);  // about z, counter-clockwise
    glm::vec3 Scale() const { return scale; }
    void SetScale(glm::vec3 value);
    void SetScale(float value) { SetScale(glm::vec3(value)); }
    const glm::mat4& ToWorld() const;
    glm::vec3 WorldPosition() const { return glm::vec3(ToWorld()[3]); }
    void SetWorldPosition(glm::vec3 value);

    // ---- Rectangle ----
    bool HasRect() const { return rect != nullptr; }
    const RectLayout& Layout() const;
    void SetLayout(const RectLayout& value);
    void SetAnchoredPosition(glm::vec2 value);
    void SetSize(glm::vec2 value);  // the resulting size, whatever the anchors are
    void Stretch(float left = 0, float top = 0, float right = 0,
                 float bottom = 0);  // over the parent, less these margins
    glm::vec2 Size() const;
    Box Area() const;                                  // around the pivot
    void WorldCorners(glm::vec3 (&corners)[4]) const;  // bottom left, top left, top right, bottom right

    // The interface asks to hear of nodes it draws: World::TakeMoved lists this one now and after every change.
    void ReportMoves();

private:
    friend class World;
    friend class Component;
    struct Rect;
    void MarkMoved();
    void MarkResized();
    const Rect& Resolved() const;

    std::string name;
    Node* parent = nullptr;
    std::vector<Node*> children;
    std::vector<Component*> components;
    std::unique_ptr<Rect> rect;
    glm::vec3 position{0}, scale{1};
    glm::quat rotation{1, 0, 0, 0};
    mutable glm::mat4 toWorld{1};
    mutable bool placed = false;
    bool active = true, live = false, root = false, settled = false, reportsMoves = false, movedReported = false;
};

}  // namespace engine
