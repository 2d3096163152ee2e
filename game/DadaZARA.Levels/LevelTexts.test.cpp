/*
 * Checks the level-file readers from both sides: files of the corpus must be taken and written
 * back the same, and a file with one small piece of damage must be refused in exact words. The
 * tests load a text with Corpus, swap a piece of it and compare the error that the reader leaves
 * behind. For layouts the payload is changed first and wrapped afterwards, except where the hash
 * itself is under test. Paths are relative, so the tests have to run from the directory that holds
 * game/.
 */
#include "DadaZARA.Levels/LevelTexts.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.Levels/Layout/StrictJson.h"

namespace DadaZARA {
namespace {

using RopeLayoutV2Json::Form;
using testing::HasSubstr;

// The temporary stream lives until the end of the statement, long enough for its buffer to be
// copied. A file that can't be opened gives an empty text and no error here, so a wrong name shows
// up only as a failed expectation later.
std::string Corpus(const std::filesystem::path& name) {
    std::ostringstream text;
    text << std::ifstream("game/DadaZARA.Levels/corpus" / name).rdbuf();
    return text.str();
}

// One row of damage: `what` is the piece of a good text that gives way to `with`, and `reason` is
// the whole error expected. An empty `reason` means that the changed text must still be accepted.
struct Damage {
    std::string_view what, with, reason;
};

TEST(LevelTexts, EveryFileOfTheCorpusIsReadAndNoPieceOfOneDoesHarm) {
    for (const auto& file : std::filesystem::directory_iterator("game/DadaZARA.Levels/corpus")) {
        const std::string text = Corpus(file.path().filename());
        // A bare payload counts too, since ReadAsLevelTexts also tries the bytes wrapped in an
        // envelope with a matching hash.
        EXPECT_GE(ReadAsLevelTexts(text), 1) << file;
        // Takes two bytes out at 0, 3, 6 and so on, each time from a fresh copy. The count is
        // ignored because a cut text may be refused; harm shows as an abort or a crash that ends
        // the whole test run.
        for (size_t cut = 0; cut < text.size(); cut += 3) ReadAsLevelTexts(std::string(text).erase(cut, 2));
    }
}

TEST(StrictJson, SaysWhatIsWrongInTheWordsOfEachDialect) {
    // Each text has one expected error per dialect, and an empty one means accepted: [007] passes
    // only as Published, and 1e-400 passes in both although 1e400 does not. Positions count from 0
    // and in characters, not bytes: in the first text the closing brace is at 7 with 绳 counted
    // once, where its UTF-8 bytes would make it 9. 65 nested arrays pass, and 100000 must be
    // refused without exhausting the stack.
    const struct {
        std::string text, layout, published;
    } cases[] = {
        {"{\"绳\":1,}", "对象键必须是字符串（位置 7）", "对象 key 必须是字符串"},
        {"[1,]", "非法字符 ']'（位置 3）", "非法 JSON 字符：']'"},
        {R"({"a":1 "b":2})", "对象期望 ',' 或 '}'（位置 7）", "对象分隔符非法"},
        {R"({"a":1,"\u0061":1})", "重复字段：a", "重复 key：a"},
        {"[007]", "数组期望 ',' 或 ']'（位置 2）", ""},
        {"-", "数字不完整", "非法数字：-"},
        {"1.", "小数位缺失", "小数点后缺少数字"},
        {"1e400", "数字超出范围：1e400", "非有限数字"},
        {"1e-400", "", ""},
        {"nul", "期望 null", "非法 null"},
        {"\"\t\"", "字符串含控制字符", "字符串含控制字符"},
        {R"("\q")", "未知转义 \\q", "非法转义"},
        {R"("\u12)", "\\u 转义不完整", "\\u 转义不完整"},
        {"1 2", "末尾存在多余内容（位置 2）", "JSON 末尾存在多余内容"},
        {std::string(65, '[') + std::string(65, ']'), "", ""},
        {std::string(100000, '['), "JSON 嵌套过深", "JSON 嵌套过深"},
    };
    for (const auto& [text, layout, published] : cases) {
        for (const JsonDialect dialect : {JsonDialect::Layout, JsonDialect::Published}) {
            // Fresh for every parse, so that an empty string really means that nothing was
            // refused.
            std::string error;
            Passes(error, [&] { JsonValue::Parse(text, dialect, "{0}"); });
            EXPECT_EQ(error, dialect == JsonDialect::Layout ? layout : published) << text.substr(0, 30);
        }
    }
}

TEST(RopeLayoutV2Json, WritesOneFormOfThePayloadAndReadsEveryBitBack) {
    std::string error;
    const std::string payload = Corpus("payload.json");
    auto layout = RopeLayoutV2Json::TryDeserialize(WrapPayload(payload), error);
    ASSERT_TRUE(layout) << error;
    // The corpus spells the emoji as an escaped surrogate pair, and the writer puts out the
    // character itself. That changes the payload's bytes, so the expected hash has to be taken
    // over the canonical text.
    const std::string canonical = Replaced(payload, "\\ud83d\\ude00", "😀");
    EXPECT_EQ(RopeLayoutV2Json::TrySerialize(*layout, Form::Compact, error), WrapPayload(canonical));

    RopeLayoutV2 knot = BookLevel(30).Layout;
    const std::string pretty = *RopeLayoutV2Json::TrySerialize(knot, Form::Pretty, error);
    EXPECT_EQ(RopeLayoutV2Json::TryDeserialize(pretty, error), knot);
    // One added space leaves the meaning alone but must still be refused: the hash covers the
    // payload's bytes as they stand in the file, not the values read from them.
    EXPECT_FALSE(RopeLayoutV2Json::TryDeserialize(Replaced(pretty, "\"schema\":", "\"schema\": "), error));
    EXPECT_EQ(error, "contentHash 与文件 payload 字节不一致");

    // JSON has no number for NaN, so the writer has to refuse. The message counts from 0, as the
    // indices 1 and 3 here do.
    knot.Ropes[1].Points[3].y = NAN;
    EXPECT_FALSE(RopeLayoutV2Json::TrySerialize(knot, Form::Compact, error));
    EXPECT_EQ(error, "第 1 根绳第 3 个点非有限");
}

TEST(RopeLayoutV2Json, RepairsNothing) {
    // 2.0 is still a whole number and passes, while 2.5 is not. 1e39 fits a double but exceeds the
    // largest float, about 3.4e38, so it must be refused and not become infinity.
    for (const auto& [what, with, reason] :
         std::initializer_list<Damage>{{"\"segments\":2", "\"segments\": 2.0", ""},
                                       {"\"segments\":2", "\"segments\":2.5", "segments 超出 int 范围或不是整数"},
                                       {"\"skinId\":\"\"", "\"skinId\":null", "skinId 必须是字符串"},
                                       {"\"skinId\":\"\"", "\"skinId\":\"\",\"comment\":1", "rope 含未知字段：comment"},
                                       {",\"z\":0", "", "point 缺少字段：z"},
                                       {"0.0549999997", "1e39", "radius 超出 float 范围"},
                                       {"[0.3125,0.3125]", "[1,1e39]", "rest[1] 超出 float 范围"},
                                       {"[0.3125,0.3125]", "7", "rest 必须是数组或 null"},
                                       {"\"points\":[", "\"points\":[1,", "points[0] 必须是对象"}}) {
        std::string error;
        // Wrapped after the damage, so the hash fits the damaged payload and the refusal comes
        // from the field itself.
        RopeLayoutV2Json::TryDeserialize(WrapPayload(Replaced(Corpus("payload.json"), what, with)), error);
        EXPECT_EQ(error, reason);
    }
}

TEST(RopePublishedContent, RefusesAManifestOrSolutionThatIsNotToTheLetter) {
    const std::string manifest = Corpus("manifest.json");
    std::string error;
    EXPECT_EQ(RopePublishedContent::TryParseManifest(manifest, error)->ToJson(), manifest);
    for (const auto& [what, with, reason] :
         std::initializer_list<Damage>{{"\"schema\":1", "\"schema\":2", "manifest schema 不受支持：2"},
                                       {"\"schema\":1", "\"schema\":1,\"x\":1", "manifest 含未知字段 x"},
                                       {"\"number\":1", "\"number\":2", "编号必须从 1 连续：期望 1，实际 2"},
                                       {"\"number\":1", "\"number\":\"1\"", "number 必须是数字"},
                                       {"\"aaaa", "\"AAAA", "entries[0] gameplayHash 不是 64 位小写 hex"},
                                       {"\"easy\"", "\"\"", "entries[0] difficulty 为空"},
                                       {"a.json", "../a.json", "entries[0] layoutFile 非法：路径不允许 . 或 .."},
                                       {"a.json", "/a.json", "entries[0] layoutFile 非法：不允许绝对路径"},
                                       {"a.json", "%2e%2e", "entries[0] layoutFile 非法：不允许百分号编码穿越"},
                                       {"a.json", "c:a", "entries[0] layoutFile 非法：不允许盘符或 URL scheme"},
                                       {"b/c.json", "b/", "entries[0] solutionFile 非法：路径含空段"}}) {
        // `error` is shared by the rows, but each row expects a different message, so one left
        // over from the row before can't pass for this one.
        RopePublishedContent::TryParseManifest(Replaced(manifest, what, with), error);
        EXPECT_EQ(error, reason);
    }

    RopePublishedContent::TryParseSolution(Replaced(Corpus("solution.json"), "007", "1000000.5"), error);
    EXPECT_EQ(error, "steps[0].waypoints[0]：x 超出合理范围");
    // The number in the manifest's file name must keep its leading zeros; the same number written
    // shorter is refused.
    RopePublishedContent::TryParsePointer(Replaced(Corpus("pointer.json"), "000007", "7"), error);
    EXPECT_EQ(error, "latest.json 指向的不是规范不可变 manifest 文件");
}

TEST(RopeLevel, WritesItsFileInTheOldFormAndReadsIt) {
    std::string error;
    RopeLevel level = *RopeLevel::TryParse(Corpus("legacy.json"), error);
    // Small enough to need the exponent form, 1E-08 below, while 0.00003 is still written out as a
    // plain decimal.
    level.ropes[0].endPayout = 1e-8f;
    level.ropes[0].rest = {0.3f, 0.325f};
    EXPECT_THAT(level.ToJson(true), HasSubstr(R"(
    "ropes": [
        {
            "name": "Rope",
            "segments": 2,
            "segLen": 0.3125,
            "radius": 0.055,
            "bendCompliance": 0.00003,
            "damping": 2,
            "color": { "r": 1, "g": 0.3, "b": 0.32, "a": 1 },
            "startCell": { "x": 0, "y": 0 },
            "endCell": { "x": 1, "y": 0 },
            "startPayout": 0,
            "endPayout": 1E-08,
            "rest": [0.3, 0.325],
            "points": [
                { "x": 0, "y": 0.13, "z": 0 },
)"));
    // Compares the whole level, so the short number forms must still carry enough digits to give
    // back the same floats.
    EXPECT_EQ(RopeLevel::TryParse(level.ToJson(false), error), level);
    EXPECT_FALSE(RopeLevel::TryParse(R"({"ropes":[{"segments":"many"}]})", error));
    EXPECT_THAT(error, testing::StartsWith("JSON 解析失败："));
}

}  // namespace
}  // namespace DadaZARA
