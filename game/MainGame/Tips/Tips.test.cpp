/*
 * Tests tooltips, toasts, floating tips, small pop-ups and the capture cover on a ToolkitStage.
 * The tests act through taps, signals or guard events, let time pass with Run, and then look at
 * what stands on the screen. The waits are chosen around the durations in the code under test, so
 * changing such a duration can break them.
 */
#include "MainGame/Tips/CommonBlockTipsPanel.h"
#include "MainGame/Tips/FloatingTip.h"

#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/Toolkit.test.h"
#include "MainGame/Common/Tooltips.h"
#include "MainGame/Core/Signals.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Platform/ScreenCaptureGuard.h"
#include "core/Children.h"
#include "device/Device.h"
#include "ui/Interface.h"

using namespace MainGame;

// The cells are 100 by 100 and the gap is 12. A cell at 100 ends at 200, so the tooltip starts at
// 212. A cell at 850 leaves no room for 200 on its right, so the tooltip goes to 850 - 12 - 200 =
// 638. Below a cell at 880 there is no room either, which gives 880 - 12 - 50 = 818. Where neither
// side has room for the width, the expected left edge is 0.
TEST(Tooltips, TakeTheFirstCornerThatFits) {
    const Box screen{{0, 0}, {1000, 1000}};
    const struct {
        glm::vec2 cell, size, corner;
    } cases[] = {{{100, 100}, {200, 50}, {212, 212}}, {{850, 100}, {200, 50}, {638, 212}},
                 {{100, 880}, {200, 50}, {212, 818}}, {{850, 880}, {200, 50}, {638, 818}},
                 {{500, 100}, {600, 50}, {0, 212}},   {{400, 100}, {1200, 50}, {0, 212}}};
    for (const auto& [cell, size, corner] : cases)
        EXPECT_EQ(ChoosePlacement(Box::FromSize(cell, {100, 100}), size, screen), corner) << cell.x << " " << cell.y;
}

TEST(Tooltips, ShowWhileAFingerRestsOnTheItem) {
    ToolkitStage stage;
    auto& cell =
        stage.Place<ItemTooltipHandler>(R"(<Image name="cell" with="ItemTooltipHandler" width="200" height="200"/>)");
    cell.SetItemCode("03301");
    const glm::vec2 middle = stage.Middle("cell");
    const auto showsAfter = [&](double seconds) {
        stage.Run(seconds);
        return TooltipManager::Instance()->IsShowing();
    };
    // Neither a press of a quarter second nor one that slides by 19 brings up the tooltip, even
    // half a second later.
    stage.Hold(middle, 0.25);
    EXPECT_FALSE(showsAfter(0.5));
    stage.Press(middle).Slide(middle + glm::vec2(19, 0));
    EXPECT_FALSE(showsAfter(0.5));

    stage.Lift().Press(middle);
    ASSERT_TRUE(showsAfter(0.5));
    EXPECT_TRUE(ScreenBox(stage["tooltip"].node).Intersection(ScreenBox(cell.node)).Empty());
    // The cell reaches 100 from its middle to either side. A slide of 80 stays on it and keeps the
    // tooltip, even through a change of language; one of 120 leaves it and the tooltip goes.
    stage.Slide(middle + glm::vec2(80, 0));
    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("en-US");
    ASSERT_TRUE(showsAfter(1));
    EXPECT_TRUE(stage["tooltip"].Text().starts_with("Wealth\n"));
    stage.Slide(middle + glm::vec2(120, 0));
    EXPECT_FALSE(showsAfter(0.3));

    stage.Lift().Press(middle);
    ASSERT_TRUE(showsAfter(0.5));
    // A new item under a resting finger takes the old tooltip away.
    cell.SetItemCode("03302");
    EXPECT_FALSE(showsAfter(0.3));
}

// Back from a film that lay on its side: a toast of one character a line.
TEST(Tips, AToastKeepsItsSizeWhenThePhoneIsTurned) {
    ToolkitStage stage;
    const auto turn = [&](ScreenOrientation way) {
        Device::Current().SetOrientation(way);
        stage.Run(0.6);
        return stage["toast"].Size();
    };
    Toast("操作进行中");
    EXPECT_EQ(turn(ScreenOrientation::LandscapeLeft), glm::vec2(600, 140));
    Toast("操作进行中");
    EXPECT_EQ(turn(ScreenOrientation::Portrait), glm::vec2(600, 140));
}

