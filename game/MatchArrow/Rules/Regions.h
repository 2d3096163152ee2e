#pragma once
#include "MatchArrow/Rules/BoarderData.h"

// The empty parts of a board that is being made, and whether lines can still fill them.
namespace MatchArrow::ArrowBoardRules {

inline constexpr int ExactFillRegionCellLimit = 12;  // larger regions count as fillable

int CountEmptyNeighbors(const BoarderData& board, Cell cell);
// Empty, and without an empty neighbour other than `additionallyOccupied`.
bool IsIslandCell(const BoarderData& board, Cell cell, std::optional<Cell> additionallyOccupied = {});

// Paths of at least this length that cover all the cells, none of which touches itself. Of several covers always the
// same one. None for more cells than the limit.
std::optional<std::vector<Cells>> TryBuildSmallEmptyRegionPathCover(const Cells& cells, int minLineLength);
bool CanTileSmallEmptyRegion(const Cells& cells, int minLineLength);

// Walks the empty regions of one board, breadth first, and keeps its memory between walks.
class EmptyRegions {
public:
    explicit EmptyRegions(const BoarderData& board);

    Cells RegionAt(Cell start);
    std::vector<Cells> CollectEmptyRegions();  // as they are met column by column
    // A single cell that is shut in is such a region too.
    bool HasUnfillableEmptyRegionNearCells(const Cells& changedCells, int minLineLength);

private:
    // Into `region`. False when it has more than `most` cells, or joins one that a walk since `firstWalk` gave up on.
    bool Walk(Cell start, int most, uint32_t firstWalk);

    const BoarderData& board;
    std::vector<uint32_t> visited;  // by cell: the last walk that came by
    uint32_t walks = 0;
    Cells region;
};

}  // namespace MatchArrow::ArrowBoardRules
