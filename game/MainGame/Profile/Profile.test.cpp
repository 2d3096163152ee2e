/*
 * Checks the profile's rules, first on plain values (rings of honour, upgrade offers), then on a
 * GameStage, where the game talks to a local server whose data, delays and failures the tests set.
 * The binder tests follow a sum into the purse by profile and by push. The screen tests cover the
 * life countdown, visits, trying on and broken requests, and the last test follows the films.
 * Where the game should start with changed data, the change comes before LogInAs.
 */
#include "GameStage/GameStage.h"
#include "MainGame/Equipment/EquipUpgradeOffer.h"
#include "MainGame/Profile/LifeHearts.h"
#include "MainGame/Profile/MePanel.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "localserver/World.h"
#include "ui/widgets/FigureView.h"

using namespace MainGame;

TEST(HonorRing, NeedsLevelAndTicketAndShowsTheFirstNine) {
    using namespace MePanelHonorRing;
    // In order: profile ready, world level 9, bag loaded, ticket held. 9 is the lowest level that
    // passes.
    const Standing open{true, 9, true, true};
    EXPECT_EQ(Evaluate({2, 1, 0, -3, 1}, 9, open).GroupNumber, 4);
    EXPECT_EQ(BuildColorSegments({2, 1, 0, -3, 1}, 9), (std::vector{0, 0, 1, 4}));
    EXPECT_TRUE(Evaluate({7, 5}, 9, open).TruncatedToGroupCount);
    // Seven of colour 0 leave room for two of colour 1; without the cut at nine the list would
    // grow by INT32_MAX entries.
    EXPECT_EQ(BuildColorSegments({7, INT32_MAX}, 9), (std::vector{0, 0, 0, 0, 0, 0, 0, 1, 1}));
    EXPECT_FALSE(Evaluate({}, 9, open).Show);
    // Each of these breaks one condition of `open`, to show that one is enough to refuse.
    for (const Standing shut :
         {Standing{false, 9, true, true}, {true, 8, true, true}, {true, 9, false, true}, {true, 9, true, false}})
        EXPECT_FALSE(Evaluate({1}, 9, shut).Show);
}

TEST(EquipUpgradeOffer, EndsAtTheWorldLevelTheTablesAndThePurse) {
    // The price is 500. From level 2 at world level 3 the step to 3 is open with 500 and shut with
    // 499; at level 3 the world level stops it. With maxLevel 9 the step from 8 leads to the top,
    // and 9 stays 9. With -1 level 9 goes on to 10, and 18 is the top.
    const struct {
        int32_t level, maxLevel, worldLevel, balance, next;
        bool can, top;
    } cases[] = {{2, 9, 3, 500, 3, true, false},   {2, 9, 3, 499, 3, false, false}, {3, 9, 3, 500, 4, false, false},
                 {8, 9, 12, 500, 9, true, true},   {9, 9, 12, 500, 9, false, true}, {9, -1, 12, 500, 10, true, false},
                 {17, -1, 18, 500, 18, true, true}};
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        const EquipUpgradeOffer offer{one.level, one.maxLevel, one.worldLevel, {"03301", 500}, one.balance};
        EXPECT_EQ(offer.NextLevel(), one.next);
        EXPECT_EQ(offer.CanUpgrade(), one.can);
        EXPECT_EQ(offer.LeadsToTop(), one.top);
    }
    EXPECT_FALSE((EquipUpgradeOffer{{}, 9, 12, {"03301", 500}, 500}.CanUpgrade())) << "nobody has told the level";
}

