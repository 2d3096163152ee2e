// Makes the levels that are missing from content/ropes; its README says how and when.
#include <fmt/core.h>

#include <filesystem>
#include <fstream>

#include "DadaZARA.Levels/Book/RopeKnots.h"
#include "DadaZARA.Levels/Layout/Refusals.h"

using namespace DadaZARA;

namespace {

constexpr int MostAttempts = 400;

bool MakeLevel(int number, const std::filesystem::path& file) {
    // The attempt feeds the random numbers, so a run that is repeated goes through the same
    // attempts and ends with the same one. Only a Refusal leads to the next; other exceptions end
    // the program.
    for (int attempt = 0; attempt < MostAttempts; ++attempt) {
        try {
            const RopeBookLevel level = RopeKnots::RunToEnd(RopeKnots::Make(number, attempt));
            fmt::print(stderr, "level {}: {} ropes, {} crossings, {} moves\n", number, level.Layout.Ropes.size(),
                       RopeKnots::CountCrossings(level.Layout), level.Solution.Steps.size());
            // The flush comes before the stream is turned into a bool, so that a failed write
            // shows in the result.
            return static_cast<bool>(std::ofstream(file) << level.ToXml() << std::flush);
        } catch (const Refusal& refusal) {
            fmt::print(stderr, "level {}, attempt {}: {}\n", number, attempt, refusal.what());
        }
    }
    return false;
}

}  // namespace

int main(int count, char** arguments) {
    if (count < 3) {
        fmt::print(stderr, "rope-knots FOLDER NUMBER…\n");
        return 2;
    }
    // Must exist before the first level is made, since RunToEnd looks it up through
    // Application::Current().
    engine::Application application;
    for (const char* word : std::span(arguments + 2, count - 2)) {
        // A word that is no number becomes 0 and fails the range check below.
        const int number = engine::ParseInt(word).value_or(0);
        const auto file = std::filesystem::path(arguments[1]) / RopeBookLevel::FileName(number);
        // Files that exist are left as they are. The first failure ends the run, and later numbers
        // are not tried.
        if (number >= 1 && number <= 2 * RopeBookLevel::Count &&
            (std::filesystem::exists(file) || MakeLevel(number, file)))
            continue;
        fmt::print(stderr, "Level {} could not be made.\n", word);
        return 1;
    }
}
