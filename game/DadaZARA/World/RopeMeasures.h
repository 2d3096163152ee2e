#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "DadaZARA/Contacts/SegmentPair.h"

namespace DadaZARA {

// How far the ropes in play are from what the solver aims at, in metres. No rule of the puzzle reads these; they keep
// ropes awake, and tools judge levels by them.
struct RopeFrameMetrics {
    float FramePenetration = 0;  // the deepest of the next three
    float FrameFloorPenetration = 0, FrameInterPenetration = 0, FrameSelfPenetration = 0;
    float FrameVisualOverlap = 0;
    float FramePathExcess = 0;         // over the rest length
    float FrameLengthViolation = 0;    // over what a segment or a whole rope is allowed
    float FrameMaxSegmentStretch = 1;  // a ratio
};

// Those figures for one pose, with the places where they were found.
class RopeMeasures {
public:
    // In this order.
    void Begin(std::span<const XpbdRope> ropes);
    void AddPair(std::span<const XpbdRope> ropes, const SegmentPair& pair, SegmentPlaces places, float distance);
    void AddFloor(std::span<const XpbdRope> ropes, float floorY);

    RopeFrameMetrics metrics;
    int pairCount = 0;

    struct Neighbor {
        float JudgeMin = LargestFloat;  // between the centre lines
        int JudgeOther = -1;
    };
    std::vector<Neighbor> nearest;  // other rope, for each rope

    struct Place {
        std::string_view kind = "none";  // "inter", "self" or "floor"
        SegmentPair pair{-1, -1, -1, -1};
        Vec3 nearA{0}, nearB{0};
    };
    Place deepest;
    Place closest;  // of two different ropes
    float closestDistance = LargestFloat;
};

}  // namespace DadaZARA
