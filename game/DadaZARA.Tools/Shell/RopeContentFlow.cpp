/*
 * Lays out a vertical column of interface controls and, when given a Gui, draws them and reads
 * their input in the same calls. Controls take their rectangle from the cursor, the indent and the
 * column width, record it, and move the cursor on by the same amount whether or not they draw.
 * That is what lets a measuring pass predict the height of a drawing pass, so no position may
 * depend on the Gui. Y is the shared cursor in pixels; Rects, Sliders and MinControlHeight gather
 * the result for the caller.
 */
#include "DadaZARA.Tools/Shell/RopeContentFlow.h"

#include "DadaZARA.Scene/Hud/RopeHudSkin.h"
#include "DadaZARA.Tools/Shell/ShellStyles.h"

namespace DadaZARA {

using namespace engine;

// The lower bounds keep widths and the scale above zero, so a collapsed panel still yields usable
// rectangles.
RopeContentFlow::RopeContentFlow(float widthPixels, float ppu, Gui* gui)
    : Draw(gui), Width(std::max(widthPixels, 1.0f)), ppu(std::max(ppu, 0.1f)) {}

float RopeContentFlow::ContentWidth() const {
    return std::max(Width - ContentX(), 1.0f);
}

void RopeContentFlow::Space(float logical) {
    if (logical > 0) Y += Px(logical);
}

void RopeContentFlow::EndIndent() {
    // Stops at zero, so one EndIndent too many cannot push controls past the left edge.
    indent = std::max(indent - Indent, 0.0f);
}

GuiRect RopeContentFlow::Record(const GuiRect& rect) {
    // Returned by value: a reference into Rects would dangle once a later control makes the vector
    // grow.
    return Rects.emplace_back(rect);
}

GuiRect RopeContentFlow::RecordControl(const GuiRect& rect) {
    // Texts go through Record alone, so they do not count here. A page without controls leaves the
    // initial float maximum.
    MinControlHeight = std::min(MinControlHeight, rect.height);
    return Record(rect);
}

// Takes its width in pixels but its height in logical units. The cursor has already moved past the
// control and its gap when this returns, so callers must draw into the returned rectangle and not
// at Y.
GuiRect RopeContentFlow::NextControl(float widthPixels, float height) {
    const GuiRect rect = RecordControl({ContentX(), Y, std::max(widthPixels, 1.0f), Px(height)});
    Space(height + RowGap);
    return rect;
}

// ---- One to a line

float RopeContentFlow::Text(const GuiStyle& style, std::string_view text) {
    // An empty text takes no room and leaves no record. Unlike the controls, a text adds no gap
    // below itself; the caller does that with Space.
    if (text.empty()) return 0;
    const GuiRect rect = Record({ContentX(), Y, ContentWidth(), StyleTextHeight(style, text, ContentWidth())});
    if (Draw) Draw->Label(rect, text, style);
    Y += rect.height;
    return rect.height;
}

bool RopeContentFlow::Button(const GuiStyle& style, std::string_view label, float height,
                             std::optional<float> widthPixels) {
    const GuiRect rect = NextControl(widthPixels.value_or(ContentWidth()), height);
    // The rectangle is taken before Draw is tested, so a measuring pass still reserves the room
    // and answers false.
    return Draw && Draw->Button(rect, label, style);
}

bool RopeContentFlow::Toggle(const GuiStyle& style, std::string_view label, bool value, float height) {
    const GuiRect rect = NextControl(ContentWidth(), height);
    return Draw ? Draw->Toggle(rect, value, label, style) : value;
}

std::string RopeContentFlow::TextField(std::string_view value, const GuiStyle& style, float height) {
    const GuiRect rect = NextControl(ContentWidth(), height);
    if (!Draw) return std::string(value);
    // The background tint belongs to the whole Gui, so it is put back after the field or the
    // controls that follow would be tinted too.
    const Color before = std::exchange(Draw->backgroundColor, Rgb(0.55f, 0.62f, 0.68f));
    std::string edited = Draw->TextField(rect, value, style);
    Draw->backgroundColor = before;
    return edited;
}

GuiRect RopeContentFlow::Reserve(float height, float width) {
    // A given width is logical and is capped at the column; zero or less takes the whole column.
    return NextControl(width > 0 ? std::min(Px(width), ContentWidth()) : ContentWidth(), height);
}

std::optional<float> RopeContentFlow::Slider(const SliderStyles& styles, std::string_view label,
                                             std::string_view valueText, float value, float min, float max) {
    const float left = ContentX(), width = ContentWidth(), rightPad = Px(ValueRightPadLogical);
    // The value gets 30% of the column, within 72 to 120 logical units, and the label the rest. At
    // ppu 1 and a width of 200, 60 is raised to 72, the label gets 200 - 72 - 10 - 8 = 110, and
    // the value starts at 118, 8 after the label's end.
    const float valueWidth = std::clamp(0.3f * width, Px(72), Px(120));
    const float labelWidth = std::max(Px(36), width - valueWidth - rightPad - Px(8));
    // Label and value share one height, the taller of the two, so a caption that wraps pushes the
    // track down instead of running into it.
    const float textHeight = std::max({Px(28), StyleTextHeight(styles.label, label, labelWidth),
                                       StyleTextHeight(styles.value, valueText, valueWidth)});
    const GuiRect labelRect = Record({left, Y, labelWidth, textHeight});
    const GuiRect valueRect = Record({left + width - rightPad - valueWidth, Y, valueWidth, textHeight});
    Y += textHeight;

    // A size set in the style is used as it stands, in pixels; only the fallback is scaled by Px.
    const auto fixed = [&](const GuiStyle* style, float GuiStyle::* size, float otherwise) {
        return style && style->*size > 0 ? style->*size : Px(otherwise);
    };
    const float thumbWidth = fixed(styles.thumb, &GuiStyle::fixedWidth, SliderThumbLogical);
    const float thumbHeight = fixed(styles.thumb, &GuiStyle::fixedHeight, SliderThumbLogical);
    // Half a thumb is kept free on both sides of the track. With the default 36 at ppu 1 and a
    // width of 400, the track starts at 18 and is 364 wide.
    const float inset = std::max(thumbWidth, Px(SliderThumbLogical)) / 2;
    const GuiRect track = RecordControl(
        {left + inset, Y, std::max(Px(24), width - 2 * inset), std::max(thumbHeight, Px(SliderHitLogical))});
    Sliders.push_back({labelRect, valueRect, track, thumbWidth, thumbHeight,
                       fixed(styles.track, &GuiStyle::fixedHeight, SliderTrackLogical), inset, inset, rightPad});
    Y += track.height + Px(RowGap);
    // The cursor and the metrics are complete by now, so leaving here keeps the measured height
    // equal to the drawn one.
    if (!Draw) return std::nullopt;

    Draw->Label(labelRect, label, styles.label);
    Draw->Label(valueRect, valueText, styles.value);
    const float moved = RopeHudSkin::Current().DrawSlider(*Draw, track, value, min, max, styles.track, styles.thumb);
    // The tolerance keeps rounding inside the slider from being reported as a move.
    return std::abs(moved - value) > 0.00001f ? std::optional(moved) : std::nullopt;
}

// ---- Several to a line

int RopeContentFlow::ButtonRow(const GuiStyle& style, const std::vector<RowButton>& buttons, float height) {
    const int count = static_cast<int>(buttons.size()), columns = ContentWidth() >= Px(250) ? 2 : 1;
    const float gap = Px(RowGap);
    int pressed = -1;
    // Rows advance in the loop header, after all buttons of a row have used the same Y.
    for (int first = 0; first < count; first += columns, Space(height + RowGap)) {
        const int abreast = std::min(columns, count - first);
        // Adding one gap to the width before dividing lets each step carry its own gap. At a width
        // of 400 and a gap of 8, two abreast have a step of 204 and are 196 wide; a third button,
        // alone in its row, fills all 400.
        const float step = (ContentWidth() + gap) / static_cast<float>(abreast);
        for (int i = first; i < first + abreast; ++i) {
            const GuiRect rect =
                RecordControl({ContentX() + static_cast<float>(i - first) * step, Y, step - gap, Px(height)});
            if (!Draw) continue;
            // Combined with the current state, so a button cannot become enabled while the whole
            // panel is disabled.
            const bool before = std::exchange(Draw->enabled, Draw->enabled && buttons[i].enabled);
            if (Draw->Button(rect, buttons[i].label, style)) pressed = i;
            Draw->enabled = before;
        }
    }
    return pressed;
}

int RopeContentFlow::SkinCards(const GuiStyle& nameStyle, std::span<const SkinCard> cards, std::string_view selectedId,
                               float cardHeight) {
    const int count = static_cast<int>(cards.size()), columns = ContentWidth() >= Px(300) ? 3 : 2;
    // Divided by the full number of columns, not by the cards in the row, so an incomplete last
    // row keeps the same card size.
    const float gap = Px(RowGap), step = (ContentWidth() + gap) / static_cast<float>(columns);
    int pressed = -1;
    for (int first = 0; first < count; first += columns, Space(cardHeight + RowGap))
        for (int i = first; i < std::min(first + columns, count); ++i) {
            const GuiRect rect =
                RecordControl({ContentX() + static_cast<float>(i - first) * step, Y, step - gap, Px(cardHeight)});
            if (!Draw) continue;
            DrawSkinCard(rect, cards[i], cards[i].id == selectedId, nameStyle);
            // The button covers the card just painted and supplies the press for its whole area.
            if (Draw->Button(rect, {}, {})) pressed = i;
        }
    return pressed;
}

void RopeContentFlow::DrawSkinCard(const GuiRect& rect, const SkinCard& card, bool selected,
                                   const GuiStyle& nameStyle) const {
    // Draw is used unchecked from here on; SkinCards calls this only when there is a Gui.
    Draw->Fill(rect, selected ? Rgb(0.13f, 0.5f, 0.7f, 0.95f) : Rgb(0.13f, 0.2f, 0.26f, 0.95f));
    const GuiRect room{rect.x + Px(8), rect.y + Px(8), rect.width - Px(16), rect.height - Px(34)};
    if (card.preview)
        Draw->DrawSprite(room, *card.preview);
    else
        Draw->Fill({room.x + 0.15f * room.width, room.Centre().y - Px(4), 0.7f * room.width, Px(8)},
                   Rgb(0.78f, 0.8f, 0.84f));
    Draw->Label({rect.x + Px(6), rect.Bottom() - Px(30), rect.width - Px(12), Px(26)}, card.name, nameStyle);
}

int RopeContentFlow::Swatches(std::span<const glm::vec4> colors, int selected, float size) {
    const float side = Px(size), step = Px(size + RowGap), bar = Px(3);
    float x = ContentX();
    int pressed = -1;
    for (int i = 0; i < std::ssize(colors); ++i, x += step) {
        // Wraps when the swatch itself, without its gap, would cross the right edge. At ppu 1, a
        // width of 200 and a size of 44, the fourth ends at 156 + 44 = 200 and still fits; the
        // fifth starts a new row.
        if (x + side > ContentX() + ContentWidth()) Y += step, x = ContentX();
        const GuiRect rect = RecordControl({x, Y, side, side});
        if (!Draw) continue;
        Draw->Fill(rect, Color::From(colors[i]));
        // Marks the selection with a bar along the top and bottom edges. An index outside the
        // list, such as -1, marks nothing.
        if (i == selected)
            for (const float y : {rect.y, rect.Bottom() - bar}) Draw->Fill({x, y, side, bar}, Rgb(0.95f, 0.98f, 1));
        if (Draw->Button(rect, {}, {})) pressed = i;
    }
    // Closes the last row, which the wrap inside the loop never does.
    Y += step;
    return pressed;
}

}  // namespace DadaZARA
