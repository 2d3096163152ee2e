#pragma once

#include <gtest/gtest.h>

#include <boost/asio.hpp>
#include <boost/beast.hpp>
#include <boost/json.hpp>
#include <optional>

#include "localserver/LocalServer.h"

namespace localserver {

namespace json = boost::json;

constexpr const char* Newcomer = "13800000001";
constexpr const char* Returning = "13800000003";
constexpr const char* Rich = "13800000004";

// A game at the other end of a real socket.
class Visitor {
public:
    explicit Visitor(const LocalServer& server) : port(server.Port()) {}

    json::value Ask(const std::string& method, const std::string& target, const std::string& body = "") {
        boost::beast::http::request<boost::beast::http::string_body> request(boost::beast::http::string_to_verb(method),
                                                                             target, 11);
        request.set(boost::beast::http::field::host, "127.0.0.1:" + std::to_string(port));
        if (!token.empty()) request.set(boost::beast::http::field::authorization, token);
        if (!range.empty()) request.set(boost::beast::http::field::range, range);
        request.body() = body;
        request.prepare_payload();
        if (!stream) {
            stream.emplace(context);
            stream->connect({boost::asio::ip::address_v4::loopback(), port});
        }
        boost::beast::http::response<boost::beast::http::string_body> response;
        boost::beast::flat_buffer buffer;
        boost::system::error_code failure;
        boost::beast::http::write(*stream, request, failure);
        if (!failure) boost::beast::http::read(*stream, buffer, response, failure);
        if (failure) {
            stream.reset();
            return "cut";
        }
        status = response.result_int();
        text = response.body();
        json::value answer = json::parse(text, failure);
        return failure ? json::value(text) : answer;
    }
    json::value Get(const std::string& target) { return Ask("GET", target); }
    json::value Post(const std::string& target, const std::string& body = "") { return Ask("POST", target, body); }

    // The data of an answer that must be a good one.
    json::value Data(const std::string& method, const std::string& target, const std::string& body = "") {
        const json::value answer = Ask(method, target, body);
        EXPECT_TRUE(answer.is_object() && answer.as_object().contains("success") && answer.at("success").as_bool())
            << target << text;
        return answer.as_object().contains("data") ? answer.at("data") : answer;
    }

    Visitor& Enter(const std::string& phone) {
        const json::value answer = Post("/game/dev-login", R"({"phone":")" + phone + "\"}");
        token = answer.at("accessToken").as_string();
        refreshToken = answer.at("refreshToken").as_string();
        return *this;
    }

    std::string token, refreshToken, range, text;
    unsigned status = 0;

private:
    std::uint16_t port;
    boost::asio::io_context context;
    std::optional<boost::beast::tcp_stream> stream;
};

// The push channel of a game.
class Listener {
public:
    Listener(const LocalServer& server, const std::string& token) : socket(context) {
        const std::string host = "127.0.0.1:" + std::to_string(server.Port());
        socket.next_layer().connect({boost::asio::ip::address_v4::loopback(), server.Port()});
        socket.set_option(
            boost::beast::websocket::stream_base::decorator([&](boost::beast::websocket::request_type& request) {
                request.set(boost::beast::http::field::authorization, token);
            }));
        socket.handshake(host, "/ws/1-1");
    }

    void Say(const std::string& text) { socket.write(boost::asio::buffer(text)); }

    // The next frame, or "closed".
    json::value Hear() {
        boost::beast::flat_buffer buffer;
        boost::system::error_code failure;
        socket.read(buffer, failure);
        return failure ? json::value("closed") : json::parse(boost::beast::buffers_to_string(buffer.data()));
    }

    // The next frame of that action; others are passed over.
    json::value Hear(std::string_view action) {
        json::value frame = Hear();
        while (frame.is_object() && frame.at("action").as_string() != action) frame = Hear();
        return frame;
    }

    int CloseCode() const { return socket.reason().code; }

private:
    boost::asio::io_context context;
    boost::beast::websocket::stream<boost::asio::ip::tcp::socket> socket;
};

inline std::string MessageCode(const json::value& answer) {
    return std::string(answer.at("message").at("messageCode").as_string());
}

}  // namespace localserver
