/*
 * Makes cow puzzles, solves them and rates them. TryGenerate runs the whole path: place cows, grow
 * one region around each, keep the field only if it has a single solution that simple logic can
 * reach, then score it. Two solvers share the work: Solutions searches exhaustively and settles
 * uniqueness, while SimpleLogic reasons without guessing and reports the hardest kind of step it
 * needed. Both rest on Clash, as does the check of a finished solution. Region numbers follow the
 * order of the cows that were handed in.
 */
#include "FindNiuniu/Rules/CowGenerator.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>
#include <utility>

#include "core/Changes.h"
#include "core/maths/Maths.h"

namespace FindNiuniu {
using engine::Random;
using engine::Maths::RoundHalfEven;

namespace {

std::vector<int> UpTo(int end) {
    std::vector<int> numbers(end);
    std::iota(numbers.begin(), numbers.end(), 0);
    return numbers;
}

std::vector<Cells> BuildRegionCells(const CowField& field) {
    // Each RegionOf value must lie in 0 to RegionCount - 1, as it is used as an index unchecked.
    // Cells within a region come out ascending.
    std::vector<Cells> cells(field.RegionCount);
    for (int cell = 0; cell < field.CellCount(); ++cell) cells[field.RegionOf[cell]].push_back(cell);
    return cells;
}

// Whether cows cannot stand on both.
bool Clash(const CowField& field, int one, int other) {
    const int rows = std::abs(field.RowOf(one) - field.RowOf(other)),
              cols = std::abs(field.ColOf(one) - field.ColOf(other));
    // A cell clashes with itself too, since the row distance is 0. Duplicate cows are refused and
    // placed cows removed from the open cells by this.
    return rows == 0 || cols == 0 || (rows == 1 && cols == 1) || field.RegionOf[one] == field.RegionOf[other];
}

bool FitsAmong(const CowField& field, int cell, const Cells& cows) {
    return std::ranges::none_of(cows, [&](int cow) { return Clash(field, cell, cow); });
}

// Backtracks row by row: cowCols holds the column of each row above, so its length is the row to
// fill. For size 4, a start in column 0 leads nowhere and is popped again, while 1, 3, 0, 2 works.
// Sizes 2 and 3 have no arrangement and give false.
bool PlaceRow(int size, std::vector<int>& cowCols, Random& rng) {
    if (std::ssize(cowCols) == size) return true;
    std::vector<int> cols = UpTo(size);
    rng.Shuffle(cols);
    for (const int col : cols) {
        // Only the row directly above can touch this one, so the distance is tested against the
        // last column alone.
        if (std::ranges::count(cowCols, col) > 0 || (!cowCols.empty() && std::abs(col - cowCols.back()) < 2)) continue;
        cowCols.push_back(col);
        if (PlaceRow(size, cowCols, rng)) return true;
        cowCols.pop_back();
    }
    return false;
}

// Regions that spread from their cows.
class Growth {
public:
    explicit Growth(const Cells& cows)
        : size(static_cast<int>(cows.size())),
          field{size, size, size, std::vector<int>(size * size, Free)},
          frontiers(size),
          sizes(size) {
        // All cows claim their cells before a frontier is collected, so that no frontier takes in
        // another region's cow.
        for (int region = 0; region < size; ++region) field.RegionOf[cows[region]] = region;
        for (int region = 0; region < size; ++region) Join(region, cows[region]);
    }

    int SizeOf(int region) const { return sizes[region]; }
    bool CanGrow(int region) const { return !frontiers[region].empty(); }
    bool IsDone() const { return std::ranges::count(field.RegionOf, Free) == 0; }

    // False when the cell that it drew has been taken meanwhile.
    bool TryGrow(int region, Random& rng) {
        Cells& frontier = frontiers[region];
        // Swapping the drawn cell to the end lets it be removed without shifting the rest. The
        // frontier must not be empty, which CanGrow tells.
        std::swap(frontier[rng.Range(static_cast<int>(frontier.size()))], frontier.back());
        const int cell = frontier.back();
        frontier.pop_back();
        if (field.RegionOf[cell] != Free) return false;
        Join(region, cell);
        return true;
    }

