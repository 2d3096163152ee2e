#pragma once
#include <string>

#include "ServerConnection/Requests/ServerApi.h"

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
    explicit ServerDiagnosticsService(ServerRequestExecutor& executor, DiagnosticsServerEndpoints paths = {})
        : ServerApi(executor, nullptr), paths(std::move(paths)) {}

    // Nothing is sent when no advert has brought the player.
    TaskHandle StartSendActiveEvent() const;
    TaskHandle StartSendAdStartEvent() const;
    TaskHandle StartSendAdFinishEvent() const;

private:
    TaskHandle SendEvent(std::string_view type, std::string_view failure) const;
    DiagnosticsServerEndpoints paths;
};

}  // namespace ReZazerove::ServerSamples
