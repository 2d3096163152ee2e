#include <chrono>

#include "MainGame/Login/LoginPanelService.h"
#include "MainGame/Session/PreloadSignals.h"
#include "ReZazerove/SignalBus.h"
#include "core/Application.h"
#include "testing/Bench.h"
#include "tour/FrameAllocations.h"
#include "tour/Player.h"

namespace Town {

using namespace MainGame;

constexpr glm::ivec2 SmallScreen{270, 480};  // the processor draws it
constexpr double FrameSeconds = 0.05;

// The way in is timed in two pieces, without the greeting between them: the preload, and from the login's end to a hub
// that takes taps. Fades pass as fast as their frames can be drawn.
BENCH(town) {
    using Watch = std::chrono::steady_clock;
    Tour::Player player({.screen = SmallScreen, .drawsEveryFrame = true});
    player.See("LoginPanel");
    Watch::time_point begin;
    Watch::duration spent{};
    Object* listener = &player.App();
    SignalBus::Subscribe<PreloadProgressSignal>({listener, [&](const PreloadProgressSignal& signal) {
                                                     if (signal.StepIndex == 0) begin = Watch::now();
                                                 }});
    SignalBus::Subscribe<PreloadCompletedSignal>({listener, [&](const auto&) { spent += Watch::now() - begin; }});
    SignalBus::Subscribe<LoadingFinishedSignal>({listener, [&](const auto&) { begin = Watch::now(); }});
    player.Type("phone", Rich).Tap("agree").Tap("login");
    player.frameSeconds = FrameSeconds;
    player.Await("the hub reacts", [&] { return player.Has("meadow") && player["mainTask/action"].Interactable(); });
    spent += Watch::now() - begin;
    bench::Report("town.enter_ms", std::chrono::duration<double, std::milli>(spent).count(), "ms");

    player.Arrive().Tap("townTab").Run(3);
    constexpr int Frames = 120;
    bench::Report("town.idle_allocations", static_cast<double>(Tour::AllocationsOfFrames(player, Frames)) / Frames,
                  "per frame");
}

}  // namespace Town
