/*
 * Supplies the two ways to carry the push channel: one over the engine's WebSockets, which the
 * factory hands out, and one that reports a failure for each attempt. Both are driven by polling:
 * Connect and SendText start something, and what came of it is fetched through Pump.
 */
#include "ServerConnection/Pushes/LongConnectionTransport.h"

#include <utility>

#include "core/Application.h"
#include "core/formats/Unicode.h"
#include "net/Network.h"

namespace ReZazerove {
namespace {

class ClientWebSocketLongConnectionTransport final : public ILongConnectionTransport {
public:
    std::string_view TransportName() const override { return "ClientWebSocket"; }
    bool IsConnected() const override { return socket && socket->IsOpen(); }

    void Connect(WebSocketRequest options) override {
        // Appended to whatever headers the caller has set, not put in their place.
        options.headers.emplace_back("User-Agent", Application::Current().Service<NetworkSettings>().agent);
        // The new socket is opened first; the assignment then destroys the earlier one, and its
        // unread events go with it.
        socket = Application::Current().Service<Network>().sockets.Open(std::move(options));
    }
    void SendText(std::string payload) override {
        if (socket) socket->SendText(std::move(payload));
    }
    std::optional<WebSocketEvent> Pump() override { return socket ? socket->Next() : std::nullopt; }
    void Close() override { socket.reset(); }

private:
    std::unique_ptr<WebSocket> socket;
};

}  // namespace

UnsupportedLongConnectionTransport::UnsupportedLongConnectionTransport(std::string_view errorMessage)
    : errorMessage(IsBlank(errorMessage) ? "当前平台未配置可用的长连接 transport" : errorMessage) {}

// Hands out a failure once and clears it, so a loop that pumps until nothing is left comes to an
// end. The next Connect or SendText sets it again.
std::optional<WebSocketEvent> UnsupportedLongConnectionTransport::Pump() {
    return std::exchange(failure, std::nullopt);
}

std::shared_ptr<ILongConnectionTransport> LongConnectionTransportFactory::CreateDefault() {
    return std::make_shared<ClientWebSocketLongConnectionTransport>();
}

}  // namespace ReZazerove
