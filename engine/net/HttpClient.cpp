/*
 * Carries HTTP requests on a background thread through libcurl's multi interface and hands their
 * answers back to the thread that pumps. `Send` keeps the transfer and its callback in `waiting`
 * and goes through the `Turnstile`; `Start` then queues the transfer for `Run`, which begins it,
 * drives libcurl and finishes it. The callbacks fill the answer while it runs, `Finish` follows a
 * redirect or settles the outcome, and `End` queues the transfer for `Pump`. `waiting` has no
 * lock, so `Send`, `Abort`, `ProgressOf` and `Pump` belong on one thread.
 */
#include "net/HttpClient.h"

#include <curl/curl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "net/Turnstile.h"

// The game's thread and the network thread share only a list of requests to start and a list of ended ones, each
// under the same lock. A transfer belongs to the network thread from its start to its end; what the game may look
// at meanwhile is atomic.

namespace engine {

// Held by shared pointers, since an aborted transfer leaves `waiting` while libcurl may still be
// using it. The easy handle keeps raw pointers to this object, so its address must not change.
struct HttpClient::Transfer {
    Id id = 0;
    HttpRequest request;
    HttpAnswer answer;
    std::atomic<bool> aborted = false;
    std::atomic<std::uint64_t> received = 0;
    std::atomic<std::uint64_t> expected = 0;
    // Set by `OnSend` just before a request leaves and cleared by `Begin` for each redirect, so it
    // speaks of the latest address that was begun.
    std::atomic<bool> sent = false;

    // Of the network thread.
    CURL* easy = nullptr;
    // libcurl keeps a pointer to this list and no copy, so it has to live as long as the handle
    // may use it.
    curl_slist* headerLines = nullptr;
    Url url;
    bool tooLarge = false;
    char error[CURL_ERROR_SIZE] = "";

    // The handle goes first because it still refers to the list. By then it must have been taken
    // out of `multi`; both calls accept null, as for a transfer that was refused before
    // `Configure`.
    ~Transfer() {
        curl_easy_cleanup(easy);
        curl_slist_free_all(headerLines);
    }
};

// Owns the multi handle. Once the thread runs, other threads may touch that handle only through
// `curl_multi_wakeup`, the call libcurl allows from outside.
class HttpClient::NetworkThread {
public:
    NetworkThread(std::string certificates, std::function<void()> arrived)
        : certificates(std::move(certificates)), arrived(std::move(arrived)) {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        // Has to exist before the thread starts, as `Run` uses it at once.
        multi = curl_multi_init();
        thread = std::thread([this] { Run(); });
    }

    // The flag is set before the wake-up, or the loop could go back to sleep for up to a second.
    // After the join the lists are emptied, so that their easy handles are gone before the multi
    // handle and libcurl's global state.
    ~NetworkThread() {
        stopping = true;
        curl_multi_wakeup(multi);
        thread.join();
        starting.clear();
        ended.clear();
        curl_multi_cleanup(multi);
        curl_global_cleanup();
    }

    std::atomic<int> underWay = 0;

    void Start(std::shared_ptr<Transfer> transfer) {
        // Counted before it is queued: the network thread may end the transfer at once, and the
        // count would otherwise drop below zero.
        ++underWay;
        {
            std::lock_guard lock(mutex);
            starting.push_back(std::move(transfer));
        }
        // Cuts short the poll in `Run`. If the thread isn't polling just now, its next poll
        // returns at once, so no request waits out the second.
        curl_multi_wakeup(multi);
    }

    void NoticeAbort() { curl_multi_wakeup(multi); }

