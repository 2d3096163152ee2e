/*
 * Checks what the client keeps of a player's bag, profile, energy and ranking, and what it answers
 * when something can't be done. The first tests share a fixture: they feed the services by hand or
 * through published facts, then look at the stored values and at the changes that were announced.
 * The later ones mostly enter with a staged server whose answers can be delayed, refused and
 * counted, and they wait for those answers through the stage. Where a test uses a stage, it sets
 * it up before it takes a service from Current().
 */
#include <gtest/gtest.h>

#include "MainGame/Achievements/AchievementDataService.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Energy/EnergyService.h"
#include "MainGame/Leaderboard/RankDataService.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "testing/Stage.h"

namespace MainGame {
namespace {

// Without a connection.
struct Belongings : testing::Test, Object {
    LogCapture log;
    // Members are initialised in the order in which they stand, so the stage is there before the
    // two services below are looked up.
    Stage stage;
    BagDataService& bag = BagDataService::Current();
    UserDataService& user = UserDataService::Current();
};

TEST_F(Belongings, TicketsAreKnownByCodeIdOrAnEffectThatGrantsTime) {
    const auto seconds = [](Json value) { return Json::Of({{"seconds", value}}); };
    // Pairs an effect value with whether it makes the item a ticket. Seconds have to be whole and
    // above zero, but may be a number or text. JSON inside a string is read like an object, so 9
    // seconds count and 1.5 don't. No value at all or a word like "forever" counts as well, a bare
    // 0 or an empty object does not.
    const std::pair<Json, bool> effects[] = {
        {Json(), true},
        {seconds(3600), true},
        {seconds("60"), true},
        {"forever", true},
        {5, true},
        {seconds(0), false},
        {Json::Of({}), false},
        {0, false},
        {R"({"seconds":9})", true},
        {R"({"seconds":1.5})", false},
    };
    for (const auto& [value, isTicket] : effects) {
        // The code and the kind of effect stay the same in each round, so the value alone decides
        // the outcome.
        bag.ApplyPreloaded(
            {{.itemCode = "09002", .effectType = "Unlimited_Energy", .effectValue = value, .quantity = 1}});
        EXPECT_EQ(bag.GetUnlimitedEnergyTicketCount(), isTicket) << value.Print();
    }
    // The first item is known by its id 40, the second by its code. The third matches by id too
    // but has a quantity of 0.
    bag.ApplyPreloaded({{.itemId = 40, .itemCode = "77777", .quantity = 4},
                        {.itemCode = "09001", .quantity = 2},
                        {.itemId = 40, .itemCode = "00001", .quantity = 0}});
    // The item with the ticket's own code is preferred, although the one known by id stands before
    // it. The count takes both: 4 + 2 + 0 = 6.
    EXPECT_EQ(bag.TryGetUnlimitedEnergyTicket()->itemCode, "09001");
    EXPECT_EQ(bag.GetUnlimitedEnergyTicketCount(), 6);
}

TEST_F(Belongings, FactsPatchTheBagAtOnceUnlessTheyAreOfAnotherSession) {
    // An item that isn't in the bag is not had, even when none of it are asked for.
    EXPECT_FALSE(bag.HasItem("02201", 0));
    bag.ApplyPreloaded({{.itemCode = "02201", .itemName = "课程", .quantity = 2}});
    int changes = 0;
    bag.CacheChanged.Add({this, [&] { ++changes; }});

    // Neither of these two may announce a change: the first repeats the quantity of 2 that is
    // there, the second carries a session generation of -1. That one is published directly, so
    // that the test can set the generation itself.
    PublishFact(InventoryChangedFact{"02201", 2});
    SignalBus::Publish(InventoryChangedFact{"02201", 9, {.sessionGeneration = -1}});
    EXPECT_EQ(changes, 0);
    PublishFact(TrainingSelectedFact{.itemCode = "02201", .remainQuantity = 1});
    // The fact brings a code and a quantity but no name, so the name from the loaded bag has to
    // survive the patch.
    EXPECT_EQ(bag.GetSnapshot().at(0).itemName, "课程");
    EXPECT_TRUE(bag.HasItemWithPrefix("022") && !bag.HasItem("02201", 2));
    PublishFact(InventoryChangedFact{"02201", 0});
    PublishFact(InventoryChangedFact{"01101", 3});
    EXPECT_FALSE(bag.HasItemWithPrefix("022"));
    EXPECT_EQ(bag.TryGetQty("01101"), 3);
    // One change each for the course going from 2 to 1, for the same going to 0, and for the new
    // item with 3.
    EXPECT_EQ(changes, 3);
}

TEST_F(Belongings, AProfileLeavesWhatOnlyTheClientKnows) {
    // The halves show how the attributes are rounded: to the even neighbour, so 2.5 gives 2, 3.5
    // gives 4 and -2.5 gives -2. Empty and repeated guide ids are dropped, the rest keep their
    // order.
    const PlayerProfileModel profile{
        .worldLevel = 3, .energyMax = 50, .guideIds = {"a", "", "a", "b"}, .iq = 2.5f, .eq = 3.5f, .aq = -2.5f};
    user.SetFromProfile(profile);
    // The reference is read again after the second profile, so a new profile has to be written
    // into the same record.
    const UserData& record = *user.Profile();
    EXPECT_EQ(std::tuple(record.IQ, record.EQ, record.AQ, record.EnergyBarMax()), std::tuple(2, 4, -2, 50));
    EXPECT_EQ(record.GuideIds(), (std::vector<std::string>{"a", "b"}));
    // -1 stands for a recovery time that is not known; the profile alone doesn't bring one.
    EXPECT_EQ(user.TryGetEnergyDisplay()->NextRecoverSeconds, -1);

    // From here on the client knows better than the profile: the forced level 0 and the energy
    // limit of 30 must outlast the second profile, which says 3 and 50. The profile's level is
    // kept beside it as the server's.
    user.ForceWorldLevel(0);
    user.UpdateEnergyView(5, 30, 30, false, -1);
    user.SetFromProfile(profile);
    EXPECT_EQ(std::tuple(record.WorldLevel(), record.ServerWorldLevel(), record.EnergyBarMax()), std::tuple(0, 3, 30));
    // 107 frames of 0.1 seconds are 10.7 seconds. Of the 30 seconds 19.3 are left, which count as
    // 20.
    for (int i = 0; i < 107; ++i) stage.Frame(0.1);
    EXPECT_EQ(user.TryGetEnergyDisplay()->NextRecoverSeconds, 20);
    // Another 30 seconds go past the end, where the countdown has to stay at 0 and not turn
    // negative.
    for (int i = 0; i < 300; ++i) stage.Frame(0.1);
    EXPECT_EQ(user.TryGetEnergyDisplay()->NextRecoverSeconds, 0);
}

TEST_F(Belongings, OnlyRealChangesOfTheProfileAreAnnounced) {
    using enum UserDataChangeKind;
    std::vector<UserDataChangeKind> kinds;
    SignalBus::Subscribe<UserDataChangedSignal>({this, [&](auto& signal) { kinds.push_back(signal.Kind); }});
    // Coins that arrive before a profile has been set announce nothing.
    PublishFact(CoinBalanceChangedFact{.balanceAfter = 5});
    user.SetFromProfile({.iq = 1});
    PublishFact(GoldBalanceChangedFact());
    // Gains of zero announce the training only. The next fact has real gains and announces the
    // attributes first, then the training.
    PublishFact(TrainingSettledFact{.trainingStatus = "idle", .gains = StatGains()});
    PublishFact(TrainingSettledFact{.trainingStatus = "idle", .gains = StatGains{1, 0, 2}});
    user.ForceWorldLevel(0);
    // The same level again is no change, so WorldLevel is expected once.
    user.ForceWorldLevel(0);
    user.SetIdentityConfig({{.identityId = 4, .identityCode = "2002", .gender = 2}, {.identityCode = "2002"}});
    user.ApplyLocalIdentityFallback(" 阿晴 ", "2002");
    EXPECT_EQ(kinds, (std::vector{Full, Training, Attributes, Training, WorldLevel, Full}));
    // IQ is the 1 of the profile plus the gain of 1. The nickname has lost its blanks, and the
    // gender is that of the first entry with the code 2002.
    EXPECT_EQ(std::tuple(user.Profile()->IQ, user.Profile()->Nickname, user.ResolveCurrentGender()),
              std::tuple(2, "阿晴", 2));
}

TEST_F(Belongings, CommandsThatCannotBeSentSayWhy) {
    // Value() is read without waiting, so these refusals have to be there at once. An empty code
    // is reported before the connection is looked at; only a code that could be sent gets as far
    // as the missing network.
    EXPECT_EQ(bag.UseConsumable("").Value().errorMessage, "道具编码为空");
    EXPECT_EQ(bag.UseConsumable("01101").Value().errorMessage, "网络未就绪");
    // The nickname is a full-width space, which has to count as blank too.
    EXPECT_EQ(user.SetNickname("　").Value().errorMessage, "nickname 不能为空");
    EXPECT_EQ(AchievementDataService::Current().ClaimAchievement(0).Value().errorMessage, "成就 ID 无效");
    AchievementDataCache::Current().ReplaceAll({{{.achievements = {{.achievementId = 1}}}}});
    EXPECT_EQ(AchievementDataService::Current().ClaimAchievement(1).Value().errorMessage, "该成就当前不可领取");
}

TEST(ItemUse, IsNotUndoneByABagThatWasOnItsWay) {
    PlayerStage stage;
    BagDataService& bag = BagDataService::Current();
    stage.Enter(Returning, R"({"bag":{"09001":3}})");
    // The load starts first, but its answer is held back for 2 seconds, so the ticket is used
    // while that answer is still on its way.
    stage.server.Delay("/item/get_inventory", 2s);
    const Answer<bool> older = bag.EnsureLoaded();
    stage.Frame();
    ASSERT_TRUE(stage.Wait(bag.UseConsumable("09001")));
    ASSERT_TRUE(stage.Wait(older));
    // 3 less the one that was used, also after the late answer has come in.
    EXPECT_EQ(bag.TryGetQty("09001"), 2);
}

TEST(Energy, CountsDownFromTheServersOwnClock) {
    // Server time, time of the next recovery and the seconds expected between them. 2.3 seconds
    // are rounded up to 3, a time without a zone is read as UTC, and 16:00 at +08:00 is 08:00 UTC,
    // which leaves 300 seconds until 08:05. A moment that has passed gives 0, an empty or
    // unreadable one -1.
    const std::tuple<const char*, const char*, int32_t> cases[] = {
        {"2026-06-10T08:00:00Z", "2026-06-10T08:00:02.300", 3},
        {"2026-06-10T16:00:00+08:00", "2026-06-10T08:05:00Z", 300},
        {"2026-06-10T08:00:00Z", "2026-06-10T07:59:00Z", 0},
        {"", "2026-06-10T08:00:00Z", -1},
        {"2026-06-10T08:00:00Z", "soon", -1},
    };
    for (const auto& [now, next, seconds] : cases)
        EXPECT_EQ(EnergyService::BuildView({.nextRecoveryAt = next, .serverTime = now}, 0).NextRecoverSeconds, seconds);
}

TEST(Energy, FollowsTheBagAndTheReturnFromTheBackground) {
    PlayerStage stage;
    stage.Enter();
    EnergyServiceAccessor::UseUnlimitedTicket("", {});
    stage.SeeToast("没有可用的无限体力券");
    // Without a ticket the player is told so and the server is not asked.
    EXPECT_EQ(stage.server.Requests("/item/use_consumable_item"), 0);

    // Two returns right after each other lead to one settlement in all; the return after another
    // minute asks for the second.
    stage.Suspend(1h);
    stage.Suspend(1s);
    stage.Run(1);
    EXPECT_EQ(stage.server.Requests("/game/energy/settle"), 1);
    stage.Suspend(1min);
    stage.Run(1);
    EXPECT_EQ(stage.server.Requests("/game/energy/settle"), 2);

    for (const int32_t inBag : {4, 2}) BagDataCache::Current().SetQty("09001", inBag);
    EXPECT_EQ(EnergyServiceAccessor::TryGetView()->UnlimitedTicketCount, 4);
}

TEST(Energy, ComesWhileThePlayerWaitsInTheTown) {
    GameStage stage;
    stage.server.Change(Rich, R"({"energy":{"value":5}})");
    stage.LogInAs(Rich);
    const std::string before = stage["energy/amount"].Text();
    stage.frameSeconds = 0.5;
    stage.Run(20 * 60);
    // Compares with the text from before the wait, so the test doesn't depend on how much energy
    // comes back in twenty minutes.
    EXPECT_NE(stage["energy/amount"].Text(), before);
}

TEST(Energy, TheGateComparesItWithTheCostOfTheScene) {
    PlayerStage stage;
    stage.Enter();
    // Until the profile has been fetched the gate can't decide.
    EXPECT_FALSE(MinigameEnergyGate::Check().Resolved);
    UserDataService& user = UserDataService::Current();
    ASSERT_TRUE(stage.Wait(user.RefreshProfile()));
    const auto check = [&](int32_t energy, bool isUnlimited) {
        user.UpdateEnergyView(energy, 30, -1, isUnlimited, 60);
        const MinigameEnergyCheck result = MinigameEnergyGate::Check();
        return std::pair(result.Enough, result.Required);
    };
    EXPECT_EQ(check(0, false), std::pair(false, 1));  // the login is no venue

    SceneDataService& scenes = SceneDataService::Current();
    scenes.RefreshFromServer();
    // Waits for a venue that costs more than 1, as 1 is what the gate asks for outside a venue and
    // the two could not be told apart.
    ASSERT_TRUE(stage.RunUntil([&] { return !scenes.Entries().empty() && scenes.Entries()[0].energyCost > 1; }));
    const SceneDataEntry venue = scenes.Entries()[0];
    // Each scene is built as an empty node, so the venue can be entered without its content.
    stage.App().scenes.source = [](const std::string&) { return [](Node&) {}; };
    stage.App().scenes.Load(venue.sceneName);
    stage.Run(1);
    // The limit itself is enough, one less is not. Unlimited energy passes even at 0, but the cost
    // is still reported.
    EXPECT_EQ(check(venue.energyCost, false), std::pair(true, venue.energyCost));
    EXPECT_EQ(check(venue.energyCost - 1, false), std::pair(false, venue.energyCost));
    EXPECT_EQ(check(0, true), std::pair(true, venue.energyCost));
}

TEST(Leaderboard, SaysWhenItCannotBeHadAndIsFetchedOnceASession) {
    PlayerStage stage;
    stage.Enter();
    RankDataService& rank = RankDataService::Current();
    stage.server.Refuse("/game/rank/list", "RankMessages.PLAYER_NOT_FOUND");
    EXPECT_FALSE(stage.Wait(rank.EnsureLoaded()));
    stage.SeeToast("排行榜获取失败");
    // A refused load is not remembered as done, so the next call asks again. The one after it
    // needs no request, which makes two with the refused one.
    EXPECT_TRUE(stage.Wait(rank.EnsureLoaded()) && stage.Wait(rank.EnsureLoaded()));
    EXPECT_EQ(stage.server.Requests("/game/rank/list"), 2);

    // The list rows begin at the fourth rank.
    const RankRowModel fourth = RankDataCache::Current().GetListRows().at(0);
    EXPECT_EQ(fourth.rankNo, 4);
    EXPECT_EQ(stage.Wait(rank.GetDetail(fourth.playerId)).data.value().nickname, fourth.nickname);
}

}  // namespace
}  // namespace MainGame
