// Prints the table of levels:
//
//     cmake --build --preset play --target cow-levels
//     build/play/game/FindNiuniu/cow-levels > content/tables/FindNiuNiu/Normal/FindNiuNiuNormal_0001.xml
//
// A grown field seldom has one solution and hardly ever the difficulty that is wanted. So single cells change sides for
// as long as that brings it nearer to its recipe. Difficulty is what a player meets who follows the hints: the hardest
// rule, and the effort, which is the sum of the weights of all steps that take some thought.
#include <fmt/format.h>

#include <algorithm>

#include "FindNiuniu/Rules/CowGenerator.h"
#include "FindNiuniu/Rules/CowHintSolver.h"

using namespace FindNiuniu;
using engine::Random;

namespace {

struct Recipe {
    int size;
    CowRule hardest;
    int effort;
    int shown = 0;  // cows that stand there from the start
};

// Each size begins a little easier than the last one ended.
std::vector<Recipe> Recipes() {
    using enum CowRule;
    std::vector<Recipe> all{
        {5, Single, 0, 1}, {5, Single, 0}, {5, ColorLineLock, 2}, {5, ColorLineLock, 4}, {5, CommonBasic, 6}};
    const auto series = [&](int size, int count, int from, int to) {
        for (int i = 0; i < count; ++i)
            all.push_back({size, i < 2 ? ColorLineLock : CommonBasic, from + (to - from) * i / (count - 1) / 2 * 2});
    };
    series(6, 9, 4, 20);
    series(7, 13, 8, 32);
    series(8, 16, 12, 46);
    series(9, 17, 16, 64);
    return all;
}

// 0: just what is wanted.
int Distance(const CowField& field, const Cells& cows, const Recipe& recipe) {
    CowBoard board;
    std::vector<bool> answer(field.CellCount());
    for (const int cow : cows) answer[cow] = true;
    board.Init(field, answer);
    int effort = 0;
    CowRule hardest = CowRule::Direct;
    for (CowHintStep step; (step = CowHintSolver::ResolveStep(board)).kind != CowHintStepKind::None;) {
        if (step.kind == CowHintStepKind::DeadEnd || step.rule > recipe.hardest) break;
        board.ForceCow(step.cow);
        for (const int cell : step.excluded) board.TrySetCross(cell, true);
        if (step.rule > CowRule::Single) effort += static_cast<int>(step.rule);
        hardest = std::max(hardest, step.rule);
    }
    if (!board.AllCowsFound()) return 100 + static_cast<int>(board.CellsMarked(CellMark::None).size());

    // A region of one cell gives its cow away, and one that swallows the field is dull to look at.
    int flaws = hardest != recipe.hardest;
    for (int region = 0; region < field.RegionCount; ++region) {
        const auto cells = std::ranges::count(field.RegionOf, region);
        flaws += (cells == 1 && recipe.effort > 4) + std::max<int>(0, cells - recipe.size * 5 / 2);
    }
    return std::min(std::abs(effort - recipe.effort) + 3 * flaws, 99);
}

std::optional<CowField> Shape(const Cells& cows, const Recipe& recipe, Random& rng) {
    constexpr int Changes = 1500;
    constexpr double MostRagged = 0.24;
    Cells seeds = cows;
    rng.Shuffle(seeds);  // or a region's colour would tell its cow's row
    auto field = CowGenerator::GrowRegions(seeds, rng);
    if (!field) return std::nullopt;
    int distance = Distance(*field, cows, recipe);
    for (int change = 0; change < Changes && distance > 0; ++change) {
        const int cell = rng.Range(field->CellCount());
        const Cells sides = field->Sides(cell);
        CowField changed = *field;
        changed.RegionOf[cell] = field->RegionOf[sides[rng.Range(static_cast<int>(sides.size()))]];
        if (changed.RegionOf == field->RegionOf || std::ranges::count(cows, cell) > 0) continue;
        if (!CowRules::AreRegionsConnected(changed) || CowRating::Irregularity(changed) > MostRagged) continue;
        if (const int now = Distance(changed, cows, recipe); now <= distance) field = changed, distance = now;
    }
    return distance == 0 ? field : std::nullopt;
}

void PrintLevel(int level, const Recipe& recipe) {
    Random rng(level);
    Cells cows;
    std::optional<CowField> field;
    while (!field) field = Shape(cows = *CowGenerator::TryPlaceCows(recipe.size, rng), recipe, rng);

    std::string cells, all, shown;
    for (int cell = 0; cell < field->CellCount(); ++cell)
        cells += fmt::format("{}{}", cell > 0 && field->ColOf(cell) == 0 ? "|" : "", field->RegionOf[cell]);
    for (int row = 0; row < recipe.size; ++row) {
        all += fmt::format("{}{},{}", row > 0 ? ";" : "", row, field->ColOf(cows[row]));
        if (row < recipe.shown) shown = all;
    }
    fmt::print("    <info Level=\"{0}\" Size=\"{1}x{1}\" Cells=\"{2}\" Cows=\"{3}\" InitCows=\"{4}\"/>\n", level,
               recipe.size, cells, all, shown);
}

}  // namespace

int main() {
    fmt::print(
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
        "<!-- Fields by region, one character a cell, and the cows in them. Made by game/FindNiuniu/Levels.main.cpp. "
        "-->\n"
        "<data>\n  <Normal>\n");
    int level = 0;
    for (const Recipe& recipe : Recipes()) PrintLevel(++level, recipe);
    fmt::print("  </Normal>\n</data>\n");
}
