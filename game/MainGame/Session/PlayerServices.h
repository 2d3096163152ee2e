#pragma once

namespace MainGame {

// Makes the profile and the energy services known to the default container, for the layers that know only their
// contracts. What is registered already stays; every entry scene calls it.
void RegisterPlayerServices();

}  // namespace MainGame
