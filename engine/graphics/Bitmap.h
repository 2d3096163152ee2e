#pragma once
#include <cstdint>
#include <glm/vec2.hpp>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/maths/Color.h"

namespace engine {

// Pixels in memory, as picture files have them: the first row is the top one, alpha is straight.
struct Bitmap {
    glm::ivec2 size{0};
    int channels = 4;  // 4: red, green, blue, alpha; 1: one value, such as a distance
    std::vector<uint8_t> pixels;

    Bitmap() = default;
    Bitmap(glm::ivec2 size, int channels)
        : size(size), channels(channels), pixels(size_t(size.x) * size.y * channels) {}
    Bitmap(glm::ivec2 size, Color fill);

    // For four channels; (0, 0) is the upper left pixel.
    Color At(int x, int y) const;
    void Set(int x, int y, Color color);
};

// PNG, JPEG and WebP, told apart by their first bytes. On failure `reason` says what is wrong. The size is looked at
// before any memory is taken: a forged header must not ask for all of it.
bool TryDecodeBitmap(std::string_view file, Bitmap& bitmap, std::string& reason, int largestSide = 8192);
std::string EncodePng(const Bitmap& bitmap);
// False if the file can't be written.
bool SavePng(const Bitmap& bitmap, const std::string& path);

}  // namespace engine