    // Takes the whole list in one step, so the lock is free again while `Pump` runs the callbacks.
    std::vector<std::shared_ptr<Transfer>> TakeEnded() {
        std::lock_guard lock(mutex);
        return std::exchange(ended, {});
    }

private:
    void Run() {
        while (!stopping) {
            std::vector<std::shared_ptr<Transfer>> fresh;
            {
                std::lock_guard lock(mutex);
                // Swapped out under the lock and begun outside it, so `Start` and `TakeEnded`
                // don't wait for libcurl.
                fresh.swap(starting);
            }
            for (std::shared_ptr<Transfer>& transfer : fresh) {
                if (Begin(*transfer, transfer->request.url))
                    running.push_back(std::move(transfer));
                else
                    End(std::move(transfer));
            }
            // Drops aborted transfers without `End`, as nobody waits for their answer. This comes
            // before `curl_multi_perform`, so one that was aborted while still queued is begun
            // above and removed here before anything is sent.
            std::erase_if(running, [this](const std::shared_ptr<Transfer>& transfer) {
                if (!transfer->aborted) return false;
                curl_multi_remove_handle(multi, transfer->easy);
                --underWay;
                return true;
            });

            int active = 0;
            curl_multi_perform(multi, &active);
            int left = 0;
            while (CURLMsg* message = curl_multi_info_read(multi, &left)) {
                // Both arguments are read before the call. `Finish` removes the handle, and the
                // message is no longer valid after that.
                if (message->msg == CURLMSG_DONE) Finish(message->easy_handle, message->data.result);
            }
            curl_multi_poll(multi, nullptr, 0, 1000, nullptr);
        }
        // An easy handle must leave the multi handle before it is cleaned up, which happens when
        // the last pointer to its transfer goes.
        for (const std::shared_ptr<Transfer>& transfer : running) curl_multi_remove_handle(multi, transfer->easy);
        running.clear();
    }

    void End(std::shared_ptr<Transfer> transfer) {
        // Written before the push: from then on the transfer belongs to the thread that pumps.
        transfer->answer.wasSent = transfer->sent;
        {
            std::lock_guard lock(mutex);
            ended.push_back(std::move(transfer));
            // Counted down after the push, so whoever sees the lower count finds the answer
            // already queued.
            --underWay;
        }
        // Called without the lock, since the callback may lead to `TakeEnded`, which takes it.
        if (arrived) arrived();
    }

    // False when the request may not be sent at all; its answer then says why.
    bool Begin(Transfer& transfer, std::string_view address) {
        // Redirect targets come through here too, so every address passes the same test: a
        // redirect to http on another machine is refused like a first request to it.
        std::optional<Url> url = Url::Parse(address);
        bool isAllowed = url && (url->scheme == "https" || (url->scheme == "http" && url->IsLoopback()));
        if (!isAllowed || !AreHeadersSafe(transfer.request.headers)) {
            transfer.answer = {
                .error = isAllowed ? "a header holds forbidden characters" : "the address is not allowed",
                .url = std::string(address)};
            return false;
        }
        // Without a handle this is the first address, with nothing to compare. Otherwise
        // `transfer.url` is still the previous one, so it may only be replaced further down. A
        // change from port 8001 to 8002 on the same host is already another origin.
        bool isSameOrigin =
            transfer.easy == nullptr ||
            (url->scheme == transfer.url.scheme && url->host == transfer.url.host && url->port == transfer.url.port);
        if (!isSameOrigin) {
            // Erased from the transfer's own request, so these headers stay away even if a later
            // redirect leads back to the first server.
            std::erase_if(transfer.request.headers, [](const auto& header) {
                return SameHeader(header.first, "Authorization") || SameHeader(header.first, "Cookie");
            });
        }
        transfer.url = *url;
        // Clears what a redirect answered, and holds good as the answer if libcurl refuses the
        // handle. `Configure` takes the address from here.
        transfer.answer = {.error = "the request could not be started", .url = url->Text()};
        // Without this, `OnSend` would take the request to a redirect's target for a second
        // sending and stop it.
        transfer.sent = false;
        transfer.error[0] = 0;
        Configure(transfer);
        return curl_multi_add_handle(multi, transfer.easy) == CURLM_OK;
    }

