#pragma once
#include <cstdint>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// Which server the game talks to, and how. An authored data asset.
struct ServerURLProfileSO {
    std::string httpUrl;            // scheme, host and port; every path is put behind it
    std::string longConnectionUrl;  // absolute; empty: made from httpUrl and the path below
    std::string longConnectionPath = "/ws";
    std::string longConnectionSubProtocol;
    int32_t longConnectionConnectTimeoutSeconds = 10;
    float longConnectionHeartbeatIntervalSeconds = 20;  // 0: none
    std::string longConnectionHeartbeatMessageType = "heartbeat";
    std::string longConnectionHeartbeatPayload = "{}";  // not sent
    float longConnectionReconnectDelaySeconds = 2;      // doubled with each attempt …
    float longConnectionMaxReconnectDelaySeconds = 15;  // … up to here
    int32_t longConnectionMaxReconnectAttempts = -1;    // negative: no limit
    bool longConnectionDisconnectOnPause = true;
    bool requestSignatureEnabled = false;
    std::string requestSignatureSecret;
    std::string appID;
    std::string httpUrlEndPoint_Login = "/app/login";
    std::string httpUrlEndPoint_Refresh = "/app/refresh";
    std::string name = "<RuntimeInstance>", source = "构造入参";  // for the log, not authored

    DESCRIBE(ServerURLProfileSO, Record, httpUrl, longConnectionUrl, longConnectionPath, longConnectionSubProtocol,
             longConnectionConnectTimeoutSeconds, longConnectionHeartbeatIntervalSeconds,
             longConnectionHeartbeatMessageType, longConnectionHeartbeatPayload, longConnectionReconnectDelaySeconds,
             longConnectionMaxReconnectDelaySeconds, longConnectionMaxReconnectAttempts,
             longConnectionDisconnectOnPause, requestSignatureEnabled, requestSignatureSecret, appID,
             httpUrlEndPoint_Login, httpUrlEndPoint_Refresh)
};

}  // namespace ReZazerove
