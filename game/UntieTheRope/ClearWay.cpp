/*
 * Answers in two passes over the world's ropes and changes nothing. The first pass gives up at
 * once if another rope lies on this one. The second takes candidate sockets in the order the board
 * returns them and stops at the first that the end can reach and whose straight line to the rope's
 * other end keeps clear of the rest.
 */
#include "UntieTheRope/ClearWay.h"

#include <algorithm>

#include "DadaZARA/Solver/RopeGeo.h"
#include "DadaZARA/World/RopeWorld.h"

namespace UntieTheRope {

using namespace DadaZARA;

namespace {

// Whether it crosses the other anywhere, and from above.
bool LiesOn(const XpbdRope& upper, const XpbdRope& lower) {
    // Comparing sums of end heights compares the segments' middles: ends at 1 and 3 lie above ends
    // at 0 and 2, since 4 > 2. Equal sums do not count.
    for (int i = 0; i < lower.SegCount(); ++i)
        for (int k = 0; k < upper.SegCount(); ++k)
            if (upper.P[k].y + upper.P[k + 1].y > lower.P[i].y + lower.P[i + 1].y &&
                RopeIntersection::IntersectsXZ({&lower.P[i], 2}, {&upper.P[k], 2}))
                return true;
    return false;
}

}  // namespace

const BoardSocket* ClearSocketFor(const RopeWorld& world, const RopeHandle& end) {
    const XpbdRope& own = world.Ropes[end.RopeIndex];
    const auto isAnother = [&](const XpbdRope& rope) { return &rope != &own && !rope.Retracted; };
    if (std::ranges::any_of(world.Ropes, [&](const XpbdRope& rope) { return isAnother(rope) && LiesOn(rope, own); }))
        return nullptr;

    // The end must stand in a socket with a known place, as the result is dereferenced unchecked.
    const Vec3 from = *world.binding.TryGetSocketWorld(end.SocketId);
    const Vec3 otherEnd = own.P[own.EndParticle(!end.IsStart)];
    BoardSocketList sockets;
    world.Board()->QueryCandidates(from.x, from.z, 100, sockets);
    for (const BoardSocket* socket : sockets) {
        const Vec3 straight[] = {otherEnd, world.binding.PlaceOf(*socket)};
        // For a radius of 0.1, a rope closer than 0.4 to the line blocks the socket.
        const auto isInTheWay = [&](const XpbdRope& rope) {
            return isAnother(rope) && RopeGeo::PolylineDistance(straight, rope.P).distance < 4 * own.Radius;
        };
        if (world.placement.HeadReachAllows(end, straight[1], {}) && std::ranges::none_of(world.Ropes, isInTheWay))
            return socket;
    }
    return nullptr;
}

}  // namespace UntieTheRope