    // What is still free goes to a region beside it.
    std::optional<CowField> Filled() {
        // Works in place and in ascending order, so cells filled earlier pass their region on to
        // later ones. Past cell 0 the cell above or to the left already has a region, so this
        // fails only when cell 0 and its sides are all free.
        for (int cell = 0; cell < field.CellCount(); ++cell)
            if (field.RegionOf[cell] == Free && (field.RegionOf[cell] = FindAdjacentRegion(cell)) == Free)
                return std::nullopt;
        return field;
    }

private:
    static constexpr int Free = -1;

    void Join(int region, int cell) {
        field.RegionOf[cell] = region;
        ++sizes[region];
        // A cell can enter a frontier twice, or several frontiers at once. TryGrow sorts that out
        // when it draws one that is taken.
        for (const int side : field.Sides(cell))
            if (field.RegionOf[side] == Free) frontiers[region].push_back(side);
    }

    int FindAdjacentRegion(int cell) const {
        for (const int side : field.Sides(cell))
            if (field.RegionOf[side] != Free) return field.RegionOf[side];
        return Free;
    }

    // Must stay the first member, because the ones below are built from it.
    int size;
    CowField field;
    std::vector<Cells> frontiers;
    std::vector<int> sizes;
};

std::vector<int> DrawTargetSizes(int size, Random& rng) {
    const int area = size * size;
    std::vector<int> targets(size);
    for (int& weight : targets) weight = rng.Range(1, 13);
    const double total = std::accumulate(targets.begin(), targets.end(), 0);
    // Rounding can miss the area. For size 5, weights 3, 3, 3, 3, 4 give 5, 5, 5, 5, 6, which is
    // 26 instead of 25, so one cell is taken off below.
    for (int& target : targets) target = std::max(1, static_cast<int>(RoundHalfEven(target / total * area)));

    int excess = std::accumulate(targets.begin(), targets.end(), -area);
    for (int draws = 0; excess != 0 && draws < 4 * area; ++draws) {
        int& target = targets[rng.Range(size)];
        const int change = excess > 0 ? -1 : 1;
        // A target never drops below 1. The sum may then stay off the area, which growth
        // tolerates, as Filled hands out what is left.
        if (target + change < 1) break;
        target += change, excess += change;
    }
    return targets;
}

// Depth-first search that settles one region per level, so the cows of a solution are in region
// order. It stops at the limit: 2 is enough to tell a unique solution from several.
std::vector<Cells> Solutions(const CowField& field, int limit) {
    const std::vector<Cells> regions = BuildRegionCells(field);
    std::vector<Cells> found;
    Cells cows;
    const auto search = [&](const auto& deeper) -> void {
        if (cows.size() == regions.size()) return found.push_back(cows);
        for (const int cell : regions[cows.size()]) {
            if (std::ssize(found) >= limit || !FitsAmong(field, cell, cows)) continue;
            cows.push_back(cell);
            deeper(deeper);
            cows.pop_back();
        }
    };
    search(search);
    return found;
}

class SimpleLogic {
public:
    explicit SimpleLogic(const CowField& field) : field(field), open(UpTo(field.CellCount())) {}

    std::optional<CowLogicSolver::Solution> Solve() {
        // Repeats until a whole pass leaves the number of open cells unchanged.
        for (size_t before = 0; engine::Changes(before, open.size());) {
            for (int region = 0; region < field.RegionCount; ++region) PlaceIfOnly(OpenIn(region), 0);
            for (const Line line : {&CowField::RowOf, &CowField::ColOf})
                for (int index = 0; index < field.Rows; ++index)
                    PlaceIfOnly(OpenWhere([&](int cell) { return (field.*line)(cell) == index; }), 1);
            for (int region = 0; region < field.RegionCount; ++region)
                for (const Line line : {&CowField::RowOf, &CowField::ColOf}) Lock(region, line);
        }
        // Being stuck means that these rules do not suffice, not that the field has no solution.
        if (std::ssize(solution.cows) < field.RegionCount) return std::nullopt;
        std::ranges::sort(solution.cows);
        return solution;
    }

private:
    using Line = int (CowField::*)(int) const;

