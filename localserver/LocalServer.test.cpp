#include "localserver/LocalServer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <boost/asio.hpp>
#include <boost/beast.hpp>
#include <boost/json.hpp>
#include <fstream>
#include <thread>

namespace localserver {
namespace {

namespace json = boost::json;
namespace http = boost::beast::http;
using boost::asio::ip::tcp;
using testing::HasSubstr;

const char* const Returning = "13800000003";

// A game at the other end of a real socket.
class Visitor {
public:
    explicit Visitor(const LocalServer& server) : port(server.Port()) {}

    json::value Ask(const std::string& method, const std::string& target, const std::string& body = "") {
        http::request<http::string_body> request(http::string_to_verb(method), target, 11);
        request.set(http::field::host, "127.0.0.1:" + std::to_string(port));
        if (!token.empty()) request.set(http::field::authorization, token);
        request.body() = body;
        request.prepare_payload();
        if (!stream) {
            stream.emplace(context);
            stream->connect({boost::asio::ip::address_v4::loopback(), port});
        }
        http::response<http::string_body> response;
        boost::beast::flat_buffer buffer;
        boost::system::error_code failure;
        http::write(*stream, request, failure);
        if (!failure) http::read(*stream, buffer, response, failure);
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

    std::string token, refreshToken, text;
    unsigned status = 0;

private:
    std::uint16_t port;
    boost::asio::io_context context;
    std::optional<boost::beast::tcp_stream> stream;
};

std::string MessageCode(const json::value& answer) {
    return std::string(answer.at("message").at("messageCode").as_string());
}

TEST(Login, WaitsForItsOwnerAndEndsInTokensThatRenew) {
    LocalServer server({});
    server.Start();
    Visitor game(server), owner(server);
    const json::value login = game.Post("/game/login", R"({"application":"KESTRO","phone":"13800000003"})");
    const std::string id(login.at("sessionId").as_string()), status = "/game/login/status/" + id;
    EXPECT_FALSE(game.Get(status).as_object().contains("accessToken"));
    owner.Get("/approve");
    EXPECT_THAT(owner.text, HasSubstr(id));
    owner.Post("/approve/" + id, R"({"approved":true})");
    const json::value approved = game.Get(status);
    EXPECT_EQ(approved.at("nickname"), "周以安");

    game.token = approved.at("accessToken").as_string();
    EXPECT_EQ(game.Data("GET", "/game/user/profile").at("phone"), Returning);
    server.ExpireTokens();
    EXPECT_EQ(MessageCode(game.Get("/game/user/profile")), "AuthMessages.LOGIN_EXPIRED");
    EXPECT_EQ(game.status, 401u);

    const std::string refresh = json::serialize(json::object{{"refreshToken", approved.at("refreshToken")}});
    game.token = game.Post("/game/refresh", refresh).at("accessToken").as_string();
    EXPECT_EQ(game.Data("GET", "/game/user/profile").at("phone"), Returning);
    game.Post("/game/refresh", refresh);
    EXPECT_EQ(game.status, 401u) << "a refresh token works once";
    game.Post("/game/logout");
    game.Get("/game/user/profile");
    EXPECT_EQ(game.status, 401u);
}

TEST(Login, RefusesWhoMayNotComeIn) {
    LocalServer server({.approveLogins = true});
    server.Start();
    Visitor game(server);
    const auto login = [&](const char* phone) {
        return game.Post("/game/login", std::string(R"({"application":"KESTRO","phone":")") + phone + "\"}");
    };
    EXPECT_EQ(MessageCode(login("10086")), "AuthMessages.THIRD_PARTY_PUSH_LOGIN_USER_NOT_FOUND");
    login("13800000006");
    EXPECT_EQ(game.status, 403u);
    const std::string never(login("13800000005").at("sessionId").as_string());
    EXPECT_EQ(game.Get("/game/login/status/" + never).at("status"), "waiting");
    server.MoveClock(std::chrono::hours(1));
    EXPECT_EQ(MessageCode(game.Get("/game/login/status/" + never)), "AuthMessages.LOGIN_EXPIRED");
}

}  // namespace
}  // namespace localserver
