#pragma once
#include "DadaZARA.Levels/Book/RopeBookLevel.h"
#include "DadaZARA.Levels/Making/RopeSolutionReplay.h"
#include "core/Application.h"

// Makes and proves the game's own levels. Tasks take a tick a frame.
namespace DadaZARA::RopeKnots {

// What a level is made of; all of it grows with its number.
struct Recipe {
    int columns, rows, ropes;
    int crossings, hooks;                                  // at least
    int Moves() const { return (crossings + 3) * 3 / 8; }  // at least
};
Recipe RecipeOf(int number);

// The same number and attempt give the same level. Most attempts fail: they throw a Refusal with a short code.
engine::TaskOf<RopeBookLevel> Make(int number, int attempt);

// The ways in which every level must be won.
struct Pace {
    std::string_view name;
    RopeSolutionReplayOptions options;
};
inline constexpr Pace Paces[] = {{"30", {.Dt = 1.0f / 30}},
                                 {"60", {.Dt = 1.0f / 60}},
                                 {"uneven", {.Dt = 0.008f, .DtSpread = 0.025f}},
                                 {"thinking", {.PauseSeconds = 1.5f}}};
engine::TaskOf<RopeSolutionReplayStats> Solve(const RopeBookLevel& level, RopeSolutionReplayOptions options);

// The game shows a level without warming it up: it must lie still from its first frame, and nothing may be free. A
// short code for what is not so.
engine::TaskOf<std::string> FaultAtRest(const RopeBookLevel& level);

// Places where the shadows of two ropes cross.
int CountCrossings(const RopeLayoutV2& layout);

// For tools and tests: frames, as fast as they come, until the task has its result. What it throws is thrown here.
template <class Result>
Result RunToEnd(engine::TaskOf<Result> task) {
    std::optional<Result> result;
    std::exception_ptr failure;
    const auto keep = [](engine::TaskOf<Result> task, auto& result, std::exception_ptr& failure) -> engine::Task {
        try {
            result = co_await std::move(task);
        } catch (...) {
            failure = std::current_exception();
        }
    };
    engine::Application& application = engine::Application::Current();
    for (const auto run = application.Start(keep(std::move(task), result, failure)); run.Running();)
        application.Frame();
    if (failure) std::rethrow_exception(failure);
    return std::move(*result);
}

}  // namespace DadaZARA::RopeKnots
