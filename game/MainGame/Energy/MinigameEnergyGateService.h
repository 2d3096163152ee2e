#pragma once
#include "MainGame/MainGame.h"
#include "ReZazerove/Contracts/Energy.h"

namespace MainGame {

// Compares the energy that the profile holds with the cost of the active scene. It spares the player a request that
// would fail; the server takes the energy and has the last word.
class MinigameEnergyGateService : public IMinigameEnergyGate {
public:
    static constexpr int32_t FallbackRequired = 1;  // where the cost is unknown

    MinigameEnergyCheck CheckCanStartNewGame() const override;
    static int32_t ResolveSceneEnergyCost();
};

}  // namespace MainGame
