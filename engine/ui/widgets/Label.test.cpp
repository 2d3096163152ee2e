/*
 * Feeds a label far outside the screen with ever new glyphs and compares each screenshot with the
 * one taken before. As the chat itself is out of view, a difference means that the visible title
 * was spoilt.
 */
#include "ui/widgets/Label.h"

#include <gtest/gtest.h>

#include "core/formats/Unicode.h"
#include "text/GlyphAtlas.h"
#include "uitesting/InterfaceStage.h"

namespace engine {
namespace {

TEST(Label, AnEndlessChatFillsAFewPagesOfGlyphsAndSpoilsNoOtherText) {
    InterfaceStage stage({.screen = {270, 480}, .draws = true});
    stage.ShowText(R"(<Node><Label text="午后小镇" textStyle="display" anchor="top"/>
                            <Label name="chat" textStyle="display" anchor="bottom" y="-9000" width="9000"/></Node>)");
    const Bitmap before = stage.Screenshot();
    const GlyphAtlas& atlas = *stage.application.Service<Theme>().Text("body").font->Atlas();
    int mostPages = 0;
    // 24 rounds of 100 characters, none of them used twice, so each round needs new glyphs.
    for (char32_t next = U'一'; next < U'一' + 2400;) {
        std::string line;
        for (int count = 0; count < 100; ++count) Append(line, next++);
        stage["chat"].As<Label>().SetText(line);
        ASSERT_EQ(stage.Screenshot().pixels, before.pixels) << "with " << atlas.GlyphCount() << " glyphs";
        mostPages = std::max(mostPages, atlas.PageCount());
    }
    EXPECT_EQ(mostPages, 4);
}

}  // namespace
}  // namespace engine
