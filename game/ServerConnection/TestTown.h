/*
 * Sets up the game's whole connection for tests: a local server, a proxy that can spoil the line
 * and a ServerBridgeRoot that is logged in through the proxy. DevLoginProvider gets its tokens
 * from that server by HTTP, so logins and refreshes suffer from the bad line too. A test changes
 * the line through proxy, the server's state through server, and runs tasks with the inherited
 * Run.
 */
#pragma once
#include <memory>
#include <string>

#include "ServerConnection/ServerBridgeRoot.h"
#include "ServerConnection/TestHouse.h"
#include "localserver/LocalServer.h"
#include "nettesting/TestProxy.h"

namespace ReZazerove {

// For tests: the login without an owner's approval that only a local server offers.
class DevLoginProvider : public IServerAuthProvider {
public:
    explicit DevLoginProvider(std::string phone) : phone(std::move(phone)) {}
    std::string_view Name() const override { return "DevLoginProvider"; }
    TaskOf<AuthAnswer> Login(const HTTPManager& http, const ServerURLProfileSO& server) override {
        return Ask(http, server.httpUrl, "/game/dev-login", Json::Of({{"phone", phone}}));
    }
    TaskOf<AuthAnswer> Refresh(const HTTPManager& http, const ServerURLProfileSO& server,
                               ServerSessionState current) override {
        // Counts attempts, including those whose answer is lost.
        ++refreshes;
        return Ask(http, server.httpUrl, "/game/refresh", Json::Of({{"refreshToken", current.refreshToken}}));
    }
    int refreshes = 0;

private:
    // The strings are taken by value because the coroutine may still need them after its caller
    // has returned.
    static TaskOf<AuthAnswer> Ask(const HTTPManager& http, std::string url, std::string endpoint, Json body) {
        AuthAnswer result;
        auto read = [&](const Json& answer, std::string&) {
            // A missing field becomes empty instead of failing the answer. No user id is read, so
            // userChanged is not raised for these sessions.
            result.session = {.accessToken = answer["accessToken"].To<std::string>().value_or(""),
                              .refreshToken = answer["refreshToken"].To<std::string>().value_or(""),
                              .expireAt = answer["accessEx"].To<std::string>().value_or("")};
            return true;
        };
        result.error = co_await http.SendRequest(
            {.method = "POST", .baseUrl = url, .endpoint = endpoint, .body = body.Print(), .read = read});
        co_return result;
    }
    std::string phone;
};

// The game's whole connection, logged in at a local server of its own over a line that can be made bad.
struct TestTown : PatientStage {
    static constexpr const char *Returning = "13800000003", *Rich = "13800000004";  // what they own differs

    explicit TestTown(const char* phone = Returning, std::function<void(std::string_view)> log = nullptr)
        : server({.log = std::move(log)}), login(std::make_shared<DevLoginProvider>(phone)) {
        // The order is fixed: the port is asked for after the start, the proxy needs that port,
        // and the bridge needs the proxy's address.
        server.Start();
        proxy = std::make_unique<TestProxy>(server.Port());
        bridge = std::make_unique<ServerBridgeRoot>(
            ServerURLProfileSO{.httpUrl = proxy->Address("http"), .longConnectionPath = "/ws/1-1"}, login,
            std::make_shared<TestPersistence>());
        Run(bridge->session.LoginServer());
    }

    // Destroyed in reverse order: the bridge goes before the proxy and the server that it talks
    // to.
    localserver::LocalServer server;
    std::unique_ptr<TestProxy> proxy;
    std::shared_ptr<DevLoginProvider> login;
    std::unique_ptr<ServerBridgeRoot> bridge;
};

}  // namespace ReZazerove
