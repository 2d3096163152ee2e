/*
 * Validates rectangles and simple polygons, and answers whether points, segments and paths stay
 * within them. The factories run a fault check first and build a shape only when it returns an
 * empty text, so the queries can rely on edges of real length and a border that does not meet
 * itself. Point tests accept the border within a small tolerance. Segment tests build on them by
 * splitting the way at the polygon's edges and probing each piece, and path tests chain segment
 * tests.
 */
#include "DadaZARA/Board/BoardBounds.h"

#include <fmt/core.h>

#include <algorithm>

// Which step is taken in single and which in double precision decides what a board accepts at its very border, and
// stored levels rely on that: the mixture is deliberate.
namespace DadaZARA {
namespace {

// Compared with lengths, cross products and projections alike, so it stands for a plain distance
// only in some of the tests.
constexpr double Epsilon = BoardBounds::GeometryEpsilon;

bool IsFinite(BoardPoint point) {
    return std::isfinite(point.X) && std::isfinite(point.Z);
}

struct Step {
    double x, z;
    double Dot(Step other) const { return x * other.x + z * other.z; }
    double Cross(Step other) const { return x * other.z - z * other.x; }
};
// Subtracts in float and widens the result, so the rounding of the difference is kept.
Step CoarseStep(BoardPoint from, BoardPoint to) {
    return {to.X - from.X, to.Z - from.Z};
}
// Widens before subtracting, so nearby coordinates lose nothing to float rounding.
Step ExactStep(BoardPoint from, BoardPoint to) {
    return {double{to.X} - from.X, double{to.Z} - from.Z};
}

// The cross product is the distance from the line times the segment's length. Scaling the
// tolerance by that length allows 1e-6 of distance on segments of 1 or longer; shorter ones get
// the bare 1e-6 on the product, which is a wider band. The ends must differ, since a zero step
// would accept every point; PolygonFault refuses such edges.
bool OnSegment(BoardPoint point, BoardPoint a, BoardPoint b) {
    const Step along = CoarseStep(a, b), offset = CoarseStep(a, point);
    const double squared = along.Dot(along), projection = offset.Dot(along);
    return std::abs(along.Cross(offset)) <= std::max(1.0, std::sqrt(squared)) * Epsilon && projection >= -Epsilon &&
           projection <= squared + Epsilon;
}

// Twice the signed area of the triangle, worked out in float and then widened. The sign tells on
// which side of the line from p to q the point r lies.
double Orientation(BoardPoint p, BoardPoint q, BoardPoint r) {
    return (q.X - p.X) * (r.Z - p.Z) - (q.Z - p.Z) * (r.X - p.X);
}

// True for a proper crossing, where each segment has its ends on both sides of the other, and for
// an end that lies on the other segment, which covers T-joints and overlaps on one line. For
// (0,0)-(2,2) and (2,0)-(0,1) the sides are -4 and 2, then 2 and -4, so they cross.
bool Touch(BoardPoint a, BoardPoint b, BoardPoint c, BoardPoint d) {
    const double sideC = Orientation(a, b, c), sideD = Orientation(a, b, d);
    const double sideA = Orientation(c, d, a), sideB = Orientation(c, d, b);
    const auto opposite = [](double one, double other) {
        return std::min(one, other) < -Epsilon && std::max(one, other) > Epsilon;
    };
    return (opposite(sideC, sideD) && opposite(sideA, sideB)) || (std::abs(sideC) <= Epsilon && OnSegment(c, a, b)) ||
           (std::abs(sideD) <= Epsilon && OnSegment(d, a, b)) || (std::abs(sideA) <= Epsilon && OnSegment(a, c, d)) ||
           (std::abs(sideB) <= Epsilon && OnSegment(b, c, d));
}

std::string RectFault(const BoardRect& rect) {
    // Must come first: comparisons with NaN are false, so the later tests would let it pass.
    if (!rect.IsFinite()) return "矩形边界含 NaN/Infinity";
    if (rect.XMax < rect.XMin || rect.ZMax < rect.ZMin) return "矩形边界的最大值小于最小值";
    if (rect.Width() <= Epsilon || rect.Height() <= Epsilon) return "矩形边界退化（宽或高为 0）";
    return {};
}

std::string PolygonFault(std::span<const BoardPoint> vertices) {
    const size_t count = vertices.size();
    // Wraps round, so the edge after the last vertex leads back to the first.
    const auto at = [&](size_t index) { return vertices[index % count]; };
    if (count == 0) return "多边形顶点为空";
    if (count < 3) return "多边形至少需要 3 个顶点";
    for (size_t i = 0; i < count; ++i)
        if (!IsFinite(at(i))) return fmt::format("多边形第 {} 个顶点坐标非法", i);

    // Sums cross products of neighbouring vertices; the unit square gives 0+1+1+0, twice its area.
    // The sign follows the winding, and taking the absolute value accepts both.
    double twiceArea = 0;
    for (size_t i = 0; i < count; ++i) {
        const Step edge = ExactStep(at(i), at(i + 1));
        if (edge.Dot(edge) <= Epsilon * Epsilon) return fmt::format("多边形第 {} 条边长度为 0（顶点重复或退化）", i);
        twiceArea += ExactStep({}, at(i)).Cross(ExactStep({}, at(i + 1)));
    }
    if (std::abs(twiceArea / 2) <= BoardBounds::AreaEpsilon) return "多边形面积退化（顶点共线）";

    for (size_t i = 0; i < count; ++i) {
        // Adding count before subtracting 1 keeps the unsigned index from going below zero at
        // vertex 0.
        const Step in = CoarseStep(at(i + count - 1), at(i)), out = CoarseStep(at(i), at(i + 1));
        const double lengths = std::sqrt(in.Dot(in) * out.Dot(out));
        // Cross product over lengths is the sine of the turn, near zero both when the border runs
        // straight on and when it folds back.
        if (lengths <= 0 || std::abs(in.Cross(out)) <= lengths * 1e-9)
            return fmt::format("多边形在顶点 {} 处退化（相邻边共线或折返）", i);
    }
    // Neighbouring edges share a vertex and would count as touching, so j starts two further on,
    // and edge 0 also leaves out the last edge. A pentagon compares five pairs.
    for (size_t i = 0; i < count; ++i)
        for (size_t j = i + 2; j < (i == 0 ? count - 1 : count); ++j)
            if (Touch(at(i), at(i + 1), at(j), at(j + 1))) return fmt::format("多边形自交：边 {} 与边 {} 接触", i, j);
    return {};
}

}  // namespace

std::optional<BoardBounds> BoardBounds::TryCreateRect(const BoardRect& rect, std::string& error) {
    error = RectFault(rect);
    if (!error.empty()) return std::nullopt;
    BoardBounds bounds;
    bounds.rect = rect;
    return bounds;
}

std::optional<BoardBounds> BoardBounds::TryCreatePolygon(std::span<const BoardPoint> vertices, std::string& error) {
    error = PolygonFault(vertices);
    if (!error.empty()) return std::nullopt;
    // A polygon has at least three vertices by now, and a non-empty list is what marks the shape
    // as a polygon.
    BoardBounds bounds;
    bounds.polygon.assign(vertices.begin(), vertices.end());
    return bounds;
}

BoardRect BoardBounds::Extent() const {
    if (polygon.empty()) return rect;
    // left and right are whole vertices, so only the coordinate they were chosen by is used.
    const auto [left, right] = std::ranges::minmax(polygon, {}, &BoardPoint::X);
    const auto [near, far] = std::ranges::minmax(polygon, {}, &BoardPoint::Z);
    return {left.X, near.Z, right.X, far.Z};
}

bool BoardBounds::Contains(float x, float z) const {
    if (!IsFinite({x, z})) return false;
    if (polygon.empty())
        return x >= rect.XMin - Epsilon && x <= rect.XMax + Epsilon && z >= rect.ZMin - Epsilon &&
               z <= rect.ZMax + Epsilon;

    bool inside = false;
    BoardPoint before = polygon.back();
    for (const BoardPoint vertex : polygon) {
        // Settles the border before the parity count, which could go either way there.
        if (OnSegment({x, z}, before, vertex)) return true;
        // Counts edges crossed by a ray towards greater x. The strict comparison on both ends
        // counts a shared vertex once, and skips level edges, which would divide by zero.
        if ((vertex.Z > z) != (before.Z > z) &&
            x < vertex.X + (z - vertex.Z) * (before.X - vertex.X) / (before.Z - vertex.Z))
            inside = !inside;
        before = vertex;
    }
    return inside;
}

// Where the polygon's edges meet the way from a to b, as sorted fractions of it, 0 and 1 included.
std::vector<double> BoardBounds::Cuts(BoardPoint a, BoardPoint b) const {
    const Step way = ExactStep(a, b);
    const double squared = way.Dot(way);
    const auto within = [](double fraction) { return fraction >= -1e-9 && fraction <= 1 + 1e-9; };
    std::vector<double> cuts{0, 1};
    const auto add = [&](double fraction) {
        if (within(fraction)) cuts.push_back(std::clamp(fraction, 0.0, 1.0));
    };
    for (size_t i = 0; i < polygon.size(); ++i) {
        const BoardPoint from = polygon[i], to = polygon[(i + 1) % polygon.size()];
        const Step edge = ExactStep(from, to), offset = ExactStep(a, from);
        // Solves a + t·way = from + s·edge: s is aside / divisor and t is offset × edge / divisor.
        // An edge adds a cut only if s falls on it.
        const double divisor = way.Cross(edge), aside = offset.Cross(way);
        if (std::abs(divisor) > 1e-12) {
            if (within(aside / divisor)) add(offset.Cross(edge) / divisor);
        } else if (std::abs(aside) <= std::sqrt(squared) * 1e-9) {
            add(offset.Dot(way) / squared);
            add(ExactStep(a, to).Dot(way) / squared);
        }
    }
    std::ranges::sort(cuts);
    return cuts;
}

bool BoardBounds::ContainsSegment(float ax, float az, float bx, float bz) const {
    if (!Contains(ax, az) || !Contains(bx, bz)) return false;
    const Step way = ExactStep({ax, az}, {bx, bz});
    // A rectangle is convex, so two contained ends are enough. A way of 1e-6 or less is settled by
    // its ends too.
    if (polygon.empty() || way.Dot(way) <= 1e-12) return true;

    // Between two cuts the way is wholly inside or wholly outside.
    const std::vector<double> cuts = Cuts({ax, az}, {bx, bz});
    // In the L with its notch beyond (1,1), the way from (1.8,0.8) to (0.8,1.8) is cut at 0, 0.2,
    // 0.8 and 1; the middle at 0.5 is (1.3,1.3), outside, so it fails. Repeated cuts leave gaps
    // too small to probe.
    for (size_t i = 1; i < cuts.size(); ++i) {
        const double middle = (cuts[i - 1] + cuts[i]) / 2;
        if (cuts[i] - cuts[i - 1] > 1e-9 &&
            !Contains(static_cast<float>(ax + middle * way.x), static_cast<float>(az + middle * way.z)))
            return false;
    }
    return true;
}

bool BoardBounds::ContainsPath(std::span<const BoardPoint> path) const {
    // Checking the first point here lets a path of one point be answered without a segment.
    if (path.empty() || !Contains(path[0].X, path[0].Z)) return false;
    for (size_t i = 1; i < path.size(); ++i)
        if (!ContainsSegment(path[i - 1].X, path[i - 1].Z, path[i].X, path[i].Z)) return false;
    return true;
}

}  // namespace DadaZARA
