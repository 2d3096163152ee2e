#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace engine {

// A server on this machine that does byte by byte what a test wants, also what no sane server would do.
//
//     TestServer server([](TestServer::Connection& client) {
//         client.ReadRequest();
//         client.Write("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nbut it is cut");
//     });
//
// `play` runs once for each connection, on a thread of its own; the connection closes when it returns.
class TestServer {
public:
    class Connection {
    public:
        ~Connection();

        std::string ReadSome();                       // whatever comes next; empty when the client has gone
        std::string ReadBytes(std::size_t count);     // fewer when the client has gone
        std::string ReadUntil(std::string_view end);  // with `end`; without it when the client has gone
        std::string ReadRequest();                    // header and body; empty when the client has gone
        void Write(std::string_view bytes);
        void Cut();
        // What comes from now on is not even confirmed, as when there is no way from the client any more.
        void GoDeaf();
        void WaitForEnd();  // until the client or the test is through

        // The WebSocket side: answers the opening handshake and returns its request; then frames of one type byte
        // (0x81 a whole text, 0x01 its first and 0x80 its last piece, 0x82 binary, 0x88 close …).
        std::string AcceptWebSocket(std::string_view moreHeaders = "");
        void WriteFrame(std::uint8_t type, std::string_view payload);
        std::string ReadFrame(std::uint8_t* type = nullptr);  // unmasked
        std::string ReadText();                               // the next one; answers pings before it

        // Answers one request with a whole answer of this body.
        void Answer(std::string_view body, std::string_view status = "200 OK", std::string_view moreHeaders = "");

    private:
        friend TestServer;
        std::size_t Read(char* bytes, std::size_t count);
        int socket = -1;
        void* tls = nullptr;
        std::string ahead;
    };

    // With `certificate` the server speaks TLS and writes its own certificate, which nobody has signed, to that file.
    explicit TestServer(std::function<void(Connection&)> play, const std::string& certificate = "");
    ~TestServer();  // cuts all connections

    std::string Address(std::string_view scheme, std::string_view path = "") const;  // "http" → "http://127.0.0.1:PORT"
    std::uint16_t Port() const { return port; }
    int Connections() const { return connections; }  // so far
    void CutAll();
    void GoDeaf();  // on the present connections

private:
    void Accept();

    std::function<void(Connection&)> play;
    void* tlsContext = nullptr;
    int listener = -1;
    std::uint16_t port = 0;
    std::atomic<int> connections = 0;
    std::mutex mutex;
    std::vector<std::unique_ptr<Connection>> open;
    std::vector<std::thread> players;
    std::thread acceptor;
};

}  // namespace engine
