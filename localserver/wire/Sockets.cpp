/*
 * Serves HTTP and websocket connections on the loopback address and lets the Owner decide the
 * answers. A request passes through Take and Serve, then if need be through Keep and a delay,
 * before its reply is written. The coroutines share the lists in Wires without a lock, so they
 * rely on a single thread in Run, and other threads hand over their work with Post. Only the
 * atomics behind Delaying and Said can be read from elsewhere at the same time.
 */
#include "localserver/wire/Sockets.h"

#include <sys/socket.h>

#include <algorithm>
#include <atomic>
#include <boost/asio.hpp>
#include <boost/beast.hpp>
#include <deque>
#include <functional>
#include <vector>

// One coroutine reads each connection. An HTTP connection answers its requests in order; one that asks for it
// becomes a push channel, which has a queue of texts and a second coroutine that writes them while there are any.
namespace localserver {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace http = beast::http;
namespace websocket = beast::websocket;
using asio::awaitable;
using asio::use_awaitable;
using asio::ip::tcp;
using Clock = std::chrono::steady_clock;

namespace {

// 1 MiB, for the body of a request and for a message on a channel.
constexpr std::size_t LargestRequest = 1 << 20;

struct Channel {
    explicit Channel(beast::tcp_stream&& stream) : socket(std::move(stream)) {}

    websocket::stream<beast::tcp_stream, false> socket;  // no compression: heartbeats and short facts
    int playerId = 0;
    std::deque<std::string> queue;
    bool writing = false;
    // This channel's share of the total in Wires, kept so that it can be taken off when the
    // channel ends.
    std::size_t said = 0;
    // Arrival times of the texts of the last ten seconds, oldest first.
    std::deque<Clock::time_point> heard;
};

// A request or its reply that waits for a clock that is moved by hand.
struct Delayed {
    Clock::time_point due;
    // Points into the suspended frame of Delay. SendDue cancels the timer and drops this entry in
    // one step, before the frame can go on and end.
    asio::steady_timer* timer;
    int socket;
    bool isServed;

    // Zero from recv means that the other side has closed. Peeking leaves a waiting next request
    // unread, and an idle connection gives -1, so both count as still there.
    bool AskerHasLeft() const {
        char next = 0;
        return recv(socket, &next, 1, MSG_PEEK | MSG_DONTWAIT) == 0;
    }
};

// Replies that wait for the same call of Keep.
struct Promises {
    // The timer never runs out by itself; Keep cancels it to wake everyone who waits.
    explicit Promises(asio::io_context& context) : known(context, Clock::time_point::max()) {}

    asio::steady_timer known;
    std::optional<Reply> failure;
};

Request Read(const http::request<http::string_body>& from) {
    Request request{std::string(from.method_string()), std::string(from.target()), from.body(), {}};
    for (const auto& field : from) {
        std::string name(field.name_string());
        // Header names ignore case, so they are stored in lower case for lookup. The unsigned char
        // matters, as tolower is undefined for negative values.
        std::transform(name.begin(), name.end(), name.begin(), [](unsigned char c) { return std::tolower(c); });
        request.headers[name] = std::string(field.value());
    }
    return request;
}

http::response<http::string_body> Write(Reply&& reply, const http::request<http::string_body>& request) {
    http::response<http::string_body> response(static_cast<http::status>(reply.status), request.version());
    response.set(http::field::content_type, reply.type);
    response.set(http::field::cache_control, "no-store");
    // Set after the defaults, so a reply can replace its content type or cache rule.
    for (const auto& [name, value] : reply.headers) response.set(name, value);
    if (const auto id = request.find("X-Request-Id"); id != request.end()) response.set("X-Request-Id", id->value());
    response.keep_alive(request.keep_alive());
    response.body() = std::move(reply.body);
    // Derives the Content-Length from the body, so it has to follow the move above.
    response.prepare_payload();
    return response;
}

}  // namespace

struct Sockets::Wires {
    // Binding throws if the port is taken. Accept is only started here; connections are served
    // once Run is called.
    Wires(Owner& owner, std::uint16_t port) : owner(owner) {
        const tcp::endpoint place(asio::ip::address_v4::loopback(), port);
        listener.open(place.protocol());
        listener.set_option(asio::socket_base::reuse_address(true));
        listener.bind(place);
        listener.listen();
        Spawn(Accept());
    }

    void Spawn(awaitable<void> task) {
        // A broken connection ends its coroutine with an exception, and that is all there is to it.
        asio::co_spawn(context, std::move(task), [](std::exception_ptr) {});
    }

    awaitable<void> Accept() {
        while (true) {
            boost::system::error_code failure, ignored;
            tcp::socket socket = co_await listener.async_accept(asio::redirect_error(use_awaitable, failure));
            if (failure) {  // there are too many connections, until some of them leave
                owner.Complain("cannot accept: " + failure.message());
                // Without this pause the loop would spin, since the next accept would fail at once
                // for the same reason.
                co_await Wait(std::chrono::milliseconds(100));
                continue;
            }
            socket.set_option(tcp::no_delay(true), ignored);
            Spawn(Serve(beast::tcp_stream(std::move(socket))));
        }
    }