    template <class Test>
    Cells OpenWhere(const Test& test) const {
        Cells cells;
        std::ranges::copy_if(open, std::back_inserter(cells), test);
        return cells;
    }
    Cells OpenIn(int region) const {
        return OpenWhere([&](int cell) { return field.RegionOf[cell] == region; });
    }

    void PlaceIfOnly(const Cells& cells, int tier) {
        if (cells.size() != 1) return;
        solution.cows.push_back(cells[0]);
        solution.maxTier = std::max(solution.maxTier, tier);
        // Takes the cow's own cell out as well, so it is not placed a second time in a later step.
        std::erase_if(open, [&](int cell) { return Clash(field, cell, cells[0]); });
    }

    // If a region's open cells share a line, its cow will fill that line, and other regions lose
    // their cells there. With 5 columns, open cells 6 and 8 are both in row 1, so 5, 7 and 9 go if
    // they belong to others.
    void Lock(int region, Line line) {
        const Cells own = OpenIn(region);
        const auto isInLine = [&](int cell) { return (field.*line)(cell) == (field.*line)(own[0]); };
        // The empty test has to come first, since isInLine reads own[0].
        if (own.empty() || !std::ranges::all_of(own, isInLine)) return;
        if (std::erase_if(open, [&](int cell) { return isInLine(cell) && field.RegionOf[cell] != region; }) > 0)
            solution.maxTier = 2;
    }

