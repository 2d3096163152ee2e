#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <mutex>

#include "nettesting/TestServer.h"

namespace engine {

// A bad line to a server on this machine.
class TestProxy {
public:
    static constexpr std::size_t All = std::numeric_limits<std::size_t>::max();
    struct Trouble {
        // What gets through on one connection before it is cut.
        std::size_t requestBytes = All;
        std::size_t answerBytes = All;
        int delayMilliseconds = 0;  // of everything that the server says
        // The server hears everything once more on a second connection, as from a middleman who believes that it was
        // lost.
        bool repeats = false;
    };

    explicit TestProxy(std::uint16_t serverPort);

    // For connections from now on; the present ones are cut.
    void Make(Trouble next);
    // As when a phone changes from one mast to another: what is said on the present connections, from either side,
    // arrives nowhere, and nobody closes them. New ones work.
    void Silence();

    std::string Address(std::string_view scheme) const { return server.Address(scheme); }
    std::uint16_t Port() const { return server.Port(); }
    int Connections() const { return server.Connections(); }  // so far
    std::size_t BytesUp() const { return up; }                // the same
    std::size_t BytesDown() const { return down; }

private:
    void Carry(TestServer::Connection& client);

    std::uint16_t serverPort;
    std::atomic<int> silenced = 0;
    std::atomic<std::size_t> up = 0, down = 0;
    std::mutex mutex;
    Trouble trouble;
    TestServer server;
};

}  // namespace engine
