#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "ReZazerove/Engine.h"
#include "net/WebSocket.h"

namespace ReZazerove {

// What the push channel speaks through: one connection at a time. Main thread only.
class ILongConnectionTransport {
public:
    virtual ~ILongConnectionTransport() = default;
    virtual std::string_view TransportName() const = 0;
    virtual bool IsConnected() const = 0;

    virtual void Connect(WebSocketRequest options) = 0;  // in place of the one before
    virtual void SendText(std::string payload) = 0;
    virtual std::optional<WebSocketEvent> Pump() = 0;  // what has happened, in order, one by one
    virtual void Close() = 0;                          // at once; nothing more is heard of it
};

// For a device without WebSockets: every attempt fails, with the same words.
class UnsupportedLongConnectionTransport final : public ILongConnectionTransport {
public:
    explicit UnsupportedLongConnectionTransport(std::string_view errorMessage = {});
    std::string_view TransportName() const override { return "UnsupportedTransport"; }
    bool IsConnected() const override { return false; }

    void Connect(WebSocketRequest) override { Fail(); }
    void SendText(std::string) override { Fail(); }
    std::optional<WebSocketEvent> Pump() override;
    void Close() override { failure.reset(); }

private:
    void Fail() { failure = WebSocketEvent{.text = errorMessage}; }

    std::string errorMessage;
    std::optional<WebSocketEvent> failure;
};

namespace LongConnectionTransportFactory {
std::shared_ptr<ILongConnectionTransport> CreateDefault();  // on the engine's WebSockets
}

}  // namespace ReZazerove
