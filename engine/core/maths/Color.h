#pragma once
#include <cstdint>
#include <glm/vec4.hpp>
#include <string>
#include <string_view>

namespace engine {

// Eight bits a channel, alpha straight: what vertices carry and what the look's tokens say.
struct Color {
    uint8_t red = 255, green = 255, blue = 255, alpha = 255;

    // 0xFFC93F; the alpha apart.
    static constexpr Color Hex(uint32_t rgb, uint8_t alpha = 255) {
        return {static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb), alpha};
    }
    // Channels are clamped to 0..1.
    static Color From(const glm::vec4& channels);
    // Hue, saturation and value from 0 to 1; the hue wraps around.
    static Color FromHsv(float hue, float saturation, float value);

    glm::vec4 ToVector() const { return glm::vec4(red, green, blue, alpha) / 255.0f; }
    constexpr Color WithAlpha(uint8_t value) const { return {red, green, blue, value}; }
    bool operator==(const Color&) const = default;
};

// "#FFC93F", "#FFC93F80", "#FC3", each also without the "#".
template <class T>
struct TextForm;
template <>
struct TextForm<Color> {
    static bool Parse(std::string_view text, Color& color);
    static std::string Print(const Color& color);
};

}  // namespace engine
