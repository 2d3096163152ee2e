/*
 * Ends a test's game by turning the player's complaints into test failures, then prints the log's
 * last 40 lines if anything failed.
 */
#include "GameStage/GameStage.h"

#include <exception>
#include <span>

GameStage::~GameStage() {
    for (const std::string& complaint : Complaints()) ADD_FAILURE() << complaint;
    // The complaints are added first so that they count here. An exception in flight also prints
    // the log, as the test has not been marked as failed yet.
    if (!testing::Test::HasFailure() && std::uncaught_exceptions() == 0) return;
    const auto lines = log.Lines();
    for (const auto& line : std::span(lines).last(std::min<size_t>(lines.size(), 40)))
        fmt::print("  | {}\n", line.text);
}
