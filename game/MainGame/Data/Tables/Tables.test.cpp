/*
 * Tests the item table from file to lookup, and the helpers that work on its texts and codes. The
 * fixture serves an index and one XML table out of a map in memory; loading is started with
 * EnsureLoaded and finishes while the stage runs. The tests then look at entries, callbacks, the
 * number of reads and the captured log. The last two need no table at all.
 */
#include <gtest/gtest.h>

#include <pugixml.hpp>

#include "MainGame/Data/Tables/DataManager.h"
#include "MainGame/Data/Tables/ItemCatalog.h"
#include "MainGame/Data/Tables/ItemDataConfig.h"
#include "assets/Assets.h"
#include "core/Log.h"
#include "uitesting/InterfaceStage.h"

namespace MainGame {
namespace {

struct Tables : testing::Test {
    LogCapture log;
    std::map<std::string, std::string> files;
    int reads = 0;
    // Declared last and so destroyed first: the reader given to Assets holds `this` and uses
    // `files` and `reads`, which must still be there.
    Stage stage;

    void Open(const std::string& items) {
        files["items"] = items;
        files["index.xml"] =
            R"(<package><text name="Assets/DataConfig/output_client/ItemData.xml" file="items"/></package>)";
        // The reader looks into `files` at each call, so a test can change a table after Open
        // without opening again.
        stage.application.Service<Assets>().Open(
            stage.application, [this](const std::string& name) -> std::optional<std::string> {
                reads += name == "items";
                const auto file = files.find(name);
                return file == files.end() ? std::nullopt : std::optional(file->second);
            });
    }
    static std::string Items(const std::string& rows) { return "<data><ItemData>" + rows + "</ItemData></data>"; }
};

TEST_F(Tables, AreReadOnceForAllWhoWait) {
    Open(Items("<info ItemCode='03301' ItemName='财富'/>"));
    std::string order;
    auto& items = ItemDataConfig::Current();
    for (const char* name : {"a", "b"})
        items.EnsureLoaded({&items, [&order, name](bool good) { order += name + std::string(good ? "+" : "-"); }});
    // The first two callers are told only once the stage has run, in the order they asked. The
    // third comes when the table is there and is told within the call.
    EXPECT_EQ(order, "");
    stage.Run(0.2);
    items.EnsureLoaded({&items, [&order](bool good) { order += good ? "c+" : "c-"; }});
    EXPECT_EQ(order, "a+b+c+");
    EXPECT_EQ(reads, 1);
}

TEST_F(Tables, AreTriedAgainAfterAFailure) {
    // The tags are left open, so the file cannot be parsed. Until a later EnsureLoaded succeeds,
    // GetName gives back the fallback name it was handed.
    Open("<data><ItemData>");
    auto& items = ItemDataConfig::Current();
    items.EnsureLoaded();
    stage.Run(0.2);
    EXPECT_FALSE(items.IsLoaded());
    EXPECT_EQ(log.Count(Severity::Error, "解析配置文件失败"), 1u);
    EXPECT_EQ(ItemCatalog::GetName("03301", "宝物"), "宝物");
    files["items"] = Items("<info ItemCode='03301' ItemName='财富'/>");
    items.EnsureLoaded();
    stage.Run(0.2);
    EXPECT_EQ(ItemCatalog::GetName("03301", "宝物"), "财富");
}

TEST_F(Tables, ItemsAreReadWithTheirOddities) {
    Open(Items(
        "<info ItemCode=' 03301 ' ItemID='x' ItemName='财富' About='很多钱' ShowInShop='1'/><info ItemName='无名'/>"
        "<info ItemCode='02201' ItemName='旧'/><info ItemCode='02201' ShowInShop=' 1'/>"));
    ItemDataConfig::Current().EnsureLoaded();
    stage.Run(0.2);
    // Of four rows one has no code and two share 02201, which leaves two entries and one skipped
    // row.
    EXPECT_EQ(log.Count(Severity::Info, "道具数据表就绪: 2 条，跳过无 ItemCode 行 1 条"), 1u);
    EXPECT_EQ(log.Count(Severity::Warning, "ItemCode=02201 重复配置"), 1u);
    const auto* wealth = ItemDataConfig::Current().TryGet(3301);
    ASSERT_NE(wealth, nullptr);
    EXPECT_TRUE(wealth->showInShop);
    // The second 02201 row has won, and its " 1" is not "1".
    EXPECT_FALSE(ItemDataConfig::Current().TryGetByCode(" 02201 ")->showInShop);
    EXPECT_EQ(ItemCatalog::ComposeMessage("03301", "", ""), "财富\n很多钱");
    // The winning row has no name either, so the name passed in is used. The description passed in
    // is not.
    EXPECT_EQ(ItemCatalog::ComposeMessage("02201", "手账", "一本书"), "手账");
    EXPECT_EQ(ItemCatalog::ComposeMessage("99999", "", ""), "99999");
}

// Kana, bopomofo, full-width punctuation and placeholders do not count as Chinese; a compatibility
// ideograph such as U+F900 does.
TEST_F(Tables, TextsWithIdeographsAreTranslated) {
    for (const auto& [text, expected] :
         {std::pair{"一", true}, {"\uF900", true}, {"カタカナ", false}, {"ㄅ，！", false}, {"+{0}%", false}})
        EXPECT_EQ(DataManager::ContainsChinese(text), expected) << text;
}

TEST_F(Tables, TheCodeSaysHowAnItemIsUsed) {
    using Route = ItemUseRouteCatalog::UseRoute;
    // `warnings` is the running total in the log, not the number for one row, so the order of the
    // rows matters. The second row repeats the mismatch of the first and adds nothing; the next
    // new one, type 1 with 02401, brings the total to 2.
    const struct {
        int type;
        const char* code;
        Route route;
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
        EXPECT_EQ(ItemUseRouteCatalog::Resolve(type, code), route) << code;
        EXPECT_EQ(log.Count(Severity::Warning, "不一致"), static_cast<size_t>(warnings)) << code;
    }
}

}  // namespace
}  // namespace MainGame
