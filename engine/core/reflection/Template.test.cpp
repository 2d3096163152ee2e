/*
 * Builds small screens from XML text on a test stage and checks what arrives in the components:
 * values, references, calls, styles and nested templates. Two components and a record, described
 * for this purpose, are the targets. The fixture registers the components, then each test parses
 * text into a template and instantiates it below a node. The later tests feed in broken content
 * and check the error, with its file and line.
 */
#include "core/reflection/ContentFindings.h"

#include <gtest/gtest.h>

#include "testing/Stage.h"

namespace {
using namespace engine;

struct Row {
    // Text, so that "01201" keeps its leading zero.
    std::string code;
    int count = 0;
    DESCRIBE(Row, Record, code, count)
};

class Knob : public Component {
public:
    static constexpr bool HasRectangle = true;
    float turn = 0;
    Call click;
    DESCRIBE(Knob, Component, turn, click)
};

class Desk : public Component {
public:
    static constexpr bool HasRectangle = true;
    // Needs a node that carries a Knob; naming a node without one is an error, whereas `parts`
    // takes plain nodes.
    Ref<Knob> knob;
    std::vector<Ref<Node>> parts;
    std::vector<Row> rows;
    std::map<std::string, int> prices;
    TemplateRef cell;
    // Not in DESCRIBE, so XML cannot set it: a value here proves that Open ran.
    std::string opened;
    void Open(const std::string& what) { opened = what; }
    DESCRIBE(Desk, Component, knob, parts, rows, prices, cell, Open)
};

struct TemplateTest : testing::Test {
    Stage stage;
    // Initialised from `stage`, so it must be declared after it. Each test gets a new fixture, and
    // with it a new stage.
    Templates& templates = stage.application.Service<Templates>();
    TemplateTest() {
        stage.application.types.Add<Knob>("");
        // Desk belongs to a module, which is why texts that use it are parsed with "Office".
        stage.application.types.Add<Desk>("Office");
    }
};

TEST_F(TemplateTest, BindsFieldsReferencesCallsAndParts) {
    // "huge" takes width 200 and turn 0.5 from "big" and adds height 80. The knob's own turn of
    // 0.75 then replaces the 0.5.
    templates.AddStyles(
        R"(<styles><style name="big" width="200" turn="0.5"/><style name="huge" style="big" height="80"/>
            <style name="dozen" count="12"/></styles>)",
        "styles.xml");
    templates.read = [](const std::string& path) -> std::optional<std::string> {
        if (path == "screens/Office/Lamp.xml") return "<Knob turn='3'/>";
        return std::nullopt;
    };
    const TemplateRef screen = templates.Parse(R"xml(
        <Desk name="desk" knob="drawer/knob" parts="drawer, knob">
          <Node name="drawer" anchor="topFill" left="32" right="8" top="16" height="100">
            <Knob name="knob" style="huge" turn="0.75" click="Open(信)"/>
          </Node>
          <rows><item code="01201" count="3"/><item style="dozen" code="01202"/></rows>
          <prices><entry key="茶" value="5"/></prices>
          <cell><Knob turn="9"/></cell>
          <Use screen="Office/Lamp" name="lamp" anchor="right" width="10" height="10"/>
        </Desk>)xml",
                                               "Desk.xml", "Office");
    Node& canvas = stage.Scene().AddChild("canvas", Node::Shape::Rectangle);
    canvas.SetSize({1080, 1920});
    // The first copy stays on the canvas while the second is built, so the references of each must
    // lead into its own nodes although all names occur twice.
    for (int copy = 0; copy < 2; ++copy) {
        Node& node = screen->Instantiate(canvas);
        auto& desk = *node.Get<Desk>();
        EXPECT_EQ(node.Size(), glm::vec2(1080, 1920)) << "without a place it fills its parent";
        EXPECT_EQ(&desk.knob->node, node.Find("drawer/knob"));
        EXPECT_FLOAT_EQ(desk.knob->turn, 0.75f) << "its own attribute beats the style's";
        EXPECT_EQ(desk.knob->node.Size(), glm::vec2(200, 80));
        ASSERT_EQ(desk.parts.size(), 2u);
        // The bare name "knob" finds the node inside the drawer, the same one that `knob` reaches
        // by the path "drawer/knob".
        EXPECT_EQ(desk.parts[1].Get(), &desk.knob->node);
        desk.knob->click();
        EXPECT_EQ(desk.opened, "信");
        ASSERT_EQ(desk.rows.size(), 2u);
        EXPECT_EQ(desk.rows[0].count, 3);
        EXPECT_EQ(desk.rows[1].count, 12) << "values have styles too";
        EXPECT_EQ(desk.prices["茶"], 5);
        const Node& drawer = *node.Find("drawer");
        // Left 32 and right 8 come off the parent's width: 1080 - 32 - 8 = 1040.
        EXPECT_EQ(drawer.Size(), glm::vec2(1040, 100));
        // Measured from the parent's centre, y upwards, to the middle of the drawer's top edge. It
        // spans x from -508 to 532, middle 12; the parent's top is at 960, less 16.
        EXPECT_EQ(glm::vec2(drawer.Position()), glm::vec2(12, 960 - 16));
        EXPECT_FLOAT_EQ(desk.cell->Instantiate(node).Get<Knob>()->turn, 9);
        EXPECT_FLOAT_EQ(node.Find("lamp")->Get<Knob>()->turn, 3);
    }
}

