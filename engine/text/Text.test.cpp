#include <filesystem>
#include <fstream>
#include <iterator>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/formats/Format.h"
#include "text/Font.h"
#include "text/GlyphAtlas.h"
#include "text/TextLayout.h"

using namespace engine;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

std::string ReadFile(const char* name) {
    std::ifstream file(name);
    return {std::istreambuf_iterator<char>(file), {}};
}

// As the content build finds them in the game's texts.
constexpr const char* WordPairs = "交叉现在小镇心里天气按钮伙伴经理金币團隊現在上課";

struct Text : testing::Test {
    Text() {
        fonts.package = [](const std::string& file) {
            return file == "fonts/words.txt" ? std::optional<std::string>(WordPairs) : std::nullopt;
        };
        fonts.OpenAll(ReadFile("content/fonts.xml"));
        style = ReadTextStyles(ReadFile("content/tokens.xml"), fonts.Find("Noto Sans CJK SC")).at("body");
    }

    // What a player reads on each line of a box that is `width` characters wide.
    std::vector<std::string> Lines(std::string_view text, float width) {
        layout.SetText(text, style);
        layout.Place({width * style.size, TextLayout::Unlimited});
        std::vector<std::string> lines;
        for (const TextLine& line : layout.Lines())
            lines.emplace_back(text.substr(layout.ByteOffset(line.begin),
                                           layout.ByteOffset(line.end) - layout.ByteOffset(line.begin)));
        return lines;
    }

    // The characters that have a picture in the box, which is how a player notices what was cut.
    int Shown(int limit = 1 << 30) {
        int last = -1;
        for (const auto& batch : layout.Batches())
            for (const TextQuad& quad : TextLayout::Visible(batch.quads, limit)) last = std::max(last, quad.character);
        return last + 1;
    }

    FontLibrary fonts;
    TextStyle style;
    TextLayout layout;
};

}  // namespace

TEST_F(Text, BreaksLinesAsReadersExpect) {
    const struct {
        const char* text;
        float width;
        std::vector<std::string> lines;
    } cases[] = {
        {"今天天气很好", 4, {"今天", "天气很好"}},
        {"今天天气，很好", 4, {"今天天", "气，很好"}},            // no comma at the start of a line
        {"我们读《论语》吧", 4, {"我们读", "《论语》", "吧"}},    // no opening mark at its end
        {"请同意《隐私政策》", 6.5, {"请同意", "《隐私政策》"}},  // a title stands in one piece
        {"真的吗？！太好了", 4, {"真的", "吗？！", "太好了"}},
        {"這是「臺灣」嗎", 3, {"這是", "「臺", "灣」嗎"}},
        {"等等……好吧", 3, {"等", "等……", "好吧"}},  // the two halves of a pause stay together
        {"共100%完成", 3, {"共", "100%", "完成"}},
        {"一起把团队做起来吧。", 8, {"一起把团队做", "起来吧。"}},  // no lost syllables in the last line
        {"账本清楚，梦想也是。", 7, {"账本清楚，", "梦想也是。"}},
        {"我们先去站台。", 5, {"我们先", "去站台。"}},
        {"Tap it again to go in", 8.5, {"Tap it again to ", "go in"}},
        {"请一位伙伴来\n上课", 5.5, {"请一位", "伙伴来\n", "上课"}},
        {"Start training now", 5, {"Start ", "training ", "now"}},
        {"It’s a well-known trick", 4, {"It’s a ", "well-", "known ", "trick"}},
        {"I Don’t", 3, {"I ", "Don’t"}},
        {"他说“好的”就走", 3, {"他说", "“好", "的”", "就走"}},
        {"点击Start按钮", 4, {"点击", "Start", "按钮"}},
        {"在这一格打上交叉就可以", 8, {"在这一格打上", "交叉就可以"}},  // words stay whole,
        {"他走到小镇的另一头去了", 4, {"他走到", "小镇的另", "一头去了"}},
        {"團隊的人現在都去上課", 6, {"團隊的人現在", "都去上課"}},
        {"在我心里现在只有小镇", 5, {"在我心里现", "在只有小镇"}},  // unless that would take one more line
        {"今天第一次见面，先慢慢认识吧", 10, {"今天第一次见面，", "先慢慢认识吧"}},  // best behind a comma,
        {"好，请你先到站台上等着我们", 10, {"好，请你先到站台上", "等着我们"}},      // if one is near
        {"林小满获得 100 枚金币，现在去小镇", 11, {"林小满获得 100 枚", "金币，现在去小镇"}},
        {"aaa aaa aaa, aa aaa aaa aaa aaa aaa aaa aaa aaa aaa aaa aaa aaa aaa",
         8,  // long English fills its lines
         {"aaa aaa aaa, aa ", "aaa aaa aaa aaa ", "aaa aaa aaa aaa ", "aaa aaa aaa ", "aaa aaa"}},
        {"She waits for you there", 9.5, {"She waits for ", "you there"}},  // no single word in the last line
        {"supercalifragilistic", 5, {"supercalifr", "agilistic"}},          // too long for any line
        {"第一行\n\n第三行\n", 9, {"第一行\n", "\n", "第三行\n", ""}},
        {"a\r\nb", 9, {"a\r\n", "b"}},
        {"", 9, {""}},
    };
    for (const auto& [text, width, lines] : cases) EXPECT_EQ(Lines(text, width), lines) << text;
}

