#pragma once
#include <functional>
#include <string>

#include "ServerConnection/Requests/ServerRequestContext.h"
#include "core/Task.h"

namespace ReZazerove {

class ServerSessionService;

// The one road from the game's operations to the server: it sees to the login, sends, asks once more with a fresh token
// when the server refuses the old one, and says how it ended.
class ServerRequestExecutor {
public:
    ServerRequestExecutor(const HTTPManager& http, ServerSessionService& session) : http(http), session(session) {}

    struct Request {
        std::string method = "GET";
        std::string endpoint;
        std::string query;
        std::string body;
        std::string_view target = "<null>";
        std::function<bool(const Json& answer, std::string& error)> read;  // see HttpCall
    };
    // `context` is filled when the task ends. Nothing of a player reaches the next one: after a logout the call ends as
    // one without a login, whatever the server answers.
    Task Execute(ServerRequestContext& context, Request request);

private:
    const HTTPManager& http;
    ServerSessionService& session;
};

}  // namespace ReZazerove
