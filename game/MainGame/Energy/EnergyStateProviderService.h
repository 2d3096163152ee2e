#pragma once
#include "MainGame/Profile/UserDataService.h"

namespace MainGame {

// The profile's energy, for displays that do not know the profile.
class EnergyStateProviderService : public IEnergyStateProvider {
public:
    std::optional<EnergyStateSnapshot> TryGetEnergyState() const override {
        return UserDataService::Current().TryGetEnergyDisplay();
    }
};

}  // namespace MainGame
