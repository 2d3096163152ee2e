#pragma once
#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "DadaZARA/Solver/RopeMath.h"
#include "graphics/scenery/Scenery.h"
#include "immediate/GuiStyle.h"

namespace engine {
class Gui;
}

namespace DadaZARA {

class RopeWorld;

// The marks of a drag, flat on the board: rings at both ends of the rope that is held, a dot on every free socket, and
// on the nearest one a green ring, or a red sign of what is wrong with it. Places and lengths are the world's.
class RopeDragVisuals : public engine::Component {
public:
    static constexpr int RingSegments = 40, DotSegments = 10;

    void ShowSelection(Vec3 center, Vec3 partnerCenter, float radius, float width);
    void ShowAvailable(std::span<const Vec3> centers, float radius, std::span<const Vec3> secondary = {},
                       float secondaryRadius = 0);
    void HideAvailable();
    // A cross for "occupied", a square for "length", two bars for any other reason.
    void ShowCandidate(Vec3 center, float radius, float width, bool legal, std::string_view reason);
    void HideCandidate();
    void Hide();

    bool CandidateVisible() const { return Shown(CandidateRing); }
    bool SelectionVisible() const { return Shown(SelectOuter); }
    int AvailableMarkerCount = 0;
    float LastCandidateRadius = 0, LastCandidateWidth = 0;

    DESCRIBE(RopeDragVisuals, Component)

private:
    enum Line {
        CandidateRing,
        InvalidA,
        InvalidB,
        InvalidC,
        InvalidD,
        SelectOuter,
        SelectInner,
        SelectPartnerOuter,
        SelectPartnerInner,
        LineCount
    };
    void EnsureBuilt();
    bool Shown(Line line) const { return lines[line] && !lines[line]->Points().empty(); }
    void HideLines(Line first, Line last);
    void Show(Line line, std::span<const Vec3> points, float width, glm::vec4 color);
    void AddDots(std::span<const Vec3> centers, float radius);

    // Hidden ones are empty, not disabled: they change in every frame of a drag, and that must cost the scene nothing.
    std::array<engine::Ref<engine::LineRenderer>, LineCount> lines;
    engine::LineStyle style{.capCorners = 2, .joinCorners = 2};
    engine::Ref<engine::MeshRenderer> dots;
    std::vector<engine::MeshVertex> vertices;
    std::vector<uint16_t> triangles;
};

// For developers: beside the finger, what a drop would do, and for a moment afterwards what it did.
class RopeDropFeedback : public engine::Component {
public:
    static constexpr float FontLogical = 14, GapLogical = 32, PaddingLogical = 10, OcclusionExtraLogical = 4;
    static constexpr double ResultSeconds = 1.6;

    void Bind(RopeWorld& value) { world = &value; }
    void ShowResult(std::string_view text);
    void HideResult() { result.clear(); }
    std::string_view Text() const;  // empty when there is nothing to say

    static int FontPixels(float pixelsPerUnit);
    static float GapPixels(float pixelsPerUnit);
    // False also where it would lie under the finger.
    bool TryGetLayout(std::string_view text, int& fontSize, engine::GuiRect& rect);

    DESCRIBE(RopeDropFeedback, Component)

protected:
    void OnCreated() override;

private:
    void OnGui(engine::Gui& gui);
    float PixelsPerUnit() const;
    float Padding() const { return Max(PaddingLogical * PixelsPerUnit(), 2); }

    engine::Ref<RopeWorld> world;
    engine::GuiStyle style{.wrap = true};
    std::string result;
    double resultUntil = 0;  // real time
    Vec2 resultAnchor{0};
};

// Evenly around `center` on its level, beginning towards +x.
template <size_t Count>
std::array<Vec3, Count> LevelCircle(Vec3 center, float radius) {
    std::array<Vec3, Count> points;
    for (size_t at = 0; at < Count; ++at) {
        const float angle = 6.2831853f * float(at) / Count;
        points[at] = center + Vec3(std::cos(angle), 0, std::sin(angle)) * radius;
    }
    return points;
}

}  // namespace DadaZARA
