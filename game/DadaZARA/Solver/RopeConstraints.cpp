/*
 * Moves the particles of one rope so that its segments, bends, total length and height above the
 * floor come nearer to their limits with each pass. SolveStrandPass runs the steps in turn, and
 * each starts from the positions that the one before it left. The multipliers in rope.work add up
 * from pass to pass, while the measured spans hold only until a particle moves. A particle of
 * weight 0 stays where it is, except for the driven end, which the length step may drag
 * horizontally.
 */
#include "DadaZARA/Solver/RopeConstraints.h"
#include "core/Changes.h"

#include <algorithm>
#include <utility>

// Extended position-based dynamics: a distance constraint keeps a multiplier λ through the substep, so that its
// stiffness depends on the compliance α and not on the number of passes.
//
//     λ' = λ + (−C − α̃ λ) / (α̃ + wa + wb)      C = distance − rest,  α̃ = α / h²
//
// A rope only pulls: λ' is cut off at 0.
namespace DadaZARA::RopeConstraints {
namespace {

struct Link {
    float rest, alpha;
    bool tensionOnly;
};

[[gnu::always_inline]] inline void SolveDistance(Vec3& a, Vec3& b, float wa, float wb, float& lambda, Link link) {
    const Vec3 between = b - a;
    const float squared = Squared(between);
    // A slack link that has not pulled yet would be cut off at 0 anyway, so the root is spared.
    // Once lambda is negative the link must go on, since it may have to give back part of its
    // earlier pull.
    if (link.tensionOnly && lambda == 0 && squared < link.rest * link.rest) return;
    const float distance = Sqrt(squared);
    if (wa + wb <= 0 || distance < 1e-6f) return;

    float next = lambda + (link.rest - distance - link.alpha * lambda) * (1 / (link.alpha + wa + wb));
    if (link.tensionOnly) next = Min(next, 0);
    const Vec3 push = between * ((next - lambda) * (1 / distance));
    lambda = next;
    a -= push * wa;
    b += push * wb;
}

// Shortening a path moves each particle into its kink. Beyond half a segment for each radian it overshoots, and the
// kinks grow instead. A taut rope that lies against another always has a little length to lose and hardly a kink to
// lose it in, so without this bound the reel would shake it for ever.
float SteadyScale(XpbdRope& rope) {
    // The bound depends on the rest lengths, so it is kept until RestVersion changes.
    if (!engine::Changes(rope.work.steadyFor, rope.RestVersion)) return rope.work.steadyScale;
    float stiffest = 0;
    // Moving an inner particle by d turns its kink by about d (1/l1 + 1/l2). With segments of 0.1
    // and weight 1 that makes 20, and the scale 0.9 / 20 = 0.045 stays just under half a segment.
    for (size_t i = 1; i < rope.rest.size(); ++i)
        stiffest = Max(rope.W[i] * (rope.rest[i - 1] + rope.rest[i]) / (rope.rest[i - 1] * rope.rest[i]), stiffest);
    return rope.work.steadyScale = 0.9f / stiffest;
}

// The reel's pull first, then the hard limit.
bool SolveResponsiveLength(XpbdRope& rope, const Pass& pass) {
    const float chord = Length(rope.P.back() - rope.P.front());
    // No path between two ends is shorter than their chord, so the limit never asks for less than
    // that.
    const auto pull = [&](float limit, float maxCorrection) {
        return LengthLimit{Max(chord, limit), -1, pass.Floor, maxCorrection, SteadyScale(rope)};
    };
    float length = MeasureProjectionSpans(rope);
    // The first projection moves particles, so the spans must be measured again before the second
    // one uses them.
    if (pass.Tighten && ProjectLength(rope, length, pull(rope.RestLength, pass.ReelStep)))
        length = MeasureProjectionSpans(rope);

    // Any other rope may be 1% too long before this limit acts, and its pinned ends hold.
    if (&rope != pass.Driven) {
        ProjectLength(rope, length, pull(1.01f * rope.RestLength, rope.Radius));
        return false;
    }
    // DrivenEnd must be a valid index here. The limit is not raised to the chord, because the end
    // itself can give way; a shift of more than 1e-5 is reported.
    const Vec3 end = rope.P[pass.DrivenEnd];
    ProjectLength(rope, length, {pass.DrivenLimit, pass.DrivenEnd, pass.Floor, rope.Radius});
    return Squared(rope.P[pass.DrivenEnd] - end) > 1e-10f;
}

}  // namespace

bool SolveStrandPass(XpbdRope& rope, const Pass& pass) {
    if (pass.LongRange) SolveLongRange(rope, pass.h, pass.AllStrides);
    SolveTurnLimit(rope);
    const bool limited = SolveResponsiveLength(rope, pass);
    SolveStretch(rope, pass.h, pass.Reverse);
    // The floor comes last, so no movable particle leaves the pass below it, whatever the steps
    // before did.
    SolveFloor(rope, pass.Floor);
    return limited;
}

// A forward sweep carries a correction towards the end of the rope within one pass, a reverse
// sweep towards its start.
void SolveStretch(XpbdRope& rope, float h, bool reverse) {
    const float alpha = rope.StretchCompliance / (h * h);
    const int segments = rope.SegCount();
    const bool tensionOnly = rope.TensionOnly;
    Vec3* points = rope.P.data();
    const float *weights = rope.W.data(), *rest = rope.rest.data();
    float* lambda = rope.work.stretchLambda.data();
    // Each segment waits for the one before it, so their shared particle is handed on without a way through memory.
    if (reverse) {
        Vec3 b = points[segments];
        for (int i = segments - 1; i >= 0; --i) {
            Vec3 a = points[i];
            SolveDistance(a, b, weights[i], weights[i + 1], lambda[i], {rest[i], alpha, tensionOnly});
            points[i + 1] = std::exchange(b, a);
        }
        // The last particle of the sweep is still held in the local copy and has to be written
        // back.
        points[0] = b;
    } else {
        Vec3 a = points[0];
        for (int i = 0; i < segments; ++i) {
            Vec3 b = points[i + 1];
            SolveDistance(a, b, weights[i], weights[i + 1], lambda[i], {rest[i], alpha, tensionOnly});
            points[i] = std::exchange(a, b);
        }
        points[segments] = a;
    }
}

// Keeps no multiplier: the excess is split by weight. At most = 1.1, a segment of rest 1 and
// length 1.3 loses 0.2, which is 0.1 for each end of equal weight, or all of it for one end if the
// other is pinned.
void LimitStretch(XpbdRope& rope, float most) {
    for (int i = 0; i < rope.SegCount(); ++i) {
        const Vec3 between = rope.P[i + 1] - rope.P[i];
        const float length = Length(between), limit = most * rope.rest[i], weights = rope.W[i] + rope.W[i + 1];
        if (length <= limit || weights <= 0) continue;
        const Vec3 pull = between * ((length - limit) / (length * weights));
        rope.P[i] += pull * rope.W[i];
        rope.P[i + 1] -= pull * rope.W[i + 1];
    }
}

void SolveLongRange(XpbdRope& rope, float h, bool allStrides) {
    const float alpha = rope.StretchCompliance / (h * h);
    const int count = rope.Count();
    Vec3* points = rope.P.data();
    const float *weights = rope.W.data(), *prefix = rope.prefix.data();
    float* lambda = rope.work.longLambda.data();
    for (const int stride : XpbdRope::kStrides) {
        // The rest length is that of the rope between the two particles, so they may come closer
        // but not drift farther apart.
        for (int i = 0, far = stride; far < count; ++i, ++far)
            SolveDistance(points[i], points[far], weights[i], weights[far], lambda[i],
                          {prefix[far] - prefix[i], alpha, true});
        if (!allStrides) return;
        // Each stride has its own block of count multipliers.
        lambda += count;
    }
}

// Returns the moves that bring the cosine of the turn up towards 0.5, or nothing when the turn is
// allowed or has no usable direction.
std::optional<std::array<Vec3, 3>> TurnCorrection(const Vec3* points, const float* weights, float radius) {
    const Vec3 in = points[1] - points[0], out = points[2] - points[1];
    const float along = Dot(in, out);
    // Compares squares to spare the roots: a turn of 45° has a squared cosine of 0.5 and leaves
    // here. The bound lies a little above 0.25, so borderline turns go on to the exact test.
    if (along > 0 && along * along > Squared(in) * Squared(out) * 0.250005f) [[likely]]
        return std::nullopt;
    const float lengthIn = Length(in), lengthOut = Length(out);
    if (lengthIn < 1e-6f || lengthOut < 1e-6f) return std::nullopt;
    const Vec3 tangentIn = in / lengthIn, tangentOut = out / lengthOut;
    const float cosine = Dot(tangentIn, tangentOut);
    if (cosine >= 0.5f) return std::nullopt;

    // These are the gradients of the cosine for the outer points. The middle one is minus their
    // sum, since shifting all three points together does not change the turn.
    const Vec3 first = (tangentIn * cosine - tangentOut) / lengthIn;
    const Vec3 last = (tangentIn - tangentOut * cosine) / lengthOut;
    std::array gradients{first, -(first + last), last};
    float resistance = 0, farthest = 0;
    for (size_t i = 0; i < 3; ++i) {
        resistance += weights[i] * Squared(gradients[i]);
        farthest = Max(farthest, weights[i] * Length(gradients[i]));
    }
    // Nothing can move if all three are pinned, and a segment folded straight back has no gradient
    // that says which way to open.
    if (resistance < 1e-8f) return std::nullopt;
    // A right angle between segments of length 1 with weights of 1 gives a resistance of 1 + 2 + 1
    // = 4 and a scale of 0.125, unless that would move a particle by more than 0.15 of the radius.
    const float scale = Min((0.5f - cosine) / resistance, 0.15f * radius / farthest);
    for (size_t i = 0; i < 3; ++i) gradients[i] *= scale * weights[i];
    return gradients;
}

void SolveTurnLimit(XpbdRope& rope) {
    if (!rope.PreventContactFold) return;
    // Each triple sees the moves of the one before. Written as i + 2, the test also holds for
    // ropes of fewer than three particles, where size - 2 would wrap around.
    for (size_t i = 0; i + 2 < rope.P.size(); ++i)
        if (const auto moves = TurnCorrection(&rope.P[i], &rope.W[i], rope.Radius))
            for (size_t k = 0; k < 3; ++k) rope.P[i + k] += (*moves)[k];
}

void SolveFloor(XpbdRope& rope, float floorY) {
    const float lowest = floorY + rope.Radius;
    for (size_t i = 0; i < rope.P.size(); ++i)
        if (rope.W[i] > 0) rope.P[i].y = Max(lowest, rope.P[i].y);
}

float MeasureProjectionSpans(XpbdRope& rope) {
    float length = 0;
    for (size_t i = 0; i + 1 < rope.P.size(); ++i) length += rope.work.spans[i] = Length(rope.P[i + 1] - rope.P[i]);
    return length;
}

// The gradient of the length at a particle is the difference of the directions before and after
// it, so straight stretches stay put while kinks and free ends move. A straight free rope that is
// 0.1 too long has a response of 2 and a scale of 0.05: each end comes in by 0.05.
bool ProjectLength(XpbdRope& rope, float length, const LengthLimit& limit) {
    if (length - limit.limit <= 0 || limit.maxCorrection <= 0) return false;
    const int count = rope.Count();
    const float resting = limit.floorY + rope.Radius + XpbdRope::FloorBand;
    Vec3 *points = rope.P.data(), *mobilities = rope.work.mobility.data();
    const float *spans = rope.work.spans.data(), *weights = rope.W.data();

    float response = 0, farthest = 0;
    Vec3 before(0);
    for (int i = 0; i < count; ++i) {
        // A segment of almost no length has no direction and adds no pull, nor does the missing
        // one behind the last particle.
        const Vec3 ahead =
            i + 1 < count && spans[i] > 0.00001f ? (points[i + 1] - points[i]) * (1 / spans[i]) : Vec3(0);
        const Vec3 gradient = before - ahead;
        Vec3 mobility = gradient * weights[i];
        // Mobility is subtracted below, so a positive y would press a particle into the floor it
        // rests on. Cutting it before the response is summed lets the others make up for it.
        if (points[i].y <= resting) mobility.y = Min(mobility.y, 0);
        if (i == limit.movingEnd) mobility = Horizontal(gradient);
        mobilities[i] = mobility;
        response += Dot(gradient, mobility);
        farthest = Max(farthest, Squared(mobility));
        before = ahead;
    }
    // Nothing can give way, as in a straight rope with both ends pinned. The negated test also
    // catches NaN.
    if (!(response > 1e-10f)) return false;

    // The full step, the cap on any one particle and the cap for each radian of a kink: the
    // smallest wins, so a large excess takes several calls.
    const float scale =
        std::min({(length - limit.limit) / response, limit.maxCorrection / Sqrt(farthest), limit.maxScale});
    for (int i = 0; i < count; ++i) points[i] -= mobilities[i] * scale;
    return true;
}

void SolveLengthLimit(XpbdRope& rope, float limit) {
    // Without a floor height no particle counts as resting, so all may move down as well.
    ProjectLength(rope, MeasureProjectionSpans(rope), {.limit = limit, .maxCorrection = 0.2f * rope.Radius});
}

}  // namespace DadaZARA::RopeConstraints
