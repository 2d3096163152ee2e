#pragma once

#include <boost/json.hpp>
#include <map>
#include <memory>

#include "localserver/LocalServer.h"

namespace localserver {

namespace json = boost::json;

// A game at the other end of a real socket, for tests.
class Visitor {
public:
    explicit Visitor(const LocalServer& server) : Visitor(server.Port()) {}
    explicit Visitor(std::uint16_t port);
    ~Visitor();

    // The answer as JSON, as a text when it is none, or "cut".
    json::value Ask(const std::string& method, const std::string& target, const std::string& body = "");
    // The same in two steps. Who leaves between them does not hear the answer.
    void Send(const std::string& method, const std::string& target, const std::string& body = "");
    json::value Hear();
    json::value Get(const std::string& target) { return Ask("GET", target); }
    json::value Post(const std::string& target, const std::string& body = "") { return Ask("POST", target, body); }

    // The data of an answer that must be a good one; throws what went wrong.
    json::value Data(const std::string& method, const std::string& target, const std::string& body = "");

    Visitor& Enter(const std::string& phone);

    std::string token, refreshToken;
    std::map<std::string, std::string> headers;  // sent along, like the token
    std::string text;                            // of the last answer
    unsigned status = 0;

private:
    struct Line;
    std::unique_ptr<Line> line;
};

// The push channel of a game.
class Listener {
public:
    Listener(const LocalServer& server, const std::string& token);
    ~Listener();

    void Say(const std::string& text);

    // The next frame, or "closed", as it also is after half a minute without one; with an action, the next one of that.
    json::value Hear();
    json::value Hear(std::string_view action);

    int CloseCode() const;

private:
    struct Line;
    std::unique_ptr<Line> line;
};

std::string MessageCode(const json::value& answer);

}  // namespace localserver
