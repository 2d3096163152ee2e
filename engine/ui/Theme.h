#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/maths/Color.h"
#include "core/reflection/Reflect.h"
#include "graphics/Rect.h"
#include "text/Font.h"
#include "text/TextStyle.h"

namespace engine {

class Texture;

// What the look calls by name: colours, text styles, lengths and times of content/tokens.xml, and the fonts.
class Theme {
public:
    Theme();
    ~Theme();

    // Throw std::runtime_error if the text is no XML.
    void AddTokens(const std::string& tokens);
    // `read` gives the package's files.
    void OpenFonts(const std::string& list, std::function<std::optional<std::string>(const std::string&)> read = {});

    // A token or a hex value, each with an alpha if wanted: "veil", "ink 0.5", "#FFC93F80".
    std::optional<Color> FindColor(std::string_view name) const;
    // A distance: "gap". Plain numbers pass through.
    std::optional<float> FindLength(std::string_view name) const;
    // Seconds; 0 for unknown names.
    float Seconds(std::string_view name) const;
    // In the present font; that of body texts for an unknown name, which is logged once.
    TextStyle Text(std::string_view name);

    // Another language's forms: "Noto Sans CJK TC". All texts without a font of their own follow at once.
    void UseFont(std::string_view name);
    std::shared_ptr<const Font> FindFont(std::string_view name);
    // Texts in screen files are keys: this says what they show. All labels are set anew before the next drawing, as
    // they are after another font.
    void UseTexts(std::function<std::string(std::string_view key)> lookup) {
        translate = std::move(lookup), ++fontVersion;
    }
    std::string TextOf(std::string_view key) const {
        return translate && !key.empty() ? translate(key) : std::string(key);
    }
    uint32_t FontVersion() const { return fontVersion; }

    // ---- Glyphs as textures
    const std::shared_ptr<Texture>& GlyphPage(int page);
    // Draws waiting glyphs, a few each frame, and brings the textures up to date. True if there were any.
    bool DrawGlyphs(int most);

private:
    FontLibrary fonts;
    std::shared_ptr<const Font> font;
    std::function<std::string(std::string_view)> translate;
    uint32_t fontVersion = 1;
    std::map<std::string, Color, std::less<>> colors;
    std::map<std::string, float, std::less<>> lengths, times;
    std::map<std::string, TextStyle, std::less<>> texts;
    std::vector<std::shared_ptr<Texture>> pages;
    std::vector<std::string> reported;
};

// A colour in a screen file: a token's name or a hex value.
struct Paint : Color {
    Paint() = default;
    Paint(Color color) : Color(color) {}
};
template <>
struct TextForm<Paint> {
    static bool Parse(std::string_view text, Paint& paint);
    static std::string Print(const Paint& paint) { return TextForm<Color>::Print(paint); }
};

// A length in a screen file: a number or a token's name.
struct Length {
    float value = 0;
    Length() = default;
    Length(float value) : value(value) {}
    operator float() const { return value; }
};
template <>
struct TextForm<Length> {
    static bool Parse(std::string_view text, Length& length);
    static std::string Print(const Length& length);
};

// Numbers and lengths mix: "40", "gap 16" (sides, then top and bottom), "48 0 48 10" (left, top, right, bottom).
template <>
struct TextForm<Insets> {
    static bool Parse(std::string_view text, Insets& insets);
    static std::string Print(const Insets& insets);
};
template <>
struct TextForm<glm::vec2> {
    static bool Parse(std::string_view text, glm::vec2& pair);
    static std::string Print(const glm::vec2& pair);
};
template <>
struct TextForm<glm::vec3> {
    static bool Parse(std::string_view text, glm::vec3& value);
    static std::string Print(const glm::vec3& value);
};

}  // namespace engine
