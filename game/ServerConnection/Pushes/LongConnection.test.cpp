/*
 * Plays a push server against the real LongConnectionService and checks what the game hears, how
 * long it waits between attempts and what the trace says. A test gives Channel a function that
 * acts as the server's side of one connection; Channel logs a player in and gathers reasons,
 * frames and delays from the SignalBus. The server's side runs beside the test, so the flags both
 * share are atomic and are declared before the Channel, which is destroyed first. Tests wait for
 * an event before they let seconds pass, because the socket moves in its own time and the game's
 * clock does not.
 */
#include <gtest/gtest.h>

#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "ServerConnection/Pushes/DomainEvents.h"
#include "ServerConnection/Pushes/LongConnectionService.h"
#include "ServerConnection/Pushes/LongConnectionTransport.h"
#include "ServerConnection/TestHouse.h"
#include "core/formats/Json.h"

namespace ReZazerove {
namespace {

using Connection = TestServer::Connection;
using enum LongConnectionStatus;

// The payload of a WebSocket close frame begins with the code in two bytes, high byte first, and
// the text follows. For 1001 the bytes are 3 and 233, as 3 * 256 + 233 = 1001.
std::string CloseFrame(int code, const std::string& text) {
    return std::string{static_cast<char>(code >> 8), static_cast<char>(code & 255)} + text;
}

// A player who is logged in, a push server that a test plays, and all that the game hears of it.
struct Channel : Object {
    // One fixed reply serves the HTTP requests of the house, the login among them. The address can
    // be set after the service has been built, because the service reads the profile anew at each
    // attempt. Subscribing comes after the login, so nothing of the login is recorded.
    explicit Channel(std::function<void(Connection&)> play)
        : house([](const std::string&) -> TestHouse::Reply { return {R"({"code":200})"}; }), push(std::move(play)) {
        house.session.ServerUrlEndPoint().longConnectionUrl = push.Address("ws", "/ws/1-1");
        house.Run(house.session.LoginServer());
        SignalBus::Subscribe(this, &Channel::OnStatus);
        SignalBus::Subscribe(this, &Channel::OnFrame);
        SignalBus::Subscribe(this, &Channel::OnReconnect);
    }
    // A change of status without a reason overwrites this with an empty text, but a repeated
    // status without a reason is not published. So the reason of a loss can still be read while
    // the next attempt runs as Reconnecting.
    void OnStatus(const LongConnectionStatusChangedSignal& signal) { lastReason = signal.reason; }
    void OnFrame(const LongConnectionMessageReceivedSignal& signal) { frames.push_back(signal.envelope); }
    // Keeps the delay as announced, before chance varies the real wait, so tests can compare exact
    // numbers.
    void OnReconnect(const LongConnectionReconnectScheduledSignal& signal) { delays.push_back(signal.delaySeconds); }

    bool Reaches(LongConnectionStatus status) {
        return house.RunUntil([&] { return service.Status() == status; });
    }
    // Time passes until the next attempt is under way; in one frame, so that nothing has come of it yet. The wait is by
    // chance up to half longer than announced.
    void WaitOutDelay() { house.stage.Frame(1.5 * delays.back() + 0.1); }

