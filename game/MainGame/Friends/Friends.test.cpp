/*
 * Runs the whole client against a local server and checks the friends' screens where they are
 * easily broken: long rosters, gift limits, answers that are refused, lost or late, and pop-ups
 * that come at the same time. Most cases prepare the server's account, log in, open a screen and
 * then compare what is shown with the client's cache or the server. Troubles are set on a path of
 * the server right before the tap that is to meet them.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Friends/ChoiceDownlineAreaWindow.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Friends/Friends.road.h"
#include "MainGame/Friends/FriendsClientsWindow.h"
#include "MainGame/Friends/GiftPanel.h"
#include "MainGame/Friends/MyTeamPanel.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Team/Team.road.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

// Dereferences without a check, so the roster must be loaded and hold the code. Each call looks
// the record up again, which is why the tests ask anew after a change and keep no record.
const FriendViewData& Known(std::string_view code) {
    return *FriendDataCache::Current().TryGetByFriendCode(code);
}

// Goes straight to the relation's screen, without the roster and its rules about which tap leads
// where.
void OpenDetail(GameStage& stage, const std::string& code) {
    stage.Open(PanelType::MyTeamPanel, MyTeamPanelContext{Known(code).relationId, code, Known(code).npcConfig});
}

// Writes to the server and not to the cache, so it belongs before the login that loads the roster.
// All three values are overwritten together; a code that the account lacks changes nothing.
void Arrange(GameStage& stage, const char* account, std::string_view code, int status, int zone, int metric) {
    stage.server.Edit(account, [=](localserver::World&, localserver::Player& player) {
        for (localserver::Relation& relation : player.relations)
            if (relation.friendCode == code) relation.status = status, relation.zone = zone, relation.metric = metric;
    });
}

// ---- The roster

TEST(FriendsRoster, TranslatesANameOnce) {
    // The gift panel shows a name that the roster has already translated. Sending it through the
    // dictionary again would look for an entry under the translated text and log it as missing.
    GameStage stage({.language = "zh-HK"});
    stage.LogInAs(Returning).Tap("friendsTab").See("林小滿");
    stage.Open(PanelType::GiftPanel, PanelRelationParam{Known("ljh").relationId}).See("贈送給 林小滿");
    EXPECT_EQ(stage.log.Count(Severity::Warning, "缺词条"), 0u);
}

TEST(FriendsRoster, ALongOneHasFewCardsAndGuidesStillFindEverybody) {
    GameStage stage;
    stage.LogInAs(Rich).Tap("friendsTab").Settle();
    auto& roster = *Panels::Get<FriendsClientsWindow>(PanelType::FriendsClientsWindow);
    auto& list = *stage["FriendElement_detail"].node.Get<FriendCardList>();
    EXPECT_EQ(stage["txt_num"].Text(), "2") << "neither locked cards nor those with an area";
    EXPECT_EQ(roster.TryGetRelationAnchorId(Known("ljh").relationId), "friends.ljh");
    EXPECT_EQ(roster.TryGetFirstPromotableSrAnchorId(), "friends.friend_" + std::to_string(Known("lcy").relationId));
    EXPECT_EQ(FriendsClientsWindow::TryPickFullAffectionFriendRelationId(), Known("lcy").relationId);
    EXPECT_FALSE(FriendsClientsWindow::TryPickFirstGiftableFriendAnchor());

    // A copy that still has room for gifts, since the original's affection is full. Each round
    // stores one more under its own id, which makes 500 separate changes of the cache within one
    // frame.
    FriendViewData another = Known("lcy").WithMetric(37, 100);
    for (another.relationId = 1000; another.relationId < 1500; ++another.relationId)
        FriendDataCache::Current().BulkSet({another});
    // Two friends without an area and three locked cards. The 500 changes are gathered into one
    // rebuilding, after which 5 + 500 = 505 are listed.
    EXPECT_EQ(list.Count(), 5) << "not before the end of the frame";
    stage.App().Frame();
    EXPECT_EQ(list.Count(), 505);
    EXPECT_EQ(FriendsClientsWindow::TryPickFirstGiftableFriendAnchor()->anchorId, "friends.friend_1000");

    // Asking for an anchor far down brings its card into view, and the cards at the top give up
    // theirs. A guide must therefore ask for the anchor right before it points there.
    EXPECT_EQ(roster.TryGetRelationAnchorId(1400), "friends.friend_1400");
    EXPECT_FALSE(GuideAnchorRegistry::TryGet("friends.ljh")) << "out of sight";
    EXPECT_FALSE(roster.TryGetRelationAnchorId(1400, RelationKind::Customer));
    EXPECT_TRUE(roster.TryScrollToTarget("sr_locked"));
    stage.See("陆肖");
    // The content holds cards for the visible part alone, however many records the list has.
    EXPECT_LT(list.Content()->Children().size(), 20u);

    roster.SwitchDataSource(FriendsClientsWindow::DataSource::Client);
    // The search covers the tab that is shown, and locked cards are listed among the friends.
    EXPECT_FALSE(roster.TryScrollToTarget("sr_locked"));
    EXPECT_TRUE(roster.TryScrollToTarget("friends.customer_" + std::to_string(Known("wdt").relationId)));
    EXPECT_FALSE(roster.TryGetRelationAnchorId(Known("zsf").relationId)) << "the team is listed elsewhere";
    stage.Tap("btn_switchSort").See("星级排序");
    stage.Tap("左区").Gone("selections");
}

// ---- Gifts

TEST(FriendsGift, TheLimitIsTheCapOrTheBag) {
    // A friend such as zsf is first held at 70: from 40 with 10 a gift, (70 - 40) / 10 = 3. A
    // started step counts whole, so 65 still takes one. At 70 the next cap is 100, which gives 3
    // again, and a customer at 40 may get 6. For ljh the bag of 5 is the limit, as 100 would allow
    // 6. The extreme numbers make sure that neither the difference nor the rounding overflows.
    const struct {
        const char* code;
        int32_t status, metric, gain, owned, most;
    } cases[] = {{"zsf", 0, 40, 10, 5, 3},  {"zsf", 0, 65, 10, 5, 1},       {"zsf", 0, 70, 10, 5, 3},
                 {"ljh", 0, 40, 10, 5, 5},  {"zsf", 1, 40, 10, 9, 6},       {"zsf", 1, 95, 10, 5, 1},
                 {"zsf", 0, 100, 10, 5, 0}, {"zsf", 2, 0, INT32_MAX, 5, 1}, {"zsf", 0, INT32_MIN, 1, 5, 5}};
    for (const auto& each : cases) {
        const auto relation = FriendViewData{.friendId = each.code, .status = each.status}.WithMetric(each.metric, 100);
        EXPECT_EQ(GiftLimit::Of(relation, each.gain, each.owned).finalMax, each.most)
            << each.code << " at " << each.metric;
    }
    EXPECT_EQ(GiftLimit::TryParsePerItemDelta(Json::Of({{"affection", 8}})), 8);
    // Zero, negative, broken, quoted and null gains are all turned down: a limit can be worked out
    // from a positive whole number alone.
    for (const Json& gain : {Json(0), Json(-1), Json(2.5), Json("8"), Json(nullptr)})
        EXPECT_FALSE(GiftLimit::TryParsePerItemDelta(Json::Of({{"affection", gain}}))) << gain.Print();
}

TEST(FriendsGift, IsGivenOnceWhateverBecomesOfItsAnswer) {
    GameStage stage;
    const std::string path = "/game/friend/gift/send";
    Arrange(stage, Returning, "ltc", 0, 0, 10);
    stage.LogInAs(Returning);
    OpenDetail(stage, "ltc");
    // The plus button becomes usable when the preview has arrived; a tap on sending before that
    // would test something else.
    const auto openGifts = [&] {
        stage.Tap("btn_gift").Await("the preview", [&] {
            return stage.Has("target") && stage["Button +"].Interactable();
        });
    };
    // The count is the total since the start, out of a bag of 8, so a gift that was given twice in
    // an earlier round would show here too.
    const auto expectGiven = [&](int count) {
        stage.See("FavorabilityChangeWindow");
        stage.Gone("GiftPanel").Gone("FavorabilityChangeWindow");
        EXPECT_EQ(stage.Owned("02101"), 8 - count);
        FriendSteps::CheckMetric(stage, "ltc");
    };

    openGifts();
    // The refused attempt costs nothing and leaves the button usable. Of the two quick taps that
    // follow, one may count.
    stage.server.Refuse(path, "");
    stage.Tap("send").SeeToast("送礼失败").Tap("send").TapNow("send");
    expectGiven(1);

    openGifts();
    // The server has taken the gift but its answer is lost. The client has to find that out and
    // still give thanks, without taking a second one.
    stage.server.Cut(path);
    stage.Tap("send");
    expectGiven(2);

    openGifts();
    // The panel is closed while the answer is under way; the thanks come nevertheless.
    stage.server.Delay(path, 3s);
    stage.Tap("send").Tap("GiftPanel/close").Gone("GiftPanel");
    expectGiven(3);

    openGifts();
    stage.server.Cut(path);
    stage.Tap("send");
    // Waits until the fourth gift has left the bag, and then lets every request fail, so the
    // client cannot learn what became of it. Sending stays locked meanwhile, because another try
    // might give a fifth.
    ASSERT_TRUE(stage.RunUntil([&] { return stage.Owned("02101") == 8 - 4; }));
    stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
    stage.SeeToast("操作进行中");
    EXPECT_FALSE(stage["send"].Interactable()) << "the gift may have been given";
    stage.server.ForgetTroubles();
    expectGiven(4);

    stage.server.Change(Returning, R"({"bag":{"02101":2}})");  // the server knows better than the bag here
    openGifts();
    // One is chosen out of two. Taking it back leaves zero, and with zero there is nothing to
    // send.
    EXPECT_EQ(stage["txt_quantity"].Text(), "1/2");
    EXPECT_TRUE(stage["send"].Interactable());
    EXPECT_FALSE(stage.Tap("Button -")["send"].Interactable());

    // A bag that has just changed is awaited, and the place of the gifts says so.
    stage.Tap("GiftPanel/close").Gone("GiftPanel");
    stage.server.Delay("/item/get_inventory", 2s);
    BagDataCache::Current().MarkDirty();
    stage.Tap("btn_gift").See("refreshing");
    EXPECT_NEAR(stage.Middle("refreshing").x, stage.Middle("GiftPanel").x, 1);
    // The quantity has a placeholder of 1/1 while the bag is on its way, but no gift is chosen
    // yet, and sending says so.
    EXPECT_EQ(stage["txt_quantity"].Text(), "1/1");
    stage.Tap("send").SeeToast("请先选择礼物");
    stage.See("gifts/gift_02101");
    EXPECT_FALSE(stage.Has("refreshing"));
}

// ---- The relation's own screen

TEST(FriendsDetail, OffersTheNextStepOfEachRelation) {
    GameStage stage;
    // One below the 70 that the battle asks for: the button is there, but a tap on it brings the
    // toast at the end of this test.
    Arrange(stage, Rich, "lcy", 0, 0, 69);
    stage.LogInAs(Rich);
    const struct {
        std::string code, button, anchor;
    } cases[] = {{"ljh", "", "myTeam.gift"},
                 {"jmy", "btn_upgrade", "myTeam.upgrade"},
                 {"wdt", "btn_upgrade", "myTeam.gift"},
                 {"ltc", "btn_dispatch", "myTeam.gift"},
                 {"lcy", "btn_attack", "myTeam.gift"}};
    for (const auto& each : cases) {
        OpenDetail(stage, each.code);
        stage.Run(0.1);
        for (const char* button : {"btn_attack", "btn_upgrade", "btn_dispatch", "btn_claim"})
            EXPECT_EQ(stage.Has(button), button == each.button) << each.code << " " << button;
        EXPECT_EQ(Panels::Get<MyTeamPanel>(PanelType::MyTeamPanel)->TryGetAcquisitionActionAnchorId(0), each.anchor);
    }
    // The screen of the loop's last case is still open, so these belong to lcy.
    EXPECT_EQ(stage["team"].Text(), "热心邻居");
    EXPECT_EQ(stage["EQNum"].Text(), "20");
    stage.Tap("btn_attack").SeeToast("当前好感度不足");
}

// Else a story that begins here would fade in over the same room, only lower.
TEST(FriendsDetail, AFriendsRoomFillsTheScreenAsItDoesInStories) {
    GameStage stage;
    stage.LogInAs(Rich);
    OpenDetail(stage, "ljh");
    stage.See("MyTeamPanel/xiaoman");
    stage.Settle();
    EXPECT_EQ(ScreenBox(stage["MyTeamPanel/xiaoman"].node), ScreenBox(stage["MyTeamPanel"].node));
}

TEST(FriendsDetail, AMemberComesHomeWithoutAPushAndIsClaimedBehindAClosedScreen) {
    GameStage stage;
    stage.LogInAs(Rich);
    OpenDetail(stage, "ltc");
    // Without pushes the client must notice by its own clock that the time is over. The 10800
    // seconds are the three hours skipped below.
    stage.server.LosePushes(true);
    DispatchDataService::Current().StartDispatch(std::to_string(Known("ltc").relationId), 10800);
    stage.See("派遣中");
    const std::string time = stage["tmp_time"].Text();
    stage.Run(1.1);
    // Compares the clocks as texts, which works as long as both have the same number of digits.
    EXPECT_LT(stage["tmp_time"].Text(), time);
    stage.Skip(3h);
    stage.See("btn_claim");
    EXPECT_FALSE(stage.Has("btn_dispatch"));

    // Changes the cache alone. The reward of a dispatch that has ended stays claimable even if the
    // relation is no longer a member.
    FriendDataCache::Current().UpdateStatus(Known("ltc").relationId, RelationStatus::Customer);  // lost on the way
    const Node& invitation = stage.See("btn_upgrade").node;
    stage.Run(0.1);
    EXPECT_LE(3 * invitation.Size().x, invitation.Parent()->Size().x) << "all three buttons are on the screen";

    const std::string path = "/game/friend/{relationId}/dispatch/{dispatchId}/claim";
    stage.server.Refuse(path, "");
    stage.Tap("btn_claim").SeeToast("领取失败");
    stage.server.Delay(path, 2s);
    // The screen is left during the two seconds that the claim takes, and the rewards have to
    // appear without it.
    TeamSteps::TakeRewards(stage, [&] { stage.Tap("btn_claim").Tap("btn_back").Gone("MyTeamPanel"); });
    OpenDetail(stage, "ltc");
    stage.See("btn_dispatch");
    EXPECT_FALSE(stage.Has("btn_claim"));
}

TEST(FriendsDetail, TheVeryFirstBattleIsExplainedBeforehand) {
    GameStage stage;
    // A full heart, so that affection is no obstacle and the tap gets as far as the explanation.
    Arrange(stage, Rich, "zsf", 0, 0, 100);
    stage.LogInAs(Rich);
    OpenDetail(stage, "zsf");
    stage.Run(1);
    if (stage.Has("StoryDialogPanel")) stage.ReadStory();  // that of his full heart
    stage.Tap("btn_attack").See("StoryDialogPanel");
    EXPECT_FALSE(stage.Has("PromoteBattlePanel"));
    stage.ReadStory().See("btn_battle");
}

TEST(FriendsDetail, NobodyIsSentAwayWhileTheListOfDispatchesIsMissing) {
    GameStage stage;
    // Set before the login, so the list is missing from the start. An unknown dispatch could
    // otherwise be taken for none.
    stage.server.Refuse("/game/friend/dispatch/active", "", {.times = 100});
    stage.LogInAs(Rich);
    OpenDetail(stage, "ltc");
    stage.Tap("btn_dispatch").See("重试");
}

// ---- Areas, and the reveal

TEST(FriendsArea, IsSetOnlyWhenTheServerHasIt) {
    GameStage stage;
    const std::string path = "/game/friend/{relationId}/zone";
    // Three customers without an area, one for each way the choice can go: refused and then cut,
    // late, and decided by the story.
    for (const char* code : {"jmy", "wdt", "zsf"}) Arrange(stage, Rich, code, 1, 0, 0);
    stage.LogInAs(Rich);
    std::vector<int32_t> placed;
    Object listener;
    FriendScreenEvents::Current().OnZoneSet.Add({&listener, [&](int32_t relationId) { placed.push_back(relationId); }});

    ChoiceDownlineAreaWindow::Open(Known("jmy").relationId);
    stage.Tap("confirm").SeeToast("请选择归属区域");
    stage.server.Refuse(path, "");
    stage.Tap("toggle_right").Tap("confirm").SeeToast("设置失败，请重试");
    // The refused choice has left no trace in the cache, and the window is still open with the
    // toggle set, so confirming again is enough.
    EXPECT_EQ(Known("jmy").zone, RelationZone::None);
    stage.server.Cut(path);
    stage.Tap("confirm").Gone("ChoiceDownlineAreaWindow");
    EXPECT_EQ(Known("jmy").zone, RelationZone::Right);

    ChoiceDownlineAreaWindow::Open(Known("wdt").relationId);
    EXPECT_EQ(stage.See("rightCount").Text(), "2位");
    stage.server.Delay(path, 2s);
    stage.Tap("toggle_left").Tap("confirm").Tap("ChoiceDownlineAreaWindow/close").Gone("ChoiceDownlineAreaWindow");
    // Opened a second time while the first request is still running. That answer settles the
    // matter for this window as well, which closes without a tap.
    ChoiceDownlineAreaWindow::Open(Known("wdt").relationId);
    stage.See("confirm");
    stage.Gone("ChoiceDownlineAreaWindow");  // by itself, when the answer comes
    EXPECT_EQ(Known("wdt").zone, RelationZone::Left);

    ChoiceDownlineAreaWindow::Open(Known("zsf").relationId);  // whom the story places
    stage.Tap("toggle_right").Tap("confirm").Gone("ChoiceDownlineAreaWindow");
    // Right was tapped, yet the cache holds left: the area that counts is the one the server has
    // stored.
    EXPECT_EQ(Known("zsf").zone, RelationZone::Left);
    // Each relation is reported once, in the order of success; neither the refusal, the lost
    // answer nor the reopened window adds an entry.
    EXPECT_EQ(placed, std::vector({Known("jmy").relationId, Known("wdt").relationId, Known("zsf").relationId}));
}

TEST(FriendsArea, IsAskedForByATapOnAMemberWhoHasNone) {
    GameStage stage;
    // A member without an area is still listed among the friends, and the tap leads to the choice
    // instead of the relation's screen.
    Arrange(stage, Rich, "wdt", RelationStatus::Downline, RelationZone::None, 0);
    stage.LogInAs(Rich).Tap("friendsTab").Tap("FriendsClientsWindow/魏大同").Tap("toggle_left").Tap("confirm");
    stage.Gone("ChoiceDownlineAreaWindow");
    EXPECT_EQ(FriendSteps::OnServer(stage, "wdt", "zone"), RelationZone::Left);
}

// Others have come meanwhile: they are read before his story, and before the choice.
TEST(FriendsArea, IsAskedForOnlyWhenNoPopUpIsInTheWay) {
    GameStage stage;
    stage.LogInAs(Rich);
    OpenDetail(stage, "ltc");
    const auto tell = [](const char* text) { LoadQueued(PanelType::CommonBlockTipsPanel, text); };
    // The expected order is reveal, first tip, story, second tip, choice of the area. The second
    // tip is queued during the story, so the way must be checked again after it and not just once
    // at the start.
    LoadQueued(PanelType::GetClientWindow, GetClientWindowContext{"ltc", CharacterIdentity::Customer});
    FriendScreenEvents::Current().OnChallengeSucceeded(Known("ltc").relationId, RelationStatus::Customer);
    tell("before");
    stage.Tap("太好了").See("before");
    // Gives a story that does not wait a second to show itself; without this the next check would
    // pass too early.
    stage.Run(1);
    EXPECT_FALSE(Panels::IsPresent(PanelType::StoryDialogPanel));
    stage.Tap("CommonBlockTipsPanel/btn_back").See("StoryDialogPanel");
    tell("after");
    stage.ReadStory().See("after");
    stage.Run(1);
    EXPECT_FALSE(Panels::IsPresent(PanelType::ChoiceDownlineAreaWindow));
    stage.Tap("CommonBlockTipsPanel/btn_back").See("ChoiceDownlineAreaWindow");
}

TEST(FriendsReveal, EndsOnceForEverybodyItHasShown) {
    GameStage stage;
    stage.LogInAs(Rich);
    std::vector<std::string> ended;
    Object listener;
    FriendScreenEvents::Current().WindowClosed.Add(
        {&listener, [&](const GetClientWindowContext& context) { ended.push_back(context.CharacterCode); }});
    stage.Open(PanelType::GetClientWindow, GetClientWindowContext{"gdq", CharacterIdentity::Downline}).See("获得下线");
    // The next reveal is opened while the first is closing. By the time he is seen, the first
    // one's end has been reported, and his own has not.
    stage.Tap("太好了").Open(PanelType::GetClientWindow, GetClientWindowContext{"lx"}).See("陆肖");
    // This context names no identity, so the line for it stays away.
    EXPECT_FALSE(stage.Has("identity"));
    EXPECT_EQ(ended, std::vector<std::string>{"gdq"});
    stage.Tap("太好了").Run(0.5);
    EXPECT_LT(stage["GetClientWindow/sky"].As<Image>().color.alpha, 200) << "the sky stays when he has gone";
    stage.Gone("GetClientWindow");
    EXPECT_EQ(ended, (std::vector<std::string>{"gdq", "lx"}));
}

}  // namespace
}  // namespace MainGame
