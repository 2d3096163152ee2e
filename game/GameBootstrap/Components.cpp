/*
 * Adds the start-up scene's component types to the application's type registry, under an empty
 * prefix.
 */
#include "GameBootstrap/Components.h"

#include "GameBootstrap/DefaultPanel.h"
#include "GameBootstrap/GameBootstrap.h"
#include "core/Application.h"

namespace ReZazerove {

void AddBootstrapComponents(Application& application) {
    application.types.Add<GameBootstrap, DefaultPanel>("");
}

}  // namespace ReZazerove
