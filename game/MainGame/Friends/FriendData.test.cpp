/*
 * Runs the friend service and its cache against a simulated server and checks what the player gets
 * to see. Each test enters an account, lets the roster load, then makes the server refuse, delay
 * or push something, and compares cache records, request counts, toasts or log lines. Simulated
 * time moves only through the stage, so a retry or a queued toast shows up after Run, Wait or
 * RunUntil. The service and cache references are bound once and stay in use when a test enters
 * another account.
 */
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Friends/FriendDataService.h"
#include "ReZazerove/Contracts/IModalGate.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "localserver/rules/Rules.h"

namespace MainGame {
namespace {

constexpr const char *RosterPath = "/game/friend/friend_downlines", *TreePath = "/game/friend/placement_tree";

struct Roster : testing::Test {
    Roster() { stage.Enter(Rich); }
    // Must stay the first member: it has to be built before the two references below, whose
    // Current() goes through the running application.
    PlayerStage stage;
    FriendDataService& service = FriendDataService::Current();
    FriendDataCache& cache = FriendDataCache::Current();
};

TEST_F(Roster, TheTreeIsFetchedOnlyOnceItIsAskedForAndFromThenOnAlways) {
    service.EnsureLoaded();
    service.EnsurePlacementLoaded();
    service.EnsurePlacementLoaded();
    stage.Run(6);
    // Three calls end in two roster fetches. The first fetch began without the tree, so one more
    // had to follow; asking for the tree twice added nothing.
    EXPECT_EQ(stage.server.Requests(RosterPath), 2);
    EXPECT_EQ(stage.server.Requests(TreePath), 1);
    ASSERT_FALSE(cache.PlacementLeft().empty());

    stage.server.Refuse(TreePath, "", {.status = 503});
    stage.server.Refuse("/game/friend/catalog", "", {.status = 503});
    // True although two of the three requests fail, because the downlines alone decide the result.
    // The old tree is kept, while the locked cards are rebuilt from an empty catalog and vanish
    // until the noted refetch brings them back.
    EXPECT_TRUE(stage.Wait(service.RefreshFromServer()));
    EXPECT_EQ(stage.server.Requests(TreePath), 2);
    EXPECT_FALSE(cache.PlacementLeft().empty());
    EXPECT_TRUE(cache.GetLocked().empty());
    stage.Run(Refetches::LongestSeconds + 1);
    EXPECT_FALSE(cache.GetLocked().empty()) << "the cards stay away";
}

TEST_F(Roster, AFailedFetchKeepsEverybodyAndSaysSo) {
    // None rather than 0: before the first load nobody can say how many there are.
    EXPECT_EQ(service.TryGetDownlineCount(), std::nullopt);
    ASSERT_TRUE(stage.Wait(service.EnsureLoaded()));
    const std::vector<FriendViewData> before = cache.GetAllForDisplay();
    stage.server.Refuse(RosterPath, "", {.status = 503});
    EXPECT_FALSE(stage.Wait(service.RefreshFromServer()));
    stage.SeeToast("获取朋友列表失败");
    EXPECT_EQ(cache.GetAllForDisplay(), before);
    // Compares addresses, not values: somebody who is no relation is looked up in the locked list
    // itself.
    EXPECT_EQ(service.TryGetFriendByCode(cache.GetLocked().front().friendId), &cache.GetLocked().front());

    // A hundred refusals outlast the run below, so each quiet retry in it fails too, and none of
    // them may raise the toast again.
    stage.server.Refuse(RosterPath, "", {.status = 503, .times = 100});
    stage.Run(300);
    EXPECT_GT(stage.server.Requests(RosterPath), 10);
    EXPECT_EQ(std::ranges::count(stage.Toasts(), "获取朋友列表失败"), 1)
        << "he has read it once, and asked for none since";
}

TEST_F(Roster, ComesAfterABadMomentToWhoWaitsForTheFirstOne) {
    stage.server.Refuse(RosterPath, "", {.status = 503, .times = 100});
    EXPECT_FALSE(stage.Wait(service.EnsureLoaded()));
    stage.server.ForgetTroubles();
    // Nobody calls the service after the trouble has passed, so the roster can only come from a
    // retry of its own.
    stage.Run(Refetches::LongestSeconds + 1);
    EXPECT_TRUE(cache.IsLoaded());
}

TEST_F(Roster, WhatSomebodyTestsIsKnownAlsoWhenTheCardsFail) {
    ASSERT_TRUE(stage.Wait(service.EnsureLoaded()));
    const FriendViewData before = cache.GetAll().back();
    ASSERT_FALSE(before.category.empty());
    // The category is read from the catalog. Without it, the fetch has to take over the one from
    // the record it is about to replace.
    stage.server.Refuse("/game/friend/catalog", "");
    ASSERT_TRUE(stage.Wait(service.RefreshFromServer()));
    EXPECT_EQ(cache.TryGet(before.relationId)->category, before.category);
}

TEST_F(Roster, GainsShowAtOnceButOnlyAfterTheVideo) {
    ASSERT_TRUE(stage.Wait(service.EnsureLoaded()));
    const FriendViewData member = cache.GetAllDownlines().front();
    // The same fact is sent twice. In the phase "video" it must leave the cache alone; with an
    // empty phase it adds 3 to iq and marks the cache as dirty.
    FriendTrainingCompletedFact fact{
        .trainingType = 1, .relationId = member.relationId, .gains = StatGains{.iq = 3}, .phase = "video"};
    PublishFact(fact);
    EXPECT_FALSE(cache.IsDirty());
    fact.phase = "";
    PublishFact(fact);
    EXPECT_EQ(cache.TryGet(member.relationId)->iq, member.iq + 3);
    EXPECT_TRUE(cache.IsDirty());
}

TEST_F(Roster, APromotionIsNotUndoneByARosterThatWasOnItsWay) {
    stage.Enter(Returning);
    ASSERT_TRUE(stage.Wait(service.EnsureLoaded()));
    const int32_t id = cache.TryGetByFriendCode("zsf")->relationId;
    stage.server.Delay(RosterPath, 2s);
    const Answer<bool> older = service.RefreshFromServer();
    // One frame lets the delayed request leave before the promotion starts, so its roster is older
    // than the new status.
    stage.Frame();
    ASSERT_TRUE(stage.Wait(service.Convert(id)));
    ASSERT_TRUE(stage.Wait(older));
    EXPECT_EQ(cache.TryGet(id)->status, RelationStatus::Customer);
}

TEST_F(Roster, WhoIsLostDoesNotComeBackWithARosterThatWasOnItsWay) {
    ASSERT_TRUE(stage.Wait(service.EnsureLoaded()));
    stage.server.Delay(RosterPath, 2s);
    const Answer<bool> older = service.RefreshFromServer();
    // The first request was the load, the second is the delayed one. Only after it has gone out is
    // the status changed on the server.
    ASSERT_TRUE(stage.RunUntil([&] { return stage.server.Requests(RosterPath) == 2; }));
    stage.server.Edit(stage.Number(), [](localserver::World& world, localserver::Player& player) {
        localserver::Relation& lost = localserver::Befriend(world, player, "zsf");
        lost.status = RelationStatus::Customer;
        // The push carries no status; the service itself must conclude that a downgraded relation
        // is now a customer.
        world.Tell(player, "FRIEND_DOWNGRADED", {{"relationId", lost.id}});
    });
    ASSERT_TRUE(stage.Wait(older));
    EXPECT_EQ(cache.TryGetByFriendCode("zsf")->status, RelationStatus::Customer);
}

TEST_F(Roster, NamesFollowTheLanguageWithoutAFetch) {
    ASSERT_TRUE(stage.Wait(service.EnsureLoaded()));
    // Copies, because the records are replaced on a change of language. The old names then serve
    // as the keys for the expected translations.
    const std::string met = cache.GetAll().front().displayName, locked = cache.GetLocked().front().displayName;
    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("en-US");
    EXPECT_TRUE(stage.RunUntil([&] { return cache.GetAll().front().displayName != met; }));
    EXPECT_EQ(cache.GetAll().front().displayName, GetText(met));
    EXPECT_EQ(cache.GetLocked().front().displayName, GetText(locked));
    EXPECT_EQ(stage.server.Requests(RosterPath), 1);
}

TEST_F(Roster, ACardThatStaysLockedSaysWhatIsMissing) {
    stage.Enter(Returning, R"({"bag":{"01201":99}})");
    const auto unlock = stage.Wait(service.UnlockByFragment("01201", 7));
    ASSERT_TRUE(!unlock && unlock.refusal);
    EXPECT_GT(unlock.refusal->requiredValue, unlock.refusal->currentValue);
    // A blank code is answered on the phone, before the roster or the server is asked.
    EXPECT_EQ(stage.Wait(service.UnlockByFragment(" ")).errorMessage, "碎片道具代码为空");
}

struct Gate : IModalGate {
    bool CanShowModal() const override { return isOpen; }
    // Opens first and signals second, so that a listener that asks CanShowModal at once gets true.
    // Closing is done by writing the field and signals nothing.
    void Open() { isOpen = true, ModalBecameAllowed(); }
    bool isOpen = true;
};

TEST_F(Roster, LostDownlinesAreToldOneByOneInTheTownWhileTheGateIsOpen) {
    Gate gate;
    ServiceContainer::Default().Register<IModalGate>(&gate);
    const auto lose = [](int32_t id) {
        PublishFact(FriendDowngradedFact{.relationId = id, .trigger = "death_weakness"});
    };
    const auto told = [&](std::string which = "") {
        // Counts the log lines for one relation, or for all of them if which is empty. The closing
        // bracket in "6）" keeps longer numbers from matching.
        return stage.log.Count(Severity::Info, "弹出虚弱失去下线 Toast（relationId=" + which);
    };
    // 25 relations, each lost twice. Repeats are told once and the five oldest fall out, which
    // leaves the 20 counted further down, beginning with 6.
    for (int32_t id = 1; id <= 25; ++id) lose(id), lose(id);
    stage.Run(1);
    EXPECT_EQ(told(), 0u);

    const Attention::Turn window = Attention::Current().Seize("a window that is no reason to wait");
    // Any scene name gets a builder that does nothing, which is enough to be in the town.
    stage.App().scenes.source = [](const std::string&) -> Scenes::Builder { return [](Node&) {}; };
    stage.App().scenes.Load("MainScene");
    stage.SeeToast(DownlineLossToasts::WeaknessLoseDownlineKey);
    EXPECT_EQ(told("6）"), 1u) << "the five oldest have been dropped";
    lose(6);  // too soon to be news
    stage.Run(4);
    gate.isOpen = false;
    stage.Run(10);
    // Both were told before the gate closed; ten more seconds behind it add none.
    EXPECT_EQ(told(), 2u);

    gate.Open();
    stage.Run(70);
    EXPECT_EQ(told(), 20u);

    gate.isOpen = false;
    lose(7), lose(8);
    gate.Open();
    stage.Enter(Returning);
    stage.Run(10);
    // The one line is from the first round. The second loss of 8 was still queued behind 7 when
    // the account changed.
    EXPECT_EQ(told("8）"), 1u) << "the next account hears nothing of it";
}

}  // namespace
}  // namespace MainGame
