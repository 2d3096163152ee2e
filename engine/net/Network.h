#pragma once
#include <memory>
#include <vector>

#include "core/Ref.h"
#include "net/HttpClient.h"
#include "net/LostLine.h"
#include "net/WebSocket.h"

namespace engine {

// The application's way out, shared by everybody: Application::Current().Service<Network>().
// What has arrived is handed out at the start of each frame.
class Network : public Object {
public:
    Network();

    // The client for new requests. Each has connections of its own: who leaves them takes another client, and the old
    // one ends with its last request.
    const std::shared_ptr<HttpClient>& Http() const { return clients.back(); }
    void LeaveConnections();
    // A request of this client has heard nothing for too long: if its line is dead, so is that of the open sockets.
    void Doubt(const std::shared_ptr<HttpClient>& silent);
    // Requests whose answer has not arrived yet.
    int UnderWay() const;

    WebSocketClient sockets;

private:
    void Pump();

    std::vector<std::shared_ptr<HttpClient>> clients;
};

}  // namespace engine
