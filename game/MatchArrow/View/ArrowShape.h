#pragma once
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "graphics/DrawList.h"

namespace MatchArrow {
using namespace engine;

// An arrow's outline as triangles, for the shader MatchArrow/UI/Arrow: a stroke with round bends, a round tail and an
// equilateral head whose centroid rides on the visible end. Distances are those along the path as it was given, with
// sharp corners. Once its lists have grown it allocates nothing.
class ArrowShape {
public:
    static constexpr float Epsilon = 0.001f;

    struct Appearance {
        float lineWidth = 10, arrowHeadLength = 28;
        int cornerPointCount = 2;   // half the points inside a bend; 0 leaves it sharp
        float cornerRadius = 0.5f;  // share of the room that a bend takes
        float headRounding = 0;     // share of the head's sides that its corners take
        Rect skinUvRect;
        float skinTileLength = 0;  // 0: no skin
        bool operator==(const Appearance&) const = default;
    };
    struct Point {
        glm::vec2 position;
        float distance;
    };
    struct Layer {
        Color color;
        float padding = 0;  // all round
        glm::vec2 offset{0};
        bool isLip = false;
    };

    void SetAppearance(const Appearance& value);
    void SetPath(std::span<const glm::vec2> tailFirst);
    void SetTrim(float startDistance, float endDistance);
    std::span<const Point> RenderPath() const { return renderPath; }

    void AddLayer(DrawMesh& mesh, const Layer& layer) const;
    // Within `padding` of what is visible.
    bool Contains(glm::vec2 point, float padding) const;
    std::string DebuggerSummary(float glowPadding) const;

private:
    using Triangle = std::array<glm::vec2, 3>;  // base left, tip, base right

    void RebuildRenderPath();
    bool TryAppendRoundedCenterlinePoints(size_t corner);
    void BuildVisiblePolyline();
    Point EvaluatePoint(float distance) const;
    std::optional<Triangle> TryBuildArrowGeometry(float padding) const;
    void AddStrokeBody(DrawMesh& mesh, const Layer& layer) const;
    void AddRoundCap(DrawMesh& mesh, const Layer& layer, glm::vec2 centre, glm::vec2 outwards) const;
    void AddArrowHead(DrawMesh& mesh, const Layer& layer, const Triangle& corners) const;
    void AddFan(DrawMesh& mesh, const Layer& layer, glm::vec2 centre, std::span<const glm::vec2> rim) const;

    Appearance look;
    std::vector<Point> path, renderPath, visible;
    float trimStart = 0, trimEnd = std::numeric_limits<float>::infinity();
};

}  // namespace MatchArrow
