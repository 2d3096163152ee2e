/*
 * Finds what lies under a finger by projecting sockets and rope segments onto the screen and
 * comparing distances in pixels. PickSocket settles on one free socket, while RopesAt gives all
 * ropes in reach, so that a caller can choose between them at a crossing. Without an active camera
 * both find nothing.
 */
#include "DadaZARA.Tools/Editor/RopeBoardPicking.h"

#include "DadaZARA/Solver/RopeGeo.h"

namespace DadaZARA::RopeBoardPicking {

static float DistanceTo(const XpbdRope& rope, const RopeCamera& camera, Vec2 point) {
    float least = LargestFloat;
    for (int i = 0; i < rope.SegCount(); ++i) {
        const auto from = camera.ToScreen(rope.P[i]), to = camera.ToScreen(rope.P[i + 1]);
        // A segment with an unseen end is skipped. A rope without any seen segment stays at
        // LargestFloat, out of reach.
        if (!from || !to) continue;
        const Vec3 finger(point, 0);
        least = std::min(least, Length(RopeGeo::ClosestPointOnSegment({*from, 0}, {*to, 0}, finger) - finger));
    }
    return least;
}

bool IsFree(const RopeWorld& world, const BoardSocket& socket) {
    return (socket.Kind == BoardSocketKind::Normal || socket.Kind == BoardSocketKind::Locked) &&
           !world.Board()->TryGetOccupant(socket.Id);
}

const BoardSocket* PickSocket(const RopeWorld& world, Vec2 point, float unit) {
    const auto camera = world.screen.ActiveCamera();
    if (!camera || !world.Board()) return nullptr;
    const BoardSocket* nearest = nullptr;
    // A pick diameter of 60 reaches 30 units, one of 40 still 22.
    float least = unit * std::max(world.Settings().PickDiameterUi / 2, 22.0f);
    for (const BoardSocket& socket : world.Board()->Sockets()) {
        const auto seen = camera->ToScreen(world.binding.PlaceOf(socket));
        if (!seen || !IsFree(world, socket)) continue;
        const float distance = glm::distance(*seen, point);
        // The first may lie exactly on the limit; later ones must be nearer, so a tie keeps the
        // earlier socket.
        if (nearest ? distance < least : distance <= least) nearest = &socket, least = distance;
    }
    return nearest;
}

std::vector<int> RopesAt(const RopeWorld& world, Vec2 point, float unit) {
    const auto camera = world.screen.ActiveCamera();
    const float reach = unit * (std::max(world.Settings().PickDiameterUi / 2, 18.0f) + 8);
    // Sorts by distance and keeps ropes that are equally far.
    std::multimap<float, int> near;
    for (int index = 0; camera && world.HasRope(index); ++index) {
        if (world.Ropes[index].Retracted) continue;
        if (const float distance = DistanceTo(world.Ropes[index], *camera, point); distance <= reach)
            near.emplace(distance, index);
    }
    std::vector<int> ropes;
    for (const auto& [distance, index] : near) ropes.push_back(index);
    return ropes;
}

}  // namespace DadaZARA::RopeBoardPicking
