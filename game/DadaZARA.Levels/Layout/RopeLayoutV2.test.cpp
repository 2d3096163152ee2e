/*
 * Checks layouts and their neighbours by breaking one thing at a time: layout validation, the
 * content catalog, published entries, migration to another board, and levels of the old format.
 * Most tests start from the layout, board and solution of BookLevel(1), change a copy of them and
 * compare the Chinese error text, so rewording a message breaks tests here. The tests of old
 * levels build their own small level in OldLevel and carry it to a layout, or into a world and
 * back.
 */
#include <gmock/gmock.h>

#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.Levels/Layout/RopeLayoutMigration.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Levels/Legacy/RopeLevel.h"
#include "DadaZARA.Levels/Published/RopePublishedContent.h"
#include "DadaZARA.Levels/Published/RopePublishedSeries.h"
#include "DadaZARA/World/TestWorld.h"

namespace DadaZARA {
namespace {

using enum RopeLayoutValidationMode;
using testing::HasSubstr;

// Each row spoils a fresh copy of a good layout and validates it as Published. The summary is
// compared whole, and its count of errors is what proves that nothing else was found. The text
// need only occur in the joined errors.
TEST(RopeLayoutV2, FindsEachFaultAndNothingElse) {
    const RopeBookLevel level = BookLevel(1);
    const struct {
        void (*spoil)(RopeLayoutV2&);
        std::string_view summary, text;
    } cases[] = {
        {[](auto&) {}, "通过", ""},
        {[](auto& layout) { layout.RulesVersion = ""; }, "错误 2 条", "rulesVersion 不能为空；不支持的 rulesVersion："},
        {[](auto& layout) { layout.BoardRevision = 2; }, "错误 1 条", "boardRevision 不匹配：layout=2，board=1"},
        {[](auto& layout) { layout.ContentHash[0] = 'A'; }, "错误 1 条", "contentHash 不是 64 位小写 hex"},
        {[](auto& layout) { layout.Ropes.clear(); }, "错误 1 条", "发布摆法不能没有绳"},
        {[](auto& layout) { layout.Ropes[1] = layout.Ropes[0]; }, "错误 3 条", "绳1：终点 socket 被重复占用"},
        {[](auto& layout) { layout.Ropes[0].Segments = INT_MAX; }, "错误 1 条", "超出预算上限 20000"},
        {[](auto& layout) { layout.Ropes[0].Points[2].x = INFINITY; }, "错误 1 条", "绳0：第 2 个关节坐标非法"},
        {[](auto& layout) { layout.Ropes[0].Rest.emplace(); }, "错误 1 条", "rest 项数为 0"},
        {[](auto& layout) { layout.Ropes[0].SegLen *= 0.9f; }, "错误 1 条", "超过材料上限"},
        {[](auto& layout) { layout.Ropes[0].SegLen *= 1.1f; }, "警告 1 条", ""},
        {[](auto& layout) { layout.Ropes[0].Points[0].y += 0.019f; }, "通过", ""},
        {[](auto& layout) { layout.Ropes[0].Points[0].y += 0.021f; }, "错误 1 条",
         "起点 高度 0.151 与把手静止高度 0.130 偏差超过 0.02m"},
        {[](auto& layout) {
             // The 5000 new points all lie on the first one, so the path gets no longer. SegLen is
             // divided anew to keep the rest length, and has to be worked out before Segments
             // grows, because RestLength depends on the old count. Only the number of joints is
             // then at fault.
             RopeLayoutStrandV2& rope = layout.Ropes[0];
             rope.Points.insert(rope.Points.begin(), 5000, Vec3(rope.Points[0]));
             rope.SegLen = rope.RestLength() / (rope.Segments + 5000);
             rope.Segments += 5000;
         },
         "错误 1 条", "发布摆法的关节总数"},
        {[](auto& layout) {  // few joints, but contacts would split them
             // Rest is written out while SegLen still has its old value. After that a tiny SegLen
             // leaves the rest length as it was and raises only the number of joints that contacts
             // could make.
             layout.Ropes[0].Rest = RopeLayoutV2::ResolveRest(layout.Ropes[0]);
             layout.Ropes[0].SegLen = 0.0001f;
         },
         "错误 1 条", "发布摆法的关节总数"},
    };
    for (const auto& [spoil, summary, text] : cases) {
        RopeLayoutV2 layout = level.Layout;
        spoil(layout);
        const RopeLayoutReport report = layout.Validate(RopeLayoutValidationContext::ForGame(*level.Board, Published));
        EXPECT_EQ(report.Summary(), summary) << report.JoinedErrors();
        // An empty text is found in any string, so for the rows without one the summary alone
        // decides.
        EXPECT_THAT(report.JoinedErrors(), HasSubstr(text));
    }
}

// One wrong pin closes the whole catalog, even for a layout that is itself in order, and putting
// the pin right opens it again.
TEST(RopeContentCatalog, HandsOutNothingWhileAnyPinIsWrong) {
    const RopeBookLevel level = BookLevel(1);
    RopeContentCatalog catalog = CatalogOf(level);
    std::string error;
    EXPECT_EQ(catalog.TryGetLayout("level-001", 1, error), level.Layout);
    EXPECT_EQ(catalog.ListCompatibleLayouts(*level.Board).size(), 1u);
    EXPECT_FALSE(catalog.TryGetBoard("ropes-4x5", 2, error));
    EXPECT_EQ(error, "目录中没有棋盘 ropes-4x5 R2");

    // Pinning accepts this hash although it is not the board's. The difference comes out only when
    // something is read.
    ASSERT_TRUE(catalog.TryPinBoard("ropes-4x5", 1, std::string(64, 'a'), error));
    EXPECT_FALSE(catalog.TryGetLayout("level-001", 1, error));
    EXPECT_EQ(error, "目录校验未通过，拒绝读取摆法：\n棋盘[0]：GameplayHash 与 Grid 实际快照不一致（不自动改写 pin）");
    EXPECT_TRUE(catalog.ListCompatibleLayouts(*level.Board).empty());
    ASSERT_TRUE(catalog.TryPinBoard("ropes-4x5", 1, level.Board->GameplayHash(), error));
    EXPECT_TRUE(catalog.TryGetBoard("ropes-4x5", 1, error));

    // The copy has to be taken before the JSON of entry 0 is changed, so that its own content hash
    // still fits. Entry 1 then has three faults: the identity of entry 0, a board revision that
    // its JSON contradicts, and a board that the catalog lacks.
    catalog.Layouts.push_back(catalog.Layouts[0]);
    catalog.Layouts[1].BoardRevision = 2;
    // One changed character in the payload is enough, since the hash covers the payload's text and
    // not the values read from it.
    catalog.Layouts[0].Json = Replaced(catalog.Layouts[0].Json, "\"damping\":2", "\"damping\":3");
    EXPECT_FALSE(catalog.Validate(error));
    EXPECT_EQ(error,
              "摆法[0]：JSON 无效：contentHash 与文件 payload 字节不一致\n"
              "摆法[1]：与摆法[0]的完整身份重复（level-001 R1）\n"
              "摆法[1]：BoardRevision 与 JSON 不一致：pin=2，json=1\n"
              "摆法[1]：引用的棋盘版本不在目录中（ropes-4x5 R2）");
}

// Each row overwrites one field of a good entry and names the start of the error expected.
// DisplayName has an empty reason: it may say anything, and the entry is still read.
TEST(RopePublishedContent, TellsAPublisherWhichPromiseOfAnEntryIsBroken) {
    const RopeBookLevel level = BookLevel(1);
    const RopeContentCatalog catalog = CatalogOf(level);
    RopePublishedSeries series;
    series.Add(level.Layout, level.Solution, "");
    const struct {
        std::string RopePublishedEntry::* field;
        std::string_view reason;
    } cases[] = {{&RopePublishedEntry::DisplayName, ""},
                 {&RopePublishedEntry::BoardId, "未知 board other R1：需要内容更新"},
                 {&RopePublishedEntry::GameplayHash, "随包 board pin"},
                 {&RopePublishedEntry::LayoutFile, "布局文件为空：other"},
                 {&RopePublishedEntry::ContentHash, "布局 canonical contentHash"},
                 {&RopePublishedEntry::RulesVersion, "布局 rules/physics"},
                 {&RopePublishedEntry::SolutionFileSha256, "解法文件实际 SHA"}};
    for (const auto& [field, reason] : cases) {
        RopePublishedEntry entry = series.manifest.Entries[0];
        entry.*field = "other";
        std::string error;
        // Files come from the series in memory. For the name "other" the reader gets an empty
        // text, which is the case the LayoutFile row expects.
        const auto read = RopePublishedContent::ValidateEntryFiles(
            entry, &catalog, [&](const std::string& name, std::string&) { return series.files[name]; }, error);
        EXPECT_EQ(read.has_value(), reason.empty());
        EXPECT_THAT(error, testing::StartsWith(reason));
    }
}

// Moves a layout from the board of 4 by 5 to one of 12 by 5. If both boards are centred, five
// columns further on is one column to the right: 5 - (12 - 4) / 2 = 1.
TEST(RopeLayoutMigration, CarriesRopesToTheirMappedSocketsOrRefuses) {
    const RopeBookLevel level = BookLevel(1);
    std::string error;
    const auto to = RopeMatrixBoard::TryCreate("wide", 1, 12, 5, 0.2f, error);
    RopeLayoutMigration::Mapping oneToTheRight;
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 5; ++row)
            oneToTheRight[RopeMatrixBoard::BuildSocketId(column, row, 4, 5)] =
                RopeMatrixBoard::BuildSocketId(column + 5, row, 12, 5);