TEST_F(Text, CentredLinesAreEven) {
    style.align = TextAlign::Center;
    const struct {
        const char* text;
        float width;
        std::vector<std::string> lines;
    } cases[] = {
        {"Nothing left to pour. Try an item.", 15, {"Nothing left to pour. ", "Try an item."}},
        {"You have talked to her today", 13, {"You have talked ", "to her today"}},
        {"他现在是我们这一层的经理", 11, {"他现在是我们", "这一层的经理"}},
        {"他们都在这里等你现在回到小镇", 6, {"他们都在这", "里等你现在", "回到小镇"}},
        {"等一等", 4, {"等一等"}},
    };
    for (const auto& [text, width, lines] : cases) EXPECT_EQ(Lines(text, width), lines) << text;
}

TEST_F(Text, ShowsOneBoxForEachSignThatNoFontHas) {
    const auto width = [&](std::string_view text) {
        Lines(text, 20);
        return layout.Lines().front().width;
    };
    for (const char* sign : {"\U0001F1EB\U0001F1F7", "\U0001F1E6", "\uFFFF", "\U0001F44D\U0001F3FD",
                             "\U0001F468\u200D\U0001F469\u200D\U0001F467"})
        EXPECT_EQ(width(std::string("小") + sign + "满"), width("小□满")) << sign;
    EXPECT_EQ(width("\U0001F1EB\U0001F1F7\U0001F1EB\U0001F1F7"), width("□□"));
}

TEST_F(Text, MeasuresWhatItLaterNeeds) {
    for (const char* text : {"今天天气，很好", "Start training now", "获得<size=90>128</size>财富\n<b>太好了</b>！"}) {
        layout.SetText(text, style);
        for (const float width : {90.f, 200.f, TextLayout::Unlimited}) {
            const glm::vec2 size = layout.Measure(width);
            layout.Place(size);
            EXPECT_EQ(-layout.Lines().back().bottom, size.y) << text << " in " << width;
        }
    }
}

TEST_F(Text, ShowsWhatIsNoTag) {
    const struct {
        const char* source;
        const char* shown;
    } cases[] = {
        {"得<color=#7EC1FE><size=90>5</size></color>分", "得5分"},
        {"<b>粗<i>斜</b>也</i>", "粗斜也"},
        {"<link=\"terms\">协议</link>", "协议"},
        {"<b>没有结束", "没有结束"},
        {"没有开始</b>", "没有开始</b>"},
        {"<color=rot>a<size=-1>b<size=nan>c<bold>d<b=1>e<link=>",
         "<color=rot>a<size=-1>b<size=nan>c<bold>d<b=1>e<link=>"},
        {"1 < 2 <b>3</b> <", "1 < 2 3 <"},
        {"<<b>x</b>", "<x"},
        {"坏\xE5\xB0字", "坏\uFFFD\uFFFD字"},
        {"1\r2\r\n3\v4\u00855\u20286\u20297", "1\n2\n3\n4\n5\n6\n7"},
    };
    MarkedText text;
    const auto shown = [&] {
        std::u32string characters;
        for (const auto& character : text.characters) characters += character.code;
        return characters;
    };
    const auto decoded = [](const char* utf8) {
        MarkedText plain;
        ReadMarkup(utf8, false, plain);
        std::u32string characters;
        for (const auto& character : plain.characters) characters += character.code;
        return characters;
    };
    for (const auto& [source, expected] : cases) {
        ReadMarkup(source, true, text);
        EXPECT_EQ(shown(), decoded(expected)) << source;
    }
    std::string deep;
    for (const char* tag : {"<b>", "<i>"})
        for (int i = 0; i < 40; ++i) deep += tag;
    ReadMarkup(deep, true, text);
    EXPECT_EQ(text.characters.size(), 16 * 3u) << "each further tag would make the ends of all others dearer";
    // A player who calls himself by a tag is shown as he wrote it, whatever the label does.
    for (const bool markup : {true, false}) {
        ReadMarkup(EscapeMarkup("<b>小满</b>"), markup, text);
        EXPECT_EQ(shown(), U"<b>小满</b>");
    }
}

