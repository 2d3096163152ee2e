/*
 * Builds the whole style sheet for one scale, then offers the text measuring that layouts use with
 * it. The constructor starts from a few text styles and derives the controls by copying and
 * recolouring them, so the order of its assignments matters. Scrollbars and sliders start from the
 * current RopeHudSkin instead.
 */
#include "DadaZARA.Tools/Shell/ShellStyles.h"

#include "DadaZARA.Scene/Hud/RopeHudSkin.h"
#include "DadaZARA.Tools/Shell/RopeContentFlow.h"
#include "DadaZARA.View/RopeHudLayout.h"
#include "core/Application.h"
#include "core/formats/Unicode.h"
#include "ui/Theme.h"

namespace DadaZARA {

using namespace engine;

namespace {

// Without a font this is false, which selects English text and the fallback fold marks.
bool FontHas(char32_t character) {
    const auto font = Application::Current().Service<Theme>().Text("body").font;
    return font && font->Has(character);
}

GuiStyle Inked(GuiStyle style, Color text) {
    style.normal.text = text;
    return style;
}

GuiStyle Flat(GuiStyle style, Color normal, Color held) {
    SetFlatBackground(style, normal, held);
    return style;
}

}  // namespace

ShellStyles::ShellStyles(float scale)
    : ppu(std::clamp(scale, 0.5f, 8.0f)),
      asciiOnly(!FontHas(U'调')),
      foldOpen(FontHas(U'▾') ? "  ▾" : "  ▼"),
      foldClosed(FontHas(U'▸') ? "  ▸" : "  ▶") {
    // Sizes become whole pixels. At a ppu of 1.25, 14 units are 17.5 pixels and round to 18.
    const auto whole = [&](float logical) { return std::nearbyint(Px(logical)); };
    const auto text = [&](float size, Color color) {
        return GuiStyle{.fontSize = whole(size), .wrap = true, .normal = {.text = color}};
    };
    body = text(14, Rgb(0.93f, 0.95f, 0.98f));
    title = text(18, body.normal.text);
    title.bold = true;
    context = small = text(12, Rgb(0.67f, 0.75f, 0.82f));
    warn = Inked(small, Rgb(0.96f, 0.45f, 0.42f));
    tech = text(11, Rgb(0.7f, 0.78f, 0.86f));
    bodyMono = text(12, tech.normal.text);
    bodyMono.align = GuiAlign::MiddleRight;

    GuiStyle centred = text(14, Color());
    centred.align = GuiAlign::Center;
    toggleCaption = centred;
    toggleCaption.bold = true;

    const Color slate = Rgb(0.13f, 0.2f, 0.26f), blue = Rgb(0.13f, 0.5f, 0.7f);
    button = Flat(centred, slate, Rgb(0.16f, 0.24f, 0.31f));
    // Inked has to come after Flat, which sets a text colour of its own.
    accent = Inked(Flat(centred, blue, Rgb(0.16f, 0.58f, 0.8f)), Color());
    danger = Inked(Flat(centred, Rgb(0.62f, 0.24f, 0.28f), Rgb(0.72f, 0.28f, 0.32f)), Rgb(1, 0.88f, 0.88f));
    tab = Flat(centred, slate, slate);
    tab.fontSize = whole(12);
    // Copied from tab after its font size was changed, so both kinds of tab have the same size.
    activeTab = Inked(Flat(tab, blue, blue), Color());
    card = Flat(centred, Rgb(0.11f, 0.16f, 0.21f), Rgb(0.14f, 0.2f, 0.26f));
    card.align = GuiAlign::MiddleLeft;
    card.padding = {whole(12), whole(8), whole(12), whole(8)};
    field = button;
    field.align = GuiAlign::MiddleLeft;
    field.padding = {whole(12), 0, whole(12), 0};

    const RopeHudSkin& skin = RopeHudSkin::Current();
    scrollTrack = Flat(skin.ScrollTrack, Rgb(0.07f, 0.11f, 0.15f), Rgb(0.07f, 0.11f, 0.15f));
    scrollThumb = Flat(skin.ScrollThumb, Rgb(0.22f, 0.34f, 0.43f), Rgb(0.29f, 0.44f, 0.55f));
    scrollTrack.fixedWidth = scrollThumb.fixedWidth = whole(RopeContentFlow::ScrollbarWidthLogical);
    scrollThumb.fixedHeight = whole(ScrollThumbMinLogical);
    // The slider styles keep the skin's look; only their sizes are replaced.
    sliderTrack = skin.SliderTrack;
    sliderTrack.fixedHeight = whole(RopeContentFlow::SliderTrackLogical);
    sliderThumb = skin.SliderThumb;
    sliderThumb.fixedWidth = sliderThumb.fixedHeight = whole(RopeContentFlow::SliderThumbLogical);
}

float ShellStyles::UiScale() {
    return RopeHudLayout::PixelsPerLogicalUnit(RopeHudLayout::SafeGui());
}

Color Rgb(float red, float green, float blue, float alpha) {
    return Color::From({red, green, blue, alpha});
}

// Replaces the colours of all four states and removes the border, but leaves font, alignment,
// padding and fixed sizes alone.
void SetFlatBackground(GuiStyle& style, Color normal, Color held) {
    style.normal = {Rgb(0.91f, 0.94f, 0.97f), normal};
    style.held = {Color(), held};
    style.on = {Color(), Rgb(0.13f, 0.5f, 0.7f)};
    style.onHeld = {Color(), Rgb(0.16f, 0.58f, 0.8f)};
    style.border = {};
}

float StyleTextHeight(const GuiStyle& style, std::string_view text, float width) {
    return text.empty() ? 0 : std::max(style.Height(text, std::max(width, 1.0f)), 1.35f * style.fontSize);
}

std::string TruncateOneLine(const GuiStyle& style, std::string text, float width) {
    std::ranges::replace_if(text, [](char letter) { return letter == '\r' || letter == '\n'; }, ' ');
    const auto fits = [&](std::string_view line) {
        // The limit must stay above the 1.35 of StyleTextHeight, or not even a single line would
        // fit. For a 12 pixel font one line counts as at least 16.2 pixels, and the limit is 18.
        return StyleTextHeight(style, line, width) <= 1.5f * style.fontSize;
    };
    if (fits(text)) return text;

    // Counts characters, not bytes, so a Chinese character is not split. The "…" is part of what
    // is measured.
    const auto cut = [&](size_t count) { return std::string(FirstCharacters(text, count)) + "…"; };
    size_t low = 0, high = CharacterCount(text);
    while (low < high) {
        // Rounded up, so that the search ends: with low 3 and high 4 it tries 4, whereas rounding
        // down would try 3 and could repeat that for ever.
        const size_t middle = (low + high + 1) / 2;
        if (fits(cut(middle)))
            low = middle;
        else
            high = middle - 1;
    }
    // If nothing fits, low is 0 and only "…" is left.
    return cut(low);
}

}  // namespace DadaZARA
