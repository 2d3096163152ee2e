#pragma once
#include <cstdint>
#include <vector>

#include "DadaZARA/Contacts/RopeContacts.h"
#include "DadaZARA/Solver/RopeResampling.h"

namespace DadaZARA {

class RopeWorld;

// Spends particles where they matter: straight runs with nothing near them are merged while the board is calm, and a
// long segment is split again before it can touch anything.
class RopeSampling {
public:
    static constexpr float SamplingMergeDelay = 0.15f;  // seconds of calm
    // All ropes together are split into no more: as many as 40 ropes of 40 segments, which fill a board of 9 by 9
    // holes, can have. A phone could not simulate them, and contacts need memory by the square.
    static constexpr int MostParticles = 40 * 42;

    explicit RopeSampling(RopeWorld& world) : world(world) {}

    void UpdateAdaptiveMerging(float dt);     // once a frame
    void RefineApproachingSampling(float h);  // before each substep
    bool CanMergeSampling() const;
    void RequestMerge() { mergePending = true; }
    void Reset();

    int64_t RemovedStraightParticles = 0, SplitContactParticles = 0;

private:
    void MergeAdaptiveSampling(RopeResampling::Merge merge);
    void ProtectSamplingEdges(const SegmentPair& pair);
    bool WithinSamplingClearance(const SegmentPair& pair, float clearance) const;
    bool CountPieces();
    void KeepWithinMost();
    float MeasureMotion(float h);
    bool ApproachesSamplingContact(int rope, int edge);
    size_t NumberParticles();

    RopeWorld& world;
    bool mergePending = false;
    float quietSeconds = 0;

    RopeContacts contacts;
    std::vector<RopeContacts::Segment> neighbors;
    std::vector<size_t> firstParticle;  // of each rope, in the next two
    std::vector<int> pieces;
    std::vector<uint8_t> protectedPoints;
    std::vector<float> motion;  // how far each rope may get in this substep
};

}  // namespace DadaZARA
