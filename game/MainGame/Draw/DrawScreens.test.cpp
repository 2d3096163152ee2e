/*
 * Tests what the draw and card panels show and sound like, above all when answers are late, lost
 * or refused and when the player leaves too early. PrizeMarquee is stepped by itself; the panels
 * run in a staged game against a server whose troubles are switched on and off. Many tests lose an
 * answer first, then refuse the retries, so that the state between action and answer can be looked
 * at for as long as needed. The account then shows that nothing was paid or given twice.
 */
#include "GameStage/Senses.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Draw/PrizeMarquee.h"
#include "MainGame/Draw/PrizeRing.h"

namespace MainGame {
namespace {

constexpr const char* Ticket = "02401";
const std::string WinSound(PrizeMarquee::SpinWinSfxId);

TEST(PrizeMarquee, LandsOnItsTargetAfterItsLapsAndSlowsDownBeforeIt) {
    // Each row adds up round the ring: from cell 3 of 12, 26 steps reach 29, which is cell 5. With
    // 7 idle and 20 spun steps the light is at 27, and 14 more make 41, again cell 5. A target of
    // -1 ends on the last cell, 11, and a ring of one cell is settled at once.
    const struct {
        int cells, walkedIdle, spun, target, steps, landsOn;
    } cases[] = {{12, 3, 0, 5, 26, 5}, {12, 7, 20, 5, 14, 5},  {12, 0, 30, 6, 12, 6},
                 {8, 4, 3, 0, 17, 0},  {12, 0, 0, -1, 35, 11}, {1, 0, 0, 4, 0, 0}};
    for (const auto& each : cases) {
        PrizeMarquee marquee(each.cells);
        marquee.StartIdleMarquee();
        // Each call gives enough time for one step, so the number of calls is the number of cells
        // walked.
        for (int i = 0; i < each.walkedIdle; ++i) marquee.Advance(9);
        marquee.BeginSpin();
        for (int i = 0; i < each.spun; ++i) marquee.Advance(9);
        marquee.StopMarqueeAt(each.target);
        std::vector<std::string_view> sounds;
        while (!marquee.Settled()) sounds.push_back(marquee.Advance(9).value());
        EXPECT_EQ(std::ssize(sounds), each.steps);
        EXPECT_EQ(marquee.HighlightIndex(), each.landsOn);
        // A ring of one cell makes no sound, and the list must not be indexed below when it is
        // empty.
        if (sounds.empty()) continue;
        EXPECT_TRUE(sounds.front().ends_with("tick_035"));
        // The last sound is that of the landing, so the last tick stands just before it.
        EXPECT_TRUE(sounds[sounds.size() - 2].ends_with("tick_105"));
        EXPECT_EQ(sounds.back(), PrizeMarquee::SpinLandingSfxId);
    }
}

TEST(DrawPanel, GivesItsButtonsBackAfterARefusalAndAfterBeingClosedInMidSpin) {
    GameStage stage;
    stage.LogInAs(Rich).Open("GateOfOpportunityDraw").See("tickets/999");
    // The server refuses although the panel shows tickets, so the refusal arrives with the spin
    // already begun and must give back the close button.
    stage.server.Refuse("/game/activity/draw", "CommonMessages.ITEM_QUANTITY_INSUFFICIENT");
    stage.Tap("btn_draw").SeeToast("不足").See("GateOfOpportunityDraw/btn_close");

    stage.server.Delay("/game/activity/draw", 3s);
    stage.Tap("btn_draw").Gone("GateOfOpportunityDraw/btn_close");
    // Closed from outside, since the panel's own close button is gone during a draw.
    Panels::Close(PanelType::GateOfOpportunityDraw);
    stage.Gone("GateOfOpportunityDraw").Open("GateOfOpportunityDraw");
    EXPECT_FALSE(stage["btn_draw"].Interactable()) << "the first draw is still under way";
    stage.Run(10);
    // 999 less one: neither the refused draw nor the reopened panel has cost a ticket.
    EXPECT_EQ(stage.Owned(Ticket), 998);
    EXPECT_EQ(stage["tickets"].Text(), "998");
    stage.Tap("获得奖励").Tap("GateOfOpportunityDraw/btn_close").Gone("GateOfOpportunityDraw");
}

TEST(DrawPanel, AWinIsHeardBeforeItIsHandedOver) {
    GameStage stage;
    stage.LogInAs(Rich).Open("GateOfOpportunityDraw");
    const Senses senses(stage);
    // The wait ends in the very moment of the sound, so the next line can still catch a window
    // that came too early.
    stage.Tap("btn_draw").Await("the win is heard", [&] { return senses.Times(WinSound) == 1; });
    EXPECT_FALSE(stage.Has("ItemObtainedWindow") || stage.Has("GetRareItemWindow"));
}

TEST(DrawPanel, APrizeIsNotShownToWhoeverEndsTheGameInMidSpin) {
    GameStage stage;
    stage.LogInAs(Rich).Open("GateOfOpportunityDraw").Tap("btn_draw").Run(1);
    // Set up only before the end of the game, so that it hears just the warnings of the shutdown.
    // The warning sought belongs to a win that is listed directly, without the spin.
    LogCapture last;
    stage.Kill();
    EXPECT_EQ(last.Count(Severity::Warning, "直接显示获得列表"), 0u);
}

TEST(DrawPanel, ShowsWhatTheLastTicketHasWonAfterAnOutage) {
    GameStage stage;
    stage.server.Change(Returning, R"({"bag":{"02401":1}})");
    stage.LogInAs(Returning).Open("GateOfOpportunityDraw").See("tickets/1");
    // The server makes the draw but its answer is lost. Once the account shows the ticket spent,
    // all retries are refused, so the player can leave and return before the prize is known.
    stage.server.Cut("/game/activity/draw");
    stage.Tap("btn_draw").RunUntil([&] { return stage.Owned(Ticket) == 0; });
    stage.server.Refuse("/game/activity/draw", "", {.status = 503, .times = 1000});
    stage.SeeToast("抽奖处理中", 20);
    stage.Tap("GateOfOpportunityDraw/btn_close").Gone("GateOfOpportunityDraw");
    stage.Open("GateOfOpportunityDraw").See("tickets/0");
    // The reopened panel has begun no draw itself, yet it must show the earlier one as waiting and
    // block a new one.
    stage.See("btn_draw/waiting");
    EXPECT_FALSE(stage["btn_draw"].Interactable());
    stage.server.ForgetTroubles();
    // The retry gets through and brings the prize of the first draw. The ring did not spin for it
    // in this panel, so its light stays off until the window is closed.
    stage.See("ItemObtainedWindow", 20);
    const auto lit = [&] { return stage["Items"].As<PrizeRing>().LitItemCode(); };
    EXPECT_EQ(lit(), "") << "the light would point at another prize";
    stage.Tap("获得奖励").Await("the light walks again", [&] { return !lit().empty(); });
}

TEST(DrawPanel, LightsNoPrizeUntilItIsKnownWhichOneIsWon) {
    GameStage stage;
    stage.LogInAs(Rich).Open("GateOfOpportunityDraw");
    const auto lit = [&] { return stage["Items"].As<PrizeRing>().LitItemCode(); };
    stage.server.Cut("/game/activity/draw");
    stage.Tap("btn_draw").RunUntil([&] { return stage.Owned(Ticket) == 998; });
    stage.server.Refuse("/game/activity/draw", "", {.status = 503, .times = 1000});
    stage.SeeToast("抽奖处理中", 20).Run(1);
    // The draw is made but its outcome is unknown here, and a lit cell would promise a prize.
    EXPECT_EQ(lit(), "");
    EXPECT_TRUE(stage["btn_draw/waiting"].Visible());
    stage.server.ForgetTroubles();
    // Listening starts before the answer can arrive, so the sound is not missed.
    const Senses senses(stage);
    stage.Await("the win is heard", [&] { return senses.Times(WinSound) == 1; });
    EXPECT_EQ(lit(), stage.Account()["draws"]["records"][0]["itemCode"].To<std::string>());
    stage.See("ItemObtainedWindow");
    // Still one ticket less than 999: the retries have repeated the first draw.
    EXPECT_EQ(stage.Owned(Ticket), 998);
}

TEST(DrawPanel, FillsByItselfWhenItWasOpenedWithoutALine) {
    GameStage stage;
    stage.frameSeconds = 0.1;
    stage.LogInAs(Rich);
    stage.server.Refuse("/game/activity/list", "", {.status = 503});
    // An unknown number of tickets is shown as "--" and not as 0. The next line waits for the real
    // one without touching the panel.
    stage.Open("GateOfOpportunityDraw").See("tickets/--");
    stage.See("tickets/999");
}

TEST(DrawPanel, GivesTheTicketOfAnAdvertWhoseReportWasLostWithoutAWindowToWhoHasLeft) {
    GameStage stage;
    stage.frameSeconds = 0.1;
    stage.LogInAs(Rich).Open("GateOfOpportunityDraw");
    // The answer to the report is cut and further tries are refused, so the advert stays pending
    // until the troubles are forgotten.
    stage.server.Cut("/game/activity/report-ad");
    stage.server.Refuse("/game/activity/report-ad", "", {.status = 503, .times = 1000});
    stage.Tap("task3/btn_go").See("MiniGameAdPopupWindow");
    stage.Gone("MiniGameAdPopupWindow", 60).See("task3/btn_go/waiting");
    stage.Tap("GateOfOpportunityDraw/btn_close").Gone("GateOfOpportunityDraw");
    // The pending report belongs to the service and not to the panel, so the new panel shows its
    // mark again.
    stage.Open("GateOfOpportunityDraw").See("task3/btn_go/waiting");
    stage.server.ForgetTroubles();
    // 999 and the one ticket of the advert. It comes quietly, as the panel that asked for it has
    // been closed.
    stage.See("tickets/1000", 20);
    stage.Run(1);
    EXPECT_FALSE(stage.Has("ItemObtainedWindow"));
}

TEST(CardPanel, WelcomesTheFriendWithTheAnswerAndDoesNotOfferHimAgain) {
    GameStage stage;
    stage.LogInAs(Rich).Open("GateOfOpportunityAction");
    // The roster comes four seconds late but the window must be there within two, so it has to
    // come from the answer to the redeeming. Until the roster arrives the button must stay off all
    // the same.
    stage.server.Delay("/game/friend/friend_downlines", 4s);
    stage.Tap("card_lx/btn_redeem").See("GetClientWindow", 2);
    EXPECT_FALSE(stage["card_lx/btn_redeem"].Interactable());
}

TEST(CardPanel, WelcomesTheFriendAlsoWhenTheAnswerIsLostAndThePlayerHasLeft) {
    GameStage stage;
    stage.LogInAs(Rich).Tap("gate").Tap("btn_enter").Tap("知道了");
    // The answer takes a minute, time enough for the player to tap twice and go back.
    stage.server.Delay("/game/friend/unlock-by-fragment", 60s);
    stage.Tap("card_lx/btn_redeem")
        .TapNow("card_lx/btn_redeem")
        .Tap("GateOfOpportunityAction/btn_back")
        .See("btn_enter");
    // A window already in the queue, to see that the friend is still shown when others come before
    // him.
    LoadQueued(PanelType::CommonBlockTipsPanel, "read first");
    stage.Await("the answer", [&] { return stage.Owned("01201") < 999; }, 60).Run(20);
    // A change of scene clears what is on screen; the welcome must come through that too.
    SceneTransitionManager::Instance()->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade);
    stage.See("GetClientWindow", 60);
    // The second tap has bought nothing: 999 - 30 = 969.
    EXPECT_EQ(stage.Owned("01201"), 999 - 30);
}

}  // namespace
}  // namespace MainGame
