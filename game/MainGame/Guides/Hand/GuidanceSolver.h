#pragma once
#include <string>

#include "MainGame/Guides/GuidanceTipPanel.h"

namespace ReZazerove {
class IGuideAnchor;
}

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

// What he can tap now to have the reward of his task, or to come nearer to it: the town's tab, the way out of a venue,
// or what closes a page. None where he has something to finish first.
IGuideAnchor* FindWayToReward();

// What leads into that scene, also where its page has first to be scrolled there.
IGuideAnchor* FindDoorTo(const std::string& scene);
IGuideAnchor* FindWayToTown();  // its tab, if a finger can reach that

}  // namespace GuidanceSolver
}  // namespace MainGame
