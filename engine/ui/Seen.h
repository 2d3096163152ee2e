#pragma once
#include <stdexcept>
#include <string>
#include <string_view>

#include "core/Node.h"

namespace engine {

// A node as a player sees it: for tests and for the tour.
class Seen {
public:
    explicit Seen(Node& node) : node(node) {}
    bool Visible() const;  // active, not faded out, not empty
    bool Interactable() const;
    std::string Text() const;  // all that is written on it, in reading order
    glm::vec2 Size() const { return node.Size(); }
    Box Place() const;  // in its parent, from the lower left corner
    template <class T>
    T& As() const;
    Node& node;
};

// By name or by path, among what is active; none when it is not there.
Node* FindActive(std::string_view name);

template <class T>
T& Seen::As() const {
    T* found = node.Get<T>();
    if (!found) throw std::logic_error(node.Name() + " has no such component");
    return *found;
}

}  // namespace engine
