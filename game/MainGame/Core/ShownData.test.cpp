/*
 * Checks with a component that counts its drawings that several changes cost one drawing, and that
 * a hidden screen costs none. The fixture runs whole frames and reports by how much the counter
 * rose.
 */
#include "MainGame/Core/ShownData.h"

#include <gtest/gtest.h>

#include "MainGame/Core/DataCache.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "core/Application.h"
#include "core/Component.h"
#include "core/Node.h"

namespace MainGame {
namespace {

struct Board : Component {
    void Open() { shown.Open(*this, &Board::Render, {prices, stock}); }
    void Render() { ++drawings; }

    Event<> prices;
    DataCache stock;
    ShownData shown;
    int drawings = 0;
    DESCRIBE(Board, Component)
};

struct ShownDataTest : testing::Test {
    Application application;
    Board& board = application.world.Scene().AddChild("board").Add<Board>();

    int DrawingsInAFrame() {
        const int before = board.drawings;
        application.Frame();
        return board.drawings - before;
    }
};

TEST_F(ShownDataTest, AScreenIsDrawnOnceAFrameHoweverMuchHasChanged) {
    board.Open();
    EXPECT_EQ(board.drawings, 1);
    EXPECT_EQ(DrawingsInAFrame(), 0);

    // Three notices, one drawing: the first sets isDue, and the other two return early.
    board.prices();
    board.stock.NotifyChanged();
    board.stock.NotifyChanged();
    EXPECT_EQ(DrawingsInAFrame(), 1);
    SignalBus::Publish(LocalizationLanguageChangedSignal{});
    EXPECT_EQ(DrawingsInAFrame(), 1);
    EXPECT_EQ(DrawingsInAFrame(), 0);

    // Settle draws now and takes back the queued call, which leaves 0 for the frame.
    board.prices();
    board.shown.Settle();
    EXPECT_EQ(DrawingsInAFrame(), 0) << "whoever looked at it has had it drawn";
}

TEST_F(ShownDataTest, AHiddenScreenIsNotDrawnAndASecondShowingHearsOfAChangeOnce) {
    board.Open();
    // The drawing is already due when the node is hidden, so this also covers Draw turning back.
    board.prices();
    board.node.SetActive(false);
    board.stock.NotifyChanged();
    EXPECT_EQ(DrawingsInAFrame(), 0);

    board.node.SetActive(true);
    board.Open();
    // The second Open has drawn before the count starts, so the 1 is this change alone.
    board.prices();
    EXPECT_EQ(DrawingsInAFrame(), 1);
    EXPECT_EQ(board.prices.Count(), 1u);
}

}  // namespace
}  // namespace MainGame