    const auto moved = RopeLayoutMigration::TryMigrate(level.Layout, *level.Board, *to, oneToTheRight, error);
    ASSERT_TRUE(moved) << error;
    EXPECT_TRUE(moved->IsPinnedTo(*to));
    // The steps of a solution name sockets of the old board, so the moved layout must not keep its
    // reference.
    EXPECT_EQ(moved->SolutionRef, "");
    // Both ends move by the same amount, so a point in the middle must move by it too. The rise of
    // 0.07 is the 0.2 given to the new board less the handle height of 0.13.
    EXPECT_LT(Length(moved->Ropes[1].Points[5] - level.Layout.Ropes[1].Points[5] - Vec3(0.625f, 0.07f, 0)), 1e-5f);

    const std::string& end = level.Layout.Ropes[0].EndSocketId;
    // Changes the target of one socket in a copy of the mapping, so that refusals do not build on
    // each other. An empty target removes the entry.
    const auto refusal = [&](const std::string& target) {
        auto mapping = oneToTheRight;
        target.empty() ? void(mapping.erase(end)) : void(mapping[end] = target);
        EXPECT_FALSE(RopeLayoutMigration::TryMigrate(level.Layout, *level.Board, *to, mapping, error));
        return error;
    };
    EXPECT_THAT(refusal(""), HasSubstr("第 0 根绳：终点 没有映射"));
    EXPECT_THAT(refusal("m:-11:0"), HasSubstr("超过材料上限"));
    EXPECT_THAT(refusal(oneToTheRight[level.Layout.Ropes[1].EndSocketId]), HasSubstr("不允许多对一"));
}

// Two parallel ropes lie straight along x, at z cells -1 and 1. From cell -1 to 1 is 2 * 0.5 = 1
// metre, and 16 segments of 0.0625 are 1 metre as well, so neither rope has slack.
RopeLevel OldLevel() {
    RopeLevel level{.name = "old", .gridSpacing = 0.5f, .gridHalf = 3};
    for (const int z : {-1, 1}) {
        RopeLevelStrand& rope = level.ropes.emplace_back(
            RopeLevelStrand{.segments = 16, .segLen = 0.0625f, .startCell = {-1, z}, .endCell = {1, z}});
        rope.points.emplace();
        // Runs to 16 inclusive: 16 segments need 17 points, and the last one must lie on the end
        // cell.
        for (int i = 0; i <= 16; ++i)
            rope.points->push_back(Lerp(level.CellToWorld(rope.startCell), level.CellToWorld(rope.endCell), i / 16.0f));
    }
    return level;
}

TEST(RopeLevel, BecomesALayoutOnItsOwnGridOnly) {
    using namespace RopeLegacyBoardConversion;
    const LegacyLayoutConversionContext context{.LayoutId = "old", .RulesVersion = "r", .PhysicsProfileId = "p"};
    RopeLevel level = OldLevel();
    std::string error;
    const auto board = TryCreateGridBoard(level, error);
    const auto converted = TrySerializeConverted(level, *board, context, true, error);
    ASSERT_TRUE(converted) << error;
    // Ids count from zero, so the second rope gets 001. Its socket id holds the start cell (-1,
    // 1).
    EXPECT_EQ(converted->layout.Ropes[1].RopeId, "legacy-rope-001");
    EXPECT_EQ(converted->layout.Ropes[1].StartSocketId, "g:-1:1");

    // The board was made before this change. A hundredth of a millimetre in the floor is already
    // enough for it to count as another board.
    level.floorY = 0.00001f;
    EXPECT_FALSE(TryCreateLayoutV2(level, *board, context, error));
    EXPECT_EQ(error, "传入的 GridBoard 与这份旧关卡的历史 site 不一致");
    // Puts the end of rope 1 on the end cell of rope 0. Making a board checks the level first, so
    // the overlap already stops it there.
    level.ropes[1].endCell = level.ropes[0].endCell;
    EXPECT_FALSE(TryCreateGridBoard(level, error));
    EXPECT_THAT(error, HasSubstr("旧关卡体检未通过：绳1：终点格点 (1, -1) 与绳0 的把手重叠"));
    level.ropes[1].endCell = {INT_MIN, 0};
    EXPECT_FALSE(TryValidateSource(level, error));
    EXPECT_EQ(error, "旧关卡第 1 根绳的端点格点超出历史场地范围");
}

TEST(RopeLevel, GoesIntoAWorldAndComesOutOfItAgain) {
    engine::Stage stage;
    RopeWorld& world = stage.Scene().AddChild("world").Add<RopeWorld>();
    ASSERT_TRUE(world.binding.EnsureBoard());
    std::string error;
    ASSERT_TRUE(OldLevel().TryApply(world, {}, error)) << error;
    // The end of rope 1 is at cell (1, 1), which the spacing of 0.5 puts at x and z 0.5, with the
    // handle at its height of 0.13.
    EXPECT_EQ(world.Handles.FindHandle(1, false)->Pin, Vec3(0.5f, 0.13f, 0.5f));

    // Comes back as 0.0002 below: a capture keeps four decimals, and this half goes down rather
    // than up.
    world.Ropes[0].P[1].x = 0.00025f;
    const auto captured = RopeLevel::TryCapture(world, "", error);
    ASSERT_TRUE(captured) << error;
    EXPECT_EQ(captured->createdUtc, "2026-01-01 00:00:00");
    EXPECT_EQ(captured->gridHalf, 3);
    EXPECT_EQ(captured->ropes[1].endCell, GridCell(1, 1));
    EXPECT_EQ((*captured->ropes[0].points)[1].x, 0.0002f);

    EXPECT_FALSE(OldLevel().TryApply(world, {}, error));  // its cells are taken
}

}  // namespace
}  // namespace DadaZARA
