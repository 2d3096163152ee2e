#pragma once
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "net/Url.h"

namespace engine {

struct HttpRequest {
    std::string method = "GET";
    std::string url;  // https, or http to this machine
    HttpHeaders headers;
    std::string body;

    double connectSeconds = 10;
    double totalSeconds = 0;    // for the whole exchange; 0: no limit
    double silentSeconds = 30;  // ends a transfer that has come to a standstill
    std::size_t maxBytes = 64 << 20;
    int redirects = 0;           // how many are followed, for GET and HEAD; other answers come as they are
    bool mayBeSentTwice = true;  // by `Fetch`, as a GET or HEAD; not where the server gives its answer only once
};

enum class HttpOutcome {
    Success,       // a whole answer below 400
    StatusError,   // a whole answer of 400 and above, with its body
    NoConnection,  // no answer: not reached, refused, cut. The server may have acted all the same.
    OutOfTime,     // one of the limits has passed; no less uncertain
    BrokenBody,    // an answer began, but was cut or could not be decoded
    TooLarge,      // an answer began, and had more than `maxBytes`
};

struct HttpAnswer {
    HttpOutcome outcome = HttpOutcome::NoConnection;
    int status = 0;  // 0 without an answer
    HttpHeaders headers;
    std::string body;
    std::string error;  // empty for Success
    std::string url;    // the last one asked, exactly as sent
    // The connection stood, and the request began to leave. Otherwise no server can have acted on it.
    bool wasSent = false;

    std::string_view Header(std::string_view name) const { return FindHeader(headers, name); }
};

// Sends any number of requests side by side, on a thread of its own. Nothing is ever sent twice: a request that
// fails was either not received or not answered, and only its caller knows whether it may be repeated.
class HttpClient {
public:
    using Id = std::uint64_t;
    struct Progress {
        std::uint64_t received = 0;
        std::uint64_t expected = 0;  // 0 while unknown
    };

    // `certificates` is a file of trusted ones; empty for those of the system. `arrived` is called, on the client's own
    // thread, when there is something for `Pump`.
    explicit HttpClient(std::string certificates = {}, std::function<void()> arrived = {});
    ~HttpClient();  // ends all requests without an answer

    // `done` is called once, inside `Pump`, unless the request is aborted before.
    Id Send(HttpRequest request, std::function<void(HttpAnswer)> done);
    // False when it had begun to leave: a server may act on it all the same. Harmless when it has ended.
    bool Abort(Id id);
    Progress ProgressOf(Id id) const;  // nothing for a request that has ended

    // Hands out the answers that have arrived; once a frame.
    void Pump();
    // Requests whose answer has not arrived yet; an aborted one until its connection is closed.
    int UnderWay() const;

private:
    class NetworkThread;
    struct Transfer;
    struct Waiting {
        std::shared_ptr<Transfer> transfer;
        std::function<void(HttpAnswer)> done;
    };

    std::unique_ptr<NetworkThread> network;
    std::unordered_map<Id, Waiting> waiting;
    Id lastId = 0;
};

}  // namespace engine
