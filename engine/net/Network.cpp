/*
 * Keeps a list of HTTP clients of which the last takes new requests, while older ones stay until
 * their answers are handed out. The input phase of a frame pumps them; waking up, or a doubt about
 * the newest, appends another.
 */
#include "net/Network.h"

#include <numeric>

#include "core/Application.h"

namespace engine {

static std::function<void()> WakesApplication() {
    return [&application = Application::Current()] { application.Wake(); };
}

Network::Network() : sockets(Application::Current().Service<NetworkSettings>().certificates, WakesApplication()) {
    LeaveConnections();
    Application::Current().phases.input.Add({this, &Network::Pump});
    Application::Current().resumed.Add({this, &Network::LeaveConnections});  // it may wake up in another network
}

void Network::LeaveConnections() {
    const std::string& certificates = Application::Current().Service<NetworkSettings>().certificates;
    clients.push_back(std::make_shared<HttpClient>(certificates, WakesApplication()));
}

void Network::Doubt(const std::shared_ptr<HttpClient>& silent) {
    // When several requests doubt the same client, the first replaces it; the others find a newer
    // one at the end and add none.
    if (silent == clients.back()) LeaveConnections();
    sockets.AskForSignsOfLife();
}

int Network::UnderWay() const {
    return std::accumulate(clients.begin(), clients.end(), 0,
                           [](int sum, const auto& client) { return sum + client->UnderWay(); });
}

void Network::Pump() {
    for (size_t i = 0; i < clients.size();) {
        const std::shared_ptr<HttpClient> client = clients[i];  // an answer may lead to another client
        const bool isOver = client->UnderWay() == 0;            // before its last answers are handed out
        client->Pump();
        // The newest stays even when idle, so `Http` has a client to give.
        if (isOver && client != clients.back())
            clients.erase(clients.begin() + static_cast<std::ptrdiff_t>(i));
        else
            ++i;
    }
}

}  // namespace engine
