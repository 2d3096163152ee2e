/*
 * Turns a loose description into a checked, rounded board, and builds rectangular socket layouts
 * that go through the same gate. Scalars are checked first, then the play bounds, then the sockets
 * against the rounded bounds; the first fault's text stops the rest. What passes is moved into
 * shared values and sealed before the caller gets the board. Runtime copies reuse those values, so
 * they need no second check.
 */
#include "DadaZARA/Board/BoardSnapshot.h"

#include <fmt/core.h>

#include <utility>

#include "DadaZARA/Board/RopeBoardHash.h"
#include "core/formats/Unicode.h"

namespace DadaZARA {
namespace {

// Leaves a value that cannot be rounded as it is.
bool Quantize(float& value) {
    const auto rounded = RopeBoardHash::TryQuantizeGameplay(value);
    value = rounded.value_or(value);
    return rounded.has_value();
}

// Each of these rounds its share of a description, and says what is wrong with it.

std::string QuantizeValues(BoardSnapshot::Description& board) {
    // The finite and sign checks look at the raw values, before rounding, so that NaN gets its own
    // message and not the one about range.
    if (board.boardId.empty()) return "boardId 不能为空";
    if (board.revision < 0) return "revision 不能为负";
    // A refused bounds factory returns nothing, so its result can be put straight into a
    // description and is caught here, before QuantizeBounds dereferences it.
    if (!board.playBounds) return "playBounds 不能为空";
    // The visual bounds are checked but not rounded, and unlike the play bounds they may have zero
    // size.
    if (!board.visualBounds.IsFinite()) return "visualBounds 含 NaN/Infinity";
    if (board.visualBounds.Width() < 0 || board.visualBounds.Height() < 0) return "visualBounds 的最大值小于最小值";
    if (!std::isfinite(board.referenceSpacing) || board.referenceSpacing <= 0) return "referenceSpacing 必须为有限正数";
    if (!std::isfinite(board.handleRestHeight) || board.handleRestHeight < 0)
        return "handleRestHeight 必须为有限非负数";
    if (!Quantize(board.referenceSpacing)) return "referenceSpacing 超出 0.0001 量化安全范围";
    if (!Quantize(board.handleRestHeight)) return "handleRestHeight 超出 0.0001 量化安全范围";
    // Rounding can undo the earlier test: 0.00004 is positive but becomes 0.
    if (board.referenceSpacing <= 0) return "referenceSpacing 量化到 0.0001 后不再是正数";
    return {};
}

std::string QuantizeBounds(std::optional<BoardBounds>& bounds) {
    std::string error;
    if (bounds->Kind() == BoardBoundsKind::Rect) {
        BoardRect rect = bounds->Rect();
        if (!Quantize(rect.XMin) || !Quantize(rect.ZMin) || !Quantize(rect.XMax) || !Quantize(rect.ZMax))
            return "矩形边界超出 0.0001 量化安全范围";
        bounds = BoardBounds::TryCreateRect(rect, error);
        return bounds ? "" : "量化后的矩形边界非法：" + error;
    }
    // Works on a copy, because the polygon is exposed read-only and the old bounds are replaced
    // below.
    std::vector vertices(bounds->Polygon().begin(), bounds->Polygon().end());
    for (BoardPoint& vertex : vertices)
        if (!Quantize(vertex.X) || !Quantize(vertex.Z)) return "多边形顶点超出 0.0001 量化安全范围";
    bounds = BoardBounds::TryCreatePolygon(vertices, error);
    return bounds ? "" : "量化后的多边形非法：" + error;
}

// The bounds passed in are already rounded, and each socket is rounded before it is tested, so
// both lie on the same 0.0001 grid.
std::string QuantizeSockets(std::vector<BoardSocket>& sockets, const BoardBounds& bounds) {
    IdMap<const BoardSocket*> seen;
    for (size_t i = 0; i < sockets.size(); ++i) {
        BoardSocket& socket = sockets[i];
        // The exchange records this socket under its id and hands over the one that held the id
        // before, which makes a duplicate show up at its second place. The stored pointers stay
        // valid because the vector does not change size here.
        std::string fault = RopeBoardHash::SocketFault(socket, i, std::exchange(seen[socket.Id], &socket));
        if (!fault.empty()) return fault;
        if (!std::isfinite(socket.X) || !std::isfinite(socket.Z)) return "socket " + socket.Id + " 坐标非法";
        if (!Quantize(socket.X) || !Quantize(socket.Z)) return "socket " + socket.Id + " 超出 0.0001 量化安全范围";
        if (!bounds.Contains(socket.X, socket.Z)) return "socket " + socket.Id + " 在操作边界之外";
    }
    return {};
}

// Centres the axis on the origin: two sockets land at -0.3125 and 0.3125, three at -0.625, 0 and
// 0.625. Dividing by 2.0 keeps the half that an even count needs.
float AxisPosition(int index, int count) {
    return static_cast<float>((index - (count - 1) / 2.0) * RopeMatrixBoard::Spacing);
}

std::string MatrixFault(std::string_view boardId, int revision, int columns, int rows, float handleRestHeight) {
    using RopeMatrixBoard::MaxAxis, RopeMatrixBoard::MaxSockets;
    // Stricter than BoardSnapshot::TryCreate, which accepts an id of blanks and revision 0.
    if (engine::IsBlank(boardId)) return "boardId 不能为空或空白。";
    if (revision <= 0) return "revision 必须大于等于 1。";
    if (columns < 1 || columns > MaxAxis)
        return fmt::format("columns 必须落在 1..{} 之间，当前为 {}。", MaxAxis, columns);
    if (rows < 1 || rows > MaxAxis) return fmt::format("rows 必须落在 1..{} 之间，当前为 {}。", MaxAxis, rows);
    if (!std::isfinite(handleRestHeight)) return "handleRestHeight 必须是有限数值。";
    if (handleRestHeight < 0) return "handleRestHeight 不能为负数。";
    // Both axes are known to be at most 64 here, so the product is at most 4096 and cannot
    // overflow.
    if (columns * rows > MaxSockets) return fmt::format("插座总数 {} 超过预算 {}。", columns * rows, MaxSockets);
    return {};
}

}  // namespace

// Takes the description by value, so the rounding in place leaves the caller's own copy alone.
// Null comes back with the error set for a fault found in the description, and also when sealing
// fails.
std::shared_ptr<BoardSnapshot> BoardSnapshot::TryCreate(Description description, std::string& error) {
    error = QuantizeValues(description);
    if (error.empty()) error = QuantizeBounds(description.playBounds);
    // The bounds are dereferenced only while the error is empty, which means QuantizeBounds has
    // rebuilt them.
    if (error.empty()) error = QuantizeSockets(description.sockets, *description.playBounds);
    if (!error.empty()) return nullptr;

    std::shared_ptr<BoardSnapshot> board(new BoardSnapshot(std::make_shared<Values>(Values{
        .boardId = std::move(description.boardId),
        .revision = description.revision,
        .playBounds = std::move(*description.playBounds),
        .visualBounds = description.visualBounds,
        .floorY = 0,
        .referenceSpacing = description.referenceSpacing,
        .handleRestHeight = description.handleRestHeight,
        .sockets = std::move(description.sockets),
    })));
    return board->TrySeal(error) ? board : nullptr;
}

std::shared_ptr<BoardSnapshot> BoardSnapshot::CreateRuntimeCopy() const {
    // Shares the values by pointer, so a copy does not duplicate the sockets.
    return std::shared_ptr<BoardSnapshot>(new BoardSnapshot(values));
}

std::shared_ptr<BoardSnapshot> RopeMatrixBoard::TryCreate(std::string_view boardId, int revision, int columns, int rows,
                                                          float handleRestHeight, std::string& error) {
    error = MatrixFault(boardId, revision, columns, rows, handleRestHeight);
    if (!error.empty()) return nullptr;

    const BoardRect range = ComputeAxisRange(columns, rows);
    // The half spacing around the outer sockets gives even a 1×1 board an area, ±0.3125 each way;
    // without it the rectangle would have zero size and be refused.
    const BoardRect rect{range.XMin - HalfSpacing, range.ZMin - HalfSpacing, range.XMax + HalfSpacing,
                         range.ZMax + HalfSpacing};
    BoardSnapshot::Description description{.boardId = std::string(boardId),
                                           .revision = revision,
                                           .playBounds = BoardBounds::TryCreateRect(rect, error),
                                           .visualBounds = rect,
                                           .referenceSpacing = Spacing,
                                           .handleRestHeight = handleRestHeight};
    // Sockets are added row by row, but this order does not affect the hash, which sorts by id.
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            description.sockets.push_back(
                {BuildSocketId(column, row, columns, rows), AxisPosition(column, columns), AxisPosition(row, rows)});
    return BoardSnapshot::TryCreate(std::move(description), error);
}

// Doubling keeps the ids whole for even counts too: two columns give -1 and 1, three give -2, 0
// and 2. The 64-bit factor keeps the doubling from overflowing.
std::string RopeMatrixBoard::BuildSocketId(int column, int row, int columns, int rows) {
    return fmt::format("m:{}:{}", int64_t{2} * column - columns + 1, int64_t{2} * row - rows + 1);
}

// Runs between socket centres, so a single column or row gives a range of zero width or height.
BoardRect RopeMatrixBoard::ComputeAxisRange(int columns, int rows) {
    return {AxisPosition(0, columns), AxisPosition(0, rows), AxisPosition(columns - 1, columns),
            AxisPosition(rows - 1, rows)};
}

}  // namespace DadaZARA
