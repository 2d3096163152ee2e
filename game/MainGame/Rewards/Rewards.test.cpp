/*
 * Tests how rewards reach the player: the order of reveals and lists, which gestures close the
 * list, what remains without the queue, and which sound goes with each window. The stage's queue
 * and panels are driven as in the game, through RareItemObtainPresenter or Panels, and the results
 * are read from the screen.
 */
#include "GameStage/Senses.h"
#include "MainGame/Common/Toolkit.test.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "MainGame/Team/DispatchRewards.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ui/widgets/ScrollView.h"

using namespace MainGame;

// MusicBox has no quantity and so holds 0, yet its reveal must show an amount of 1.
static const ItemObtainedEntry MusicBox{.ItemCode = "02105"}, Candle{.ItemCode = "02122", .Quantity = 2},
    Coins{.ItemCode = "03302", .Quantity = 500};

TEST(Rewards, RareItemsAreRevealedOneByOneBeforeAnyList) {
    ToolkitStage stage;
    RareItemObtainPresenter::Present({Coins, MusicBox});
    // Queued after the first call's list, but its candle is revealed before that list because
    // reveals have the higher priority. The expected order is music box, candle, list, tips panel.
    RareItemObtainPresenter::PresentThenShow({Candle}, PanelType::CommonBlockTipsPanel, "afterwards");
    RareItemObtainPresenter::PresentThenShow({Candle}, "");
    stage.Run(0.8);
    EXPECT_FALSE(stage.Has("音乐盒"));  // still wrapped
    stage.See("音乐盒");
    EXPECT_FALSE(stage.Has("收下"));
    EXPECT_EQ(stage["ItemElement/amount"].Text(), "1");
    stage.Tap("收下");
    EXPECT_FALSE(stage.Has("香薰蜡烛"));
    stage.See("香薰蜡烛");
    stage.Tap("收下").See("ItemObtainedWindow");
    // The list holds the rare item as well as the coins, although the former has already had its
    // reveal.
    EXPECT_EQ(stage.All("ItemObtainedWindow/Item").size(), 2u);
    stage.Settle().Tap(glm::vec2(40, 40)).See("afterwards");
    EXPECT_EQ(stage.queue->Count(), 0);
}

TEST(Rewards, OnlyATapClosesTheList) {
    ToolkitStage stage;
    // Thirty equal entries stay thirty rows, more than fit, so there is something to scroll.
    RareItemObtainPresenter::Present(RareItemObtainPresenter::Entries(30, Coins));
    stage.Run(1.5);
    // A long press opens the tooltip, and neither lifting the finger nor dragging may count as the
    // tap that closes the window. The list starts at position 1, its top, so a smaller value
    // proves that the drag scrolled it.
    stage.Press(stage.All("Item")[1]).Run(0.6);
    EXPECT_TRUE(stage["tooltip"].Text().starts_with("金币\n"));
    stage.Lift().Gone("tooltip").DragBy(stage.All("Item")[9], {0, 300}).Run(1);
    EXPECT_LT(stage["items"].As<ScrollView>().Position().y, 1);
    EXPECT_TRUE(Panels::IsPresent(PanelType::ItemObtainedWindow));
    stage.Tap(stage.All("Item")[20]).Gone("ItemObtainedWindow");

    // From here there is no queue: PresentRareOnly can only report 0, and Present skips the reveal
    // and loads the list directly.
    stage.queue->Dispose();  // then there is the list at least
    EXPECT_EQ(RareItemObtainPresenter::PresentRareOnly({MusicBox}), 0);
    RareItemObtainPresenter::Present({MusicBox});
    stage.Run(1);
    EXPECT_EQ(stage.All("ItemObtainedWindow/Item").size(), 1u);
}

TEST(Rewards, AreHeard) {
    ToolkitStage stage;
    const ClaimDispatchResult finds{.goldWealthAdded = 900, .claimedItems = {{"02101", "", 3}}};
    const struct {
        PanelType window;
        std::function<void()> bring;
        const char* sound;
    } cases[] = {
        {PanelType::ItemObtainedWindow, [] { RareItemObtainPresenter::Present({Coins}); }, "reward"},
        {PanelType::DispatchFinishWindow,
         [&] { Panels::Load(PanelType::DispatchFinishWindow, DispatchFinishContext{1, "1", finds}); }, "reward"},
        {PanelType::GetClientWindow, [] { Panels::Load(PanelType::GetClientWindow, GetClientWindowContext{"lx"}); },
         "fanfare"},
        {PanelType::GetRareItemWindow, [] { RareItemObtainPresenter::PresentRareOnly({MusicBox}); }, "fanfare"},
    };
    for (const auto& [window, bring, sound] : cases) {
        SCOPED_TRACE(PanelName(window).key);
        const Senses senses(stage);
        bring();
        // The time limit is generous because the fanfare of a rare item sounds only at the reveal,
        // after the present has opened and the mask has closed.
        EXPECT_TRUE(stage.RunUntil([&] { return senses.Times(sound) == 1; }, 5));
        // Each window has to be gone before the next case, so that none covers or delays another.
        Panels::Close(window);
        stage.Gone(PanelName(window).key);
    }
    const Senses senses(stage);
    Toast("收到");
    EXPECT_EQ(senses.Times("toast"), 1u);
}
