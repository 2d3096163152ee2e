/*
 * Gives a rope another number of particles without changing its total rest length. Merging adds up
 * the rest lengths of a run, splitting divides one among its pieces, and compaction spreads the
 * whole evenly over new segments. Position, previous position and velocity are carried along
 * together. After a merge or a split FinishSamplingChange comes last, once particles and rest
 * lengths fit each other again.
 */
#include "DadaZARA/Solver/RopeResampling.h"

#include <algorithm>

#include "DadaZARA/Solver/RopeGeo.h"
#include "core/maths/Maths.h"

// Merging and splitting happen in the middle of play, so they work in place: a merge from the front, since particles
// only move forward in the arrays, a split from the back.
namespace DadaZARA::RopeResampling {
namespace {

// What has to move together when a particle changes its index. If the position went without the
// previous one, the difference between them would pass for motion.
struct Particle {
    Vec3 position, previous, velocity;

    static Particle Of(const XpbdRope& rope, int index) { return {rope.P[index], rope.PPrev[index], rope.V[index]}; }
    Particle Towards(const Particle& other, float share) const {
        return {Lerp(position, other.position, share), Lerp(previous, other.previous, share),
                Lerp(velocity, other.velocity, share)};
    }
    void Store(XpbdRope& rope, int index) const {
        rope.P[index] = position;
        rope.PPrev[index] = previous;
        rope.V[index] = velocity;
    }
};

// The distance to the segment, not to the endless line, since the share is clamped to its ends.
// Ends that nearly coincide count as one point, which avoids a division by zero.
float PointSpanDistanceSquared(Vec3 point, Vec3 a, Vec3 b) {
    const float squared = Squared(b - a);
    return Squared(point - (squared < 1e-12f ? a : Lerp(a, b, Clamp01(Dot(point - a, b - a) / squared))));
}

// The last particle of the longest run that may be merged from `first` on.
int RunEnd(const XpbdRope& rope, int first, std::span<const uint8_t> protectedPoints, float tolerance) {
    int end = first + 1;
    // Returning first + 1 means a run of one segment, which stays as it is. The loop below also
    // stops short of a protected particle, so the segments on both sides of it keep their length.
    if (first < 3 || protectedPoints[first]) return end;
    for (float span = rope.rest[first]; end - first < kMaxBatch && end < rope.Count() - 3; ++end) {
        span += rope.rest[end];
        if (protectedPoints[end] || protectedPoints[end + 1] || span > AdaptiveMaxSpan(rope) ||
            !SpanAcceptable(rope, first, end + 1, tolerance))
            break;
    }
    return end;
}

}  // namespace

float SamplingMergeTolerance(const XpbdRope& rope) {
    return Max(kLooseToleranceRadii * rope.Radius, kStrictTolerance);
}

float AdaptiveMaxSpan(const XpbdRope& rope) {
    return Max(kMaxSpanSegments * rope.SegLen, kMaxSpanRadii * rope.Radius);
}

bool NeedsInitialSamplingMerge(const XpbdRope& rope) {
    return !rope.simplified && rope.Count() > 11;
}

int SimplifyStraightSampling(XpbdRope& rope, std::span<const uint8_t> protectedPoints, Merge merge) {
    if (rope.Count() <= 11 || (merge == Merge::First && rope.simplified)) return 0;
    const float tolerance = merge == Merge::First ? SamplingMergeTolerance(rope) : kStrictTolerance;
    // Set even if nothing can be merged, or NeedsInitialSamplingMerge would ask for a first merge
    // again in the next frame.
    rope.simplified = true;

    int segments = 0;
    for (int first = 0; first < rope.SegCount(); ++segments) {
        const int end = RunEnd(rope, first, protectedPoints, tolerance);
        float span = 0;
        while (first < end) span += rope.rest[first++];
        // If particles 3 to 6 form the first longer run, rest[3] becomes the sum of the old 3, 4
        // and 5, and particle 6 moves to index 4. Particle 0 never moves.
        rope.rest[segments] = span;
        Particle::Of(rope, end).Store(rope, segments + 1);
    }
    const int removed = rope.SegCount() - segments;
    if (removed == 0) return 0;
    rope.Resize(segments);
    rope.FinishSamplingChange();
    return removed;
}

bool SpanAcceptable(const XpbdRope& rope, int first, int end, float tolerance) {
    for (int i = first + 1; i < end; ++i) {
        for (const auto* points : {&rope.P, &rope.PPrev})
            if (PointSpanDistanceSquared((*points)[i], (*points)[first], (*points)[end]) > tolerance * tolerance)
                return false;
        // A tiny but sharp kink can lie within the distance tolerance, so the turn at each inner
        // particle is tested too. Coincident neighbours have no direction and are passed over.
        const Vec3 in = rope.P[i] - rope.P[i - 1], out = rope.P[i + 1] - rope.P[i];
        const float lengths = Squared(in) * Squared(out);
        if (lengths > 1e-20f && Dot(in, out) / Sqrt(lengths) < kMinTurnCosine) return false;
    }
    return true;
}

int ContactSamplingPieces(const XpbdRope& rope, int edge) {
    if (rope.rest[edge] <= 1.55f * rope.SegLen) return 1;
    // The longer of the stretched and the rest length counts. 1.6 segment lengths are raised to 2
    // pieces; 2.5 round to 2 and 3.5 to 4.
    const float pieces = Max(Length(rope.P[edge + 1] - rope.P[edge]), rope.rest[edge]) / rope.SegLen;
    return static_cast<int>(engine::Maths::RoundHalfEven(Min(Max(pieces, 2), kMaxBatch)));
}

int RefineContactSampling(XpbdRope& rope, std::span<const int> pieces) {
    const int segments = rope.SegCount();
    int added = 0;
    for (int edge = 0; edge < segments; ++edge) added += std::max(0, pieces[edge] - 1);
    if (added == 0) return 0;

    rope.Resize(segments + added);
    int place = segments + added;
    for (int edge = segments - 1; edge >= 0; --edge) {
        const int count = std::max(pieces[edge], 1);
        // Writing from the back has not yet reached these two. With pieces 1, 3, 1 old particle 3
        // goes to 5 and 2 to 4, the new ones fill 3 and 2, and particle 1 stays.
        const Particle from = Particle::Of(rope, edge), to = Particle::Of(rope, edge + 1);
        const float whole = rope.rest[edge], each = whole / static_cast<float>(count);
        to.Store(rope, place--);
        // The last piece takes what rounding leaves over, so that the pieces add up to the old
        // rest length.
        rope.rest[place] = whole - static_cast<float>(count - 1) * each;
        for (int piece = count - 1; piece > 0; --piece) {
            from.Towards(to, static_cast<float>(piece) / static_cast<float>(count)).Store(rope, place--);
            rope.rest[place] = each;
        }
    }
    rope.FinishSamplingChange();
    return added;
}

void CompactResponsiveSampling(XpbdRope& rope) {
    const float length = RopeGeo::PolylineLength(rope.P);
    // A path of 5 with segments of 0.125 and a radius of 0.1 wants 40 segments. A rope of up to 60
    // is then left alone, so one slightly too fine is not rebuilt.
    const float wanted = Min(Max(std::ceil(length / Max(rope.SegLen, 0.75f * rope.Radius)), 16), 96);
    if (static_cast<float>(rope.SegCount()) <= 1.5f * wanted) return;

    // New particles are read from the old shape by their arc length, so the old one must stay
    // whole while they are written.
    const XpbdRope old = rope;
    rope.Resize(static_cast<int>(wanted));
    const auto span = [&](int edge) { return Length(old.P[edge + 1] - old.P[edge]); };
    int edge = 0;
    float passed = 0;
    for (int i = 0; i < rope.Count(); ++i) {
        const float arc = length * static_cast<float>(i) / wanted;
        while (edge + 1 < old.SegCount() && passed + span(edge) < arc) passed += span(edge++);
        const float share = span(edge) < 1e-7f ? 0 : Clamp01((arc - passed) / span(edge));
        Particle::Of(old, edge).Towards(Particle::Of(old, edge + 1), share).Store(rope, i);
    }
    // Particles are spaced along the actual path but rest lengths come from the rest length, so a
    // stretched rope remains as stretched as it was.
    std::ranges::fill(rope.rest, old.RestLength / wanted);
    rope.AdaptiveRestDistribution = false;
    rope.SetPinnedEnds(rope.PinStart, rope.PinEnd);
    rope.RebuildRestLengths();
    ++rope.TopologyVersion;
}

}  // namespace DadaZARA::RopeResampling