    awaitable<void> Serve(beast::tcp_stream stream) {
        // Outlives the single request because a read may already bring in the beginning of the
        // next one.
        beast::flat_buffer buffer;
        while (true) {
            // A parser is good for one message only, so each round needs a new one.
            http::request_parser<http::string_body> parser;
            parser.body_limit(LargestRequest);
            // Covers the idle time before a request as well as reading it.
            stream.expires_after(std::chrono::minutes(5));
            co_await http::async_read(stream, buffer, parser, use_awaitable);
            const http::request<http::string_body> request = parser.release();
            if (websocket::is_upgrade(request)) {
                co_await ServeChannel(std::move(stream), request);
                co_return;
            }
            const Request asked = Read(request);
            // This delay comes before the request is served, so its effects are late too; the one
            // below holds back only the finished reply.
            if (const auto late = owner.Take(asked); late.count() > 0) co_await Delay(stream, late, false);
            Reply reply = owner.Serve(asked);
            // Keep may put a failure in place of the reply, so delay and cut are looked at
            // afterwards.
            if (reply.isPromise && !reply.cut) co_await Keep(reply);
            if (reply.delay.count() > 0) co_await Delay(stream, reply.delay, true);
            if (reply.cut) co_return;
            http::response<http::string_body> response = Write(std::move(reply), request);
            // Sets a limit again, which Delay may have removed.
            stream.expires_after(std::chrono::minutes(1));
            co_await http::async_write(stream, response, use_awaitable);
            if (!response.keep_alive()) co_return;
        }
    }

    // One call serves all promises of the requests that are read by then.
    awaitable<void> Keep(Reply& reply) {
        // The first promise posts the call and later ones join it. The posted function takes the
        // shared pointer out before calling the owner, so a promise made after that starts a new
        // round.
        if (!promises) {
            promises = std::make_shared<Promises>(context);
            asio::post(context, [this] {
                const auto kept = std::exchange(promises, nullptr);
                kept->failure = owner.Keep();
                kept->known.cancel();
            });
        }
        // Holds the timer and the result alive after the shared pointer has been reset.
        const auto mine = promises;
        boost::system::error_code woken;
        co_await mine->known.async_wait(asio::redirect_error(use_awaitable, woken));
        if (mine->failure) reply = *mine->failure;
    }

    Clock::time_point Now() const {
        const auto byHand = owner.HandTime();
        return byHand ? Clock::time_point(*byHand) : Clock::now();
    }

    // Under a clock moved by hand the timer is set to never expire and SendDue ends the wait. With
    // the clock at 1000 ms and a delay of 300 ms, a SendDue at 1200 keeps it and one at 1300
    // releases it.
    awaitable<void> Delay(beast::tcp_stream& stream, std::chrono::milliseconds delay, bool isServed) {
        stream.expires_never();
        asio::steady_timer timer(context, delay);
        if (owner.HandTime()) {
            timer.expires_at(Clock::time_point::max());
            delayed.push_back({Now() + delay, &timer, stream.socket().native_handle(), isServed});
            delaying = true;
        }
        boost::system::error_code woken;
        // A cancelled timer reports an error, which here is the normal way to wake up and is
        // therefore not thrown.
        co_await timer.async_wait(asio::redirect_error(use_awaitable, woken));
    }

    awaitable<void> ServeChannel(beast::tcp_stream stream, http::request<http::string_body> handshake) {
        const auto channel = std::make_shared<Channel>(std::move(stream));
        // The websocket stream has timeouts of its own, set next, and the two kinds must not run
        // together.
        beast::get_lowest_layer(channel->socket).expires_never();
        channel->socket.set_option(websocket::stream_base::timeout::suggested(beast::role_type::server));
        channel->socket.read_message_max(LargestRequest);
        co_await channel->socket.async_accept(handshake, use_awaitable);

        channel->playerId = owner.Admit(Read(handshake));
        // Player 0 means not admitted. Such a channel gets the farewell and a close, and is never
        // listed, counted or reported as opened.
        if (channel->playerId == 0) {
            const std::string farewell = owner.Farewell();
            co_await channel->socket.async_write(asio::buffer(farewell), use_awaitable);
            co_await channel->socket.async_close(websocket::close_code::policy_error, use_awaitable);
            co_return;
        }

        // Listed before Opened is called, so that what the owner sends from there already reaches
        // this channel.
        channels.push_back(channel);
        owner.Opened(channel->playerId);
        Count(*channel);
        try {
            beast::flat_buffer buffer;
            while (true) {
                co_await channel->socket.async_read(buffer, use_awaitable);
                const auto now = Now();
                // Added before the old ones are dropped, so the deque is never empty in the loop.
                // Texts at 0, 3 and 12 seconds leave two, as 0 lies before 2.
                channel->heard.push_back(now);
                while (channel->heard.front() < now - std::chrono::seconds(10)) channel->heard.pop_front();
                const std::string text = beast::buffers_to_string(buffer.data());
                buffer.clear();
                std::string answer = owner.Hear(text, static_cast<int>(channel->heard.size()));
                if (!answer.empty()) Queue(channel, std::move(answer));
            }
        } catch (const std::exception&) {
            // Closed by the player, by Disconnect or by the network: all the same from here on.
        }
        // Removed first, so that Channels no longer counts it when the owner hears of the end.
        std::erase(channels, channel);
        said -= channel->said;
        owner.Closed(channel->playerId);
    }

