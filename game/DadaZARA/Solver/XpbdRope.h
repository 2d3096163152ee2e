#pragma once
#include <array>
#include <cstdlib>
#include <span>
#include <string>
#include <vector>

#include "DadaZARA/Solver/RopeMath.h"

namespace DadaZARA {

// One rope: a chain of particles, in which segment i joins particles i and i + 1. It knows its shape and material and
// moves freely for one substep; RopeConstraints pull it together in between, RopeResampling changes its particles.
// The arrays keep their memory through all of that, and whoever remembers something about a rope compares its two
// versions.
class XpbdRope {
public:
    static constexpr float MaxPathStretch = 0.01f;    // of the whole rope, and a centimetre more
    static constexpr float MaxSegmentStretch = 1.1f;  // of one segment, and a millimetre more
    static constexpr float FloorBand = 0.00005f;      // a particle this near the floor rests on it
    static constexpr std::array kStrides{4, 8, 16, 32, 64, 128};

    // All particles are at the origin until a shape is set.
    XpbdRope(int segments, float segLen, float radius);

    // ---- Material
    std::string Name;
    float SegLen, Radius, InitialLength;
    float StretchCompliance = 1e-8f;
    float BendCompliance = 2e-4f;  // carried for the level files; only the turn limit stiffens a rope
    float Damping = 2;             // a second
    float MaxSpeed = 20;

    // ---- Particles
    std::vector<Vec3> P, PPrev, V;  // PPrev: at the start of this substep
    std::vector<float> W;           // inverse masses; 0 is pinned
    int Count() const { return static_cast<int>(P.size()); }
    int SegCount() const { return Count() - 1; }
    int EndParticle(bool start) const { return start ? 0 : SegCount(); }
    int TopologyVersion = 0;

    void Allocate(int segments);  // all zero, all free
    void SetShape(std::span<const Vec3> points);
    void SetStraight(Vec3 from, Vec3 to);
    void Translate(Vec3 delta);

    // ---- Ends
    bool PinStart = false, PinEnd = false;
    Vec3 PinStartPos{0}, PinEndPos{0};
    Vec3& PinPos(bool start) { return start ? PinStartPos : PinEndPos; }
    void SetPinnedEnds(bool start, bool end);
    void ApplyPins();

    // ---- Rest lengths
    std::vector<float> rest;    // of each segment; RebuildRestLengths follows every change
    std::vector<float> prefix;  // of the rope up to each particle
    float RestLength = 0;
    float StartReelPayout = 0, EndReelPayout = 0;  // reeled out of each end since the level was laid out
    bool AdaptiveRestDistribution = false;         // segments differ in length, and masses follow them
    bool simplified = false;                       // straight stretches have been merged once
    int RestVersion = 0;

    float SegmentRestLength(int segment) const { return rest[segment]; }
    float MaterialPathLimit() const { return RestLength * (1 + MaxPathStretch) + 0.01f; }
    void RebuildRestLengths();
    void SetResponsiveLength(float length, bool start);  // the difference is booked on that end's reel
    bool HasSettledLength() const;
    bool HasMixedSampling() const;

    // Segments that are neighbours along the rope never collide.
    int SelfCollisionSkip() const;
    bool NearbySegments(int a, int b) const {
        const int first = a < b ? a : b, last = a < b ? b : a;
        return last - first <= 1 || prefix[last] - prefix[first + 1] < 2.2f * Radius ||
               (!AdaptiveRestDistribution && last - first <= SelfCollisionSkip());
    }

    // ---- Saving and restoring
    struct DeploymentSnapshot {
        std::vector<Vec3> Positions;
        std::vector<Vec3> Previous, Velocities;  // a rope at rest without them
        std::vector<float> Rest;                 // SegLen each without them
        float StartPayout = 0, EndPayout = 0;
        Vec3 PinStartPos{0}, PinEndPos{0};
        bool HasPins = false, AdaptiveSampling = false, Simplified = false;
    };
    DeploymentSnapshot CaptureDeployment() const;
    // Nothing happens without a segment. Throws std::invalid_argument when points and rest lengths don't fit.
    void ResetDeployment(const DeploymentSnapshot& snapshot);
    void Deploy(std::span<const Vec3> positions, std::span<const float> restLengths, float startPayout,
                float endPayout);

    // ---- Changing the particles: resize, rewrite P, PPrev, V and rest, finish
    void Resize(int segments);  // these four keep what they hold
    void FinishSamplingChange();
    void RestoreAdaptiveMass();

    // ---- One substep of `h` seconds: predict, pin, constrain, finish
    void Predict(float h, Vec3 gravity);
    void FinishResponsive(float h, float damping, float floorY);
    void DampRelativeVelocity(float h, float rate, int passes);
    void ResetMultipliers();
    bool TensionOnly = false;         // segments pull, but never push
    bool PreventContactFold = false;  // it touched something in this substep

    std::vector<Vec3> prediction;  // where it would have gone without constraints
    // The constraints' own.
    struct Work {
        std::vector<float> stretchLambda, longLambda;  // one for each segment; one for each stride and particle
        std::vector<float> spans;
        std::vector<Vec3> mobility;
        float steadyScale = 0;
        int steadyFor = -1;  // a RestVersion
    } work;

    // ---- Kept by its world
    bool Retracted = false;  // out of play: nothing moves it or collides with it
    bool ResponsiveSleeping = false;
    bool Awake() const { return !Retracted && !ResponsiveSleeping; }
    // How far the drawn path may stray from each particle without running into another rope.
    std::vector<float> VisualSmoothingBudget;
    int VisualSmoothingRevision = 0;
};

}  // namespace DadaZARA
