#pragma once
#include <optional>

#include "FindNiuniu/Rules/CowBoard.h"
#include "core/maths/Random.h"

// For whoever makes levels (Levels.main.cpp): square fields, and checks that owe nothing to the rules behind the hints.
namespace FindNiuniu {

enum class DifficultyTier : int32_t { Beginner, Easy, Normal, Advanced, Hard, Expert };

struct BoardRating {
    int size = 0, maxTier = 0;
    double irregularity = 0, sizeVariance = 0;  // 0 to 1
    int difficultyScore = 0;
};

namespace CowGenerator {
struct Puzzle {
    CowField field;
    Cells cows;  // in row order; region k has grown from the cow of row k
    BoardRating rating;
};
// One that has a single solution, which CowLogicSolver finds.
std::optional<Puzzle> TryGenerate(int size, engine::Random& rng, int maxAttempts);

std::optional<Cells> TryPlaceCows(int size, engine::Random& rng);
std::optional<CowField> GrowRegions(const Cells& cows, engine::Random& rng);         // to very different sizes
std::optional<CowField> GrowRegionsUniform(const Cells& cows, engine::Random& rng);  // taking turns
}  // namespace CowGenerator

// Tries everything.
namespace CowSolver {
int CountSolutions(const CowField& field, int limit);
std::optional<Cells> TrySolve(const CowField& field);  // by region
}  // namespace CowSolver

// Knows three things. Tier 0: a region has one cell left; 1: a line has; 2: a region lies in one line.
namespace CowLogicSolver {
struct Solution {
    Cells cows;  // in row order
    int maxTier = 0;
};
std::optional<Solution> TrySolve(const CowField& field);
}  // namespace CowLogicSolver

namespace CowRating {
double Irregularity(const CowField& field);  // 0 when all regions are squares
double SizeVariance(const CowField& field);
int Score(int size, int maxTier, double irregularity, double sizeVariance);
}  // namespace CowRating

namespace CowRules {
bool IsValidSolution(const Cells& cows, const CowField& field);
bool AreRegionsConnected(const CowField& field);
}  // namespace CowRules

}  // namespace FindNiuniu