TEST_F(Text, TagsChangeOnlyTheirOwnCharacters) {
    layout.SetText("得<color=#7EC1FE><size=90>5<b>0</size>分</b></color>了", style);
    layout.Place({1000, 200});
    std::vector<float> scales;
    std::vector<int> reds;
    for (const TextQuad& quad : layout.Batches().front().quads) {
        scales.push_back(quad.unitsPerPixel);
        reds.push_back(quad.color.red);
    }
    // The large digits have pictures of their own, which may stand on the same page.
    EXPECT_THAT(scales, ElementsAre(36 / 48.f, 90 / 96.f, 90 / 96.f, 36 / 48.f, 36 / 48.f));
    EXPECT_THAT(reds, ElementsAre(255, 0x7E, 0x7E, 0x7E, 255));
    const TextLine& line = layout.Lines().front();
    EXPECT_FLOAT_EQ(line.top - line.bottom, 54.f * 90 / 36);  // the largest size makes room for itself
}

TEST_F(Text, LettersAppearOneByOneWithoutMoving) {
    layout.SetText("<b>你好</b>\n世界", style);
    layout.Place({400, 200});
    const glm::vec2 before = layout.Batches().front().quads.back().low;
    EXPECT_EQ(layout.CharacterCount(), 5);  // tags do not count, the line feed does
    EXPECT_EQ(Shown(0), 0);
    EXPECT_EQ(Shown(1), 1);
    EXPECT_EQ(Shown(4), 4);
    EXPECT_EQ(Shown(1000), 5);
    EXPECT_FALSE(layout.SetText("<b>你好</b>\n世界", style));
    EXPECT_FALSE(layout.Place({400, 200}));
    EXPECT_EQ(layout.Batches().front().quads.back().low, before);
}

TEST_F(Text, CutsOnlyWhenAsked) {
    const std::string_view message = "这是一条很长很长的消息，一行放不下";
    const glm::vec2 oneLine(6.5f * style.size, style.lineHeight);
    const auto shownWith = [&](TextOverflow overflow, bool wrap) {
        style.overflow = overflow;
        style.wrap = wrap;
        layout.SetText(message, style);
        layout.Place(oneLine);
        EXPECT_EQ(layout.Shortened(), overflow != TextOverflow::Show);
        return Shown();
    };
    for (const bool wrap : {true, false}) {
        EXPECT_EQ(shownWith(TextOverflow::Show, wrap), 17);
        EXPECT_EQ(shownWith(TextOverflow::Cut, wrap), 6);
        EXPECT_EQ(shownWith(TextOverflow::Ellipsis, wrap), 5);
        EXPECT_LE(layout.Lines().front().width, oneLine.x);
    }
    // A box lower than a line still shows the first one.
    layout.Place({oneLine.x, 10});
    EXPECT_EQ(layout.Lines().size(), 1u);
    // Nothing is missing from an empty text, even where its box has no width left.
    layout.SetText("", style);
    layout.Place({-20, 10});
    EXPECT_FALSE(layout.Shortened());
}

TEST_F(Text, ShrinksOnlyAsFarAsItMust) {
    style.smallestSize = style.size * 0.8f;
    const auto scaleFor = [&](const char* text) {
        layout.SetText(text, style);
        layout.Place({200, 108});
        return layout.Scale();
    };
    EXPECT_EQ(scaleFor("登录"), 1);
    EXPECT_EQ(scaleFor("Start training"), 1);  // wrapping comes first
    EXPECT_EQ(scaleFor("Congratulations"), 0.8f);
    layout.Place({layout.Measure().x * 0.9f, 108});  // it would fit at 90 %, and a word is never broken to stay larger
    EXPECT_NEAR(layout.Scale(), 0.9f, 0.005f);
    EXPECT_EQ(layout.Lines().size(), 1u);
    EXPECT_EQ(scaleFor("Congratulations to everybody who took part in this"), 0.8f);
}

