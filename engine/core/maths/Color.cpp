/*
 * Turns floating-point channels, HSV and hexadecimal text into eight-bit colours, and colours back
 * into text. FromHsv ends in From, which alone clamps and rounds.
 */
#include "core/maths/Color.h"

#include <fmt/format.h>

#include <charconv>
#include <cmath>
#include <glm/common.hpp>

namespace engine {

Color Color::From(const glm::vec4& channels) {
    // The casts below cut off fractions, so the added half rounds to the nearest: 0.5 gives 127.5
    // + 0.5 = 128.
    const glm::vec4 bytes = glm::clamp(channels, 0.0f, 1.0f) * 255.0f + 0.5f;
    return {static_cast<uint8_t>(bytes.r), static_cast<uint8_t>(bytes.g), static_cast<uint8_t>(bytes.b),
            static_cast<uint8_t>(bytes.a)};
}

Color Color::FromHsv(float hue, float saturation, float value) {
    // The offsets 5, 3 and 1 stand for red, green and blue. With hue 0 and the rest 1, the places
    // are 5, 3 and 1; the clamped terms 0, 1 and 1 leave pure red.
    const auto channel = [&](float offset) {
        const float place = std::fmod(offset + (hue - std::floor(hue)) * 6, 6.0f);
        return value - value * saturation * glm::clamp(std::min(place, 4 - place), 0.0f, 1.0f);
    };
    return From({channel(5), channel(3), channel(1), 1});
}

bool TextForm<Color>::Parse(std::string_view text, Color& color) {
    if (text.starts_with('#')) text.remove_prefix(1);
    uint32_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, 16);
    // Empty text, a foreign sign or more than 32 bits end here, with `color` untouched.
    if (error != std::errc() || end != text.data() + text.size()) return false;
    switch (text.size()) {
        case 3:
            // Times 0x11 doubles a digit: FC3 becomes FFCC33.
            color = Color::Hex((value >> 8 & 15) * 0x110000 + (value >> 4 & 15) * 0x1100 + (value & 15) * 0x11);
            return true;
        case 6:
            color = Color::Hex(value);
            return true;
        case 8:
            color = Color::Hex(value >> 8, static_cast<uint8_t>(value));
            return true;
        default:
            return false;
    }
}

std::string TextForm<Color>::Print(const Color& color) {
    std::string text = fmt::format("#{:02X}{:02X}{:02X}", color.red, color.green, color.blue);
    return color.alpha == 255 ? text : text + fmt::format("{:02X}", color.alpha);
}

}  // namespace engine
