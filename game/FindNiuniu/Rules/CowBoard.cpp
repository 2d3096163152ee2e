/*
 * Keeps the marks of a round and guards how they may change. Init lays out the field and marks the
 * starting cows; after that, crosses and reveals go through IsOpen, which turns away cells off the
 * grid and cells already revealed. The counts and the row, column and region questions are worked
 * out from Marks on every call, so there is no second tally to keep in step.
 */
#include "FindNiuniu/Rules/CowBoard.h"
#include "core/Changes.h"

#include <algorithm>
#include <utility>

namespace FindNiuniu {

Cells CowField::Neighbors(int index) const {
    Cells around;
    around.reserve(8);
    for (int row = std::max(RowOf(index) - 1, 0); row <= std::min(RowOf(index) + 1, Rows - 1); ++row)
        for (int col = std::max(ColOf(index) - 1, 0); col <= std::min(ColOf(index) + 1, Cols - 1); ++col)
            if (IndexOf(row, col) != index) around.push_back(IndexOf(row, col));
    return around;
}

Cells CowField::Sides(int index) const {
    Cells sides;
    // The column tests below keep a step from wrapping: with 5 columns, cell 5 starts a row, and 5
    // - 1 would be the end of the row above.
    if (RowOf(index) > 0) sides.push_back(index - Cols);
    if (RowOf(index) < Rows - 1) sides.push_back(index + Cols);
    if (ColOf(index) > 0) sides.push_back(index - 1);
    if (ColOf(index) < Cols - 1) sides.push_back(index + 1);
    return sides;
}

void CowBoard::Init(CowField field, std::vector<bool> answer, std::vector<bool> initCows) {
    // Has to come first, since CellCount below reads the new rows and columns.
    CowField::operator=(std::move(field));
    Answer = std::move(answer);
    InitCows = std::move(initCows);
    Marks.clear();
    for (int index = 0; index < CellCount(); ++index)
        Marks.push_back(IsInitCow(index) ? CellMark::Cow : CellMark::None);
}

bool CowBoard::IsRevealed(int index) const {
    return Contains(index) && (Marks[index] == CellMark::Cow || Marks[index] == CellMark::Wrong);
}

bool CowBoard::ToggleCross(int index) {
    return IsOpen(index) && TrySetCross(index, Marks[index] != CellMark::Cross);
}

bool CowBoard::TrySetCross(int index, bool cross) {
    const CellMark target = cross ? CellMark::Cross : CellMark::None;
    return IsOpen(index) && engine::Changes(Marks[index], target);
}

bool CowBoard::Reveal(int index, bool& isCow) {
    // Worked out before the mark is set, as the cell is no longer open afterwards. It is false for
    // a cell that cannot be revealed.
    isCow = IsOpen(index) && Answer[index];
    if (!IsOpen(index)) return false;
    Marks[index] = isCow ? CellMark::Cow : CellMark::Wrong;
    return true;
}

bool CowBoard::ForceCow(int index) {
    // Overwrites a cross and even Wrong; false only off the grid or where a cow is marked already.
    return Contains(index) && engine::Changes(Marks[index], CellMark::Cow);
}

int CowBoard::FoundCowCount() const {
    return static_cast<int>(std::ranges::count(Marks, CellMark::Cow));
}

int CowBoard::CowCount() const {
    return static_cast<int>(std::count(Answer.begin(), Answer.end(), true));
}

bool CowBoard::RowHasCow(int row) const {
    return std::ranges::any_of(CellsMarked(CellMark::Cow), [&](int cow) { return RowOf(cow) == row; });
}

bool CowBoard::ColHasCow(int col) const {
    return std::ranges::any_of(CellsMarked(CellMark::Cow), [&](int cow) { return ColOf(cow) == col; });
}

bool CowBoard::RegionHasCow(int region) const {
    return std::ranges::any_of(CellsMarked(CellMark::Cow), [&](int cow) { return RegionOf[cow] == region; });
}

Cells CowBoard::CellsMarked(CellMark mark) const {
    Cells found;
    for (int index = 0; index < CellCount(); ++index)
        if (Marks[index] == mark) found.push_back(index);
    return found;
}

}  // namespace FindNiuniu
