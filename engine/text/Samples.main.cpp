// Draws sample texts the way the game's text shader does, pixel by pixel: text.samples PICTURE.png
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <iterator>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#include <stb/stb_image_write.h>

#include "text/Font.h"
#include "text/GlyphAtlas.h"
#include "text/TextLayout.h"

using namespace engine;

namespace {

constexpr Color Ink = Color::Hex(0x2F2E4D), White, Cream = Color::Hex(0xFFF6E6), Grape = Color::Hex(0x7A5BBB),
                Lagoon = Color::Hex(0x17847F), Sun = Color::Hex(0xFFC93F);

// Lengths are in picture pixels. With an outline or shadow of zero, Canvas::Draw leaves out that
// layer.
struct Effects {
    float outline = 0;
    Color outlineColor = White;
    glm::vec2 shadow{0};  // to the lower right
};

class Canvas {
public:
    Canvas(int width, int height) : width(width), height(height), pixels(width * height, Cream) {}

    // Top left corner and size, in pixels from the top left.
    void Fill(glm::vec2 place, glm::vec2 size, Color color) {
        // A fractional start is cut to its pixel while the end keeps its fraction, so a place of
        // 10.5 with a height of 2 covers rows 10, 11 and 12.
        for (int y = place.y; y < place.y + size.y; y++)
            for (int x = place.x; x < place.x + size.x; x++) Blend(x, y, color, 1);
    }

    // Paints the whole text once per layer: shadow, outline, then fill. If each glyph were
    // finished on its own, its outline would cover the fill of the one before it.
    void Draw(const TextLayout& text, const GlyphAtlas& atlas, glm::vec2 place, const Effects& effects) {
        // Without a color each quad keeps its own, which tags may have set.
        const auto all = [&](glm::vec2 shift, float grow, const Color* color) {
            for (const auto& batch : text.Batches())
                for (const TextQuad& quad : batch.quads)
                    Draw(quad, atlas.Pixels(batch.page).data(), place + shift, grow, color ? *color : quad.color);
        };
        const Color shade = Ink.WithAlpha(90);
        // The shadow grows by the outline as well, so it is the shadow of the outlined shape.
        if (effects.shadow != glm::vec2(0)) all(effects.shadow, effects.outline, &shade);
        if (effects.outline > 0) all({0, 0}, effects.outline, &effects.outlineColor);
        all({0, 0}, 0, nullptr);
    }

    // The writer reads four bytes a pixel and width * 4 bytes a row, so Color has to stay four
    // packed bytes.
    void Save(const char* file) { stbi_write_png(file, width, height, 4, pixels.data(), width * 4); }

private:
    void Draw(const TextQuad& quad, const std::uint8_t* page, glm::vec2 place, float grow, Color color) {
        const glm::vec2 size = quad.high - quad.low;
        // Layout y grows upwards from the box's top edge: a quad whose high.y is -10 starts 10
        // pixels below `place`.
        const float top = place.y - quad.high.y, left = place.x + quad.low.x;
        // Pixels count by their centres. With top = 10.3 and a height of 4, row 10 is in at 0.05,
        // while row 14 comes to 1.05 and is skipped.
        for (int y = std::floor(top); y <= top + size.y; y++) {
            const float down = (y + 0.5f - top) / size.y;
            if (down < 0 || down > 1) continue;
            // The lean moves the top edge by its full amount and the bottom edge not at all, so
            // each row has its own start.
            const float start = left + quad.lean * (1 - down);
            for (int x = std::floor(start); x <= start + size.x; x++) {
                const float across = (x + 0.5f - start) / size.x;
                if (across < 0 || across > 1) continue;
                const glm::vec2 at(std::lerp(quad.textureLow.x, quad.textureHigh.x, across),
                                   std::lerp(quad.textureHigh.y, quad.textureLow.y, down));
                // A page byte tells how far the glyph's edge is: 0 becomes -Outside, 255 becomes
                // Inside, and the edge itself is at 0.
                const float inside =
                    Sample(page, at) * (GlyphAtlas::Outside + GlyphAtlas::Inside) - GlyphAtlas::Outside;
                // Now in picture pixels. On the edge the coverage is 0.5, and half a pixel inwards
                // or outwards it is 1 or 0. `grow` moves the edge outwards, but has to stay half a
                // pixel below Outside * unitsPerPixel, or the whole quad is tinted.
                const float distance = inside * quad.unitsPerPixel + grow;
                Blend(x, y, color, std::clamp(distance + 0.5f, 0.f, 1.f));
            }
        }
    }

    static float Sample(const std::uint8_t* page, glm::vec2 at) {
        // Pixel centres lie at halves, so without the 0.5 the picture would shift. The clamps
        // below repeat the page's rim for neighbours beyond it.
        const glm::vec2 place = at * static_cast<float>(GlyphAtlas::PageSize) - 0.5f;
        const int x = std::floor(place.x), y = std::floor(place.y);
        const auto pixel = [&](int dx, int dy) {
            constexpr int Last = GlyphAtlas::PageSize - 1;
            return page[std::clamp(y + dy, 0, Last) * GlyphAtlas::PageSize + std::clamp(x + dx, 0, Last)] / 255.f;
        };
        const float fx = place.x - x, fy = place.y - y;
        return std::lerp(std::lerp(pixel(0, 0), pixel(1, 0), fx), std::lerp(pixel(0, 1), pixel(1, 1), fx), fy);
    }

    void Blend(int x, int y, Color color, float coverage) {
        if (x < 0 || y < 0 || x >= width || y >= height) return;
        // The shadow's alpha of 90 gives about 0.35 at full coverage. The result is made opaque
        // again, as the mix also changes the alpha.
        const float alpha = coverage * color.alpha / 255;
        Color& pixel = pixels[y * width + x];
        const glm::vec4 under = pixel.ToVector();
        pixel = Color::From(under + (color.ToVector() - under) * alpha).WithAlpha(255);
    }

