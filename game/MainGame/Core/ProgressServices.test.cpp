/*
 * Runs the scene, stage, shop, archive, friend, dispatch, equipment and fashion services against a
 * simulated server and checks what they keep, report or repeat when answers fail, come late or get
 * lost. The fixture logs in as Rich before each test. A test then typically arms a trouble for one
 * path, calls a service and lets the stage run until the answer is there. Troubles must be armed
 * before the call that is to meet them, since counted refusals are used up by the requests that
 * follow. Outcomes are read from cached entries, toasts, published facts and the server's request
 * counts.
 */
#include "MainGame/Archive/ArchivesDataService.h"
#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Equipment/EquipDataService.h"
#include "MainGame/Fashion/FashionDataService.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Map/StageDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Shop/ShopDataService.h"
#include "MainGame/Team/DispatchDataService.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "assets/Catalog.h"
#include "localserver/rules/Rules.h"

// What the small services do beyond the troubles that all commands go through.
namespace MainGame {
namespace {

struct Services : testing::Test {
    Services() { stage.Enter(Rich); }
    // How many refusals make a fetch fail depends on the service: the scene list survives one
    // because it is tried twice, whereas the shop and video lists fail on the first.
    void Break(const char* path, int times = 1) { stage.server.Refuse(path, "", {.status = 503, .times = times}); }
    PlayerStage stage;
};

TEST_F(Services, SceneListsAreTriedTwiceAndAFailureLocksOnlyWhatIsNotOpenYet) {
    SceneDataService& scenes = SceneDataService::Current();
    Break("/game/scene/list");
    // Not awaited yet, so the next call meets a fetch under way and shares it. The 2 requests
    // counted are the refused one and its repeat; a separate fetch would have added a third.
    const Answer<bool> first = scenes.RefreshFromServer();
    EXPECT_TRUE(stage.Wait(scenes.RefreshFromServer()) && first.Value());
    EXPECT_EQ(stage.server.Requests("/game/scene/list"), 2);
    // The reference is held through a failed refresh and a change of account, so it relies on
    // entries being updated in place and not replaced.
    const SceneDataEntry& cafe = *scenes.TryGetBySceneName("咖啡厅");
    EXPECT_TRUE(cafe.isUnlocked && cafe.canUnlock && cafe.accessStateValid);

    // Two refusals use up both tries. A scene that is already open stays open, while the right to
    // unlock is withdrawn because it can no longer be vouched for.
    Break("/game/scene/list", 2);
    EXPECT_FALSE(stage.Wait(scenes.RefreshFromServer()));
    EXPECT_TRUE(cafe.isUnlocked && !cafe.canUnlock && !cafe.accessStateValid);
    stage.Enter(Returning);
    EXPECT_TRUE(!cafe.isUnlocked && cafe.energyCost > 0);
}

TEST_F(Services, AnOlderFetchDoesNotUndoAnAdvanceAndANewLevelBringsItsTables) {
    StageDataService& service = StageDataService::Current();
    const std::optional<StageProgressModel>& progress = StageDataCache::Current().Progress();
    // Without pushes, the progress checked below has to come from the answers to requests.
    stage.server.LosePushes(true);
    ASSERT_TRUE(stage.Wait(service.RefreshProgress()));
    // The fetch leaves first and is answered last: sent at 0 s and held for 3 s, while the advance
    // starts after 1 s. Its late answer must not put the count of recruited people back.
    stage.server.Delay("/game/stage/progress", 3s);
    const Answer<bool> older = service.RefreshProgress();
    stage.Run(1);
    ASSERT_TRUE(stage.Wait(service.Advance()));
    EXPECT_TRUE(stage.Wait(older));
    stage.Run(3);
    EXPECT_EQ(progress->recruitedPeople, 1);

    while (progress->currentLevel == 1) ASSERT_TRUE(stage.Wait(service.Advance()));
    stage.Run(1);
    EXPECT_EQ(progress->availableTables, 2);

    // With none of item 03302 left the server refuses the advance. Only the start of the toast is
    // compared, as the reason follows it.
    stage.server.Change(stage.Number(), R"({"bag":{"03302":0}})");
    EXPECT_FALSE(stage.Wait(service.Advance()));
    EXPECT_TRUE(stage.Toast().starts_with("推进失败: "));
}

TEST_F(Services, ShopAndArchiveComplainOnlyWhileTheyHaveNothingToShow) {
    struct Case {
        CachedDataService& service;
        const char *path, *toast;
    };
    for (const Case& each : {Case{ShopDataService::Current(), "/shop/items", "获取商品列表失败"},
                             Case{ArchivesDataService::Current(), "/game/training/videos", "获取培训视频失败"}}) {
        // In the first round the failure meets an empty cache and raises the toast. The second
        // round fails after a successful load and must stay silent, which is why the count below
        // is exactly 1.
        for (int round = 0; round < 2; ++round) {
            Break(each.path);
            EXPECT_FALSE(stage.Wait(each.service.RefreshFromServer()));
            EXPECT_TRUE(stage.Wait(each.service.RefreshFromServer()));
        }
        EXPECT_EQ(std::ranges::count(stage.Toasts(), each.toast), 1);
    }
}

TEST_F(Services, APurchaseTellsTheBalanceInTheCurrencyThatPaid) {
    ShopDataService& shop = ShopDataService::Current();
    ASSERT_TRUE(stage.Wait(shop.EnsureLoaded()));
    std::string told;
    SignalBus::Subscribe<GoldBalanceChangedFact>(
        {&stage.App(), [&](const auto& fact) { told += fmt::format("gold {}, ", *fact.balanceAfter); }});
    SignalBus::Subscribe<CoinBalanceChangedFact>(
        {&stage.App(), [&](const auto& fact) { told += fmt::format("coin {}, ", *fact.balanceAfter); }});
    SignalBus::Subscribe<InventoryChangedFact>(
        {&stage.App(),
         [&](const auto& fact) { told += fmt::format("bag {}={}, ", fact.itemCode, fact.quantity.value_or(-1)); }});

    // Gold is told in whole numbers, so 1234.9 becomes 1234, while coins keep their fraction. A
    // negative balance or an unknown currency tells no balance at all. Each purchase ends with a
    // bag fact that has neither item nor quantity, printed as "bag =-1".
    const std::pair<PurchaseResultModel, const char*> cases[] = {
        {{.currencyType = "gold_wealth", .balanceAfter = 1234.9}, "gold 1234, bag =-1, "},
        {{.itemCode = "02101", .balanceAfter = 7.5}, "coin 7.5, bag =-1, "},  // as the offer says
        {{.payType = "item", .exchangeItemCode = "03304", .balanceAfter = 3}, "bag 03304=3, bag =-1, "},
        {{.currencyType = "coin", .balanceAfter = -1}, "bag =-1, "},
        {{.currencyType = "shells", .balanceAfter = 5}, "bag =-1, "}};
    for (const auto& [result, expected] : cases) {
        told.clear();
        // Nothing runs between this call and the comparison, so the facts have to be published
        // before it returns.
        shop.PurchaseCompleted(result, "");
        EXPECT_EQ(told, expected);
    }

    stage.server.Change(stage.Number(), R"({"bag":{"03304":0}})");
    const auto refused = stage.Wait(shop.Purchase("01201"));
    // Must be an ASSERT: the next line dereferences the refusal, which is empty when a request
    // fails for another reason.
    ASSERT_TRUE(!refused && refused.refusal);
    EXPECT_EQ(refused.refusal->reason, "insufficient_exchange_item");
}

TEST_F(Services, AGiftThatHasArrivedIsKnownAlthoughTheBagWasFilledMeanwhile) {
    stage.server.Edit(stage.Number(),
                      [](auto& world, auto& player) { localserver::Befriend(world, player, "zsf").metric = 0; });
    FriendDataService& friends = FriendDataService::Current();
    ASSERT_TRUE(stage.Wait(friends.EnsureLoaded()));
    const char* path = "/game/friend/gift/send";
    // The gift reaches the server but its answer is lost, so the sender has to find out by other
    // means whether it was delivered.
    stage.server.Cut(path);
    stage.server.Refuse("/game/friend/friend_downlines", "", {.status = 503, .times = 2});
    const auto gift = friends.SendGift(friends.TryGetFriendByCode("zsf")->relationId, "02101", 1);
    ASSERT_TRUE(stage.RunUntil([&] { return stage.server.Requests(path) == 1; }));
    // Changed only after the request has been counted. From here on the number in the bag says
    // nothing about whether one piece was given away.
    stage.server.Change(stage.Number(), R"({"bag":{"02101":5000}})");
    EXPECT_TRUE(stage.Wait(gift.truth));
}

// Others fill the bag and please him too, and the bag may be older than the gift before.
TEST_F(Services, AGiftInDoubtIsKnownByWhatItAloneHasChanged) {
    stage.server.Edit(stage.Number(),
                      [](auto& world, auto& player) { localserver::Befriend(world, player, "zsf").metric = 0; });
    FriendDataService& friends = FriendDataService::Current();
    ASSERT_TRUE(stage.Wait(friends.EnsureLoaded()));
    const int32_t receiver = friends.TryGetFriendByCode("zsf")->relationId;
    const std::string path = "/game/friend/gift/send", lattes = R"({"bag":{"02101":)";
    const auto give = [&](const char* item) { return friends.SendGift(receiver, item, 1); };
    // Sets the count on the server to an absolute number; it does not add to it.
    const auto hold = [&](int64_t count) {
        stage.server.Change(stage.Number(), lattes + std::to_string(count) + "}}");
    };
    // `arrives` picks the trouble, a lost answer or a refusal, and is also the truth expected at
    // the end. `before` runs ahead of the gift, `meanwhile` while it is in doubt. The first case
    // reads the owned count when this table is built, so it has to stay ahead of the cases that
    // give lattes away.
    const struct {
        const char* what;
        bool arrives;
        std::function<void()> before, meanwhile;
    } cases[] = {
        {"as many are bought", true, [] {}, [&, owned = stage.Owned("02101")] { hold(owned); }},
        {"an answer pleases him, and is in doubt for longer", false, [] {},
         [&] {
             DailyChatService& chats = DailyChatService::Current();
             const ChatTopicModel topic = stage.Wait(chats.GetChatTopic(receiver)).data.value().topic;
             // The chat's own answer is lost too, so two changes concerning the same friend are in
             // doubt at once.
             stage.server.Cut("/game/friend/{relationId}/chat");
             Break("/game/friend/chat/topic", 4);
             chats.Chat(receiver, topic.topicId, topic.choices.at(0));
         }},
        {"another is to follow it", false, [] {}, [&] { EXPECT_FALSE(stage.Wait(give("02102"))) << "one at a time"; }},
        {"the one before is not out of the bag yet", false, [&] { EXPECT_TRUE(stage.Wait(give("02101"))); }, [] {}},
        {"nor can the bag be fetched", false,
         [&] {
             // The client's bag stays as it was before the first gift. When it drops by one later,
             // that piece belongs to the first gift and must not be credited to the second.
             Break("/item/get_inventory", 2);
             EXPECT_TRUE(stage.Wait(give("02101")));
         },
         [] {}},
    };
    for (const auto& [what, arrives, before, meanwhile] : cases) {
        SCOPED_TRACE(what);
        before();
        // Counted after `before`, which may have sent a gift of its own; otherwise the wait below
        // would end on that earlier request.
        const int asked = stage.server.Requests(path);
        arrives ? stage.server.Cut(path) : Break(path.c_str());
        Break("/game/friend/friend_downlines", 2);
        const auto gift = give("02101");
        ASSERT_TRUE(stage.RunUntil([&] { return stage.server.Requests(path) > asked; }));
        meanwhile();
        EXPECT_EQ(static_cast<bool>(stage.Wait(gift.truth)), arrives);
        // The cases share one player and one set of services, so what is left of this one gets
        // time to settle.
        stage.Run(3);
    }
}

TEST_F(Services, ADispatchCountsDownFromItsArrival) {
    DispatchDataService& service = DispatchDataService::Current();
    const int32_t member = *stage.Account()["relations"].AsList()->at(1)["id"].To<int32_t>();
    ASSERT_TRUE(stage.Wait(service.StartDispatch(std::to_string(member), 3600)));
    ASSERT_TRUE(stage.Wait(service.AwaitAuthoritative(true)));
    const int32_t left = service.GetRemainingSeconds(service.TryGetActiveDispatch(member));
    // Leaves room for the 30 seconds below, so that the countdown cannot reach its end during the
    // test.
    ASSERT_GT(left, 60);
    stage.Run(30);
    // One second of tolerance, as whole seconds are compared: with 3600 left before, 3569 to 3571
    // pass.
    EXPECT_NEAR(service.GetRemainingSeconds(service.TryGetActiveDispatch(member)), left - 30, 1);
}

TEST_F(Services, GearSaysItsFailuresItselfAndTheOutfitIsKeptAtHandUntilTheAccountGoes) {
    EXPECT_FALSE(stage.Wait(EquipDataService::Current().Upgrade(7)));
    stage.SeeToast("slot 必须为 1~6");
    EXPECT_FALSE(stage.Wait(FashionDataService::Current().ChangeFashion(-1)));
    stage.SeeToast("fashionId 必须 >= 0");

    stage.Enter(Returning);
    // Looks into the catalog's loads and not at the service, so it shows whether the asset itself
    // is still held.
    const auto isHeld = [&] { return stage.App().Service<Catalog>().Loads().contains("FashionVideosSO"); };
    ASSERT_TRUE(stage.Wait(UserProfileRefresher::Refresh()));
    ASSERT_TRUE(stage.Wait(FashionDataService::Current().EnsureLoaded()));
    EXPECT_TRUE(stage.RunUntil(isHeld));
    stage.Run(2);
    EXPECT_EQ(stage.log.Count(Severity::Warning, "[FashionDataService] 预载"), 0u);
    // Changing the account must release the asset at once; no time passes before the check.
    stage.Enter(Rich);
    EXPECT_FALSE(isHeld());
}

}  // namespace
}  // namespace MainGame
