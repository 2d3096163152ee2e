/*
 * Puts small hand-written XML tables on a stage, loads them through the table services and checks
 * what those answer, including for rows that are doubled, incomplete or unreadable. The first
 * cases cover what the services share: one read for many callers, the file that goes before the
 * catalog, the retry after a failure and waits with a limit. The later ones go through single
 * tables, and through the laying of table texts over models from the server. Many of them count
 * log lines, since a fault in a row shows there while the load goes on.
 */
#include <gmock/gmock.h>

#include "MainGame/Achievements/AchievementConfigService.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Bag/ItemDataConfig.h"
#include "MainGame/Bag/ItemUseRouteCatalog.h"
#include "MainGame/Chat/ChatContentConfigService.h"
#include "MainGame/Core/PackageStage.test.h"
#include "MainGame/Core/Tables/DessertShopConfigService.h"
#include "MainGame/Equipment/EquipConfigService.h"
#include "MainGame/Fashion/FashionConfigService.h"
#include "MainGame/Leaderboard/RankMockData.h"
#include "MainGame/Map/StageConfigService.h"
#include "MainGame/Profile/IdentityConfigService.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Tasks/TaskTemplateConfigService.h"
#include "MainGame/Training/TrainVideoCatalogService.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "ServerConnection/Session/Installation.h"
#include "tour/ScratchFolder.h"

namespace MainGame {
namespace {
using testing::ElementsAre;

struct Tables : PackageStage {
    // The extension is part of the address. The counters in `reads` have keys with one more behind
    // it, which is why the checks below append ".xml" again.
    static std::string Address(const std::string& table) { return "Assets/DataConfig/output_client/" + table + ".xml"; }
    static std::string Section(const std::string& name, const std::string& rows) {
        return Format("<{0}>{1}</{0}>", name, rows);
    }
    void PutTable(const std::string& table, const std::string& sections) {
        Put("text", Address(table), "<data>" + sections + "</data>");
    }