TEST(Tips, AFloatingTipRisesLetsTapsThroughAndGoes) {
    ToolkitStage stage;
    FloatingTip::Show("first");
    stage.Run(0.5);
    FloatingTip::Show("second", glm::vec2(0, -300));
    // The second tip is held by reference, so that the checks below can tell when its node is
    // gone.
    const Ref<Node> tip = &stage["FloatingTip"].node;
    EXPECT_EQ(tip->Layout().position.y, -300);
    stage.Run(0.5);  // the first would be over
    ASSERT_TRUE(tip);
    // With a rise of 80 in 0.8 seconds, half a second is 0.625 of the way. OutQuad makes that
    // about 0.86, or 69 units, so the tip stands near -231.
    EXPECT_GT(tip->Layout().position.y, -240);
    const Node* touched = stage.Ui().pointers.TopAt(stage.Middle("second"));
    EXPECT_FALSE(touched && touched->IsBelow(*tip));
    // By now the second tip is over too, and the emptied reference shows that its node was
    // released, not just hidden.
    stage.Run(1);
    EXPECT_FALSE(tip);
}

TEST(Tips, SmallPopUpsCloseAndReportOnce) {
    ToolkitStage stage;
    std::string heard;
    SignalBus::Subscribe<OnboardingPanelClosedSignal>(
        {&stage.gate, [&](const auto& signal) { heard += signal.PanelKey; }});
    SignalBus::Subscribe<StageNextLevelRequestedSignal>({&stage.gate, [&](const auto&) { heard += " next"; }});
    // The second tap comes while the panel may still be closing. It must not publish the signal
    // again, which the joined string below would show.
    stage.Open(PanelType::DIntroPanel).Tap(glm::vec2(40, 40)).TapNow(glm::vec2(40, 40)).Gone("DIntroPanel");
    stage.Open(PanelType::LevelNextPanel).Tap("nextLevelButton").TapNow("nextLevelButton").Gone("LevelNextPanel");
    stage.Run(0.5);
    EXPECT_EQ(heard, "DIntroPanel next");

    stage.Open(PanelType::CommonBlockTipsPanel, CommonBlockTipsContext{"some news", "a title"}).Tap("some news");
    // Only a text is given this time, so the title has to return to the screen's own instead of
    // keeping the one from the opening before.
    stage.Open(PanelType::CommonBlockTipsPanel, "other words");
    EXPECT_EQ(stage["tx_title"].Text(), "小镇提醒");
}

TEST(CaptureGuard, TheCoverStaysAsLongAsEitherReasonDoes) {
    ToolkitStage stage;
    ScreenCaptureGuard& guard = ScreenCaptureGuard::Instance();
    const auto coveredAfter = [&](double seconds) {
        stage.Run(seconds);
        return stage.Has("CaptureGuardOverlayPanel");
    };
    EXPECT_FALSE(coveredAfter(0.1));
    // The flag is assigned within the argument, so it is already set when the listeners run and
    // SyncOverlay reads it.
    guard.OnCaptureStateChanged(guard.IsCapturing = true);
    guard.OnScreenshotDetected();
    // The warning of 2 seconds is over after 2.5, so only the recording still holds the cover.
    EXPECT_TRUE(coveredAfter(2.5));

    guard.OnScreenshotDetected();
    guard.OnCaptureStateChanged(guard.IsCapturing = false);
    EXPECT_TRUE(coveredAfter(1.5));
    guard.OnScreenshotDetected();
    // This is 3 seconds after the screenshot before last but 1.5 after the latest, which began the
    // 2 seconds anew. Another 0.6 makes 2.1, and the cover goes.
    EXPECT_TRUE(coveredAfter(1.5));
    EXPECT_FALSE(coveredAfter(0.6));
}

TEST(Tips, ThePlusBesideTheLifeSaysHowToGetMore) {
    ToolkitStage stage;
    // No panel is opened by key here: the tap itself has to bring up the window.
    stage.Tap("life").See("延长生命");
    stage.Tap("知道了").Gone("GetHealthWindow");
}
