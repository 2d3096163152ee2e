#pragma once
#include "FindNiuniu/Rules/CowRuleSolver.h"

namespace FindNiuniu {

enum class CowHintRule : int32_t { Direct, Single, LineLock, Matching, CommonBasic, CommonEnhanced };

struct CowHint {
    int target = 0;
    Cells evidence;  // the rest of the unit in which the cow was forced
    CowHintRule rule = CowHintRule::Direct;
};

enum class CowHintStepKind : int32_t { None, Cow, Exclude, DeadEnd };

struct CowHintStep {
    CowHintStepKind kind = CowHintStepKind::None;
    int cow = -1;
    Cells excluded = {};
    CowRule rule = CowRule::Single;
    int conflictCell = -1;
    bool conclusionConflict = false;  // the rules or the level are at fault, not the player's marks

    static CowHintStep CowAt(int index, CowRule rule) { return {CowHintStepKind::Cow, index, {}, rule}; }
    static CowHintStep ExcludeCells(Cells cells, CowRule rule) {
        return {CowHintStepKind::Exclude, -1, std::move(cells), rule};
    }
    static CowHintStep DeadAt(int cell, bool conclusionConflict) {
        return {.kind = CowHintStepKind::DeadEnd, .conflictCell = cell, .conclusionConflict = conclusionConflict};
    }
};

struct CowHintRound {
    Cells cows, excluded;
    std::vector<CowRule> rules;
    int score = 0;
    bool deadEnd = false, progress = false;
};

// Help for a player, reasoned from his marks. What he is given never rests on a wrong mark. It keeps nothing between
// calls, and takes a field that makes no sense for a dead end.
namespace CowHintSolver {

// One step, by the easiest rule that gives any: a forced cow, a cow's shadow, the two locks, matching, common shadows.
CowHintStep ResolveStep(const CowBoard& board);
std::optional<CowHint> TryFindNext(const CowBoard& board);
// All that the rules can cross out from here. None when the marks leave no solution.
std::optional<Cells> CollectDeterminableCrosses(const CowBoard& board);
CowHintRound TryNextRound(const CowBoard& board);

int FindMarkConflict(const CowBoard& board);  // the first cell whose mark the answer contradicts, or -1
bool IsAnswerCow(const CowBoard& board, int index);
CowHintRule MapRule(CowRule rule);

}  // namespace CowHintSolver
}  // namespace FindNiuniu
