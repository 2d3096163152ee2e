// A small region is a list of at most 12 cells, and a path in it a mask of 12 bits. Paths are grown from every cell
// rather than sifted from all 4095 subsets; the cover always takes the lowest cell next, with its masks in ascending
// order, and remembers the rests that have none.
#include "MatchArrow/Rules/Regions.h"

#include <algorithm>
#include <bit>
#include <bitset>

namespace MatchArrow::ArrowBoardRules {

namespace {
// Bit i of a mask stands for cells[i], so the order of the list decides which cover is found. The
// list is only referenced and must outlive the object; it may hold at most 12 cells, for which
// adjacency and hopeless are sized.
class PathCover {
public:
    PathCover(const Cells& cells, int minLineLength) : cells(cells), least(std::max(2, minLineLength)) {
        for (size_t i = 0; i < cells.size(); ++i)
            for (size_t j = 0; j < cells.size(); ++j)
                if (std::abs(cells[i].x - cells[j].x) + std::abs(cells[i].y - cells[j].y) == 1) adjacency[i] |= 1u << j;
        for (int start = 0; start < std::ssize(cells); ++start) CollectPaths(1u << start, start, start);
        // Fixes which of several covers is found, whatever order the walk met the paths in.
        std::ranges::sort(validPathMasks);
    }

    // Four cells give the mask 15. An empty list gives 0 and counts as covered, by no paths.
    bool Solve() { return TryBuildPathCover((1u << cells.size()) - 1); }

    std::vector<Cells> Paths() const {
        std::vector<Cells> paths;
        for (const uint32_t mask : chosenMasks) paths.push_back(BuildOrderedPath(mask));
        return paths;
    }

private:
    void CollectPaths(uint32_t mask, int start, int end) {
        // Each path is met from both of its ends; start < end keeps one of the two, so no mask is
        // stored twice.
        if (start < end && std::popcount(mask) >= least) validPathMasks.push_back(mask);
        for (uint32_t free = adjacency[end] & ~mask; free; free &= free - 1) {
            const int next = std::countr_zero(free);
            // The new cell may touch the path at its end only. In a 2 by 2 block the fourth cell
            // would touch both ends of the other three, so it is refused.
            if (std::has_single_bit(adjacency[next] & mask)) CollectPaths(mask | 1u << next, start, next);
        }
    }

    bool TryBuildPathCover(uint32_t remaining) {
        if (remaining == 0) return true;
        // Whether a rest can be covered depends on its cells alone, not on the paths chosen before
        // it, so one failure holds for the whole search.
        if (hopeless[remaining]) return false;
        const uint32_t lowest = remaining & (0 - remaining);
        for (const uint32_t mask : validPathMasks) {
            // Some path must take the lowest cell, so trying only masks that hold it loses no
            // cover. The second test refuses cells that are already covered.
            if (!(mask & lowest) || (mask & ~remaining)) continue;
            chosenMasks.push_back(mask);
            if (TryBuildPathCover(remaining & ~mask)) return true;
            chosenMasks.pop_back();
        }
        hopeless[remaining] = true;
        return false;
    }

    // From the end that comes first in the list.
    Cells BuildOrderedPath(uint32_t mask) const {
        int at = 0;
        while (!(mask >> at & 1) || !std::has_single_bit(adjacency[at] & mask)) ++at;
        // Each step clears the current cell from the mask. As the path never touches itself, just
        // one neighbour is left in it, which is the next cell.
        Cells path{cells[at]};
        while ((mask &= ~(1u << at)) != 0) path.push_back(cells[at = std::countr_zero(adjacency[at] & mask)]);
        return path;
    }

    const Cells& cells;
    const int least;
    uint32_t adjacency[ExactFillRegionCellLimit] = {};
    std::vector<uint32_t> validPathMasks, chosenMasks;
    std::bitset<1 << ExactFillRegionCellLimit> hopeless;
};
}  // namespace

int CountEmptyNeighbors(const BoarderData& board, Cell cell) {
    return static_cast<int>(
        std::ranges::count_if(FourVectors, [&](Cell way) { return board.IsCellEmpty(cell + way); }));
}

bool IsIslandCell(const BoarderData& board, Cell cell, std::optional<Cell> additionallyOccupied) {
    return board.IsCellEmpty(cell) && std::ranges::none_of(FourVectors, [&](Cell way) {
               return board.IsCellEmpty(cell + way) && cell + way != additionallyOccupied;
           });
}

std::optional<std::vector<Cells>> TryBuildSmallEmptyRegionPathCover(const Cells& cells, int minLineLength) {
    // Must come before the cover is built, whose arrays end at the limit.
    if (cells.size() > ExactFillRegionCellLimit) return {};
    PathCover cover(cells, minLineLength);
    if (!cover.Solve()) return {};
    return cover.Paths();
}

bool CanTileSmallEmptyRegion(const Cells& cells, int minLineLength) {
    return cells.size() <= ExactFillRegionCellLimit && PathCover(cells, minLineLength).Solve();
}

EmptyRegions::EmptyRegions(const BoarderData& board)
    : board(board), visited(static_cast<size_t>(board.TotalCellCount())) {}

// `region` is both the result and the queue. Stamping cells with the walk's number spares clearing
// `visited` between walks.
bool EmptyRegions::Walk(Cell start, int most, uint32_t firstWalk) {
    visited[board.IndexOf(start)] = ++walks;
    region.assign(1, start);
    for (size_t next = 0; next < region.size(); ++next)
        for (const Cell way : FourVectors) {
            const Cell cell = region[next] + way;
            if (!board.IsCellEmpty(cell) || visited[board.IndexOf(cell)] == walks) continue;
            // A region walked to its end cannot be met again from outside, so another stamp since
            // firstWalk means that a walk gave up here.
            if (visited[board.IndexOf(cell)] >= firstWalk || std::ssize(region) == most) return false;
            visited[board.IndexOf(cell)] = walks;
            region.push_back(cell);
        }
    return true;
}

Cells EmptyRegions::RegionAt(Cell start) {
    if (!board.IsCellEmpty(start)) return {};
    // walks + 1 is the number this walk gets, so older stamps do not stop it.
    Walk(start, board.TotalCellCount(), walks + 1);
    return region;
}

std::vector<Cells> EmptyRegions::CollectEmptyRegions() {
    const uint32_t firstWalk = walks + 1;
    std::vector<Cells> all;
    for (int x = 0; x < board.Width(); ++x)
        for (int y = 0; y < board.Height(); ++y)
            if (board.IsCellEmpty({x, y}) && visited[board.IndexOf({x, y})] < firstWalk)
                all.push_back(RegionAt({x, y}));
    return all;
}

bool EmptyRegions::HasUnfillableEmptyRegionNearCells(const Cells& changedCells, int minLineLength) {
    const uint32_t firstWalk = walks + 1;
    // With a minimum of 20 a region of 15 must still be measured to be found too short, so the
    // walk goes up to 19 cells.
    const int most = std::max(ExactFillRegionCellLimit, minLineLength - 1);
    for (const Cell changed : changedCells)
        for (const Cell way : FourVectors) {
            const Cell cell = changed + way;
            if (!board.IsCellEmpty(cell) || visited[board.IndexOf(cell)] >= firstWalk) continue;
            if (!Walk(cell, most, firstWalk)) continue;
            if (std::ssize(region) < std::max(2, minLineLength) || !CanTileSmallEmptyRegion(region, minLineLength))
                return true;
        }
    return false;
}

}  // namespace MatchArrow::ArrowBoardRules
