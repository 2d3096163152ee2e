/*
 * Finds active nodes by name or path and answers what can be seen of one: whether it shows and can
 * be used, where it lies and what is written on it.
 */
#include "ui/Seen.h"

#include "core/Application.h"
#include "ui/Canvas.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/Label.h"

namespace engine {

Node* FindActive(std::string_view name) {
    // A node is tried by its own name, then as the start of the path, then through its children.
    // The first match wins, and the scene comes before what persists.
    const auto visit = [&](auto& self, Node& node) -> Node* {
        if (!node.ActiveInTree()) return nullptr;
        if (node.Name() == name) return &node;
        if (name.find('/') != std::string_view::npos)
            if (Node* found = node.Find(name); found && found->ActiveInTree()) return found;
        for (Node* child : node.Children())
            if (Node* found = self(self, *child)) return found;
        return nullptr;
    };
    World& world = Application::Current().world;
    for (Node* root : {&world.Scene(), &world.Persistent()})
        if (Node* found = visit(visit, *root)) return found;
    return nullptr;
}

bool Seen::Visible() const {
    if (!node.ActiveInTree() || node.Size().x <= 0 || node.Size().y <= 0) return false;
    // One group faded to nothing hides all below it, however far up it is.
    for (auto* above = &node; above; above = above->Parent())
        if (auto* group = above->Get<CanvasGroup>(); group && group->Alpha() <= 0) return false;
    return true;
}

bool Seen::Interactable() const {
    const Control* control = node.Get<Control>();
    return control ? control->Interactable() : InteractableAt(node);
}

Box Seen::Place() const {
    // Both areas are measured from their own node's origin. Position 50, own minimum -20 and the
    // parent's -100 give 50 - 20 + 100 = 130. The node must have a parent.
    const glm::vec2 corner = glm::vec2(node.Position()) + node.Area().min - node.Parent()->Area().min;
    return {corner, corner + node.Size()};
}

std::string Seen::Text() const {
    std::string all;
    node.EachInSubtree<Label>([&](Label& label) {
        if (!label.node.ActiveInTree() || label.text.empty()) return;
        if (!all.empty()) all += ' ';
        all += label.ShownText();
    });
    return all;
}

}  // namespace engine
