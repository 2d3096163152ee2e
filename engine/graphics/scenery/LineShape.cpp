/*
 * Turns a row of points into a strip of triangles that faces the viewer. ShapeLine first drops
 * points that coincide, then describes the remaining ones as Joints and hands them in order to a
 * Strip, which adds cuts for caps, ends and bends. A cut is joined to the one before it as soon as
 * it is added, so the order of calls is the order along the line. A closed line has no caps and is
 * joined from its last cut to its first at the end.
 */
#include "graphics/scenery/LineShape.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/gtc/constants.hpp>
#include <memory_resource>

// The line is a row of cuts, each a point on its left and one on its right side; neighbouring cuts span a quad. At a
// bend the cuts share their inner point and walk around the outer side:
//
//        ___________1__2_
//                       \ 3
//        __________ i    |     cuts (i,1) (i,2) (i,3): no triangle lies on another
//                  |     |
//                  |     |
namespace engine {
namespace {

// A point of the line, as the viewer sees it.
struct Joint {
    glm::vec3 place, toViewer;
    glm::vec3 before, after;  // the line's directions
    float along;              // 0 at its start, 1 at its end

    // A line that points at the viewer has no width.
    glm::vec3 LeftOf(glm::vec3 direction) const {
        // For a line to the right, seen along z, this is (1, 0, 0) x (0, 0, -1) = (0, 1, 0): up is
        // left.
        const glm::vec3 side = glm::cross(direction, toViewer);
        const float size = glm::length(side);
        return size > 1e-5f ? side / size : glm::vec3(0);
    }
};

class Strip {
public:
    Strip(const LineStyle& style, std::vector<MeshVertex>& vertices, std::vector<uint16_t>& indices)
        : style(style), vertices(vertices), indices(indices) {}

    void Straight(const Joint& joint) {
        const glm::vec3 side = joint.LeftOf(joint.after) * HalfWidth(joint);
        Cut(joint, joint.place + side, joint.place - side);
    }

    // The first cap grows out of a point, the last one shrinks into one.
    void Cap(const Joint& joint, bool opening) {
        if (style.capCorners <= 0) return;
        const glm::vec3 outwards = opening ? -joint.after : joint.before, left = joint.LeftOf(joint.after);
        const float half = HalfWidth(joint);
        // The cut at angle 0 is left out, because Straight adds it. With two corners the opening
        // cap has cuts at 90, 60 and 30 degrees and the closing one at 30, 60 and 90, where 90 is
        // the point.
        for (int step = 0; step <= style.capCorners; ++step) {
            const int corner = opening ? style.capCorners + 1 - step : step + 1;
            const float angle = glm::half_pi<float>() * corner / (style.capCorners + 1);
            const glm::vec3 middle = joint.place + outwards * half * std::sin(angle);
            const glm::vec3 side = left * half * std::cos(angle);
            Cut(joint, middle + side, middle - side);
        }
    }

    // The inner point may not run past the nearer neighbour, which is `room` away.
    void Bend(const Joint& joint, float room) {
        const glm::vec3 leftBefore = joint.LeftOf(joint.before), leftAfter = joint.LeftOf(joint.after);
        const glm::vec3 sum = leftBefore + leftAfter;
        // Two unit vectors at an angle add up to twice the cosine of half that angle. A right
        // angle gives a sum of length 1.41 and so 0.71; no bend gives 1.
        const float cosine = glm::length(sum) * 0.5f;  // of half the bend
        // Below about 1.6 degrees of bend a single plain cut will do.
        if (cosine > 0.9999f) return Straight(joint);

        // The line turns left if its new direction has a part towards the old left side. The inner
        // point is then the left one of its cuts.
        const bool bendsLeft = glm::dot(leftBefore, joint.after) > 0;
        const float inwards = bendsLeft ? 1.0f : -1.0f, half = HalfWidth(joint);
        // If the line turns straight back, the two sides cancel out and their sum has no
        // direction. The line's own direction takes its place: the inner point then lies back
        // along the line and the tip ahead of it.
        const glm::vec3 middle = cosine > 1e-3f ? sum / (2 * cosine) : -joint.before * inwards;
        // The edges of both parts meet at half / cosine, 1.41 half widths away at a right angle,
        // and ever further as the bend sharpens. The second value is the distance to the
        // neighbour's edge and limits this on short parts.
        const float reach = std::min(half / std::max(cosine, 1e-3f), std::hypot(half, room));
        const glm::vec3 inner = joint.place + middle * inwards * reach;
        const auto cut = [&](glm::vec3 outwards, float distance) {
            const glm::vec3 outer = joint.place - outwards * inwards * distance;
            bendsLeft ? Cut(joint, inner, outer) : Cut(joint, outer, inner);
        };
        if (style.joinCorners > 0) {
            // Both ends count, so there are joinCorners + 2 cuts. With one corner at a right angle
            // they stand at 0, 45 and 90 degrees.
            for (int step = 0; step <= style.joinCorners + 1; ++step) {
                const float share = static_cast<float>(step) / static_cast<float>(style.joinCorners + 1);
                const glm::vec3 turned = glm::mix(leftBefore, leftAfter, share);
                const float size = glm::length(turned);
                // Mixing shortens the vector, so it is brought back to length 1 to keep the corner
                // round. Half way through a full turn nothing is left of it, and `middle` steps
                // in.
                cut(size > 1e-3f ? turned / size : middle, half);
            }
        } else if (cosine > 0.25f) {
            cut(middle, half / cosine);
        } else {  // a very sharp tip is cut off
            cut(leftBefore, half);
            cut(leftAfter, half);
        }
    }

