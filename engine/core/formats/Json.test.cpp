/*
 * Pins down the behaviour of the JSON code from text to tree to record and back. The first tests
 * cover parsing and printing alone: round trips, speed with many members, and the exact wording
 * and position of errors. The next covers the tolerant conversions of `To`. The last three send
 * payloads through `ReadJsonText` into the described records `Row`, `Detail` and `Reward`, and
 * check the names in error paths and that a failed read leaves the target untouched.
 */
#include "core/formats/Json.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/maths/Random.h"

namespace engine {
namespace {

// A failed parse is reported with its text and reason, then the caller goes on with a missing
// value.
Json Parsed(std::string_view text) {
    std::string error;
    auto json = ParseJson(text, error);
    EXPECT_TRUE(json) << text << ": " << error;
    return json.value_or(Json());
}

TEST(Json, ComesBackAsItWas) {
    // Already in the form that `Print` produces, so text and output must match byte for byte.
    // Member order, the empty name and the escaped control character all have to survive.
    const char* text = R"({"b":[1,-2.5,1E+300,true,null,{}],"a":"小\n\"镇\"\\\u0001😀","":[]})";
    EXPECT_EQ(Parsed(text).Print(), text);
    // The second "a" replaces the value of the first but keeps its place in front of "b". Negative
    // zero is printed without its sign.
    EXPECT_EQ(Parsed(R"( {"a" : "\ud83d\ude00\u0041\/\ud83d", "a": 2, "b":-0.0} )").Print(), R"({"a":2,"b":0})");
    // The first two escapes are halves of one emoji. The last half has no partner and becomes
    // U+FFFD, while the x behind it stays.
    EXPECT_EQ(Parsed(R"("\ud83d\ude00\u0041\/\ud83dx")").Print(), "\"😀A/\uFFFDx\"");
    EXPECT_EQ(Parsed(R"({"a":[1,{"b":2}],"c":{}})").PrintIndented(),
              "{\n  \"a\": [\n    1,\n    {\n      \"b\": 2\n    }\n  ],\n  \"c\": {}\n}");
    Random random(3);
    for (int i = 0; i < 5000; ++i) {
        // Subtracting 0.5 gives both signs, and the power of ten spreads the sizes widely. The
        // comparison is exact: the printed digits must lead back to the same double.
        double value = (random.Real() - 0.5) * std::pow(10, random.Range(-20, 20));
        ASSERT_EQ(Parsed(Json(value).Print()).To<double>(), value);
    }
    // A missing member is left out while null is written. UINT64_MAX does not fit int64_t, so it
    // is held as a double and printed with an exponent.
    EXPECT_EQ(Json::Of({{"gone", Json()}, {"kept", nullptr}, {"big", UINT64_MAX}}).Print(),
              R"({"kept":null,"big":1.8446744073709552E+19})");
    EXPECT_EQ(Json("\xFF").Print(), "\"\uFFFD\"");
}

// An object with very many members must not hold the game up: its time may only grow with its length.
TEST(Json, ReadsAnObjectOfAHundredThousandMembers) {
    // Two names come twice, one from the start and one from the end of the object, so duplicates
    // must be found at both ends without adding members.
    std::string text = "{";
    for (int i = 0; i < 100000; ++i) text += "\"" + std::to_string(i) + "\":1,";
    text += "\"5\":2,\"99999\":3}";
    std::string error;
    Json json = ParseJson(text, error).value_or(Json());
    EXPECT_EQ(json.AsObject()->size(), 100000u);
    EXPECT_EQ(json["5"], Json(2));
    EXPECT_EQ(json["99999"], Json(3));
}

