/*
 * Registers the panel type, whose behaviour is defined in its header.
 */
#include "GameBootstrap/DefaultPanel.h"

namespace ReZazerove {

REGISTER(DefaultPanel)

}  // namespace ReZazerove
