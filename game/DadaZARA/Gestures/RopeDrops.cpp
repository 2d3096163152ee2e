/*
 * Finds the socket on which a dragged end would land and says whether it may. RefreshCandidate
 * takes the screen anchor below the end, Survey lists the visible sockets with distance and fault,
 * Choose picks one by the snap radii, and ShowMarks hands the result to the view. The previous
 * candidate is an input to the next choice, which keeps it from flickering between neighbours.
 * RefreshCandidateFromHead is the cheaper way in and falls back on the full look when the anchor
 * has moved or the rope's length may change the answer.
 */
#include "DadaZARA/Gestures/RopeDrops.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>

#include "DadaZARA/World/RopeWorld.h"

namespace DadaZARA {

using RopePointerMath::SnapRadii;

namespace {

constexpr float MarkHeight = 0.004f, CandidateMarkHeight = 0.006f;  // above the floor

bool IsAboutLength(std::string_view reason) {
    return reason == DropReason::Length || reason == DropReason::Path;
}

}  // namespace

std::string_view RopeDrops::DropCandidateSocketId() const {
    return candidate.socket ? std::string_view(candidate.socket->Id) : "";
}

glm::ivec2 RopeDrops::DropCandidateCell() const {
    const RopeGridBoard* grid = world.binding.Grid();
    return grid && candidate.socket ? grid->WorldToCell(world.binding.PlaceOf(*candidate.socket)) : GridCell(0);
}

std::string_view RopeDrops::DropHint() const {
    if (!world.gestures.IsPointerDragging()) return {};
    if (!candidate.socket) return "附近没有可放置点，松手回上次停留点";
    return candidate.reason.empty() ? "松手放到此处" : ReasonHint(candidate.reason);
}

std::string_view RopeDrops::ReasonHint(std::string_view reason) {
    if (reason == DropReason::Occupied) return "该点已被占用";
    if (reason == DropReason::Length) return "绳长不足";
    return reason == DropReason::Path ? "绳长/材料不足" : "该点不可放置";
}

// ---- Length

float RopeDrops::RequiredSnapRestLength(const RopeHandle& handle, Vec3 goal) const {
    const XpbdRope& rope = world.Ropes[handle.RopeIndex];
    const int end = rope.EndParticle(handle.IsStart);
    const Vec3 neighbor = rope.P[handle.IsStart ? 1 : end - 1], farEnd = rope.P[rope.EndParticle(!handle.IsStart)];
    // The rope as it lies, less the segment at the dragged end, which is measured anew to the
    // goal.
    const float body = Max(0, RopeGeo::PolylineLength(rope.P) - Length(rope.P[end] - neighbor));
    // A goal below the pin is measured at the pin's height, so the way down from a lifted end adds
    // nothing.
    const Vec3 above(goal.x, Max(handle.Pin.y, goal.y), goal.z);
    // The rope must span the straight line between its ends, and also its present path with 5 mm
    // to spare, which may stretch by MaxPathStretch. With a body of 0.8, a last segment of 0.195
    // and a stretch of, say, 0.25, the path needs 1.0 / 1.25 = 0.8.
    return Max(Length(goal - farEnd), (body + Length(above - neighbor) + 0.005f) / (1 + XpbdRope::MaxPathStretch));
}

std::string_view RopeDrops::DropLengthFault(const RopeHandle& handle, Vec3 goal) const {
    if (!world.Settings().CheckSnapLength) return {};
    if (!world.placement.HeadReachAllows(handle, goal, {})) return DropReason::Length;
    const float required = RequiredSnapRestLength(handle, goal);
    // A length that is not finite would fail the comparison below and be reported as Length; here
    // it becomes Path.
    if (!std::isfinite(required)) return DropReason::Path;
    return required <= world.reels.GetMoveLengthLimit(handle.RopeIndex) + 0.0001f ? "" : DropReason::Length;
}

// For a socket that is refused for length: how much rope is missing, if that is no more than the grace radius.
std::optional<float> RopeDrops::TryComputeSnapAssist(const RopeHandle& handle, const Sighting& sighting) const {
    if (!IsAboutLength(sighting.fault)) return std::nullopt;
    const float missing = RequiredSnapRestLength(handle, world.binding.PlaceOf(*sighting.socket)) -
                          world.reels.GetMoveLengthLimit(handle.RopeIndex);
    const float grace = world.screen.LogicalToWorld(world.Settings().SnapLengthGraceRadiusUi, world.HandleHeight());
    // With 1.05 needed, a limit of 1.02 and a grace of 0.05, the assist is 0.03. Max keeps it from
    // going negative when HeadReachAllows refused the socket although the length suffices.
    return missing <= grace + 0.0001f ? std::optional(Max(missing, 0)) : std::nullopt;
}

// ---- On the screen

Vec2 RopeDrops::DragAnchorScreen() const {
    const RopeHandle* handle = world.gestures.DraggingHandle();
    const auto camera = world.screen.ActiveCamera();
    const auto below =
        handle && camera ? camera->ToScreen({handle->Pin.x, world.HandleHeight(), handle->Pin.z}) : std::nullopt;
    // Without a handle or a camera, or with the end behind the camera, the finger's place has to
    // do.
    return below.value_or(world.gestures.DragScreenPosition());
}

SnapRadii RopeDrops::ComputeSnapRadiusPixels(Vec2 anchor) const {
    const RopeSettings& settings = world.Settings();
    const float unit = world.screen.UiPixelsPerUnit();
    SnapRadii radii{settings.CheckSnapLength ? unit * settings.SnapLengthGraceRadiusUi : 0,
                    Max(unit * settings.SnapEnterRadiusUi, 1), unit * settings.SnapLeaveRadiusUi};
    // Leaving must take a longer way than entering, or an end at the rim would gain and lose its
    // socket by turns.
    if (!(radii.leave > radii.enter)) radii.leave = 1.05f * radii.enter;

    // Without a drag there is no end to measure from, so the spacing is taken around the middle of
    // the view.
    if (!world.gestures.IsPointerDragging()) anchor = world.screen.ActiveViewport().Centre();
    if (const float spacing = ProjectedNearestSocketDistance(anchor); spacing > 1) {
        // Enter, leave and grace of 40, 60 and 25 become 30, 36 and 18 when sockets are 50 pixels
        // apart. The caps of 0.6 and 0.72 still leave a gap between entering and leaving.
        radii.enter = Min(radii.enter, 0.6f * spacing);
        radii.leave = Min(Max(radii.leave, 1.05f * radii.enter), 0.72f * spacing);
    }
    radii.grace = Max(Min(radii.grace, 0.6f * radii.enter), 0);
    return radii;
}

// The least distance between two of the ten sockets around `focus`; 0 if there is none.
float RopeDrops::ProjectedNearestSocketDistance(Vec2 focus) const {
    const auto camera = world.screen.ActiveCamera();
    if (!camera || !world.Board()) return 0;
    constexpr size_t Kept = 10;
    // One slot more than is kept: with ten already there, the insertion below pushes the farthest
    // into the spare slot, or writes a still farther one there, and the count stays at ten.
    std::array<Vec2, Kept + 1> nearest;
    size_t count = 0;
    for (const BoardSocket& socket : world.Board()->Sockets()) {
        const auto seen =
            socket.IsPlacementCandidate() ? camera->ToScreen(world.binding.PlaceOf(socket)) : std::nullopt;
        if (!seen) continue;
        size_t place = count;
        for (; place > 0 && Squared(nearest[place - 1] - focus) > Squared(*seen - focus); --place)
            nearest[place] = nearest[place - 1];
        nearest[place] = *seen;
        count = std::min(count + 1, Kept);
    }

    float least = LargestFloat;
    // Pairs within a pixel of each other are passed over, so sockets that coincide on the screen
    // do not shrink the radii to nothing. Distances stay squared until the one root at the end.
    for (size_t i = 0; i < count; ++i)
        for (size_t j = 0; j < i; ++j)
            if (const float squared = Squared(nearest[i] - nearest[j]); squared > 1) least = Min(least, squared);
    return least < LargestFloat ? Sqrt(least) : 0;
}

std::string RopeDrops::SnapRadiusPixelsText() const {
    const SnapRadii radii = ComputeSnapRadiusPixels(DragAnchorScreen());
    return fmt::format("{:.0f} / {:.0f} / {:.0f} px", radii.enter, radii.leave, radii.grace);
}

float RopeDrops::CandidateRadius() const {
    const RopeHandle* handle = world.gestures.DraggingHandle();
    // A pick diameter of 40 gives 24 units, which is raised to 28; above 48 the setting decides.
    const float units = Max(world.Settings().PickDiameterUi * 0.5f + 4, 28);
    return std::max({0.153f, handle ? 2.2f * world.Ropes[handle->RopeIndex].Radius : 0,
                     world.screen.LogicalToWorld(units, world.FloorY() + CandidateMarkHeight)});
}

// ---- The candidate

void RopeDrops::Forget() {
    // Dropping the anchor as well makes the next RefreshCandidateFromHead do the full look.
    candidate = {};
    snapAnchor.reset();
}

void RopeDrops::RefreshCandidate() {
    const RopeHandle* handle = world.gestures.DraggingHandle();
    const auto camera = world.screen.ActiveCamera();
    if (!handle || !camera) {
        Forget();
        return world.View().HideCandidate();
    }
    // The anchor comes first, as Survey measures from it. Choose must still see the old candidate,
    // which is overwritten when it has returned.
    snapAnchor = DragAnchorScreen();
    Survey(*handle, *camera);
    candidate = Choose(*handle, ComputeSnapRadiusPixels(*snapAnchor));
    if (DropCandidateLegal() && world.Settings().CheckSnapLength)
        candidate.requiredRest = RequiredSnapRestLength(*handle, world.binding.PlaceOf(*candidate.socket));
    ShowMarks();
}

void RopeDrops::RefreshCandidateFromHead() {
    const RopeHandle* handle = world.gestures.DraggingHandle();
    if (!handle || !world.screen.ActiveCamera()) return;
    // Less than half a pixel counts as not moved, since 0.5 squared is 0.25.
    const bool still = snapAnchor && Squared(DragAnchorScreen() - *snapAnchor) < 0.25f;
    // A verdict that hangs on length can change while the end stands, because the rest of the rope
    // may go on moving, so it is taken again in full.
    if (!still || candidate.near || IsAboutLength(candidate.reason)) return RefreshCandidate();
    if (!DropCandidateLegal() || !world.Settings().CheckSnapLength) return;

    const Vec3 goal = world.binding.PlaceOf(*candidate.socket);
    // A legal candidate may come to need too much rope in the same way. If it still holds, just
    // the required length is renewed, which CommitDrag later pays out.
    if (!DropLengthFault(*handle, goal).empty()) return RefreshCandidate();
    candidate.requiredRest = RequiredSnapRestLength(*handle, goal);
}

void RopeDrops::Survey(const RopeHandle& handle, const RopeCamera& camera) {
    const auto& rig = world.screen.CameraRig;
    sightings.clear();
    sightings.reserve(world.binding.SocketsById().size());
    for (const BoardSocket* socket : world.binding.SocketsById()) {
        const Vec3 goal = world.binding.PlaceOf(*socket);
        const auto seen = socket->IsPlacementCandidate() ? camera.ToScreen(goal) : std::nullopt;
        // With a camera rig, the rig's own test decides what is visible; otherwise the pixel box
        // does.
        if (!seen || !(rig ? rig->ContainsScreenPoint(*seen) : camera.Pixels().Contains(*seen))) continue;
        // Being occupied outranks a fault of length, so such a socket is not granted an assist.
        const bool occupied = world.binding.IsHeldByAnother(*socket, handle);
        sightings.push_back({socket, Sqrt(Squared(*seen - *snapAnchor)),
                             occupied ? DropReason::Occupied : DropLengthFault(handle, goal)});
    }
}

// The one it has, for as long as that will do; else the nearest legal one; else one that the rope nearly reaches; else
// the nearest refused one, to tell the player why.
RopeDrops::Candidate RopeDrops::Choose(const RopeHandle& handle, SnapRadii radii) const {
    const auto legal = [](const Sighting& seen, float radius) { return seen.distance <= radius && seen.fault.empty(); };
    const auto nearly = [&](const Sighting& seen) {
        // With length checks off the grace is 0, and no socket counts as nearly reached.
        return radii.grace > 0 && seen.distance <= radii.grace && TryComputeSnapAssist(handle, seen);
    };
    const auto assisted = [&](const Sighting& seen) {
        return Candidate{.socket = seen.socket, .near = true, .assist = *TryComputeSnapAssist(handle, seen)};
    };
    // Of those that are as near, the first by id.
    const auto nearest = [&](const auto& fits) {
        // Sightings are in id order, and a later one must be nearer by more than 0.001 pixel, so
        // rounding does not decide a tie.
        const Sighting* best = nullptr;
        for (const Sighting& seen : sightings)
            if (fits(seen) && (!best || seen.distance < best->distance - 0.001f)) best = &seen;
        return best;
    };

    // The held socket must still be among the visible ones. A near one stays while its assist
    // holds; if the rope now suffices, it falls through to the search for a legal one. A legal one
    // stays out to the wider leave radius.
    if (const auto held = std::ranges::find(sightings, candidate.socket, &Sighting::socket); held != sightings.end()) {
        if (candidate.near && nearly(*held)) return assisted(*held);
        if (!candidate.near && legal(*held, radii.leave)) return {held->socket};
    }
    if (const Sighting* seen = nearest([&](const Sighting& one) { return legal(one, radii.enter); }))
        return {seen->socket};
    // Reached when no legal socket is within the enter radius, so a legal one wins even if a
    // nearly reached one is closer.
    if (const Sighting* seen = nearest(nearly)) return assisted(*seen);
    if (const Sighting* seen = nearest([&](const Sighting& one) { return one.distance <= radii.enter; }))
        return {seen->socket, seen->fault};
    return {};
}

void RopeDrops::ShowMarks() {
    const float floorY = world.FloorY();
    availableCenters.clear();
    availableCenters.reserve(sightings.capacity());
    for (const Sighting& seen : sightings)
        if (seen.fault.empty()) availableCenters.emplace_back(seen.socket->X, floorY + MarkHeight, seen.socket->Z);
    // Two UI units wide, but no less than 12 mm however close the camera is.
    const float width = Max(world.screen.LogicalToWorld(2, floorY), 0.012f);
    RopeView& view = world.View();
    view.ShowAvailable(availableCenters, {Max(world.screen.LogicalToWorld(4, floorY + MarkHeight), 0.02f), width});
    // An end on its way may still land: its refusal is told when it has gone home.
    const bool isRefused = !candidate.reason.empty();
    if (!candidate.socket || (isRefused && world.gestures.IsFlying())) return view.HideCandidate();
    view.ShowCandidate({candidate.socket->X, floorY + CandidateMarkHeight, candidate.socket->Z},
                       {CandidateRadius(), width}, candidate.reason);
}

}  // namespace DadaZARA
