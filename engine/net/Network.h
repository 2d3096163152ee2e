#pragma once
#include "core/Ref.h"
#include "core/Task.h"
#include "net/HttpClient.h"
#include "net/WebSocket.h"

namespace engine {

// Whom the application trusts: a file of certificates, for devices whose system has none for it. Set before the first
// request; empty for those of the system. A service.
struct TrustedCertificates {
    std::string file;
};

// The application's way out, shared by everybody: Application::Current().Service<Network>().
// What has arrived is handed out at the start of each frame.
class Network : public Object {
public:
    Network();

    HttpClient http;
    WebSocketClient sockets;

private:
    void Pump() { http.Pump(); }
};

// One request to its end. `totalSeconds` runs on the application's real clock. A task that is stopped meanwhile
// aborts its request. `watch` hears once a frame how far it is.
//
//     HttpAnswer answer = co_await Fetch({.url = address, .redirects = 3});
TaskOf<HttpAnswer> Fetch(HttpRequest request, std::function<void(const HttpClient::Progress&)> watch = {});

}  // namespace engine
