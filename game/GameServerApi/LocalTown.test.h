/*
 * Runs the real connection code against a server started inside the test, so that tests exercise
 * requests, login and answers together. Constructing a LocalTown starts the server, points the
 * connection at its URL and runs the login to its end before the test's first line. After that a
 * test passes operations from the hub to Run, which draws frames until the answer has arrived.
 */
#pragma once
#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <thread>

#include "GameServerApi/GameServerApiHub.h"
#include "GameServerApi/GameServerEndpoints.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "localserver/LocalServer.h"
#include "testing/Stage.h"

namespace ReZazerove {

// For tests: the login without an owner's approval that only a local server offers.
class DevLoginProvider : public IServerAuthProvider {
public:
    explicit DevLoginProvider(std::string phone) : phone(std::move(phone)) {}
    std::string_view Name() const override { return "DevLoginProvider"; }
    TaskOf<AuthAnswer> Login(const HTTPManager& http, const ServerURLProfileSO& server) override {
        return Ask(http, server.httpUrl, "/game/dev-login", Json::Of({{"phone", phone}}));
    }
    // This is not a coroutine itself, so the counter rises as soon as it is called, before a
    // request is sent and whether or not that succeeds.
    TaskOf<AuthAnswer> Refresh(const HTTPManager& http, const ServerURLProfileSO& server,
                               ServerSessionState current) override {
        ++refreshes;
        return Ask(http, server.httpUrl, "/game/refresh", Json::Of({{"refreshToken", current.refreshToken}}));
    }
    int refreshes = 0;

private:
    // The strings and the body are taken by value because they must live in the coroutine's frame
    // while the request is under way. http is only referred to and must outlive it.
    static TaskOf<AuthAnswer> Ask(const HTTPManager& http, std::string url, std::string endpoint, Json body) {
        AuthAnswer result;
        // Capturing by reference works because result lives in the same coroutine frame, which
        // lasts across the co_await. A field that does not convert to a string becomes empty text.
        auto read = [&](const Json& answer, std::string&) {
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

// For tests: the game's whole connection, logged in at a local server of its own.
class LocalTown {
    // An empty TryLoad means that no session is carried over from an earlier test, and nothing is
    // left behind for the next.
    struct NoPersistence : IServerSessionPersistence {
        std::string_view Name() const override { return "NoPersistence"; }
        std::optional<ServerSessionState> TryLoad(std::string_view) override { return {}; }
        void Save(std::string_view, const ServerSessionState&) override {}
        void Clear(std::string_view) override {}
    };
    // Lets the initialiser list start the server before its URL is read for the profile.
    static localserver::LocalServer& Started(localserver::LocalServer& server) {
        server.Start();
        return server;
    }

public:
    static constexpr const char *Returning = "13800000003", *Rich = "13800000004";  // what they own differs

    explicit LocalTown(const char* phone = Rich, std::function<void(std::string_view)> log = nullptr)
        : server({.log = std::move(log)}),
          login(std::make_shared<DevLoginProvider>(phone)),
          root({.httpUrl = Started(server).Url(), .longConnectionPath = "/ws/1-1"}, login,
               std::make_shared<NoPersistence>()) {
        Run(root.session.LoginServer());
    }

    // Frames until it has ended; game time stands still, so nothing runs out of it.
    template <class T>
    T Run(TaskOf<T> task) {
        // Keep fills this only when the task has ended, so having a value means being done. After
        // a timeout the task is stopped before this local goes away, since Keep holds a pointer to
        // it; the caller then gets T().
        std::optional<T> result;
        TaskHandle running = stage.application.Start(Keep(std::move(task), &result));
        if (!RunUntil([&] { return result.has_value(); })) running.Stop();
        return result ? std::move(*result) : T();
    }
    // The condition is checked before the first frame, so one that already holds costs none. The
    // limit is 30 seconds of real time, and the short sleep leaves the server time to answer
    // between frames.
    bool RunUntil(const std::function<bool()>& isDone) {
        auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
        while (!isDone()) {
            if (std::chrono::steady_clock::now() > end) return false;
            stage.Frame(0);
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        return true;
    }

    // The order of these members matters: root needs a started server and the login, and hub needs
    // root's executor. They are destroyed in reverse, so the server outlasts its users.
    localserver::LocalServer server;
    Stage stage;
    std::shared_ptr<DevLoginProvider> login;
    ServerBridgeRoot root;
    GameServerApiHub hub{root.executor};

private:
    template <class T>
    static engine::Task Keep(TaskOf<T> task, std::optional<T>* result) {
        *result = co_await std::move(task);
    }
};

}  // namespace ReZazerove
