/*
 * Keeps one position of a puzzle whose rows, columns and regions take one cow at most. The
 * constructor checks the field and builds lookup tables that copies share, while allowed cells,
 * tallies, cow count and the dead flag belong to the single copy. Placing a cow goes through
 * Record and then Exclude, which lowers the candidate counts along with the allowed flags. Once
 * dead is set, later changes are refused.
 */
#include "FindNiuniu/Rules/CowRuleState.h"
#include "core/Changes.h"

#include <stdexcept>
#include <utility>

namespace FindNiuniu {
using enum CowUnitKind;

// Rows and columns are checked before their product is used, and region values here because they
// later serve as indices unchecked.
static void Validate(const CowField& field) {
    if (field.Rows < 1) throw std::invalid_argument("rows");
    if (field.Cols < 1) throw std::invalid_argument("cols");
    if (field.RegionCount < 1) throw std::invalid_argument("regionCount");
    if (std::ssize(field.RegionOf) != field.CellCount()) throw std::invalid_argument("regionOf 长度必须等于 rows*cols");
    for (const int region : field.RegionOf)
        if (region < 0 || region >= field.RegionCount)
            throw std::invalid_argument("regionOf 的值必须落在 [0, regionCount)");
}

CowRuleState::CowRuleState(const CowField& field) {
    Validate(field);
    const auto made = std::make_shared<Shape>();
    // Assigned before it is filled, because UnitOf, Slot and CellsOf read through shape; made is
    // the writable way in.
    shape = made;
    made->field = field;
    made->cells.resize(field.Rows + field.Cols + field.RegionCount);
    for (const CowUnitKind kind : UnitKinds) {
        for (int cell = 0; cell < field.CellCount(); ++cell) made->cells[Slot(UnitOf(kind, cell))].push_back(cell);
        for (int index = 0; IsRequired(kind) && index < UnitCount(kind); ++index)
            made->required.push_back({kind, index});
    }

    // Remembers from which cell another was last added, so one sharing both row and region enters
    // a shadow once, with no clearing between rounds.
    std::vector<int> lastSeenFrom(field.CellCount(), -1);
    for (int cell = 0; cell < field.CellCount(); ++cell) {
        Cells& shadow = made->shadows.emplace_back();
        const auto add = [&](const Cells& group) {
            for (const int other : group)
                if (other != cell && engine::Changes(lastSeenFrom[other], cell)) shadow.push_back(other);
        };
        for (const CowUnitKind kind : UnitKinds) add(CellsOf(UnitOf(kind, cell)));
        add(field.Neighbors(cell));
    }

    allowed.assign(field.CellCount(), true);
    for (const Cells& cells : made->cells) tallies.push_back({.candidates = static_cast<int>(cells.size())});
    // A region without cells kills the position even when regions are not required.
    dead = field.RegionCount < CowTarget() || std::ranges::any_of(made->cells, &Cells::empty);
}

int CowRuleState::UnitCount(CowUnitKind kind) const {
    return kind == Row ? Field().Rows : kind == Col ? Field().Cols : Field().RegionCount;
}

CowUnit CowRuleState::UnitOf(CowUnitKind kind, int index) const {
    return {kind, kind == Row ? Field().RowOf(index) : kind == Col ? Field().ColOf(index) : Field().RegionOf[index]};
}

int CowRuleState::Slot(CowUnit unit) const {
    // Rows come first, then columns, then regions: in a 4x4 field column 1 has slot 5 and region 2
    // slot 10.
    return unit.index + (unit.kind == Row ? 0 : unit.kind == Col ? Field().Rows : Field().Rows + Field().Cols);
}

Cells CowRuleState::CollectCandidates(CowUnit unit) const {
    Cells open;
    open.reserve(CandidateCount(unit));
    for (const int cell : CellsOf(unit))
        if (allowed[cell]) open.push_back(cell);
    return open;
}

int CowRuleState::FindOnlyCandidate(CowUnit unit) const {
    // The count matches the allowed flags, so at 1 the collected list has a front.
    return CandidateCount(unit) == 1 ? CollectCandidates(unit).front() : -1;
}

bool CowRuleState::IsCow(int index) const {
    return Field().Contains(index) && CowOf(UnitOf(Row, index)) == index;
}

Cells CowRuleState::CollectCows() const {
    Cells cows;
    for (int row = 0; row < Field().Rows; ++row)
        if (const int cow = CowOf({Row, row}); cow >= 0) cows.push_back(cow);
    return cows;
}

bool CowRuleState::Exclude(int index, Cells* excludedOut) {
    if (dead || !IsAllowed(index)) return false;
    allowed[index] = false;
    for (const CowUnitKind kind : UnitKinds) {
        Tally& tally = tallies[Slot(UnitOf(kind, index))];
        // A unit that has its cow may run out of candidates.
        if (--tally.candidates == 0 && tally.cow < 0 && IsRequired(kind)) dead = true;
    }
    if (excludedOut) excludedOut->push_back(index);
    return true;
}

bool CowRuleState::Record(int index) {
    const auto isTaken = [&](CowUnitKind kind) { return CowOf(UnitOf(kind, index)) >= 0; };
    // IsAllowed comes first, so that an index outside the field does not reach UnitOf. The taken
    // check matters after PlaceCowVisible, which leaves the shadow open.
    dead = dead || !IsAllowed(index) || std::ranges::any_of(UnitKinds, isTaken);
    if (dead) return false;
    // The cow is entered before its cell is closed; otherwise closing a unit's last candidate
    // would count as a contradiction.
    for (const CowUnitKind kind : UnitKinds) tallies[Slot(UnitOf(kind, index))].cow = index;
    ++cowsPlaced;
    return Exclude(index);
}

bool CowRuleState::PlaceCow(int index, Cells* excludedOut) {
    if (!Record(index)) return false;
    // If a closure kills the position, the remaining cells stay open and are missing from
    // excludedOut.
    for (const int cell : Shadow(index)) Exclude(cell, excludedOut);
    CheckDead();
    return !dead;
}

bool CowRuleState::PlaceCowVisible(int index) {
    // Touching cows are not noticed here, since just the three units are compared.
    if (Record(index)) CheckDead();
    return !dead;
}

// No unit takes two cows, so there are always as many free units of a required kind as cows to come.
void CowRuleState::CheckDead() {
    const auto isBarren = [this](CowUnit unit) { return CowOf(unit) < 0 && CandidateCount(unit) == 0; };
    dead = dead || std::ranges::any_of(RequiredUnits(), isBarren);
}

}  // namespace FindNiuniu
