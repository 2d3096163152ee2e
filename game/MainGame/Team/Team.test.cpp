/*
 * Tests the team page, D collisions and dispatches against a local server that can delay, refuse
 * or cut its answers. Two plain tests cover paging and reward merging without a stage; the others
 * share the Team fixture, which logs in and waits for the page. They mostly drive the real
 * screens, then compare texts, caches and request counts. Many let the player leave, or the server
 * change its mind, while a request is still running.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Bag/BagDataCache.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Team/DispatchDataCache.h"
#include "MainGame/Team/DispatchRewards.h"
#include "MainGame/Team/Team.road.h"
#include "MainGame/Team/TeamPanel.h"
#include "MainGame/Training/TrainingDataService.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"

namespace MainGame {
namespace {

using namespace TeamSteps;

TEST(RealMemberPaging, BothColumnsShareOneBudget) {
    // One hundred rows are shared. With 25 and 200 members the right column gets the 75 that the
    // left leaves free; with 150 and 0 the left starts at 30 and grows to 100; with 34 and 8 the
    // last step is only 4.
    const struct {
        std::array<int, 2> members, atFirst, inTheEnd;
    } cases[] = {{{25, 200}, {25, 75}, {25, 75}}, {{150, 0}, {30, 0}, {100, 0}}, {{34, 8}, {30, 8}, {34, 8}}};
    for (const auto& [members, atFirst, inTheEnd] : cases) {
        RealMemberPaging paging;
        paging.Restart(members[0], members[1]);
        EXPECT_EQ(paging.shown, atFirst);
        // TryGrow does the growing inside the loop condition and ends the loop by returning false,
        // so `before` has to be taken ahead of each call.
        for (const size_t side : {0, 1})
            for (int before = paging.shown[side]; paging.TryGrow(side, members[side]); before = paging.shown[side])
                EXPECT_LE(paging.shown[side] - before, 10);
        EXPECT_EQ(paging.shown, inTheEnd);
    }
}

TEST(DispatchRewardEntries, AddWealthAndDOnlyWhereTheServerHasNotListedEverything) {
    using namespace DispatchRewardEntries;
    using Rows = std::vector<Entry>;
    // Five billion does not fit in 32 bits, so this also guards the width of the amount.
    ClaimDispatchResult result{.dCount = 2, .goldWealthAdded = 5'000'000'000};
    EXPECT_EQ(Collect(result), (Rows{{"03301", "", 5'000'000'000}, {"03303", "", 2}}));
    // An entry without a code is dropped. The listed wealth of 7 replaces the added total, while
    // D, which is not listed, is still appended.
    result.claimedItems = {{"", "nothing", 1}, {"03301", "财富", 7}};
    EXPECT_EQ(Collect(result), (Rows{{"03301", "财富", 7}, {"03303", "", 2}}));
    // Once `rewards` is filled, only its entry with a code remains: claimed items, resolved items
    // and both totals are left out.
    result.resolvedItems = {{.itemCode = "02101", .quantity = 1}};
    result.rewards = {{{{.itemCode = "02201", .quantity = 3}, {.quantity = 1}}}};
    EXPECT_EQ(Collect(result), (Rows{{"02201", "", 3}}));
}

struct Team : testing::Test {
    GameStage stage;

    Team() {
        stage.frameSeconds = 0.05;
        // Edited before login, so the client starts from these numbers: 3 and 2 D make two pairs
        // and leave 1 and 0. Moving lcy to status 1 in zone 2 gives the guide test its promotable
        // customer.
        stage.server.Edit(Rich, [](localserver::World&, localserver::Player& rich) {
            rich.areaD = {{1, 3}, {2, 2}};
            for (localserver::Relation& relation : rich.relations)
                if (relation.friendCode == "lcy") relation.status = 1, relation.zone = 2;
        });
        stage.LogInAs(Rich).Tap("teamTab").See("高远");
    }
    // For friends the cache is known to hold; a missing code would dereference null.
    static int32_t Id(const char* code) { return FriendDataCache::Current().TryGetByFriendCode(code)->relationId; }
    void OpenDispatch() { stage.Open("DispatchWindow", PanelRelationParam{Id("zsf")}); }
    static bool HasPupil() { return !TrainingDataCache::Current().FriendSlots().empty(); }
    // Leaves zsf as the only relation with status 2 and puts the end of life 25 hours into the
    // past, then refreshes the profile and waits until the cache shows zsf with status 1. A failed
    // ASSERT leaves only this helper, not the test that called it.
    void TakeTheLastMember() {
        stage.server.Edit(Rich, [](localserver::World& world, localserver::Player& rich) {
            std::erase_if(rich.relations, [](const auto& it) { return it.status == 2 && it.friendCode != "zsf"; });
            rich.lifeExpiresAt = world.Now() - 25 * 3600;
        });
        UserDataService::Current().RefreshProfile();
        ASSERT_TRUE(stage.RunUntil([] { return FriendDataCache::Current().TryGetByFriendCode("zsf")->status == 1; }));
    }
};

TEST_F(Team, GuidesFindTheCardsThatShow) {
    // The guide calls are made on the live panel, since anchors belong to the cards it currently
    // shows.
    TeamPanel& panel = *Panels::Get<TeamPanel>(PanelType::TeamPanel);
    const std::string anchor = "team.member_" + std::to_string(Id("lcy"));
    EXPECT_EQ(stage["txt_totalCount"].Text(), "5");
    EXPECT_EQ(panel.TryGetFirstPromotableMemberAnchorId(), anchor);
    EXPECT_EQ(panel.TryGetMemberAnchorId(Id("ljh")), std::nullopt);  // only a friend
    EXPECT_EQ(TeamPanel::TryPickTrustUnfilledCustomer(), Id("wdt"));
    EXPECT_EQ(TeamPanel::RelationIdFromMemberAnchor("team.member_x"), 0);
    // The compact cards must carry the same anchor as the detailed ones, or a guide would lose its
    // target when the view is switched.
    stage.Tap("switch_detail");
    EXPECT_EQ(panel.TryGetMemberAnchorId(Id("lcy")), anchor);

    // Real members have no guide anchors, so the anchor must leave the registry along with the
    // game cards.
    stage.Tap("btn_switchDownLine_Real").See("MyTeam_Real/txt_name");
    EXPECT_FALSE(panel.HasGameMemberItems());
    EXPECT_EQ(GuideAnchorRegistry::TryGet(anchor), nullptr);

    // Another player's name is no markup, and a column grows at its end.
    FriendDataCache::Current().ReplacePlacement(std::vector(45, RealMemberViewData{.displayName = "<b>x"}), {});
    FriendDataCache::Current().CacheUpdated();
    stage.Run(0.1);
    EXPECT_FALSE(stage.All("MyTeam_Real/txt_name")[0].As<Label>().markup);
    List& left = stage["MyTeam_Real/LeftTeam"].As<List>();
    EXPECT_EQ(left.Count(), 30);
    // Zero is the bottom of the list. Reaching it adds one page: 30 of the 45 rows become 40.
    left.SetVertical(0);
    EXPECT_EQ(left.Count(), 40);
}

TEST_F(Team, ACollisionIsShownElsewhereAndARefusalIsNoSuccess) {
    const char* path = "/game/friend/d-collision";
    // Without `times` the refusal is spent on one request, so the next tap reaches the server.
    stage.server.Refuse(path, "");
    stage.Tap("btn_claim").SeeToast("D 对碰失败");
    stage.server.Delay(path, 2s);
    // The second tap falls while the first request is still out, and the tab is left before the
    // answer. The result must appear over the town page all the same.
    stage.Tap("btn_claim").TapNow("btn_claim").Tap("townTab").See("TeamGetGWTipPanel");
    EXPECT_EQ(stage["pairs"].Text(), "消除2对");
    stage.Settle().TapNow("Button Close").Run(0.3);
    stage.Tap("Button Close").Gone("TeamGetGWTipPanel");  // the first tap came too early

    stage.Tap("teamTab").Tap("btn_claim").SeeToast("没有足够的D进行对碰");
    // One refused and one paid. Neither the double tap nor the tap without enough D may send a
    // request.
    EXPECT_EQ(stage.server.Requests(path), 2);
    EXPECT_EQ(stage["txt_leftDNum"].Text(), "1\nD");
    // The total stays at 3 although the collision took the waiting D down to 1.
    EXPECT_EQ(stage.Tap("Left Title")["txt_leftDNum"].Text(), "3\nD");
}

TEST_F(Team, DThatIsNotKnownYetIsNotNone) {
    // A hundred refusals outlast the retries of this short run, so the cleared cache stays empty.
    // The count must then read as unknown, and the button must be off rather than claim that D is
    // lacking.
    stage.server.Refuse("/game/friend/friend_downlines", "", {.times = 100});
    FriendDataCache::Current().Clear();
    stage.Run(0.5);
    EXPECT_EQ(stage["txt_leftDNum"].Text(), "--\nD");
    EXPECT_FALSE(stage["btn_claim"].Interactable());
}

TEST_F(Team, ADispatchGoesOnWhenItsWindowIsClosedAndThePhoneSleeps) {
    // With pushes lost, nothing from the server announces the send or the return, so the client
    // has to get there by itself.
    stage.server.LosePushes(true);
    stage.server.Delay("/game/friend/{relation}/dispatch", 2s);
    OpenDispatch();
    const std::string city = stage["地址"].Text();
    // The window closes during the two-second delay. The toast and the time on the team card show
    // that the answer was still handled.
    stage.Tap("btn_go").Tap("DispatchWindow/close").SeeToast("派遣成功").See("TeamPanel/tmp_time");

    // A reopened window must show the running dispatch with the city it was sent to, not offer a
    // new one.
    OpenDispatch();
    EXPECT_FALSE(stage.Has("btn_go"));
    EXPECT_EQ(stage["地址"].Text(), city);
    EXPECT_NE(stage["img_city"].As<Image>().Shown(), nullptr);
    stage.Skip(2h);
    stage.Run(0.1);
    EXPECT_TRUE(stage.Has("progress/3") && !stage.Has("progress/4"));
    // The third hour completes the trip, and the same button now calls the member home.
    stage.Skip(1h);
    EXPECT_EQ(stage.See("btn_go").Text(), "召回");

    stage.server.Delay("/game/friend/{relation}/dispatch/{id}/claim", 2s);
    // Closing the window during the delayed claim must not lose the reward windows; TakeRewards
    // also checks the coins against what was really added.
    TakeRewards(stage, [&] { stage.Tap("btn_go").Tap("DispatchWindow/close"); });
    OpenDispatch();
    EXPECT_EQ(stage["btn_go"].Text(), "派遣");
    EXPECT_TRUE(stage["btn_go"].Interactable());
}

TEST_F(Team, WhatTheServerDidIsNoFailureBecauseItsAnswerWasLost) {
    // Cut lets the server do the work and loses only the answer. The pairs and the wealth must
    // still be shown, and the D must fall only once, from 3 to 1.
    stage.server.Cut("/game/friend/d-collision");
    stage.Tap("btn_claim").See("TeamGetGWTipPanel");
    EXPECT_EQ(stage["pairs"].Text(), "消除2对");
    EXPECT_EQ(stage["gw"].Text(), "获得20GW");
    stage.Settle().Tap("Button Close").Gone("TeamGetGWTipPanel");
    EXPECT_EQ(stage["txt_leftDNum"].Text(), "1\nD");

    OpenDispatch();
    stage.Tap("btn_go").See("txt_time");
    stage.Skip(3h);
    stage.server.Cut("/game/friend/{relation}/dispatch/{id}/claim");
    // The goods are already in the account, so the client reports them as stored and frees the
    // member to be sent again.
    stage.Tap("btn_go").SeeToast("奖励已经收好").See("btn_go/派遣");
    stage.Tap("DispatchWindow/close").Gone("DispatchWindow");

    // The edit happens on the server without a push, so the client has to fetch the new state
    // before it can submit.
    EditAccount(stage, EarnNextStar);
    stage.Skip(31s);
    stage.server.Cut("/game/star/promote");
    stage.Tap("townTab").Tap("promote").Run(1);
    stage.Tap("btn_submit").SeeToast("晋升成功");
    // Goes through all toasts collected so far: none of the three lost answers may have been
    // called a failure.
    for (const std::string& toast : stage.Toasts()) EXPECT_EQ(toast.find("失败"), std::string::npos) << toast;
}

TEST_F(Team, TheFinishWindowShowsThatItsRewardsAreOnTheirWay) {
    OpenDispatch();
    stage.Tap("btn_go").See("txt_time");
    stage.Tap("DispatchWindow/close").Gone("DispatchWindow").Skip(3h);
    // The finish window needs the dispatch's own id as well as the member's, so it is read from
    // the cache while the dispatch is still active.
    stage.Open("DispatchFinishWindow",
               DispatchFinishContext{Id("zsf"), DispatchDataCache::Current().ActiveDispatches()[0].dispatchId});
    stage.server.Delay("/game/friend/{relation}/dispatch/{id}/claim", 2s);
    // After 0.7 seconds the two-second claim is still out, so the waiting mark has to be there.
    stage.Tap("DispatchFinishWindow/btn_ok").Run(0.7);
    EXPECT_TRUE(stage.Has("btn_ok/waiting"));
}

TEST_F(Team, ADispatchThatTheServerNoLongerHasCannotBeRecalledForEver) {
    OpenDispatch();
    stage.Tap("btn_go").See("txt_time");
    stage.Skip(3h);
    stage.Run(2);
    // The client is not told and still offers the recall. The claim then fails, and the button
    // must return to sending instead of offering the same recall again.
    EditAccount(stage, [](localserver::Player& rich) { rich.dispatches.clear(); });
    stage.Tap("btn_go").SeeToast("领取失败").See("btn_go/派遣");
}

// Weakness takes the last member while he is away or in a lesson: he is a customer again, and nobody waits for him.
TEST_F(Team, WhoIsTakenFromTheTeamIsNoLongerOnHisWay) {
    OpenDispatch();
    stage.Tap("btn_go").See("txt_time");
    // Taken while the dispatch is still running: its record has to go and the window has to close
    // without the player's doing.
    TakeTheLastMember();
    EXPECT_TRUE(stage.RunUntil([] { return DispatchDataCache::Current().ActiveDispatches().empty(); }));
    stage.Gone("DispatchWindow");
    stage.SeeToast("虚弱超时，失去了一名下线");
    // The loss must also be the last word, with no later toast about the dispatch.
    EXPECT_EQ(stage.Toasts().back(), "虚弱超时，失去了一名下线");
}

TEST_F(Team, ARecallThatArrivesAfterTheMemberIsLostHasBroughtItsGoods) {
    OpenDispatch();
    stage.Tap("btn_go").See("txt_time");
    stage.Skip(3h);
    // The claim gets one 503, and the member is lost before the recall is settled. The player must
    // still hear that the goods are stored.
    stage.server.Refuse("/game/friend/{relation}/dispatch/{id}/claim", "", {.status = 503});
    stage.Tap("btn_go");
    TakeTheLastMember();
    stage.SeeToast("奖励已经收好");
}

TEST_F(Team, WhoIsTakenFromTheTeamLeavesTheClassroomAndHisBookComesBack) {
    const auto books = [] { return BagDataCache::Current().GetQty("02201"); };
    const int64_t owned = books();
    TrainingDataService::Current().TrainFriend(Id("zsf"), "02201", 1, 2);
    // Waits for both the pupil and the missing book, so that the lesson has truly begun before the
    // member is taken.
    ASSERT_TRUE(stage.RunUntil([&] { return HasPupil() && books() == owned - 1; }));
    TakeTheLastMember();
    EXPECT_TRUE(stage.RunUntil([&] { return !HasPupil() && books() == owned; }));
}

TEST_F(Team, NobodyIsSentWhileTheDispatchesAreUnknown) {
    // An empty cache and a refused reload together make the state unknown, which must not be read
    // as nobody being away.
    DispatchDataCache::Current().Clear();
    stage.server.Refuse("/game/friend/dispatch/active", "", {.times = 100});
    OpenDispatch();
    stage.Tap("btn_go").Run(6);
    EXPECT_EQ(stage["Txt_tittle"].Text(), "派遣状态未知");
    stage.server.ForgetTroubles();
    // This tap only fetches the state again. The request count below proves that it did not send
    // anyone as well.
    stage.Tap("btn_go").See("btn_go/派遣");
    EXPECT_EQ(stage.server.Requests("/game/friend/{relation}/dispatch"), 0);
}

TEST_F(Team, TheFinishWindowClaimsByItselfAndTriesAgain) {
    // Puts a dispatch straight into the account. Its relation is taken by position, so
    // relations[1] has to be zsf, the member named in the context below.
    EditAccount(stage, [](localserver::Player& rich) {
        rich.dispatches.push_back({.id = "d1", .relationId = rich.relations[1].id, .asked = 10800, .told = true});
    });
    // Only the first claim is refused; a later one fills the reward text.
    stage.server.Refuse("/game/friend/{relation}/dispatch/{id}/claim", "DispatchMessages.NOT_FINISHED");
    stage.Open("DispatchFinishWindow", DispatchFinishContext{Id("zsf"), "d1"});
    stage.Tap("btn_ok").SeeToast("领取失败").Tap("btn_ok");
    EXPECT_TRUE(stage.RunUntil([&] { return !stage["DispatchFinishWindow/rewards"].Text().empty(); }));
}

}  // namespace
}  // namespace MainGame
