/*
 * Turns the marks on a board into a CowRuleState and runs the deduction rules on it until there is
 * something to tell. ResolveStep builds its state with PlaceCowVisible, takes a single step and
 * checks it against the stored answer. The other searches build theirs with PlaceCow and work in
 * rounds: up to the first cow, to the last cross, or through one round. An empty optional from the
 * builders stands for a dead state, which each search reports in its own way.
 */
#include "FindNiuniu/Rules/CowHintSolver.h"

#include <stdexcept>
#include <utility>

namespace FindNiuniu::CowHintSolver {
using namespace CowRuleSolver;
using enum CowUnitKind;

namespace {

// The marks as a state, with the cows put in by `place`. None when it is dead.
template <class Place>
std::optional<CowRuleState> BuildMarks(const CowBoard& board, const Place& place) try {
    CowRuleState state(board);
    for (const int cow : board.CellsMarked(CellMark::Cow)) place(state, cow);
    for (const CellMark mark : {CellMark::Cross, CellMark::Wrong})
        for (const int cell : board.CellsMarked(mark)) state.Exclude(cell);
    return state.Dead() ? std::nullopt : std::optional(std::move(state));
} catch (const std::invalid_argument&) {
    // An invalid_argument thrown while the state is built ends as the same empty optional as a
    // dead state, so callers need only one test.
    return std::nullopt;
}

std::optional<CowRuleState> BuildVisibleState(const CowBoard& board) {
    return BuildMarks(board, [](CowRuleState& state, int cow) { state.PlaceCowVisible(cow); });
}

std::optional<CowRuleState> BuildPropagatedState(const CowBoard& board) {
    return BuildMarks(board, [](CowRuleState& state, int cow) { state.PlaceCow(cow); });
}

// Of several, that of the lowest region, then the first in reading order. -1: none.
int FindForcedCandidate(const CowRuleState& state) {
    // Pairs compare by region first, then by cell: cell 9 in region 0 beats cell 2 in region 1.
    const auto rank = [&](int cell) { return std::pair(state.Field().RegionOf[cell], cell); };
    int best = -1;
    for (const CowUnit unit : state.RequiredUnits()) {
        const int only = state.CowOf(unit) < 0 ? state.FindOnlyCandidate(unit) : -1;
        if (only >= 0 && (best < 0 || rank(only) < rank(best))) best = only;
    }
    return best;
}

// The lines of two cows cross, so when TryNextRound gathers several shadows in one list, the
// search in `found` keeps a shared cell from being told twice.
void AddUnmarked(const CowBoard& board, const Cells& cells, Cells& found) {
    for (const int cell : cells)
        if (board.GetMark(cell) == CellMark::None && std::ranges::count(found, cell) == 0) found.push_back(cell);
}

// The first piece of a cow's shadow that he has not crossed out: its two lines, its region, its neighbours.
Cells FirstDirectGroup(const CowBoard& board, const CowRuleState& state) {
    Cells found;
    for (const int cow : board.CellsMarked(CellMark::Cow)) {
        for (const CowUnitKind line : {Row, Col}) AddUnmarked(board, state.CellsOf(state.UnitOf(line, cow)), found);
        if (found.empty()) AddUnmarked(board, state.CellsOf(state.UnitOf(Region, cow)), found);
        if (found.empty()) AddUnmarked(board, board.Neighbors(cow), found);
        if (!found.empty()) break;
    }
    return found;
}

CowHintStep TryNextHintStep(const CowBoard& board) {
    auto state = BuildVisibleState(board);
    if (!state) return CowHintStep::DeadAt(-1, true);
    if (state->IsSolved()) return {};
    if (const int forced = FindForcedCandidate(*state); forced >= 0) return CowHintStep::CowAt(forced, CowRule::Single);
    if (Cells direct = FirstDirectGroup(board, *state); !direct.empty())
        return CowHintStep::ExcludeCells(std::move(direct), CowRule::Direct);

    // Called through a pointer the rules lose their default argument, so the reach must be passed.
    // The next rule gets its turn only when this one has closed nothing.
    for (const auto apply : {ApplyColorLineLock, ApplyLineColorLock, ApplyMatching, ApplyCommonBasic}) {
        CowRound round;
        apply(*state, round, Reach::FirstOnly);
        if (state->Dead()) return CowHintStep::DeadAt(-1, true);
        if (round.Progress()) return CowHintStep::ExcludeCells(round.Excluded, round.Rules.front());
    }
    return {};
}

// None when it brings nothing.
std::optional<CowRound> NextRound(CowRuleState& state) {
    CowRound round;
    CowBudget budget;
    // The budget is a formality, since RunRound spends it only on CommonEnhanced. A round that
    // kills the state is withheld, but the state stays dead, which CollectDeterminableCrosses asks
    // about afterwards.
    if (state.IsSolved() || !RunRound(state, round, CowRule::CommonBasic, budget) || state.Dead()) return std::nullopt;
    return round;
}

Cells BuildEvidence(const CowRuleState& state, const CowRuleStep& step) {
    Cells evidence = state.CellsOf(step.unit);
    std::erase(evidence, step.cows.front());
    return evidence;
}

// Places at most one forced cow, where RunRound places them all. Crosses that TryNextRound has
// already noted count as progress too, and then ApplyCommonBasic is not tried.
void RunHintRound(CowRuleState& state, CowRound& round) {
    if (const int forced = FindForcedCandidate(state); forced >= 0) PlaceOne(state, round, forced, {});
    for (const auto apply : {ApplyColorLineLock, ApplyLineColorLock, ApplyMatching}) apply(state, round, Reach::All);
    if (!round.Progress()) ApplyCommonBasic(state, round);
}

}  // namespace

bool IsAnswerCow(const CowBoard& board, int index) {
    return board.Contains(index) && index < std::ssize(board.Answer) && board.Answer[index];
}

int FindMarkConflict(const CowBoard& board) {
    // Unmarked cells are no conflict, and cells beyond a short or empty answer are not checked.
    // Cross and Wrong both claim that there is no cow.
    for (int cell = 0; cell < board.CellCount() && cell < std::ssize(board.Answer); ++cell)
        if (const CellMark mark = board.GetMark(cell);
            mark != CellMark::None && (mark == CellMark::Cow) != board.Answer[cell])
            return cell;
    return -1;
}

CowHintRule MapRule(CowRule rule) {
    // Works by equal numbers, so the two enums must keep the same order: both locks are 2 and
    // become LineLock, Matching is 3 in each. Guess, 6, has no counterpart.
    return rule == CowRule::Guess ? CowHintRule::Direct : static_cast<CowHintRule>(rule);
}

CowHintStep ResolveStep(const CowBoard& board) {
    if (const int conflict = FindMarkConflict(board); conflict >= 0) return CowHintStep::DeadAt(conflict, false);
    const CowHintStep step = TryNextHintStep(board);
    // A forced cow needs the answer to confirm it, so a board without one gets a dead end here,
    // while exclusions pass.
    if (step.kind == CowHintStepKind::Cow && !IsAnswerCow(board, step.cow)) return CowHintStep::DeadAt(step.cow, true);
    for (const int cell : step.excluded)
        if (IsAnswerCow(board, cell)) return CowHintStep::DeadAt(cell, true);
    return step;
}

std::optional<CowHint> TryFindNext(const CowBoard& board) {
    auto state = BuildPropagatedState(board);
    if (!state || FindMarkConflict(board) >= 0) return std::nullopt;
    while (const auto round = NextRound(*state))
        for (const CowRuleStep& step : round->Steps)
            if (!step.cows.empty()) return CowHint{step.cows.front(), BuildEvidence(*state, step), MapRule(step.rule)};
    return std::nullopt;
}

std::optional<Cells> CollectDeterminableCrosses(const CowBoard& board) {
    auto state = BuildPropagatedState(board);
    if (!state || FindMarkConflict(board) >= 0) return std::nullopt;
    while (NextRound(*state)) continue;
    if (state->Dead()) return std::nullopt;
    Cells crosses = board.CellsMarked(CellMark::None);
    // A cow that the rules have placed is no longer a candidate, so IsAllowed alone would have it
    // crossed out.
    std::erase_if(crosses, [&](int cell) { return state->IsAllowed(cell) || state->IsCow(cell); });
    return crosses;
}

CowHintRound TryNextRound(const CowBoard& board) {
    auto state = BuildPropagatedState(board);
    if (!state || state->IsSolved()) return {{}, {}, {}, 0, !state};
    CowRound round;
    Cells pending;  // closed in the state already, but not yet on his board
    for (const int cow : board.CellsMarked(CellMark::Cow)) AddUnmarked(board, state->Shadow(cow), pending);
    // Direct weighs 0, so these cells add nothing to the score. An empty `pending` leaves no step.
    round.AddStep({CowRule::Direct, {}, std::move(pending), {}});
    RunHintRound(*state, round);
    return {round.Cows, round.Excluded, round.Rules, round.Score, state->Dead(), !state->Dead() && round.Progress()};
}

}  // namespace FindNiuniu::CowHintSolver
