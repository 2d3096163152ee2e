#pragma once
#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "net/Url.h"

namespace engine {

struct WebSocketRequest {
    std::string url;  // wss, or ws to this machine
    std::string subProtocol;
    HttpHeaders headers;
    double connectSeconds = 10;  // until the handshake is through; 0: no limit
    double silentSeconds = 60;   // ends a connection whose other side answers no ping any more; 0: never
    std::size_t maxMessageBytes = 1 << 20;
};

struct WebSocketEvent {
    enum class Kind {
        Opened,
        Text,    // a whole message, valid UTF-8
        Binary,  // one piece of a message that is not text; its bytes are dropped
        Closed,  // always the last one, also when the connection never opened
    };
    enum class Reason { ServerClosed, TimedOut, Failed };

    Kind kind = Kind::Closed;
    std::string text;  // the message, the server's close description, or what failed
    Reason reason = Reason::Failed;
    std::optional<int> closeCode;  // with ServerClosed
    int httpStatus = 0;            // with Failed: the answer that refused the handshake
};

// One connection, from the attempt to its end; a new attempt is a new object, so nothing of an old one can reach it.
// Ending the object ends the connection at once.
class WebSocket {
public:
    ~WebSocket();

    // What happened since, in order, one by one; none when there is nothing new.
    std::optional<WebSocketEvent> Next();

    bool IsOpen() const;  // ahead of the events: false as soon as the connection has ended
    void SendText(std::string text);

private:
    friend class WebSocketClient;
    struct NetworkThread;
    struct Mailbox;
    class Connection;

    WebSocket() = default;
    std::shared_ptr<NetworkThread> network;
    std::shared_ptr<Mailbox> mailbox;
    std::weak_ptr<Connection> connection;
};

// Opens connections; all of them share one thread.
class WebSocketClient {
public:
    // `certificates` is a file of trusted ones; empty for those of the system. `arrived` is called, on the thread of
    // the connections, when one of them has an event.
    explicit WebSocketClient(std::string certificates = {}, std::function<void()> arrived = {});

    std::unique_ptr<WebSocket> Open(WebSocketRequest request);

    // Open connections have 10 s to say anything at all. One that does not is over: it `Failed`.
    void AskForSignsOfLife();

    // The events that have arrived on the connections that are open now, read or not: who knows how many the other side
    // has sent can tell whether one is on its way. Nothing while a connection is being opened or has something to send.
    std::optional<std::size_t> Arrived() const;

private:
    std::shared_ptr<WebSocket::NetworkThread> network;
};

}  // namespace engine
