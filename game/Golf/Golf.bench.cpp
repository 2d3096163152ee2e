/*
 * Measures golf on a fixed seed: laying out a course, building the island's landscape, the
 * allocations of an idle frame and the time of a physics step.
 */
#include "Golf/Golf.road.h"
#include "Golf/View/Island.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"

using namespace Golf;
using namespace Golf::Road;
using engine::bench::MicrosecondsPer;
using engine::bench::Report;

BENCH(golf) {
    Tour::Player player;
    player.LogInAs(Returning);
    GoToLinks(player, 7);
    Report("golf.course_ms", MicrosecondsPer(10, [] { TheRound().RestartGame(); }) / 1000, "ms");
    const auto plan = The<Island>().plan.Get();
    Report("golf.island_ms", MicrosecondsPer(1, [&] { Landscape(*plan, {1, 1}); }) / 1000, "ms");

    // Lets the newly laid out course settle, so that its start does not count towards the idle
    // frame.
    player.Run(3);
    const auto before = engine::AllocationCount();
    player.App().Frame();
    Report("golf.idle_allocations", static_cast<double>(engine::AllocationCount() - before), "a frame");

    // Each run starts over at the tee and takes 50 steps. The report divides by the same 50, so
    // the two must change together.
    const auto drive = [] {
        TheBall().ResetBall(TheRound().TeeWorldPos() + Up * 0.3f);
        TheBall().QueueLaunch(Heading(TheRound().HoleWorldPos() - BallPlace()).value() * 30.0f);
        Application::Current().world.RunPhysicsSteps(50 * World::PhysicsStep);
    };
    Report("golf.step_us", MicrosecondsPer(10, drive) / 50, "us");
}
