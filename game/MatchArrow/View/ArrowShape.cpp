// Every vertex says in uv2.x how far out it lies, 0 on the middle line and ±1 on the outline, so that the shader can
// soften the edge by one pixel at any zoom.
#include "MatchArrow/View/ArrowShape.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <numbers>

#include "core/Changes.h"
#include "core/formats/Format.h"

namespace MatchArrow {

namespace {
// The cosine of about 2.6 degrees; a smaller bend counts as straight.
constexpr float StraightJoinDotThreshold = 0.999f;
constexpr int RoundCapSegmentCount = 8;
constexpr float Root3 = std::numbers::sqrt3_v<float>;

// A quarter turn to the left where y points up: (1, 0) becomes (0, 1).
glm::vec2 Perpendicular(glm::vec2 way) {
    return {-way.y, way.x};
}
// Positive when b turns to the left of a, negative when it turns to the right.
float Cross(glm::vec2 a, glm::vec2 b) {
    return a.x * b.y - a.y * b.x;
}
// Points that nearly coincide give the zero vector instead of a division by zero.
glm::vec2 Unit(glm::vec2 way) {
    const float length = glm::length(way);
    return length > 0.00001f ? way / length : glm::vec2(0);
}
// Takes the cosine and sine ready made by Turn, so a loop of equal steps needs them only once.
glm::vec2 Turned(glm::vec2 way, glm::vec2 cosAndSin) {
    return way * cosAndSin.x + Perpendicular(way) * cosAndSin.y;
}
glm::vec2 Turn(float angle) {
    return {std::cos(angle), std::sin(angle)};
}

// A point that repeats the last one is dropped.
void Append(std::vector<ArrowShape::Point>& points, ArrowShape::Point point) {
    if (points.empty() || glm::distance(points.back().position, point.position) > ArrowShape::Epsilon)
        points.push_back(point);
}

// Indices have 16 bits, so all layers added to one mesh must stay within 65536 vertices.
uint16_t AddVertex(DrawMesh& mesh, const ArrowShape::Layer& layer, glm::vec2 position, glm::vec2 uv, float outwards) {
    mesh.vertices.push_back({{position + layer.offset, 0}, layer.color, uv, {outwards, layer.isLip}});
    return static_cast<uint16_t>(mesh.vertices.size() - 1);
}
}  // namespace

// ---- The path

void ArrowShape::SetAppearance(const Appearance& value) {
    if (Changes(look, value)) RebuildRenderPath();
}

void ArrowShape::SetPath(std::span<const glm::vec2> tailFirst) {
    path.clear();
    // Distances add up along the corners as given: (0, 0), (10, 0), (10, 5) get 0, 10 and 15.
    // Trims are measured on this scale.
    for (const glm::vec2 point : tailFirst)
        Append(path, {point, path.empty() ? 0 : path.back().distance + glm::distance(path.back().position, point)});
    RebuildRenderPath();
}

void ArrowShape::SetTrim(float startDistance, float endDistance) {
    trimStart = std::max(startDistance, 0.0f);
    // Kept as given and limited to the path's length only when the visible part is built, so it
    // stays valid for a later, longer path.
    trimEnd = endDistance;
    BuildVisiblePolyline();
}

// First step from `path` to `renderPath`; the visible part is cut from that, so it must be built
// anew afterwards. A corner that cannot be rounded stays as a sharp point.
void ArrowShape::RebuildRenderPath() {
    renderPath.clear();
    for (size_t index = 0; index < path.size(); ++index)
        if (index == 0 || index + 1 == path.size() || !TryAppendRoundedCenterlinePoints(index))
            Append(renderPath, path[index]);
    BuildVisiblePolyline();
}

bool ArrowShape::TryAppendRoundedCenterlinePoints(size_t corner) {
    const Point &before = path[corner - 1], &at = path[corner], &after = path[corner + 1];
    const glm::vec2 in = Unit(at.position - before.position), out = Unit(after.position - at.position);
    const float half = look.lineWidth / 2, turn = Cross(in, out);
    // What the shorter neighbouring piece can give to the curve, with half a line width kept free.
    const float room = std::min(at.distance - before.distance, after.distance - at.distance) - half;
    if (look.cornerPointCount < 1 || glm::dot(in, out) >= StraightJoinDotThreshold) return false;
    // No turn at this point means that the path runs straight back, where no arc fits.
    if (std::abs(turn) <= Epsilon || room <= half + Epsilon) return false;

    // How far from the corner the arc begins and ends. With width 10, a shorter piece of 30 and a
    // radius of 0.5, half is 5, room is 25 and the offset 15.
    const float offset = half + (room - half) * std::clamp(look.cornerRadius, 0.0f, 1.0f);
    // At a right angle this point lies `offset` away from both pieces, on the inner side of the
    // turn, so the arc meets them without a kink.
    const glm::vec2 centre = at.position + std::copysign(offset, turn) * (Perpendicular(in) + Perpendicular(out));
    // An odd count of steps: two points per side give 5 steps of 18 degrees at a right angle.
    const int steps = 2 * look.cornerPointCount + 1;
    const glm::vec2 stepTurn = Turn(std::atan2(turn, glm::dot(in, out)) / static_cast<float>(steps));
    glm::vec2 spoke = at.position - in * offset - centre;
    // Distances run evenly from offset before the corner to offset behind it, although the arc is
    // shorter, so trims and skin keep to the scale of the raw path.
    for (int step = 0; step <= steps; ++step, spoke = Turned(spoke, stepTurn))
        Append(renderPath, {centre + spoke, at.distance + offset * (2.0f * step / steps - 1)});
    return true;
}

ArrowShape::Point ArrowShape::EvaluatePoint(float distance) const {
    // Needs two points or more. The search stops before the last one and then yields it, so `to`
    // always exists and has a predecessor.
    const auto to = std::find_if(renderPath.begin() + 1, renderPath.end() - 1,
                                 [&](const Point& point) { return point.distance >= distance; });
    const Point& from = to[-1];
    const float share = (distance - from.distance) / std::max(to->distance - from.distance, Epsilon);
    return {glm::mix(from.position, to->position, std::clamp(share, 0.0f, 1.0f)), distance};
}

void ArrowShape::BuildVisiblePolyline() {
    // A shorter piece at either end has no direction to speak of, and would make the head flicker.
    constexpr float ShortestPiece = 0.05f;
    visible.clear();
    if (renderPath.size() < 2) return;
    // Everything below relies on `visible` being either empty or a piece with some length, hence
    // the early returns.
    const float end = std::min(trimEnd, path.back().distance);
    if (end <= trimStart + Epsilon) return;
    visible.push_back(EvaluatePoint(trimStart));
    for (const Point& point : renderPath)
        if (point.distance > trimStart + ShortestPiece && point.distance < end - ShortestPiece)
            visible.push_back(point);
    Append(visible, EvaluatePoint(end));
}

// ---- Triangles

std::optional<ArrowShape::Triangle> ArrowShape::TryBuildArrowGeometry(float padding) const {
    if (look.arrowHeadLength <= Epsilon) return {};
    // At least the height of an equilateral triangle whose side is the line width, so the head is
    // never narrower than the line.
    float height = std::max(look.arrowHeadLength, look.lineWidth * Root3 / 2);
    // Shrinks the head while little of the line shows: with height 20 and 4 visible, it becomes
    // 14.
    height = std::min(height, visible.back().distance - visible.front().distance + height / 2);
    height += 3 * padding;  // moves each side out by the padding
    const glm::vec2 end = visible.back().position, way = Unit(end - visible.end()[-2].position);
    // The end of the line is the triangle's centre: with height 30 the base lies 10 behind it and
    // the tip 20 ahead. Padding therefore grows the head evenly around that point.
    const glm::vec2 base = end - way * (height / 3), side = Perpendicular(way) * (height / Root3);
    return Triangle{base + side, base + way * height, base - side};
}

void ArrowShape::AddLayer(DrawMesh& mesh, const Layer& layer) const {
    if (visible.size() < 2 || look.lineWidth <= Epsilon) return;
    AddStrokeBody(mesh, layer);
    AddRoundCap(mesh, layer, visible[0].position, Unit(visible[0].position - visible[1].position));
    // Without a head the front gets a round cap like the tail.
    if (const auto head = TryBuildArrowGeometry(layer.padding)) return AddArrowHead(mesh, layer, *head);
    AddRoundCap(mesh, layer, visible.back().position, Unit(visible.back().position - visible.end()[-2].position));
}

void ArrowShape::AddStrokeBody(DrawMesh& mesh, const Layer& layer) const {
    // A ring is two vertices across the line, right then left, at -1 and 1. Joined to the ring
    // before, it adds two triangles.
    const auto addRing = [&](glm::vec2 centre, glm::vec2 left, float along, bool joinsTheLast) {
        const uint16_t first = AddVertex(mesh, layer, centre - left, look.skinUvRect.At({along, 0}), -1);
        AddVertex(mesh, layer, centre + left, look.skinUvRect.At({along, 1}), 1);
        if (!joinsTheLast) return;
        for (const int corner : {-2, -1, 1, -2, 1, 0}) mesh.indices.push_back(static_cast<uint16_t>(first + corner));
    };
    const float half = look.lineWidth / 2 + layer.padding, tile = look.skinTileLength;
    // Tiles are counted from the start of the path, not of the visible part, so the skin stands
    // still while the trim moves. With tiles of 10 and a start at 23 the first begins at 20.
    float tileStart = tile > 0 ? std::floor(visible[0].distance / tile) * tile : 0;
    glm::vec2 in = Unit(visible[1].position - visible[0].position), lastLeft{0};
    for (size_t index = 0; index < visible.size(); ++index) {
        const Point& at = visible[index];
        const glm::vec2 out = index + 1 < visible.size() ? Unit(visible[index + 1].position - at.position) : in;
        // At a right angle the side reaches 1.41 times `half`, which keeps both pieces at full
        // width. The lower bound of 0.5 stops sharp turns from growing a long spike.
        const glm::vec2 left = Perpendicular(in + out) * (half / std::max(1 + glm::dot(in, out), 0.5f));  // the mitre
        // Where a tile of the skin ends the stroke is cut, so that no quad runs through the picture backwards.
        for (; index > 0 && tile > 0 && tileStart + tile < at.distance; tileStart += tile) {
            const Point& from = visible[index - 1];
            const float share = (tileStart + tile - from.distance) / (at.distance - from.distance);
            const glm::vec2 cut = glm::mix(from.position, at.position, share),
                            cutLeft = glm::mix(lastLeft, left, share);
            addRing(cut, cutLeft, 1, true);
            // The same place again with the picture's start, not joined, so the next quad begins
            // at 0 instead of running back from 1.
            addRing(cut, cutLeft, 0, false);
        }
        addRing(at.position, left, tile > 0 ? (at.distance - tileStart) / tile : 0, index > 0);
        in = out;
        // Must follow the cuts, which blend from the side of the previous point to this one.
        lastLeft = left;
    }
}

void ArrowShape::AddRoundCap(DrawMesh& mesh, const Layer& layer, glm::vec2 centre, glm::vec2 outwards) const {
    // Eight steps make a half turn clockwise, from the left side over `outwards` to the right
    // side.
    const glm::vec2 stepTurn = Turn(-std::numbers::pi_v<float> / RoundCapSegmentCount);
    glm::vec2 rim[RoundCapSegmentCount + 1], spoke = Perpendicular(outwards) * (look.lineWidth / 2 + layer.padding);
    // exchange hands out the spoke before it is turned, so the first point lies exactly on the
    // side of the stroke.
    for (glm::vec2& point : rim) point = centre + std::exchange(spoke, Turned(spoke, stepTurn));
    AddFan(mesh, layer, centre, rim);
}

void ArrowShape::AddArrowHead(DrawMesh& mesh, const Layer& layer, const Triangle& corners) const {
    constexpr int PointsPerCorner = 5;
    // Five points for each corner, and the first one again to close the outline.
    glm::vec2 rim[3 * PointsPerCorner + 1], *next = rim;
    for (size_t corner = 0; corner < 3; ++corner) {
        const glm::vec2 at = corners[corner];
        // The corner is replaced by a quadratic curve that begins and ends at this share of the
        // two sides; at a rounding of 0 it stays sharp.
        const glm::vec2 from = glm::mix(at, corners[(corner + 2) % 3], look.headRounding);
        const glm::vec2 to = glm::mix(at, corners[(corner + 1) % 3], look.headRounding);
        for (int point = 0; point < PointsPerCorner; ++point) {
            const float share = static_cast<float>(point) / (PointsPerCorner - 1);
            *next++ = glm::mix(glm::mix(from, at, share), glm::mix(at, to, share), share);
        }
    }
    *next = rim[0];
    AddFan(mesh, layer, visible.back().position, rim);
}

void ArrowShape::AddFan(DrawMesh& mesh, const Layer& layer, glm::vec2 centre, std::span<const glm::vec2> rim) const {
    const glm::vec2 uv = look.skinUvRect.Centre();
    const uint16_t hub = AddVertex(mesh, layer, centre, uv, 0);
    // The first rim point only gets its vertex; each later one closes a triangle with the hub and
    // its predecessor. The rim must therefore repeat its first point to go all the way round.
    for (const glm::vec2 point : rim)
        if (const uint16_t added = AddVertex(mesh, layer, point, uv, 1); added > hub + 1)
            mesh.AddTriangle(hub, added - 1, added);
}

// ---- Touches

bool ArrowShape::Contains(glm::vec2 point, float padding) const {
    if (visible.size() < 2) return false;
    for (size_t index = 1; index < visible.size(); ++index) {
        const glm::vec2 from = visible[index - 1].position, way = visible[index].position - from;
        // The nearest point of the piece, held between its ends, so the ends are round for touches
        // too.
        const float share = std::clamp(glm::dot(point - from, way) / glm::dot(way, way), 0.0f, 1.0f);
        if (glm::distance(point, from + way * share) <= look.lineWidth / 2 + padding) return true;
    }
    // The head's height grows by three times what is passed, here by `padding` itself: with 12 the
    // sides move out by 4 and the tip by 8.
    const auto head = TryBuildArrowGeometry(padding / 3);
    if (!head) return false;
    const auto [left, tip, right] = *head;
    // The corners run clockwise, so a point inside lies to the right of all three sides or on
    // them.
    return Cross(tip - left, point - left) <= 0 && Cross(right - tip, point - tip) <= 0 &&
           Cross(left - right, point - right) <= 0;
}

// A glow has padding on both sides, so its width is the line's plus twice the padding, or 0
// without one.
std::string ArrowShape::DebuggerSummary(float glowPadding) const {
    return Format(
        "Raw={0}, Render={1}, Visible={2}, Total={3:F1}, Trim={4:F1}-{5:F1}, Width={6:F1}, Glow={7}/{8:F1}, "
        "CornerPoints={9}, CornerRadius={10:F2}",
        path.size(), renderPath.size(), visible.size(), path.empty() ? 0 : path.back().distance, trimStart, trimEnd,
        look.lineWidth, glowPadding > 0, glowPadding > 0 ? look.lineWidth + 2 * glowPadding : 0, look.cornerPointCount,
        look.cornerRadius);
}

}  // namespace MatchArrow
