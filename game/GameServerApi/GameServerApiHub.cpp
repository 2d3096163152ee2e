/*
 * Puts together one object per server domain, so that all of them send through the same executor
 * and read their paths from the same endpoints object. A caller supplies the executor directly or
 * lets the registered connection provide it.
 */
#include "GameServerApi/GameServerApiHub.h"

#include <stdexcept>

#include "GameServerApi/GameServerEndpoints.h"
#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/ServerBridgeRoot.h"

namespace ReZazerove {

// Members are built in the order the header declares them, so endpoints has to stay declared
// first: the others copy from the member, because given has been moved from by then.
GameServerApiHub::GameServerApiHub(ServerRequestExecutor& executor, std::shared_ptr<const GameServerEndpoints> given)
    : endpoints(given ? std::move(given) : std::make_shared<GameServerEndpoints>()),
      user(executor, endpoints),
      task(executor, endpoints),
      inventory(executor, endpoints),
      scene(executor, endpoints),
      shop(executor, endpoints),
      stage(executor, endpoints),
      dispatch(executor, endpoints),
      friends(executor, endpoints),
      storyProgress(executor, endpoints),
      signin(executor, endpoints),
      achievement(executor, endpoints),
      notice(executor, endpoints),
      mail(executor, endpoints),
      rank(executor, endpoints),
      equip(executor, endpoints),
      fashion(executor, endpoints),
      gm(executor, endpoints),
      energy(executor, endpoints) {}

GameServerApiHub GameServerApiHub::CreateFromContainer(std::shared_ptr<const GameServerEndpoints> endpoints) {
    return GameServerApiHub(ServerBridgeRoot::Registered().executor, std::move(endpoints));
}

}  // namespace ReZazerove
