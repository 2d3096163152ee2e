#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "DadaZARA/Contacts/RopeContacts.h"

namespace DadaZARA {

class RopeWorld;

// Where two neighbouring segments are nearest in the frame that is shown.
struct FrameDistance {
    float S, T, Distance;
    bool InJudgeRange;
};

// Measures, once for each pose of the ropes, how near they lie to one another. That gives every particle its
// VisualSmoothingBudget, so that rounding the tubes never pushes one into another, and spares the judge its own search.
class RopeRenderPoses {
public:
    static constexpr float MaxCurveOffsetRadii = 1.5f, ContactCurveOffsetRadii = 0.05f;

    explicit RopeRenderPoses(RopeWorld& world) : world(world) {}

    // One comparison of all particles while nothing has changed.
    void EnsureRenderSmoothing();
    // Grows whenever that found a change.
    uint64_t Revision() const { return revision; }

    std::span<const SegmentPair> Pairs() const { return neighbors.Pairs(); }
    std::span<const FrameDistance> Distances() const { return distances; }  // one for each pair
    float JudgePadding() const;
    bool CoversJudge() const { return coversJudge; }  // the pairs include all within that padding

private:
    struct Traits {
        int topology = -1, restVersion, selfCollisionSkip;
        float radius;
        bool hidden, adaptiveDistribution;
        bool operator==(const Traits&) const = default;
    };
    struct RenderPose {
        Traits traits{};
        std::vector<Vec3> points;
        std::vector<float> budgets;
    };
    static Traits TraitsOf(const XpbdRope& rope);
    bool IsCurrent() const;
    void MeasureRenderDistances();
    void LimitVisualBudgets();

    RopeWorld& world;
    std::vector<RenderPose> poses;
    RopeContacts neighbors;
    std::vector<FrameDistance> distances;
    float preparedJudgePadding = 0;
    bool coversJudge = false;
    uint64_t revision = 0;
};

}  // namespace DadaZARA
