// Hints are told in the order in which these rules visit units and close cells, so that order is part of the game.
// Every round that makes progress closes a cell, which bounds all loops here by the size of the field.
#include "FindNiuniu/Rules/CowRuleSolver.h"
#include "core/Changes.h"

#include <iterator>
#include <stdexcept>
#include <utility>

namespace FindNiuniu {
using enum CowUnitKind;

// Both locks have the value 2, so `Rules` lists them as one entry. Two Single steps and a Matching
// step give Score 1 + 1 + 3 = 5 and MaxTier 3. The move comes last because the lines before it
// still read the step.
bool CowRound::AddStep(CowRuleStep step) {
    if (step.cows.empty() && step.excluded.empty()) return false;
    Cows.insert(Cows.end(), step.cows.begin(), step.cows.end());
    Excluded.insert(Excluded.end(), step.excluded.begin(), step.excluded.end());
    if (std::ranges::count(Rules, step.rule) == 0) Rules.push_back(step.rule);
    Score += step.Weight();
    MaxTier = std::max(MaxTier, step.Weight());
    Steps.push_back(std::move(step));
    return true;
}

// With 1 left the first call succeeds and leaves 0; the next fails and sets `exceeded`, which
// stays set.
bool CowBudget::TakeOne() {
    if (!HasLeft()) return false;
    --left;
    return true;
}

void CowBudget::Pay(const CowRound& round) {
    left -= static_cast<int>(round.Cows.size() + round.Excluded.size());
}

namespace CowRuleSolver {
namespace {

// The one unit of this kind in which all candidates of `unit` lie.
std::optional<CowUnit> Confining(const CowRuleState& state, CowUnit unit, CowUnitKind kind) {
    // Also none when the unit has no candidates, as `found` then stays empty. Candidates in rows
    // 2, 2 and 3 end the search at the third.
    std::optional<CowUnit> found;
    for (const int cell : state.CellsOf(unit)) {
        if (!state.IsAllowed(cell)) continue;
        if (found && found != state.UnitOf(kind, cell)) return std::nullopt;
        found = state.UnitOf(kind, cell);
    }
    return found;
}

// Closes what lies in `unit` but not in `spared`.
Cells CloseOutside(CowRuleState& state, CowUnit unit, CowUnit spared) {
    Cells closed;
    for (const int cell : state.CellsOf(unit))
        if (state.UnitOf(spared.kind, cell) != spared) state.Exclude(cell, &closed);
    return closed;
}

bool HasChoice(const CowRuleState& state, CowUnit unit) {
    return state.CowOf(unit) < 0 && state.CandidateCount(unit) >= 2;
}

// `step` says whether it has closed anything.
template <class Step>
void EachRequiredUnit(const CowRuleState& state, Reach reach, const Step& step) {
    for (const CowUnit unit : state.RequiredUnits())
        if (state.Dead() || (step(unit) && reach == Reach::FirstOnly)) return;
}

// Counts by cell in how many of some cases it came up.
class Votes {
public:
    explicit Votes(const CowRuleState& state) : votes(state.Field().CellCount()) {}
    void Add(int cell) { ++votes[cell]; }
    // Holds only if a case adds a cell at most once. With 0 cases every cell without a vote would
    // pass, so callers make sure that there is at least one.
    Cells Unanimous(size_t cases) const {
        Cells cells;
        for (int cell = 0; cell < std::ssize(votes); ++cell)
            if (votes[cell] == cases) cells.push_back(cell);
        return cells;
    }

private:
    std::vector<size_t> votes;
};

void ApplyCommonEnhancedUnit(CowRuleState& state, CowRound& round, CowUnit unit, CowBudget& budget) {
    const Cells candidates = state.CollectCandidates(unit);
    Cells impossible;
    Votes cows(state), closed(state);
    for (const int candidate : candidates) {
        if (!budget.TakeOne()) return;
        // Trials run on copies, and `state` is not touched until all candidates have been tried,
        // so each starts from the same position.
        CowRuleState trial = state;
        if (trial.PlaceCow(candidate)) PropagateCheap(trial, budget);
        // With a trial cut short the votes prove nothing, so the unit is left without a step.
        if (budget.exceeded) return;
        if (trial.Dead()) impossible.push_back(candidate);
        // A dead trial has no vote, since its candidate cannot hold the cow. Of 3 candidates with
        // 1 dead, a cell needs 2 votes; with a sole survivor, all that its trial led to follows,
        // its own cow included.
        for (int cell = 0; !trial.Dead() && cell < state.Field().CellCount(); ++cell)
            if (state.IsAllowed(cell) && !trial.IsAllowed(cell)) (trial.IsCow(cell) ? cows : closed).Add(cell);
    }
    // A last trial that ends solved can use up the budget without setting `exceeded`, so it is
    // asked once more.
    if (!budget.HasLeft()) return;
    const size_t survivors = candidates.size() - impossible.size();
    if (survivors == 0) return state.MarkDead();

    CowRuleStep step{CowRule::CommonEnhanced, {}, {}, unit};
    for (const int cell : impossible) state.Exclude(cell, &step.excluded);
    for (const int cell : closed.Unanimous(survivors)) state.Exclude(cell, &step.excluded);
    for (const int cell : cows.Unanimous(survivors))
        if (state.PlaceCow(cell, &step.excluded)) step.cows.push_back(cell);
    round.AddStep(std::move(step));
}

// The free line of the shorter side with the fewest candidates.
CowUnit ChooseLine(const CowRuleState& state) {
    // A required line must hold a cow, so trying its candidates misses no solution, and few
    // candidates mean few branches. Counts of 4, 2 and 2 give the second line, as ties keep the
    // earlier.
    const CowUnitKind kind = state.IsRequired(Row) ? Row : Col;
    CowUnit best;
    for (CowUnit line{kind, 0}; line.index < state.UnitCount(kind); ++line.index)
        if (state.CowOf(line) < 0 && (best.index < 0 || state.CandidateCount(line) < state.CandidateCount(best)))
            best = line;
    return best;
}

void Search(CowRuleState state, size_t limit, CowBudget& budget, std::vector<Cells>& solutions) {
    if (!budget.TakeOne() || !PropagateCheap(state, budget)) return;
    if (state.IsSolved()) return solutions.push_back(state.CollectCows());
    // Branches differ in the cow of one line, so no solution is found twice. The check after each
    // branch holds in the callers as well, which unwinds the whole recursion.
    for (const int candidate : state.CollectCandidates(ChooseLine(state))) {
        if (CowRuleState branch = state; branch.PlaceCow(candidate))
            Search(std::move(branch), limit, budget, solutions);
        if (budget.exceeded || solutions.size() >= limit) return;
    }
}

std::vector<Cells> Solutions(const CowField& field, const Cells& givens, int limit, CowBudget& budget) try {
    std::vector<Cells> solutions;
    if (const CowRuleState state = BuildState(field, givens); limit > 0 && !state.Dead())
        Search(state, limit, budget, solutions);
    return solutions;
} catch (const std::invalid_argument&) {
    return {};
}

}  // namespace

// ---- The rules

bool PlaceOne(CowRuleState& state, CowRound& round, int index, CowUnit unit) {
    Cells closed;
    // The && makes PlaceCow fill `closed` before it is moved, and notes no step for a cow that
    // could not be placed.
    return state.PlaceCow(index, &closed) && round.AddStep({CowRule::Single, {index}, std::move(closed), unit});
}

void PlaceForced(CowRuleState& state, CowRound& round) {
    // A cow can leave a unit visited earlier with one candidate, so passes go on until one places
    // nothing. No count equals -1, which ensures the first pass.
    for (int before = -1; engine::Changes(before, state.CowsPlaced());)
        EachRequiredUnit(state, Reach::All, [&](CowUnit unit) {
            const int only = state.CowOf(unit) < 0 ? state.FindOnlyCandidate(unit) : -1;
            return only >= 0 && PlaceOne(state, round, only, unit);
        });
}

void ApplyColorLineLock(CowRuleState& state, CowRound& round, Reach reach) {
    EachRequiredUnit(state, reach, [&](CowUnit region) {
        if (region.kind != Region || !HasChoice(state, region)) return false;
        // Two or more candidates cannot share both a row and a column, so asking for the row first
        // hides nothing. If all lie in row 3, the cells of row 3 outside the region close.
        auto line = Confining(state, region, Row);
        if (!line) line = Confining(state, region, Col);
        return line && round.AddStep({CowRule::ColorLineLock, {}, CloseOutside(state, *line, region), *line});
    });
}

void ApplyLineColorLock(CowRuleState& state, CowRound& round, Reach reach) {
    EachRequiredUnit(state, reach, [&](CowUnit line) {
        // A line that need not hold a cow would prove nothing, and EachRequiredUnit leaves it out.
        // One candidate is enough here, unlike in ApplyColorLineLock.
        if (line.kind == Region || state.CowOf(line) >= 0) return false;
        const auto region = Confining(state, line, Region);
        return region && round.AddStep({CowRule::LineColorLock, {}, CloseOutside(state, *region, line), line});
    });
}

void ApplyMatching(CowRuleState& state, CowRound& round, Reach reach) {
    const bool firstOnly = reach == Reach::FirstOnly;
    Cells closed;
    const auto goesOn = [&] { return !state.Dead() && (!firstOnly || closed.empty()); };
    // Cells closed by rows can rule out pairs by columns and the reverse, so both are repeated
    // until the count stands still. All of it becomes one step, which weighs 3 once.
    for (size_t before = SIZE_MAX; engine::Changes(before, closed.size());)
        for (const CowUnitKind lines : {Row, Col})
            if (goesOn() && state.IsRequired(lines) &&
                !CowBipartite::TryExcludeInfeasible(state, lines, closed, firstOnly ? 1 : INT32_MAX))
                state.MarkDead();
    round.AddStep({CowRule::Matching, {}, std::move(closed), {}});
}

void ApplyCommonBasic(CowRuleState& state, CowRound& round, Reach reach) {
    EachRequiredUnit(state, reach, [&](CowUnit unit) {
        if (!HasChoice(state, unit)) return false;
        const Cells candidates = state.CollectCandidates(unit);
        Votes shadowed(state);
        // The cow is at one of the candidates, so a cell shadowed by each of them is closed in
        // every case: with 3 candidates it needs 3 votes.
        for (const int candidate : candidates)
            for (const int cell : state.Shadow(candidate)) shadowed.Add(cell);
        Cells closed;
        for (const int cell : shadowed.Unanimous(candidates.size())) state.Exclude(cell, &closed);
        return round.AddStep({CowRule::CommonBasic, {}, std::move(closed), unit});
    });
}

void ApplyCommonEnhanced(CowRuleState& state, CowRound& round, CowBudget& budget) {
    for (const CowUnit unit : state.RequiredUnits())
        if (!state.Dead() && !budget.exceeded && HasChoice(state, unit))
            ApplyCommonEnhancedUnit(state, round, unit, budget);
}

// ---- Rounds

bool RunRound(CowRuleState& state, CowRound& round, CowRule hardest, CowBudget& budget) {
    if (state.Dead()) return false;
    PlaceForced(state, round);
    ApplyColorLineLock(state, round);
    ApplyLineColorLock(state, round);
    ApplyMatching(state, round);
    if (!round.Progress() && hardest >= CowRule::CommonBasic) ApplyCommonBasic(state, round);
    if (!round.Progress() && hardest >= CowRule::CommonEnhanced) ApplyCommonEnhanced(state, round, budget);
    // Looks for a dead state even when no rule has closed anything. The round can still report
    // progress, so callers must ask Dead themselves.
    state.CheckDead();
    return round.Progress();
}

bool PropagateCheap(CowRuleState& state, CowBudget& budget) {
    while (!state.Dead() && !state.IsSolved()) {
        CowRound round;
        // Matching as the hardest keeps hypotheses out, so ApplyCommonEnhancedUnit can call this
        // without nesting.
        RunRound(state, round, CowRule::Matching, budget);
        budget.Pay(round);
        // Solved is asked first: HasLeft would set `exceeded` and throw away a solution reached
        // with the last of the budget.
        if (state.IsSolved() || !budget.HasLeft() || !round.Progress()) break;
    }
    return !state.Dead() && !budget.exceeded;
}

CowRuleState BuildState(const CowField& field, const Cells& cows, const Cells& excluded) {
    CowRuleState state(field);
    for (const int cow : cows) state.PlaceCow(cow);
    for (const int cell : excluded) state.Exclude(cell);
    return state;
}

CowLogicReport SolveLogic(const CowField& field, const Cells& givens, CowRule hardest, CowBudget budget) {
    CowLogicReport report;
    try {
        CowRuleState state = BuildState(field, givens);
        // A round in which the budget ran out is not counted. `round` is emptied each time because
        // RunRound adds to it and reads its progress from it.
        for (CowRound round; !state.IsSolved() && RunRound(state, round, hardest, budget) && !budget.exceeded;
             round = {}) {
            report.Score += round.Score;
            report.MaxTier = std::max(report.MaxTier, round.MaxTier);
            ++report.Rounds;
            std::ranges::copy(round.Steps, std::back_inserter(report.Steps));
            budget.Pay(round);
            if (!state.IsSolved() && !budget.HasLeft()) break;
        }
        report.Solved = state.IsSolved();
        report.DeadEnd = state.Dead();
        report.BudgetExceeded = budget.exceeded;
        report.Answer = state.CollectCows();
    } catch (const std::invalid_argument& error) {
        report.Error = error.what();
        report.DeadEnd = true;
    }
    return report;
}

// ---- Searches

int CountSolutions(const CowField& field, const Cells& givens, int limit, CowBudget budget) {
    // Reaching `limit` means at least that many, so a limit of 2 and a result of 1 prove a single
    // solution. A field refused with invalid_argument gives 0.
    const size_t found = Solutions(field, givens, limit, budget).size();
    return budget.exceeded ? -1 : static_cast<int>(found);
}

std::optional<Cells> TryFill(const CowField& field, const Cells& givens, CowBudget& budget) {
    const std::vector<Cells> found = Solutions(field, givens, 1, budget);
    // None can mean no solution or no budget; `budget.exceeded`, which the caller sees through the
    // reference, tells which.
    return found.empty() ? std::nullopt : std::optional(found.front());
}

}  // namespace CowRuleSolver
}  // namespace FindNiuniu
