/*
 * Builds the mesh of a shape from its parts. Each part starts as a flat outline, which may have
 * its corners rounded and is then cut into edges with normals. The edges are either turned around
 * the upright axis or raised into a slab, and a ball is a turned half circle. All parts append to
 * the same vertex and index lists, so each step works from the index at which its own vertices
 * begin.
 */
#include "models/Shape.h"

#include <glm/gtc/constants.hpp>
#include <stdexcept>

#include "core/maths/Euler.h"
#include "graphics/scenery/Mesh.h"

namespace engine {
namespace {

using Outline = std::vector<glm::vec2>;
// Open is a profile with two ends, as for turning; Joined is a ring whose last point leads back to
// the first.
enum class Ends : uint8_t { Open, Joined };

// Replaces each corner by seven points on a curve that begins and ends `reach` away from it. The
// ends of an open outline stay as they are, so a turned part keeps its poles.
Outline Rounded(const Outline& points, float reach, Ends ends) {
    if (reach <= 0) return points;
    constexpr int Steps = 6;
    const size_t count = points.size();
    Outline rounded;
    for (size_t at = 0; at < count; ++at) {
        const glm::vec2 corner = points[at];
        if (ends == Ends::Open && (at == 0 || at + 1 == count)) {
            rounded.push_back(corner);
            continue;
        }
        const auto towards = [&](glm::vec2 other) {
            // Less than half of the edge, so that the curves at its two ends cannot overlap: on an
            // edge of length 1 a reach of 0.8 is cut to 0.499.
            return glm::mix(corner, other, std::min(reach / glm::distance(corner, other), 0.499f));
        };
        const glm::vec2 from = towards(points[(at + count - 1) % count]), to = towards(points[(at + 1) % count]);
        for (int step = 0; step <= Steps; ++step) {
            const float part = float(step) / Steps;
            // A quadratic curve with the corner as its control point. For the corner (1, 1) of a
            // square and a reach of 0.2 its middle is (0.95, 0.95).
            rounded.push_back(glm::mix(glm::mix(from, corner, part), glm::mix(corner, to, part), part));
        }
    }
    return rounded;
}

// A straight piece of an outline, with the normals at its ends.
struct Edge {
    glm::vec2 point[2], normal[2];
};

// Expects the outline to run clockwise with y up, since the outside is taken to be on the left:
// going right along the top, (1, 0), gives the normal (0, 1).
std::vector<Edge> EdgesOf(const Outline& points, Ends ends) {
    std::vector<Edge> edges;
    for (size_t at = 0; at + (ends == Ends::Open) < points.size(); ++at) {
        const glm::vec2 from = points[at], to = points[(at + 1) % points.size()];
        // Two equal points have no direction, and normalizing the zero vector would give no usable
        // normal.
        if (from == to) continue;
        const glm::vec2 along = glm::normalize(to - from), outwards(-along.y, along.x);
        edges.push_back({{from, to}, {outwards, outwards}});
    }
    constexpr float GentleBend = 0.82f;  // the cosine of 35°
    for (size_t at = 0; at + (ends == Ends::Open) < edges.size(); ++at) {
        Edge &before = edges[at], &after = edges[(at + 1) % edges.size()];
        // A sharper bend keeps its two normals and shows as a crease: at a right angle the product
        // is 0. The small steps of a rounded corner pass and are smoothed.
        if (glm::dot(before.normal[1], after.normal[0]) < GentleBend) continue;
        // The longer edge has the say, so that a flat face stays flat up to its rounded rim.
        before.normal[1] = after.normal[0] =
            glm::normalize(before.normal[1] * glm::distance(before.point[0], before.point[1]) +
                           after.normal[0] * glm::distance(after.point[0], after.point[1]));
    }
    return edges;
}

struct Builder {
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;

    void Index(size_t first, std::initializer_list<size_t> corners) {
        for (const size_t corner : corners) indices.push_back(static_cast<uint16_t>(first + corner));
    }

