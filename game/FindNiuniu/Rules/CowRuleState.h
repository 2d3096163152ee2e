#pragma once
#include <algorithm>
#include <array>
#include <memory>

#include "FindNiuniu/Rules/CowBoard.h"

namespace FindNiuniu {

enum class CowUnitKind : int32_t { None, Row, Col, Region };
inline constexpr std::array UnitKinds{CowUnitKind::Row, CowUnitKind::Col, CowUnitKind::Region};

// A row, a column or a region: cells among which there is one cow at most.
struct CowUnit {
    CowUnitKind kind = CowUnitKind::None;
    int index = -1;
    bool operator==(const CowUnit&) const = default;
};

// Where cows stand and where they still may. Searches copy it for each branch; the copies share the field. Once it is
// dead, that is contradictory, it takes no more changes.
class CowRuleState {
public:
    explicit CowRuleState(const CowField& field);  // throws std::invalid_argument at a field that makes no sense

    const CowField& Field() const { return shape->field; }
    int CowTarget() const { return std::min(Field().Rows, Field().Cols); }
    int CowsPlaced() const { return cowsPlaced; }
    bool Dead() const { return dead; }
    bool IsSolved() const { return !dead && cowsPlaced == CowTarget(); }

    // ---- Units. Those of a kind are required, and hold exactly one cow, when there are as many of them as cows.
    int UnitCount(CowUnitKind kind) const;
    bool IsRequired(CowUnitKind kind) const { return UnitCount(kind) == CowTarget(); }
    const std::vector<CowUnit>& RequiredUnits() const { return shape->required; }  // rows, columns, regions
    CowUnit UnitOf(CowUnitKind kind, int index) const;
    const Cells& CellsOf(CowUnit unit) const { return shape->cells[Slot(unit)]; }  // ascending
    int CowOf(CowUnit unit) const { return tallies[Slot(unit)].cow; }              // -1: none
    int CandidateCount(CowUnit unit) const { return tallies[Slot(unit)].candidates; }
    Cells CollectCandidates(CowUnit unit) const;
    int FindOnlyCandidate(CowUnit unit) const;  // -1 when there are none or several

    // ---- Cells
    bool IsAllowed(int index) const { return Field().Contains(index) && allowed[index]; }
    bool IsCow(int index) const;
    Cells CollectCows() const;  // in row order
    // All that a cow here rules out, each once: its row, its column, its region, its neighbours.
    const Cells& Shadow(int index) const { return shape->shadows[index]; }

    // ---- Changes. What they close goes into `excludedOut`.
    bool Exclude(int index, Cells* excludedOut = nullptr);   // false: it was closed already
    bool PlaceCow(int index, Cells* excludedOut = nullptr);  // false: the position is dead now
    bool PlaceCowVisible(int index);                         // leaves its shadow open, as a player's board does
    void CheckDead();
    void MarkDead() { dead = true; }

private:
    struct Shape {
        CowField field;
        std::vector<Cells> cells;    // by slot
        std::vector<Cells> shadows;  // by cell
        std::vector<CowUnit> required;
    };
    struct Tally {
        int cow = -1, candidates = 0;
    };
    int Slot(CowUnit unit) const;
    bool Record(int index);

    std::shared_ptr<const Shape> shape;
    std::vector<uint8_t> allowed;  // not on a cow's own cell
    std::vector<Tally> tallies;    // by slot
    int cowsPlaced = 0;
    bool dead = false;
};

}  // namespace FindNiuniu
