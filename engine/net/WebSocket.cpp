/*
 * Runs websocket connections on one background thread and hands their events to the game through a
 * queue per connection. `WebSocketClient::Open` checks the request, then posts a `Connection` to
 * that thread, where it resolves the name, races the addresses, shakes hands and reads until it
 * ends. Events travel through `Report` into the `Mailbox`, from which `Next` takes them; texts to
 * send and the end of a `WebSocket` go the other way as posted tasks. Once `ended` is set, a
 * connection reports nothing more, so its closing event is its last.
 */
#include "net/WebSocket.h"
#include "core/Changes.h"

#include <atomic>
#include <boost/asio/awaitable.hpp>
#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/redirect_error.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include <chrono>
#include <deque>
#include <mutex>
#include <thread>

// Three owners, so that nobody waits for anybody:
//
//     WebSocket ──────► Mailbox ◄────── Connection     the connection lives on the network thread, in the
//     (the game)   what has happened   (the network)   operations that it waits for, and ends with the last one
//
// The game never touches a socket; it leaves notes on the thread's queue and reads the mailbox.

namespace engine {

namespace asio = boost::asio;
namespace beast = boost::beast;
using asio::ip::tcp;

// `Put` and `Take` share the queue under the mutex. The flags and counters are atomic because
// `IsOpen`, `IsFull` and `SendText` use them without it.
struct WebSocket::Mailbox {
    // The state changes with its event: who has taken the one finds the other.
    void Put(WebSocketEvent event) {
        {
            std::lock_guard lock(mutex);
            if (event.kind == WebSocketEvent::Kind::Opened) open = true;
            if (event.kind == WebSocketEvent::Kind::Closed) open = false, over = true;
            // Has to be counted before the move, which may take the text out of `event`; `Take`
            // subtracts the same size.
            waitingBytes += SizeOf(event);
            events.push_back(std::move(event));
            ++arrived;
        }
        // Called after the lock is released, so a callback that goes straight to `Take` does not
        // block on the mutex.
        if (tell) tell();
    }
    std::optional<WebSocketEvent> Take() {
        std::lock_guard lock(mutex);
        if (events.empty()) return std::nullopt;
        WebSocketEvent event = std::move(events.front());
        events.pop_front();
        waitingBytes -= SizeOf(event);
        return event;
    }
    // Then nothing more is read: the rest waits with the sender, and nothing is lost.
    bool IsFull() const { return waitingBytes > (2 << 20); }
    static std::size_t SizeOf(const WebSocketEvent& event) { return sizeof(event) + event.text.size(); }

    std::function<void()> tell;  // of each arrival
    std::mutex mutex;
    std::deque<WebSocketEvent> events;
    std::atomic<bool> open = false, over = false;
    std::atomic<std::size_t> waitingBytes = 0, unsent = 0, arrived = 0;
};

struct WebSocket::NetworkThread {
    NetworkThread(std::string given, std::function<void()> arrived)
        : certificates(std::move(given)), arrived(std::move(arrived)) {
        tls.set_verify_mode(asio::ssl::verify_peer);
        thread = std::thread([this] { context.run(); });
    }
    // Runs on the thread that drops the last owner. Nothing posted to `context` holds a
    // `shared_ptr` to this struct, or the thread could end up joining itself.
    ~NetworkThread() {
        context.stop();
        thread.join();
    }

    // On the network thread, before the first handshake: there are so many that they would hold up a frame.
    void ReadCertificates() {
        if (!First(hasCertificates)) return;
        boost::system::error_code ignored;  // without trusted certificates every check fails, which is what we want
        if (certificates.empty())
            tls.set_default_verify_paths(ignored);
        else
            tls.load_verify_file(certificates, ignored);
    }

    std::vector<std::weak_ptr<Mailbox>> mailboxes;  // of the main thread
    std::vector<std::weak_ptr<Connection>> connections;
    const std::string certificates;
    const std::function<void()> arrived;
    bool hasCertificates = false;
    // Declared before `context` and so destroyed after it: connections still waiting there are
    // destroyed with `context` while what they refer to exists.
    asio::ssl::context tls{asio::ssl::context::tls_client};
    asio::io_context context{1};
    // Without it `run` would return, and the thread end, as soon as no work is left, which is the
    // case before the first `Open`.
    asio::executor_work_guard<asio::io_context::executor_type> work{context.get_executor()};
    std::thread thread;
};

namespace {

// Tries the addresses of a name side by side, each a little later than the one before: an address that leads nowhere
// holds up no other.
class Race : public std::enable_shared_from_this<Race> {
public:
    explicit Race(asio::io_context& context) : context(context), end(context) {}

