#pragma once
#include <cstdint>
#include <vector>

// The cow puzzle: one cow in every line of the shorter side and in every region, and no two that touch.
namespace FindNiuniu {

using Cells = std::vector<int>;  // row by row from the upper left: row * Cols + col

// A grid that is cut into regions.
struct CowField {
    int Rows = 0, Cols = 0, RegionCount = 0;
    std::vector<int> RegionOf;

    int CellCount() const { return Rows * Cols; }
    bool Contains(int index) const { return index >= 0 && index < CellCount(); }
    int IndexOf(int row, int col) const { return row * Cols + col; }
    int RowOf(int index) const { return index / Cols; }
    int ColOf(int index) const { return index % Cols; }
    Cells Neighbors(int index) const;  // diagonal ones too, ascending
    Cells Sides(int index) const;      // up, down, left, right
};

enum class CellMark : int32_t { None, Cross, Cow, Wrong };

// One round's field, its answer and what the player has made of it. The changes say whether they changed anything.
class CowBoard : public CowField {
public:
    std::vector<bool> Answer, InitCows;  // by cell; the cows shown from the start may be a shorter list
    std::vector<CellMark> Marks;

    void Init(CowField field, std::vector<bool> answer, std::vector<bool> initCows = {});

    CellMark GetMark(int index) const { return Marks[index]; }
    bool IsRevealed(int index) const;  // as a cow or as wrong
    bool IsInitCow(int index) const { return index >= 0 && index < std::ssize(InitCows) && InitCows[index]; }

    bool ToggleCross(int index);
    bool TrySetCross(int index, bool cross);
    bool Reveal(int index, bool& isCow);
    bool ForceCow(int index);  // without a look at the answer

    int FoundCowCount() const;
    int CowCount() const;
    bool AllCowsFound() const { return FoundCowCount() >= CowCount(); }
    bool RowHasCow(int row) const;
    bool ColHasCow(int col) const;
    bool RegionHasCow(int region) const;
    Cells CellsMarked(CellMark mark) const;

private:
    bool IsOpen(int index) const { return Contains(index) && !IsRevealed(index); }
};

}  // namespace FindNiuniu
