#pragma once
#include <glm/vec3.hpp>
#include <span>

#include "ReZazerove/Engine.h"
#include "core/maths/Color.h"

namespace engine {
struct Bitmap;
class Texture;
}  // namespace engine

namespace ReZazerove {

// The colour that a picture is remembered by, made neither too pale nor too dark: for frames and backgrounds that go
// with it. White when there is nothing to see.
struct MainColorExtractor {
    // What dominates the middle, else the whole, else the average.
    static Color GetMainColorFromTexture(const Texture* texture);
    // From nine points.
    static Color GetMainColorFast(const Texture* texture);

    // ---- Its steps. Channels from 0 to 1.
    static glm::vec3 GetDominantColorFromCenter(const Bitmap& picture);
    static glm::vec3 GetDominantColorFromWholeTexture(const Bitmap& picture);
    static glm::vec3 FindDominantColorByQuantization(std::span<const glm::vec3> colors);
    static glm::vec3 GetAverageColor(const Bitmap& picture);
    static bool IsColorValid(glm::vec3 color);  // neither dark, nor white, nor grey
};

}  // namespace ReZazerove