    asio::awaitable<tcp::socket> Run(tcp::resolver::results_type addresses) {
        constexpr auto Lead = std::chrono::milliseconds(250);
        auto self = shared_from_this();  // while it waits
        // Used as a signal rather than a clock: it does not run out, and cancelling it wakes `Run`
        // once there is a winner, all have failed or `Stop` is called.
        end.expires_at(asio::steady_timer::time_point::max());
        std::chrono::milliseconds wait(0);
        for (const auto& address : addresses) {
            runners.push_back(std::make_unique<Runner>(context));
            // With three addresses the attempts start after 0, 250 and 500 ms; an early failure
            // does not bring the next one forward.
            asio::co_spawn(context, Try(self, *runners.back(), address.endpoint(), wait), asio::detached);
            wait += Lead;
        }
        boost::system::error_code over;
        co_await end.async_wait(asio::redirect_error(asio::use_awaitable, over));
        if (!winner) throw boost::system::system_error(error);
        // The optional keeps its moved-from socket, so `winner` still counts as set and a connect
        // that finishes late cannot win again.
        co_return std::move(*winner);
    }

    void Stop() {
        boost::system::error_code ignored;
        for (const auto& runner : runners) {
            runner->start.cancel();
            runner->socket.close(ignored);
        }
        end.cancel();
    }

private:
    struct Runner {
        explicit Runner(asio::io_context& context) : start(context), socket(context) {}
        asio::steady_timer start;
        tcp::socket socket;
    };

    static asio::awaitable<void> Try(std::shared_ptr<Race> self, Runner& runner, tcp::endpoint address,
                                     std::chrono::milliseconds wait) {
        boost::system::error_code failed;
        runner.start.expires_after(wait);
        co_await runner.start.async_wait(asio::redirect_error(asio::use_awaitable, failed));
        if (!failed) co_await runner.socket.async_connect(address, asio::redirect_error(asio::use_awaitable, failed));
        if (!failed && !self->winner) {
            // Moved out before `Stop` closes the runners' sockets, or the winner would be closed
            // with the rest.
            self->winner = std::move(runner.socket);
            self->Stop();
        }
        if (failed && failed != asio::error::operation_aborted) self->error = failed;
        // `Run` adds every runner without pausing, and no `Try` gets past its timer before that,
        // so the count is complete here.
        if (++self->tried == self->runners.size()) self->end.cancel();
    }

    asio::io_context& context;
    asio::steady_timer end;
    std::vector<std::unique_ptr<Runner>> runners;
    std::size_t tried = 0;
    std::optional<tcp::socket> winner;
    boost::system::error_code error = asio::error::operation_aborted;
};

// A socket, with or without TLS. Being one type, it halves what the compiler makes of the protocol above it.
struct Wire {
    // The TLS stream is always built around the socket; a plain connection just bypasses it and
    // uses the layer below.
    Wire(asio::io_context& context, asio::ssl::context& trust, bool isSecure)
        : tls(context, trust), isSecure(isSecure) {}

    using executor_type = tcp::socket::executor_type;
    executor_type get_executor() { return tls.get_executor(); }
    tcp::socket& next_layer() { return tls.next_layer(); }

    void async_read_some(const auto& buffers, auto&& handler) {
        if (isSecure) return tls.async_read_some(buffers, std::forward<decltype(handler)>(handler));
        next_layer().async_read_some(buffers, std::forward<decltype(handler)>(handler));
    }
    void async_write_some(const auto& buffers, auto&& handler) {
        if (isSecure) return tls.async_write_some(buffers, std::forward<decltype(handler)>(handler));
        next_layer().async_write_some(buffers, std::forward<decltype(handler)>(handler));
    }
    friend void async_teardown(beast::role_type role, Wire& wire, auto&& handler) {
        using beast::async_teardown, beast::websocket::async_teardown;
        if (wire.isSecure) return async_teardown(role, wire.tls, std::forward<decltype(handler)>(handler));
        async_teardown(role, wire.next_layer(), std::forward<decltype(handler)>(handler));
    }

