/*
 * Measures what text costs in three cases: a whole new text, a new box width for the same text,
 * and a glyph that is new to the atlas. They share one font library and style, and their order
 * counts: the width case lays out the English message that the first case left behind.
 */
#include <fstream>
#include <iterator>

#include "testing/Bench.h"
#include "text/Font.h"
#include "text/FontFace.h"
#include "text/GlyphAtlas.h"
#include "text/TextLayout.h"

namespace engine {

BENCH(text) {
    std::ifstream file("content/fonts.xml");
    FontLibrary fonts;
    fonts.OpenAll(std::string(std::istreambuf_iterator<char>(file), {}));
    const TextStyle style{.font = fonts.Find("")};
    TextLayout layout;

    // A new text on a label: shaping, line breaks and quads, with all its glyphs in the atlas.
    const struct {
        const char* language;
        const char* text;
    } messages[] = {
        {"chinese", "欢迎光临！我是<b>小满</b>，这家咖啡厅的店长。你就是新来的学徒吧？先把围裙系上，我们从拿铁开始。"},
        {"english",
         "Welcome to the café! Don’t worry, I’ll show you the ropes: grind, tamp, pour. It is easier than it looks."},
    };
    for (const auto& [language, text] : messages) {
        const double time = bench::MicrosecondsPer(2000, [&] {
            // Setting the same text again would change nothing, so the empty one in between forces
            // the work.
            layout.SetText("", style);
            layout.SetText(text, style);
            layout.Place({900, 300});
        });
        // 50 characters in 25 µs make 2000 per ms.
        bench::Report(std::string("text.") + language + "_characters_per_ms", layout.CharacterCount() / time * 1000,
                      "1/ms");
    }

    float width = 900;
    // The width swaps between 600 and 900, as Place has nothing to do for an unchanged size.
    bench::Report("text.new_width_us", bench::MicrosecondsPer(2000, [&] { layout.Place({width = 1500 - width, 300}); }),
                  "us");

    char32_t character = 0x4E00;
    const auto face = fonts.Find("")->Face(700);
    bench::Report("text.new_glyph_us",
                  bench::MicrosecondsPer(500,
                                         [&] {
                                             // Each call takes the next character, because the
                                             // atlas draws a glyph only once.
                                             fonts.Atlas().Find(face, face->GlyphFor(character++), style.size);
                                             fonts.Atlas().Draw();
                                         }),
                  "us");
}

}  // namespace engine
