/*
 * Talks to a running server over the loopback address as a game would, by HTTP requests and by a
 * WebSocket. A request goes through Ask, which is Send and then Hear; Data and Enter are built on
 * it and throw when the answer is not what they need. The connection is kept between requests and
 * made anew after it broke. A broken line is told as a text in place of JSON, so that a test can
 * compare it.
 */
#include "localservertesting/Visitor.h"

#include <boost/asio.hpp>
#include <boost/beast.hpp>
#include <optional>

namespace localserver {

namespace beast = boost::beast;
namespace http = beast::http;
using boost::asio::ip::tcp;

// The socket is declared after the context it runs on, so it is destroyed first.
struct Visitor::Line {
    std::uint16_t port;
    boost::asio::io_context context;
    std::optional<tcp::socket> socket;
};

Visitor::Visitor(std::uint16_t port) : line(new Line{port, {}, {}}) {}
Visitor::~Visitor() = default;

json::value Visitor::Ask(const std::string& method, const std::string& target, const std::string& body) {
    Send(method, target, body);
    return Hear();
}

void Visitor::Send(const std::string& method, const std::string& target, const std::string& body) {
    http::request<http::string_body> request(http::string_to_verb(method), target, 11);
    request.set(http::field::host, "127.0.0.1:" + std::to_string(line->port));
    if (!token.empty()) request.set(http::field::authorization, token);
    // Set after the token, so an authorization header given here takes its place.
    for (const auto& [name, value] : headers) request.set(name, value);
    request.body() = body;
    request.prepare_payload();
    if (!line->socket) {
        line->socket.emplace(line->context);
        line->socket->connect({boost::asio::ip::address_v4::loopback(), line->port});
    }
    boost::system::error_code failure;
    http::write(*line->socket, request, failure);  // a broken line is found when the answer is read
}

// Needs a Send before it, which opens the socket. On a failure the socket is dropped, so that the
// next Send connects again, and `status` and `text` stay those of the answer before.
json::value Visitor::Hear() {
    http::response<http::string_body> response;
    beast::flat_buffer buffer;
    boost::system::error_code failure;
    http::read(*line->socket, buffer, response, failure);
    if (failure) {
        line->socket.reset();
        return "cut";
    }
    status = response.result_int();
    text = response.body();
    json::value answer = json::parse(text, failure);
    return failure ? json::value(text) : answer;
}

json::value Visitor::Data(const std::string& method, const std::string& target, const std::string& body) {
    const json::value answer = Ask(method, target, body);
    const auto* success = answer.is_object() ? answer.get_object().if_contains("success") : nullptr;
    if (!success || *success != true) throw std::runtime_error(method + " " + target + " was answered " + text);
    return answer.as_object().contains("data") ? answer.at("data") : answer;
}

Visitor& Visitor::Enter(const std::string& phone) {
    // The phone is put between the quotes as it is, so it must need no escaping.
    const json::value answer = Post("/game/dev-login", R"({"phone":")" + phone + "\"}");
    token = answer.at("accessToken").as_string();
    refreshToken = answer.at("refreshToken").as_string();
    return *this;
}

struct Listener::Line {
    boost::asio::io_context context;
    beast::websocket::stream<tcp::socket> socket{context};
};

Listener::Listener(const LocalServer& server, const std::string& token) : line(new Line) {
    line->socket.next_layer().connect({boost::asio::ip::address_v4::loopback(), server.Port()});
    line->socket.set_option(beast::websocket::stream_base::decorator(
        [&](beast::websocket::request_type& request) { request.set(http::field::authorization, token); }));
    line->socket.handshake("127.0.0.1:" + std::to_string(server.Port()), "/ws/1-1");
}
Listener::~Listener() = default;

void Listener::Say(const std::string& text) {
    line->socket.write(boost::asio::buffer(text));
}

json::value Listener::Hear() {
    beast::flat_buffer buffer;
    std::optional<boost::system::error_code> failure;
    // The handler writes into locals, so it must have run before this returns. After 30 seconds
    // without a frame the socket is closed, which ends the read with an error, and run() lets the
    // handler tell it.
    line->socket.async_read(buffer, [&](const auto& error, std::size_t) { failure = error; });
    line->context.restart();
    line->context.run_for(std::chrono::seconds(30));
    if (!failure) line->socket.next_layer().close(), line->context.run();
    return *failure ? json::value("closed") : json::parse(beast::buffers_to_string(buffer.data()));
}

json::value Listener::Hear(std::string_view action) {
    // A text such as "closed" is no object and ends the search. Frames of other actions are
    // dropped on the way.
    json::value frame = Hear();
    while (frame.is_object() && frame.at("action").as_string() != action) frame = Hear();
    return frame;
}

int Listener::CloseCode() const {
    return line->socket.reason().code;
}

// Throws for a good answer, whose `message` is null.
std::string MessageCode(const json::value& answer) {
    return std::string(answer.at("message").at("messageCode").as_string());
}

}  // namespace localserver