    void Configure(Transfer& transfer) {
        const HttpRequest& request = transfer.request;
        if (!transfer.easy) transfer.easy = curl_easy_init();
        CURL* easy = transfer.easy;
        curl_easy_reset(easy);
        // Negative times become 0. 0.1 seconds give 100.
        auto milliseconds = [](double seconds) { return static_cast<long>(std::max(seconds, 0.0) * 1000); };

        curl_easy_setopt(easy, CURLOPT_PRIVATE, &transfer);
        curl_easy_setopt(easy, CURLOPT_ERRORBUFFER, transfer.error);
        // Keeps libcurl from using signals for its timeouts, which doesn't go together with
        // several threads.
        curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, transfer.url.scheme.c_str());
        curl_easy_setopt(easy, CURLOPT_NOPROXY, "localhost,127.0.0.1,::1");
        curl_easy_setopt(easy, CURLOPT_URL, transfer.answer.url.c_str());
        // Keeps a path such as /a/../b as it is; libcurl would shorten it to /b.
        curl_easy_setopt(easy, CURLOPT_PATH_AS_IS, 1L);
        curl_easy_setopt(easy, CURLOPT_ACCEPT_ENCODING, "");
        if (!certificates.empty()) curl_easy_setopt(easy, CURLOPT_CAINFO, certificates.c_str());

        curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT_MS, milliseconds(request.connectSeconds));
        curl_easy_setopt(easy, CURLOPT_TIMEOUT_MS, milliseconds(request.totalSeconds));
        // Less than one byte a second over `silentSeconds` ends the transfer as a timeout, which
        // `Finish` reports as `OutOfTime`.
        curl_easy_setopt(easy, CURLOPT_LOW_SPEED_LIMIT, 1L);
        curl_easy_setopt(easy, CURLOPT_LOW_SPEED_TIME, static_cast<long>(request.silentSeconds));

        if (request.method == "HEAD") {
            curl_easy_setopt(easy, CURLOPT_NOBODY, 1L);
        } else if (request.method != "GET" || !request.body.empty()) {
            // An empty body is sent as one of zero bytes.
            curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
            // libcurl doesn't copy the body: it must stay unchanged in the request until the
            // transfer ends. The size is given apart, so zero bytes inside it are sent too.
            curl_easy_setopt(easy, CURLOPT_POSTFIELDS, request.body.c_str());
            // The body options turn the request into a POST; this puts the wanted method back,
            // also for a GET with a body.
            curl_easy_setopt(easy, CURLOPT_CUSTOMREQUEST, request.method.c_str());
        }

        curl_slist_free_all(std::exchange(transfer.headerLines, nullptr));
        auto addLine = [&](const std::string& line) {
            transfer.headerLines = curl_slist_append(transfer.headerLines, line.c_str());
        };
        // To libcurl, "Name:" with nothing behind it means leaving that header out. "Name;" sends
        // it with an empty value.
        for (const auto& [name, value] : request.headers) addLine(value.empty() ? name + ";" : name + ": " + value);
        // Stops libcurl from asking for leave before it sends a larger body, which costs a wait.
        // The next line likewise removes the form type it would give a body.
        addLine("Expect:");
        if (FindHeader(request.headers, "Content-Type").empty()) addLine("Content-Type:");
        curl_easy_setopt(easy, CURLOPT_HTTPHEADER, transfer.headerLines);

