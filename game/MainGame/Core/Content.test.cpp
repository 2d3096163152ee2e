/*
 * Logs stock accounts in on a GameStage and reads the shipped tables, catalogs, prefabs and texts
 * through the services that the screens use. Each test builds its own stage, which must be up and
 * logged in before a service or catalog is asked. Loading goes on in the background, so a test
 * first asks for the data, then lets the stage run in Await until it is there, and only then
 * compares. Where complaints matter, a LogCapture opened beforehand collects the log lines to be
 * judged.
 */
#include "GameServerApi/GameServerApiHub.h"
#include "GameStage/GameStage.h"
#include "MainGame/Achievements/AchievementConfigService.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Bag/ItemLists.h"
#include "MainGame/Chat/ChatContentConfigService.h"
#include "MainGame/Common/People/CharacterResourceRegistry.h"
#include "MainGame/Core/Assets/ScreenAssetLoaders.h"
#include "MainGame/Core/Tables/DessertShopConfigService.h"
#include "MainGame/Equipment/EquipConfigService.h"
#include "MainGame/Fashion/FashionConfigService.h"
#include "MainGame/Leaderboard/RankDataService.h"
#include "MainGame/Map/SceneCatalogSO.h"
#include "MainGame/Map/StageConfigService.h"
#include "MainGame/Profile/AvatarFrameConfigSO.h"
#include "MainGame/Profile/IdentityConfigService.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Tasks/TaskTemplateConfigService.h"
#include "MainGame/Training/TrainVideoCatalogService.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "localserver/State.h"

