/*
 * Keeps the cells, the lines and a graph of which line stands in whose way. Each cell knows the
 * lines whose way out crosses it, its watchers, so covering or freeing a cell corrects the graph
 * without a search of the board. The generation methods keep cells, watchers and graph in step and
 * can be undone one by one. A removal in play only empties the cells and marks the line, and the
 * solve order leaves such lines out by the list of active ids. The rules at the end read the cells
 * directly.
 */
#include "MatchArrow/Rules/BoarderData.h"
#include "core/Changes.h"

#include <algorithm>
#include <glm/common.hpp>
#include <utility>

namespace MatchArrow {

// The place in the table is the direction's number, so the table and the enum must keep the same
// order. Diagonal, zero and longer vectors give nothing.
std::optional<ArrowDirection> ArrowDirectionUtility::TryFromVector(Cell vector) {
    const auto found = std::ranges::find(FourVectors, vector);
    if (found == FourVectors.end()) return {};
    return static_cast<ArrowDirection>(found - FourVectors.begin());
}

std::string_view ArrowDirectionUtility::ToShortLabel(ArrowDirection direction) {
    constexpr std::string_view Labels[] = {"^", ">", "v", "<"};
    return Labels[static_cast<size_t>(direction)];
}

ArrowLineData::ArrowLineData(int32_t id, Cells from) : Id(id), cells(std::move(from)) {
    // The head is the first cell, and the arrow points from the second cell to it: (3, 2) after
    // (2, 2) gives (1, 0). With fewer than two cells, or cells that are not neighbours, the
    // default direction stays.
    if (cells.size() >= 2) Direction = ArrowDirectionUtility::TryFromVector(cells[0] - cells[1]).value_or(Direction);
}

// ---- The graph

void ArrowDependencyGraph::EnsureNode(int32_t lineId) {
    if (lineId >= std::ssize(nodes)) nodes.resize(static_cast<size_t>(lineId) + 1);
}

void ArrowDependencyGraph::AddEdge(int32_t fromLineId, int32_t toLineId) {
    if (fromLineId == toLineId) return;
    auto& edges = nodes[fromLineId].Outgoing;
    if (const auto edge = std::ranges::find(edges, toLineId, &Edge::lineId); edge != edges.end()) {
        ++edge->cells;
        return;
    }
    edges.push_back({toLineId, 1});
    ++nodes[toLineId].incoming;
}

void ArrowDependencyGraph::RemoveEdge(int32_t fromLineId, int32_t toLineId) {
    auto& edges = nodes[fromLineId].Outgoing;
    const auto edge = std::ranges::find(edges, toLineId, &Edge::lineId);
    // The edge goes only with its last cell. Until then the lines still depend on each other, and
    // incoming must not drop.
    if (edge == edges.end() || --edge->cells > 0) return;
    edges.erase(edge);
    --nodes[toLineId].incoming;
}

int ArrowDependencyGraph::CellsInTheWay(int32_t fromLineId, int32_t toLineId) const {
    const auto& edges = nodes[fromLineId].Outgoing;
    const auto edge = std::ranges::find(edges, toLineId, &Edge::lineId);
    return edge == edges.end() ? 0 : edge->cells;
}

// Takes the lines without blockers first, then those that become free. If 1 waits for 2 and 2
// waits for 3, the order is 3, 2, 1. Each id needs a node in the graph.
std::optional<std::vector<int32_t>> ArrowDependencyGraph::TryBuildSolveOrder(std::span<const int32_t> activeLineIds,
                                                                             int iterationLimit) const {
    std::vector<bool> isActive(nodes.size());
    for (const int32_t id : activeLineIds) isActive[id] = true;
    std::vector<int> blockersLeft(nodes.size());
    std::vector<std::vector<int32_t>> waitingFor(nodes.size());
    std::vector<int32_t> order;
    for (const int32_t id : activeLineIds) {
        // Edges to lines removed in play are still in the graph, so blockers that are not active
        // are passed over here.
        for (const Edge& edge : nodes[id].Outgoing)
            if (isActive[edge.lineId]) ++blockersLeft[id], waitingFor[edge.lineId].push_back(id);
        if (blockersLeft[id] == 0) order.push_back(id);
    }
    // The list grows while it is read, hence the index: an iterator could be left dangling by
    // push_back.
    for (size_t taken = 0; taken < order.size(); ++taken)
        for (const int32_t id : waitingFor[order[taken]])
            if (--blockersLeft[id] == 0) order.push_back(id);
    // Lines in a cycle, or waiting for one, never come down to zero blockers, so an order that is
    // too short means the board cannot be cleared.
    if (order.size() < activeLineIds.size() || std::ssize(order) > iterationLimit) return {};
    return order;
}

bool ArrowDependencyGraph::HasCycleThrough(int32_t lineId) {
    // A line that nobody waits for cannot lie on a cycle, which spares the search.
    if (nodes[lineId].incoming == 0) return false;
    ++searches;
    open.assign(1, lineId);
    for (size_t next = 0; next < open.size(); ++next)
        for (const Edge& edge : nodes[open[next]].Outgoing) {
            if (edge.lineId == lineId) return true;
            // Nodes are stamped with the number of this search, so each is queued once and no
            // marks have to be cleared between searches.
            if (engine::Changes(nodes[edge.lineId].search, searches)) open.push_back(edge.lineId);
        }
    return false;
}

// ---- The board

BoarderData::BoarderData(int columns, int rows)
    : width(std::max(1, columns)),
      height(std::max(1, rows)),
      lineIds(static_cast<size_t>(TotalCellCount()), EmptyLineId),
      exitRayWatcherIdsByCell(lineIds.size()) {}

const ArrowLineData* BoarderData::TryGetLine(int32_t lineId) const {
    // The map leads from an id to a place in the list, with -1 for ids not in use. A line removed
    // in play keeps its place, so its mark is tested as well.
    if (lineId < 0 || lineId >= std::ssize(lineMap) || lineMap[lineId] < 0) return nullptr;
    const ArrowLineData& line = lines[lineMap[lineId]];
    return line.Removed ? nullptr : &line;
}

std::vector<int32_t> BoarderData::GetActiveLineIds() const {
    std::vector<int32_t> ids;
    for (const ArrowLineData& line : lines)
        if (!line.Removed) ids.push_back(line.Id);
    return ids;
}

int BoarderData::ActiveLineCount() const {
    return static_cast<int>(std::ranges::count(lines, false, &ArrowLineData::Removed));
}

// Counts removed lines too, and gives 0 for a board without lines.
int32_t BoarderData::GetMaxLineId() const {
    return lines.empty() ? 0 : std::ranges::max_element(lines, {}, &ArrowLineData::Id)->Id;
}

// The removal used in play. The line's entry, its edges and its watching stay behind, so its id
// cannot be added again and the places of the other lines do not move.
bool BoarderData::RemoveLine(int32_t lineId) {
    ArrowLineData* line = Find(lineId);
    if (!line) return false;
    for (const Cell cell : line->cells) lineIds[IndexOf(cell)] = EmptyLineId;
    occupied -= line->Length();
    line->Removed = true;
    return true;
}

// The cell must be empty, which the callers test. Otherwise it would be counted twice and the
// edges to its former line would remain.
void BoarderData::Cover(Cell cell, int32_t lineId) {
    lineIds[IndexOf(cell)] = lineId;
    ++occupied;
    for (const int32_t watcher : WatchersOf(cell)) DependencyGraph.AddEdge(watcher, lineId);
}

void BoarderData::Uncover(Cell cell) {
    // The old id is taken out while the cell is cleared, because the edges of the watchers have to
    // be lowered for that very line.
    const int32_t lineId = std::exchange(lineIds[IndexOf(cell)], EmptyLineId);
    --occupied;
    for (const int32_t watcher : WatchersOf(cell)) DependencyGraph.RemoveEdge(watcher, lineId);
}

bool BoarderData::Fits(const Cells& cells) const {
    for (auto cell = cells.begin(); cell != cells.end(); ++cell) {
        // Finding the cell earlier in the list means that the line would cross itself.
        if (!IsCellEmpty(*cell) || std::find(cells.begin(), cell, *cell) != cell) return false;
        if (cell != cells.begin() && !ArrowDirectionUtility::TryFromVector(*cell - cell[-1])) return false;
    }
    return cells.size() >= 2;
}

bool BoarderData::TryAddLineForGeneration(ArrowLineData line) {
    if (line.Id < 0 || line.Removed || !Fits(line.cells)) return false;
    if (line.Id >= std::ssize(lineMap)) lineMap.resize(static_cast<size_t>(line.Id) + 1, -1);
    if (lineMap[line.Id] >= 0) return false;
    lineMap[line.Id] = static_cast<int>(lines.size());
    // The node has to exist before the cells are covered, since the watchers' edges point to it at
    // once.
    DependencyGraph.EnsureNode(line.Id);
    for (const Cell cell : line.cells) Cover(cell, line.Id);
    // Registers the line on its way out and adds an edge for each covered cell there. Its own
    // cells can lie on that way, and AddEdge ignores them.
    VisitExitRayCells(line, [&](Cell cell) {
        exitRayWatcherIdsByCell[IndexOf(cell)].push_back(line.Id);
        if (!IsCellEmpty(cell)) DependencyGraph.AddEdge(line.Id, GetLineId(cell));
    });
    lines.push_back(std::move(line));
    return true;
}

// Undoes an addition completely, so the id is free again. For a line that was removed in play it
// does nothing.
bool BoarderData::TryRemoveLineForGeneration(int32_t lineId) {
    const ArrowLineData* line = TryGetLine(lineId);
    if (!line) return false;
    for (const Cell cell : line->cells) Uncover(cell);
    VisitExitRayCells(*line, [&](Cell cell) {
        std::erase(exitRayWatcherIdsByCell[IndexOf(cell)], lineId);
        if (!IsCellEmpty(cell)) DependencyGraph.RemoveEdge(lineId, GetLineId(cell));
    });
    const int place = std::exchange(lineMap[lineId], -1);
    // The lines behind the gap move up by one: with place 2 of 5 gone, 3 and 4 become 2 and 3. The
    // erase comes last because it invalidates the line pointer used above.
    for (auto later = lines.erase(lines.begin() + place); later != lines.end(); ++later) --lineMap[later->Id];
    return true;
}

// Growing at the tail leaves the head and direction alone, so the way out and its watchers stay as
// they are and only the new cell is covered.
bool BoarderData::TryAppendCellToTailForGeneration(int32_t lineId, Cell cell) {
    ArrowLineData* line = Find(lineId);
    if (!line || !IsCellEmpty(cell) || !ArrowDirectionUtility::TryFromVector(cell - line->Tail())) return false;
    line->cells.push_back(cell);
    Cover(cell, lineId);
    return true;
}

bool BoarderData::TryRemoveTailCellForGeneration(int32_t lineId) {
    ArrowLineData* line = Find(lineId);
    // Two cells must remain, since a line's direction comes from its first two.
    if (!line || line->Length() <= 2) return false;
    Uncover(line->Tail());
    line->cells.pop_back();
    return true;
}

// ---- Ways out

int32_t ArrowBoardRules::FindBlocker(const BoarderData& board, const ArrowLineData& line) {
    // Walks from the cell before the head to the edge, so the nearest line in the way is the one
    // reported. The line's own cells do not block it, as it moves out along itself.
    for (Cell cell = line.Head() + line.Step(); board.IsInside(cell); cell += line.Step())
        if (!board.IsCellEmpty(cell) && board.GetLineId(cell) != line.Id) return board.GetLineId(cell);
    return BoarderData::EmptyLineId;
}

bool ArrowBoardRules::AreMutuallyFacing(const ArrowLineData& a, const ArrowLineData& b) {
    // The steps must be opposite and b must lie straight ahead of a. With a at (2, 3) stepping (1,
    // 0), a head at (5, 3) gives the sign (1, 0) and matches, while one at (5, 4) gives (1, 1) and
    // does not.
    return a.Step() == -b.Step() && glm::sign(b.Head() - a.Head()) == a.Step();
}

bool ArrowBoardRules::HasMutualFacingConflict(const BoarderData& board, const ArrowLineData& candidate) {
    // A line facing the candidate has the candidate's head on its way out, so it is among the
    // watchers of that cell and no other lines need a look.
    return std::ranges::any_of(board.WatchersOf(candidate.Head()), [&](int32_t watcher) {
        const ArrowLineData* other = board.TryGetLine(watcher);
        return other && AreMutuallyFacing(candidate, *other);
    });
}

}  // namespace MatchArrow
