/*
 * Loads tables from a folder and checks what their cells give and what is told when they are
 * wrong. One half writes a tiny shop into a folder of its own, spoils it one place at a time and
 * reads the mistakes back as a text; the other half copies the tables that the game ships with,
 * spoils those in turn and puts each file back before the next. Each case makes a new Tables,
 * because the checking happens in its constructor, which throws TableMistakes. The shipped tables
 * are found by a relative path, so the tests have to run where `content` lies.
 */
#include "tables/Tables.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstring>
#include <fstream>

namespace localserver {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

// A shop whose tables have one of everything.
class TablesTest : public testing::Test {
protected:
    // The description tables.xml is laid beside the folder `tables` and not in it, as `content`
    // has it, too. The `never` rule is about coins: the row at 400 is paid with an item and
    // passes, while the one paid with coins at 30 would fail from 100 on.
    TablesTest() {
        Put("tables.xml", R"(<tables>
            <form name="colour" like="#[0-9A-F]{6}">a colour such as #FFC93F</form>
            <file name="ItemData.xml"><ItemData ItemCode="text unique"/></file>
            <file name="server/Shop.xml">
                <Offers ID="1.. counts" ItemCode="ItemData.ItemCode" Price="1..500" Pay="coin|item" Color="colour maybe" Left="0.. maybe" Off="number maybe"/>
                <Days Rewards="amounts"/><Tasks Reward="rewards" Events="events"/><More like="Days" rows="maybe"/>
                <never at="//Offers/info[@Pay='coin' and @Price > 99]">too dear for coins</never>
            </file></tables>)");
        Put("tables/ItemData.xml",
            R"(<data><ItemData><info ItemCode="tea"/><info ItemCode="cake"/></ItemData></data>)");
        Put("tables/server/Shop.xml", Shop);
    }
    ~TablesTest() override { fs::remove_all(folder); }

    void Put(const fs::path& file, const std::string& text) {
        fs::create_directories((folder / file).parent_path());
        std::ofstream(folder / file) << text;
    }
    // Spoils the first place where `right` stands, starting from the good Shop each time, so that
    // cases do not add up. `right` has to occur in it, or the replacement throws. The spoilt file
    // stays on disk afterwards; an empty result means that the tables were read without a mistake.
    std::string MistakesWith(const std::string& right, const std::string& wrong) {
        std::string text = Shop;
        text.replace(text.find(right), right.size(), wrong);
        Put("tables/server/Shop.xml", text);
        try {
            const Tables tables(folder / "tables");
            return "";
        } catch (const TableMistakes& mistakes) {
            return mistakes.what();
        }
    }

    const std::string Shop = R"(<data>
<Offers>
<info ID="1" ItemCode="tea" Price="30" Pay="coin" Color="#FFC93F"/>
<info ID="2" ItemCode="cake" Price="400" Pay="item" Off="12.5"/>
</Offers>
<Days><info Rewards="tea|2&amp;cake|1"/></Days>
<Tasks><info Reward='{"rewards":[{"itemCode":"tea","quantity":5}]}' Events='["evt.won"]'/></Tasks>
<More/>
</data>)";
    // The process id keeps test programs that run side by side out of each other's files.
    const fs::path folder = fs::temp_directory_path() / ("tables-test-" + std::to_string(getpid()));
};

TEST_F(TablesTest, CellsAreReadByTheirForms) {
    const Tables tables(folder / "tables");
    const Row& cake = tables.Find("Offers", "ID", 2);
    EXPECT_EQ(cake.Integer("Price"), 400);
    // No row sets Left, and a cell that may be missing reads as 0, or as an empty text, instead of
    // throwing.
    EXPECT_EQ(cake.Integer("Left"), 0);
    EXPECT_EQ(cake.Number("Off"), 12.5);
    EXPECT_EQ(cake.Number("Price"), 400);
    EXPECT_EQ(tables.Find("Offers", "ID", 1).Number("Off"), 0);
    EXPECT_EQ(cake.Text("Color"), "");
    // The XML reader turns "&amp;" into "&", so the cell is tea|2&cake|1: an "&" between the items
    // and a "|" before how many. Index 1 is thus the cake.
    EXPECT_EQ(tables.Rows("Days").front().Amounts("Rewards").at(1).itemCode, "cake");
    EXPECT_EQ(tables.Rows("Tasks").front().Amounts("Reward").at(0).quantity, 5);
    EXPECT_EQ(tables.Rows("Tasks").front().Json("Events").at(0).as_string(), "evt.won");

    // A row that is not there is false and can still be asked, which gives 0. A column that does
    // not exist, or one asked for as the wrong kind, is a mistake in the program and throws.
    EXPECT_FALSE(tables.Find("Offers", "ID", 3));
    EXPECT_EQ(tables.Find("Offers", "ID", 3).Integer("Price"), 0);
    EXPECT_THROW(cake.Text("Prise"), std::logic_error);
    EXPECT_THROW(cake.Integer("Pay"), std::logic_error);
}

