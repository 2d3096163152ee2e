/*
 * Holds the look of the interface: named colours, lengths, times, text styles and the current
 * font, and the textures that glyphs are drawn to. AddTokens and OpenFonts fill it, the Find
 * methods and Text look names up, and the TextForm parsers let content use those names wherever it
 * could write a value. Names that are missing fall back or fail softly, and unknown fonts and
 * styles are logged once. fontVersion goes up when the font changes or the atlas forgets its
 * glyphs.
 */
#include "ui/Theme.h"

#include <algorithm>
#include <charconv>
#include <pugixml.hpp>
#include <stdexcept>

#include "core/Application.h"
#include "core/Log.h"
#include "core/WorkerPool.h"
#include "core/formats/Scan.h"
#include "graphics/Texture.h"
#include "text/GlyphAtlas.h"

namespace engine {

Theme::Theme() = default;
Theme::~Theme() = default;

// May be called again: a name that is known already takes the new value, the others stay. Text
// that is no XML throws before anything is changed.
void Theme::AddTokens(const std::string& tokens) {
    pugi::xml_document document;
    if (const auto result = document.load_buffer(tokens.data(), tokens.size()); !result)
        throw std::runtime_error(std::string("The tokens are no XML: ") + result.description());
    for (const pugi::xml_node token : document.document_element().children()) {
        const std::string kind = token.name(), name = token.attribute("name").value();
        const float value = token.attribute("value").as_float();
        if (kind == "color") {
            Color color;
            TextForm<Color>::Parse(token.attribute("value").value(), color);
            // The cast cuts off, so the half makes it round: 0.5 * 255 + 0.5 gives 128. Without
            // the attribute the colour becomes opaque.
            colors[name] = color.WithAlpha(static_cast<uint8_t>(token.attribute("alpha").as_float(1) * 255 + 0.5f));
        } else if (kind == "space") {
            lengths[name] = value;
        } else if (kind == "time") {
            // Written in milliseconds, kept in seconds: 250 becomes 0.25.
            times[name] = value / 1000;
        }
    }
    for (auto& [name, style] : ReadTextStyles(tokens, font)) texts[name] = style;
}

void Theme::OpenFonts(const std::string& list, std::function<std::optional<std::string>(const std::string&)> read) {
    fonts.package = std::move(read);
    fonts.OpenAll(list);
    // Only the first list chooses a font; one that is in use stays.
    if (!font) UseFont("");
}

// Takes a token or a "#" colour, with an optional alpha after a blank. "ink 0.5" is the token
// "ink" with an alpha of 128, which replaces the token's own instead of multiplying it. A token
// wins over a "#" colour of the same spelling.
std::optional<Color> Theme::FindColor(std::string_view name) const {
    const size_t blank = name.find(' ');
    Color color;
    if (const auto token = colors.find(name.substr(0, blank)); token != colors.end())
        color = token->second;
    else if (!name.starts_with('#') || !TextForm<Color>::Parse(name.substr(0, blank), color))
        return std::nullopt;
    if (blank == std::string_view::npos) return color;
    float alpha = 0;
    if (!TypeOf<float>().parse(&alpha, name.substr(blank + 1))) return std::nullopt;
    return color.WithAlpha(static_cast<uint8_t>(std::clamp(alpha, 0.0f, 1.0f) * 255 + 0.5f));
}

// Names come first, then plain numbers, so a token may even be named like a number.
std::optional<float> Theme::FindLength(std::string_view name) const {
    if (const auto token = lengths.find(name); token != lengths.end()) return token->second;
    float number = 0;
    return TypeOf<float>().parse(&number, name) ? std::optional(number) : std::nullopt;
}

float Theme::Seconds(std::string_view name) const {
    const auto token = times.find(name);
    // An unknown time is 0 and isn't logged.
    return token == times.end() ? 0 : token->second;
}

TextStyle Theme::Text(std::string_view name) {
    auto style = texts.find(name);
    if (style == texts.end()) {
        // While there are no styles at all, a missing one is no news and isn't logged.
        if (!texts.empty() && std::find(reported.begin(), reported.end(), name) == reported.end()) {
            Log::Error("[Theme] There is no text style \"{}\"", name);
            reported.emplace_back(name);
        }
        // Without a "body" either, the defaults of TextStyle serve.
        style = texts.find("body");
    }
    TextStyle result = style == texts.end() ? TextStyle() : style->second;
    // The styles were read with the font of that time, so the present one is put in on every call.
    result.font = font;
    return result;
}

void Theme::UseFont(std::string_view name) {
    auto other = FindFont(name);
    // An unknown name ends here too, since FindFont answers with the current font; the version
    // then stays as it is.
    if (other == font) return;
    font = std::move(other);
    ++fontVersion;
}

std::shared_ptr<const Font> Theme::FindFont(std::string_view name) {
    auto found = fonts.Find(name);
    if (!found && std::find(reported.begin(), reported.end(), name) == reported.end()) {
        Log::Error("[Theme] There is no font \"{}\"", name);
        reported.emplace_back(name);
    }
    return found ? found : font;
}

// Most of the time a page is far from full, so its texture grows with it.
constexpr int RowsAtOnce = 512;

const std::shared_ptr<Texture>& Theme::GlyphPage(int page) {
    // Makes all pages up to the one asked for, each starting with 512 rows.
    while (static_cast<int>(pages.size()) <= page)
        pages.push_back(Texture::Blank({GlyphAtlas::PageSize, RowsAtOnce}, 1));
    return pages[page];
}

// Draws waiting glyphs into the atlas and copies what changed to the textures, page by page. Tells
// whether any page changed.
bool Theme::DrawGlyphs(int most) {
    GlyphAtlas& atlas = fonts.Atlas();
    const bool isHurried = most <= GlyphAtlas::PerFrame;  // by a frame that somebody watches
    atlas.Draw(most, isHurried ? &Application::Current().Service<WorkerPool>() : nullptr);
    bool any = false;
    for (int page = 0; page < atlas.PageCount(); ++page) {
        const GlyphAtlas::Area area = atlas.TakeChanges(page);
        if (area.Empty()) continue;
        any = true;
        const std::span<const uint8_t> pixels = atlas.Pixels(page);
        // The atlas holds one byte per pixel, so the size divided by the width gives the rows.
        const int rows = static_cast<int>(pixels.size() / GlyphAtlas::PageSize);
        Texture& texture = *GlyphPage(page);
        if (rows > texture.Size().y) {  // a larger one, with all that there is
            // Rounded up to whole steps: 600 rows make (600 + 511) / 512 * 512 = 1024. All rows
            // are written, which covers the changed area as well.
            texture.Resize({GlyphAtlas::PageSize, (rows + RowsAtOnce - 1) / RowsAtOnce * RowsAtOnce});
            texture.Write({0, 0}, {GlyphAtlas::PageSize, rows}, pixels.data());
            continue;
        }
        // Points at the upper left of the area inside the page; the last argument of Write is the
        // width of a full row, to get from one row to the next.
        const uint8_t* first = &pixels[static_cast<size_t>(area.y) * GlyphAtlas::PageSize + area.x];
        texture.Write({area.x, area.y}, {area.width, area.height}, first, GlyphAtlas::PageSize);
    }
    // Comes after the copying, so nothing drawn just now is lost to the textures. The new version
    // shows that the atlas has started over.
    if (atlas.ForgetIfFull()) ++fontVersion;  // the textures serve this frame as they are
    return any;
}

bool TextForm<Paint>::Parse(std::string_view text, Paint& paint) {
    const auto color = Application::Current().Service<Theme>().FindColor(text);
    // A text that names no colour leaves the old paint as it was.
    if (color) paint = *color;
    return color.has_value();
}

bool TextForm<Length>::Parse(std::string_view text, Length& length) {
    const auto found = Application::Current().Service<Theme>().FindLength(text);
    if (found) length = *found;
    return found.has_value();
}

std::string TextForm<Length>::Print(const Length& length) {
    return TypeOf<float>().print(&length.value);
}

namespace {
// Numbers or names of lengths, one or `count` of them. How many there were, or 0.
int ReadLengths(std::string_view text, float* into, int count) {
    // Blanks in a row give empty parts, which are skipped. One part too many or one that can't be
    // read makes the whole text fail, so callers must not use what is in the array when the answer
    // is 0.
    int read = 0;
    while (!text.empty()) {
        const std::string_view part = TakeUntil(text, ' ');
        if (part.empty()) continue;
        Length length;
        if (read == count || !TextForm<Length>::Parse(part, length)) return 0;
        into[read++] = length;
    }
    return read;
}
}  // namespace

bool TextForm<Insets>::Parse(std::string_view text, Insets& insets) {
    float sides[4];
    // One value is for all sides. Two are across and up: "8 12" gives 8 left and right, 12 top and
    // bottom. Four go left, top, right, bottom. Three are refused.
    switch (ReadLengths(text, sides, 4)) {
        case 1:
            insets = {sides[0], sides[0], sides[0], sides[0]};
            return true;
        case 2:
            insets = {sides[0], sides[1], sides[0], sides[1]};
            return true;
        case 4:
            insets = {sides[0], sides[1], sides[2], sides[3]};
            return true;
        default:
            return false;
    }
}
std::string TextForm<Insets>::Print(const Insets& insets) {
    // In the order that Parse reads four of them.
    return fmt::format("{} {} {} {}", insets.left, insets.top, insets.right, insets.bottom);
}

bool TextForm<glm::vec2>::Parse(std::string_view text, glm::vec2& pair) {
    float sides[2];
    const int count = ReadLengths(text, sides, 2);
    // With one value the last is also the first, so "5" gives (5, 5).
    if (count > 0) pair = {sides[0], sides[count - 1]};
    return count > 0;
}
std::string TextForm<glm::vec2>::Print(const glm::vec2& pair) {
    return fmt::format("{} {}", pair.x, pair.y);
}

bool TextForm<glm::vec3>::Parse(std::string_view text, glm::vec3& value) {
    // Needs exactly three. They are written straight into the vector, whose x, y and z lie side by
    // side in memory.
    return ReadLengths(text, &value.x, 3) == 3;
}
std::string TextForm<glm::vec3>::Print(const glm::vec3& value) {
    return fmt::format("{} {} {}", value.x, value.y, value.z);
}

}  // namespace engine