    asio::ssl::stream<tcp::socket> tls;
    const bool isSecure;
};

}  // namespace

// All of it runs on the network thread.
class WebSocket::Connection : public std::enable_shared_from_this<Connection> {
public:
    // The parameter `url` is already moved from when `stream` is built, so the scheme is read from
    // the member, which must stay declared before `stream`.
    Connection(NetworkThread& network, std::shared_ptr<Mailbox> mailbox, WebSocketRequest request, Url url)
        : mailbox(std::move(mailbox)),
          request(std::move(request)),
          url(std::move(url)),
          network(network),
          resolver(network.context),
          deadline(network.context),
          lifeline(network.context),
          stream(network.context, network.tls, this->url.scheme == "wss") {}

    void Start() {
        auto self = shared_from_this();
        if (request.connectSeconds > 0) {
            deadline.expires_after(std::chrono::milliseconds(static_cast<long>(request.connectSeconds * 1000)));
            deadline.async_wait([self](boost::system::error_code cancelled) {
                // A timer that has run out can no longer be cancelled, so its handler may arrive
                // just after the handshake; `open` keeps it from ending a good connection.
                if (!cancelled && !self->mailbox->open)
                    self->End(WebSocketEvent::Reason::TimedOut, "no answer in time");
            });
        }
        asio::co_spawn(stream.get_executor(), [self] { return Run(self); }, asio::detached);
    }

    void Send(std::string text) {
        outgoing.push_back(std::move(text));
        // More than one means that a write is under way, and its handler goes on with the rest;
        // Beast allows one write at a time.
        if (outgoing.size() == 1) WriteNext();
        AskForSignOfLife();
    }

    void End(WebSocketEvent::Reason reason, std::string text) {
        // Has to come before `Abandon`, which sets `ended` and so silences `Report`.
        Report({.text = std::move(text), .reason = reason});
        Abandon();
    }

    // Closing everything makes the pending operations finish with an error; with them go the last
    // references, and the connection is destroyed. Calling it again changes nothing.
    void Abandon() {
        ended = true;
        boost::system::error_code ignored;
        resolver.cancel();
        deadline.cancel();
        lifeline.cancel();
        if (race) race->Stop();
        beast::get_lowest_layer(stream).close(ignored);
    }

    // Without one in that time it is over.
    void AskForSignOfLife() {
        // `exchange` stands last, so a doubt is not noted while the connection is not open, and a
        // question already running is not started over.
        if (!mailbox->open || ended || std::exchange(isDoubted, true)) return;
        auto self = shared_from_this();
        if (First(isPinging)) stream.async_ping({}, [self](boost::system::error_code) { self->isPinging = false; });
        lifeline.expires_after(std::chrono::seconds(10));
        lifeline.async_wait([self](boost::system::error_code cancelled) {
            // A sign of life clears `isDoubted` but leaves the timer running. If it comes after 3
            // s and a new question after 4 s, `expires_after` cancels the old wait and a full 10 s
            // begin.
            if (cancelled || !self->isDoubted) return;
            if (self->mailbox->IsFull())
                self->isDoubted = false;  // it is we who do not listen
            else
                self->End(WebSocketEvent::Reason::Failed, "the connection is silent");
        });
    }

private:
    void Report(WebSocketEvent event) {
        if (!ended) mailbox->Put(std::move(event));
    }

    static asio::awaitable<void> Run(std::shared_ptr<Connection> self) {
        beast::websocket::response_type answer;
        try {
            co_await self->Connect(answer);
            co_await self->Read();
        } catch (const boost::system::system_error& error) {
            self->EndWith(error.code(), answer);
        }
    }

