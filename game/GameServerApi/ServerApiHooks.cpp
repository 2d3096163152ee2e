/*
 * Looks the hooks up among the running application's services at each call.
 */
#include "GameServerApi/ServerApiHooks.h"

#include "core/Application.h"

namespace ReZazerove {

ServerApiHooks& ServerApiHooks::Current() {
    return Application::Current().Service<ServerApiHooks>();
}

}  // namespace ReZazerove