    // The order of these members matters: the service holds on to the session and the signer of
    // the house, so the house is built before it and destroyed after it.
    TestHouse house;
    TestServer push;
    LongConnectionService service{house.session, house.signer};
    std::string lastReason;
    std::vector<LongConnectionMessageEnvelope> frames;
    std::vector<double> delays;
};

// Keeps the connection open until the client goes.
void Hold(Connection& client) {
    // Returning from here would end the link from the server's side, which other tests do on
    // purpose.
    client.AcceptWebSocket(), client.WaitForEnd();
}

}  // namespace

TEST(LongConnection, HandsOutWhatTheServerPushes) {
    Channel channel([](Connection& client) {
        client.AcceptWebSocket();
        client.WriteFrame(
            0x81,
            R"({"Action":"MAIL_NEW","headers":{"eventId":"e1"},"data":{"mailIds":[1]},"timestamp":"5","correlationId":7})");
        client.WriteFrame(0x81,
                          R"({"action":"X","message":{"messageCode":"M","messageArgs":["a",null,7]},"success":null})");
        // None of these may reach a listener: they are no object, have no usable action, carry
        // headers, a message or a timestamp of the wrong kind, or break off in the middle.
        for (const char* unreadable :
             {"", "[]", "{}", R"({"action":" "})", R"({"action":"X","headers":[]})", R"({"action":"X","message":{}})",
              R"({"action":"X","timestamp":"soon"})", "{\"action\":\"X\",\"data\":"}) {
            client.WriteFrame(0x81, unreadable);
        }
        // A hundred nested arrays go beyond the depth of 64 that the parser allows, so this frame
        // is dropped although it is well formed.
        client.WriteFrame(0x81, R"({"action":"X","data":)" + std::string(100, '[') + std::string(100, ']') + "}");
        client.WriteFrame(0x81, R"({"action":"last"})");
        client.WaitForEnd();
    });
    SessionGeneration::Bump();
    int heard = 0;
    // The name is registered in lower case while the server sends MAIL_NEW, so this also shows
    // that case does not matter. The handler that throws is added first, since only then can it
    // keep the second from being called.
    channel.service.RegisterHandler(
        "mail_new", {&channel, [&](const LongConnectionMessageEnvelope&) { throw std::runtime_error("broken"); }});
    channel.service.RegisterHandler("mail_new", {&channel, [&](const LongConnectionMessageEnvelope&) { ++heard; }});
    LogCapture log;
    channel.service.Connect();
    // Frames are taken in the order in which they were sent, so once the last one is there the
    // unreadable ones have been dealt with too, and a count of 3 proves that they left no trace.
    channel.house.RunUntil([&] { return !channel.frames.empty() && channel.frames.back().action == "last"; });
    EXPECT_TRUE(channel.service.IsConnected());
    ASSERT_EQ(channel.frames.size(), 3u);
    EXPECT_EQ(channel.frames[0].data["mailIds"][0], Json(1));
    EXPECT_EQ(channel.frames[0].sessionGeneration, 1);
    // The server sent an object as the message; the envelope shows its code here and keeps the
    // whole in serviceMessage, with null read as an empty argument and 7 as text.
    EXPECT_EQ(channel.frames[1].message, "M");
    EXPECT_EQ(channel.frames[1].serviceMessage.messageArgs, (std::vector<std::string>{"a", "", "7"}));
    EXPECT_EQ(heard, 1) << "a handler that fails does not stop the next";
}

TEST(LongConnection, StaysCurrentWhileThePlayerStays) {
    Channel channel([](Connection& client) {
        client.AcceptWebSocket();
        // Holding the push back until a heartbeat arrives makes sure that it comes after the test
        // has raised the generation.
        client.ReadText();  // the first heartbeat
        client.WriteFrame(0x81, R"({"action":"MAIL_NEW"})");
        client.WaitForEnd();
    });
    channel.service.Connect();
    ASSERT_TRUE(channel.Reaches(Connected));
    SessionGeneration::Bump();  // as a second try at the preload does
    // The heartbeat is due 20 seconds after the link opened, so 21 seconds are enough to release
    // the push. Its envelope must carry the generation at the time of hearing, not the one at the
    // time of connecting.
    channel.house.stage.Run(21);
    ASSERT_TRUE(channel.house.RunUntil([&] { return !channel.frames.empty(); }));
    EXPECT_EQ(channel.frames[0].sessionGeneration, SessionGeneration::Current());
}

// The first two connections end without a greeting and the third holds. Suspending closes that
// good link from our side, which sets the count of failures back, so the fourth connection, which
// fails again, is followed by a wait of 2 seconds and not of 8.
TEST(LongConnection, ForgetsOldTroubleWhenItClosesAGoodLinkItself) {
    std::atomic<int> attempts = 0;
    Channel channel([&](Connection& client) {
        if (++attempts == 3) Hold(client);
    });
    channel.service.Connect();
    for (size_t failed = 1; failed <= 2; ++failed) {
        ASSERT_TRUE(channel.house.RunUntil([&] { return channel.delays.size() == failed; }));
        channel.WaitOutDelay();
    }
    ASSERT_TRUE(channel.Reaches(Connected));
    channel.house.stage.application.Suspend();
    channel.house.stage.application.Resume();
    ASSERT_TRUE(channel.house.RunUntil([&] { return channel.delays.size() == 3; }));
    EXPECT_EQ(channel.delays, (std::vector<double>{2, 4, 2}));
}

// The link opens each time but does not last, so opening alone must not reset the count. The waits
// double from 2 to 8 and then stay at the cap of 15, where doubling would give 16.
TEST(LongConnection, ComesBackMoreSlowlyToAServerThatHangsUp) {
    Channel channel([](Connection& client) {
        client.AcceptWebSocket();
        client.WriteFrame(0x88, CloseFrame(1001, "restart"));
        client.WaitForEnd();
    });
    channel.service.Connect();
    for (size_t attempt = 1; attempt <= 6; ++attempt) {
        ASSERT_TRUE(channel.house.RunUntil([&] { return channel.delays.size() == attempt; }));
        EXPECT_EQ(channel.lastReason, "restart");
        channel.WaitOutDelay();
    }
    EXPECT_EQ(channel.delays, (std::vector<double>{2, 4, 8, 15, 15, 15}));
    // The limit is read when a reconnect is scheduled. Six attempts are already counted, so the
    // seventh loss meets a limit of 3 and ends in Failed.
    channel.house.session.ServerUrlEndPoint().longConnectionMaxReconnectAttempts = 3;
    EXPECT_TRUE(channel.Reaches(Failed));
}

TEST(LongConnection, StartsAfreshAfterALinkThatHeld) {
    std::atomic<bool> cut = false;
    Channel channel([&](Connection& client) {
        client.AcceptWebSocket();
        while (!cut) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    });
    channel.service.Connect();
    ASSERT_TRUE(channel.Reaches(Connected));
    // A link counts as having held once it has lasted as long as the longest reconnect delay, 15
    // seconds here, so 16 seconds pass that mark.
    channel.house.stage.Run(16);
    cut = true;
    ASSERT_TRUE(channel.Reaches(Reconnecting));
    // The flag stays set, so the second link is cut right after its greeting. It has not held, and
    // the wait goes on from 2 to 4.
    channel.WaitOutDelay();
    channel.house.RunUntil([&] { return channel.delays.size() == 2; });
    EXPECT_EQ(channel.delays, (std::vector<double>{2, 4}));
}

// A token can be refused by a 401 before the link opens or by an AUTH_ERROR frame after it. Both
// ways must lead the next attempt to a refresh, although the token has not run out by its own
// date.
TEST(LongConnection, RenewsATokenThatTheServerRefuses) {
    for (bool inTheHandshake : {true, false}) {
        std::atomic<int> refused = 0;
        Channel channel([&](Connection& client) {
            std::string request = inTheHandshake ? client.ReadRequest() : client.AcceptWebSocket();
            if (inTheHandshake) {
                ++refused;
                return client.Answer("", "401 Unauthorized");
            }
            EXPECT_NE(request.find("\r\nUser-Agent: "), request.npos);
            // Only the refused token gets the error; a client that comes with another one is kept,
            // so reaching Connected below proves that the renewed token was really sent.
            if (request.find("Authorization: token-1\r\n") == request.npos) return client.WaitForEnd();
            ++refused;
            client.WriteFrame(0x81, R"({"action":"AUTH_ERROR","message":"over"})");
            client.WriteFrame(0x88, CloseFrame(1008, "auth"));
            client.WaitForEnd();
        });
        LogCapture log;
        NewPlatformDebugLog::SetEnabled(true);
        channel.service.Connect();
        ASSERT_TRUE(channel.house.RunUntil([&] { return channel.delays.size() == 1; }));
        // A link that never opened has no close frame to describe, hence no such line when the
        // handshake was refused.
        EXPECT_EQ(
            log.Count(Severity::Warning, "Close 帧 code=1008(PolicyViolation) reason=auth interpretation=1008 策略"),
            inTheHandshake ? 0u : 1u);
        channel.WaitOutDelay();
        // The 401 answer goes to renewed tokens as well, so in that round the test can wait for
        // the new token but not for a connection.
        channel.house.RunUntil([&] { return channel.house.session.AccessToken() != "token-1"; });
        if (!inTheHandshake) {
            EXPECT_TRUE(channel.Reaches(Connected));
        }
        EXPECT_EQ(channel.house.session.AccessToken(), "token-2");
    }
}

// Disconnect is called at four points on the way to a link and after it, and each time nothing may
// go on: no status, no connection and no frame.
TEST(LongConnection, StaysClosedOnceThePlayerHasLeft) {
    struct Moment {
        const char* name;
        std::function<void(Channel&)> reach;
    };
    const std::vector<Moment> moments = {
        {"during the token check", [](Channel& channel) { channel.house.stage.Frame(0); }},
        {"during the handshake",
         [](Channel& channel) { channel.house.RunUntil([&] { return channel.push.Connections() == 1; }); }},
        {"when connected", [](Channel& channel) { channel.Reaches(Connected); }},
        {"during the wait", [](Channel& channel) { channel.house.RunUntil([&] { return !channel.delays.empty(); }); }},
    };
    for (const Moment& moment : moments) {
        bool isCheck = &moment == &moments[0], isWait = &moment == &moments[3];
        // Only the handshake case starts with this unset. Its server accepts the socket and keeps
        // silent until after the Disconnect, so the client is surely still waiting for the
        // greeting.
        std::atomic<bool> greet = isCheck || isWait || &moment == &moments[2];
        Channel channel([&](Connection& client) {
            while (!greet) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            if (isWait) return;
            client.AcceptWebSocket();
            client.WriteFrame(0x81, R"({"action":"MAIL_NEW"})");
            client.WaitForEnd();
        });
        // With a refresh token alone there is no access token to use, so the token check has to
        // ask the server and the attempt is caught while it waits.
        if (isCheck) channel.house.session.ApplySessionState({.refreshToken = "refresh-1"});
        channel.service.Connect();
        moment.reach(channel);
        channel.service.Disconnect("SessionReset");
        EXPECT_EQ(channel.service.Status(), Closed) << moment.name;
        EXPECT_EQ(channel.lastReason, "SessionReset") << moment.name;
        size_t heard = channel.frames.size();
        greet = true;
        int connections = channel.push.Connections();
        // The condition is false when first asked and true the second time, as n goes from 2 to 1
        // to 0. Repeating this gives late answers of the sockets a chance to arrive.
        for (int i = 0; i < 100; ++i) channel.house.RunUntil([n = 2]() mutable { return --n == 0; });
        // Twenty seconds go well beyond the first reconnect delay, 3 seconds at the longest, so a
        // wait left behind would show itself as a new connection.
        channel.house.stage.Run(20);
        EXPECT_EQ(channel.service.Status(), Closed) << moment.name;
        EXPECT_EQ(channel.push.Connections(), connections) << moment.name;
        EXPECT_EQ(channel.frames.size(), heard) << moment.name;
        // Giving up the attempt must not throw away the answer to the refresh, or the session
        // would be left with the old refresh token.
        if (isCheck) EXPECT_EQ(channel.house.session.RefreshTokenValue(), "refresh-2") << "the refresh was not lost";
    }
}

TEST(LongConnection, SleepsWithThePhone) {
    Channel channel(Hold);
    Application& phone = channel.house.stage.application;
    phone.Suspend();
    phone.Resume();
    EXPECT_EQ(channel.service.Status(), Idle) << "nobody wanted it";
    channel.service.Connect();
    ASSERT_TRUE(channel.Reaches(Connected));
    LogCapture log;
    NewPlatformDebugLog::SetEnabled(true);
    phone.Suspend();
    EXPECT_EQ(log.Count(Severity::Warning, "WS 已关闭 intentional=True code=<null> reason=ApplicationPaused"), 1u);
    EXPECT_EQ(channel.service.Status(), Paused);
    // Neither a reconnect nor anything else may open a second connection while the game is
    // suspended, however long that lasts.
    channel.house.stage.Run(100);
    EXPECT_EQ(channel.push.Connections(), 1);
    phone.Resume();
    EXPECT_TRUE(channel.Reaches(Connected));
    // The player leaves while the game sleeps. Resuming must then end in Closed and not bring back
    // the link that was there before.
    phone.Suspend();
    channel.service.Disconnect();
    phone.Resume();
    EXPECT_EQ(channel.service.Status(), Closed);

    // With this setting the link outlives the pause: the status says Paused, but resuming finds
    // the same connection and needs no new one.
    channel.house.session.ServerUrlEndPoint().longConnectionDisconnectOnPause = false;
    channel.service.Connect();
    ASSERT_TRUE(channel.Reaches(Connected));
    int connections = channel.push.Connections();
    phone.Suspend();
    EXPECT_EQ(channel.service.Status(), Paused);
    phone.Resume();
    EXPECT_EQ(channel.service.Status(), Connected);
    EXPECT_EQ(channel.push.Connections(), connections);
}

TEST(LongConnection, SendsHeartbeatsAndNothingTheServerPunishes) {
    LogCapture log;
    std::atomic<int> beats = 0;
    std::atomic<bool> complain = false;
    Channel channel([&](Connection& client) {
        client.AcceptWebSocket();
        while (client.ReadText() == R"({"type":"heartbeat"})") {
            if (++beats == 2) complain = true;
            if (complain) client.WriteFrame(0x81, R"({"action":"MESSAGE_VIOLATION"})");
        }
    });
    NewPlatformDebugLog::SetEnabled(true);
    channel.service.Connect();
    ASSERT_TRUE(channel.Reaches(Connected));
    // Heartbeats run on the real clock, so stopping the game's time must not stop them.
    channel.house.stage.application.clocks.SetTimeScale(0);
    channel.house.stage.Run(19.9);
    EXPECT_EQ(beats, 0);
    // The clock now stands at 40.1 seconds, so the beats due at 20 and 40 have been sent. The
    // server complains about the second.
    channel.house.stage.Run(20.2);
    // The complaint has to be heard before more time passes, or a third beat could go out first.
    // After it the link stays silent for the next 100 seconds.
    ASSERT_TRUE(channel.house.RunUntil([&] { return !channel.frames.empty(); }));
    channel.house.stage.Run(100);
    EXPECT_EQ(beats, 2);
    EXPECT_GT(log.Count(Severity::Error, "WS ↓ MESSAGE_VIOLATION"), 0u);
}

// Who reads only the errors of the trace finds there what the server punishes, and why there is no link.
TEST(LongConnection, TracesAsErrorsWhatCostsTheLink) {
    LogCapture log;
    std::atomic<bool> complains = false, cuts = false;
    const auto waitFor = [](std::atomic<bool>& moment) {
        while (!moment) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    };
    Channel channel([&](Connection& client) {
        client.AcceptWebSocket();
        waitFor(complains);
        for (const char* action : {"CLIENT_MESSAGE_WARNING", "CLIENT_MESSAGE_REJECTED", "AUTH_ERROR"})
            client.WriteFrame(0x81, std::string(R"({"action":")") + action + "\"}");
        waitFor(cuts);
    });
    NewPlatformDebugLog::SetEnabled(true);
    channel.service.Connect();
    ASSERT_TRUE(channel.Reaches(Connected));
    // The text alone has 1024 bytes, so with the JSON around it the frame exceeds the limit.
    channel.service.Send({.action = std::string(1024, 'x')});
    // One more than the 20 frames that the trace names as the limit.
    for (int i = 0; i < 21; ++i) channel.service.Send({.action = "x"});
    complains = true;
    ASSERT_TRUE(channel.house.RunUntil([&] { return channel.frames.size() == 3; }));
    cuts = true;
    ASSERT_TRUE(channel.Reaches(Reconnecting));
    // Without a session the token check cannot succeed, so this Connect ends in the error about
    // the missing token and schedules the second delay.
    channel.house.session.ClearSession();
    channel.service.Connect();
    ASSERT_TRUE(channel.house.RunUntil([&] { return channel.delays.size() == 2; }));

    // The arrow belongs to the search text: the line about the missing token also names AUTH_ERROR
    // and would otherwise be counted with it.
    for (const char* line : {"服务端上限 1024 字节", "达到服务端限流上限 20 条", "WS ↓ CLIENT_MESSAGE_REJECTED",
                             "WS ↓ AUTH_ERROR", "WS 接收异常", "仍无有效 token"})
        EXPECT_EQ(log.Count(Severity::Error, line), 1u) << line;
    EXPECT_EQ(log.Count(Severity::Warning, "WS ↓ CLIENT_MESSAGE_WARNING"), 1u);
}

// The first connection breaks off without a close frame, the second fails before its greeting and
// the third holds, so one run passes through both kinds of trouble.
TEST(LongConnection, TracesEachTroubleInTheOrderInWhichItIsHeard) {
    std::atomic<int> connections = 0;
    Channel channel([&](Connection& client) {
        if (++connections == 2) return;
        client.AcceptWebSocket();
        if (connections == 1)
            client.WriteFrame(0x81, R"({"action":"CLIENT_MESSAGE_WARNING"})");
        else
            client.WaitForEnd();
    });
    LogCapture log;
    NewPlatformDebugLog::SetEnabled(true);
    // Writing a line to the same log when a signal is heard puts signals and trace into one
    // sequence, whose order can then be compared.
    const auto note = [&](auto signal, const char* line) {
        SignalBus::Subscribe<decltype(signal)>({&channel, [line](const auto&) { Log::Info("{}", line); }});
    };
    note(LongConnectionControlFrameSignal(), "a word of the server");
    note(LongConnectionErrorSignal(), "an error");
    note(LongConnectionReconnectScheduledSignal(), "a wait");
    channel.service.Connect();
    ASSERT_TRUE(channel.house.RunUntil([&] { return channel.delays.size() == 1; }));
    EXPECT_EQ(channel.lastReason.find("长连接接收失败"), std::string::npos) << "it is the error's, not the reason's";
    channel.WaitOutDelay();
    ASSERT_TRUE(channel.house.RunUntil([&] { return channel.delays.size() == 2; }));

    const std::vector<LogCapture::Line> lines = log.Lines();
    auto line = lines.begin();
    for (const char* next :
         {"a word of the server", "WS ↓ CLIENT_MESSAGE_WARNING（上行违规警告）message=<null> data=｜对照上一条",
          "WS 接收异常", "WS transport 错误: 长连接接收失败: ", "an error", "WS 已关闭 intentional=False", "a wait",
          "WS 调度重连 attempt=1", "WS transport 错误: WebSocket 连接失败", "an error",
          "WS transport.Connect 返回后仍未连接成功", "a wait", "WS 调度重连 attempt=2"}) {
        // Each search starts at the line found last, so other lines may lie between but the order
        // must hold.
        line = std::ranges::find_if(line, lines.end(),
                                    [&](const auto& each) { return each.text.find(next) != each.text.npos; });
        ASSERT_NE(line, lines.end()) << next;
    }

    channel.WaitOutDelay();
    ASSERT_TRUE(channel.Reaches(Connected));
    // Clearing the log leaves only what quitting itself writes.
    log.Clear();
    channel.house.stage.application.quit();
    EXPECT_EQ(channel.lastReason, "Disposed");
    EXPECT_EQ(log.Count(Severity::Warning, "WS"), 0u) << "who quits has no trouble";
}

TEST(LongConnection, FindsItsAddressAndSaysWhenItIsNone) {
    Channel channel(Hold);
    NewPlatformDebugLog::SetEnabled(true);
    LogCapture log;
    ServerURLProfileSO& profile = channel.house.session.ServerUrlEndPoint();
    profile.longConnectionUrl = "";
    // The scheme follows that of the HTTP address, and port and query are kept. A path is replaced
    // only if one is configured, and an address without a host gives none.
    for (auto [http, path, expected] : std::vector<std::array<const char*, 3>>{
             {"https://game.example.com:8443/x?a=1", "/ws/1-1", "wss://game.example.com:8443/ws/1-1?a=1"},
             {"http://127.0.0.1:80", "", "ws://127.0.0.1:80/"},
             {"/relative", "/ws", ""}}) {
        profile.httpUrl = http;
        profile.longConnectionPath = path;
        EXPECT_EQ(channel.service.EffectiveConnectUrl(), expected);
    }
    channel.service.Connect();
    // No frame has to pass first: the attempt runs at once up to its first wait, and without an
    // address it ends before that.
    EXPECT_EQ(channel.service.Status(), Failed);
    EXPECT_EQ(channel.lastReason, "未配置长连接地址");
    EXPECT_EQ(log.Count(Severity::Error, "未配置可用的长连接地址"), 1u);

    // An address that is set but cannot be parsed is treated as a failed attempt and tried again,
    // unlike a missing one, which ends in Failed.
    profile.longConnectionUrl = "no address";
    channel.service.Connect();
    ASSERT_TRUE(channel.Reaches(Reconnecting));
    EXPECT_EQ(channel.lastReason, "无效的长连接地址: no address");
}

TEST(LongConnection, WithoutWebSocketsEveryAttemptFailsAndSaysWhy) {
    Channel channel(Hold);
    LongConnectionService service(channel.house.session, channel.house.signer,
                                  std::make_shared<UnsupportedLongConnectionTransport>());
    service.Connect();
    // Reaches would watch the channel's own service, which nobody has told to connect. The reasons
    // do arrive in the channel, since the signals come over the common bus.
    ASSERT_TRUE(channel.house.RunUntil([&] { return service.Status() == Reconnecting; }));
    EXPECT_EQ(channel.lastReason, "WebSocket 连接失败: 当前平台未配置可用的长连接 transport");
    EXPECT_FALSE(service.IsConnected());
}

}  // namespace ReZazerove
