#pragma once
#include <optional>
#include <string>

#include "FindNiuniu/Rules/CowRuleState.h"

namespace FindNiuniu {

// The ways in which a person reasons, from the easiest. A rule's value is also the weight of its steps.
enum class CowRule : int32_t {
    Direct,             // a cow rules out its shadow
    Single,             // a unit has one cell left
    ColorLineLock,      // a region lies in one line, which no other can use then
    LineColorLock = 2,  // a line lies in one region, whose cow is in it then
    Matching,           // some regions use up as many lines
    CommonBasic,        // a cell lies in the shadow of every candidate of a unit
    CommonEnhanced,     // whichever candidate is tried, the same follows
    Guess,
};

struct CowRuleStep {
    CowRule rule = CowRule::Direct;
    Cells cows, excluded;  // in the order in which they were closed
    CowUnit unit;          // that it reasoned about
    int Weight() const { return static_cast<int>(rule); }
};

// What one pass over the rules has done.
struct CowRound {
    Cells Cows, Excluded;
    std::vector<CowRuleStep> Steps;
    std::vector<CowRule> Rules;  // each once, in order of first use
    int Score = 0, MaxTier = 0;

    bool Progress() const { return !Steps.empty(); }
    bool AddStep(CowRuleStep step);  // false for one that did nothing: it is not kept
};

struct CowLogicReport {
    bool Solved = false, DeadEnd = false, BudgetExceeded = false;
    int Score = 0, Rounds = 0, MaxTier = 0;
    Cells Answer;
    std::string Error;
    std::vector<CowRuleStep> Steps;
};

// A hypothesis or a node of a search costs 1, a round the cows that it places and the cells that it closes.
struct CowBudget {
    static constexpr int DefaultBudget = 2'000'000;
    int left = DefaultBudget;
    bool exceeded = false;

    bool HasLeft() { return !(exceeded = exceeded || left <= 0); }  // asking in vain exceeds it
    bool TakeOne();
    void Pay(const CowRound& round);
};

namespace CowBipartite {
// Free regions and the free `lines` must pair up. Closes the cells of those pairs that no complete pairing uses, of at
// most `maxEdges` pairs. False when there is no pairing.
bool TryExcludeInfeasible(CowRuleState& state, CowUnitKind lines, Cells& excluded, int maxEdges = INT32_MAX);
}  // namespace CowBipartite

// Every rule changes the state, notes its steps in the round, and stops when the state is dead.
namespace CowRuleSolver {

enum class Reach { All, FirstOnly };
void PlaceForced(CowRuleState& state, CowRound& round);
bool PlaceOne(CowRuleState& state, CowRound& round, int index, CowUnit unit);
void ApplyColorLineLock(CowRuleState& state, CowRound& round, Reach reach = Reach::All);
void ApplyLineColorLock(CowRuleState& state, CowRound& round, Reach reach = Reach::All);
void ApplyMatching(CowRuleState& state, CowRound& round, Reach reach = Reach::All);
void ApplyCommonBasic(CowRuleState& state, CowRound& round, Reach reach = Reach::All);
void ApplyCommonEnhanced(CowRuleState& state, CowRound& round, CowBudget& budget);

// The cheap rules, then the common ones up to `hardest` while nothing has come of it. Says whether something has.
bool RunRound(CowRuleState& state, CowRound& round, CowRule hardest, CowBudget& budget);
bool PropagateCheap(CowRuleState& state, CowBudget& budget);  // false: dead, or out of budget

CowRuleState BuildState(const CowField& field, const Cells& cows, const Cells& excluded = {});

// ---- For those who check and rate levels
CowLogicReport SolveLogic(const CowField& field, const Cells& givens, CowRule hardest, CowBudget budget = {});
int CountSolutions(const CowField& field, const Cells& givens, int limit, CowBudget budget = {});  // -1: out of budget
std::optional<Cells> TryFill(const CowField& field, const Cells& givens, CowBudget& budget);

}  // namespace CowRuleSolver
}  // namespace FindNiuniu
