#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "DadaZARA/Contacts/RopeContacts.h"

namespace DadaZARA {

namespace ContactFlags {
inline constexpr uint8_t Tested = 1;            // a pair that was skipped has no flag at all
inline constexpr uint8_t Keep = 2;              // it is a contact
inline constexpr uint8_t Swept = 4;             // it touched at the start of the substep or on the way
inline constexpr uint8_t ReusedInitial = 8;     // its start had been measured before
inline constexpr uint8_t CachedSweep = 16;      // and touched there
inline constexpr uint8_t SeparatingPlane = 32;  // a plane across the normal parted the two then and does now
inline constexpr uint8_t ClosingNeighbor = 64;  // no contact, but watched for the rest of the substep
}  // namespace ContactFlags

struct ContactResult {
    float S = 0, T = 0;
    Vec3 Normal{0};  // from A to B
    uint8_t Flags = 0;
};

// The candidate pairs of rope against rope, and what each of them does in a substep. Their boxes have a skin, so the
// pairs stay complete, and are kept, for as long as no particle leaves the skin around where it was.
class RopeContactCache {
public:
    static constexpr float Skin = 0.005f;
    static constexpr float KeepDistance = 0.01f;  // between the surfaces

    // The pairs for this substep, built anew if they must be or if `cache` is off.
    const RopeContacts& Get(std::span<const XpbdRope> ropes, bool cache);
    // The boxes as they are; none if they are out of date.
    const RopeContacts* CachedHandleBounds(std::span<const XpbdRope> ropes, bool cache) const;
    bool EnvelopeContains(std::span<const XpbdRope> ropes) const;

    struct Question {
        uint32_t step;          // tells substeps apart; never 0
        bool retainBroadphase;  // pairs that are no contact become closing neighbours
    };
    // For the pairs of the last Get from `first` on, as many as there are results. Other threads may do other pairs.
    void FindContacts(std::span<const XpbdRope> ropes, size_t first, std::span<ContactResult> results,
                      Question question);
    void CountResult(uint8_t flags) {
        using namespace ContactFlags;
        SweptQueries += (flags & Tested) != 0;
        InitialGeometryBuilds += (flags & (Tested | ReusedInitial)) == Tested;
        InitialGeometryReuses += (flags & ReusedInitial) != 0;
        CachedSweptResults += (flags & CachedSweep) != 0;
        SeparatedSweptResults += (flags & SeparatingPlane) != 0;
    }

    // These only grow.
    int64_t Builds = 0, Reuses = 0;
    int64_t InitialGeometryBuilds = 0, InitialGeometryReuses = 0;
    int64_t SweptQueries = 0, CachedSweptResults = 0, SeparatedSweptResults = 0;

private:
    // A pair at the start of a substep, which is asked about up to five times in it.
    struct InitialGeometry {
        uint32_t Step = 0;
        SegmentGap gap;
        float planeGap = 0;  // along that normal
    };
    struct Recorded {
        int topology;
        float radius;
        bool retracted;
        bool operator==(const Recorded&) const = default;
    };
    static Recorded RecordOf(const XpbdRope& rope) { return {rope.TopologyVersion, rope.Radius, rope.Retracted}; }
    void RecordEnvelope(std::span<const XpbdRope> ropes);
    using Four = std::array<size_t, 4>;  // places among the pairs
    void MeasureStarts(std::span<const XpbdRope> ropes, const Four& places, uint32_t step);
    std::array<ContactResult, 4> Evaluate(std::span<const XpbdRope> ropes, const Four& places, Question question);

    RopeContacts contacts;
    std::vector<InitialGeometry> initial;  // for each pair
    bool hasEnvelope = false;
    std::vector<Recorded> recorded;  // for each rope
    std::vector<Bounds3> envelope;   // for each particle of the ropes in play
};

}  // namespace DadaZARA