    // Returns the service whether or not the load went well, so a case about failure looks at
    // IsLoaded. Calling it again for one service retries a failed load; after a good one
    // EnsureLoaded returns at once and the new text is not read.
    template <class Service>
    Service& Load(const std::string& table, const std::string& sections) {
        PutTable(table, sections);
        Service::Current().EnsureLoaded();
        // The load goes on over several steps of the stage; without this the service would be
        // returned before it has its records.
        Settle();
        return Service::Current();
    }
};

// Copies one member out of each row, in the order of the rows, so that a whole list can be
// compared in one line. The rows need an index operator, as the element type is taken from
// rows[0].
template <class Rows, class Field>
auto Each(const Rows& rows, Field field) {
    std::vector<std::remove_cvref_t<decltype(rows[0].*field)>> values;
    for (const auto& row : rows) values.push_back(row.*field);
    return values;
}

// ---- What all have in common

TEST_F(Tables, AreReadOnceForAllWhoWaitAndAreStillThere) {
    PutTable("ItemData", Section("ItemData", "<info ItemCode='03301' ItemName='财富'/>"));
    std::string order;
    auto& items = ItemDataConfig::Current();
    const auto ask = [&](Object& asker, const char* name) {
        // Each answer adds its name and a sign, so the string shows who was told, in which order
        // and with what outcome.
        items.EnsureLoaded({&asker, [&order, name](bool good) { order += name + std::string(good ? "+" : "-"); }});
    };
    ask(owner, "a");
    // The listener that throws stands between two others: "b" must still hear the outcome after
    // it.
    items.EnsureLoaded({&owner, [](bool) { throw std::runtime_error("a broken screen"); }});
    // This asker dies at the end of the statement, before the load is done, and its name must not
    // turn up in the order.
    ask(*std::make_unique<Object>(), "gone");
    ask(owner, "b");
    EXPECT_EQ(order, "");
    Settle();
    // The table is there by now, so this answer comes inside the call, with no Settle after it.
    ask(owner, "c");
    EXPECT_EQ(order, "a+b+c+");
    // Five requests, of which four came before the table was there, make one read.
    EXPECT_EQ(reads["text/" + Address("ItemData") + ".xml"], 1);
}

// Both places hold item 03301 under different names, so the name tells which was read. The file
// for the ranks breaks off inside its first tag, which must lead to one warning and then to one
// read of the catalog.
TEST_F(Tables, ACopyInTheDataFolderGoesFirstUnlessItIsBroken) {
    const Tour::ScratchFolder folder;
    // Has to be in place before the first Load, because EnsureLoaded looks for the file before it
    // starts a load.
    Files& disk = *(Installation::Current().files = std::make_shared<Files>(folder.path.string()));
    disk.Write("DataConfig/output_client/ItemData.xml",
               "<data><ItemData><info ItemCode='03301' ItemName='disk'/></ItemData></data>");
    disk.Write("DataConfig/output_client/RankLevels.xml", "<data");
    const auto& items =
        Load<ItemDataConfig>("ItemData", Section("ItemData", "<info ItemCode='03301' ItemName='catalog'/>"));
    EXPECT_EQ(items.TryGetItemName(3301), "disk");
    EXPECT_EQ(items.TryGetDescription(3301), std::nullopt);
    Load<RankLevelConfig>("RankLevels", "");
    EXPECT_EQ(Warnings("磁盘读取 output_client/RankLevels.xml 失败"), 1u);
    EXPECT_EQ(reads["text/" + Address("RankLevels") + ".xml"], 1);
}

TEST_F(Tables, AreTriedAgainAfterAFailure) {
    // The section is never closed, so the document cannot be parsed. Until a good one arrives,
    // GetName gives back the name that the caller passed along.
    Load<ItemDataConfig>("ItemData", "<ItemData>");
    EXPECT_EQ(Errors("解析配置文件失败"), 1u);
    EXPECT_EQ(ItemCatalog::GetName("03301", "宝物"), "宝物");
    Load<ItemDataConfig>("ItemData", Section("ItemData", "<info ItemCode='03301' ItemName='财富'/>"));
    EXPECT_EQ(ItemCatalog::GetName("03301", "宝物"), "财富");

    // Of the two tables in the warning only EquipType has been put. The second call adds Equips,
    // and EquipType is still on the stage from the first.
    EXPECT_FALSE(Load<EquipConfigService>("EquipType", "").IsLoaded());
    EXPECT_EQ(Warnings("[EquipConfigService] 配置加载失败（EquipType.xml 或 Equips.xml 为空），下次 EnsureLoaded 重试"),
              1u);
    EXPECT_TRUE(Load<EquipConfigService>("Equips", "").IsLoaded());  // the other two may be missing
}

// Turns a wait with a result into a plain task that the stage can start. The optional stays empty
// while the wait goes on, which keeps "not finished" apart from "failed". The caller's variable
// has to outlive the task.
Task Wait(TaskOf<bool> wait, std::optional<bool>* outcome) {
    *outcome = co_await std::move(wait);
}

TEST_F(Tables, AWaitEndsWithItsTimeOrWithTheLoad) {
    PutTable("TaskTemplates", Section("TaskTemplates", "<info TemplateID='1'/>"));
    auto& tasks = TaskTemplateConfigService::Current();
    std::optional<bool> hasty, patient, inVain;
    // With a limit of 0 the wait ends inside Start: `hasty` is false before any Settle, while the
    // load it began runs on.
    stage.application.Start(Wait(tasks.WaitLoaded(0), &hasty));
    EXPECT_EQ(hasty, false);
    EXPECT_EQ(Warnings("等待配置加载超时（0s）"), 1u);
    EXPECT_TRUE(tasks.IsLoading());
    // Joins the load that the hasty wait has begun, and gets true from it once the stage settles.
    stage.application.Start(Wait(tasks.WaitLoaded(3), &patient));
    // No table has been put for this service, so its wait ends with false instead of hanging.
    stage.application.Start(Wait(StageConfigService::Current().WaitLoaded(), &inVain));
    Settle();
    EXPECT_EQ(patient, true);
    EXPECT_EQ(inVain, false);
}

// ---- Items

TEST_F(Tables, ItemsAreReadWithTheirOddities) {
    // Four rows make two records: one has no ItemCode, and the second 02201 replaces the first.
    // The spaces around 03301 do no harm, and it is found by the number 3301 as well.
    Load<ItemDataConfig>(
        "ItemData",
        Section(
            "ItemData",
            "<info ItemCode=' 03301 ' ItemID='x' ItemName='财富' About='很多钱' ShowInShop='1'/><info ItemName='无名'/>"
            "<info ItemCode='02201' ItemName='旧'/><info ItemCode='02201' ShowInShop=' 1'/>"));
    EXPECT_EQ(log.Count(Severity::Info, "道具数据表就绪: 2 条，跳过无 ItemCode 行 1 条"), 1u);
    EXPECT_EQ(log.Count(Severity::Warning, "ItemCode=02201 重复配置"), 1u);
    const auto* wealth = ItemDataConfig::Current().TryGet(3301);
    ASSERT_NE(wealth, nullptr);
    EXPECT_TRUE(wealth->showInShop);
    // The flag ' 1' with its space does not count as set, whereas the code asked for here may have
    // spaces around it.
    EXPECT_FALSE(ItemDataConfig::Current().TryGetByCode(" 02201 ")->showInShop);
    EXPECT_EQ(ItemCatalog::ComposeMessage("03301", "", ""), "财富\n很多钱");
    // The row that won has no name, so the passed one is used; the passed description is left out
    // all the same. An unknown code with nothing passed, as in the next line, shows itself.
    EXPECT_EQ(ItemCatalog::ComposeMessage("02201", "手账", "一本书"), "手账");
    EXPECT_EQ(ItemCatalog::ComposeMessage("99999", "", ""), "99999");
}

// U+F900 lies outside the main block of ideographs and still counts. Katakana, bopomofo,
// full-width punctuation and placeholders do not.
TEST_F(Tables, TextsWithIdeographsAreTranslated) {
    for (const auto& [text, expected] :
         {std::pair{"一", true}, {"\uF900", true}, {"カタカナ", false}, {"ㄅ，！", false}, {"+{0}%", false}})
        EXPECT_EQ(DataManager::ContainsChinese(text), expected) << text;
}

TEST_F(Tables, TheCodeSaysHowAnItemIsUsed) {
    using Route = ItemUseRouteCatalog::UseRoute;
    const struct {
        int type;
        const char* code;
        Route route;
        // How many warnings the log holds after this row, not how many the row causes. The first
        // row brings it to 1, its repetition leaves it there, and 02401 with type 1 brings it to
        // 2.
        int warnings;
    } cases[] = {{2, "01101", Route::Capsule, 1},
                 {2, "01101", Route::Capsule, 1},
                 {0, "02155", Route::Gift, 1},
                 {1, "03302", Route::None, 1},
                 {1, "02201", Route::TrainingMaterial, 1},
                 {7, "03304", Route::ExchangeTicket, 1},
                 {1, "02401", Route::DrawTicket, 2},
                 {1, "", Route::None, 2}};
    for (const auto& [type, code, route, warnings] : cases) {
        // The code decides and the type is only compared with it: 01101 stays a Capsule under type
        // 2, at the price of a warning. An empty code gives None without one.
        EXPECT_EQ(ItemUseRouteCatalog::Resolve(type, code), route) << code;
        EXPECT_EQ(log.Count(Severity::Warning, "不一致"), static_cast<size_t>(warnings)) << code;
    }
}

// ---- The player

TEST_F(Tables, InactiveIdentitiesAreKnownButNotOffered) {
    // Four rows, of which two are offered. "old" lacks Is_active but can be looked up, and the
    // last row has no code. Is_active='2' counts as active.
    const auto& identities = Load<IdentityConfigService>(
        "IdentityConfigs",
        Section("game_identity_config",
                "<info Identity_code='b' Identity_id='2' Is_active='1' Sort_order='1'/><info Identity_code=' old ' "
                "Skill_name='旧'/>"
                "<info Identity_code='a' Identity_id='1' Is_active='2' Sort_order='1'/><info Is_active='1'/>"));
    // Both have Sort_order 1, and "a" comes first although its row stands behind that of "b".
    EXPECT_THAT(Each(identities.All(), &IdentitySkillConfig::code), ElementsAre("a", "b"));
    EXPECT_EQ(identities.ResolveSkillName(identities.TryGet("old  ")), "旧");
    EXPECT_EQ(identities.TryGet(" "), nullptr);
}

// The rows are uneven on purpose: Coat exists plain and as Coat_Female, its IDs leave out 3, and
// the types 2 and 7 name the same section.
TEST_F(Tables, EquipmentShowsItsLevelAndItsBonuses) {
    PutTable("EquipType", Section("EquipType",
                                  "<info Type='1' TypeName='Coat' Name=' 外套'/><info Type='2' TypeName='Tool'/>"
                                  "<info Type='7' TypeName='Tool'/>"));
    PutTable("EquipUpgradeComsume",
             Section("EquipUpgradeComsume",
                     "<info Level='1' Comsume='03301|20|x'/><info Level='2' Comsume='02301|3'/><info Level='3' "
                     "Comsume='03301|0'/><info Level='4' Comsume='03301'/>"));
    PutTable("EquipLevels",
             Section("EquipLevels",
                     "<info Level='0' Name_Female='朴素'/><info Level='1' Name_Male='帅' Name_Female='美'/>"));
    const auto& equipment =
        Load<EquipConfigService>("Equips", Section("Coat", "<info ID='1' Name='不用'/>") +
                                               Section("Coat_Female",
                                                       "<info ID='1' Name='旧'/><info ID='2' Name='新' Intimacy='x' "
                                                       "ReduceTime='5' Power='0'/><info ID='4' Name='好'/>") +
                                               Section("Tool", "<info ID='1' ReduceTime='5'/>"));

    EXPECT_EQ(equipment.GetTypeName(1), "外套");
    // The highest ID is 4 and levels count from 0, hence 3. Type 7 has no levels, although the
    // section it names has a row.
    EXPECT_EQ(equipment.GetMaxLevel(1, 1), 3);
    EXPECT_EQ(equipment.GetMaxLevel(7, 1), -1);
    const auto nameAt = [&](int32_t level) {
        return equipment.TryGetEquipInfo(1, level, 1).value_or(EquipConfigInfo{.Name = "-"}).Name;
    };
    // Level n is the row with ID n + 1: 0 gives 旧, 1 gives 新, 3 gives 好. Level 2 falls into the
    // gap and -1 lies below the range, so both give "-", while INT_MAX is held at the top level.
    EXPECT_EQ(nameAt(-1) + nameAt(0) + nameAt(1) + nameAt(2) + nameAt(3) + nameAt(INT_MAX), "-旧新-好好");
    // Power='0' still makes a line, but Intimacy='x' makes none. The same ReduceTime of 5 is a
    // percentage for type 1 and minutes for type 2.
    EXPECT_THAT(equipment.TryGetEquipInfo(1, 1, 2)->BonusLines, ElementsAre("体力上限 +0分钟", "派遣时间 -5%"));
    EXPECT_THAT(equipment.TryGetEquipInfo(2, 0, 2)->BonusLines, ElementsAre("培训时长 -5分钟"));

    // The cost counts item 03301 only: level 1 reads 20 from '03301|20|x' and ignores the third
    // part, while level 2 asks for another item and costs 0.
    EXPECT_EQ(equipment.GetUpgradeCost(1), 20);
    EXPECT_EQ(equipment.GetUpgradeCost(2), 0);
    EXPECT_EQ(equipment.TryGetUpgradeConsume(2)->ItemCode, "02301");
    // Level 3 has an amount of 0 and level 4 has none; neither counts as something to consume.
    EXPECT_FALSE(equipment.TryGetUpgradeConsume(3) || equipment.TryGetUpgradeConsume(4));
    EXPECT_EQ(equipment.TryGetLevelInfo(0)->Name + equipment.TryGetLevelInfo(1, 0)->Name, "朴素美");
}

TEST_F(Tables, AnOutfitHasAssetsForEachKindOfWearer) {
    const auto& outfits = Load<FashionConfigService>(
        "Fashions",
        Section("Fashions",
                "<info ID='5' NameColor='f008' Skeletal_Male='1001|a&amp; 1234567 | b &amp;1001|c&amp;|d&amp;e' "
                "Video_Female_2='film'/>"
                "<info ID='2' NameColor='blue' Icon_Male='00000000001|own'/><info ID='-1'/><info ID='x'/>"));
    // The IDs come out in ascending order, without the negative and the unreadable one.
    EXPECT_THAT(outfits.GetAllFashionIds(), ElementsAre(2, 5));

    const FashionConfigInfo suit = *outfits.TryGetFashionInfo(5, 1);
    // Each digit of the short form is doubled: f008 becomes ff, 00, 00 and 88, the last being the
    // opacity.
    EXPECT_EQ(suit.NameColor, Color::Hex(0xFF0000, 0x88));
    // The list splits at "&" and each part at "|", with spaces cut off. The first entry for 1001
    // wins, so it gives "a" and not "c"; 1234567 gives "b", and 2001 has no entry and adds
    // nothing.
    EXPECT_EQ(suit.GetSkeletalName("1001") + suit.GetSkeletalName("1234567") + suit.GetSkeletalName("2001", "", true),
              "ab");
    EXPECT_TRUE(suit.IsWearableBy(""));
    EXPECT_FALSE(suit.HasVideo());
    // Video_Female_2 has no key in front, so it serves whatever name is asked for, but just for
    // the 2 in TryGetFashionInfo. The suit for 1 has no video.
    EXPECT_EQ(outfits.TryGetFashionInfo(5, 2)->GetVideoName("any"), "film");

    const FashionConfigInfo reserved = *outfits.TryGetFashionInfo(2, 1);
    EXPECT_FALSE(reserved.NameColor);
    EXPECT_EQ(Warnings("NameColor 解析失败: ID=2, value=blue"), 1u);
    EXPECT_TRUE(reserved.IsWearableBy("00000000001"));
    // The icon is keyed to 00000000001, which reserves the outfit for that wearer. The keys 1001
    // and 1234567 of outfit 5 reserve nothing: even an empty name may wear it.
    EXPECT_FALSE(reserved.IsWearableBy("00000000002") || reserved.IsWearableBy(""));
    EXPECT_EQ(reserved.GetIconName("1001", "00000000002"), "");
    // With the last argument set, the reserved icon is given out even for somebody who cannot wear
    // the outfit.
    EXPECT_EQ(reserved.GetIconName("1001", "00000000002", true), "own");
}

TEST_F(Tables, RanksGoBetweenCodesLevelsAndTitles) {
    // These two lines run before the table is loaded: there is a maximum level already, and the
    // mock player can be asked for but has no equipment on.
    EXPECT_EQ(RankLevelConfig::Current().MaxLevel(), 18);
    EXPECT_EQ(RankMockData::TryGetDetail(RankMockData::GetTop3()[0].playerId)->equipment->equippedSlots, 0);
    const auto& ranks = Load<RankLevelConfig>(
        "RankLevels", Section("RankLevels",
                              "<info Code='dc' WorldLevel='7' Name_Female='女爵'/><info Code='A5' "
                              "WorldLevel='5'/><info Code='B5' WorldLevel='5' Name_Male='乙'/>"
                              "<info Code='X' WorldLevel='x'/><info WorldLevel='9'/>"));
    // Codes are stored in capitals, so "dc" is listed as DC. X has no readable level and drops
    // out, and so does the row without a code, which is why the maximum is 7 and not 9.
    EXPECT_THAT(ranks.AllRankCodes(), ElementsAre("A5", "B5", "DC"));
    EXPECT_EQ(ranks.MaxLevel(), 7);
    // A5 and B5 share level 5, and the later row answers for it.
    EXPECT_EQ(ranks.GetRankCode(5), "B5");
    EXPECT_EQ(ranks.GetLevel("X"), RankLevelConfig::UnknownLevel);
    EXPECT_EQ(ranks.GetLevelNameOrRaw(" Dc", 1), "女爵");
    // A5 is found, as the title key below shows, but has no name, so the caller's text comes back
    // unchanged, with its small letter and its space.
    EXPECT_EQ(ranks.GetLevelNameOrRaw("a5 ", 1), "a5 ");
    EXPECT_EQ(ranks.TryGetTitleKey("A5"), "rank.level5");
    // Sorted, without doubles, and without the empty and the unreadable part.
    EXPECT_THAT(RankLevelConfig::ParseLevels("5,3, 5,,x"), ElementsAre(3, 5));
    // The text spells the lowest int32_t, and still UnknownLevel is not found in it.
    EXPECT_FALSE(RankLevelConfig::ContainsLevel("-2147483648", RankLevelConfig::UnknownLevel));

    const RankDetailModel best = *RankMockData::TryGetDetail(RankMockData::GetTop3()[0].playerId);
    // The total of 42 is six times the 7 of the sixth slot, and 7 is also the maximum of the ranks
    // loaded above.
    EXPECT_EQ(std::tuple(best.rankNo, best.fashion->fashionId, best.equipment->slot6, best.equipment->totalLevel),
              std::tuple(1, 8, 7, 42));
    EXPECT_EQ(RankMockData::GetListRows().back().rankNo, 40);
}

// ---- What is laid over the server's answers

TEST_F(Tables, AchievementsAreLaidOutByTheTableWithTheServersProgress) {
    const auto& table = Load<AchievementConfigService>(
        "Achievements",
        Section(
            "game_achievement_templates",
            "<info Achievement_id='1' Achievement_code='late' Series='s' Sort_order='2' Active='1' Reward_config='{'/>"
            "<info Achievement_id='2' Achievement_code='second' Series='t' Sort_order='1' Tier='3' Active='1'/>"
            R"(<info Achievement_id='3' Achievement_code='first' Achievement_name='头' Series='s' Sort_order='1' Tier='2' Active='1' Reward_config='{"rewards":[{"quantity":7}]}'/>)"
            "<info Achievement_id='4' Achievement_code='hidden' Series='s'/><info Series='s' Active='1'/>"));
    // Each entry stands for one way of matching: 3 by its id despite another code, 4 for a row
    // that is not active, 50 for one that the table does not know, 77 by its code despite another
    // id.
    const AchievementListModel sent{{{"x",
                                      "",
                                      {{.achievementId = 3, .code = "renamed", .status = 1, .currentProgress = 9},
                                       {.achievementId = 4},
                                       {.achievementId = 50, .code = "new", .series = "s"},
                                       {.achievementId = 77, .code = "late"}}}}};
    AchievementListModel list;
    // Both rounds start from a fresh copy of what was sent, so the second shows that the warning
    // about id 50 is not repeated.
    for (int round = 0; round < 2; ++round) EXPECT_TRUE(table.ApplyList(list = sent));
    ASSERT_THAT(Each(list.series, &AchievementSeriesModel::series), ElementsAre("s", "t"));
    const auto& items = list.series[0].achievements;
    EXPECT_THAT(Each(items, &AchievementItemModel::code), ElementsAre("first", "late", "new"));
    // The ids are the server's: "late" keeps 77 although the table says 1. The unknown 50 goes to
    // the end of its series, and 4 is gone.
    EXPECT_THAT(Each(items, &AchievementItemModel::achievementId), ElementsAre(3, 77, 50));
    EXPECT_EQ(std::tuple(items[0].name, items[0].status, items[0].currentProgress), std::tuple("头", 1, 9));
    EXPECT_EQ(items[0].rewardConfig.rewards.at(0).quantity, 7);
    EXPECT_EQ(Warnings("表中无该成就（id=50, code=new）"), 1u);
    EXPECT_EQ(Warnings("跳过 code/id 都缺失的行: <info Series"), 1u);

    AchievementItemModel item{.code = "late", .rewardConfig = {.rewards = {{.quantity = 1}}}};
    EXPECT_TRUE(table.ApplyContent(item));
    // This item came without an id and takes the one from the table.
    EXPECT_EQ(item.achievementId, 1);
    EXPECT_EQ(item.rewardConfig.rewards.size(), 1u);  // the table's cannot be read
}

TEST_F(Tables, ATaskTakesItsTextsAndRewardsButKeepsTheServersNumbers) {
    // The fields set here are the ones the server has sent. Nothing is loaded yet, so the first
    // ApplyContent has to refuse.
    GameTaskItemModel task{.templateId = 1, .taskName = "server", .description = "kept", .sortOrder = 2};
    EXPECT_FALSE(TaskTemplateConfigService::Current().ApplyContent(task));
    const auto& tasks = Load<TaskTemplateConfigService>(
        "TaskTemplates",
        Section(
            "TaskTemplates",
            "<info TemplateID='1' TaskName='被覆盖'/><info TemplateID='0' TaskName='零'/><info TaskName='无'/>"
            R"(<info TemplateID='1' TaskName='赢 {{target}} 局' SortOrder='5' TargetValue='3' TriggerEventTypes='["won"]' RewardConfig='{"rewards":[{"quantity":8}]}'/>)"
            "<info TemplateID='2' RewardConfig='null' TriggerEventTypes='won' TaskCategory='main'/>"));
    EXPECT_EQ(Warnings("TemplateID=1 重复（后者覆盖前者），请核对表"), 1u);
    EXPECT_TRUE(tasks.ApplyContent(task));
    // The name comes from the later row, and the description stays because the table has none. The
    // sort order remains 2 against the table's 5, while the target, which the server left out,
    // becomes 3.
    EXPECT_EQ(std::tuple(task.taskName, task.description, task.sortOrder, task.targetValue),
              std::tuple("赢 {{target}} 局", "kept", 2, 3));
    EXPECT_THAT(task.triggerEventTypes, ElementsAre("won"));

    task.templateId = 2;
    task.triggerEventTypes.clear();
    EXPECT_TRUE(tasks.ApplyContent(task));
    // Still the 8 from template 1, since a null reward leaves the task's own in place.
    EXPECT_EQ(task.rewardConfig.rewards.at(0).quantity, 8);
    EXPECT_EQ(task.taskCategory, "main");
    EXPECT_EQ(Warnings("解析失败"), 1u);  // of the events; null is no fault

    task.templateId = 0;
    // The row with TemplateID 0 is not kept, so both calls fail, and the two together leave one
    // warning.
    EXPECT_FALSE(tasks.ApplyContent(task) || tasks.ApplyContent(task));
    EXPECT_EQ(Warnings("表中无该任务（templateId=0"), 1u);
}

TEST_F(Tables, AChatsAnswersAreMatchedByIdNotByPosition) {
    const auto& chat = Load<ChatContentConfigService>(
        "ChatData", Section("ChatTopics", "<info TopicID='1' Dialogue='问'/>") +
                        Section("ChatChoices",
                                "<info ChoiceID='11' TopicID='1' SortOrder='2' ChoiceText='甲' Reply='好'/><info "
                                "ChoiceID='12' TopicID='1' SortOrder='1' ChoiceText='乙'/>"
                                "<info ChoiceID='13' TopicID='9'/><info ChoiceID='14' TopicID='0'/>"));
    // Ordered by SortOrder and not by row, so 12 comes before 11.
    EXPECT_THAT(Each(chat.TryGetChoices(1), &ChatChoiceConfig::choiceId), ElementsAre(12, 11));
    EXPECT_EQ(Warnings("孤儿 TopicID=9（题干表无该题，1 条"), 1u);

    // The server lists choice 12 first and 11 second, and 99 is not in the table. Position 2 was
    // chosen, so the chosen text and the reply must come from 11.
    AnsweredChatTopicModel answered{.topic = {1, "", "q", {{1, 12, "a", "r"}, {2, 11, "b", "s"}, {3, 99, "c", "t"}}},
                                    .chosenPosition = 2,
                                    .result = FriendChatResult{.reply = "s"}};
    // The second round works on the result of the first and must change nothing and warn no more.
    for (int round = 0; round < 2; ++round) chat.Enrich(answered);
    EXPECT_THAT(Each(answered.topic.choices, &ChatChoiceModel::choiceText), ElementsAre("乙", "甲", "c"));
    // Choice 12 has no reply in the table and keeps the server's "r"; 11 gets 好; 99 stays as it
    // was sent.
    EXPECT_THAT(Each(answered.topic.choices, &ChatChoiceModel::reply), ElementsAre("r", "好", "t"));
    EXPECT_EQ(answered.topic.dialogue + answered.chosenText + answered.result->reply, "问甲好");
    EXPECT_EQ(Warnings("表中无 choiceId=99 的选项（topicId=1）"), 1u);
    EXPECT_EQ(chat.ResolveDialogue(2, "server"), "server");
}

// ---- Places and lessons

TEST_F(Tables, TheDessertShopReadsItsFiguresWithGoodWill) {
    auto& shop = DessertShopConfigService::Current();
    // Asked twice before the load, which gives two empty names but one warning.
    EXPECT_EQ(shop.GetProductName("01") + shop.GetProductName("01"), "");
    EXPECT_EQ(Warnings("配置尚未加载完成就取值"), 1u);
    Load<DessertShopConfigService>(
        "DessertShopConfigs",
        Section("ManagementTools",
                "<info ToolCode='1' BatchQuantity='6'/><info ToolCode='2' BatchQuantity='6' MaxStock='20'/>") +
            Section(
                "ManagementProducts",
                "<info ProductCode='01' BonusPercent='1,5'/><info ProductCode='01' BonusPercent='1.25e1'/><info/>") +
            Section("ManagementExpansionLevels",
                    "<info Level='3'/><info Level='1' BonusPercent='5'/><info Level='0'/>"));
    // The tables below leave this section out. That is logged as an error, and the rest can be
    // asked all the same.
    EXPECT_EQ(Errors("未找到 ManagementScenes 节（检查 XML 结构）"), 1u);
    // Tool 1 has no MaxStock, and its BatchQuantity of 6 stands in.
    EXPECT_EQ(std::pair(shop.GetMaxStock("1"), shop.GetMaxStock("2")), std::pair(6, 20));
    // The list keeps both rows of product 01 while the look-up takes the later one. '1,5' with its
    // comma reads as 0, and '1.25e1' as 12.5.
    EXPECT_THAT(Each(shop.Products(), &DessertShopProductConfig::bonusPercent), ElementsAre(0, 12.5));
    EXPECT_EQ(shop.GetProductBonusPercent("01"), 12.5);
    EXPECT_THAT(Each(shop.ExpansionLevels(), &DessertShopExpansionConfig::level), ElementsAre(1, 3));
    // Level 1 gives 5, and level 4, which is not in the table, adds 0.
    EXPECT_EQ(shop.GetExpansionBonusPercent(1) + shop.GetExpansionBonusPercent(4), 5);
    EXPECT_EQ(shop.TryGetTool("9"), nullptr);
    EXPECT_EQ(Errors("[DessertShopConfigService] 表中无 ToolCode=9 的工具"), 1u);
}

TEST_F(Tables, FaultyLevelsOfTheStageAreReportedAndKept) {
    const auto& levels = Load<StageConfigService>(
        "StageConfigs", Section("StageScenes", "<info SceneCode='cafe' EnergyCost='5'/>") +
                            Section("StageLevels",
                                    "<info Level='3' Tables='1'/><info Level='3' Tables='2'/><info Level='1' "
                                    "Tables='x'/><info Tables='1'/>"));
    // Both rows for level 3 stay in the list, and the later answers the look-up with 2 tables.
    // Just the row without a level is dropped.
    EXPECT_THAT(Each(levels.Levels(), &StageLevelConfig::level), ElementsAre(1, 3, 3));
    EXPECT_EQ(levels.TryGetLevel(levels.MaxLevel())->tables, 2);
    // The unreadable 'x' becomes 0 and is reported, yet level 1 is in the list above.
    EXPECT_EQ(Errors("Level=1 的 Tables=0 非法"), 1u);
    EXPECT_EQ(levels.TryGetScene("cafe")->energyCost, 5);
    EXPECT_FALSE(levels.TryGetLevel(2));
    EXPECT_EQ(Errors("表中无 Level=2 的关卡配置"), 1u);
}

TEST_F(Tables, LessonsThatAreOffTheListStillHaveTheirFilms) {
    const auto& catalog = Load<TrainVideoCatalogService>(
        "TrainVideos", Section("TrainTopics",
                               "<info TopicID='7' SortOrder='1' IsActive='-2'/><info TopicID='3' SortOrder='1' "
                               "IsActive='yes'/><info TopicID='4' IsActive='0'/>") +
                           Section("StoryTriggerData",
                                   "<info VideoID='1' TopicID='3' IsActive='0' VideoName='旧_课_一'/><info VideoID='2' "
                                   "TopicID='3' IsActive='1' VideoName='甲_乙_丙'/>"
                                   "<info VideoID='39' TopicID='3' IsActive='1' VideoName='丁_'/><info VideoID='5' "
                                   "TopicID='4' IsActive='1'/>"));
    // Topics 7 and 3 share a sort order, so the smaller id comes first. IsActive='yes' is reported
    // as an error but keeps its topic, and '0' takes topic 4 off.
    EXPECT_THAT(Each(catalog.Topics(), &TrainCatalogTopic::topicId), ElementsAre(3, 7));
    // The part before the first underscore is cut off, so 甲_乙_丙 becomes 乙_丙. 丁_ has nothing behind
    // it and stays whole.
    EXPECT_THAT(Each(catalog.GetVideos(3), &TrainCatalogVideo::titleKey), ElementsAre("乙_丙", "丁_"));
    // The rows give videos no order of their own; 39 is the second active one of its topic.
    EXPECT_EQ(catalog.TryGetVideo(39)->sortOrder, 2);
    EXPECT_EQ(Errors("TrainTopics 有 1 条 IsActive 未下发/异常"), 1u);
    EXPECT_EQ(log.Count(Severity::Info, "主题 2 个（下线 1）/ 视频 2 条（下线 1，主题无效 1）"), 1u);

    auto& films = TrainVideoConfigService::Current();
    films.EnsureLoaded();  // the file is at hand
    // Video 1 is not active and the catalog leaves it out, but its film is still found, with
    // spaces for the underscores.
    EXPECT_EQ(films.TryResolveVideoAddress(1), "旧 课 一");
    EXPECT_EQ(films.TryResolveVideoAddress(39), "产品 第3集");
    EXPECT_FALSE(films.TryResolveVideoAddress(5) || films.TryResolveCoverAddress(1) || films.TryResolveVideoAddress(6));
}

// The table can be read, but its one topic is switched off, and that alone makes the load count as
// failed.
TEST_F(Tables, WithoutATopicThereAreNoLessons) {
    EXPECT_FALSE(
        Load<TrainVideoCatalogService>("TrainVideos", Section("TrainTopics", "<info TopicID='1' IsActive='0'/>"))
            .IsLoaded());
}

// Four states face three thresholds, with a blank second entry in each list and an 'x' for a
// number. Both results have two entries, so that one index serves for both.
TEST_F(Tables, AStorysStagesAndThresholdsStayInStep) {
    const auto& stories = Load<StoryTriggerConfigService>(
        "StoryTriggerData", Section("StoryTriggerData",
                                    "<info StoryID='9' StoryName='旧'/><info StoryID='x'/><info StoryID='2'/><info "
                                    "StoryID='9' State='朋友||下线 |路人' Affection='x||30'/>"));
    EXPECT_THAT(stories.GetAllStoryTriggerIds(), ElementsAre(2, 9));
    EXPECT_THAT(stories.TryGetStoryTriggerInfo(9)->stages, ElementsAre(0, 2));
    EXPECT_THAT(stories.TryGetStoryTriggerInfo(9)->stageAffection, ElementsAre(0, 30));
    // StoryID 9 is there twice and the later row wins, here without the warning that other tables
    // give.
    EXPECT_EQ(Warnings("[StoryTriggerConfigService]"), 0u);
}

}  // namespace
}  // namespace MainGame
