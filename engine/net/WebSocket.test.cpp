/*
 * Plays a WebSocket client against servers on this machine that follow a script. Each test hands a
 * TestServer a function for the server's side, opens a socket through a WebSocketClient and takes
 * the events one by one with Await. The function runs on the server's thread, so what it tells the
 * test travels through atomics and promises. These are declared before the server, which joins its
 * threads when it is destroyed, and so they outlive their last use.
 */
#include "net/WebSocket.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <future>
#include <thread>

#include "core/Changes.h"
#include "net/Names.test.h"
#include "nettesting/TestServer.h"
#include "testing/Waiting.h"

namespace engine {
namespace {

// Stands before that of "localhost", and lets whoever comes wait for ever: the system holds no more callers.
class SilentAddress {
public:
    // The first socket listens and the other three call it. On Linux a backlog of 0 still holds
    // one finished connection, and nobody here accepts it, so the queue stays full. Further
    // callers are then dropped without a refusal.
    explicit SilentAddress(std::uint16_t port) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK + 1);
        address.sin_port = htons(port);
        for (int& socket : sockets) {
            // Without SOCK_NONBLOCK the constructor would hang in the first connect that finds the
            // queue full.
            socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
            if (&socket == sockets) {
                EXPECT_EQ(::bind(socket, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
                EXPECT_EQ(::listen(socket, 0), 0);
            } else {
                ::connect(socket, reinterpret_cast<sockaddr*>(&address), sizeof address);
            }
        }
        addressBefore = "127.0.0.2";
    }
    ~SilentAddress() {
        // The name goes back to normal before the sockets close. The variable lives outside this
        // object, so two of these at one time would overwrite each other's address.
        addressBefore.clear();
        for (const int socket : sockets) ::close(socket);
    }
    SilentAddress(const SilentAddress&) = delete;

private:
    int sockets[4] = {};
};

using Connection = TestServer::Connection;
using Heard = WebSocketEvent::Kind;
using Reason = WebSocketEvent::Reason;

// Polls Next() until it yields an event. When none comes in time the test is marked as failed, and
// the default event lets the caller go on comparing instead of reading an empty optional.
WebSocketEvent Await(WebSocket& socket) {
    std::optional<WebSocketEvent> event;
    EXPECT_TRUE(StepUntil([&] { return event.has_value(); }, [&] { event = socket.Next(); })) << "nothing happened";
    return event.value_or(WebSocketEvent());
}

// Builds the payload alone; WriteFrame adds the frame header. The code goes first, high byte
// before low: 1008 is 0x03F0, so the bytes are 3 and 240.
std::string CloseFrame(int code, const std::string& text) {
    return std::string{static_cast<char>(code >> 8), static_cast<char>(code & 255)} + text;
}

}  // namespace

TEST(WebSocket, LetsASenderWaitWhileNobodyTakesItsTexts) {
    constexpr int Count = 200;  // far more than the system's buffers hold
    const std::string text(500'000, 'x');
    std::atomic<int> sent = 0;
    TestServer server([&](Connection& client) {
        client.AcceptWebSocket();
        // WriteFrame blocks once the buffers on the way are full, and `sent` grows only after it
        // returns. So the count stands still when the client stops taking data.
        for (; sent < Count; ++sent) client.WriteFrame(0x81, text);
        client.WaitForEnd();
    });
    WebSocketClient client;
    auto socket = client.Open({.url = server.Address("ws", "/")});
    EXPECT_EQ(Await(*socket).kind, Heard::Opened);
    // Waits until the count has stopped moving between two looks 200 ms apart. Starting from -1,
    // which no count equals, makes the first look a change even if nothing was sent yet.
    for (int before = -1; Changes(before, sent);) std::this_thread::sleep_for(std::chrono::milliseconds(200));
    EXPECT_LT(sent, Count);
    // Taking the texts lets the server go on, so all 200 must still arrive whole. ASSERT stops at
    // the first missing one; otherwise each of the rest would wait out its own time limit.
    for (int i = 0; i < Count; ++i) ASSERT_EQ(Await(*socket).text.size(), text.size());
}

TEST(WebSocket, CarriesWholeTextsBothWays) {
    std::string large(100'000, 'x');
    std::promise<std::string> handshake, received;
    TestServer server([&](Connection& client) {
        handshake.set_value(client.AcceptWebSocket("Sec-WebSocket-Protocol: town\r\n"));
        // A text in three frames: 0x01 begins it, 0x00 goes on and 0x80 ends it with no bytes of
        // its own. The client must report it as one event, whereas the three binary pieces after
        // it are expected as three.
        client.WriteFrame(0x01, large);
        client.WriteFrame(0x00, "小");
        client.WriteFrame(0x80, "");
        client.WriteFrame(0x02, "a");
        client.WriteFrame(0x00, "b");
        client.WriteFrame(0x80, "c");
        // A statement of its own, because C++ does not fix which operand of + is evaluated first,
        // and the two texts could be joined the wrong way round.
        std::string first = client.ReadText();
        received.set_value(first + client.ReadText());
        client.WriteFrame(0x88, CloseFrame(1008, "token"));
        client.WaitForEnd();
    });
    WebSocketClient client;
    // The %2F has to reach the server as it stands; a client that decoded the address on the way
    // would send a different request line.
    auto socket = client.Open({.url = server.Address("ws", "/ws/1-1?a=%2F"),
                               .subProtocol = "town",
                               .headers = {{"Authorization", "secret"}}});
    EXPECT_EQ(Await(*socket).kind, Heard::Opened);
    EXPECT_TRUE(socket->IsOpen());
    std::string request = handshake.get_future().get();
    EXPECT_TRUE(request.starts_with("GET /ws/1-1?a=%2F HTTP/1.1\r\n"));
    EXPECT_NE(request.find("Authorization: secret\r\n"), request.npos);
    EXPECT_NE(request.find("Sec-WebSocket-Protocol: town\r\n"), request.npos);

    EXPECT_EQ(Await(*socket).text, large + "小");
    for (int piece = 0; piece < 3; ++piece) EXPECT_EQ(Await(*socket).kind, Heard::Binary);
    socket->SendText("{\"type\":");
    socket->SendText("\"heartbeat\"}");
    EXPECT_EQ(received.get_future().get(), "{\"type\":\"heartbeat\"}");

    WebSocketEvent end = Await(*socket);
    EXPECT_EQ(end.kind, Heard::Closed);
    EXPECT_EQ(end.reason, Reason::ServerClosed);
    EXPECT_EQ(end.closeCode, 1008);
    EXPECT_EQ(end.text, "token");
    EXPECT_FALSE(socket->IsOpen());
}

// Runs all cases through one client, so a bad end in one must not spoil the next. Each case gets a
// server and a socket of its own, and expects one Closed event with nothing after it.
TEST(WebSocket, EndsOnceWhateverGoesWrong) {
    struct Case {
        const char* name;
        std::function<void(Connection&)> play;
        // Whether an Opened event has to come before the end.
        bool opens;
        Reason reason;
        std::string text;  // part of it
        // Short only where they are meant to run out: a busy machine may take long over anything.
        double connectSeconds = 60, silentSeconds = 60;
    };
    // A function that returns cuts its connection, which is all that "cuts" does. In "cuts a
    // frame" the length byte 0x7F promises eight more bytes of length, but two come. "\xFF" can't
    // occur in UTF-8, so it is no valid text.
    const std::vector<Case> cases = {
        {"never answers", [](Connection& client) { client.WaitForEnd(); }, false, Reason::TimedOut, "", 0.3},
        {"refuses the token", [](Connection& client) { client.ReadRequest(), client.Answer("", "401 No"); }, false,
         Reason::Failed, "401"},
        {"is no web socket", [](Connection& client) { client.Write("hello\r\n\r\n"); }, false, Reason::Failed, ""},
        {"closes in the handshake", [](Connection& client) { client.ReadUntil("\r\n"); }, false, Reason::Failed, ""},
        {"cuts", [](Connection& client) { client.AcceptWebSocket(); }, true, Reason::Failed, ""},
        {"cuts a frame", [](Connection& client) { client.AcceptWebSocket(), client.Write("\x81\x7Fxx"); }, true,
         Reason::Failed, ""},
        {"sends too much",
         [](Connection& client) {
             // 2000 bytes against the limit of 1000 set below. The ReadFrame keeps the server on
             // the line until the client reacts; without it the server's own hanging up could be
             // what ends the connection.
             client.AcceptWebSocket(), client.WriteFrame(0x81, std::string(2000, 'x')), client.ReadFrame();
         },
         true, Reason::Failed, ""},
        {"sends no text",
         [](Connection& client) { client.AcceptWebSocket(), client.WriteFrame(0x81, "\xFF"), client.ReadFrame(); },
         true, Reason::Failed, ""},
        {"goes silent", [](Connection& client) { client.AcceptWebSocket(), client.WaitForEnd(); }, true, Reason::Failed,
         "", 60, 0.3},
        {"closes at once, without a code",
         [](Connection& client) { client.AcceptWebSocket(), client.WriteFrame(0x88, ""), client.WaitForEnd(); }, true,
         Reason::ServerClosed, ""},
    };
    WebSocketClient client;
    for (const Case& each : cases) {
        TestServer server(each.play);
        auto socket = client.Open({.url = server.Address("ws"),
                                   .connectSeconds = each.connectSeconds,
                                   .silentSeconds = each.silentSeconds,
                                   .maxMessageBytes = 1000});
        if (each.opens) {
            EXPECT_EQ(Await(*socket).kind, Heard::Opened) << each.name;
        }
        WebSocketEvent end = Await(*socket);
        EXPECT_EQ(end.kind, Heard::Closed) << each.name;
        EXPECT_EQ(end.reason, each.reason) << each.name << ": " << end.text;
        EXPECT_NE(end.text.find(each.text), end.text.npos) << each.name << ": " << end.text;
        // 1005 is the standard's number for a close frame that carries no code. The other ends
        // come without a close frame, so they must not show any code.
        EXPECT_EQ(end.closeCode, each.reason == Reason::ServerClosed ? std::optional<int>(1005) : std::nullopt)
            << each.name;
        EXPECT_EQ(end.httpStatus, each.text == "401" ? 401 : 0) << each.name;
        EXPECT_FALSE(socket->Next()) << each.name;
    }
}

TEST(WebSocket, EndsTheConnectionWithTheObject) {
    std::atomic<int> ended = 0;
    TestServer server([&](Connection& client) {
        client.AcceptWebSocket();
        client.WaitForEnd();
        ++ended;
    });
    WebSocketClient client;
    auto socket = client.Open({.url = server.Address("ws")});
    EXPECT_EQ(Await(*socket).kind, Heard::Opened);
    socket.reset();
    // The server notices the end on its own thread, so this gives it 10000 steps of 1 ms, about
    // ten seconds, before the check.
    for (int i = 0; i < 10000 && ended == 0; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(ended, 1);
    // Nothing is compared here: the loop passes if dropping a socket right after Open, before its
    // Opened event, neither crashes nor hangs.
    for (int i = 0; i < 50; ++i) client.Open({.url = server.Address("ws")}).reset();  // in the middle of connecting
}

TEST(WebSocket, ChecksWhomItSpeaksTo) {
    std::string certificate = ::testing::TempDir() + "websocket-certificate.pem";
    TestServer server(
        [](Connection& client) { client.AcceptWebSocket(), client.WriteFrame(0x81, "safe"), client.WaitForEnd(); },
        certificate);
    // This client was not told of the certificate, so it must refuse the server. The temporary
    // client lives until the end of the whole expression, and thus through Await.
    EXPECT_EQ(Await(*WebSocketClient().Open({.url = server.Address("wss")})).kind, Heard::Closed);
    WebSocketClient trusting(certificate);
    auto socket = trusting.Open({.url = server.Address("wss")});
    EXPECT_EQ(Await(*socket).kind, Heard::Opened);
    EXPECT_EQ(Await(*socket).text, "safe");
    std::string otherHost = "wss://localhost:" + std::to_string(server.Port());
    EXPECT_EQ(Await(*trusting.Open({.url = otherHost})).kind, Heard::Closed);
    for (const char* address : {"ws://example.com", "http://127.0.0.1", "game", ""}) {
        EXPECT_EQ(Await(*trusting.Open({.url = address})).text, "the address is not allowed") << address;
    }
    std::remove(certificate.c_str());
}

// As where IPv6 leads nowhere: the first address of the name takes no connection and refuses none.
TEST(WebSocket, FindsTheAddressThatAnswers) {
    TestServer server([](Connection& client) {
        client.AcceptWebSocket();
        client.WaitForEnd();
    });
    const SilentAddress silent(server.Port());
    WebSocketClient client;
    auto socket = client.Open({.url = "ws://localhost:" + std::to_string(server.Port()) + "/"});
    EXPECT_EQ(Await(*socket).kind, Heard::Opened);
}

TEST(WebSocket, GivesUpAConnectionWithoutASignOfLife) {
    // In the first run the client asks and gets its pong, so the connection must last. In the
    // second it asks and hears nothing; in the third it sends a text and hears nothing. Both of
    // these must be given up.
    for (const auto& [lives, isSpokenTo] : {std::pair(true, false), {false, false}, {false, true}}) {
        TestServer server([&](Connection& client) {
            client.AcceptWebSocket();
            std::uint8_t type = 0;
            std::string ping = client.ReadFrame(&type);
            // After SendText the first frame is "hello" itself, so the ping can be the second at
            // the earliest.
            if (isSpokenTo) ping = client.ReadFrame(&type);
            // A pong has to carry the payload of its ping. The type decides, since an empty
            // payload may also mean that the client has gone.
            if (lives && type == 0x89) client.WriteFrame(0x8A, ping);
            client.WaitForEnd();
        });
        WebSocketClient client;
        auto socket = client.Open({.url = server.Address("ws", "/")});
        EXPECT_EQ(Await(*socket).kind, Heard::Opened);
        isSpokenTo ? socket->SendText("hello") : client.AskForSignsOfLife();
        std::this_thread::sleep_for(std::chrono::milliseconds(10500));
        EXPECT_EQ(socket->IsOpen(), lives);
    }
}

}  // namespace engine
