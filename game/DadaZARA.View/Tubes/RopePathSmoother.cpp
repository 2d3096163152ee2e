#include "DadaZARA.View/Tubes/RopePathSmoother.h"

#include <algorithm>

#include "DadaZARA/Solver/XpbdRope.h"

// A spline through the particles would swing out, and into the neighbouring ropes. Here each sample is the mean of the
// chain within a window around it, so it stays inside every bend, and it strays by at most half the window's reach:
// capping that reach at twice a particle's budget keeps ropes apart. With the sums of the position along the chain a
// mean costs two look-ups, however wide. Then Ramer-Douglas-Peucker drops the samples that straight stretches can
// spare.
namespace DadaZARA {
namespace {

constexpr double NoLength = 1e-10, NoWindow = 1e-7;
constexpr size_t UsualJoints = 256, UsualSamples = 1024;

float ChordErrorSquared(Vec3 fromOrigin, Vec3 chord, float perSquaredLength) {
    return Squared(fromOrigin - chord * Clamp01(Dot(fromOrigin, chord) * perSquaredLength));
}

}  // namespace

RopePathSmoother::RopePathSmoother() {
    joints.reserve(UsualJoints);
    for (auto* list : {&dense, &Points, &Tangents}) list->reserve(UsualSamples);
    stack.reserve(UsualJoints);
}

void RopePathSmoother::Build(const XpbdRope& rope, float startDepth, float endDepth) {
    Points.clear();
    Tangents.clear();
    MaxOffset = 0;
    if (rope.Count() < 2) return;
    TakeChain(rope, startDepth, endDepth);
    BuildDense(rope.Radius);
    Decimate(Min(0.004f * rope.Radius, 0.0002f));
    if (startDepth > 0) Tangents.front() = Up;
    if (endDepth > 0) Tangents.back() = -Up;
}

void RopePathSmoother::TakeChain(const XpbdRope& rope, float startDepth, float endDepth) {
    const bool budgeted = rope.VisualSmoothingBudget.size() == rope.P.size();
    joints.clear();
    const auto add = [&](int particle, float depth) {
        Joint joint{rope.P[particle] - Up * depth, budgeted ? rope.VisualSmoothingBudget[particle] : LargestFloat, 0,
                    glm::dvec3(0)};
        if (!joints.empty()) {
            const Joint& last = joints.back();
            const double length = Length(joint.point - last.point);
            joint.arc = last.arc + length;
            joint.integral = last.integral + (glm::dvec3(last.point) + glm::dvec3(joint.point)) * (length / 2);
        }
        joints.push_back(joint);
    };
    if (startDepth > 0) add(0, startDepth);
    for (int particle = 0; particle < rope.Count(); ++particle) add(particle, 0);
    if (endDepth > 0) add(rope.Count() - 1, endDepth);
}

int RopePathSmoother::EdgeAt(double arc, int cursor) const {
    const int last = static_cast<int>(joints.size()) - 2;
    while (cursor < last && joints[cursor + 1].arc <= arc) ++cursor;
    while (cursor > 0 && joints[cursor].arc > arc) --cursor;
    return cursor;
}

glm::dvec3 RopePathSmoother::IntegralAt(double arc, int& cursor) const {
    cursor = EdgeAt(arc, cursor);
    const Joint &from = joints[cursor], &to = joints[cursor + 1];
    const double along = arc - from.arc, length = to.arc - from.arc;
    const double half = length > NoLength ? along * along / (2 * length) : 0;
    return from.integral + along * glm::dvec3(from.point) + half * (glm::dvec3(to.point) - glm::dvec3(from.point));
}

void RopePathSmoother::BuildDense(float radius) {
    const double length = joints.back().arc, widest = 3.0 * radius;
    const double steps = std::ceil(length / std::clamp(0.2f * radius, 0.006f, 0.016f));
    const int last = std::isfinite(steps) ? static_cast<int>(std::clamp(steps, 1.0, MostSamples - 1.0)) : 1;
    dense.resize(last + 1);
    dense.front() = joints.front().point;
    dense.back() = joints.back().point;

    int edge = 0, behind = 0, ahead = 0;
    float farthest = 0;
    for (int sample = 1; sample < last; ++sample) {
        const double arc = sample * length / last, rest = length - arc;
        edge = EdgeAt(arc, edge);
        const Joint &from = joints[edge], &to = joints[edge + 1];
        const double span = to.arc - from.arc;
        const float share = span > NoLength ? Clamp01(static_cast<float>((arc - from.arc) / span)) : 0;
        const Vec3 raw = Lerp(from.point, to.point, share);

        // The window closes towards both ends, which therefore stay put.
        const double reach = std::min(widest * arc * rest / ((widest + arc) * (widest + rest)),
                                      2.0 * (from.budget + share * (to.budget - from.budget)));
        dense[sample] = reach < NoWindow
                            ? raw
                            : Vec3((IntegralAt(arc + reach, ahead) - IntegralAt(arc - reach, behind)) * (0.5 / reach));
        farthest = Max(Squared(dense[sample] - raw), farthest);
    }
    MaxOffset = Sqrt(farthest);
}

// The earlier half of a stretch is always taken first, so its points come in the order of the path.
void RopePathSmoother::Decimate(float tolerance) {
    AddRing(0);
    stack.assign(1, {0, static_cast<int>(dense.size()) - 1});
    while (!stack.empty()) {
        const auto [first, last] = stack.back();
        stack.pop_back();
        const Vec3 origin = dense[first], chord = dense[last] - origin;
        const float perSquaredLength = Squared(chord) < 1e-8f ? 0 : 1 / Squared(chord);
        float worst = tolerance * tolerance;
        int split = -1;
        for (int sample = first + 1; sample < last; ++sample)
            if (const float error = ChordErrorSquared(dense[sample] - origin, chord, perSquaredLength); error > worst) {
                worst = error;
                split = sample;
            }
        if (split < 0) {
            AddRing(last);
        } else {
            stack.emplace_back(split, last);
            stack.emplace_back(first, split);
        }
    }
}

void RopePathSmoother::AddRing(int sample) {
    Points.push_back(dense[sample]);
    Tangents.push_back(dense[std::min<size_t>(sample + 1, dense.size() - 1)] - dense[std::max(sample - 1, 0)]);
}

}  // namespace DadaZARA
