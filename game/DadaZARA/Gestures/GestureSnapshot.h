#pragma once
#include <vector>

#include "DadaZARA/Solver/RopeReels.h"
#include "DadaZARA/Solver/XpbdRope.h"
#include "DadaZARA/World/RopeBoardBinding.h"
#include "DadaZARA/World/RopeHandle.h"
#include "DadaZARA/World/RopeRetraction.h"

namespace DadaZARA {

class RopeWorld;

// A whole world at the moment of a press, for a drag that must be undone as if it had never been.
class GestureSnapshot {
public:
    explicit GestureSnapshot(const RopeWorld& world);

    // False when the world has been given another board, or more ropes or handles, since.
    bool MatchesWorld(const RopeWorld& world) const;
    void Restore(RopeWorld& world) const;
    // Only the ropes in play, with their handles: those that are leaving go on leaving.
    void RestoreRopes(RopeWorld& world) const;

private:
    struct Rope {
        XpbdRope::DeploymentSnapshot deployment;
        RopeRetraction::State retraction;
    };
    struct Handle {
        HandleState state;
        Vec3 scale;
    };
    const IBoard* board;  // only compared
    std::vector<Rope> ropes;
    std::vector<Handle> handles;
    std::vector<RopeReels::Reel> reels;
    std::vector<float> freeTimers;
    std::vector<RopeBoardBinding::Holding> holdings;
    RopeHandle* activeMove;
};

}  // namespace DadaZARA