TEST(Json, RefusesDamagedTextsAndSaysWhere) {
    // Columns count characters, not bytes: the three bytes of 镇 are one column, which puts "tru"
    // at column 8. A number that is too large is reported behind its last character, so "1e999"
    // gives column 6. The zero byte needs an explicit length, or the string would end before it.
    // With a depth limit of 64, the 65th bracket fails once it has been stepped over, hence column
    // 66.
    struct {
        std::string text;
        const char* error;
    } cases[] = {
        {"", "line 1, column 1: the text ends too early"},
        {"{\n  \"镇\": tru }", "line 2, column 8: a value is expected"},
        {"[1 2]", "line 1, column 4: a comma or ] is expected"},
        {"[1,]", "line 1, column 4: a value is expected"},
        {"{a:1}", "line 1, column 2: a name in quotes is expected"},
        {"1 x", "line 1, column 3: something follows the value"},
        {"007", "line 1, column 2: a number begins with 0"},
        {"1e999", "line 1, column 6: the number is too large"},
        {"-1e999", "line 1, column 7: the number is too large"},
        {"\"a\nb\"", "line 1, column 3: a line break or control character stands in a text"},
        {"\"\xC0\xAF\"", "line 1, column 4: the text is damaged"},
        {"\"\\u00g0\"", "line 1, column 4: an unknown escape"},
        {std::string("1\0", 2), "line 1, column 2: something follows the value"},
        {std::string(65, '['), "line 1, column 66: too deeply nested"},
    };
    for (const auto& [text, expected] : cases) {
        std::string error;
        EXPECT_FALSE(ParseJson(text, error)) << text;
        EXPECT_EQ(error, expected) << text;
    }
    std::string error;
    // The text has 7 bytes, two more than allowed here.
    EXPECT_FALSE(ParseJson("[1,2,3]", error, {.bytes = 5}));
}

TEST(Json, ConvertsPayloadsWithGoodWill) {
    Json data = Parsed(
        R"({"n":3,"half":2.5,"t":" +12 ","word":"soon","yes":true,"TRUE":"True","none":null,"o":{},"big":3000000000,"whole":5.0,"empty":""})");
    EXPECT_EQ(data["n"].To<int>(), 3);
    // Halves go to the even neighbour, so 2.5 gives 2 and not 3.
    EXPECT_EQ(data["half"].To<int>(), 2);
    EXPECT_EQ(data["t"].To<int>(), 12);
    EXPECT_EQ(data["yes"].To<int64_t>(), 1);
    EXPECT_EQ(data["big"].To<int64_t>(), 3000000000);
    EXPECT_EQ(data["t"].To<float>(), 12);
    EXPECT_EQ(data["TRUE"].To<bool>(), true);
    EXPECT_EQ(data["half"].To<bool>(), true);
    EXPECT_EQ(data["half"].To<std::string>(), "2.5");
    EXPECT_EQ(data["whole"].To<std::string>(), "5");
    EXPECT_EQ(data["yes"].To<std::string>(), "True");
    EXPECT_EQ(data["none"].To<int>(), std::nullopt);
    // The first lookup misses, and the second looks into that missing value without harm.
    EXPECT_EQ(data["missing"]["deeper"].To<std::string>(), std::nullopt);
    EXPECT_THROW(data["word"].To<int>(), JsonError);
    EXPECT_THROW(data["empty"].To<double>(), JsonError);
    // 3000000000 fits 64 bits but exceeds 2147483647, the largest int32_t.
    EXPECT_THROW(data["big"].To<int>(), JsonError);
    EXPECT_THROW(data["word"].To<bool>(), JsonError);
    EXPECT_THROW(data["o"].To<std::string>(), JsonError);
    EXPECT_THROW(data["n"].To<Json::Object>(), JsonError);

    // `FirstValue` passes over the null, whereas `FirstKey` below stops at it and so converts to
    // nothing.
    EXPECT_EQ(data.FirstValue({"none", "n"}).To<int>(), 3);
    EXPECT_EQ(data.FirstKey({"none", "n"}).To<int>(), std::nullopt);
    // An empty text is a value, so the search ends there and does not go on to "t".
    EXPECT_EQ(data.FirstValue({"empty", "t"}).To<std::string>(), "");
}

enum class Zone { None, Left, Right };
DESCRIBE_ENUM(Zone, None, Left, Right)

struct Reward : Record {
    std::string itemCode;
    int quantity = 1;
    DESCRIBE(Reward, Record, itemCode, quantity)
};
struct Row {
    int64_t relationId = 0;
    uint8_t level = 0;
    float share = 0;
    bool active = false;
    Zone zone = Zone::None;
    DESCRIBE(Row, Record, relationId, level, share, active, zone)
};
// Has one field for each way of holding content: list, map, optional, `Maybe`, shared pointer, raw
// JSON and the collector of unclaimed members. Deriving from `Row` also checks that base fields
// are written first.
struct Detail : Row {
    std::vector<Reward> rewards;
    std::map<std::string, double> prices;
    std::optional<int> finishAt;
    Maybe<std::string> eventId;
    std::shared_ptr<Detail> next;
    Json effect;
    JsonExtra extra;
    DESCRIBE(Detail, Row, rewards, prices, finishAt, eventId, next, effect, extra)
};

