#pragma once
#include <array>
#include <cstdint>
#include <glm/vec2.hpp>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace MatchArrow {

using Cell = glm::ivec2;  // x to the right, y up
using Cells = std::vector<Cell>;

enum class ArrowDirection : int32_t { Up, Right, Down, Left };

namespace ArrowDirectionUtility {
// Every scan of neighbours goes in this order: a seed's board depends on it.
inline constexpr std::array<Cell, 4> FourVectors{{{0, 1}, {1, 0}, {0, -1}, {-1, 0}}};
inline Cell ToVector(ArrowDirection direction) {
    return FourVectors[static_cast<size_t>(direction)];
}
std::optional<ArrowDirection> TryFromVector(Cell vector);
std::string_view ToShortLabel(ArrowDirection direction);
}  // namespace ArrowDirectionUtility
using ArrowDirectionUtility::FourVectors;

// A chain of cells, head first. It leaves the way that its second cell looks at its head.
struct ArrowLineData {
    ArrowLineData(int32_t id, Cells cells);

    int32_t Id;
    Cells cells;
    ArrowDirection Direction = ArrowDirection::Up;
    bool Removed = false;  // in play; it keeps its cells

    int Length() const { return static_cast<int>(cells.size()); }
    Cell Head() const { return cells.front(); }
    Cell Tail() const { return cells.back(); }
    Cell Step() const { return ArrowDirectionUtility::ToVector(Direction); }
};

// Who waits for whom: an edge from each line to every line on its way out. A board can be cleared exactly when there
// is no cycle. Edges are counted, once for each cell in the way, so that any edit can be undone cell by cell.
class ArrowDependencyGraph {
public:
    void EnsureNode(int32_t lineId);
    void AddEdge(int32_t fromLineId, int32_t toLineId);
    void RemoveEdge(int32_t fromLineId, int32_t toLineId);
    int CellsInTheWay(int32_t fromLineId, int32_t toLineId) const;

    // An order in which these lines can leave; none if there is none, or it is longer than the limit.
    std::optional<std::vector<int32_t>> TryBuildSolveOrder(std::span<const int32_t> activeLineIds,
                                                           int iterationLimit) const;
    // All that an edit needs asking: a cycle that it makes passes through the line that it touched.
    bool HasCycleThrough(int32_t lineId);

private:
    struct Edge {
        int32_t lineId, cells;
    };
    struct Node {
        std::vector<Edge> Outgoing;  // to those that block it
        int incoming = 0;            // lines that it blocks
        uint32_t search = 0;         // the last one that came by
    };
    std::vector<Node> nodes;  // by line id
    std::vector<int32_t> open;
    uint32_t searches = 0;
};

// The grid and its lines. An edit that is refused changes nothing.
class BoarderData {
public:
    static constexpr int32_t EmptyLineId = -1;

    BoarderData(int width, int height);
    int Width() const { return width; }
    int Height() const { return height; }
    int TotalCellCount() const { return width * height; }
    int OccupiedCellCount() const { return occupied; }
    int EmptyCellCount() const { return TotalCellCount() - occupied; }
    bool IsFull() const { return occupied == TotalCellCount(); }
    bool IsCleared() const { return occupied == 0; }

    bool IsInside(Cell cell) const { return cell.x >= 0 && cell.y >= 0 && cell.x < width && cell.y < height; }
    bool IsBorderCell(Cell cell) const { return !IsInside(cell - 1) || !IsInside(cell + 1); }
    size_t IndexOf(Cell cell) const { return static_cast<size_t>(cell.y * width + cell.x); }
    int32_t GetLineId(Cell cell) const { return IsInside(cell) ? lineIds[IndexOf(cell)] : EmptyLineId; }
    bool IsCellEmpty(Cell cell) const { return IsInside(cell) && lineIds[IndexOf(cell)] == EmptyLineId; }

    // In order of placement, with those that have left in play.
    const std::vector<ArrowLineData>& Lines() const { return lines; }
    const ArrowLineData* TryGetLine(int32_t lineId) const;  // none for one that has left
    const ArrowLineData* TryGetLineAt(Cell cell) const { return TryGetLine(GetLineId(cell)); }
    std::vector<int32_t> GetActiveLineIds() const;
    int ActiveLineCount() const;
    int32_t GetMaxLineId() const;

    // The cells from the head straight to the edge, nearest first.
    template <class Visit>
    void VisitExitRayCells(const ArrowLineData& line, const Visit& visit) const {
        for (Cell cell = line.Head() + line.Step(); IsInside(cell); cell += line.Step()) visit(cell);
    }
    // The lines whose way out crosses the cell.
    std::span<const int32_t> WatchersOf(Cell cell) const { return exitRayWatcherIdsByCell[IndexOf(cell)]; }
    ArrowDependencyGraph DependencyGraph;

    // ---- In play. The graph keeps its edges: it is only ever asked about the lines that are left.
    bool RemoveLine(int32_t lineId);

    // ---- While it is made. These keep watchers and graph exact.
    bool TryAddLineForGeneration(ArrowLineData line);
    bool TryRemoveLineForGeneration(int32_t lineId);
    bool TryAppendCellToTailForGeneration(int32_t lineId, Cell cell);
    bool TryRemoveTailCellForGeneration(int32_t lineId);  // never below two cells

private:
    ArrowLineData* Find(int32_t lineId) { return const_cast<ArrowLineData*>(TryGetLine(lineId)); }
    bool Fits(const Cells& cells) const;
    void Cover(Cell cell, int32_t lineId);
    void Uncover(Cell cell);

    int width, height, occupied = 0;
    std::vector<int32_t> lineIds;
    std::vector<ArrowLineData> lines;
    std::vector<int> lineMap;  // by id: the place in `lines`, or -1
    std::vector<std::vector<int32_t>> exitRayWatcherIdsByCell;
};

namespace ArrowBoardRules {
// The nearest other line on its way out, or EmptyLineId.
int32_t FindBlocker(const BoarderData& board, const ArrowLineData& line);
inline bool CanLineExit(const BoarderData& board, const ArrowLineData& line) {
    return !line.Removed && FindBlocker(board, line) == BoarderData::EmptyLineId;
}
// Each has the other's head on its way, however far apart: neither can ever leave.
bool AreMutuallyFacing(const ArrowLineData& a, const ArrowLineData& b);
bool HasMutualFacingConflict(const BoarderData& board, const ArrowLineData& candidate);
}  // namespace ArrowBoardRules

}  // namespace MatchArrow
