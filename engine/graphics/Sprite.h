#pragma once
#include <memory>
#include <string>

#include "graphics/Rect.h"

namespace engine {

class Texture;

// A picture as the content index describes it: a place on a texture. Lengths are canvas units.
struct Sprite {
    std::string name;
    std::shared_ptr<Texture> texture;
    Rect uv;            // of what is left of the picture
    glm::vec2 size{0};  // of the whole picture
    Insets trim;        // clear edges that were cut off
    bool sliced = false;
    Insets slice;           // nine-slices: the corner sizes, from the picture's outer edge
    Insets bleed;           // how far its shadow reaches outside of the body, which is what layouts measure
    bool tintable = false;  // white, to be coloured
    Rect solid;             // where nothing shows through it, from its lower left; empty: nowhere

    glm::vec2 BodySize() const { return size - glm::vec2(bleed.left + bleed.right, bleed.top + bleed.bottom); }
};
using SpriteRef = std::shared_ptr<const Sprite>;

}  // namespace engine