TEST_F(Text, FindsCaretsAndLinks) {
    style.align = TextAlign::Center;
    layout.SetText("同意<link=terms>《协议》</link>吗\nab", style);
    layout.Place({10 * 36, 108});
    // "同意《协议》吗" is 7 characters wide, so it starts at 1.5.
    EXPECT_FLOAT_EQ(layout.Caret(0).min.x, 1.5f * 36);
    EXPECT_FLOAT_EQ(layout.Caret(2).min.x, 3.5f * 36);
    EXPECT_EQ(layout.Caret(8).max.y, -54);  // the first place of the second line
    EXPECT_EQ(layout.CaretAt({3.6f * 36, -20}), 2);
    EXPECT_EQ(layout.CaretAt({500, -20}), 7);  // before the line feed, not behind it
    EXPECT_EQ(layout.CaretAt({500, -500}), layout.CharacterCount());
    EXPECT_EQ(layout.CaretAt({-5, 20}), 0);
    EXPECT_EQ(layout.LinkAt({3.4f * 36, -20}), "");
    EXPECT_EQ(layout.LinkAt({3.6f * 36, -20}), "terms");
    EXPECT_EQ(layout.LinkAt({7.4f * 36, -20}), "terms");
    EXPECT_EQ(layout.LinkAt({7.6f * 36, -20}), "");
}

TEST_F(Text, AsksOtherFontsForWhatItLacks) {
    fonts.Open({.name = "Latin", .faces = {{.file = "DejaVuSans.ttf"}}, .fallbacks = {"Noto Sans CJK TC"}});
    style.font = fonts.Find("Latin");
    layout.SetText("a 字\n\uE123", style);
    layout.Place({900, 200});
    EXPECT_EQ(layout.LookAt(0).font, "Latin");
    EXPECT_FALSE(layout.LookAt(1).visible);
    EXPECT_EQ(layout.LookAt(2).font, "Noto Sans CJK TC");
    EXPECT_LT(layout.LookAt(0).right, layout.LookAt(2).left);
    EXPECT_TRUE(layout.LookAt(4).visible);  // nobody has it: a box shows that something is missing
    EXPECT_EQ(layout.LookAt(4).line, 1);
}

TEST_F(Text, AtlasKeepsToItsBudgetAndDrawsEachGlyphOnce) {
    GlyphAtlas& atlas = fonts.Atlas();
    layout.SetText("一二三四五一二三四五", style);
    layout.Place({900, 54});
    EXPECT_EQ(atlas.Draw(2), 3);
    EXPECT_FALSE(atlas.TakeChanges(0).Empty());
    EXPECT_EQ(atlas.Draw(), 0);
    atlas.TakeChanges(0);
    layout.SetText("五四三", style);
    layout.Place({900, 54});
    EXPECT_EQ(atlas.Draw(0), 0);
    EXPECT_TRUE(atlas.TakeChanges(0).Empty());

    // The stroke of 一 is solid in the middle of its picture, and nothing reaches the picture's rim.
    layout.SetText("一", style);
    layout.Place({900, 54});
    const TextQuad& quad = layout.Batches().front().quads.front();
    const auto at = [&](glm::vec2 share) {
        const glm::vec2 place =
            (quad.textureLow + (quad.textureHigh - quad.textureLow) * share) * float(GlyphAtlas::PageSize);
        return atlas.Pixels(0)[int(place.y) * GlyphAtlas::PageSize + int(place.x)] / 255.f;
    };
    EXPECT_GT(at({0.5f, 0.5f}), GlyphAtlas::Outside / (GlyphAtlas::Outside + GlyphAtlas::Inside));
    EXPECT_EQ(at({0.01f, 0.5f}), 0);
    EXPECT_EQ(at({0.5f, 0.99f}), 0);
}

TEST(FontLibrary, NamesTheFontThatDoesNotOpen) {
    const auto folder = std::filesystem::path(testing::TempDir()) / "fonts";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "Broken.ttf") << "no font at all";
    FontLibrary fonts({folder, folder / "missing"});
    const auto errorOf = [&](const char* file) -> std::string {
        try {
            fonts.Open({.name = "Sign", .faces = {{.file = file}}, .fallbacks = {}});
        } catch (const std::runtime_error& error) {
            return error.what();
        }
        return "";
    };
    EXPECT_THAT(errorOf("Broken.ttf"), testing::AllOf(HasSubstr("Sign"), HasSubstr("Broken.ttf")));
    EXPECT_THAT(errorOf("Absent.ttf"), testing::AllOf(HasSubstr("Sign"), HasSubstr("Absent.ttf")));
    EXPECT_EQ(fonts.Find("Sign"), nullptr);
}