TEST_F(TablesTest, EveryMistakeIsToldWithItsLineAndWhatWouldBeRight) {
    const struct {
        const char *right, *wrong, *told;
    } cases[] = {
        {"Price=\"30\"", "Price=\"\"", "Shop.xml:3: error: Price=\"\" must be a whole number from 1 to 500"},
        {"Price=\"30\"", "Price=\"3o\"", "Shop.xml:3: error: Price=\"3o\" must be a whole number"},
        {"Price=\"30\"", "Price=\"030\"", "Shop.xml:3: error: Price=\"030\" must be a whole number"},
        {"Price=\"30\"", "Price=\"100\"", "Shop.xml:3: error: too dear for coins"},
        {"Price=\"30\"", "Prise=\"30\"", "Shop.xml:3: error: Offers has no column \"Prise\"; did you mean \"Price\"?"},
        {"ID=\"1\"", "Id=\"1\"", "Shop.xml:3: error: Offers has no column \"Id\"; did you mean \"ID\"?"},
        {"Price=\"30\"", "", "Shop.xml:3: error: Price is missing"},
        {"Price=\"30\"", "Price=\"30\" Price=\"40\"", "Shop.xml:3: error: Price stands twice in this row"},
        {"Pay=\"coin\"", "Pay=\"coins\"", "Shop.xml:3: error: Pay=\"coins\" must be \"coin\" or \"item\""},
        {"#FFC93F", "FFC93F", "Shop.xml:3: error: Color=\"FFC93F\" must be a colour such as #FFC93F"},
        {"\"12.5\"", "\"12,5\"", "Shop.xml:4: error: Off=\"12,5\" must be a number such as 5 or 12.5"},
        {"ID=\"2\"", "ID=\"1\"", "Shop.xml:4: error: another row above has ID=\"1\", too"},
        {"ID=\"2\"", "ID=\"4\"", "Shop.xml:4: error: ID=\"4\" must be one more than in the row above: 2"},
        {"\"cake\"", "\"caek\"",
         "Shop.xml:4: error: ItemCode names \"caek\", which is no ItemCode of ItemData; did you"},
        {"tea|2", "tee|2", "Shop.xml:6: error: Rewards names \"tee\""},
        {"tea|2&amp;", "tea|2&amp;&amp;", "Shop.xml:6: error: Rewards=\"tea|2&&cake|1\" must be items and how many"},
        {"cake|1", "cake", "Shop.xml:6: error: Rewards=\"tea|2&cake\" must be items and how many"},
        {":5}]}", ":5}]", "Shop.xml:7: error: Reward="},
        {"quantity", "count", "Shop.xml:7: error: Reward="},
        {"[\"evt.won\"]", "[\"evt.won\"", "Shop.xml:7: error: Events="},
        {"<Offers>", "<Offfers>", "Shop.xml:5: error: a tag is closed here that is not open"},
        {"<info ID=\"2\"", "<Info ID=\"2\"", "Shop.xml:4: error: a row is called \"info\", not \"Info\""},
        {"<More/>", "", "Shop.xml:1: error: the section \"More\" is missing"},
        {"<More/>", "<Mroe/>", "Shop.xml:8: error: there is no section \"Mroe\"; did you mean \"More\"?"},
        {"<Days><info Rewards=\"tea|2&amp;cake|1\"/></Days>", "<Days/>", "Shop.xml:6: error: Days needs rows"},
        {"<More/>", "<More><info Rewards=\"\"/></More>", "Shop.xml:8: error: Rewards=\"\" must be items"},
    };
    for (const auto& [right, wrong, told] : cases) EXPECT_THAT(MistakesWith(right, wrong), HasSubstr(told));
    EXPECT_EQ(MistakesWith("tea|2", "tea|3"), "");

    // A file that cannot be read is one mistake; whoever names its rows has made none.
    Put("tables/ItemData.xml", "<data><ItemData><info ItemCode=\"tea\"/><info ItemCo");
    // ItemData.xml breaks off within a row, so the items that Shop.xml names cannot be looked up.
    // A text without a line break means that the broken file alone is told of.
    const std::string told = MistakesWith("tea|2", "tea|3");
    EXPECT_THAT(told, HasSubstr("ItemData.xml:1: error: "));
    EXPECT_EQ(std::ranges::count(told, '\n'), 0) << told;
    Put("tables/ItemData.xml", R"(<data><ItemData><info ItemCode="tea"/><info ItemCode="cake"/></ItemData></data>)");

    Put("tables/server/Shops.xml", "<data/>");
    EXPECT_THAT(MistakesWith("Price=\"30\"", "Price=\"-1\""),
                testing::AllOf(HasSubstr("Shops.xml:1: error: nobody reads this table"), HasSubstr("Price=\"-1\"")));
}