        curl_easy_setopt(easy, CURLOPT_HEADERFUNCTION, &OnHeader);
        curl_easy_setopt(easy, CURLOPT_HEADERDATA, &transfer);
        curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, &OnBody);
        curl_easy_setopt(easy, CURLOPT_WRITEDATA, &transfer);
        curl_easy_setopt(easy, CURLOPT_PREREQFUNCTION, &OnSend);
        curl_easy_setopt(easy, CURLOPT_PREREQDATA, &transfer);
        curl_easy_setopt(easy, CURLOPT_MAXAGE_CONN, 30L);
        // Requests that leave together wait for the first one's handshake and share its connection, if the server can.
        curl_easy_setopt(easy, CURLOPT_PIPEWAIT, transfer.url.scheme == "https" ? 1L : 0L);
        // A name that nobody knows is still being looked up when its request has ended: the others need not wait.
        curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);
    }

    // When a kept connection turns out to be closed, the library would send the request once more on a new one.
    // But the server may have read it before it closed.
    static int OnSend(void* data, char*, char*, int, int) {
        auto& transfer = *static_cast<Transfer*>(data);
        // `sent` is set before `aborted` is read, while `Abort` writes and reads in the opposite
        // order. At least one side therefore sees the other, and when `Abort` returns true nothing
        // leaves.
        const bool isFirst = !transfer.sent.exchange(true);
        return isFirst && !transfer.aborted ? CURL_PREREQFUNC_OK : CURL_PREREQFUNC_ABORT;
    }

    static std::size_t OnHeader(char* bytes, std::size_t, std::size_t length, void* data) {
        Transfer& transfer = *static_cast<Transfer*>(data);
        std::string_view line(bytes, length);
        while (!line.empty() && (line.back() == '\r' || line.back() == '\n')) line.remove_suffix(1);
        // Each status line begins a new set of headers, so those of an interim answer such as 103
        // are dropped. The line itself serves as the error text of a `StatusError`.
        if (line.starts_with("HTTP/")) {
            transfer.answer.headers.clear();
            transfer.answer.error = line;
            return length;
        }
        std::size_t colon = line.find(':');
        if (colon == line.npos || transfer.answer.headers.size() >= 200) return length;
        // For "Empty:" the search finds nothing and the minimum gives 6, the end of the line, so
        // the value is empty and `substr` stays in range.
        std::size_t value = std::min(line.find_first_not_of(" \t", colon + 1), line.size());
        transfer.answer.headers.emplace_back(line.substr(0, colon), line.substr(value));
        const auto& [name, text] = transfer.answer.headers.back();
        if (SameHeader(name, "Content-Length")) transfer.expected = std::strtoull(text.c_str(), nullptr, 10);
        return length;
    }

    static std::size_t OnBody(char* bytes, std::size_t, std::size_t length, void* data) {
        Transfer& transfer = *static_cast<Transfer*>(data);
        // Bytes arrive here already decoded, so the limit holds for the unpacked size. With a
        // limit of 10, a first piece of 20 is dropped whole, and returning 0 makes libcurl end the
        // transfer.
        transfer.tooLarge = transfer.answer.body.size() + length > transfer.request.maxBytes;
        if (transfer.tooLarge) return 0;
        transfer.answer.body.append(bytes, length);
        transfer.received = transfer.answer.body.size();
        return length;
    }

    void Finish(CURL* easy, CURLcode result) {
        auto found = std::ranges::find(running, easy, [](const auto& transfer) { return transfer->easy; });
        // A copy, because the entry in `running` is erased before the transfer is passed on.
        std::shared_ptr<Transfer> transfer = *found;
        HttpAnswer& answer = transfer->answer;
        if (result == CURLE_OK) GuardConnection(*transfer);
        curl_multi_remove_handle(multi, easy);

        long status = 0;
        curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
        answer.status = static_cast<int>(status);
        std::string target = result == CURLE_OK ? RedirectOf(*transfer) : "";
        // On success the transfer stays in `running` and goes on under the same id. A refusal has
        // already written its own answer, which is delivered below with status 0.
        if (!target.empty() && Begin(*transfer, target)) return;
        running.erase(found);
        if (!target.empty()) return End(std::move(transfer));

        if (result != CURLE_OK) {
            // The order matters: a timeout counts as one even after part of an answer has come,
            // and `tooLarge` must be asked before the status, since such an answer has one.
            answer.outcome = result == CURLE_OPERATION_TIMEDOUT ? HttpOutcome::OutOfTime
                             : transfer->tooLarge               ? HttpOutcome::TooLarge
                             : status == 0                      ? HttpOutcome::NoConnection
                                                                : HttpOutcome::BrokenBody;
            answer.error = transfer->tooLarge
                               ? "the answer is larger than " + std::to_string(transfer->request.maxBytes) + " bytes"
                           : transfer->error[0] != 0 ? transfer->error
                                                     : curl_easy_strerror(result);
        } else if (status >= 400) {
            answer.outcome = HttpOutcome::StatusError;
        } else if (status != 0) {
            answer.outcome = HttpOutcome::Success;
            answer.error.clear();
        }
        End(std::move(transfer));
    }

    // The other side's system confirms what arrives there, however slow the server is. Where that ends, the line is
    // dead, and nobody need wait for an answer. Not while a connection is being made: that may take longer.
    static void GuardConnection(const Transfer& transfer) {
        curl_socket_t socket = CURL_SOCKET_BAD;
        curl_easy_getinfo(transfer.easy, CURLINFO_ACTIVESOCKET, &socket);
        // Set after a successful exchange, for the later requests on the kept connection; the
        // first one on it runs without this limit.
        constexpr unsigned milliseconds = 6000;
        if (socket != CURL_SOCKET_BAD)
            ::setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &milliseconds, sizeof milliseconds);
    }

    // The address at which the transfer goes on, if it does.
    std::string RedirectOf(Transfer& transfer) {
        HttpRequest& request = transfer.request;
        char* target = nullptr;
        curl_easy_getinfo(transfer.easy, CURLINFO_REDIRECT_URL, &target);
        if (!target || request.redirects <= 0 || (request.method != "GET" && request.method != "HEAD")) return "";
        --request.redirects;
        // Copied into a string because libcurl's text belongs to the handle, which `Configure`
        // resets.
        return target;
    }

    std::string certificates;
    std::function<void()> arrived;
    CURLM* multi = nullptr;
    // Touched by the network thread alone, hence outside the lock. `Finish` relies on every handle
    // in `multi` having its transfer here.
    std::vector<std::shared_ptr<Transfer>> running;

    std::mutex mutex;
    std::vector<std::shared_ptr<Transfer>> starting;
    std::vector<std::shared_ptr<Transfer>> ended;
    std::atomic<bool> stopping = false;
    std::thread thread;
};

