/*
 * Puts the player's services into the default container, and makes sure that the energy is
 * synchronised when the game returns to the foreground.
 */
#include "MainGame/Session/PlayerServices.h"

#include "MainGame/Energy/EnergyForegroundResync.h"
#include "MainGame/Energy/EnergyService.h"
#include "MainGame/Energy/EnergyStateProviderService.h"
#include "MainGame/Energy/MinigameEnergyGateService.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/Application.h"

namespace MainGame {
namespace {

// The contract is named at the call, so a service is registered under its interface and not under
// its own type.
template <class Contract>
void Offer(Contract& service) {
    IServiceContainer* container = ServiceContainer::DefaultOrNull();
    // Without a default container nothing is registered.
    if (container && !container->IsRegistered<Contract>()) container->Register<Contract>(&service);
}

}  // namespace

void RegisterPlayerServices() {
    Application& application = Application::Current();
    Offer<UserDataService>(UserDataService::Current());
    Offer<IMinigameEnergyGate>(application.Service<MinigameEnergyGateService>());
    Offer<IEnergyStateProvider>(application.Service<EnergyStateProviderService>());
    Offer<IEnergyService>(EnergyService::Current());
    EnergyForegroundResync::EnsureCreated();
}

}  // namespace MainGame