    asio::awaitable<void> Connect(beast::websocket::response_type& answer) {
        std::string port = url.port != 0 ? std::to_string(url.port) : url.scheme == "wss" ? "443" : "80";
        tcp::resolver::results_type addresses = co_await resolver.async_resolve(url.host, port, asio::use_awaitable);
        tcp::socket& socket = beast::get_lowest_layer(stream);
        race = std::make_shared<Race>(network.context);
        socket = co_await race->Run(addresses);
        // The game may have let go between the win and this line. `Abandon` then closed the socket
        // that was here before, not the winner, so the attempt has to stop here.
        if (ended) throw boost::system::system_error(asio::error::operation_aborted);
        socket.set_option(tcp::no_delay(true));
        if (Wire& wire = stream.next_layer(); wire.isSecure) {
            network.ReadCertificates();
            // Tells the server which name is meant, so that one with several certificates can
            // choose; the line below has the certificate checked against that same name.
            SSL_set_tlsext_host_name(wire.tls.native_handle(), url.host.c_str());
            wire.tls.set_verify_callback(asio::ssl::host_name_verification(url.host));
            co_await wire.tls.async_handshake(asio::ssl::stream_base::client, asio::use_awaitable);
        }

        auto silence = std::chrono::milliseconds(static_cast<long>(request.silentSeconds * 1000));
        beast::websocket::stream_base::timeout limits{
            .handshake_timeout = beast::websocket::stream_base::none(),  // `deadline` covers the whole attempt
            .idle_timeout = silence.count() > 0 ? silence : beast::websocket::stream_base::none(),
            .keep_alive_pings = true};
        stream.set_option(limits);
        // Plain `this` is enough here and in the control callback, as the stream that keeps them
        // is a member; a `shared_ptr` would make the connection own itself.
        stream.set_option(beast::websocket::stream_base::decorator([this](beast::websocket::request_type& handshake) {
            if (!request.subProtocol.empty()) {
                handshake.set(beast::http::field::sec_websocket_protocol, request.subProtocol);
            }
            for (const auto& [name, value] : request.headers) handshake.set(name, value);
        }));
        stream.control_callback([this](beast::websocket::frame_type kind, std::string_view) {
            isDoubted = false;
            if (kind == beast::websocket::frame_type::close) NoticeClose();
        });
        stream.read_message_max(request.maxMessageBytes);
        co_await stream.async_handshake(answer, url.HostAndPort(), url.PathAndQuery(), asio::use_awaitable);

        deadline.cancel();
        Report({WebSocketEvent::Kind::Opened});
    }

    asio::awaitable<void> Read() {
        beast::flat_buffer message;
        while (!ended) {
            if (mailbox->IsFull()) {
                deadline.expires_after(std::chrono::milliseconds(10));
                co_await deadline.async_wait(asio::use_awaitable);
                continue;
            }
            // Read piece by piece, so that binary messages need not be collected. A text of 20000
            // bytes takes at least three reads and stays in `message` until the last.
            co_await stream.async_read_some(message, 8192, asio::use_awaitable);
            isDoubted = false;
            if (!stream.got_text()) {
                message.clear();
                Report({WebSocketEvent::Kind::Binary});
            } else if (stream.is_message_done()) {
                Report({WebSocketEvent::Kind::Text, beast::buffers_to_string(message.cdata())});
                message.clear();
            }
        }
    }

    // Also runs after the server's close frame or once the game has let go; `Report` is silent
    // then, and what counts is `Abandon` closing the socket.
    void EndWith(boost::system::error_code error, const beast::websocket::response_type& answer) {
        if (error != beast::websocket::error::upgrade_declined)
            return End(WebSocketEvent::Reason::Failed, error.message());
        const auto status = static_cast<int>(answer.result_int());
        Report({.text = "the server answered with HTTP status " + std::to_string(status), .httpStatus = status});
        Abandon();
    }

    // The stream goes on to answer the close frame and waits for the server to hang up; the game need not.
    void NoticeClose() {
        beast::websocket::close_reason reason = stream.reason();
        int code = reason.code == 0 ? 1005 : reason.code;  // 1005: a close frame without a code
        Report({WebSocketEvent::Kind::Closed, std::string(reason.reason.data(), reason.reason.size()),
                WebSocketEvent::Reason::ServerClosed, code});
        // Set without `Abandon`, which would close the socket before the answer is out. The read
        // in progress then fails, and `EndWith` tidies up.
        ended = true;
    }

    void WriteNext() {
        auto self = shared_from_this();
        stream.text(true);
        stream.async_write(asio::buffer(outgoing.front()), [self](boost::system::error_code error, std::size_t) {
            // The failed text stays at the front, so a later `Send` finds at least two entries and
            // starts no write on the dead stream.
            if (error) return self->End(WebSocketEvent::Reason::Failed, error.message());
            self->outgoing.pop_front();
            --self->mailbox->unsent;
            if (!self->outgoing.empty()) self->WriteNext();
        });
    }

