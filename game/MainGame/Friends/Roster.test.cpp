/*
 * Pins down how a roster record is derived and cached. The first two tests work on plain values:
 * which metric counts for a status, and how a record is filled from the server's answer, then from
 * the catalog, then from its own code or id. The last one drives a cache through one sequence. Its
 * counts of changes and warnings run on from step to step, so a step that is moved or added shifts
 * the numbers after it.
 */
#include <gtest/gtest.h>

#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Friends/FriendViewDataFactory.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {
namespace {

using namespace FriendViewDataFactory;

TEST(FriendViewData, TheStatusDecidesWhichMetricCounts) {
    // Affection counts with the status that a record starts with. 150 of 100 is cut to 1, and the
    // trust of -3 plays no part yet.
    const FriendViewData met{.friendId = "zsf", .affection = 150, .trust = -3, .metricMax = 100, .isUnlocked = true};
    EXPECT_EQ(met.NormalizedMetric(), 1);
    EXPECT_FALSE(met.CanGift());

    // The same record as a customer is judged by its trust, and -3 is cut to 0.
    const FriendViewData customer = met.WithStatus(RelationStatus::Customer);
    EXPECT_EQ(customer.CurrentMetricLabel(), "信任度");
    EXPECT_EQ(customer.NormalizedMetric(), 0);
    // WithMetric writes only the metric of the present status: trust becomes 40 while the
    // affection stays 150. The 0 given as the maximum leaves the old 100 standing.
    const FriendViewData trusting = customer.WithMetric(40, 0);
    EXPECT_EQ(std::tuple(trusting.affection, trusting.trust, trusting.intimacy), std::tuple(150, 40, 0));
    EXPECT_EQ(trusting.metricMax, 100);
    EXPECT_TRUE(trusting.CanGift());

    // Now intimacy counts, and 20 of 80 make 0.25. The trust of 40 is kept from before.
    const FriendViewData downline = trusting.WithStatus(RelationStatus::Downline).WithMetric(20, 80);
    EXPECT_EQ(downline.trust, 40);
    EXPECT_EQ(downline.NormalizedMetric(), 0.25f);
}

TEST(FriendViewDataFactory, FallsBackFromTheServerOverTheCatalogToTheCode) {
    Application application;
    NpcCatalogConfigSO cast;
    NpcConfigSO& npc = cast.npcList.emplace_back();
    npc.identityCode = "zsf", npc.npcName = "Sam", npc.characterClass = CharacterClass::SR;
    struct Case {
        const char *code, *rarity, *name;
        CharacterClass expected;
    };
    // A rarity of the server beats the catalog's and is read in small letters too. One that can't
    // be read falls back to the catalog's SR. A code that the catalog lacks serves as the name,
    // and without a code the name is made from the id 7.
    for (const Case& each : {Case{"zsf", "ur", "Sam", CharacterClass::UR}, Case{"zsf", "?", "Sam", CharacterClass::SR},
                             Case{"new", "", "new", CharacterClass::None}, Case{"", "R", "朋友7", CharacterClass::R}}) {
        const FriendViewData record = ToViewData(
            {.friendId = "7", .friendCode = each.code, .friendRarity = each.rarity, .metricBase = 150}, &cast);
        EXPECT_EQ(record.displayName, each.name);
        EXPECT_EQ(record.rarity, each.expected);
        EXPECT_EQ(record.metricMax, 100);
    }

    // Number 3 is unlocked and so left out. Number 4 has no catalog to name it and is called after
    // its id.
    const auto locked = ToLocked({.items = {{.friendId = 3, .isUnlocked = true}, {.friendId = 4}}}, nullptr);
    ASSERT_EQ(locked.size(), 1u);
    EXPECT_EQ(locked[0], (FriendViewData{.displayName = "朋友4", .catalogFriendId = 4}));

    // A nickname goes before the real name, and that before the member's id, which gives m1, Lin
    // and Sun.
    const auto members = ToRealMembers({{.memberId = "m1"},
                                        {.memberId = "m2", .realName = "Lin", .playerData = PlacementPlayerData()},
                                        {.realName = "Lin", .playerData = PlacementPlayerData{.nickname = "Sun"}}});
    EXPECT_EQ(members[0].displayName + members[1].displayName + members[2].displayName, "m1LinSun");
    EXPECT_TRUE(!members[0].hasPlayerData && members[1].hasPlayerData);
}

TEST(FriendDataCache, ASnapshotKeepsFirstPlacesAndOldTotalsAndIsSilent) {
    Application application;
    LogCapture log;
    FriendDataCache cache;
    int changes = 0;
    cache.CacheUpdated.Add({&application, [&] { ++changes; }});

    cache.SetZoneAggregates(1, 2, 3, 4);
    // A total that is absent leaves the old one: the left stays 1 while the right goes from 2 to
    // 5.
    cache.SetZoneAggregates({}, 5, {}, {});
    // Relation 7 comes twice: it keeps its first place and takes the later trust of 2. Relation 0
    // is dropped, so two remain.
    cache.ReplaceAll(ToUnlocked({.leftSide = {{.relationId = 7, .trust = 1}},
                                 .rightSide = {{.relationId = 8}, {.relationId = 0}},
                                 .noSide = {{.relationId = 7, .trust = 2}}},
                                nullptr));
    ASSERT_EQ(cache.GetAll().size(), 2u);
    EXPECT_EQ(cache.GetAll()[0].trust, 2);
    EXPECT_EQ(cache.TryGetByFriendCode(""), nullptr);
    EXPECT_EQ(cache.LeftTotalPendingDCount(), 1);
    EXPECT_EQ(cache.RightTotalPendingDCount(), 5);
    // Nobody has the id 9, so nothing changes and no listener is told.
    cache.UpdateZone(9, RelationZone::Left);
    EXPECT_EQ(changes, 0);
    EXPECT_EQ(log.Count(Severity::Warning), 2u);

    cache.AddAttributes(8, 0.5f, 0, -1);
    EXPECT_EQ(cache.TryGet(8)->iq, 0.5f);
    // Clearing forgets the totals as well. With the attributes added before, it makes the two
    // changes.
    cache.Clear();
    EXPECT_EQ(cache.LeftTotalPendingDCount(), std::nullopt);
    EXPECT_EQ(changes, 2);
}

}  // namespace
}  // namespace MainGame