TEST(Json, FillsRecordsAndWritesThemInOrder) {
    // Lists the fields in order of declaration, leaves out the empty `eventId`, and ends with a
    // member that no field takes. That is the form `WriteJson` gives, so the text can be compared
    // with the output as a whole.
    const char* text =
        R"({"relationId":9000000000,"level":3,"share":0.1,"active":true,"zone":2,"rewards":[{"itemCode":"01201","quantity":1}],)"
        R"("prices":{"a":1.5},"finishAt":null,"next":null,"effect":{"z":1,"a":[null]},"later":"kept"})";
    Detail detail;
    std::string error;
    ASSERT_TRUE(ReadJsonText(text, detail, error)) << error;
    EXPECT_EQ(detail.relationId, 9000000000);
    EXPECT_EQ(detail.zone, Zone::Right);
    EXPECT_EQ(WriteJson(detail).Print(), text);

    // Reads into the record filled above. "Level" differs in case from `level`, and names are
    // compared exactly here, so the field keeps its default of 0.
    ASSERT_TRUE(ReadJsonText(R"({"rewards":null,"next":{"level":7.0,"zone":"Left"},"Level":9})", detail, error))
        << error;
    EXPECT_EQ(detail.relationId, 0);  // nothing stays of what was there
    EXPECT_TRUE(detail.rewards.empty());
    EXPECT_EQ(detail.next->level, 7);
    EXPECT_EQ(detail.next->zone, Zone::Left);
    EXPECT_EQ(detail.level, 0);
    // "share" wins over "SHARE" although it comes later, because the exact name is looked for
    // first.
    ASSERT_TRUE(ReadJsonText(R"({"LEVEL":9,"SHARE":1,"share":2})", detail, error, JsonNames::IgnoreCase));
    EXPECT_EQ(detail.level, 9);
    EXPECT_EQ(detail.share, 2);
}

TEST(Json, ALooselyTypedMemberDoesNotVoidItsRecord) {
    Detail detail;
    std::string error;
    // Numbers arrive as texts and texts as numbers. The null quantity keeps its default of 1, and
    // -1e-400 is too small for a double and reads as 0.
    ASSERT_TRUE(ReadJsonText(R"({"relationId":"12","share":"0.5","active":1,"zone":"2","finishAt":"9","eventId":7,)"
                             R"("rewards":[{"itemCode":1201,"quantity":null}],"prices":{"a":-1e-400}})",
                             detail, error))
        << error;
    EXPECT_EQ(WriteJson(detail).Print(),
              R"({"relationId":12,"level":0,"share":0.5,"active":true,"zone":2,"rewards":[{"itemCode":"1201",)"
              R"("quantity":1}],"prices":{"a":0},"finishAt":9,"eventId":"7","next":null})");
}

TEST(Json, ARecordIsReadWholeOrNotAtAll) {
    // The first case fails three levels down, and its path names each of them. Level 256 is one
    // more than a uint8_t holds. The messages give the kind of the offending value, so "secret"
    // must not appear in them.
    struct {
        const char* text;
        const char* error;
    } cases[] = {
        {R"({"relationId":1,"next":{"rewards":[{},{"quantity":[]}]}})",
         "next.rewards[1].quantity: a whole number is expected, not a list"},
        {R"({"relationId":"secret"})", "relationId: a whole number is expected, not a text"},
        {R"({"level":256})", "level: the number is out of range"},
        {R"({"level":"-1"})", "level: the number is out of range"},
        {R"({"active":"yes"})", "active: true or false is expected, not a text"},
        {R"({"prices":{"a":"b"}})", "prices.a: a number is expected, not a text"},
        {R"({"rewards":{}})", "rewards: a list is expected, not an object"},
        {R"({"zone":"Up"})", "zone: one of the known names is expected, not a text"},
        {"[]", "an object is expected, not a list"},
    };
    for (const auto& [text, expected] : cases) {
        Detail detail;
        // Must still be there after the failure, even in the first case, where `relationId` has
        // been read as 1 before the error occurs.
        detail.relationId = 77;
        std::string error;
        EXPECT_FALSE(ReadJsonText(text, detail, error)) << text;
        EXPECT_EQ(error, expected);
        EXPECT_EQ(detail.relationId, 77);
    }
}

}  // namespace
}  // namespace engine
