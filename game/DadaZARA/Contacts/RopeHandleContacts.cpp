/*
 * Keeps ropes from passing through handles. For one substep, BuildDrivenHandleContacts collects
 * the rope segments near the way of each shown handle, and SolveDrivenHandleContacts then measures
 * them one by one at their current positions and pushes apart those that overlap. Residual
 * measures the same list without moving anything. A contact holds a pointer to its handle and
 * indices into step.ropes, so both must stay in place from the build to the last solve or
 * Residual.
 */
#include "DadaZARA/Contacts/RopeHandleContacts.h"

#include <algorithm>

#include "DadaZARA/Solver/RopeActivity.h"
#include "DadaZARA/Solver/RopeSubstep.h"
#include "DadaZARA/World/RopeHandles.h"

namespace DadaZARA {
namespace {

constexpr float Reach = 0.02f;  // beyond their surfaces: what the passes of one substep may still bring together

// Segment A is the post, with s = 0 at the pin and s = 1 at its foot; B is the rope segment.
// `segment` must point at the first of two successive particles.
Pose AttachmentPose(const RopeHandle& handle, Vec3 pin, const Vec3* segment) {
    return {pin, pin - Up * handle.AttachmentDepth, segment[0], segment[1]};
}

// A rope hangs from its lifted end along the post, so that much more of it is a neighbour. If the post shunned it, the
// end would never stand still, and the reel would take each twitch for a pull and take in no slack.
bool IsNeighbor(const RopeHandle& handle, const XpbdRope& own, int edge) {
    // Rest length between the lifted end and the nearer end of the edge. With a depth of 0.5 and a
    // radius of 0.1, edges that begin less than 0.72 from the end are left alone.
    const float fromEnd = handle.IsStart ? own.prefix[edge] : own.RestLength - own.prefix[edge + 1];
    return own.NearbySegments(handle.IsStart ? 0 : own.SegCount() - 1, edge) ||
           fromEnd < handle.AttachmentDepth + 2.2f * own.Radius;
}

// Gives a level unit vector in every case: away from the handle if the gap has a level part, else
// across the segment, else along x when the segment is upright too.
Vec3 Sideways(Vec3 gap, Vec3 segment) {
    if (const float length = Length(Horizontal(gap)); length > 1e-6f) return Horizontal(gap) / length;
    const Vec3 across = glm::cross(Up, segment);
    return Length(across) > 1e-5f ? across / Length(across) : Vec3(1, 0, 0);
}

}  // namespace

RopeHandleContacts::RopeHandleContacts(RopeSubstep& step, RopeActivity& activity) : step(step), activity(activity) {
    contacts.reserve(128);
    candidates.reserve(64);
}

int RopeHandleContacts::EndOf(const RopeHandle& handle) const {
    return step.ropes[handle.RopeIndex].EndParticle(handle.IsStart);
}

// Read anew at each call, because solving may have moved the end since the contact was built.
Vec3 RopeHandleContacts::PinOf(const RopeHandle& handle) const {
    return step.ropes[handle.RopeIndex].P[EndOf(handle)];
}

// ---- Finding them

void RopeHandleContacts::BuildDrivenHandleContacts(const RopeHandles& handles, const RopeContacts* bounds) {
    contacts.clear();
    // The boxes are needed only for walking along the ropes; with `bounds` given, ropeBounds is
    // not read.
    if (!bounds) MeasureHandleBodyBounds(handles);
    for (const RopeHandle& handle : handles) {
        const XpbdRope& own = step.ropes[handle.RopeIndex];
        if (handle.Hidden || own.Retracted) continue;
        Bounds3 box = Bounds3::Of(own.PPrev[EndOf(handle)], PinOf(handle));
        // The box spans the way of the pin, so it is stretched down to take in the post as well. A
        // ball has depth 0 and leaves it unchanged.
        box.Min.y -= handle.AttachmentDepth;
        FindCandidates(handle, box, bounds);
        for (const RopeContacts::Segment segment : candidates) AddDrivenHandleCandidate(handle, segment, box);
    }
}

void RopeHandleContacts::MeasureHandleBodyBounds(const RopeHandles& handles) {
    // Only posts are tested along the segments' own way, so the ropes' earlier positions count as
    // soon as one shown post exists. The boxes are shared by all handles.
    const bool anyPost = std::ranges::any_of(
        handles, [](const RopeHandle& handle) { return !handle.Hidden && handle.AttachmentDepth > 0; });
    ropeBounds.clear();
    for (const XpbdRope& rope : step.ropes)
        ropeBounds.push_back(anyPost ? Bounds3::Of(rope.P).With(Bounds3::Of(rope.PPrev)) : Bounds3::Of(rope.P));
}

// By rope, then by edge, whichever way they are found.
void RopeHandleContacts::FindCandidates(const RopeHandle& handle, const Bounds3& box, const RopeContacts* bounds) {
    const float radius = step.ropes[handle.RopeIndex].Radius;
    if (bounds) {
        bounds->Query(box.Grown(radius + 0.020001f), candidates);
        // Contacts are solved in this order and each sees what the former did, so another order
        // could give another result.
        std::ranges::sort(candidates);
        return;
    }
    candidates.clear();
    for (int index = 0; index < std::ssize(step.ropes); ++index) {
        const XpbdRope& body = step.ropes[index];
        // A ball is never tested against its own rope, but a post can be struck by a farther part
        // of it.
        if (body.Retracted || (index == handle.RopeIndex && handle.AttachmentDepth <= 0)) continue;
        if (!box.Grown(radius + body.Radius + Reach).Overlaps(ropeBounds[index])) continue;
        for (int edge = 0; edge < body.SegCount(); ++edge) candidates.push_back({index, edge});
    }
}

void RopeHandleContacts::AddDrivenHandleCandidate(const RopeHandle& handle, RopeContacts::Segment segment,
                                                  const Bounds3& box) {
    const XpbdRope &own = step.ropes[handle.RopeIndex], &body = step.ropes[segment.RopeOrder];
    const int edge = segment.Index;
    const bool isPost = handle.AttachmentDepth > 0;
    const float radius = own.Radius + body.Radius;
    Bounds3 around = Bounds3::Of(body.P[edge], body.P[edge + 1]);
    if (isPost) around = around.With(Bounds3::Of(body.PPrev[edge], body.PPrev[edge + 1]));
    // The boxes so far may cover a whole rope; this narrows the choice to single segments.
    if (!box.Grown(radius + Reach).Overlaps(around)) return;
    if (&body == &own && (!isPost || IsNeighbor(handle, own, edge))) return;

    DrivenHandleContact contact{&handle, segment.RopeOrder, edge, own.PPrev[EndOf(handle)], PinOf(handle), radius};
    if (isPost) {
        // Both poses pair the post with the segment at the same moment, first before the substep
        // and then now, so the motion of either is seen.
        const Pose start = AttachmentPose(handle, contact.From, &body.PPrev[edge]);
        SegmentGap gap = start.Measure();
        if (FindSweptContact(start, AttachmentPose(handle, contact.To, &body.P[edge]), radius, gap))
            contact.SweptAttachment = gap;
    }
    // Kept even if nothing touches yet, since later passes may close the distance. The depth is
    // measured afresh each time.
    contacts.push_back(contact);
}

// ---- Measuring them

RopeHandleContacts::Overlap RopeHandleContacts::AttachmentPenetration(const DrivenHandleContact& contact) const {
    const Pose pose =
        AttachmentPose(*contact.Handle, PinOf(*contact.Handle), &step.ropes[contact.Body].P[contact.Edge]);
    const float radius = contact.Radius + SweptSlack;
    // A segment that has come out on the far side is measured at the places of its first touch, so
    // that it goes back the way it came. With a radius of 0.05 including slack and a gap of -0.02
    // along the normal, the depth is 0.07.
    if (const auto& touch = contact.SweptAttachment)
        if (const Vec3 gap = pose.Gap(touch->S, touch->T); PassedThrough(gap, touch->Normal, radius))
            return {radius - Dot(gap, touch->Normal), 1, touch->T, touch->Normal, gap};
    const SegmentGap nearest = pose.Measure();
    return {radius - nearest.Distance, 1, nearest.T, nearest.Normal, pose.Gap(nearest.S, nearest.T)};
}

// Posts are measured the same way for either `along`. For a ball, Path takes the whole way
// recorded at the build, while End takes the pin as it is now. A negative depth means that they
// are apart.
std::optional<RopeHandleContacts::Overlap> RopeHandleContacts::Measure(const DrivenHandleContact& contact,
                                                                       Along along) const {
    if (contact.Handle->AttachmentDepth > 0) return AttachmentPenetration(contact);
    const Vec3* segment = &step.ropes[contact.Body].P[contact.Edge];
    const Pose pose{contact.From, along == Along::Path ? contact.To : PinOf(*contact.Handle), segment[0], segment[1]};
    SegmentPlaces places;
    if (along == Along::End) {
        const Vec3 direction = pose.B1 - pose.B0;
        // Projects the pin onto the segment. For a segment from x = 0 to 2 and a pin at x = 3 this
        // is 6 / 4 = 1.5, clamped to 1. The lower bound keeps a segment without length from
        // dividing by zero.
        places = {1, Clamp01(Dot(pose.A1 - pose.B0, direction) / Max(Squared(direction), 1e-12f))};
    } else if (Squared(pose.A1 - pose.A0) > 1e-10f) {
        places = pose.Closest();
    } else {
        // A ball that moved less than about 0.00001 has no way to measure; Along::End covers where
        // it stands.
        return std::nullopt;
    }
    const Vec3 gap = pose.Gap(places.S, places.T);
    const float distance = Length(gap);
    // When the two coincide the normal stays zero, which KeepAboveFloor recognises and replaces by
    // a sideways one.
    return Overlap{contact.Radius + SweptSlack - distance, places.S, places.T,
                   distance > 1e-7f ? gap / distance : Vec3(0), gap};
}

float RopeHandleContacts::Residual() const {
    float deepest = 0;
    // Along::End always yields a value, so the optional can be read unchecked.
    for (const DrivenHandleContact& contact : contacts) deepest = Max(Measure(contact, Along::End)->depth, deepest);
    return deepest;
}

// ---- Solving them

void RopeHandleContacts::SolveDrivenHandleContacts(Along along) {
    for (const DrivenHandleContact& contact : contacts) {
        std::optional<Overlap> overlap = Measure(contact, along);
        // Written as a negation so that a depth that is not a number is skipped as well.
        if (!overlap || !(overlap->depth > 0)) continue;
        activity.WakeResponsiveContact(contact.Body, step.h);
        activity.JoinResponsiveIsland(contact.Handle->RopeIndex, contact.Body);
        step.ropes[contact.Body].PreventContactFold = true;
        KeepAboveFloor(contact, *overlap);
        // Turning the push sideways changes the depth. After a pass through a post the level gap
        // may already be wide enough, and nothing is left to do.
        if (overlap->depth > 0) PushApart(contact, *overlap);
    }
}

// A rope that a handle would press into the floor is pushed aside instead.
void RopeHandleContacts::KeepAboveFloor(const DrivenHandleContact& contact, Overlap& overlap) const {
    const XpbdRope& body = step.ropes[contact.Body];
    const Vec3 first = body.P[contact.Edge], second = body.P[contact.Edge + 1];
    // Height that the touched place would reach if the rope took the whole push.
    const float pushedTo = Lerp(first, second, overlap.t).y + overlap.depth * overlap.normal.y;
    const bool intoFloor = overlap.normal.y < 0 && pushedTo <= step.floorY + body.Radius + 0.002f;
    // A usable normal has squared length 1 and a missing one 0, so 0.5 tells them apart.
    if (!intoFloor && Squared(overlap.normal) >= 0.5f) return;

    const float radius = contact.Radius + SweptSlack;
    overlap.normal = Sideways(overlap.gap, second - first);
    // Level distance still lacking at this height difference. With a radius of 0.05 and a height
    // difference of 0.03, 0.04 is needed; if 0.01 is there, the depth becomes 0.03.
    overlap.depth = Sqrt(Max(radius * radius - overlap.gap.y * overlap.gap.y, 0)) - Length(Horizontal(overlap.gap));
}

void RopeHandleContacts::PushApart(const DrivenHandleContact& contact, const Overlap& overlap) {
    const int ropes[] = {contact.Body, contact.Body, contact.Handle->RopeIndex};
    const int particles[] = {contact.Edge, contact.Edge + 1, EndOf(*contact.Handle)};
    // The segment's ends share the push by nearness: t = 0.25 gives 0.75 and 0.25. A handle that
    // is not driven has share 0, so the rope must make all the room.
    const float shares[] = {1 - overlap.t, overlap.t, contact.Handle == step.drivenHandle ? -overlap.s : 0};
    Vec3 mobilities[3];
    float response = 0;
    for (int i = 0; i < 3; ++i) {
        const Vec3 gradient = overlap.normal * shares[i];
        mobilities[i] = step.ContactMobility(ropes[i], particles[i], gradient);
        // Sums up how much the overlap closes per unit of lambda; dividing the depth by it spreads
        // the correction over whatever can move.
        response += Dot(gradient, mobilities[i]);
    }
    // Nothing here can give way, so the contact is dropped before its depth enters step.residual,
    // and the division below stays finite.
    if (response < 1e-7f) return;

    step.residual = Max(overlap.depth, step.residual);
    // The cap of two contact radii per particle keeps a deep overlap from flinging the rope away
    // in one pass.
    const float lambda = overlap.depth / response, longest = 2 * (contact.Radius + SweptSlack);
    for (int i = 0; i < 3; ++i) {
        step.ApplyContactCorrection(ropes[i], particles[i], Shortened(mobilities[i] * lambda, longest));
        if (step.IsDriven(ropes[i], particles[i]) && Squared(mobilities[i]) > 1e-10f) step.contactLimited = true;
    }
}

}  // namespace DadaZARA
