#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "ServerConnection/Requests/ApiEnvelopeCodec.h"
#include "core/Event.h"
#include "core/Task.h"
#include "core/reflection/Reflect.h"

namespace engine {
struct WebSocketEvent;
}  // namespace engine

namespace ReZazerove {

class ILongConnectionTransport;
class RequestSigner;
class ServerSessionService;

enum class LongConnectionStatus : int32_t { Idle, Connecting, Connected, Reconnecting, Paused, Closed, Failed };
DESCRIBE_ENUM(LongConnectionStatus, Idle, Connecting, Connected, Reconnecting, Paused, Closed, Failed)

// What the server pushes: {"action":"MAIL_NEW","headers":{"eventId":…},"data":{…},"timestamp":…}.
struct LongConnectionMessageEnvelope {
    std::string action;
    std::optional<bool> success;
    std::string message;  // a text, or the code of `serviceMessage`
    std::string correlationId;
    Json headers;  // an object or nothing
    Json data;
    std::optional<int64_t> timestamp;  // milliseconds since 1970, UTC

    ServiceMessage serviceMessage;
    // When it was handed out. A connection hands out nothing once its player has left.
    int32_t sessionGeneration = 0;

    // Nothing for what is no frame, is nested too deeply or has no action.
    static std::optional<LongConnectionMessageEnvelope> Parse(std::string_view text);

    DESCRIBE(LongConnectionMessageEnvelope, Record, action, success, message, correlationId, headers, data, timestamp)
};

// ---- Signals ----

struct LongConnectionStatusChangedSignal {
    LongConnectionStatus previousStatus, currentStatus;
    std::string reason;
};
struct LongConnectionMessageReceivedSignal {  // every frame, before its handlers
    LongConnectionMessageEnvelope envelope;
};
struct LongConnectionControlFrameSignal {  // a word of the server's on the connection itself, to be shown
    std::string action;
    ServiceMessage serviceMessage;
    std::string rawMessage;
};
struct LongConnectionErrorSignal {
    std::string errorMessage;
};
struct LongConnectionReconnectScheduledSignal {
    int32_t attempt;
    double delaySeconds;
    std::string reason;
};

// The channel on which the server pushes. It stays open from Connect to Disconnect, through lost links, refused tokens
// and the phone's sleep.
class LongConnectionService : public Object {
public:
    LongConnectionService(ServerSessionService& session, const RequestSigner& signer,
                          std::shared_ptr<ILongConnectionTransport> transport = nullptr);
    ~LongConnectionService() override;

    void Connect();
    // Closed when it returns; nothing that still arrives is heard.
    void Disconnect(std::string_view reason = "ManualDisconnect");

    LongConnectionStatus Status() const { return status; }
    bool IsConnected() const;
    std::string EffectiveConnectUrl() const;  // empty when none is configured

    // For servers that take more than heartbeats; ours counts it as an offence. Not sent while there is no connection.
    void Send(const LongConnectionMessageEnvelope& envelope);

    using Handler = Delegate<void(const LongConnectionMessageEnvelope&)>;
    // By action, whose case does not matter. One that is added twice runs twice.
    void RegisterHandler(std::string_view action, Handler handler);
    void UnregisterHandler(std::string_view action, const Handler& handler);

private:
    struct Connection;

    void Step();
    Task Open(uint64_t attempt);
    void Close(std::string_view reason = "Closed");
    void OnEvent(const WebSocketEvent& event);
    void OnOpened();
    void OnText(const std::string& text);
    void OnClosed(const WebSocketEvent& event);
    void OnNotConnected(const std::string& reason);
    void OnControlFrame(const LongConnectionMessageEnvelope& frame);
    void ReportError(std::string message);
    void TraceClosed(bool isIntentional, std::string_view code, std::string_view reason) const;

    void ScheduleReconnect(std::string reason);
    void UpdateStatus(LongConnectionStatus next, std::string reason = "");
    void ScheduleHeartbeat();
    void SendHeartbeat();
    void SendText(std::string payload, std::string_view kind);

    void OnSuspended();
    void OnResumed();
    void OnQuit();

    ServerSessionService& session;
    const RequestSigner& signer;
    std::shared_ptr<ILongConnectionTransport> transport;
    std::map<std::string, Event<const LongConnectionMessageEnvelope&>, std::less<>> handlers;

    LongConnectionStatus status = LongConnectionStatus::Idle;
    bool desiredConnected = false;
    bool pausedByLifecycle = false;
    std::unique_ptr<Connection> connection;
    uint64_t lastAttempt = 0;  // an attempt that is not the last one any more ends at its next step
    int32_t reconnectAttempts = 0;
    std::string refusedToken;
    int lineReturns = 0;  // that have been seen

    // On the real clock.
    std::optional<double> reconnectAt, heartbeatAt;
};

}  // namespace ReZazerove
