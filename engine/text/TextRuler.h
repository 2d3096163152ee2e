#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include <glm/vec2.hpp>

#include "text/TextLayout.h"

namespace engine {

// Measures texts that are on no label yet: rows of a long list, a message before its bubble exists. Remembers the
// last few hundred answers.
class TextRuler {
public:
    // As TextLayout::Measure.
    glm::vec2 Measure(std::string_view text, const TextStyle& style, float width = TextLayout::Unlimited);

    // Reserves the text's glyphs, so that the atlas draws them in the coming frames, before the text is shown.
    void Prepare(std::string_view text, const TextStyle& style);

private:
    static constexpr std::size_t MostRecent = 512;
    using Answers = std::unordered_map<std::string, glm::vec2>;

    TextLayout layout;
    std::string key;
    Answers recent, older;  // when `recent` is full it takes the place of `older`
};

}  // namespace engine
