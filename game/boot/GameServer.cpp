/*
 * Builds the server profile anew on each call: the defaults, then the packaged profile if there is
 * one, then the address set by the program.
 */
#include "boot/GameServer.h"

#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Platform/PlatformAdapter.h"

namespace Boot {

ServerURLProfileSO GameServer::Profile() const {
    ServerURLProfileSO profile;
    if (const auto platform = ConfigRegistry::Get<PlatformBridgeConfig>("PlatformBridgeConfig");
        platform && !platform->serverURL.empty())
        if (const auto packaged = ConfigRegistry::Get<ServerURLProfileSO>(platform->serverURL)) {
            profile = *packaged;
            profile.name = platform->serverURL;
        }
    profile.source = "PlatformBridgeConfig.serverURL";
    if (!address.empty()) {
        profile.httpUrl = address;
        // The packaged long connection belongs to another server, so it must not stay beside the
        // new address.
        profile.longConnectionUrl.clear();
        profile.name = ServerURLProfileSO().name;
        profile.source = "构造入参";
    }
    return profile;
}

}  // namespace Boot
