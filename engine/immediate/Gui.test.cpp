/*
 * Drives a GuiView on a 720 x 1280 stage with simulated fingers and typing, and checks what its
 * controls answer, paint and allocate. A test registers a pass through Draws, moves fingers at
 * panel points, and reads `log`, to which clicked buttons add their names, or a value that the
 * pass itself stores. The helpers run frames after each input, so its effect can be checked at
 * once.
 */
#include "immediate/Gui.h"

#include <gtest/gtest.h>

#include "core/Application.h"
#include "testing/Allocations.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace engine;

// `stage` must stand before `view`, whose initialiser already uses its application.
struct Panel : testing::Test {
    InterfaceStage stage{{.screen = {720, 1280}, .draws = true}};
    GuiView& view = stage.application.world.Scene().AddChild("panel").Add<GuiView>();
    std::string log;

    void Draws(std::function<void(Gui&)> pass) {
        view.passes.Add({&view, std::move(pass)});
        Frames();
    }
    void Button(Gui& gui, const GuiRect& rect, const std::string& name) {
        if (gui.Button(rect, name, gui.skin.button)) log += name;
    }
    void Frames() { stage.application.Frame(), stage.application.Frame(); }
    // Panel points count y from the top and the stage from the bottom: (150, 50) becomes (150,
    // 1230).
    static glm::vec2 OnScreen(glm::vec2 point) { return {point.x, 1280 - point.y}; }
    void Down(glm::vec2 point, int id = 0) { stage.ui.pointers.Down(id, OnScreen(point)), Frames(); }
    void Up(glm::vec2 point, int id = 0) { stage.ui.pointers.Up(id, OnScreen(point)), Frames(); }
    void Tap(glm::vec2 point) { Down(point), Up(point); }
};

// "a" and "b" overlap from x 100 to 200, so the tap at 150 goes to "a", which is called first, and
// the one at 250 to "b". "x" is disabled and stays silent.
TEST_F(Panel, APressBelongsToTheFirstControlAndToTheFirstFinger) {
    bool folded = true;
    Draws([&](Gui& gui) {
        if (!folded) Button(gui, {0, 300, 100, 100}, "n");
        Button(gui, {0, 0, 200, 100}, "a");
        Button(gui, {100, 0, 200, 100}, "b");
        gui.enabled = false;
        Button(gui, {0, 100, 100, 100}, "x");
    });
    Tap({150, 50}), Tap({250, 50}), Tap({50, 150});
    EXPECT_EQ(std::exchange(log, {}), "ab");

    // Pressed in "a" and let go in "b" clicks neither, nor does a cancelled press.
    Down({50, 50}), Up({250, 50});
    Down({50, 50}), stage.ui.pointers.Cancel(0), Frames();
    EXPECT_EQ(log, "");

    Down({50, 50});
    // Now "n" is called ahead of "a" while "a" is held; the press must stay with "a", and the
    // second finger must not click "b".
    folded = false;
    Down({250, 50}, 1), Up({250, 50}, 1), Up({50, 50});
    EXPECT_EQ(log, "a");
}

// The view shows content from y 150 to 250 at screen y 200 to 300. "half" begins at content 200,
// screen 250, and its lower part is clipped.
TEST_F(Panel, AScrollViewShiftsAndClipsPictureAndPointer) {
    Draws([&](Gui& gui) {
        gui.Fill({0, 0, 720, 1280}, Color::Hex(0x0000FF));
        gui.BeginScrollView({100, 200, 300, 100}, {0, 150});
        Button(gui, {0, 50, 300, 100}, "above");
        gui.Fill({0, 200, 300, 100}, Color::Hex(0xFF0000));
        if (gui.Button({0, 200, 300, 100}, "", {})) log += "half";
        gui.EndScrollView();
    });
    // In content these are y 100, 225 and 275: the first and last would hit buttons but lie
    // outside the view.
    Tap({200, 150}), Tap({200, 275}), Tap({200, 325});
    EXPECT_EQ(log, "half");
    const Bitmap picture = stage.Screenshot();
    for (const auto& [y, rgb] : {std::pair{150, 0x0000FFu}, {245, 0x0000FF}, {255, 0xFF0000}, {305, 0x0000FF}})
        EXPECT_EQ(picture.At(120, y), Color::Hex(rgb)) << y;
}

TEST_F(Panel, AThumbIsTakenWhereItIsAndJumpsToAPressBesideIt) {
    float value = 5;
    const GuiStyle thumb{.fixedWidth = 40, .fixedHeight = 100};
    Draws([&](Gui& gui) { value = gui.VerticalSlider({0, 0, 40, 1100}, value, 0, 10, {}, thumb); });
    // The thumb's middle travels 1000 from y 50, so value 5 puts it at 550. This press is 40 below
    // that, on the thumb.
    Down({20, 590});
    EXPECT_EQ(value, 5);
    Up({300, 790});
    EXPECT_FLOAT_EQ(value, 7);
    Tap({20, 150});
    EXPECT_FLOAT_EQ(value, 1);
    // 150 is now the thumb's middle; 1270 lies past the end of its way and is clamped.
    Down({20, 150}), Up({20, 1270});
    EXPECT_EQ(value, 10);
}

// The label appears after the first typed character and moves the field's plate to another slot.
// Fields are counted apart from slots, so the field stays the same one.
TEST_F(Panel, AFieldKeepsTheKeyboardWhenALineAppearsAboveIt) {
    std::string text = "#F";
    Draws([&](Gui& gui) {
        if (text.size() > 2) gui.Label({0, 0, 300, 50}, "too long", gui.skin.label);
        text = gui.TextField({0, 100, 300, 80}, text, gui.skin.textField);
    });
    Tap({280, 140});
    for (const char* typed : {"0", "1"}) stage.ui.keyboard.Type(typed), Frames();
    EXPECT_EQ(text, "#F01");
    text = "by code";
    Frames();
    EXPECT_EQ(text, "by code");
}

TEST_F(Panel, ItRestsWhileNothingChangesAndMayEndItself) {
    GuiStyle style = GuiSkin::Current().label;
    style.fontSize = 20;
    const std::string text = "只收起已解开的绳；关闭后不再开始新的";
    EXPECT_EQ(style.Height(text, 200), 50);
    Draws([&](Gui& gui) {
        gui.Label({0, 200, 200, style.Height(text, 200)}, text, style);
        if (gui.Button({0, 0, 200, 100}, "close", gui.skin.button)) Destroy(view.node);
    });
    stage.Draw();
    // Counted after the first draws, which build the nodes.
    const size_t allocations = AllocationCount();
    Frames();
    EXPECT_EQ(AllocationCount(), allocations);
    EXPECT_FALSE(stage.DrawIfChanged());

    Tap({50, 50});
    // The canvas is not a child of the destroyed node, so this shows that it went along with the
    // view.
    EXPECT_EQ(stage.ui.pointers.TopAt(OnScreen({50, 50})), nullptr);
}

}  // namespace
