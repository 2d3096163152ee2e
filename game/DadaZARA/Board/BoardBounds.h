#pragma once
#include <cmath>
#include <optional>
#include <span>
#include <string>
#include <vector>

// A board lies in the world's XZ plane; y is up and lengths are metres.
namespace DadaZARA {

struct BoardPoint {
    float X = 0, Z = 0;
    bool operator==(const BoardPoint&) const = default;
};

struct BoardRect {
    float XMin = 0, ZMin = 0, XMax = 0, ZMax = 0;

    float Width() const { return XMax - XMin; }
    float Height() const { return ZMax - ZMin; }
    bool IsFinite() const {
        return std::isfinite(XMin) && std::isfinite(ZMin) && std::isfinite(XMax) && std::isfinite(ZMax);
    }
    bool operator==(const BoardRect&) const = default;
};

enum class BoardBoundsKind { Rect, Polygon };

// Where handles and their paths must stay: a rectangle, or a polygon that does not touch itself. The border is inside.
class BoardBounds {
public:
    static constexpr double AreaEpsilon = 1e-9, GeometryEpsilon = 1e-6;

    static std::optional<BoardBounds> TryCreateRect(const BoardRect& rect, std::string& error);
    // Either winding; the first vertex is not repeated.
    static std::optional<BoardBounds> TryCreatePolygon(std::span<const BoardPoint> vertices, std::string& error);

    BoardBoundsKind Kind() const { return polygon.empty() ? BoardBoundsKind::Rect : BoardBoundsKind::Polygon; }
    const BoardRect& Rect() const { return rect; }                   // all zero for a polygon
    std::span<const BoardPoint> Polygon() const { return polygon; }  // empty for a rectangle
    BoardRect Extent() const;                                        // the box around either kind

    bool Contains(float x, float z) const;
    bool ContainsSegment(float ax, float az, float bx, float bz) const;
    bool ContainsPath(std::span<const BoardPoint> path) const;  // an empty one is not contained

private:
    BoardBounds() = default;
    std::vector<double> Cuts(BoardPoint a, BoardPoint b) const;

    BoardRect rect;
    std::vector<BoardPoint> polygon;
};

}  // namespace DadaZARA
