/*
 * Lets tests send real HTTP requests to a server on this machine while a test provider and an
 * in-memory store stand in for login and disk. TestHouse joins them: a call goes from the executor
 * through HTTPManager to Serve, which records the request and returns what the test's answer
 * function gives. PatientStage turns frames without moving game time, so waiting for the real
 * server uses up no timeout. The order of the members matters, as later ones are built from
 * earlier ones.
 */
#pragma once
#include <atomic>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "ServerConnection/Requests/RequestSigner.h"
#include "ServerConnection/Requests/ServerRequestExecutor.h"
#include "ServerConnection/Session/ServerSessionService.h"
#include "core/Application.h"
#include "core/Log.h"
#include "net/Network.h"
#include "nettesting/TestServer.h"
#include "testing/Stage.h"
#include "testing/Waiting.h"

namespace ReZazerove {

// For tests: a login that hands out "token-1", "token-2" … and, like the server, takes each refresh token only once.
class TestAuthProvider : public IServerAuthProvider {
public:
    std::string_view Name() const override { return "TestAuthProvider"; }
    TaskOf<AuthAnswer> Login(const HTTPManager&, const ServerURLProfileSO&) override {
        // Clears the expected token so that the empty one given below matches. The call goes to
        // the private overload, so refreshes does not count logins.
        refreshToken = "";
        return Refresh({});
    }
    TaskOf<AuthAnswer> Refresh(const HTTPManager&, const ServerURLProfileSO&, ServerSessionState current) override {
        ++refreshes;
        // Comes before any token is spent or frame waited, so the provider's refreshToken remains
        // good after such a failure.
        if (refreshError) co_return AuthAnswer{.error = refreshError};
        co_return co_await Refresh(current.refreshToken);
    }

    int refreshes = 0;
    std::optional<HttpError> refreshError;
    int framesToWait = 3;
    std::string expireAt = "2036-01-01T00:00:00Z";
    std::string refreshToken;

private:
    TaskOf<AuthAnswer> Refresh(std::string given) {
        std::string issued = std::to_string(++number);
        // The expected token changes before the wait and even when the given one is wrong. If
        // "refresh-1" comes twice, the first call gets "refresh-2"; the second gets 401 and moves
        // the expected one to "refresh-3", so "refresh-2" is dead as well.
        bool isKnown = std::exchange(refreshToken, "refresh-" + issued) == given;
        for (int i = 0; i < framesToWait; ++i) co_await NextFrame();
        if (!isKnown) co_return AuthAnswer{.error = HttpError{.code = 401, .message = "used twice"}};
        co_return AuthAnswer{.session = {.accessToken = "token-" + issued,
                                         .refreshToken = "refresh-" + issued,
                                         .userId = "7",
                                         .expireAt = expireAt,
                                         .phone = "13800000000"}};
    }
    int number = 0;
};

class TestPersistence : public IServerSessionPersistence {
public:
    std::string_view Name() const override { return "TestPersistence"; }
    std::optional<ServerSessionState> TryLoad(std::string_view) override { return stored; }
    bool Save(std::string_view, const ServerSessionState& session) override {
        // Without room the earlier session stays in the store, as an old file would on a full
        // disk.
        if (hasRoom) stored = session;
        return hasRoom;
    }
    void Clear(std::string_view) override { stored.reset(); }
    std::optional<ServerSessionState> stored;
    bool hasRoom = true;
};

// An application whose frames go on while a real server answers. Game time stands still, so nothing runs out of it.
struct PatientStage {
    template <class T>
    T Run(TaskOf<T> task) {
        std::optional<T> result;
        TaskHandle running = stage.application.Start(Keep(std::move(task), &result));
        // Stopped when the wait was given up, because the task holds a pointer to the local
        // result. The caller then gets a default T.
        if (!RunUntil([&] { return !running.Running(); })) running.Stop();
        return std::move(result).value_or(T());
    }
    bool RunUntil(const std::function<bool()>& isDone) {
        return engine::StepUntil(isDone, [&] { stage.Frame(0); });
    }
    Stage stage;

private:
    template <class T>
    static Task Keep(TaskOf<T> task, std::optional<T>* result) {
        *result = co_await std::move(task);
    }
};

// The way from an operation to a server on this machine, and the server's side of it.
struct TestHouse : PatientStage {
    // Answers each request ("POST /game/x …") with a status line's rest and a body; an empty status cuts the line.
    struct Reply {
        std::string body;
        std::string status = "200 OK";
    };
    explicit TestHouse(std::function<Reply(const std::string& request)> answer)
        : answer(std::move(answer)), server([this](TestServer::Connection& client) { Serve(client); }) {
        // Only now is the address known: the session is built before the server.
        session.ServerUrlEndPoint().httpUrl = server.Address("http");
    }

    // A copy under the lock, since Serve may add requests while the test reads.
    std::vector<std::string> Requests() {
        std::lock_guard lock(mutex);
        return requests;
    }

    RequestSigner signer;
    HTTPManager http{signer};
    std::shared_ptr<TestAuthProvider> provider = std::make_shared<TestAuthProvider>();
    std::shared_ptr<TestPersistence> store = std::make_shared<TestPersistence>();
    ServerSessionService session{http, {}, provider, store};
    ServerRequestExecutor executor{http, session};

private:
    void Serve(TestServer::Connection& client) {
        // One connection may bring several requests; an empty one ends the loop.
        for (std::string request; !(request = client.ReadRequest()).empty();) {
            {
                // The lock is released before answer runs. Some tests block in there, and Requests
                // must stay callable meanwhile.
                std::lock_guard lock(mutex);
                requests.push_back(request);
            }
            Reply reply = answer(request);
            if (reply.status.empty()) return;
            client.Answer(reply.body, reply.status);
        }
    }

    std::function<Reply(const std::string&)> answer;
    std::mutex mutex;
    std::vector<std::string> requests;
    // Declared last, so it is destroyed before the function, the mutex and the list that Serve
    // uses.
    TestServer server;  // ends first
};

}  // namespace ReZazerove
