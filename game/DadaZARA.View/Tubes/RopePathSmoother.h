#pragma once
#include <glm/vec3.hpp>
#include <span>
#include <utility>
#include <vector>

#include "DadaZARA/Solver/RopeMath.h"

namespace DadaZARA {

class XpbdRope;

// The path on which a rope is drawn: its chain of particles without the corners, in as few points as will do.
// Keep one for each rope; it allocates only when that has grown longer than ever.
class RopePathSmoother {
public:
    static constexpr int MostSamples = 4096;

    RopePathSmoother();
    // An end with a depth goes on straight down by so much. Fewer than two particles give no points.
    void Build(const XpbdRope& rope, float startDepth, float endDepth);

    std::vector<Vec3> Points;
    std::vector<Vec3> Tangents;  // one for each point, of any length
    int Count() const { return static_cast<int>(Points.size()); }
    float MaxOffset = 0;  // by how much it strays from the chain

private:
    // A corner of the chain, with the sums of all that lies before it.
    struct Joint {
        Vec3 point;
        float budget;
        double arc;
        glm::dvec3 integral;  // of the position over the arc
    };
    void TakeChain(const XpbdRope& rope, float startDepth, float endDepth);
    void BuildDense(float radius);
    void Decimate(float tolerance);
    void AddRing(int sample);
    int EdgeAt(double arc, int cursor) const;
    glm::dvec3 IntegralAt(double arc, int& cursor) const;

    std::vector<Joint> joints;
    std::vector<Vec3> dense;
    std::vector<std::pair<int, int>> stack;
};

}  // namespace DadaZARA