HttpClient::HttpClient(std::string certificates, std::function<void()> arrived)
    : network(std::make_unique<NetworkThread>(std::move(certificates), std::move(arrived))) {}
// `waiting` is declared after `network` and so goes first: its transfers release their handles
// before libcurl is shut down.
HttpClient::~HttpClient() = default;

HttpClient::Id HttpClient::Send(HttpRequest request, std::function<void(HttpAnswer)> done) {
    auto transfer = std::make_shared<Transfer>();
    transfer->id = ++lastId;
    transfer->request = std::move(request);
    waiting.emplace(lastId, Waiting{transfer, std::move(done)});
    // Until `Start`, `waiting` is the only owner. After an abort, or once the client is gone, the
    // weak pointer is empty and `this` isn't touched.
    Turnstile::Pass([this, wanted = std::weak_ptr(transfer)] {
        if (auto transfer = wanted.lock()) network->Start(std::move(transfer));
    });
    return lastId;
}

bool HttpClient::Abort(Id id) {
    auto found = waiting.find(id);
    if (found == waiting.end()) return true;
    const std::shared_ptr<Transfer> transfer = found->second.transfer;
    transfer->aborted = true;  // before the look: what has not left by now never will
    waiting.erase(found);
    network->NoticeAbort();
    return !transfer->sent;
}

HttpClient::Progress HttpClient::ProgressOf(Id id) const {
    auto found = waiting.find(id);
    if (found == waiting.end()) return {};
    const Transfer& transfer = *found->second.transfer;
    return {.received = transfer.received, .expected = transfer.expected};
}

int HttpClient::UnderWay() const {
    return network->underWay;
}

void HttpClient::Pump() {
    for (const std::shared_ptr<Transfer>& transfer : network->TakeEnded()) {
        auto found = waiting.find(transfer->id);
        if (found == waiting.end()) continue;  // aborted, perhaps by an answer just before this one
        // Moved out and erased before the call, because the callback may send or abort and so
        // change `waiting`. Aborting its own id then does nothing.
        std::function<void(HttpAnswer)> done = std::move(found->second.done);
        waiting.erase(found);
        if (done) done(std::move(transfer->answer));
    }
}

}  // namespace engine
