#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

namespace localserver {

// One HTTP request; header names in lower case.
struct Request {
    std::string method, target, body;
    std::map<std::string, std::string, std::less<>> headers;

    std::string Header(std::string_view name) const {
        const auto found = headers.find(name);
        return found == headers.end() ? std::string() : found->second;
    }
};

struct Reply {
    int status = 200;
    std::string type, body;
    std::map<std::string, std::string> headers = {};
    std::chrono::milliseconds delay{0};
    bool cut = false;        // close the connection instead of answering
    bool isPromise = false;  // leaves when the owner has kept it
};

// The wires: HTTP and WebSocket connections on loopback, served by one thread. What is said on them is the owner's.
class Sockets {
public:
    struct Owner {
        virtual ~Owner() = default;

        // A request has come. It is served after so long, also when nobody waits for the answer any more.
        virtual std::chrono::milliseconds Take(const Request& request) = 0;
        virtual Reply Serve(const Request& request) = 0;

        // Makes sure that nothing takes back what has been served so far. Called once for all promises that wait; where
        // it fails, it returns what they say instead.
        virtual std::optional<Reply> Keep() = 0;

        // Something went wrong that no request can be told of.
        virtual void Complain(const std::string& fault) = 0;

        // Who opens a push channel with this handshake; 0 turns him away with `Farewell`.
        virtual int Admit(const Request& handshake) = 0;
        virtual std::string Farewell() = 0;

        // A text that came up a push channel, and how many came in the last ten seconds; the result goes back down.
        virtual std::string Hear(std::string_view text, int recently) = 0;
        virtual void Opened(int playerId) = 0;
        virtual void Closed(int playerId) = 0;

        // How much time has passed, where it is moved by hand.
        virtual std::optional<std::chrono::microseconds> HandTime() const = 0;
    };

    // Throws when the port is taken. 0 takes a free one.
    Sockets(Owner& owner, std::uint16_t port);
    ~Sockets();

    std::uint16_t Port() const;

    // Serves until Stop, which any thread may call. Connections that are open then are cut.
    void Run();
    void Stop();

    // Runs the function on the serving thread.
    void Post(std::function<void()> function);

    // Calls the function from the serving thread again and again, whatever it throws.
    void Every(std::chrono::milliseconds interval, std::function<void()> function);

    // Sends a text down every push channel of the player.
    void Send(int playerId, const std::string& text);
    void Disconnect(int playerId);
    int Channels(int playerId) const;

    // Where time is moved by hand, delayed requests and replies wait for this call. Returns how many askers still do.
    int SendDue();
    // From any thread: whether there are any, and the openings and texts of the channels that are open.
    bool Delaying() const;
    std::size_t Said() const;

private:
    struct Wires;
    std::unique_ptr<Wires> wires;
};

}  // namespace localserver