TEST_F(TemplateTest, RefusesWhatNeverEnds) {
    // Gives the same text for any path, so Mirror contains itself without end.
    templates.read = [](const std::string&) { return "<Node><Use screen='Mirror'/></Node>"; };
    EXPECT_THROW(templates.Screen("Mirror")->Instantiate(stage.Scene()), ContentError);
    std::string opened, closed;
    // Finite and well formed, but nested 50,000 deep, which must end in a ContentError too.
    for (int i = 0; i < 50'000; ++i) opened += "<Node>", closed += "</Node>";
    EXPECT_THROW(templates.Parse(opened + closed, "a.xml")->Instantiate(stage.Scene()), ContentError);
}

TEST_F(TemplateTest, NamesFileAndLineOfEveryMistake) {
    for (auto [text, message] : {
             // Only this first entry spells out the pair: the list's type is deduced from it, and
             // the bare braces below convert to it.
             std::pair{"<Desk>\n<Knop/></Desk>", "a.xml:2: there is no component class Knop"},
             {"<Desk\n wide='3'/>", "a.xml:1: Desk has no field wide"},
             {"<Desk nkob='x'/>", "a.xml:1: Desk has no field nkob; did you mean \"knob\"?"},
             {"<Desk>\n\n<Knob turn='much'/></Desk>", "a.xml:3: turn=\"much\" must be a number"},
             {"<Desk knob='lamp'/>", "a.xml:1: there is no node lamp"},
             {"<Desk knob='x'><Node name='x'/></Desk>", "a.xml:1: the node x has no component of the right class"},
             {"<Desk><Knob click='Shut'/></Desk>", "a.xml:1: nothing above has a method Shut"},
             {"<Desk><Knob style='new'/></Desk>", "a.xml:1: there is no style new"},
             {"<Desk>\n<Knob></Desk>", "a.xml:2: Start-end tags mismatch"},
         }) {
        try {
            templates.Parse(text, "a.xml", "Office")->Instantiate(stage.Scene());
            // Reached only if nothing was thrown, which would otherwise pass unnoticed.
            ADD_FAILURE() << text;
        } catch (const ContentError& error) {
            EXPECT_STREQ(error.what(), message);
        }
    }
    EXPECT_TRUE(stage.Scene().Children().empty()) << "half a screen is no screen";
}

TEST_F(TemplateTest, GathersAllMistakesOfAFileForWhoAsks) {
    // Must exist before the parsing: while it does, mistakes are collected in it and do not throw,
    // so all three lines are reported, in order.
    const ContentFindings findings;
    templates.Parse("<Desk wide='3'>\n<Knop name='lamp'/>\n<Knob turn='much'/></Desk>", "a.xml", "Office")
        ->Instantiate(stage.Scene());
    EXPECT_THAT(findings.mistakes,
                testing::ElementsAre(testing::HasSubstr("a.xml:1: "), testing::HasSubstr("a.xml:2: "),
                                     testing::HasSubstr("a.xml:3: ")));
}

}  // namespace