    void Turn(const Outline& outline, int sides) {
        if (outline.size() < 2 || sides < 3) throw std::invalid_argument("a turned part needs 2 points and 3 sides");
        const std::vector<Edge> edges = EdgesOf(outline, Ends::Open);
        for (size_t at = 0; at < edges.size(); ++at)
            for (int side = 0; side <= sides; ++side) {
                const float around = float(side) / float(sides), angle = around * glm::two_pi<float>();
                const auto spun = [&](glm::vec2 flat) {
                    return glm::vec3(flat.x * std::cos(angle), flat.y, flat.x * std::sin(angle));
                };
                // Corners 0 and 1 are this column, 2 and 3 the next, which the following round
                // adds. The last column therefore starts no face.
                if (side < sides) Index(vertices.size(), {0, 2, 3, 0, 3, 1});
                for (const size_t end : {0, 1})
                    vertices.push_back({.position = spun(edges[at].point[end]),
                                        .normal = spun(edges[at].normal[end]),
                                        .uv = {around, 1 - float(at + end) / float(edges.size())}});
            }
    }

    // The outline lies in the ground plane, its y becoming z. Walls and lids have vertices of
    // their own, so the rim between them stays sharp.
    void Raise(const Outline& outline, float bottom, float top) {
        if (outline.size() < 3) throw std::invalid_argument("a slab needs 3 points");
        for (const Edge& edge : EdgesOf(outline, Ends::Joined)) {
            Index(vertices.size(), {0, 3, 2, 0, 1, 3});
            for (const size_t end : {0, 1})
                for (const float height : {top, bottom})
                    vertices.push_back({.position = {edge.point[end].x, height, edge.point[end].y},
                                        .normal = {edge.normal[end].x, 0, edge.normal[end].y}});
        }
        for (const bool upper : {true, false}) {
            // A fan from the first point, so the outline must be such that all of it can be seen
            // from there, as with any convex one. The lower lid swaps two corners to face down.
            for (size_t at = 1; at + 1 < outline.size(); ++at) Index(vertices.size(), {0, at + !upper, at + upper});
            for (const glm::vec2 point : outline)
                vertices.push_back({.position = {point.x, upper ? top : bottom, point.y},
                                    .normal = {0, upper ? 1 : -1, 0},
                                    .uv = point});
        }
    }

    void Ball(glm::vec3 size, int sides) {
        Outline half;
        // At least two steps, or the half circle would be a straight line along the axis. With 24
        // sides there are 12 steps of 15° each.
        const int steps = std::max(sides / 2, 2);
        for (int step = 0; step <= steps; ++step) {
            const float angle = glm::pi<float>() * float(step) / float(steps);
            half.emplace_back(std::sin(angle), std::cos(angle));
        }
        const size_t first = vertices.size();
        Turn(half, sides);
        for (MeshVertex& vertex : std::span(vertices).subspan(first)) {
            // Must come before the position is scaled, as it needs the point on the unit ball.
            // Dividing by the size tilts the normal as an ellipsoid requires: for size (2, 1, 1)
            // the point (0.6, 0.8, 0) gives the direction (0.3, 0.8, 0).
            vertex.normal = glm::normalize(vertex.position / size);
            vertex.position *= size * 0.5f;
        }
    }

    void Add(const ShapePart& part) {
        const size_t first = vertices.size();
        const auto [x, y, z] = std::array{part.size.x / 2, part.size.y / 2, part.size.z / 2};
        switch (part.form) {
            case ShapeForm::Turned:
                Turn(Rounded(part.outline, part.round, Ends::Open), part.sides);
                break;
            case ShapeForm::Ball:
                Ball(part.size, part.sides);
                break;
            case ShapeForm::Box:
                // Centred on the origin. Rounding acts on the outline seen from above, so only the
                // four upright edges become round.
                Raise(Rounded({{-x, z}, {x, z}, {x, -z}, {-x, -z}}, part.round, Ends::Joined), -y, y);
                break;
            case ShapeForm::Slab:
                // Stands on height 0 and is not centred, unlike the box.
                Raise(Rounded(part.outline, part.round, Ends::Joined), 0, part.size.y);
                break;
        }
        const glm::quat rotation = Euler(part.rotation);
        for (MeshVertex& vertex : std::span(vertices).subspan(first)) {
            // Turned about the part's own origin first and then moved, so the position is not
            // affected by the rotation.
            vertex.position = rotation * vertex.position + part.position;
            vertex.normal = rotation * vertex.normal;
            vertex.color = part.color;
        }
    }
};

}  // namespace

// A part that cannot be built throws before there is a mesh. A shape without parts gives an empty
// one.
std::shared_ptr<Mesh> Shape::ToMesh(std::string name) const {
    Builder builder;
    for (const ShapePart& part : parts) builder.Add(part);
    auto mesh = std::make_shared<Mesh>(std::move(name));
    mesh->Set(builder.vertices, builder.indices);
    return mesh;
}

}  // namespace engine
