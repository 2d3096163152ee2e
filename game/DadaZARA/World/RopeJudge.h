#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "DadaZARA/Contacts/RopeContacts.h"
#include "DadaZARA/World/RopeMeasures.h"

namespace DadaZARA {

class RopeWorld;

// The rule of the puzzle: a rope is free when its shadow on the floor crosses no other rope's, whichever lies on top.
// When it has been so for FreeHoldTime while nothing was being moved, it leaves the board. The inherited metrics are
// those of the last run.
class RopeJudge : public RopeFrameMetrics {
public:
    explicit RopeJudge(RopeWorld& world);

    // Rendered: the world's RopeRenderPoses are up to date, so their measurements are used, and nothing is measured
    // again while they stay the same.
    enum class On { SimulatedPose, RenderedPose };
    void UpdateJudge(float dt, On pose = On::SimulatedPose);

    // False for an index that names no rope.
    bool HasProjectedIntersection(int rope);
    bool IsReadyToRetract(int rope) const;
    bool CanBeginRetract(int rope) const;  // asked afresh
    bool AllFree = false;                  // every rope is retracted or ready to be
    std::vector<float> freeTimers;         // seconds, for each rope

    // ---- Diagnostics
    const RopeMeasures& Measures() const { return measures; }
    int ContactPairs() const { return measures.pairCount; }
    float MaxPenetrationEver = 0, MaxVisualOverlapEver = 0;
    std::string MaxPenSnapshot = "-";  // the frame in which the first of them was reached
    bool showGauge = true;             // a line where two ropes are nearest, with the world's debug tools
    void ResetMetrics();

private:
    void Measure(On pose);
    void NoteRecords();
    bool IsBoardMoving() const;
    void UpdateProjectedIntersections();
    void RunFreeTimers(float dt);
    void DrawGauge() const;

    RopeWorld& world;
    RopeContacts contacts;
    RopeMeasures measures;
    std::vector<uint8_t> projectedBlocked;
    bool projectionPending = true;

    // What the measures and crossings were found for; none if that is not known.
    struct Seen {
        uint64_t poses;
        float floorY;
        int participants;
        bool operator==(const Seen&) const = default;
    };
    std::optional<Seen> seen;
};

}  // namespace DadaZARA
