#pragma once
#include <string>

#include "MainGame/Guides/GuidanceTipPanel.h"

namespace MainGame {

struct GuidanceTaskSO;

// The player's next tap. Without an anchor and a hint when he has arrived or must wait.
struct GuidanceInstruction {
    SolveResultType type = SolveResultType::Waiting;
    std::string targetAnchorId, hintKey;
    bool operator==(const GuidanceInstruction&) const = default;
};

namespace GuidanceSolver {

struct Place {
    std::string scene, page;
};

// One step of the way scene → page → node, by the anchors that are on the screen now. It changes nothing.
GuidanceInstruction Solve(const GuidanceTaskSO& task, const Place& current, const std::string& resolvedTargetNode,
                          const std::string& overrideTargetScene = {});

}  // namespace GuidanceSolver
}  // namespace MainGame
