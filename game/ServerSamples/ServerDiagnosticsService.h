#pragma once
#include <functional>
#include <string>

#include "ServerConnection/ServerApi.h"

// Tells an older server that an advert has brought a player, and what the player saw. Nothing of the game uses it.
namespace ReZazerove::ServerSamples {

struct DiagnosticsServerEndpoints {
    std::string UserActive = "/game_app/callback";
    std::string AdFinish = "/game_app/ad_close";
};

struct Post_ActiveEventParameter {
    std::string event_type, click_id, platform, device_id;
    std::string timestamp;  // Unix milliseconds
    DESCRIBE(Post_ActiveEventParameter, Record, event_type, click_id, platform, device_id, timestamp)
};

class ServerDiagnosticsService : public ServerApi {
public:
    struct Host {
        std::string clickId;  // of the advert; without one nothing is sent
        std::string platform, deviceId;
    };
    ServerDiagnosticsService(ServerRequestExecutor& executor, std::function<Host()> host,
                             DiagnosticsServerEndpoints paths = {})
        : ServerApi(executor, nullptr), host(std::move(host)), paths(std::move(paths)) {}

    TaskHandle StartSendActiveEvent() const;
    TaskHandle StartSendAdStartEvent() const;
    TaskHandle StartSendAdFinishEvent() const;

private:
    TaskHandle SendEvent(std::string_view type, std::string_view failure) const;
    std::function<Host()> host;
    DiagnosticsServerEndpoints paths;
};

}  // namespace ReZazerove::ServerSamples