    const CowField& field;
    Cells open;
    CowLogicSolver::Solution solution;
};

}  // namespace

// ---- Making

std::optional<Cells> CowGenerator::TryPlaceCows(int size, Random& rng) {
    Cells cows;
    if (!PlaceRow(size, cows, rng)) return std::nullopt;
    // Turns columns into cell indices: 1, 3, 0, 2 at size 4 become 1, 7, 8, 14.
    for (int row = 0; row < size; ++row) cows[row] += row * size;
    return cows;
}

std::optional<CowField> CowGenerator::GrowRegions(const Cells& cows, Random& rng) {
    const int size = static_cast<int>(cows.size());
    const std::vector<int> targets = DrawTargetSizes(size, rng);
    Growth growth(cows);
    // A region with an empty frontier counts as satisfied even below its target; otherwise it
    // would be picked forever. A failed draw still shortens the frontier, so the loop ends.
    const auto deficit = [&](int region) {
        return growth.CanGrow(region) ? targets[region] - growth.SizeOf(region) : 0;
    };
    for (const std::vector<int> regions = UpTo(size); !regions.empty();) {
        const int neediest = *std::ranges::max_element(regions, {}, deficit);
        if (deficit(neediest) < 1) break;
        growth.TryGrow(neediest, rng);
    }
    return growth.Filled();
}

std::optional<CowField> CowGenerator::GrowRegionsUniform(const Cells& cows, Random& rng) {
    Growth growth(cows);
    std::vector<int> order = UpTo(static_cast<int>(cows.size()));
    // Each round offers every region one draw. Growth ends once a round adds nothing, even if the
    // draws merely hit taken cells, and Filled does the rest.
    for (bool grew = true; std::exchange(grew, false) && !growth.IsDone();) {
        rng.Shuffle(order);
        for (const int region : order) grew |= growth.CanGrow(region) && growth.TryGrow(region, rng);
    }
    return growth.Filled();
}

std::optional<CowGenerator::Puzzle> CowGenerator::TryGenerate(int size, Random& rng, int maxAttempts) {
    for (int attempt = 0; attempt < maxAttempts; ++attempt) {
        const auto cows = TryPlaceCows(size, rng);
        const auto field = cows ? GrowRegions(*cows, rng) : std::nullopt;
        if (!field || CowSolver::CountSolutions(*field, 2) != 1) continue;
        const auto solution = CowLogicSolver::TrySolve(*field);
        if (!solution) continue;
        BoardRating rating{size, solution->maxTier, CowRating::Irregularity(*field), CowRating::SizeVariance(*field)};
        rating.difficultyScore = CowRating::Score(size, rating.maxTier, rating.irregularity, rating.sizeVariance);
        return Puzzle{*field, solution->cows, rating};
    }
    return std::nullopt;
}

// ---- Solving

int CowSolver::CountSolutions(const CowField& field, int limit) {
    return static_cast<int>(Solutions(field, limit).size());
}

std::optional<Cells> CowSolver::TrySolve(const CowField& field) {
    // The cows come in region order here, whereas CowLogicSolver sorts them by cell.
    const std::vector<Cells> found = Solutions(field, 1);
    return found.empty() ? std::nullopt : std::optional(found.front());
}

std::optional<CowLogicSolver::Solution> CowLogicSolver::TrySolve(const CowField& field) {
    return SimpleLogic(field).Solve();
}

// ---- Judging

double CowRating::Irregularity(const CowField& field) {
    double ratios = 0;
    int regions = 0;
    for (const Cells& cells : BuildRegionCells(field)) {
        if (cells.empty()) continue;
        double perimeter = 4.0 * static_cast<double>(cells.size());
        // Each shared side is subtracted once from either cell. A 2x2 block has 16 - 8 = 8 and a
        // ratio of 8 / (4 * 2) = 1, which rates 0; a row of four has 10, a ratio of 1.25, and
        // rates about 0.17.
        for (const int cell : cells)
            for (const int side : field.Sides(cell)) perimeter -= field.RegionOf[side] == field.RegionOf[cell];
        ratios += perimeter / (4 * std::sqrt(static_cast<double>(cells.size())));
        ++regions;
    }
    return regions > 0 ? std::clamp((ratios / regions - 1) / 1.5, 0.0, 1.0) : 0;
}

double CowRating::SizeVariance(const CowField& field) {
    if (field.RegionCount < 1 || field.CellCount() < 1) return 0;
    const double mean = static_cast<double>(field.CellCount()) / field.RegionCount;
    double squares = 0;
    for (const Cells& cells : BuildRegionCells(field)) {
        const double away = static_cast<double>(cells.size()) - mean;
        squares += away * away;
    }
    // The standard deviation relative to the mean: regions of 3 and 1 cells have mean 2 and
    // deviation 1, which gives 0.5.
    return std::min(std::sqrt(squares / field.RegionCount) / mean, 1.0);
}

int CowRating::Score(int size, int maxTier, double irregularity, double sizeVariance) {
    // Size 6, tier 2, irregularity 0.2 and variance 0.4 give 25 + 24 + 3 + 2 = 54. Sizes below 5
    // subtract.
    return static_cast<int>(RoundHalfEven((size - 5) * 25 + maxTier * 12 + irregularity * 15 + sizeVariance * 5));
}

bool CowRules::IsValidSolution(const Cells& cows, const CowField& field) {
    // As many cows as regions, with no two in the same one, leaves exactly one for each region.
    if (std::ssize(field.RegionOf) != field.CellCount() || std::ssize(cows) != field.RegionCount) return false;
    Cells checked;
    for (const int cow : cows) {
        if (!field.Contains(cow) || field.RegionOf[cow] < 0 || field.RegionOf[cow] >= field.RegionCount) return false;
        if (!FitsAmong(field, cow, checked)) return false;
        checked.push_back(cow);
    }
    return true;
}

bool CowRules::AreRegionsConnected(const CowField& field) {
    if (field.RegionCount < 1) return true;
    std::vector<uint8_t> visited(field.CellCount());
    const auto flood = [&](const auto& further, int cell) -> size_t {
        size_t reached = 1;
        visited[cell] = true;
        for (const int side : field.Sides(cell))
            if (!visited[side] && field.RegionOf[side] == field.RegionOf[cell]) reached += further(further, side);
        return reached;
    };
    // A region is connected when the flood from its first cell reaches as many cells as it has. An
    // empty region fails.
    return std::ranges::all_of(BuildRegionCells(field), [&](const Cells& cells) {
        return !cells.empty() && flood(flood, cells[0]) == cells.size();
    });
}

}  // namespace FindNiuniu