    int width, height;
    std::vector<Color> pixels;
};

std::string ReadFile(const char* name) {
    std::ifstream file(name);
    if (!file) throw std::runtime_error(std::string(name) + " cannot be read; start me in the project's folder");
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2) return std::puts("text.samples PICTURE.png"), 1;
    FontLibrary fonts;
    fonts.OpenAll(ReadFile("content/fonts.xml"));
    auto styles = ReadTextStyles(ReadFile("content/tokens.xml"), fonts.Find("Noto Sans CJK SC"));
    Canvas canvas(1080, 2100);
    TextLayout layout;

    // The order matters: Place settles which glyphs are needed and where, DrawAll puts their
    // pictures on the pages, and only then can the canvas read them.
    const auto draw = [&](std::string_view text, const TextStyle& style, glm::vec2 place, glm::vec2 size,
                          Effects effects = {}) {
        layout.SetText(text, style);
        layout.Place(size);
        fonts.Atlas().DrawAll();
        canvas.Draw(layout, fonts.Atlas(), place, effects);
    };

    float y = 24;
    for (auto& [name, style] : styles) style.color = Ink;
    for (const char* name : {"display", "title", "heading", "button", "dialogue", "body", "label", "caption", "tiny"}) {
        TextStyle style = styles[name];
        style.wrap = false;
        draw(std::string(name) + " 午后小镇 Town 1,280", style, {32, y}, {1040, style.lineHeight});
        y += style.lineHeight + 6;
    }

    y += 10;
    // The box is 230 high with 16 free above and below the text, hence 198; 1080 less 72 on both
    // sides gives 936.
    canvas.Fill({0, y}, {1080, 230}, White);
    draw(
        "欢迎光临！我是<b>小满</"
        "b>，这家咖啡厅的店长。你就是新来的学徒吧？先把围裙系上，我们从最简单的拿铁开始。“准备好了吗？”",
        styles["dialogue"], {72, y + 16}, {936, 198});
    y += 250;

    TextStyle agreement = styles["caption"];
    // Marks meet here across the ends of tags: 》，（ and 」）。 ask for the half-width form of 》, （, 」
    // and ）.
    draw(
        "我已阅读并同意<color=#24528C><link=user><u>《用户协议》</u></link>和<link=privacy><u>《隐私政策》</u></link></"
        "color>，（含「附录」）。",
        agreement, {32, y}, {1000, 42});
    y += 60;
    // The largest size sets the line's height: 54 * 90 / 36 = 135, which the box of 140 just
    // holds.
    draw(
        "获得 <color=#CF4532><size=90>128</size></color> 财富，<i>斜体 italic</i> <b>粗体 bold</b> "
        "<size=26>小字</size>",
        styles["body"], {32, y}, {1000, 140});
    y += 150;

    TextStyle english = styles["body"];
    canvas.Fill({32, y}, {500, 280}, White);
    draw("Welcome to the café! Don’t worry, I’ll show you “the ropes”: grind, tamp, pour. It’s a well-known trick…",
         english, {32, y}, {500, 280});
    canvas.Fill({560, y}, {488, 280}, White);
    TextStyle traditional = styles["body"];
    // Nothing picks a regional font from the text, so the style has to name it.
    traditional.font = fonts.Find("Noto Sans CJK TC");
    draw("歡迎光臨！我是這家咖啡廳的店長，請先繫上圍裙，我們從最簡單的拿鐵開始。「準備好了嗎？」", traditional,
         {560, y}, {488, 280});
    y += 300;

    // Buttons: 112 high, text 5 above the middle.
    TextStyle button = styles["button"];
    button.align = TextAlign::Center;
    button.anchor = TextAnchor::Middle;
    // Text may shrink to 80 % of its size before the ellipsis cuts it.
    button.smallestSize = button.size * 0.8f;
    button.overflow = TextOverflow::Ellipsis;
    float x = 32;
    for (const char* text :
         {"登录", "Start training", "Accept all invitations", "Accept all the invitations at once"}) {
        canvas.Fill({x, y}, {240, 112}, Sun);
        draw(text, button, {x + 16, y - 5}, {208, 112});
        x += 256;
    }
    y += 130;

    TextStyle oneLine = styles["body"];
    oneLine.wrap = false;
    oneLine.overflow = TextOverflow::Ellipsis;
    canvas.Fill({32, y}, {400, 54}, White);
    draw("这是一条太长的消息，放不进去", oneLine, {32, y}, {400, 54});
    canvas.Fill({460, y}, {400, 54}, White);
    draw("A message that is too long", oneLine, {460, y}, {400, 54});
    y += 70;

    canvas.Fill({32, y}, {1016, 210}, Lagoon);
    draw("×128", styles["label"], {60, y + 20}, {300, 46}, {4, White});
    TextStyle number = styles["display"];
    number.color = Sun;
    // The style colors only the fill; the outline and the shadow, 4 to the right and 8 down, come
    // from the effects.
    draw("恭喜升级 SSR", number, {60, y + 60}, {960, 144}, {8, Grape, {4, 8}});
    y += 230;
    TextStyle large = styles["display"];
    large.size = 200;
    // Both change together, since line height is scaled by text size over style size. Here the
    // baseline lies 115 + 0.37 * 200 = 189 below the top, which leaves 41 beneath it.
    large.lineHeight = 230;
    draw("镇Rg永&", large, {32, y}, {1040, 230});
    canvas.Save(arguments[1]);
}