    // The first cut is at vertices 0 and 1, because ShapeLine empties the list before the strip
    // begins.
    void Close() { Span(vertices.size() - 2, 0); }

private:
    float HalfWidth(const Joint& joint) const { return glm::mix(style.startWidth, style.endWidth, joint.along) * 0.5f; }

    void Cut(const Joint& joint, glm::vec3 left, glm::vec3 right) {
        const Color color = ColorAt(joint.along);
        vertices.push_back({left, joint.toViewer, color, {joint.along, 1}});
        vertices.push_back({right, joint.toViewer, color, {joint.along, 0}});
        // The very first cut has no predecessor. Later ones span a quad from the two vertices
        // before their own.
        if (const size_t count = vertices.size(); count >= 4) Span(count - 4, count - 2);
    }
    void Span(size_t from, size_t to) {
        // Left, next left, next right, then left, next right, right: both triangles are clockwise
        // for the viewer, as a mesh's front faces must be.
        for (const size_t corner : {from, to, to + 1, from, to + 1, from + 1})
            indices.push_back(static_cast<uint16_t>(corner));
    }
    Color ColorAt(float along) const {
        if (style.colors.empty()) return {};
        // With three colours, 0.25 along the line is place 0.5, half way between the first two. At
        // the very end `after` is held at the last colour.
        const float place = along * static_cast<float>(style.colors.size() - 1);
        const auto before = static_cast<size_t>(place);
        const size_t after = std::min(before + 1, style.colors.size() - 1);
        return Color::From(glm::mix(style.colors[before].ToVector(), style.colors[after].ToVector(),
                                    place - static_cast<float>(before)));
    }

    const LineStyle& style;
    std::vector<MeshVertex>& vertices;
    std::vector<uint16_t>& indices;
};

struct Point {
    glm::vec3 place;
    float distance;  // from the start
};

std::pmr::vector<Point> Distinct(std::span<const glm::vec3> points, bool closed, std::pmr::memory_resource& memory) {
    constexpr float Least = 1e-5f;
    std::pmr::vector<Point> kept(&memory);
    // Room is taken once for all points, since a monotonic resource doesn't reuse the blocks that
    // a growing vector leaves behind.
    kept.reserve(points.size());
    for (const glm::vec3 point : points) {
        // Measured from the last point kept, not the last one seen, so tiny steps add up until a
        // point counts.
        const float step = kept.empty() ? 0 : glm::distance(kept.back().place, point);
        if (kept.empty() || step > Least) kept.push_back({point, kept.empty() ? 0 : kept.back().distance + step});
    }
    while (closed && kept.size() > 1 && glm::distance(kept.front().place, kept.back().place) <= Least) kept.pop_back();
    return kept;
}

}  // namespace

void ShapeLine(std::span<const glm::vec3> points, const LineStyle& style, glm::vec3 viewpoint, bool parallel,
               std::vector<MeshVertex>& vertices, std::vector<uint16_t>& indices) {
    vertices.clear();
    indices.clear();
    Point usual[256];  // longer lines take memory from the heap
    std::pmr::monotonic_buffer_resource memory(usual, sizeof usual);
    const std::pmr::vector<Point> line = Distinct(points, style.closed, memory);
    const size_t count = line.size();
    // A single place has no direction. The caller gets empty lists.
    if (count < 2) return;
    // With two points the way back would lie on the way there, so they make an open line.
    const bool closed = style.closed && count > 2;
    // Never 0 here, as at least two points are apart; `along` is divided by it.
    const float length = line.back().distance + (closed ? glm::distance(line.back().place, line[0].place) : 0);

    const auto direction = [&](size_t from) {
        return glm::normalize(line[(from + 1) % count].place - line[from].place);
    };
    Strip strip(style, vertices, indices);

    for (size_t at = 0; at < count; ++at) {
        const glm::vec3 place = line[at].place;
        const size_t previous = (at + count - 1) % count, next = (at + 1) % count;
        const bool first = at == 0 && !closed, last = next == 0 && !closed;
        const Joint joint{.place = place,
                          .toViewer = parallel ? -glm::normalize(viewpoint) : glm::normalize(viewpoint - place),
                          .before = direction(first ? at : previous),
                          .after = direction(last ? previous : at),
                          .along = line[at].distance / length};
        if (first) strip.Cap(joint, true);
        if (first || last)
            strip.Straight(joint);
        else
            strip.Bend(joint,
                       std::min(glm::distance(place, line[previous].place), glm::distance(place, line[next].place)));
        if (last) strip.Cap(joint, false);
    }
    if (closed) strip.Close();
}

}  // namespace engine
