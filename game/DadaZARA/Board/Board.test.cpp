/*
 * Checks boards through their public factories and queries. Most cases start from the small valid
 * description that Square builds, spoil or shift one thing in it, and compare the outcome with an
 * exact message, id order or digest. The literal digests and number forms are fixed points,
 * because stored data refers to them. The polygon and grid cases work on concrete coordinates
 * chosen to fall on borders, ties and size limits.
 */
#include <gtest/gtest.h>

#include <climits>
#include <functional>

#include "DadaZARA/Board/BoardSnapshot.h"
#include "DadaZARA/Board/RopeGridBoard.h"

namespace DadaZARA {
namespace {

using Description = BoardSnapshot::Description;

// The sockets are listed out of id order on purpose, so a result in id order proves that something
// sorted them. The locked one lies 1 from the origin, as "a" and "b" do, so a query must leave it
// out by kind and not by distance.
Description Square() {
    std::string error;
    return {.boardId = "square",
            .playBounds = BoardBounds::TryCreateRect({-2, -2, 2, 2}, error),
            .referenceSpacing = 1,
            .handleRestHeight = 0.13f,
            .sockets = {{"b", 1, 0}, {"a", -1, 0}, {"c", 0, 0}, {"fixed", 0, 1, BoardSocketKind::Locked}}};
}

// The description must be a valid one, since the board is dereferenced without a look at the
// error.
std::string HashOf(Description description) {
    std::string error;
    return BoardSnapshot::TryCreate(std::move(description), error)->GameplayHash();
}

std::string Ids(const BoardSocketList& sockets) {
    std::string ids;
    for (const BoardSocket* socket : sockets) ids += socket->Id;
    return ids;
}

TEST(RopeBoardHash, StaysWhatStoredLevelsHavePinned) {
    std::string error;
    // The id "any" has no part in the digest: the hashed text holds heights, spacing and sockets,
    // but not the board's id, revision or bounds.
    EXPECT_EQ(RopeMatrixBoard::TryCreate("any", 1, 2, 1, 0.13f, error)->GameplayHash(),
              "86cb4870d2e4ae38e699415e1e043cbcf36ede08100f84c51bfb971ea9d2b39f");
    const auto grid = RopeGridBoard::TryCreateSite(1, 0.625f, 0.13f, 0, error);
    EXPECT_EQ(grid->GameplayHash(), "337cdc0850c7a04e319f62077092d627f6200501d7e334d2a638b8a94b99e307");
    EXPECT_EQ(grid->BoardId(), "legacy-grid:h1:s6250");

    // Exact legacy values are compared as text, so the switch to an exponent, its two digits and
    // the nine digits of a third are all part of the format.
    EXPECT_EQ(RopeGridBoard::Roundtrip(1.5e-5f), "1.5E-05");
    EXPECT_EQ(RopeGridBoard::Roundtrip(0.0001f), "0.0001");
    EXPECT_EQ(RopeGridBoard::Roundtrip(1e7f), "1E+07");
    EXPECT_EQ(RopeGridBoard::Roundtrip(1.0f / 3), "0.333333343");
    std::string quoted;
    // The bytes of the Chinese character pass through unchanged, the quote, backslash and tab get
    // two-character escapes, and byte 1 becomes a four-digit one.
    RopeBoardHash::AppendQuoted(quoted, "绳\"\\\t\x01");
    EXPECT_EQ(quoted, R"("绳\"\\\t\u0001")");
    // This order is by UTF-16 code units: the emoji begins with the surrogate D83D, below FF21. By
    // UTF-8 bytes, F0 against EF, it would be the other way round.
    EXPECT_TRUE(OrdinalLess("\U0001F600", "\uFF21"));
}

TEST(RopeBoardHash, FollowsOnlyWhatMattersToPlay) {
    Description same = Square(), moved = Square();
    same.boardId = "another";
    // 1.00004 is 10000.4 steps and rounds to 10000, the same as 1. Neither the extra text field
    // nor the swapped order below reaches the hash.
    same.sockets[0] = {"b", 1.00004f, 0, BoardSocketKind::Normal, "renamed"};
    std::swap(same.sockets[0], same.sockets[2]);
    // 1.0001 is 10001 steps, one more than before, which is the smallest move that changes the
    // hash.
    moved.sockets[0].X = 1.0001f;
    EXPECT_EQ(HashOf(same), HashOf(Square()));
    EXPECT_NE(HashOf(moved), HashOf(Square()));
}

TEST(BoardSnapshot, SaysWhyItRefusesADescription) {
    // Checks run in a fixed order and the first fault wins, so each entry breaks one thing. A
    // spacing of 0.00004 is positive but rounds to 0 steps, 1e12 makes 1e16 steps against a limit
    // of 9e15, and 2.0001 stays one step outside the border at 2.
    const std::pair<std::function<void(Description&)>, std::string> cases[] = {
        {[](auto& board) { board.revision = -1; }, "revision 不能为负"},
        {[](auto& board) { board.playBounds.reset(); }, "playBounds 不能为空"},
        {[](auto& board) { board.visualBounds.XMin = 1; }, "visualBounds 的最大值小于最小值"},
        {[](auto& board) { board.referenceSpacing = 0.00004f; }, "referenceSpacing 量化到 0.0001 后不再是正数"},
        {[](auto& board) { board.handleRestHeight = 1e12f; }, "handleRestHeight 超出 0.0001 量化安全范围"},
        {[](auto& board) { board.sockets[2].Id = ""; }, "第 2 个 socket 缺少 id"},
        {[](auto& board) { board.sockets[2].Id = "a"; }, "socket id 重复：a"},
        {[](auto& board) { board.sockets[1].Kind = BoardSocketKind{-1}; }, "socket a 的 kind 未知：-1"},
        {[](auto& board) { board.sockets[1].Z = NAN; }, "socket a 坐标非法"},
        {[](auto& board) { board.sockets[1].Z = 2.0001f; }, "socket a 在操作边界之外"},
    };
    for (const auto& [spoil, expected] : cases) {
        Description description = Square();
        spoil(description);
        std::string error;
        EXPECT_FALSE(BoardSnapshot::TryCreate(description, error));
        EXPECT_EQ(error, expected);
    }
}

TEST(BoardSnapshot, GivesASocketToOneOwnerAndOffersTheRest) {
    std::string error;
    const auto board = BoardSnapshot::TryCreate(Square(), error);
    BoardSocketList near;
    board->QueryCandidates(0, 0, 1, near);
    // "c" is at distance 0; "a" and "b" tie at 1, which the radius includes, and the tie goes by
    // id.
    EXPECT_EQ(Ids(near), "cab");

    EXPECT_TRUE(board->TryOccupy("a", "me"));
    // Occupying again for the same owner succeeds.
    EXPECT_TRUE(board->TryOccupy("a", "me"));
    EXPECT_FALSE(board->TryOccupy("a", "you") || board->TryRelease("a", "you") || board->TryOccupy("z", "me"));
    EXPECT_EQ(Ids(board->GetCandidateSockets()), "bc");
    // The copy starts with "a" free although the original still has it taken.
    EXPECT_EQ(Ids(board->CreateRuntimeCopy()->GetCandidateSockets()), "abc");
    EXPECT_TRUE(board->TryRelease("a", "me"));
    EXPECT_FALSE(board->TryGetOccupant("a"));

    EXPECT_THROW(board->QueryCandidates(0, 0, -1, near), std::out_of_range);
    // The list held "cab" before, so the refused query must have emptied it.
    EXPECT_TRUE(near.empty());
}

TEST(BoardBounds, RefusesPolygonsThatEncloseNoClearArea) {
    // The second polygon is a bow tie whose halves cancel to an area of 0, so the area message
    // comes before the crossing is looked for. The fourth also crosses itself, but keeps an area
    // of 1 and gets that far.
    const std::pair<std::vector<BoardPoint>, std::string> cases[] = {
        {{{0, 0}, {1, 0}, {1, 0}, {0, 1}}, "多边形第 1 条边长度为 0（顶点重复或退化）"},
        {{{0, 0}, {1, 1}, {1, 0}, {0, 1}}, "多边形面积退化（顶点共线）"},
        {{{0, 0}, {1, 0}, {2, 0}, {2, 2}, {0, 2}}, "多边形在顶点 1 处退化（相邻边共线或折返）"},
        {{{0, 0}, {2, 2}, {2, 0}, {0, 1}}, "多边形自交：边 0 与边 2 接触"},
    };
    for (const auto& [vertices, expected] : cases) {
        std::string error;
        EXPECT_FALSE(BoardBounds::TryCreatePolygon(vertices, error));
        EXPECT_EQ(error, expected);
    }
}

TEST(BoardBounds, APathMayFollowAnEdgeButNotCutAcrossANotch) {
    std::string error;
    const BoardPoint corners[] = {{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}};
    const auto bounds = BoardBounds::TryCreatePolygon(corners, error);
    EXPECT_FALSE(bounds->Contains(1.5f, 1.5f));
    // Both ends are inside the L, but the way between them passes through (1.3, 1.3), in the
    // notch.
    EXPECT_FALSE(bounds->ContainsSegment(1.8f, 0.8f, 0.8f, 1.8f));
    EXPECT_TRUE(bounds->ContainsSegment(0.5f, 1, 2, 1));
    const BoardPoint around[] = {{1.8f, 0.8f}, {0.5f, 0.5f}, {0.8f, 1.8f}};
    EXPECT_TRUE(bounds->ContainsPath(around));
}

TEST(RopeGridBoard, RoundsToCellsAndRefusesSizesThatWouldFreezeAPhone) {
    std::string error;
    const auto grid = RopeGridBoard::TryCreateSite(3, 1, 0.13f, -2, error);
    // Halves go to the even cell: 0.5 to 0, 1.5 to 2 and 2.5 to 2. Height is ignored, and a far
    // position is clamped to the outermost cell.
    EXPECT_EQ(grid->WorldToCell({0.5f, 9, 1.5f}), GridCell(0, 2));
    EXPECT_EQ(grid->WorldToCell({2.5f, 0, -1e30f}), GridCell(2, -3));
    EXPECT_FALSE(grid->TryWorldToCell({NAN, 0, 0}));
    EXPECT_EQ(grid->TryGetSocket("g:-3:2")->Z, 2);

    // A half size of 15 gives 31×31, or 961 cells; 16 gives 33×33, or 1089.
    EXPECT_TRUE(RopeGridBoard::TryCreateSite(15, 1, 0, 0, error));
    EXPECT_FALSE(RopeGridBoard::TryCreateSite(16, 1, 0, 0, error));
    EXPECT_EQ(error, "矩阵过大（33×33），拒绝构造");
    EXPECT_FALSE(RopeGridBoard::TryCreateSite(INT_MAX, 1, 0, 0, error));
    EXPECT_FALSE(RopeGridBoard::TryCreateSite(1, 1e30f, 0, 0, error));
    EXPECT_EQ(error, "gameplayHash 计算失败：referenceSpacing 超出 0.0001 量化安全范围");
    // 64 and 17 each fit the axis limit, but their product does not fit the socket budget.
    EXPECT_FALSE(RopeMatrixBoard::TryCreate("m", 1, 64, 17, 0, error));
    EXPECT_EQ(error, "插座总数 1088 超过预算 1024。");
}

}  // namespace
}  // namespace DadaZARA
