#pragma once
#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "tour/Road.h"

// A finger on the ropes of whichever scene stands.
namespace DadaZARA::RopeRoad {

inline RopeDemoBootstrap& Host(Tour::Player& player) {
    return *player.App().world.First<RopeDemoBootstrap>();
}

inline Vec2 Pixel(const RopeWorld& world, Vec3 place) {
    return *world.screen.ActiveCamera()->ToScreen(place);
}

// Takes the end and carries it to above its target; the finger stays down.
inline void Carry(Tour::Player& player, const RopeSolutionStep& step) {
    RopeWorld& world = *Host(player).World();
    const RopeHandle& handle =
        *world.Handles.FindHandle(*Host(player).Session()->looks.TryGetRopeIndex(step.RopeId), step.IsStart);
    const BoardSocket& target = *world.binding.FindSocket(step.TargetSocketId);
    std::vector<BoardPoint> way = step.WaypointsXZ;
    way.push_back({target.X, target.Z});
    player.Press(Pixel(world, handle.Pin));
    for (const BoardPoint point : way) {
        const Vec3 above{point.X, world.HandleHeight() + world.Settings().DragLift, point.Z};
        player.Slide(Pixel(world, above), 0.2);
        player.Await("the end follows the finger", [&] { return Length(Horizontal(handle.Pin - above)) < 0.03f; }, 3);
    }
}

// The moves of this level of the book, but for those of ropes that have left already.
inline void Untangle(Tour::Player& player, int level) {
    const RopeRuntimeSession& session = *Host(player).Session();
    const RopeWorld& world = *session.CurrentWorld();
    for (const RopeSolutionStep& step : BookLevel(level).Solution.Steps) {
        if (world.Ropes[*session.looks.TryGetRopeIndex(step.RopeId)].Retracted) continue;
        Carry(player, step);
        player.Lift().Await("the end has landed", [&] { return !world.IsGestureActive(); }, 3);
    }
    player.Await("all ropes have left", [&] { return world.AllRopesRetracted(); }, 15);
}

}  // namespace DadaZARA::RopeRoad