// Each of these would take a task, a price or the whole server away.
TEST(ShippedTables, TellWhatWouldSpoilTheGame) {
    const fs::path folder = fs::temp_directory_path() / ("shipped-tables-" + std::to_string(getpid()));
    fs::create_directories(folder);
    fs::copy("content/tables", folder / "tables", fs::copy_options::recursive);
    fs::copy("content/tables.xml", folder);
    const struct {
        const char *file, *right, *wrong, *told;
    } cases[] = {
        {"TaskTemplates.xml", "}]}' CountsAll", "}]' CountsAll", "RewardConfig="},
        {"TaskTemplates.xml", "\"]' Trigger", "\"' Trigger", "TriggerEventTypes="},
        {"TaskTemplates.xml", "SortOrder=\"5\"", "SortOrder=\"25\"", "the main line ends before this task"},
        {"TaskTemplates.xml", "TemplateID=\"2\"", "TemplateID=\"1\"", "another row above has TemplateID"},
        {"server/Draw.xml", "IsSpecial=\"1\"", "IsSpecial=\"0\"", "a pool needs a prize with IsSpecial"},
        {"server/Team.xml", "Min=\"80\"", "Min=\"121\"", "Min is more than Max"},
        {"server/Accounts.xml", "ljh|0|0|0\"", "ljh|0|0|0&amp;&amp;\"", "Friends="},
        {"server/Shop.xml", "Price=\"30\"", "Price=\"\"", "Price=\"\" must be a whole number from 1"},
        {"server/Shop.xml", "ShopOffers", "ShopOfers", "there is no section \"ShopOfers\"; did you mean"},
        {"server/Shop.xml", "PaidWith=\"03304\"", "PaidWith=\"01101\"", "a thing is not paid with itself"},
        {"ServerMessages.xml", "Args=\"0\"", "Args=\"1\"", "Args is the number of gaps"},
        {"StoryTriggerData.xml", "Affection=\"0|0|0\"", "Affection=\"0|0\"", "a number for each stage of State"},
        {"StoryTriggerData.xml", "PrerequisiteStoryID=\"2\"", "PrerequisiteStoryID=\"10\"",
         "a story cannot wait for itself"},
    };
    for (const auto& [file, right, wrong, told] : cases) {
        std::ostringstream text;
        text << std::ifstream(fs::path("content/tables") / file).rdbuf();
        std::string edited = text.str();
        // Each occurrence is replaced here, and the search goes on behind what was put in, so it
        // ends even where `wrong` contains `right`. If the shipped file no longer holds `right`,
        // nothing is spoilt and the case fails as one that nobody tells of.
        for (size_t at = 0; (at = edited.find(right, at)) != edited.npos; at += std::strlen(wrong))
            edited.replace(at, std::strlen(right), wrong);
        std::ofstream(folder / "tables" / file) << edited;
        try {
            const Tables tables(folder / "tables");
            ADD_FAILURE() << "nobody says: " << told;
        } catch (const TableMistakes& mistakes) {
            EXPECT_THAT(mistakes.what(), HasSubstr(told));
        }
        // The file is put back before the next case, so each sees one spoilt file. The check after
        // the loop then shows that the mistakes came from the edits.
        std::ofstream(folder / "tables" / file) << text.str();
    }
    EXPECT_NO_THROW(Tables(folder / "tables"));
    fs::remove_all(folder);
}

// Who has run out of it reads there where to get more.
TEST(ShippedTables, WhatTheShopSellsIsSaidToComeFromTheShop) {
    const Tables tables("content/tables");
    // Without this an empty shop would pass, as the loop below would have nothing to look at.
    ASSERT_FALSE(tables.Rows("ShopOffers").empty());
    for (const Row& offer : tables.Rows("ShopOffers")) {
        const Row& thing = tables.Find("ItemData", "ItemCode", offer.Text("ItemCode"));
        EXPECT_THAT(thing.Text("HowToObtain"), HasSubstr("商店购买")) << thing.Text("ItemName");
    }
}

}  // namespace
}  // namespace localserver
