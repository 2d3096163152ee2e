// One complete pairing is found by augmenting paths (Kuhn). Another pair belongs to some complete pairing exactly when
// it lies on a cycle that alternates with this one: when its region and the partner of its line are in one strongly
// connected component (Tarjan) of the graph "this region could take that region's line".
#include "FindNiuniu/Rules/CowRuleSolver.h"

namespace FindNiuniu::CowBipartite {
namespace {

class Pairing {
public:
    Pairing(const CowRuleState& state, CowUnitKind lines)
        : linesOf(state.Field().RegionCount),
          matchLine(state.UnitCount(lines), -1),
          index(linesOf.size(), -1),
          low(linesOf.size()),
          component(linesOf.size(), -1) {
        for (int cell = 0; cell < state.Field().CellCount(); ++cell) {
            if (!state.IsAllowed(cell)) continue;
            const CowUnit line = state.UnitOf(lines, cell), region = state.UnitOf(CowUnitKind::Region, cell);
            std::vector<int>& known = linesOf[region.index];
            if (state.CowOf(line) < 0 && state.CowOf(region) < 0 && std::ranges::count(known, line.index) == 0)
                known.push_back(line.index);
        }
    }

    const std::vector<int>& LinesOf(int region) const { return linesOf[region]; }  // as first met

    bool TryMatch(int region) {
        std::vector<uint8_t> visited(matchLine.size());
        return TryAugment(region, visited);
    }

    // Once all free regions are matched.
    bool IsFeasible(int region, int line) {
        if (index[region] < 0) StrongConnect(region);
        return component[region] == component[matchLine[line]];
    }

private:
    bool TryAugment(int region, std::vector<uint8_t>& visited) {
        for (const int line : linesOf[region]) {
            if (visited[line]) continue;
            visited[line] = true;
            if (matchLine[line] >= 0 && !TryAugment(matchLine[line], visited)) continue;
            matchLine[line] = region;
            return true;
        }
        return false;
    }

    void StrongConnect(int region) {
        index[region] = low[region] = nextIndex++;
        stack.push_back(region);
        for (const int line : linesOf[region]) {
            const int other = matchLine[line];
            if (index[other] < 0) StrongConnect(other);
            if (component[other] < 0) low[region] = std::min(low[region], low[other]);
        }
        for (; low[region] == index[region] && component[region] < 0; stack.pop_back())
            component[stack.back()] = region;
    }

    std::vector<std::vector<int>> linesOf;
    std::vector<int> matchLine, index, low, component, stack;
    int nextIndex = 0;
};

}  // namespace

bool TryExcludeInfeasible(CowRuleState& state, CowUnitKind lines, Cells& excluded, int maxEdges) {
    constexpr auto Region = CowUnitKind::Region;
    if (state.Dead()) return false;
    if (!state.IsRequired(Region) || state.IsSolved()) return true;
    if (!state.IsRequired(lines)) return false;  // there are more of them than regions

    Pairing pairing(state, lines);
    for (int region = 0; region < state.UnitCount(Region); ++region)
        if (state.CowOf({Region, region}) < 0 && !pairing.TryMatch(region)) return false;

    for (int region = 0; region < state.UnitCount(Region); ++region)
        for (const int line : pairing.LinesOf(region)) {
            if (pairing.IsFeasible(region, line)) continue;
            for (const int cell : state.CellsOf({lines, line}))
                if (state.Field().RegionOf[cell] == region) state.Exclude(cell, &excluded);
            if (state.Dead() || --maxEdges <= 0) return true;
        }
    return true;
}

}  // namespace FindNiuniu::CowBipartite
