/*
 * Tests the build from end to end. The fixture writes a small content folder into the temporary
 * directory, builds it and loads the index of the package, and the tests look at the entries,
 * files and pixels that came out, or at the mistakes that were told. Sources stay from one build
 * to the next within a test, so a test can change one file and build again. Some tests go past the
 * fixture's path and call the job runner, the dictionary or the word pairs directly, or read fonts
 * and levels from the working directory.
 */
#include "contentbuild/Build.h"

#include <gmock/gmock.h>

#include <fstream>

#include "contentbuild/Dictionary.h"
#include "contentbuild/Package.h"
#include "contentbuild/Source.h"
#include "contentbuild/WordPairs.h"
#include "core/formats/Unicode.h"
#include "graphics/Texture.h"
#include "text/Font.h"
#include "text/FontFace.h"

namespace content {
namespace {
namespace fs = std::filesystem;
using testing::HasSubstr;

// A content folder with one small atlas.
class BuildTest : public testing::Test {
protected:
    // The least that builds without a mistake. Pictures may name these colours or write their
    // values: #2F2E4D passes as a fill because it is the value of ink, while #123456 is refused. A
    // test that needs other atlases or bundles puts its own file over these.
    BuildTest() {
        Put("tokens.xml", R"(<t><color name="ink" value="#2F2E4D"/><color name="sun" value="#FFC93F"/>
            <color name="white" value="#FFFFFF"/></t>)");
        Put("remote.xml", R"(<remote url="https://content.invalid/"/>)");
        Put("art/art.xml", R"(<art><atlas name="all" pictures="*"/></art>)");
    }
    ~BuildTest() override { fs::remove_all(folder); }

    // The path counts from the content folder, so "../game/Uses.cpp" lands beside it. A file that
    // is there already is replaced. The stream is a temporary and closes at the end of the
    // statement, so the next build reads the whole text.
    void Put(const fs::path& file, const std::string& text) {
        fs::create_directories((folder / "content" / file).parent_path());
        std::ofstream(folder / "content" / file) << text;
    }
    // With the default root a unit of the drawing is a pixel, which lets the tests count in the
    // numbers of the path. Attributes for the build, such as data-variants, travel in `root`
    // together with the viewBox.
    void Svg(const std::string& name, const std::string& body, const std::string& root = "viewBox=\"0 0 16 16\"") {
        Put("art/" + name + ".svg", "<svg xmlns=\"http://www.w3.org/2000/svg\" " + root + ">\n" + body + "\n</svg>");
    }
    // Build returns mistakes even where it wrote a package; here they are thrown, so a test that
    // goes on has a build without any. After a throw, `index` still holds what the last good run
    // loaded.
    void Run() {
        if (const std::string mistakes = Build(folder / "content", package); !mistakes.empty()) throw Mistake(mistakes);
        index.load_file((package / "index.xml").c_str());
    }
    // Brings both ways of telling together, what Build throws and what it returns, as one text
    // with a line for each mistake. Empty means that the build went through, and then `index` is
    // fresh.
    std::string Mistakes() {
        try {
            Run();
        } catch (const Mistake& mistake) {
            return mistake.what();
        }
        return "";
    }
    // Where nothing has this name the result is a null node. It counts as false, and its
    // attributes read as empty strings, so a missing entry fails an expectation instead of
    // crashing the test.
    pugi::xml_node Find(const char* kind, const char* name) {
        return index.document_element().find_child_by_attribute(kind, "name", name);
    }

    // The colour at a point of the sprite's drawn rectangle.
    engine::Color Pixel(const char* sprite, int x, int y) {
        // The first two numbers of `at` are the corner of the trimmed rectangle on the texture,
        // and x and y count from there, not from the corner of the picture. With a trim of 3 and
        // 5, the pixel (1, 1) is the point (4, 6) of the drawing. Points outside the rectangle are
        // allowed and show what lies around it.
        const pugi::xml_node node = Find("sprite", sprite);
        const auto at = Words(node.attribute("at").value());
        const auto texture = Find("texture", node.attribute("texture").value());
        const std::string file = ReadFile(package / texture.attribute("file").value());
        return engine::Texture::FromFile(sprite, file)->Read().At(std::stoi(at[0]) + x, std::stoi(at[1]) + y);
    }
    // Packing into blocks may change a colour by what nobody sees.
    static void ExpectColor(engine::Color found, uint32_t wanted) {
        // `wanted` has no alpha of its own: the pixel is expected to be opaque, so clear pixels
        // need a check of their own.
        const engine::Color color = engine::Color::Hex(wanted);
        for (const auto channel : {&engine::Color::red, &engine::Color::green, &engine::Color::blue})
            EXPECT_NEAR(found.*channel, color.*channel, 3);
        EXPECT_NEAR(found.alpha, 255, 2);
    }

    // The process number keeps test programs that run at the same time apart. Tests of one process
    // share the name, which is why the destructor has to clear the folder. `package` is built from
    // `folder` and must stay below it, since members are initialised in the order of their
    // declaration.
    const fs::path folder = fs::temp_directory_path() / ("content-test-" + std::to_string(::getpid()));
    const fs::path package = folder / "package";
    pugi::xml_document index;
};

// The shape of "a" reaches from 4 to 8 across and from 6 to 12 down. With a clear pixel around it
// that is 3 to 9 and 5 to 13, which leaves 16 - 9 = 7 on the right and 16 - 13 = 3 below.
TEST_F(BuildTest, PicturesAreTrimmedAndKeepTheirPlaceOnTheAtlas) {
    Svg("a", "<path d='M4 6H8V12H4Z' fill='sun'/>");
    Svg("b", "<path d='M0 0H16V16H0Z' fill='#2F2E4D'/>");
    Run();
    const pugi::xml_node a = Find("sprite", "a");
    EXPECT_STREQ(a.attribute("size").value(), "16 16");
    EXPECT_STREQ(a.attribute("trim").value(), "3 5 7 3");  // one clear pixel stays around the shape
    ExpectColor(Pixel("a", 1, 1), 0xFFC93F);
    // Column 0 is the clear pixel beside the shape, so hardly any alpha may be left there.
    EXPECT_LE(Pixel("a", 0, 1).alpha, 2);
    ExpectColor(Pixel("b", 15, 15), 0x2F2E4D);
    // The picture ends at 15, so this point lies one pixel past its right edge and two past its
    // lower one.
    ExpectColor(Pixel("b", 16, 17), 0x2F2E4D);  // the edge repeats, so that no neighbour shines in
}

// A picture that knows no colour but currentColor comes out white and marked for tinting. A second
// colour would be tinted along with it, so "shaded" is drawn for each of its variants instead: the
// first one takes the plain name, the next adds its own to it.
TEST_F(BuildTest, OneFlatColourIsTintedByTheGameOthersAreDrawnOncePerColour) {
    Svg("flat", "<path d='M0 0H16V16H0Z' fill='currentColor'/>");
    Svg("shaded", "<path d='M0 0H16V16H0Z' fill='currentColor'/><path d='M0 0H16V2H0Z' fill='ink'/>",
        "viewBox='0 0 16 16' data-variants='sun white'");
    Run();
    EXPECT_TRUE(Find("sprite", "flat").attribute("tint").as_bool());
    ExpectColor(Pixel("flat", 8, 8), 0xFFFFFF);
    EXPECT_FALSE(Find("sprite", "shaded").attribute("tint"));
    // The row 8 lies below the ink stripe, which ends at 2, and so shows the colour of the
    // variant.
    ExpectColor(Pixel("shaded", 8, 8), 0xFFC93F);
    ExpectColor(Pixel("shaded/white", 8, 8), 0xFFFFFF);
}

// The attribute `solid` tells how far from each side the opaque rectangle of a picture begins. The
// floor is opaque to its edges and has four zeros; the frame has no fill in its middle and gets no
// such attribute.
TEST_F(BuildTest, PicturesSayWhereNothingShowsThroughThem) {
    const char* window = "viewBox=\"0 0 120 120\" data-slice=\"50 50 50 50\" data-bleed=\"10 10 10 10\"";
    Svg("window", "<rect x='10' y='10' width='100' height='100' rx='30' fill='sun'/>", window);
    Svg("frame", "<rect x='15' y='15' width='90' height='90' rx='30' fill='none' stroke='#FFC93F' stroke-width='10'/>",
        window);
    Svg("floor", "<path d='M0 0H200V90H0Z' fill='#2F2E4D'/>", "viewBox=\"0 0 200 90\"");
    // Two rectangles fit into this shape: 150 by 80 across the top and 110 by 200 down its whole
    // height. The second is larger, 22000 against 12000, and leaves 50 on the left and 200 - 160 =
    // 40 on the right.
    Svg("house", "<path d='M50 0H200V80H160V200H50Z' fill='#2F2E4D'/>", "viewBox=\"0 0 200 200\"");
    Run();
    EXPECT_STREQ(Find("sprite", "floor").attribute("solid").value(), "0 0 0 0");
    EXPECT_FALSE(Find("sprite", "frame").attribute("solid"));
    // From the left, the top, the right and the bottom. A packed block may blur an edge.
    constexpr double Block = 6;
    // A side may be up to 7 pixels too careful but never too bold, since a rectangle that reaches
    // past the opaque part would hide what still shows through. The ASSERT leaves only this
    // lambda, not the test.
    const auto expectSolid = [&](const char* sprite, std::array<double, 4> open) {
        const auto found = Words(Find("sprite", sprite).attribute("solid").value());
        ASSERT_EQ(found.size(), 4u) << sprite;
        for (size_t side = 0; side < 4; ++side) {
            EXPECT_GE(std::stod(found[side]), open[side]) << sprite << side;
            EXPECT_LE(std::stod(found[side]), open[side] + Block + 1) << sprite << side;
        }
    };
    expectSolid("house", {50, 0, 40, 0});
    const double corner = 10 + 30 * (1 - std::sqrt(0.5));  // where a square touches the arc
    const auto sides = Words(Find("sprite", "window").attribute("solid").value());
    ASSERT_EQ(sides.size(), 4u);
    // The corner comes to about 18.8. Of all points on the arc, the one in its middle has the
    // smallest sum of left and top, about 37.6, so a sum below that would put the rectangle's
    // corner outside the rounded shape. One pixel is granted for rounding.
    EXPECT_GE(std::stod(sides[0]) + std::stod(sides[1]), 2 * corner - 1);
    for (const std::string& side : sides) EXPECT_LT(std::stod(side), 50) << "its stretched middle is part of it";
}

// The part names a picture and an expression: the smile is put where the empty group "face"
// stands. Both files call a path "p", and each must go on using its own.
TEST_F(BuildTest, PartsBringTheirExpressionAndKeepTheirIdsApart) {
    Svg("people/faces", "<g id='smile'><path d='M0 0H4V4H0Z' fill='ink'/></g><g id='cross'/>");
    Svg("people/mia", R"svg(<defs><path id="p" d="M0 0H16V16H0Z"/></defs><use href="#p" fill="sun"/>
        <g id="face" transform="translate(8 8)"/>)svg");
    Svg("room", R"(<defs><path id="p" d="M0 0H16V4H0Z"/></defs><part name="people/mia/smile" y="4" width="8"/>
        <use href="#p" fill="white"/>)");
    Run();
    // Mia is drawn 8 wide instead of 16, at half her size, from (0, 4) to (8, 12). Her face at (8,
    // 8) comes to (4, 8), and the smile of 4 by 4 covers 2 by 2 pixels from there, so (5, 9) is
    // ink.
    ExpectColor(Pixel("room", 1, 5), 0xFFC93F);
    ExpectColor(Pixel("room", 5, 9), 0x2F2E4D);
    // White comes from the room's own path, a stripe 4 high. With Mia's path in its place, the
    // colour would cover the part as well.
    ExpectColor(Pixel("room", 12, 2), 0xFFFFFF);
}

// Every group of a figure becomes a sprite of its own, and the face one for its expression, named
// "face-smile".
TEST_F(BuildTest, FiguresAreCutIntoTheirGroups) {
    Put("art/art.xml",
        R"(<art><parts pictures="people/faces"/><figures pictures="people/*"/><single pictures="people/*"/></art>)");
    Svg("people/faces", "<g id='smile'><path d='M0 0H4V4H0Z' fill='ink'/></g>");
    Svg("people/mia", R"svg(<g id="coat"><path d="M0 8H16V16H0Z" fill="sun"/></g>
        <g id="face" transform="translate(8 4)"/>)svg");
    Run();
    EXPECT_STREQ(Find("sprite", "people/mia/coat").attribute("size").value(), "16 16");  // each lies where it was drawn
    // The coat begins at row 8, and the clear pixel above it leaves 7 to trim. On the other three
    // sides it touches the edge, so nothing is cut there.
    EXPECT_STREQ(Find("sprite", "people/mia/coat").attribute("trim").value(), "0 7 0 0");
    ExpectColor(Pixel("people/mia/face-smile", 1, 1), 0x2F2E4D);
    // The same picture is also listed under `single`, which keeps it whole beside its groups.
    EXPECT_TRUE(Find("sprite", "people/mia"));
}

// The frame is drawn once for a picture of the folder, with that picture in place of the star and
// its data-colour as currentColor. The hat has no data-colour and gets no frame.
TEST_F(BuildTest, OneFileIsDrawnForEverybodyOfAFolder) {
    Svg("people/mia", "<path d='M0 0H16V8H0Z' fill='ink'/>", "viewBox='0 0 16 16' data-colour='sun'");
    Svg("people/hat", "<path d='M0 0H1V1H0Z' fill='ink'/>");
    Svg("round/frame", "<path d='M0 0H16V16H0Z' fill='currentColor'/><part name='people/*'/>",
        "viewBox='0 0 16 16' data-each='people'");
    Run();
    ExpectColor(Pixel("round/mia", 8, 4), 0x2F2E4D);
    // Mia's own drawing ends at row 8, so the frame's background shows at row 12.
    ExpectColor(Pixel("round/mia", 8, 12), 0xFFC93F);
    EXPECT_FALSE(Find("sprite", "round/hat"));
}

TEST_F(BuildTest, EveryMistakeIsToldWithFileAndLine) {
    const struct {
        // `told` is only a piece of the message and starts at the file's name, so the path of the
        // temporary folder does not matter. The line number counts the line breaks in `text`. In
        // texts/x.txt the second line starts with the byte B5, which UTF-8 allows only after a
        // leading byte.
        const char *file, *text, *told;
    } cases[] = {
        {"art/x.svg", "<svg viewBox='0 0 1 1'>\n\n<path fill='#123456'/></svg>",
         "x.svg:3: error: fill \"#123456\" is not in"},
        {"art/x.svg", "<svg viewBox='0 0 1 1'>\n<part name='nobody'/></svg>",
         "x.svg:2: error: there is no picture \"nobody\""},
        {"art/x.svg", "<svg viewBox='0 0 1 1'>\n<part name='x'/></svg>", "x.svg:2: error: \"x\" contains itself"},
        {"art/x.svg", "<svg>\n</svg>", "x.svg:1: error: a picture needs a viewBox"},
        {"art/x.svg", "<svg viewBox='0 0 1 1'>\n<g></svg>", "x.svg:2: error: "},
        {"screens/x.xml", "<A>\n<B icon='x/y'/></A>", "x.xml:2: error: there is no picture \"x/y\""},
        {"data/x.xml", "<A>\n<B></A>", "x.xml:2: error: "},
        {"remote.xml", "<remote url='http://u'>\n<bundle name='b'>\n<text name='lost'/></bundle></remote>",
         "remote.xml:3: error: there is no text \"lost\""},
        {"remote.xml", "<remote url='http://u'>\n<bundle name='b'>\n<text name='lost/*'/></bundle></remote>",
         "remote.xml:3: error: there is no text \"lost/*\""},
        {"tables.xml", "<tables>\n<file name='Lost.xml'/></tables>",
         "tables.xml:2: error: there is no table \"Lost.xml\""},
        {"remote.xml", "<remote url='http://u'>\n<bundle name='b' needs='c'/>\n<bundle name='c'/></remote>",
         "remote.xml:2: error: there is no bundle \"c\" above"},
        {"remote.xml", "<remote url='http://u'>\n<bundle name='b'/>\n<bundle name='b'/></remote>",
         "remote.xml:3: error: another bundle above is called \"b\", too"},
        {"remote.xml", "<remote url='htp://u'/>", "remote.xml:1: error: url must begin with http://"},
        {"words/x.xml", "<words>\n<word zh='{0} 天' en='{1} days'/></words>",
         "x.xml:2: error: en has {1}, which zh has not; did you mean \"{0}\"?"},
        {"words/x.xml", "<words>\n<word zh='{0} 天' en='days'/></words>", "x.xml:2: error: en lacks {0}"},
        {"words/x.xml", "<words>\n<world zh='天' en='day'/></words>",
         "x.xml:2: error: nobody reads \"world\" here; did you mean \"word\"?"},
        {"remote.xml", "<remote url='http://u'>\n<bundle name='b' need='a'/></remote>",
         "remote.xml:2: error: nobody reads \"need\" here; did you mean \"needs\"?"},
        {"sounds/x.xml", "<score>\n<voice play='bell' decai='2'>C5:1</voice></score>",
         "x.xml:2: error: nobody reads \"decai\" here; did you mean \"decay\"?"},
        {"sounds/x.xml", "<score peak='3'>\n<voice play='bell'>C5:1</voice></score>",
         "x.xml:1: error: peak is at most 0"},
        {"sounds/x.xml", "<score tempo='0'>\n<voice play='bell'>C5:1</voice></score>",
         "x.xml:1: error: tempo must be the beats of a minute"},
        {"tokens.xml", "<tokens>\n<color name='sun' value='FFC93F'/></tokens>",
         "tokens.xml:2: error: value must be a colour such as #FFC93F"},
        {"tokens.xml", "<tokens><color name='sun' value='#FFC93F'/>\n<color name='sun' value='#FFFFFF'/></tokens>",
         "tokens.xml:2: error: another colour above is called \"sun\", too"},
        {"art/x.png", "PNG", "x.png:1: error: pictures are drawn as SVG"},
        {"texts/x.txt", "a\n\xB5\xC7", "x.txt:2: error: this is not UTF-8"},
        {"texts/x.json", "{\"a\":\n", "x.json:1: error: "},
        {"screens/x.xml", "<screens><a name='A'/>\n<a name='A'/><screen><B/></screen></screens>",
         "x.xml:2: error: \"A\" has a row already"},
        {"fonts.xml", "<fonts>\n<font name='S'><fallback name='T'/></font></fonts>",
         "fonts.xml:2: error: there is no such font"},
        {"fonts.xml",
         "<fonts><font name='S'>\n<face weight='4' file='NotoSansCJK-Bold.ttc' characters='GB1'/></font></fonts>",
         "fonts.xml:2: error: there is no set of characters GB1"},
    };
    for (const auto& [file, text, told] : cases) {
        // A case may replace a file that the fixture needs, such as tokens.xml or remote.xml. Its
        // old text is put back afterwards and a file that was not there is removed, so that no
        // case sees the mistake of the one before.
        const std::string before = fs::exists(folder / "content" / file) ? ReadFile(folder / "content" / file) : "";
        Put(file, text);
        EXPECT_THAT(Mistakes(), HasSubstr(told));
        before.empty() ? void(fs::remove(folder / "content" / file)) : Put(file, before);
    }
}

// Pictures, tables, words, screens and data are read in different steps of the build. Each gets a
// mistake here, and none of them may keep the later ones from being told.
TEST_F(BuildTest, AllMistakesAreToldAtOnce) {
    Put("art/x.svg", "<svg viewBox='0 0 1 1'><part name='nobody'/></svg>");
    Put("tables.xml", "<tables><file name='Days.xml'><Days Day='1..'/></file></tables>");
    Put("tables/Days.xml", "<data><Days>\n<info Day=''/></Days></data>");
    Put("words/A.xml", "<words><word zh='早' en='Hi'/>\n<word zh='早' en='Hello'/></words>");
    Put("screens/A.xml", "<A>\n</B>");
    Put("data/B.xml", "<A>\n\n</B>");
    // A text on a screen needs a translation like one in the word files, and nobody gives one for
    // this.
    Put("screens/C.xml", "<Label text='晚'/>");
    EXPECT_THAT(Mistakes(), testing::AllOf(HasSubstr("x.svg:1: "), HasSubstr("Days.xml:2: "), HasSubstr("A.xml:2: "),
                                           HasSubstr("screens/A.xml:2: "), HasSubstr("B.xml:3: "),
                                           HasSubstr("C.xml:1: error: \"晚\" has no translation")));
}

// Task b has order 2 and leads through Mia to the mall, which opens only after task 2, so it is
// told. Task c has order 3 and may go there, the cafe names no task to wait for, and d is not on
// the main line.
TEST_F(BuildTest, TheMainLineSendsNobodyToAClosedDoor) {
    Put("tables.xml", R"(<tables>
        <file name="TaskTemplates.xml"><TaskTemplates TaskCode="text" TaskCategory="main|daily" SortOrder="1.."
            TriggerSceneCode="text maybe" TriggerFriendCode="text maybe"/></file>
        <file name="StageConfigs.xml"><StageScenes SceneCode="text" SceneName="text" OpensAtTask="0.. maybe"/></file>
        <file name="Friends.xml"><Friends FriendCode="text" SceneCode="text"/></file></tables>)");
    Put("tables/StageConfigs.xml", R"(<data><StageScenes><info SceneCode="mall" SceneName="Mall" OpensAtTask="2"/>
        <info SceneCode="cafe" SceneName="Cafe"/></StageScenes></data>)");
    Put("tables/Friends.xml", R"(<data><Friends><info FriendCode="mia" SceneCode="mall"/></Friends></data>)");
    Put("tables/TaskTemplates.xml",
        R"(<data><TaskTemplates><info TaskCode="a" TaskCategory="main" SortOrder="1" TriggerSceneCode="cafe"/>
        <info TaskCode="b" TaskCategory="main" SortOrder="2" TriggerFriendCode="mia"/>
        <info TaskCode="c" TaskCategory="main" SortOrder="3" TriggerSceneCode="mall"/>
        <info TaskCode="d" TaskCategory="daily" SortOrder="1" TriggerSceneCode="mall"/></TaskTemplates></data>)");
    const std::string told = Mistakes();
    EXPECT_THAT(told, HasSubstr("TaskTemplates.xml:2: error: this task needs Mall, which opens only after task 2"));
    // Mistakes are parted by line breaks with none at the end, so a count of 0 means that there is
    // just one.
    EXPECT_EQ(std::ranges::count(told, '\n'), 0) << told;
}

// The file in the package is dated back by an hour. Were it written again, it would get a new
// time, so the test needs no waiting to tell the two apart.
TEST_F(BuildTest, OnlyWhatChangedIsMadeAgainAndWhatIsGoneLeaves) {
    Put("data/Config/A.xml", "<A/>");
    Put("data/B.xml", "<B/>");
    Run();
    const auto time = [&](const char* file) { return fs::last_write_time(package / file); };
    const auto a = time("data/Config/A.xml");
    fs::last_write_time(package / "data/Config/A.xml", a - std::chrono::hours(1));
    Put("data/C.xml", "<C/>");
    fs::remove(folder / "content/data/B.xml");
    Run();
    EXPECT_EQ(time("data/Config/A.xml"), a - std::chrono::hours(1));
    EXPECT_TRUE(Find("data", "C"));
    // A source that is gone must leave the index as well as the disk, or the game would still find
    // its old result.
    EXPECT_FALSE(Find("data", "B"));
    EXPECT_FALSE(fs::exists(package / "data/B.xml"));
}

// The job runner is called directly, with the package folder as its workshop, because a job that
// breaks off in the middle is hard to bring about from sources.
TEST_F(BuildTest, AnOlderSourceBringsItsOldResultBack) {
    const auto run = [&](const char* name, const std::string& text, bool isCutShort) {
        const auto make = [=](const fs::path& workshop, pugi::xml_node index) {
            // The note is written before the throw, so a job cut short leaves its half-done work
            // behind.
            WriteFile(workshop / "note", text);
            if (isCutShort) throw Mistake("the lights went out");
            index.append_child("text").append_attribute("file") = "note";
        };
        RunJobs({{name, text, make}}, package, {});
    };
    run("a", "old", false);
    EXPECT_THROW(run("a", "new", true), Mistake);
    // The same job with the same text has been made before, but the note now says "new".
    // Remembering the earlier run is not enough; the result has to be there again.
    run("a", "old", false);
    EXPECT_EQ(ReadFile(package / "note"), "old");
    // Another job writes the same file, which must not pass for the result of "a" either.
    run("b", "new", false);
    run("a", "old", false);
    EXPECT_EQ(ReadFile(package / "note"), "old");
}

// The rows at the top fill the names in braces of the one screen below them. A picture that is
// missing is told at the line of the pattern that uses it, not at the row that names it.
TEST_F(BuildTest, ScreensAlikeComeFromOneFile) {
    Svg("sun", "<path d='M0 0H1V1H0Z' fill='sun'/>");
    const std::string pattern = "<screen>\n<Image name='{name}' sprite='{art}'/></screen></screens>";
    Put("screens/Signs.xml", "<screens><sign name='Signs/a' art='sun'/><sign name='Signs/b' art='moon'/>" + pattern);
    EXPECT_THAT(Mistakes(), HasSubstr("Signs.xml:2: error: there is no picture \"moon\""));
    Put("screens/Signs.xml", "<screens><sign name='Signs/a' art='sun'/>" + pattern);
    Run();
    // The file itself is only a pattern and gives no screen under its own name.
    EXPECT_FALSE(Find("screen", "Signs"));
    EXPECT_EQ(ReadFile(package / Find("screen", "Signs/a").attribute("file").value()),
              "<Image name=\"Signs/a\" sprite=\"sun\" />\n");
}

// `ids` says where the names of a kind are defined, in a table or in code, and `link` where they
// are used. The expression in `find` picks what comes before a bar: '1|30,3|1' gives 1 and 3, and
// only 3 is no item. An empty value gives nothing to look up.
TEST_F(BuildTest, AnIdThatLeadsNowhereStopsTheBuild) {
    Svg("coin", "<path d='M0 0H1V1H0Z' fill='sun'/>");
    Put("words/a.xml", "<words><word zh='金币' en='Coins'/></words>");
    Put("links.xml", R"xml(<links><ids name="item" in="tables/Items.xml" at="//@Code"/>
        <link in="tables/Items.xml" at="//item" key="concat(@Icon, '')" to="sprite"/>
        <link in="tables/Items.xml" at="//@*" to="word"/>
        <link in="tables/server/*" at="//@Gives" find="([^|,]+)\|" to="item"/>
        <ids name="use" code="game/Uses.cpp" find='Use\("(\w+)"'/>
        <link in="tables/Items.xml" at="//@Code" to="use"/></links>)xml");
    Put("../game/Uses.cpp", "void Start() { Use(\"1\"); }");
    Put("tables/Items.xml",
        "<data><item Code='1' Name='金币' Icon='coin'/>\n<item Code='2' Name='宝石' Icon='gem'/></data>");
    Put("tables/server/Days.xml", "<data><day Gives=''/>\n\n<day Gives='1|30,3|1'/></data>");
    const std::string mistakes = Mistakes();
    for (const char* told :
         {"Items.xml:2: error: there is no sprite \"gem\"", "Items.xml:2: error: there is no word \"宝石\"",
          "Days.xml:3: error: there is no item \"3\" in tables/Items.xml",
          "Items.xml:2: error: there is no use \"2\" in game/Uses.cpp"})
        EXPECT_THAT(mistakes, HasSubstr(told));
    // Three line breaks make four mistakes. The third link hands over every attribute as a word,
    // but codes and icon names such as "gem" are not told as missing words.
    EXPECT_EQ(std::ranges::count(mistakes, '\n'), 3);

    Put("links.xml", "<links><ids name='picture' in='tables/Items.xml' at='//@Icon' unique='yes'/></links>");
    Put("tables/Items.xml", "<data><item Icon='coin'/>\n<item Icon='coin'/></data>");
    EXPECT_THAT(Mistakes(), HasSubstr("Items.xml:2: error: there is another picture \"coin\""));

    // `never` turns the check round: what its path finds is a mistake, and its text is the
    // message. XPath reads "coin" as not a number, which is never below 0, so only the price of -3
    // is found.
    Put("links.xml", "<links><never in='tables/*' at='//*[@* &lt; 0]'>nothing is below 0</never></links>");
    Put("tables/Items.xml", "<data><item Icon='coin' Price='0'/>\n<item Icon='coin' Price='-3'/></data>");
    EXPECT_THAT(Mistakes(), HasSubstr("Items.xml:2: error: nothing is below 0"));
    // Here a path that finds nothing is just what is wanted.
    Put("tables/Items.xml", "<data/>");
    EXPECT_EQ(Mistakes(), "");

    Put("links.xml",
        "<links><needed name='answer' code='game/*' asks='Say\\(&quot;(\\w+)' in='tables/*' at='//@Code'/></links>");
    Put("../game/Uses.cpp", "void Start() { Say(\"NOT_FOUND\"), Say(\"TOO_LATE\"); }");
    Put("../game/Uses.test.cpp", "Say(\"ANYTHING\");");
    Put("tables/Items.xml", "<data>\n<item Code='NOT_FUND'/><item Code='MORE'/></data>");
    // EndsWith lets nothing follow the complaint about TOO_LATE, such as one about the name in the
    // test file.
    EXPECT_THAT(Mistakes(), AllOf(HasSubstr("Items.xml:2: error: the answer \"NOT_FOUND\" is missing; is \"NOT_FUND\""),
                                  testing::EndsWith("Items.xml:1: error: the answer \"TOO_LATE\" is missing")));
    Put("tables/Items.xml", "<data/>");

    Put("links.xml", "<links>\n<link in='tables/Gone.xml' at='//@Code' to='word'/></links>");
    EXPECT_THAT(Mistakes(), HasSubstr("links.xml:2: error: there is no file tables/Gone.xml"));
    Put("links.xml", "<links>\n<link in='tables/Items.xml' at='//@Renamed' to='word'/></links>");
    // A link whose path finds nothing would check nothing from then on, for instance after a
    // column was renamed, so the link itself is told as the mistake.
    EXPECT_THAT(Mistakes(), HasSubstr("links.xml:2: error: this finds nothing"));
}

// Each row above the film fills its braces and makes a video of that name. The films are tiny and
// a fifth of a second long, as each run has to encode them.
TEST_F(BuildTest, FilmsAlikeComeFromOneScene) {
    Put("videos/tales.xml", R"(<films><tale name="one" hue="sun"/><tale name="two" hue="ink"/>
        <film width="32" height="32" seconds="0.2"><score><voice play="bell">C5:.1</voice></score>
        <svg viewBox="0 0 32 32"><path d="M0 0H32V32H0Z" fill="{hue}"/></svg></film></films>)");
    Run();
    EXPECT_STREQ(Find("video", "one").attribute("size").value(), "32 32");
    EXPECT_NE(ReadFile(package / "videos/one.mp4"), ReadFile(package / "videos/two.mp4"));
    EXPECT_FALSE(Find("video", "繁體 one")) << "there is nothing to read in it";
    // The row now has a title in Chinese, and with it comes a version for readers of traditional
    // characters.
    Put("videos/tales.xml", R"(<films><tale name="one" title="学会倾听"/><film width="32" height="32" seconds="0.2">
        <score><voice play="bell">C5:.1</voice></score><svg viewBox="0 0 32 32"/></film></films>)");
    Run();
    EXPECT_TRUE(Find("video", "繁體 one"));
    // Without rows the video takes the name of its file, and words inside the drawing count as
    // text, too.
    Put("videos/alone.xml",
        R"(<film width="32" height="32" seconds="0.2"><score><voice play="bell">C5:.1</voice></score>
        <svg viewBox="0 0 32 32"><title>四点了</title></svg></film>)");
    Run();
    EXPECT_TRUE(Find("video", "alone") && Find("video", "繁體 alone"));
    EXPECT_FALSE(Find("video", "English alone")) << "there is no English in it";
    // The row gives no hue, so the braces stay as they are and are refused as a fill at their line
    // in the scene.
    Put("videos/tales.xml",
        "<films><tale name='one'/>\n<film><svg viewBox='0 0 1 1'><path fill='{hue}'/></svg></film></films>");
    EXPECT_THAT(Mistakes(), HasSubstr("tales.xml:2: error: fill \"{hue}\" is not in"));
}

// The Chinese and the English group fill different halves of the picture, so a version that showed
// both, or the wrong one, would differ from the film drawn with that half alone.
TEST_F(BuildTest, AFilmShowsEachReaderItsOwnWordsOnly) {
    const std::string chinese = "<path d='M0 0H16V32H0Z' fill='sun'/>",
                      english = "<path d='M16 0H32V32H16Z' fill='ink'/>";
    const auto film = [&](const std::string& name, const std::string& scene) {
        Put("videos/" + name + ".xml",
            "<film width='32' height='32' seconds='0.2'><score><voice play='bell'>C5:.1</voice>"
            "</score><svg viewBox='0 0 32 32'>" +
                scene + "</svg></film>");
    };
    film("two", "<g lang='zh'>" + chinese + "</g><g lang=\"en\">" + english + "</g>");
    film("left", chinese);
    film("right", english);
    Run();
    const auto bytes = [&](const std::string& name) { return ReadFile(package / ("videos/" + name + ".mp4")); };
    // Comparing bytes needs an encoder that gives the same file for the same pictures. The
    // comparison stands inside EXPECT_TRUE because EXPECT_EQ would print both films when it fails.
    EXPECT_TRUE(bytes("two") == bytes("left"));
    EXPECT_TRUE(bytes("English two") == bytes("right"));
    EXPECT_FALSE(Find("video", "English left"));
}

// No atlas is listed, so the pictures of a folder share a texture called after it, while the sky,
// 900 wide, gets one of its own. The bundle and the words come from files named after the feature,
// and the address of the server stays in remote.xml.
TEST_F(BuildTest, AFeatureBringsItsPicturesWordsAndBundlesInFilesOfItsOwn) {
    Put("art/art.xml", "<art/>");
    for (const char* name : {"far/moon", "far/star", "near/lamp"}) Svg(name, "<path d='M0 0H9V9H0Z' fill='sun'/>");
    Svg("near/sky", "<path d='M0 0H9V9H0Z' fill='sun'/>", "viewBox='0 0 900 16'");
    Put("remote/night.xml", "<remote><bundle name='night'><sprite name='far/*'/></bundle></remote>");
    Put("words/night.xml",
        "<words><word zh='后来' en='Later'/><word zh='登录' hk='登入' en='Log in'/>"
        "<word zh='攻略' hk='說服' en='Win over'/></words>");
    Run();
    // The bundle has taken the pictures of this folder, so the package no longer lists them.
    EXPECT_FALSE(Find("sprite", "far/moon"));
    EXPECT_STREQ(Find("sprite", "near/lamp").attribute("texture").value(), "folder-near");
    EXPECT_STREQ(Find("sprite", "near/sky").attribute("texture").value(), "near-sky");
    // The first word is converted by character and the second takes its hk text. The third shows
    // that an hk text is converted as well: 說服 comes out as 説服.
    EXPECT_THAT(ReadFile(package / "data/Localization/zh-HK.xml"),
                AllOf(HasSubstr("後來"), HasSubstr("登入"), HasSubstr("説服")));
}

// One simplified character can stand for several traditional ones, so the words around it decide:
// 只 after 那 counts things and becomes 隻, and 冲 in front of a drink becomes 沖.
TEST(Dictionary, TraditionalIsWhatHongKongReads) {
    EXPECT_EQ(Traditional("那只钟在背包里"), "那隻鐘在背包裏");
    // The longer phrase has to win: 退出登录 as a whole becomes 登出, while 登录 alone becomes 登入.
    EXPECT_EQ(Traditional("“退出登录”后，登录再看视频"), "「登出」後，登入再看影片");
    EXPECT_EQ(Traditional("启动以后，听我说"), "啟動以後，聽我説");
    EXPECT_EQ(Traditional("攒够了兑换券，换一块巧克力"), "儲夠了換領券，換一塊朱古力");
    EXPECT_EQ(Traditional("给你冲一杯，别人冲的咖啡"), "給你沖一杯，別人沖的咖啡");
    EXPECT_EQ(Traditional("一厘米"), "一厘米");
    // 面 could also be a face and stay as it is; here it is noodles and becomes 麪.
    EXPECT_EQ(Traditional("汤很烫，面很筋道"), "湯很燙，麪很彈牙");
}

// The textures in the store are overwritten with a mark. A second package has an empty workshop of
// its own, so finding the mark there shows that the result was fetched and not made again.
TEST_F(BuildTest, ASecondCheckoutTakesCostlyResultsFromTheStore) {
    Svg("moon", "<path d='M0 0H9V9H0Z' fill='sun'/>");
    Build(folder / "content", package, folder / "store");
    for (const fs::path& file : FilesBelow(folder / "store"))
        if (file.extension() == ".astc") WriteFile(file, "from the store");
    Build(folder / "content", folder / "second", folder / "store");
    EXPECT_EQ(ReadFile(folder / "second/textures/all.astc"), "from the store");
    // Another colour makes another picture, for which the marked result must not be used.
    Svg("moon", "<path d='M0 0H9V9H0Z' fill='ink'/>");
    Build(folder / "content", folder / "second", folder / "store");
    EXPECT_NE(ReadFile(folder / "second/textures/all.astc"), "from the store");
}

// A player's name and the subject of a letter are bold, and nobody knows their characters beforehand.
TEST(ShippedFonts, WhatIsThereIsThereInBold) {
    // These are the fonts of the real content, read relative to the working directory: it must
    // have been built, and the test must start from the folder above `build`.
    engine::FontLibrary fonts({});
    fonts.package = [](const std::string& file) { return std::optional(ReadFile("build/content/" + file)); };
    fonts.OpenAll(ReadFile("build/content/fonts.xml"));
    for (const char* name : {"Noto Sans CJK SC", "Noto Sans CJK TC"}) {
        std::string thin;
        // A character that has no face at all is passed over; one that is found only in another
        // weight is collected, so that a failure lists all of them at once.
        for (char32_t character = U'一'; character <= U'鿿'; ++character)
            if (const auto* face = fonts.Find(name)->Face(700, character); face && (*face)->Weight() != 700)
                engine::Append(thin, character);
        EXPECT_EQ(thin, "") << name;
    }
}

// Only one of the fonts shows a stroke of its own; a rare character is left to the system's.
TEST_F(BuildTest, FontsAreCutToWhatTheGameAndNamesNeed) {
    // The thin face of S asks for a whole set of characters and the bold one for none, so the bold
    // one holds little more than the words of the game and must stay below a quarter of its size.
    Put("words/a.xml", "<words><word zh='骨头' en='Bone'/></words>");
    Put("fonts.xml", R"(<fonts>
        <font name="S"><face weight="400" file="NotoSansCJK-Regular.ttc" index="2" characters="GB2312"/>
            <face weight="700" file="NotoSansCJK-Bold.ttc" index="2"/></font>
        <font name="T"><face weight="400" file="NotoSansCJK-Regular.ttc" index="3"/><fallback name="S"/></font>
        </fonts>)");
    Run();
    const auto size = [&](const char* file) { return fs::file_size(package / "fonts" / file); };
    EXPECT_LT(size("S-400.otf"), 3'000'000u);
    EXPECT_LT(size("S-700.otf"), size("S-400.otf") / 4);

    const auto open = [&](engine::FontLibrary& fonts) {
        // A file that is missing gives no value instead of an exception, which leaves it to the
        // library what to do without it.
        fonts.package = [&](const std::string& file) -> std::optional<std::string> {
            return fs::exists(package / file) ? std::optional(ReadFile(package / file)) : std::nullopt;
        };
        fonts.OpenAll(ReadFile(package / "fonts.xml"));
    };
    // The first library is handed just the test's folder, the second goes by its default. Only the
    // second is expected to find 𠮷, so the machine that runs this needs a font that has it.
    engine::FontLibrary alone({folder}), onADesktop;
    open(alone), open(onADesktop);
    for (const engine::FontLibrary* fonts : {&alone, &onADesktop}) {
        const engine::Font& simplified = *fonts->Find("");
        EXPECT_EQ(simplified.Name(), "S");
        EXPECT_TRUE(simplified.Face(700, U'骨') && simplified.Face(700, U'李'));
        // 骨 is in a word of the game and 李 is not, so at weight 700 the first comes from the bold
        // face and the second from the thin one.
        EXPECT_NE(simplified.Face(700, U'骨'), simplified.Face(700, U'李')) << "only the thin face has it";
        EXPECT_TRUE(fonts->Find("T")->Face(400, U'骨')) << "it looks otherwise there";
        // T itself lacks 头, which is not a traditional character. Face looks only at the font's
        // own faces, while Has also counts the fallback S.
        EXPECT_FALSE(fonts->Find("T")->Face(400, U'头'));
        EXPECT_TRUE(fonts->Find("T")->Has(U'头'));
    }
    EXPECT_FALSE(alone.Find("")->Has(U'𠮷'));
    EXPECT_TRUE(onADesktop.Find("")->Has(U'𠮷'));
}

// The pairs come back as one string without separators. Two Chinese characters are six bytes, so
// the search goes in steps of six; a plain search could also hit the end of one pair and the start
// of the next.
TEST(WordPairs, AreThoseOfTheTexts) {
    const auto has = [](const std::string& texts, const std::string& pair) {
        const std::string pairs = WordPairs({texts});
        for (size_t at = 0; at < pairs.size(); at += pair.size())
            if (pairs.compare(at, pair.size(), pair) == 0) return true;
        return false;
    };
    EXPECT_TRUE(has("他现在打上交叉。", "现在"));
    // These two characters stand side by side, but the first belongs to 现在 and the second to 打上.
    EXPECT_FALSE(has("他现在打上交叉。", "在打"));
    EXPECT_TRUE(has("團隊在這裏", "團隊"));
    EXPECT_FALSE(has("你的确定，我的确定，他的确是", "的确")) << "it is two words more often";
    EXPECT_FALSE(has("走到小镇", "小镇"));
    EXPECT_TRUE(has("走到小镇 zh=\"小镇\"", "小镇")) << "a label is a word of the game";
    EXPECT_TRUE(has("我们的", "们的")) << "nobody pauses there";
}

// The star of the second atlas would match the far pictures as well, but they belong to the first.
// A bundle that takes them must take their texture, too, or the game would get sprites without an
// image.
TEST_F(BuildTest, PicturesTakeTheirTextureAlong) {
    Put("art/art.xml", "<art><atlas name='far' pictures='far/*'/><atlas name='near' pictures='*'/></art>");
    Svg("far/moon", "<path d='M0 0H9V9H0Z' fill='sun'/>");
    Svg("far/star", "<path d='M0 0H9V9H0Z' fill='sun'/>");
    Put("remote.xml", "<remote url='http://u'><bundle name='sky'><sprite name='far/*' address='*'/></bundle></remote>");
    Run();
    pugi::xml_document catalog;
    catalog.load_file((package / "catalog.xml").c_str());
    const pugi::xml_node sky = catalog.document_element().child("bundle");
    // The address is the star alone, so far/moon is called "moon" in the catalog.
    EXPECT_TRUE(sky.find_child_by_attribute("sprite", "name", "moon"));
    EXPECT_TRUE(sky.find_child_by_attribute("texture", "name", "far").attribute("from"));
    // Only the moon would leave here, and the star that stays behind needs the same texture.
    Put("remote.xml", "<remote url='http://u'><bundle name='sky'>\n<sprite name='far/moon'/></bundle></remote>");
    EXPECT_THAT(Mistakes(), HasSubstr("remote.xml:2: error: \"far/star\" shares a texture"));
}

// What is named in a bundle is no longer in the package or its index. The game gets to it through
// three steps, which the test follows: the hash file, the catalog and the bundle.
TEST_F(BuildTest, RemoteAssetsLeaveThePackageForBundlesNamedByTheirContent) {
    Put("tables/Items.xml", "<Items/>");
    Put("tables/道具.xml", "<Props/>");
    Put("remote.xml", R"(<remote url="https://content.invalid/">
        <bundle name="tables"><text name="tables/*" address="Tables/*.xml"/></bundle></remote>)");
    Run();
    EXPECT_FALSE(Find("text", "tables/Items"));
    EXPECT_FALSE(fs::exists(package / "tables/Items.xml"));

    // The first 64 characters are the hash of the catalog, and 16 of them are in its file name, so
    // a changed catalog gets another name.
    const std::string hash = ReadFile(package / "remote/catalog.hash").substr(0, 64);
    const std::string text = ReadFile(package / "remote" / ("catalog-" + hash.substr(0, 16) + ".xml"));
    EXPECT_EQ(Hash(text), hash);
    pugi::xml_document catalog;
    catalog.load_string(text.c_str());
    const pugi::xml_node bundle = catalog.document_element().child("bundle");
    const std::string bytes = ReadFile(package / "remote" / bundle.attribute("file").value());
    EXPECT_EQ(Hash(bytes), bundle.attribute("hash").value());
    // `from` gives the start and the length of the file inside the bundle, in bytes. The star of
    // the address is filled with the file's name, here one outside ASCII.
    const auto at = Words(bundle.find_child_by_attribute("name", "Tables/道具.xml").attribute("from").value());
    EXPECT_EQ(bytes.substr(std::stoul(at[0]), std::stoul(at[1])), "<Props/>");
}

// The settings and the item table define whom and what a story may name; without them, the good
// story would be told as wrong, too.
TEST_F(BuildTest, StoriesAreCompiledWithTheirCastAndTheirEnglish) {
    Put("data/Stories/StorySystemSettings.xml",
        "<s><speakers><speaker id='ann'/></speakers><backgrounds><background id='店'/></backgrounds></s>");
    Put("tables/ItemData.xml", "<data><info ItemCode='01101'/></data>");
    Put("stories/镇/门.story", "# version:3\n=== a ===\n@ann 开门 # bg:店 # showItem:01101\n| Open up\n-> DONE");
    Run();
    // Nobody wrote the cast tag: the build adds it from the speaker, in front of the tags of the
    // line.
    EXPECT_THAT(ReadFile(package / Find("text", "stories/镇/门").attribute("file").value()),
                HasSubstr(R"("cast:ann","bg:店"])"));
    EXPECT_THAT(ReadFile(package / "data/Localization/en-US.xml"), HasSubstr(R"(key="开门" value="Open up")"));
    EXPECT_THAT(ReadFile(package / "data/Localization/zh-HK.xml"), HasSubstr(R"(key="开门" value="開門")"));
    EXPECT_THAT(ReadFile(package / "data/StoryVersionMap.xml"), HasSubstr(R"(version="3")"));

    const std::pair<std::string, const char*> wrong[] = {
        {"-> cellar", "there is no section \"cellar\""},
        {"@bo …", "there is no speaker \"bo\""},
        {"… # bg:海", "there is no background \"海\""},
        {"… # showItem:99999", "there is no item \"99999\""},
        {"@ann … ＃ bg:店", "write # in place of ＃"},
        {"… # speeker:ann", "there is no tag \"speeker:ann\""},
        {"… # hideConversation:0", "hideConversation wants seconds"},
        {"* [你好]", "the English is missing"},
        {"开门\n| Open!", "elsewhere this text is \"Open up\""},
        {"{{name}}", "only {{nickname}} is filled in"},
        {"* [" + std::string(18, 'o') + "]", "\"oooooooooooooooooo\" is longer"},
    };
    for (const auto& [line, what] : wrong) {
        Put("stories/镇/雨.story", "=== a ===\n\n" + line + "\n-> DONE");
        EXPECT_THAT(Mistakes(), HasSubstr("雨.story:3: error: " + std::string(what)));
    }
}

// The first level of the real content is used, read relative to the working directory. Alone it is
// not enough, since the levels after it are expected, and its copy under the next number is known
// for what it is.
TEST_F(BuildTest, StopsAtARopeLevelThatIsNotAsPinnedOrMissing) {
    std::string level = ReadFile("content/ropes/001.xml");
    Put("ropes/001.xml", level);
    EXPECT_THAT(Mistakes(), HasSubstr("002.xml:1: error: this level is missing"));
    Put("ropes/002.xml", level);
    EXPECT_THAT(Mistakes(), HasSubstr("002.xml:1: error: this is level 1"));
    // `insert` changes `level` itself, but 002.xml was written before and keeps the good text. One
    // more digit at the end of the first rope is enough to be noticed.
    Put("ropes/001.xml", level.insert(level.find("</rope>"), "0"));
    EXPECT_THAT(Mistakes(), HasSubstr("001.xml:1: error: the ropes are not the pinned ones"));
}

}  // namespace
}  // namespace content
