/*
 * Finds the handle that a press means. Each handle at hand is projected to a circle on the screen,
 * and those within reach of the press are compared pair by pair until one is left. A locked end is
 * no rival, but a press inside its circle ends the search with no handle.
 */
#include "DadaZARA/Gestures/RopePicking.h"

#include "DadaZARA/World/RopeWorld.h"
#include "core/Node.h"

namespace DadaZARA {
namespace {

// A last resort that makes ties come out alike whatever the order of the handles: rope 3 has 6 for
// its start and 7 for its end.
int StableHandleId(const RopeHandle& handle) {
    return handle.RopeIndex * 2 + !handle.IsStart;
}

bool VisualOverlaps(const ScreenCircle& a, const ScreenCircle& b) {
    // Circles up to half a pixel apart still count as overlapping.
    const float reach = a.radius + b.radius + 0.5f;
    return Squared(a.centre - b.centre) <= reach * reach;
}

struct Rival {
    RopeHandle* handle;
    ScreenCircle circle;
    float distance;  // from the press, in pixels
    float depth;     // squared, from the camera

    bool Inside() const { return distance <= circle.radius; }

    // Of two ends that cover one another, and are about as near to the press, the player means the upper one.
    bool Beats(const Rival& best, float tieMargin) const {
        // A circle that holds the press wins over one that is merely near, whatever the distances.
        // Among overlapping circles, distances within the margin are a tie that depth decides:
        // with a margin of 12 pixels, 10 and 13 are a tie. Elsewhere a thousandth of a pixel is
        // enough.
        if (Inside() != best.Inside()) return Inside();
        const bool stacked = Inside() && VisualOverlaps(circle, best.circle);
        if (std::abs(distance - best.distance) > (stacked ? tieMargin : 0.001f)) return distance < best.distance;
        if (stacked && std::abs(depth - best.depth) > 0.00001f) return depth < best.depth;
        return StableHandleId(*handle) < StableHandleId(*best.handle);
    }
};

bool IsAtHand(const RopeHandle& handle) {
    return !handle.Hidden && handle.Tr && handle.Tr->Active() && !handle.MoveActive && !handle.PendingMove;
}

}  // namespace

RopePick PickHandle(RopeWorld& world, Vec2 screenPoint) {
    const auto camera = world.screen.ActiveCamera();
    if (!camera) return {.reason = "no-camera"};
    const float pickRadius = Max(world.screen.PickDiameterPixels() / 2, 1);
    // Four UI units: 12 pixels where a unit is 3 pixels.
    const float tieMargin = Max(4 * world.screen.UiPixelsPerUnit(), 1);

    std::optional<Rival> best;
    for (RopeHandle& handle : world.Handles) {
        const auto circle = IsAtHand(handle) ? TryProjectVisual(world, *camera, handle) : std::nullopt;
        if (!circle || !world.screen.PointInViewport(circle->centre)) continue;
        const Rival rival{&handle, *circle, Sqrt(Squared(screenPoint - circle->centre)),
                          Squared(handle.Pin - camera->Position())};
        // Written as a negation so that a distance that is not a number is passed over too.
        if (!(rival.distance <= pickRadius + circle->radius)) continue;
        if (world.Handles.IsLockedHandle(handle)) {
            // Returns at once, even if a free end has been found already. A press that only comes
            // near a locked end goes on to the others.
            if (rival.Inside()) return {.reason = DropReason::Locked};
        } else if (!best || rival.Beats(*best, tieMargin)) {
            best = rival;
        }
    }
    if (!best) return {.reason = "no-hit"};
    return {best->handle, best->Inside() ? "visual" : "distance"};
}

std::optional<ScreenCircle> TryProjectVisual(const RopeWorld& world, const RopeCamera& camera,
                                             const RopeHandle& handle) {
    const auto body = world.View().PickBodyOf(handle);
    if (!body) {
        // Without a body the pin itself can be picked, but only in the sandbox mode and with the
        // bare pick radius.
        const auto centre = world.gestures.SandboxProjectionPicking ? camera.ToScreen(handle.Pin) : std::nullopt;
        if (!centre) return std::nullopt;
        return ScreenCircle{*centre, Max(world.screen.PickDiameterPixels() / 2, 1)};
    }

    // A share runs from 0 to 1 along each axis of the box: 0.5 is its centre, and corner 5, binary
    // 101, is (1, 0, 1).
    const auto project = [&](Vec3 share) {
        return camera.ToScreen(body->toWorld * glm::vec4(glm::mix(body->box.Min, body->box.Max, share), 1));
    };
    const auto centre = project(Vec3(0.5f));
    if (!centre) return std::nullopt;
    // The circle reaches the farthest corner that can be projected and is at least one pixel wide
    // in radius, so a tiny or distant handle keeps a size.
    float radius = 1;
    for (int corner = 0; corner < 8; ++corner)
        if (const auto seen = project(Vec3(corner & 1, corner >> 1 & 1, corner >> 2)))
            radius = Max(Sqrt(Squared(*seen - *centre)), radius);
    return ScreenCircle{*centre, radius};
}

bool IsHandlePickable(const RopeWorld& world, const RopeHandle& handle) {
    // Without a board any handle will do; with one, its socket must be found and be open to
    // placement.
    const BoardSocket* socket = world.binding.FindSocket(handle.SocketId);
    return !world.Board() || (socket && socket->IsPlacementCandidate());
}

}  // namespace DadaZARA
