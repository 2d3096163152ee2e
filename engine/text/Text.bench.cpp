#include <fstream>
#include <iterator>

#include <benchmark/benchmark.h>

#include "text/Font.h"
#include "text/FontFace.h"
#include "text/GlyphAtlas.h"
#include "text/TextLayout.h"

using namespace engine;

namespace {

std::string ReadFile(const char* name) {
    std::ifstream file(name);
    return {std::istreambuf_iterator<char>(file), {}};
}

constexpr const char* Messages[] = {
    "欢迎光临！我是<b>小满</b>，这家咖啡厅的店长。你就是新来的学徒吧？先把围裙系上，我们从最简单的拿铁开始。",
    "Welcome to the café! Don’t worry, I’ll show you the ropes: grind, tamp, pour. It is easier than it looks.",
};

// A new text on a label each time: shaping, line breaks and quads, with all glyphs in the atlas.
void NewText(benchmark::State& state) {
    FontLibrary fonts;
    fonts.OpenAll(ReadFile("content/fonts.xml"));
    const TextStyle style{.font = fonts.Find("")};
    TextLayout layout;
    int64_t characters = 0;
    for (auto _ : state) {
        const std::string_view message = Messages[state.range(0)];
        layout.SetText("", style);
        layout.SetText(message, style);
        layout.Place({900, 300});
        characters += layout.CharacterCount();
    }
    state.SetItemsProcessed(characters);
}
BENCHMARK(NewText)->Arg(0)->Arg(1);

// Only the box changes.
void NewWidth(benchmark::State& state) {
    FontLibrary fonts;
    fonts.OpenAll(ReadFile("content/fonts.xml"));
    TextLayout layout;
    layout.SetText(Messages[0], {.font = fonts.Find("")});
    float width = 900;
    for (auto _ : state) {
        width = 1500 - width;
        layout.Place({width, 300});
    }
}
BENCHMARK(NewWidth);

// Glyphs that were never seen before.
void NewGlyph(benchmark::State& state) {
    FontLibrary fonts;
    fonts.OpenAll(ReadFile("content/fonts.xml"));
    const auto face = fonts.Find("")->Face(700);
    char32_t character = 0x4E00;
    for (auto _ : state) {
        fonts.Atlas().Find(face, face->GlyphFor(character++), 36);
        fonts.Atlas().Draw();
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(NewGlyph)->Iterations(4000);

}  // namespace