    std::shared_ptr<Mailbox> mailbox;
    WebSocketRequest request;
    Url url;
    NetworkThread& network;
    tcp::resolver resolver;
    asio::steady_timer deadline, lifeline;
    std::shared_ptr<Race> race;
    bool ended = false;
    bool isDoubted = false;                        // asked for a sign of life that has not come yet
    bool isPinging = false;                        // the question has not left yet
    beast::websocket::stream<Wire, false> stream;  // nothing is compressed
    std::deque<std::string> outgoing;
};

WebSocket::~WebSocket() {
    if (!network) return;
    // At once, so that `Arrived` skips this mailbox even while the connection still holds it.
    mailbox->over = true;
    asio::post(network->context, [connection = connection] {
        if (auto live = connection.lock()) live->Abandon();
    });
}

std::optional<WebSocketEvent> WebSocket::Next() {
    return mailbox->Take();
}

bool WebSocket::IsOpen() const {
    return mailbox->open;
}

void WebSocket::SendText(std::string text) {
    if (!IsOpen()) return;
    // Counted before posting, so `Arrived` cannot miss a text that is still on its way to the
    // network thread.
    ++mailbox->unsent;
    asio::post(network->context, [connection = connection, text = std::move(text)]() mutable {
        if (auto live = connection.lock()) live->Send(std::move(text));
    });
}

WebSocketClient::WebSocketClient(std::string certificates, std::function<void()> arrived)
    : network(std::make_shared<WebSocket::NetworkThread>(std::move(certificates), std::move(arrived))) {}

std::unique_ptr<WebSocket> WebSocketClient::Open(WebSocketRequest request) {
    std::unique_ptr<WebSocket> socket(new WebSocket());
    socket->network = network;
    socket->mailbox = std::make_shared<WebSocket::Mailbox>();
    socket->mailbox->tell = network->arrived;

    std::optional<Url> url = Url::Parse(request.url);
    if (!url || (url->scheme != "wss" && !(url->scheme == "ws" && url->IsLoopback()))) {
        socket->mailbox->Put({.text = "the address is not allowed"});
        return socket;
    }
    // A copy for the check alone: the sub-protocol ends up in a header line as well and has to
    // obey the same rules.
    HttpHeaders headers = request.headers;
    if (!request.subProtocol.empty()) headers.emplace_back("Sec-WebSocket-Protocol", request.subProtocol);
    if (!AreHeadersSafe(headers)) {
        socket->mailbox->Put({.text = "a header holds forbidden characters"});
        return socket;
    }

    const auto connection =
        std::make_shared<WebSocket::Connection>(*network, socket->mailbox, std::move(request), *url);
    socket->connection = connection;
    std::erase_if(network->mailboxes, [](const auto& mailbox) { return mailbox.expired(); });
    network->mailboxes.push_back(socket->mailbox);
    std::erase_if(network->connections, [](const auto& known) { return known.expired(); });
    network->connections.push_back(connection);
    // The task owns the connection until `Start` hands it to its coroutine; from then on the lists
    // and the socket merely watch it.
    asio::post(network->context, [connection] { connection->Start(); });
    return socket;
}

void WebSocketClient::AskForSignsOfLife() {
    asio::post(network->context, [connections = network->connections] {
        for (const auto& connection : connections)
            if (const auto live = connection.lock()) live->AskForSignOfLife();
    });
}

std::optional<std::size_t> WebSocketClient::Arrived() const {
    std::size_t count = 0;
    for (const auto& known : network->mailboxes) {
        const auto mailbox = known.lock();
        if (!mailbox) continue;
        // `Put` changes `open` and `arrived` under this lock, so both are seen from the same
        // event.
        std::lock_guard lock(mailbox->mutex);
        if (mailbox->over) continue;
        if (!mailbox->open || mailbox->unsent > 0) return std::nullopt;
        // `Opened` counts too: two open connections that have received 2 and 4 texts give 3 + 5 =
        // 8. Taking events does not lower it.
        count += mailbox->arrived;
    }
    return count;
}

}  // namespace engine