    // Counts openings, queued texts and disconnects. An opening, two answers and a Disconnect make
    // 4, which leave the total when the channel ends.
    void Count(Channel& channel) { ++channel.said, ++said; }

    void Queue(const std::shared_ptr<Channel>& channel, std::string text) {
        Count(*channel);
        channel->queue.push_back(std::move(text));
        // A websocket stream allows one write at a time, so a writer already at work is left to
        // pick up the new text.
        if (!channel->writing) Spawn(WriteQueue(channel));
    }

    awaitable<void> WriteQueue(std::shared_ptr<Channel> channel) {
        channel->writing = true;
        while (!channel->queue.empty()) {
            // Moved into the frame because the buffer must stay valid until the write ends, while
            // others may add to the queue.
            const std::string text = std::move(channel->queue.front());
            channel->queue.pop_front();
            co_await channel->socket.async_write(asio::buffer(text), use_awaitable);
        }
        channel->writing = false;
    }

    // The first call comes after one interval, and each pause starts when the function has
    // returned. It follows real time even if the clock is moved by hand.
    awaitable<void> Repeat(std::chrono::milliseconds interval, std::function<void()> function) {
        while (true) {
            co_await Wait(interval);
            try {
                function();
            } catch (const std::exception& fault) {
                owner.Complain(fault.what());
            }
        }
    }

    awaitable<void> Wait(std::chrono::milliseconds time) {
        asio::steady_timer timer(context, time);
        co_await timer.async_wait(use_awaitable);
    }

    // Members are destroyed in reverse order, so the lists outlive the context and its coroutines.
    // Sockets held here would then outlive their context, which is why the destructor empties them
    // first.
    Owner& owner;
    std::vector<std::shared_ptr<Channel>> channels;
    std::vector<Delayed> delayed;
    std::shared_ptr<Promises> promises;
    std::atomic<bool> delaying = false;
    std::atomic<std::size_t> said = 0;
    asio::io_context context{1};
    tcp::acceptor listener{context};
};

Sockets::Sockets(Owner& owner, std::uint16_t port) : wires(std::make_unique<Wires>(owner, port)) {}
Sockets::~Sockets() {
    // The channels' sockets and the promises' timer belong to the context, and so do the coroutines that hold them.
    wires->channels.clear();
    wires->promises.reset();
}

// Asks the listener, so it gives the real port even when 0 was passed to let the system choose.
std::uint16_t Sockets::Port() const {
    return wires->listener.local_endpoint().port();
}
void Sockets::Run() {
    wires->context.run();
}
void Sockets::Stop() {
    wires->context.stop();
}
void Sockets::Post(std::function<void()> function) {
    asio::post(wires->context, std::move(function));
}

void Sockets::Every(std::chrono::milliseconds interval, std::function<void()> function) {
    wires->Spawn(wires->Repeat(interval, std::move(function)));
}

// Each channel of the player gets its own copy; with none open the text is dropped.
void Sockets::Send(int playerId, const std::string& text) {
    for (const auto& channel : wires->channels)
        if (channel->playerId == playerId) wires->Queue(channel, text);
}

void Sockets::Disconnect(int playerId) {
    for (const auto& channel : wires->channels) {
        if (channel->playerId != playerId) continue;
        wires->Count(*channel);  // its end is on the way, too
        // Closes the connection without a websocket farewell. The pending read then fails, and its
        // coroutine takes the channel off the list later, not during this loop.
        beast::get_lowest_layer(channel->socket).close();
    }
}

int Sockets::Channels(int playerId) const {
    return static_cast<int>(std::count_if(wires->channels.begin(), wires->channels.end(),
                                          [&](const auto& channel) { return channel->playerId == playerId; }));
}

int Sockets::SendDue() {
    std::erase_if(wires->delayed, [now = wires->Now()](const Delayed& one) {
        // A served reply whose asker has left is released early. A request not yet served waits
        // its full time even then, because it still has to take effect.
        if (now < one.due && !(one.isServed && one.AskerHasLeft())) return false;
        one.timer->cancel();
        return true;
    });
    wires->delaying = !wires->delayed.empty();
    // Tells how many are still waiting with an asker who is there.
    return static_cast<int>(std::ranges::count_if(wires->delayed, std::not_fn(&Delayed::AskerHasLeft)));
}

bool Sockets::Delaying() const {
    return wires->delaying;
}
std::size_t Sockets::Said() const {
    return wires->said;
}

}  // namespace localserver
