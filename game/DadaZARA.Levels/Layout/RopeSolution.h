#pragma once
#include <string>
#include <vector>

#include "DadaZARA/Board/BoardBounds.h"

namespace DadaZARA {

// One end is taken, carried past the waypoints and put down.
struct RopeSolutionStep {
    std::string RopeId;
    bool IsStart = true;
    std::string TargetSocketId;
    std::vector<BoardPoint> WaypointsXZ;

    bool operator==(const RopeSolutionStep&) const = default;
};

// The moves that untangle a layout.
struct RopeSolution {
    std::string SolutionId, Difficulty, TemplateId;
    std::vector<RopeSolutionStep> Steps;

    bool operator==(const RopeSolution&) const = default;
};

}  // namespace DadaZARA
