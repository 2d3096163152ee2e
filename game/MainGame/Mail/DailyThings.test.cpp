/*
 * Plays the everyday screens of the game, from mail and sign-in to bag, shop and achievements,
 * against a local server that can be told to delay, refuse or lose its answers. The played tests
 * log in as a prepared player, tap through windows and compare what is shown with what the
 * server's account holds. Others call static functions of the panels with rows made up on the
 * spot. A trouble has to be set on the server before the tap that it is meant to hit.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Achievements/AchievementPanel.h"
#include "MainGame/Bag/BagPanel.h"
#include "MainGame/Bag/ItemUseWindow.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Mail/MailWindow.h"
#include "MainGame/Signin/SignInPanel.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

// ---- Claims

TEST(Claims, ShowTheirRewardOnceAlsoWhenTheAnswerIsLostAndTheWindowClosed) {
    // Each row names what opens the window, the button pressed, the window, the request and the
    // item paid out. The gain must both show as ×N in the reward window and be added to the
    // account.
    const struct {
        std::string opener, button, window, path, item;
        int gain;
    } claims[] = {{"mail", "btn_receiveAll", "MailWindow", "/game/mail/claim", "02101", 2},
                  {"signin", "btn_ok", "SignInPanel", "/game/signin/signin", "03302", 100},
                  {"achievement", "btn_finished", "AchievementPanel", "/game/achievement/claim", "03302", 100}};
    GameStage stage;
    stage.frameSeconds = 0.1;
    stage.LogInAs(Returning);
    for (const auto& claim : claims) {
        SCOPED_TRACE(claim.window);
        const int64_t before = stage.Owned(claim.item);
        // With the answer held back for a minute, the window is closed while its claim is still
        // under way. The reward has to appear without it.
        stage.server.Delay(claim.path, 60s);
        // TapNow presses the button a second time while the first claim is unanswered; the single
        // request counted below shows that this press sent nothing.
        stage.Tap(claim.opener).Tap(claim.button).TapNow(claim.button).Tap(claim.window + "/close").Gone(claim.window);
        stage.See(fmt::format("ItemObtainedWindow/×{}", claim.gain), 60);
        stage.Tap("获得奖励").Gone("ItemObtainedWindow");
        EXPECT_EQ(stage.Owned(claim.item), before + claim.gain);
        EXPECT_EQ(stage.server.Requests(claim.path), 1);
    }
    EXPECT_EQ(stage.Toast(), "");
}

// ---- Mail

TEST(MailPanel, AClaimThatPaysNothingIsNoSuccess) {
    GameStage stage;
    stage.LogInAs(Returning).Tap("mail").Tap("欢迎来到午后小镇").See("btn_receive");
    bool isAnnounced = false;
    SignalBus::Subscribe<CapsuleMailClaimedSignal>({&stage.App(), [&](const auto&) { isAnnounced = true; }});
    // The mail is already open on the screen when the server's box is emptied, so the claim asks
    // for a letter that no longer exists.
    stage.server.Change(Returning, R"({"mails":[]})");
    stage.Tap("btn_receive").SeeToast("邮件不存在");
    // Another second, in which a late word of success would still replace the toast or open the
    // reward window.
    stage.Run(1);
    EXPECT_EQ(stage.Toast(), "邮件不存在");
    EXPECT_FALSE(isAnnounced);
    EXPECT_FALSE(stage.Has("ItemObtainedWindow"));
}

TEST(MailPanel, GuidesFindTheMailOfAKindThatStillHasSomethingToClaim) {
    const std::vector<MailAttachmentModel> gift{{"02101", 1}};
    // The key of a kind goes to its first mail that is still to be claimed, here mail 2. Mail 1
    // has status 2 and goes by its title; mail 3 comes too late for "gift" and, without a title,
    // goes by its id. Mail 4 is alone in its kind and gets "news" even without an attachment.
    const MailPanel::Mails mails{
        {.mailId = 1, .title = "old", .status = 2, .attachment = gift, .typeIdentifier = "gift"},
        {.mailId = 2, .title = "new", .attachment = gift, .typeIdentifier = "gift"},
        {.mailId = 3, .attachment = gift, .typeIdentifier = "gift"},
        {.mailId = 4, .title = "word", .typeIdentifier = "news"}};
    const GameStage stage;
    std::vector<std::string> keys;
    for (const MailModel& mail : mails) keys.push_back(MailPanel::AnchorKeyOf(mail, mails));
    EXPECT_EQ(keys, (std::vector<std::string>{"old", "gift", "3", "news"}));
}

// ---- The bag

// Or his first capsule would lead him out of the bag.
void SpareTheGuideToLife(GameStage& stage) {
    // Marks the guide as finished in the server's account. Both callers do this before the login,
    // so the game never starts it.
    stage.server.Edit(Returning, [](localserver::World& world, localserver::Player& account) {
        localserver::FinishStory(world, account, "引导点击生命值");
    });
}

TEST(BagPanel, ShowsTheRarestFirstAndFollowsTheBagOnEveryTab) {
    GameStage stage;
    SpareTheGuideToLife(stage);
    stage.LogInAs(Returning);
    std::string order;
    // The result does not follow the rows: 02101 comes out before 02102 although it stands after
    // it here. 03303 is left out even under the category of all items.
    const std::vector<InventoryItemModel> rows{{.itemCode = "00007"},
                                               {.itemCode = "02102"},
                                               {.itemCode = "03303"},
                                               {.itemCode = "02101"},
                                               {.itemCode = "02105"}};
    for (const BagItemViewData& item : BagPanel::Arrange(rows, ItemCategory::All)) order += item.itemId + " ";
    EXPECT_EQ(order, "02105 02101 02102 00007 ");

    // The last capsule is used up and its cell disappears. Its guide anchor must go too, or a
    // guide could point at a cell that is no longer there.
    stage.Tap("bag").Tap("products").Tap("item_01101").Tap("Capsule/btn_use").Gone("item_01101");
    EXPECT_FALSE(GuideAnchorRegistry::TryGet("BagPanel.01101"));
    stage.Tap("BagPanel/training").See("item_02201");
    EXPECT_TRUE(GuideAnchorRegistry::TryGet("BagPanel.02201"));
    EXPECT_FALSE(stage.Has("item_02401"));
}

TEST(ItemUseWindow, LeadsToWhereAnItemIsSpent) {
    GameStage stage;
    stage.LogInAs(Rich).Tap("bag").Tap("item_02301").See("Usually");
    // This item can be looked at, but its window offers no use for it, so the button is locked.
    EXPECT_FALSE(stage["Usually/btn_use"].Interactable());
    // Using an item closes the bag and opens another screen, so each further item starts again
    // from the town.
    stage.Tap("Usually/btn_close").Tap("item_02201").Tap("去使用").Gone("BagPanel").See("TrainPanel");
    stage.Tap("townTab").Tap("bag").Tap("item_01201").Tap("去使用").Gone("BagPanel").See("btn_enter");
    stage.Tap("townTab")
        .Tap("知道了")
        .Tap("bag")
        .Tap("item_02401")
        .Tap("去使用")
        .Tap("task2/btn_go")
        .See("ArchivesPanel");
    // The last way leads through the second task of the draw, which must close behind the player
    // and not stay open with the archives.
    stage.Gone("GateOfOpportunityDraw");
}

TEST(ItemUseWindow, ChecksTheCountAndSpendsOnceWhenTheAnswerIsLost) {
    GameStage stage;
    SpareTheGuideToLife(stage);
    stage.server.Change(Returning, R"({"bag":{"01101":3}})");
    // No capsule has been used yet, so there is no remaining time to show.
    stage.LogInAs(Returning).Tap("bag").Tap("item_01101").See("--:--:--");
    stage.Type("useNum", "0").Tap("Capsule/btn_use").SeeToast("请输入有效的使用数量");
    // The refusal is set by hand: 999 is brought down to the 3 that are owned, a count the server
    // might otherwise accept.
    stage.server.Refuse("/item/use_consumable_item", "CommonMessages.ITEM_QUANTITY_INSUFFICIENT");
    stage.Type("useNum", "999").Tap("Capsule/btn_use").See("使用失败");
    EXPECT_EQ(stage["useNum"].Text(), "3");
    stage.Tap("确定").Gone("ItemUseWindow");
    // Here the request finds no server at all. With Cut, further down, it arrives and only the
    // answer is lost.
    stage.server.Stop();
    stage.Tap("item_01101").Tap("Capsule/btn_use").See("使用失败");
    stage.server.Start();
    stage.Tap("确定").Gone("ItemUseWindow");
    EXPECT_EQ(ItemUseWindow::FailureText("SceneMessages.SCENE_LOCKED"), "操作失败，请稍后重试") << "not about an item";

    stage.server.Cut("/item/use_consumable_item");
    stage.Tap("item_01101").Tap("Capsule/btn_use").SeeToast("使用成功").Gone("ItemUseWindow");
    // 3 - 1 = 2: the failed tries cost nothing, and the one whose answer was lost was not carried
    // out twice.
    EXPECT_EQ(stage.Owned("01101"), 2);

    stage.Tap("item_01101").See("Health/Unlock");
    // The capsule used above started a clock of 24 hours. Two hours away leave 22:00:00, and the
    // seconds played afterwards bring it just below, to 21:59.
    stage.Suspend(2h);
    stage.Run(2);
    EXPECT_TRUE(stage["txt_Time"].Text().starts_with("21:59:")) << stage["txt_Time"].Text();
    // Both | and 、 divide the ways, blanks around them are trimmed and empty parts are dropped. If
    // nothing remains, as with a lone |, the text says that there is none yet.
    EXPECT_EQ(ItemUseWindow::HowToObtainText(" 甲 |乙、、丙|"), "甲、乙、丙");
    EXPECT_EQ(ItemUseWindow::HowToObtainText("|"), "暂无");
}

TEST(ItemUseWindow, NamesTheWaysToAThingInEnglishAsThingsNotAsButtons) {
    GameStage stage({.language = "en-US"});
    // In English the ways are joined by a comma and a space, where the Chinese text takes 、.
    stage.LogInAs(Rich).Tap("bag").Tap("item_02302").See("Shop, Trips, Game rewards");
    stage.Tap("Usually/btn_close").Tap("item_02401").See("Shop, Daily check-in, Videos");
}

// ---- Achievements and the calendar

TEST(AchievementPanel, OrdersItsTabsAndWordsItsGoals) {
    const GameStage stage;
    // The empty code is dropped and the second "promotion" counts once. The tabs have an order of
    // their own: "network" comes first although it was given fourth.
    EXPECT_EQ(AchievementPanel::CollectSeriesCodes({{{"promotion"}, {"fishing"}, {""}, {"network"}, {"promotion"}}}),
              (std::vector<std::string>{"network", "promotion", "fishing"}));
    const auto text = [](const char* type, int32_t status) {
        return AchievementPanel::BuildConditionText(
            {.conditionType = type, .conditionValue = 99, .status = status, .currentProgress = 3});
    };
    // Progress is added in brackets while the status is 0 and left out at status 1. A type without
    // words of its own, like "fish", shows only its progress.
    EXPECT_EQ(text("friend_count", 0), "获得99个朋友（3/99）");
    EXPECT_EQ(text("rank_reached", 1), "达到99星");
    EXPECT_EQ(text("fish", 0), "3/99");
}

TEST(DailySignWindow, FillsItsBarFromMilestoneToMilestone) {
    // The expected values put the first three milestones at 0.17, 0.5 and 0.86 of the bar, with
    // even steps between. 5 days are halfway from 3 to 7: 0.17 + 0.33 / 2 = 0.335. 10 days are
    // three eighths of the way from 7 to 15: 0.5 + 0.36 * 3 / 8 = 0.635. With a fourth milestone
    // at 25, 20 days give 0.86 + 0.14 / 2 = 0.93. No milestones give 0, and one that asks for 0
    // days must not upset the division.
    const struct {
        std::vector<int32_t> days;
        int32_t count;
        float expected;
    } cases[] = {{{}, 3, 0},
                 {{7}, 7, 0.17f},
                 {{0}, 1, 0.17f},
                 {{3, 7, 15}, 1, 0.057f},
                 {{3, 7, 15}, 5, 0.335f},
                 {{3, 7, 15}, 10, 0.635f},
                 {{3, 7, 15}, 15, 1},
                 {{3, 7, 15, 25}, 20, 0.93f}};
    for (const auto& each : cases) {
        std::vector<SigninMilestone> milestones;
        for (const int32_t days : each.days) milestones.push_back({.requiredDays = days});
        EXPECT_NEAR(DailySignWindow::ComputeProgress(each.count, milestones), each.expected, 0.001f) << each.count;
    }
}

// ---- Not known yet is not empty

TEST(EmptyNotes, AreForWhatTheServerHasSaid) {
    const struct {
        const char *path, *screen, *note;
    } cases[] = {{"/game/mail/list", "MailWindow", "邮箱空空的"}, {"/game/rank/list", "RankPanel", "还在等它的主人"}};
    GameStage stage;
    stage.frameSeconds = 0.1;
    // A thousand refusals outlast any repeated asking during the test, so the lists stay unknown
    // until the troubles are taken away.
    for (const auto& each : cases) stage.server.Refuse(each.path, "", {.status = 503, .times = 1000});
    stage.server.Refuse("/game/signin/status", "", {.status = 503, .times = 1000});
    stage.server.Change(Returning, R"({"mails":[]})");
    stage.LogInAs(Returning);
    // The mailbox really is empty, but the game has not been told so and must not claim it.
    for (const auto& each : cases) EXPECT_FALSE(stage.Open(each.screen).Has(each.note)) << each.screen;
    EXPECT_EQ(stage.Open("SignInPanel")["monthlySign"].Text(), "--");

    stage.server.ForgetTroubles();
    // Opened anew with the server answering, the window now knows that the box is empty and may
    // say so.
    Panels::Close("MailWindow");
    stage.Gone("MailWindow").Open("MailWindow").See("邮箱空空的");
}

// ---- Over night

TEST(NewDay, IsThereForWhoeverHasLeftAScreenOpen) {
    GameStage stage;
    // The day's sign-in, free ticket and allowed purchases are all used up on the day on which the
    // stage begins.
    stage.server.Change(Returning, R"({"signIn":{"lastDay":"2026-06-10","monthDays":1,"inARow":1,"total":1},
        "draws":{"freeTicketDay":"2026-06-10"},"purchases":{"02104":{"day":"2026-06-10","today":5}}})");
    stage.LogInAs(Returning).Open("ShopPanel").See("02104/soldOut");
    stage.Open("GateOfOpportunityDraw").See("tickets/2");
    EXPECT_FALSE(stage["task1/btn_go"].Interactable());
    stage.Open("SignInPanel").See("已签到");
    // A whole day passes with the three screens open. None is opened again, so what is free to use
    // afterwards was renewed in place.
    stage.Suspend(24h);
    stage.Run(1);
    EXPECT_TRUE(stage["SignInPanel/btn_ok"].Interactable());
    EXPECT_TRUE(stage["task1/btn_go"].Interactable());
    EXPECT_FALSE(stage.Has("02104/soldOut"));
}

}  // namespace
}  // namespace MainGame