// The game's own tables and catalogs, as the running game reads them. That their ids fit is checked by the content
// build.
namespace MainGame {
namespace {

TEST(ShippedContent, TablesLoadWithoutAComplaintAndFollowTheLanguage) {
    GameStage stage({.language = "en-US"});
    stage.LogInAs(Rich);
    // Opened after the login, so that only what is logged from the table loading on counts against
    // the tables.
    const LogCapture log;
    for (TableService* table : std::initializer_list<TableService*>{
             &AchievementConfigService::Current(), &ChatContentConfigService::Current(),
             &DessertShopConfigService::Current(), &EquipConfigService::Current(), &FashionConfigService::Current(),
             &IdentityConfigService::Current(), &RankLevelConfig::Current(), &StageConfigService::Current(),
             &StoryTriggerConfigService::Current(), &TaskTemplateConfigService::Current(),
             &TrainVideoCatalogService::Current(), &TrainVideoConfigService::Current()}) {
        // EnsureLoaded only sets the loading going; the rows may be read once IsLoaded holds.
        table->EnsureLoaded();
        stage.Await("a table", [table] { return table->IsLoaded(); });
    }
    for (const AchievementTemplate& entry : AchievementConfigService::Current().All())
        EXPECT_TRUE(AchievementConfigService::Current().ParseReward(entry)) << entry.code;
    const auto tasks = GameServerApiHub::CreateFromContainer().task;
    std::string firstTask;
    // The coroutine outlives this statement, but the lambda does not: what it needs comes in as
    // parameters, which its frame keeps, and not as captures. `firstTask` has to stay alive until
    // the wait below is over.
    Application::Current().Start([](auto tasks, std::string* name) -> Task {
        *name = (co_await tasks.GetTaskList()).data.value().dailyTasks.at(0).taskName;
    }(tasks, &firstTask));
    stage.Await("the tasks", [&] { return !firstTask.empty(); });
    // The name comes from the server in the language of the stage, with its placeholder still
    // unfilled.
    EXPECT_EQ(firstTask, "Chat with {{target}} friends");
    EXPECT_TRUE(ConfigRegistry::Get<SceneCatalogSO>(SceneCatalogSO::ResourcesPath));
    EXPECT_TRUE(ConfigRegistry::Get<GetRareItemTableSO>(GetRareItemTableSO::ResourcesPath));
    EXPECT_TRUE(BagHiddenItems::IsHidden("03303"));
    EXPECT_EQ(ItemCatalog::GetIcon("03302"), "items/coin");
    // Counted before the language changes, so whatever the switch logs is not held against the
    // tables.
    EXPECT_EQ(log.Count(Severity::Warning) + log.Count(Severity::Error), 0u);

    // Reads both texts anew at each call, one from the item catalog and one from a table. So the
    // wait below sees the switch without any table being loaded again by hand.
    const auto texts = [] {
        return ItemCatalog::GetName("03302", "") + ", " +
               EquipConfigService::Current().TryGetEquipInfo(1, 1, 1)->BonusLines.at(0);
    };
    EXPECT_EQ(texts(), "Coins, Max life +10 min");
    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("zh-HK");
    stage.Await("the other language", [&] { return texts() == "金幣, 生命上限 +10分鐘"; });
}

TEST(ShippedContent, EverythingThatTheCatalogsNameCanBeBuilt) {
    GameStage stage;
    stage.LogInAs(Rich);
    // Holds what is loaded until the test ends, since the catalogs are still read after later
    // loads.
    HeldAssets held;
    const auto load = [&]<class T>(const AssetReference<T>& reference) {
        const AssetHandle<T> handle = held.Load<T>(reference.key);
        // Waits under the asset's own key, so that a wait that fails names the asset.
        stage.Await(reference.key, [&] { return handle.Succeeded(); });
        return handle.Result();
    };
    // The type travels as an empty argument, because a lambda's template parameter is awkward to
    // name in a call.
    const auto catalog = [&]<class T>(std::type_identity<T>) { return load(AssetReference<T>{T::Address}); };

    // A set, so that a part named by several catalogs is built once, and all the empty references
    // fall together into the single one erased below.
    std::set<AssetReference<Template>> parts;
    for (const auto& player : ServiceContainer::Find<CharacterManagerSO>()->characterConfigList)
        parts.insert({player.skeletalPrefabReference, player.suitVariantConfig->skeletalPrefabReference});
    for (const auto& npc : ServiceContainer::Find<NpcCatalogConfigSO>()->npcList)
        parts.insert({npc.skeletalPrefabReference, npc.scenePrefabReference});
    for (const auto& outfit : catalog(std::type_identity<FashionVideosSO>())->fashionVideos)
        parts.insert({outfit.reference});
    for (const auto& table : catalog(std::type_identity<StageElementPrefabSO>())->prefabs) parts.insert(table.prefab);
    for (const auto& box : catalog(std::type_identity<MELevelBoxesSO>())->assetReferences) parts.insert(box);
    for (const auto& view : catalog(std::type_identity<MainSceneBgsSO>())->mainSceneBgs) parts.insert(view);
    for (const auto& frame : ConfigRegistry::Get<AvatarFrameConfigSO>(AvatarFrameConfigSO::ResourcesPath)->entries)
        parts.insert(frame.framePrefabRef);
    parts.erase(AssetReference<Template>());  // the flying horse has a portrait only

    // The parent is inactive, so the parts are built without being shown.
    Node& hidden = Application::Current().world.Scene().AddChild("parts", Node::Shape::Rectangle);
    hidden.SetActive(false);
    // Covers the loading and building of the parts and the lookups after them, but not the
    // catalogs already loaded above.
    const LogCapture log;
    for (const auto& part : parts) Destroy(load(part)->Instantiate(hidden));
    EXPECT_TRUE(load(*catalog(std::type_identity<EquipAndFashionGuideVideosSO>())->TryResolveVideoReference(0)));
    EXPECT_NE(catalog(std::type_identity<EquipIconsSO>())->GetSprite("old-coat"), "");
    EXPECT_NE(catalog(std::type_identity<FashionIconsSO>())->GetSprite("sea-man"), "");
    EXPECT_TRUE(load(catalog(std::type_identity<StageBgSO>())->Get("stage_1")));
    EXPECT_EQ(catalog(std::type_identity<EquipFramesSO>())->equipFrames.size(), 11u);
    for (const auto& line : log.Lines()) EXPECT_LT(line.severity, Severity::Warning) << line.text;
}

TEST(ShippedContent, APlayerWearsTheSuitWhileTheLifeTimerRuns) {
    GameStage stage;
    stage.LogInAs(Rich);
    const auto* registry = ServiceContainer::Find<CharacterResourceRegistry>();
    const auto* own = ServiceContainer::Find<CharacterManagerSO>()->TryGetCharacterByIdentityCode("2002");
    UserData profile;
    EXPECT_EQ(registry->GetResidentAvatar(PlayerSkinResolver::Resolve(own, &profile))->name, "avatars/founder-woman");
    // The same profile with only the expiry set, so the changed avatar can come from nothing else.
    profile.LifeExpireAt = "2030-01-01T00:00:00Z";
    EXPECT_EQ(registry->GetResidentAvatar(PlayerSkinResolver::Resolve(own, &profile))->name,
              "avatars/suited/founder-woman");
    EXPECT_TRUE(registry->TryGetResidentFallbackFrame());
}

// Else he is taught by somebody of his own name.
TEST(ShippedContent, NoPlayerIsCalledLikeSomebodyOfTheTown) {
    GameStage stage;
    stage.LogInAs(Rich);
    RankDataService::Current().EnsureLoaded();
    stage.Await("the others", [] { return !RankDataCache::Current().Rows().empty(); });
    std::set<std::string> players;
    for (const RankRowModel& row : RankDataCache::Current().Rows()) players.insert(row.nickname);
    // Edit serves only to read here: the stock accounts are added in case the leaderboard does not
    // list them.
    for (const char* phone : {Newcomer, Beginner, Apprentice, Returning, Rich})
        stage.server.Edit(phone, [&](auto&, auto& player) { players.insert(player.nickname); });
    for (const auto& npc : ServiceContainer::Find<NpcCatalogConfigSO>()->npcList)
        EXPECT_FALSE(players.contains(npc.npcName)) << npc.npcName;
}

TEST(ShippedContent, AnUpgradeIsPaidFromTheProfileOrFromTheBag) {
    GameStage stage;
    stage.LogInAs(Returning);
    UserDataService::Current().RefreshProfile();
    BagDataService::Current().EnsureLoaded();
    // The client's balance must match what the server holds. It must also be above 0, or an item
    // missing on both sides would pass as 0 == 0.
    for (const char* item : {"03301", "03302", "02101"})
        stage.Await(item, [&] {
            return EquipConfigService::GetConsumeBalance(item) == stage.Owned(item) && stage.Owned(item) > 0;
        });
}

TEST(ShippedContent, TheSettingsGoRoundTheMusic) {
    GameStage stage;
    stage.LogInAs(Rich).Open("SettingPanel");
    // Five taps over four tracks: the last must come round to "cafe" again.
    for (const std::string track : {"cafe", "evening", "puzzle", "town", "cafe"}) {
        // A new capture for each tap, opened before it: otherwise the second "cafe" would find the
        // line of the first and the count would be 2.
        const LogCapture log;
        stage.Tap("换一首");
        stage.Await(track, [&] { return log.Count(Severity::Info, "开始播放 BGM '" + track + "'") == 1; });
    }
}

}  // namespace
}  // namespace MainGame
