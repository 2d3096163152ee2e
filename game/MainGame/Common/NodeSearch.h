#pragma once
#include <string_view>

#include "MainGame/MainGame.h"
#include "core/Node.h"

namespace engine {
class Label;
}

namespace MainGame {

// Parts of a screen that has no field for them, such as the rows of a list: FindComponent<Label>(row, "name").
// A path is tried first, then the first node of that name, `root` included; inactive ones count.
inline namespace TransformExtensions {
Node* FindGameObject(Node& root, std::string_view path);
template <class T>
T* FindComponent(Node& root, std::string_view path) {
    Node* found = FindGameObject(root, path);
    return found ? found->Get<T>() : nullptr;
}
}  // namespace TransformExtensions

// What a node covers: in pixels of the screen, and in the own space of another, whatever canvases the two are on.
Box ScreenBox(const Node& node);
Box BoxIn(const Node& space, const Node& node);
Box BoxOfWords(const Node& space, Label& label);  // only where they stand
Box ScreenIn(const Node& space);
bool FillsScreen(const Node& node);

// How much of a thing is hidden, from 0 to 1.
float ShareBelow(const Box& cover, const Box& thing);

}  // namespace MainGame