// Most rewards reach the purse with the whole profile, some with a push, and some with both.
TEST(UserDataBinder, ASumCountsUpByWholeCoinsHoweverItIsTold) {
    GameStage stage;
    stage.server.Change(Returning, R"({"bag":{"03302":100}})");
    stage.LogInAs(Returning);
    // Collects the amount over 60 frames and drops the repeats. Comparing as text works because
    // the sums here have three digits before the point, so "100" to "400.5" sort like numbers.
    const auto seen = [&] {
        std::vector<std::string> texts;
        while (texts.size() < 60) stage.Frame(), texts.push_back(stage["purse/coins/amount"].Text());
        EXPECT_TRUE(std::ranges::is_sorted(texts));
        texts.erase(std::ranges::unique(texts).begin(), texts.end());
        return texts;
    };
    stage.server.Change(Returning, R"({"bag":{"03302":200}})");
    UserDataService::Current().RefreshProfile();
    // More than ten different texts mean that the sum counted up and did not jump.
    EXPECT_GT(seen().size(), 10u);

    stage.server.Change(Returning, R"({"bag":{"03302":300}})");
    // The push tells 300 first and the profile brings the same sum after it, which must not cut
    // the counting short.
    PublishFact(CoinBalanceChangedFact{.balanceAfter = 300});
    UserDataService::Current().RefreshProfile();
    EXPECT_GT(seen().size(), 10u);

    PublishFact(CoinBalanceChangedFact{.balanceAfter = 400.5});
    const std::vector<std::string> texts = seen();
    // A whole sum has three characters here and "400.5" has five, so exactly one text may differ
    // in length.
    EXPECT_EQ(std::ranges::count(texts, 3u, &std::string::size) + 1, std::ssize(texts)) << "whole ones until the last";
    EXPECT_EQ(texts.back(), "400.5");
}

TEST(UserDataBinder, ASumIsWrittenWhenItChangesAlsoBehindItsReward) {
    GameStage stage;
    stage.server.Change(Returning, R"({"bag":{"03302":100}})");
    stage.LogInAs(Returning);
    // 100 in the purse and 500 from the reward make the 600 that the push tells while the window
    // is open.
    RareItemObtainPresenter::Present({{.ItemCode = "03302", .Quantity = 500}});
    stage.See("ItemObtainedWindow");
    PublishFact(CoinBalanceChangedFact{.balanceAfter = 600});
    EXPECT_TRUE(stage.RunUntil([&] { return stage["purse/coins/amount"].Text() == "600"; }, 1));
}

// A push and an answer may pass each other on a slow line.
TEST(UserDataBinder, AnIncomeBringsBackNoOlderPurse) {
    GameStage stage;
    stage.server.Change(Returning, R"({"bag":{"03302":317}})");
    stage.LogInAs(Returning);
    const auto hear = [&](int balance) {
        stage.server.Push(Returning, "MANAGEMENT_INCOME", fmt::format(R"({{"balanceAfter":{},"coin":2}})", balance));
        stage.Frame();
    };
    // An income of 2 on top of 317 would make 319. Neither 313 nor 400 fits that, so both count as
    // older than the 317, and the purse must hold still for 60 frames.
    for (const auto& [before, balance] : {std::pair("a sale", 313), std::pair("a purchase", 400)}) {
        hear(balance);
        for (int frame = 0; frame < 60; ++frame, stage.Frame())
            ASSERT_EQ(UserDataService::Current().TryGetCoin(), 317) << "earned before " << before;
    }
    // 319 is 317 + 2, so it is taken at once, with no further request for the profile.
    const int asked = stage.server.Requests("/game/user/profile");
    hear(319);
    EXPECT_EQ(UserDataService::Current().TryGetCoin(), 319);
    EXPECT_EQ(stage.server.Requests("/game/user/profile"), asked);
    // 400 is not 319 + 2 either, but now the server's own purse holds it, so the game must get
    // there within a second.
    stage.server.Change(Returning, R"({"bag":{"03302":400}})");
    hear(400);
    stage.Run(1);
    EXPECT_EQ(UserDataService::Current().TryGetCoin(), 400) << "after what nobody has told";
}

// No double tells so much exactly.
TEST(UserDataBinder, AFullPurseIsNeverADebt) {
    GameStage stage;
    stage.LogInAs(Returning);
    // As a double INT64_MAX rounds up to 2^63, one more than an int64_t holds, so a sum counted up
    // in doubles could turn negative on the way or at the end.
    PublishFact(GoldBalanceChangedFact{.balanceAfter = INT64_MAX});
    for (int frame = 0; frame < 120; ++frame) {
        stage.Frame();
        ASSERT_NE(stage["purse/wealth/amount"].Text().front(), '-');
    }
    EXPECT_EQ(stage["purse/wealth/amount"].Text(), ToDisplayString(INT64_MAX));
}

TEST(ProfileScreen, LifeIsRightAfterThePhoneHasSleptAndTheStoryBorrowsFiveSeconds) {
    // 360000 s are 100 hours and the other 125 s are 2:05; the hours run on past 24 and past two
    // digits.
    EXPECT_EQ(MePanelCountdown::Format(360'125), (MePanelCountdown::Parts{"100", "02", "05"}));
    GameStage stage;
    stage.LogInAs(Rich).Open("MePanel").Run(2);
    const auto left = [&] {
        return std::stoi(stage["hours"].Text()) * 3600 + std::stoi(stage["minutes"].Text()) * 60 +
               std::stoi(stage["seconds"].Text());
    };
    const int before = left();
    stage.Suspend(5min);
    stage.Run(0.1);
    EXPECT_NEAR(left(), before - 300, 1);

    SignalBus::Publish(StoryLinePresentedSignal{"玩家进入个人页面"});
    stage.Run(1.5);
    // 1.5 s into the borrowed five the display reads 4. Another 4 s later they are over and the
    // real time, well above 5 s, is back.
    EXPECT_EQ(left(), 4);
    stage.Run(4);
    EXPECT_GT(left(), 5);
}

// Many a phone's clock has been set by hand.
TEST(ProfileScreen, LifeIsCountedByTheServersClock) {
    GameStage stage;
    // Server and phone now differ by three hours. The expiry is set by the server's clock, so a
    // countdown by the phone's would miss the 20 hours by three.
    stage.server.MoveClock(3h);
    stage.server.Edit(
        Rich, [](localserver::World& world, auto& account) { account.lifeExpiresAt = world.Now() + 20 * 3600; });
    stage.LogInAs(Rich);
    const std::string inTown = stage["topBar/life"].Text();
    EXPECT_TRUE(inTown == "20:00" || inTown == "19:59") << inTown;
    stage.Open("MePanel").Run(1);
    EXPECT_EQ(stage["hours"].Text(), "19");
}

TEST(ProfileScreen, AVisitNeverShowsThePlayerBefore) {
    GameStage stage;
    stage.LogInAs(Rich).Open("MePanel", MePanelContext{.PlayerId = 1}).See("equips");
    EXPECT_EQ(stage["txt_nickname"].Text(), "苏晴");
    stage.TapNow("slot1").Run(0.5);
    EXPECT_FALSE(stage.Has("EquipDetailPanel"));

    // Shown again while it still closes.
    stage.server.Delay("/game/rank/detail", 2s, 2);
    Panels::Close("MePanel");
    stage.Open("MePanel", MePanelContext{.PlayerId = 2, .PrefillNickname = "某人"});
    // While the detail is delayed, the prefilled name stands in and the equipment stays hidden, so
    // nothing of player 1 is left to see.
    EXPECT_EQ(stage["txt_nickname"].Text(), "某人");
    EXPECT_FALSE(stage.Has("equips"));
    stage.See("equips");
    EXPECT_NE(stage["txt_nickname"].Text(), "苏晴");

    // The late answer leaves the own profile alone.
    stage.server.Delay("/game/rank/detail", 2s);
    // Run(3) outlasts the delay of 2 s, so the answer about player 1 arrives while the own profile
    // is open.
    stage.Open("MePanel", MePanelContext{.PlayerId = 1}).Tap("MePanel/btn_back").Gone("MePanel").Tap("me").Run(3);
    EXPECT_EQ(stage["txt_nickname"].Text(), "白露");
    EXPECT_TRUE(stage.Has("Health"));

    stage.Open("MePanel", MePanelContext{.PlayerId = 987654}).SeeToast("获取玩家资料失败");
    EXPECT_FALSE(stage.Has("equips"));
    stage.Open("MePanel", MePanelContext{.PlayerId = 9007, .UseMockData = true});
    EXPECT_EQ(stage.All("honor/circle").size(), 6u);
}

TEST(ProfileScreen, TryingOnIsUndoneAndALostUpgradeCostsOnce) {
    GameStage stage;
    stage.server.Change(Rich, R"({"worldLevel":6})");
    stage.LogInAs(Rich).Open("MePanel").Run(0.5);
    const auto clothes = [&] { return stage["skeletalSlot"].node.InSubtree<FigureView>()->clothes; };
    const std::string worn = clothes();
    stage.Tap("btn_fashion_list").Tap("向日葵工装").Run(0.5);
    EXPECT_EQ(clothes(), "outfits/sunflower-woman");
    stage.Tap("FashionListPanel/btn_back").Gone("FashionListPanel").Run(0.5);
    EXPECT_EQ(clothes(), worn);
    EXPECT_EQ(stage.server.Requests("/game/fashion/change"), 0);

    const int64_t wealth = stage.Owned("03301");
    // The line breaks on the upgrade; however the client recovers, 120 may be taken only once.
    stage.server.Cut("/game/equipment/upgrade");
    stage.Tap("slot2").Tap("btn_upgrade").Tap("btn_ok").Run(2);
    EXPECT_EQ(stage["current/txt_name"].Text(), "休闲皮鞋");
    EXPECT_EQ(stage.Owned("03301"), wealth - 120);
}

TEST(ProfileScreen, TheEmptyMirrorWaitsForItsOutfit) {
    GameStage stage;
    // Refused during the login, so the profile opens without a known outfit. The delay set
    // afterwards keeps the mirror empty for three seconds, long enough to see outfitWaits.
    stage.server.Refuse("/game/fashion/current", "", {.status = 503, .times = 100});
    stage.LogInAs(Rich).server.ForgetTroubles();
    stage.server.Delay("/game/fashion/current", 3s);
    stage.Open("MePanel").See("outfitWaits");
    EXPECT_FALSE(stage["skeletalSlot"].node.InSubtree<FigureView>());
    stage.Gone("outfitWaits").Run(0.5);
    EXPECT_TRUE(stage["skeletalSlot"].node.InSubtree<FigureView>());
}

TEST(ProfileScreen, NothingIsPutOnBeforeItIsKnownWhatIsWorn) {
    GameStage stage;
    stage.server.Change(Rich, R"({"worldLevel":6})");
    stage.server.Refuse("/game/fashion/current", "", {.times = 100});
    stage.LogInAs(Rich).Open("MePanel").Run(0.5);
    const auto isSeen = [&] { return stage["skeletalSlot"].node.InSubtree<FigureView>() != nullptr; };
    EXPECT_FALSE(isSeen());
    stage.Tap("btn_fashion_list").Tap("向日葵工装").Run(0.5);
    EXPECT_TRUE(isSeen());
    // Trying on works without knowing what is worn, but btn_ok stays off. Once the server answers
    // again, the list is closed and reopened, and the same outfit can be confirmed.
    EXPECT_FALSE(stage["FashionListPanel/btn_ok"].Interactable());
    stage.server.ForgetTroubles();
    stage.Tap("FashionListPanel/btn_back").Gone("FashionListPanel").Tap("btn_fashion_list").Tap("向日葵工装").Run(0.5);
    EXPECT_TRUE(stage["FashionListPanel/btn_ok"].Interactable());
}

TEST(FashionFilms, TheGuideGoesOnWhetherItsFilmPlaysOrNot) {
    GameStage stage;
    stage.server.Change(Rich, R"({"worldLevel":7})");  // a level without a film of its own
    stage.LogInAs(Rich);
    Object listener;
    int closed = 0;
    SignalBus::Subscribe<OnboardingPanelClosedSignal>(
        {&listener, [&](const OnboardingPanelClosedSignal&) { ++closed; }});

    // With the server stopped the film cannot be fetched, yet the closing signal has to come, or
    // whoever waits for it would be stuck.
    stage.server.Stop();
    stage.Expect("失败");
    Panels::Load("EquipAndFashionVideoPanel");
    ASSERT_TRUE(stage.RunUntil([&] { return closed == 1; }));
    stage.server.Start();

    UserDataService::Current().ForceWorldLevel(0);
    stage.Open("EquipAndFashionVideoPanel").Run(3);
    // Still 1 after three seconds: the film is running, and its signal comes when the panel
    // closes.
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(UserDataService::Current().Profile()->WorldLevel(), 7);
    stage.Gone("EquipAndFashionVideoPanel", 2.5);
    EXPECT_EQ(closed, 2);

    for (int twice = 0; twice < 2; ++twice) {  // the second time it knows at once
        Panels::Load("FashionShowVideoPanel", 7);
        stage.Run(1);
        EXPECT_FALSE(stage.Has("FashionShowVideoPanel"));
    }
}
