/*
 * Checks what becomes of an answer, from the raw body to error code, message and fate, and also
 * the signing of requests, the server's clock and the masking of addresses. Some tests hand a
 * made-up HttpAnswer to JudgeAnswer by way of Judge; others send through HTTPManager to a
 * TestHouse, whose function gets the request's text and returns the reply. Expected timestamps
 * rest on the phone's clock standing at 1767225600 seconds. A change to the rules of judgement in
 * HTTPManager.cpp should show first in the big table of cases.
 */
#include <gtest/gtest.h>

#include <unistd.h>

#include <filesystem>

#include "ReZazerove/EventCenter.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "ServerConnection/Requests/ServerClock.h"
#include "ServerConnection/TestHouse.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "nettesting/TestWebServer.h"

namespace ReZazerove {
namespace {

// Takes an answer the way a caller would: JudgeAnswer decides, and the context hears of either the
// error or the success. `read` is content with a missing or null "data" and wants a whole number
// otherwise, which lets the table provoke a failure to read with "no number".
ServerRequestContext Judge(const HttpAnswer& answer) {
    ServerRequestContext context;
    HttpCall call{.read = [](const Json& body, std::string& error) {
        int32_t data = 0;
        return !body["data"].HasValue() || ReadJson(body["data"], data, error);
    }};
    if (auto error = JudgeAnswer(answer, call).error)
        context.HandleError(*error);
    else
        context.Succeed();
    return context;
}

}  // namespace

// Whether an event id is used again hangs on this table, and so whether a player pays twice.
TEST(Outcome, IsDefiniteOnlyWhenTheServerHasSaidSo) {
    using enum HttpOutcome;
    using enum Fate;
    using Code = ServerErrorCode;
    // Outcome, status and body make up the answer; the rest is what the context must say about it.
    // Code and fate are separate findings: a 401 with a web page is BadToken by its status, yet
    // Unknown because nothing readable came with it.
    struct Case {
        HttpOutcome outcome;
        int status;
        std::string body;
        ServerErrorCode code;
        std::string message;  // part of it
        Fate fate;
    };
    // The first rows show how much is forgiven: "200" as text and 200.9 both pass for 200, and a
    // success of 0 is no refusal, while "FALSE" as text is one. Code 500 appears twice with
    // success false, and the messageCode alone moves it from Unknown to Refused. The 503 with a
    // "detail" list shows that trouble outweighs rejected parameters.
    const std::vector<Case> cases = {
        {Success, 200, R"({"code":200})", Code::Success, "Success", Done},
        {Success, 200, R"({"code":"200","success":"TRUE","data":5})", Code::Success, "Success", Done},
        {Success, 200, R"({"code":200.9,"success":0})", Code::Success, "Success", Done},
        // Refused.
        {Success, 200, R"({"code":200,"success":"FALSE"})", Code::Failure, "success=false，HTTP 200", Refused},
        {Success, 200, R"({"success":false})", Code::Failure, "success=false", Refused},
        {Success, 200, R"({"code":5001})", Code::Failure, "code=5001", Refused},
        {Success, 200, R"({"code":4003,"message":{"messageCode":"X.Y"}})", Code::Failure, "X.Y", Refused},
        {Success, 200, R"({"code":403})", Code::Banned, "code=403", Refused},
        {Success, 200, R"({"code":401})", Code::BadToken, "code=401", Refused},
        {StatusError, 404, R"({"code":404})", Code::Failure, "code=404", Refused},
        {StatusError, 422, R"({"detail":[{"loc":["body","phone"],"message":{"messageCode":"X"}}]})",
         Code::ValidationError, "参数校验失败：body.phone（X）", Refused},
        {StatusError, 400, R"({"detail":[]})", Code::ValidationError, "HTTP 400", Refused},
        {Success, 200, R"({"detail":[]})", Code::ValidationError, "无 code/message", Refused},
        {Success, 200, R"({"code":500,"success":false,"message":{"messageCode":"X.Y"}})", Code::Failure, "X.Y",
         Refused},
        // It may have acted.
        {Success, 200, R"({"code":500,"success":false})", Code::NetworkError, "code=500", Unknown},
        {Success, 200, R"({"data":{}})", Code::NetworkError, "无 code/message", Unknown},
        {Success, 200, "{}", Code::NetworkError, "无 code/message", Unknown},
        {StatusError, 503, R"({"detail":[]})", Code::NetworkError, "HTTP 503", Unknown},
        {StatusError, 502, R"({"code":403})", Code::NetworkError, "code=403", Unknown},
        {Success, 200, "", Code::NetworkError, "响应内容为空", Unknown},
        {Success, 200, "null", Code::NetworkError, "空对象", Unknown},
        {Success, 200, R"({"code":200,"data":)", Code::NetworkError, "JSON", Unknown},
        {Success, 200, R"({"code":200,"data":"no number"})", Code::NetworkError, "响应反序列化失败", Unknown},
        {Success, 302, "<html>", Code::NetworkError, "JSON", Unknown},
        {StatusError, 500, R"({"code":500,"success":false})", Code::NetworkError, "code=500", Unknown},
        {StatusError, 401, "<html>", Code::BadToken, "网络", Unknown},  // of a gateway
        {StatusError, 403, "<html>", Code::Banned, "网络", Unknown},
        {StatusError, 502, "<html>", Code::NetworkError, "网络", Unknown},
        {StatusError, 404, "<html>", Code::NetworkError, "网络", Unknown},
        {StatusError, 408, "", Code::Timeout, "网络", Unknown},
        {StatusError, 408, R"({"code":408,"success":false,"message":{"messageCode":"X.Y"}})", Code::Timeout, "X.Y",
         Unknown},
        {Success, 200, R"({"code":408})", Code::Timeout, "code=408", Unknown},
        {BrokenBody, 200, R"({"code":200})", Code::NetworkError, "网络", Unknown},
        {NoConnection, 0, "", Code::NetworkError, "网络", Unknown},
        // It cannot have.
        {StatusError, 429, R"({"code":429,"message":{"messageCode":"X.Y"}})", Code::NetworkError, "X.Y", NotSent},
        {StatusError, 429, "<html>", Code::NetworkError, "网络", NotSent},
        {NoConnection, 0, "", Code::NetworkError, "网络", NotSent},
    };
    Stage stage;
    for (const Case& each : cases) {
        // False only for a row with status 0 and fate NotSent, which tells the two NoConnection
        // rows apart. The 429 rows start out as sent, so their NotSent has to come from the
        // judgement itself.
        const bool wasSent = each.status != 0 || each.fate != NotSent;
        const ServerRequestContext context =
            Judge({.outcome = each.outcome, .status = each.status, .body = each.body, .wasSent = wasSent});
        // Names are compared instead of values so that a failure prints words; status and body
        // tell which row it was.
        EXPECT_EQ(EnumName(context.errorCode), EnumName(each.code)) << each.status << " " << each.body;
        EXPECT_NE(context.errorMessage.find(each.message), std::string::npos) << context.errorMessage;
        EXPECT_EQ(EnumName(context.fate), EnumName(each.fate)) << each.status << " " << each.body;
    }
}

TEST(Outcome, IsTracedAsAnErrorWhenTheAnswerCannotBeUsed) {
    // A reply is a body and a status line. With both empty no HTTP answer arrives, which is an
    // error; with an empty body alone it is a 200 without content, which is a warning, like a
    // plain refusal.
    const std::pair<TestHouse::Reply, Severity> cases[] = {
        {{"", ""}, Severity::Error},
        {{"<html>", "502 Bad Gateway"}, Severity::Error},
        {{R"({"code":)"}, Severity::Error},
        {{"null"}, Severity::Error},
        {{R"({"code":200,"data":"no number"})"}, Severity::Error},
        {{""}, Severity::Warning},
        {{R"({"code":5001})"}, Severity::Warning},
    };
    for (const auto& [reply, severity] : cases) {
        TestHouse house([&](const std::string&) { return reply; });
        // Has to come before the request, since SendRequest draws a number only while the trace is
        // on. "#1" is expected in every round, so the numbering has to start anew for each.
        NewPlatformDebugLog::SetEnabled(true);
        LogCapture log;
        // Matters only to the row with "no number". The others are decided before `read` would be
        // asked.
        const auto read = [](const Json& body, std::string& error) {
            int32_t data = 0;
            return ReadJson(body["data"], data, error);
        };
        house.Run(house.http.SendRequest(
            {.method = "GET", .baseUrl = house.session.BaseUrl(), .endpoint = "/game/x", .read = read}));
        EXPECT_EQ(log.Count(severity, "#1 ← "), 1u) << reply.status << " " << reply.body;
    }
}

// A player reads the same of each of them.
TEST(Outcome, IsLoggedWithItsReasonWhenItIsTheNetworks) {
    // The braces stand for the port, known only once the house is up. The first row gives its
    // reason from answer.error. In the second that is empty, so the verdict's message is logged.
    // The third ends after the colon, as any reason will do there.
    const std::pair<TestHouse::Reply, std::string> cases[] = {
        {{"<html>", "502 Bad Gateway"}, "GET http://127.0.0.1:{}/game/x 502: HTTP/1.1 502 Bad Gateway"},
        {{"<html>"}, "GET http://127.0.0.1:{}/game/x 200: 响应 JSON 解析失败"},
        {{"", ""}, "GET http://127.0.0.1:{}/game/x 0: "},
    };
    for (const auto& [reply, line] : cases) {
        TestHouse house([&](const std::string&) { return reply; });
        LogCapture log;
        house.Run(house.http.SendRequest({.baseUrl = house.session.BaseUrl(), .endpoint = "/game/x"}));
        const int port = Url::Parse(house.session.BaseUrl())->port;
        // The pattern comes from the table at run time, and fmt checks patterns during compilation
        // unless told otherwise by fmt::runtime.
        EXPECT_EQ(log.Count(Severity::Warning, "[HTTP] " + fmt::format(fmt::runtime(line), port)), 1u) << line;
        EXPECT_NE(house.Requests()[0].find("\r\nUser-Agent: "), std::string::npos) << "there are firewalls";
    }
}

TEST(Outcome, OfOlderServersHangsOnTheCodeAlone) {
    Stage stage;
    const HttpAnswer answer{.outcome = HttpOutcome::Success, .status = 200, .body = R"({"code":200,"success":false})"};
    EXPECT_FALSE(Judge(answer).IsSuccess());
    // The same answer is judged twice, and only the setting differs. Envelope::IsOk asks for it on
    // each call, so the change takes effect at once.
    ApiEnvelopeCodec::SetStrictSuccess(false);
    EXPECT_TRUE(Judge(answer).IsSuccess());
}

TEST(Outcome, CarriesWhatTheRefusalSays) {
    Stage stage;
    // Reads the third argument with at(2), which throws if there are fewer. The null in the list
    // below must therefore keep its place as an empty text; if it were dropped, "x" would move to
    // the second place.
    SetMessageRenderer(
        [](const ServiceMessage& message) { return message.messageCode + " " + message.messageArgs.at(2); });
    // The header is written in small letters and is still found as X-Trace-Id. As there is no
    // X-Request-Id, the second name in the list of trace headers is the one that counts.
    ServerRequestContext context = Judge({.outcome = HttpOutcome::StatusError,
                                          .status = 400,
                                          .headers = {{"x-trace-id", "t7"}},
                                          .body = R"({"code":4001,"success":false,"data":{"required":3},)"
                                                  R"("message":{"messageCode":"Need","messageArgs":[null,5,"x"]}})"});
    EXPECT_EQ(context.errorMessage, "Need x");
    EXPECT_EQ(context.serviceMessage.messageArgs, (std::vector<std::string>{"", "5", "x"}));
    EXPECT_EQ(context.errorPayload["required"], Json(3));
    EXPECT_EQ(context.bizCode, 4001);
    EXPECT_TRUE(context.bizRejected);
    EXPECT_EQ(context.traceId, "t7");
}

TEST(Outcome, DescribesSixRefusedParametersAndCountsTheRest) {
    // Builds `count` rejected parameters that have a messageCode but no "loc", hence the
    // placeholder for the field's name.
    auto describe = [](int count) {
        Json::List items;
        for (int i = 0; i < count; ++i) items.push_back(Json::Of({{"message", Json::Of({{"messageCode", "C"}})}}));
        return ApiEnvelopeCodec::DescribeValidationDetail(Json::Of({{"detail", std::move(items)}}), 6);
    };
    EXPECT_EQ(describe(1), "参数校验失败：<未知字段>（C）");
    // The tail gives the total of 8, not the 2 left out. Exactly six fit without a tail, which the
    // next line checks.
    EXPECT_TRUE(describe(8).ends_with("；…共 8 项"));
    EXPECT_EQ(describe(6).find("共"), std::string::npos);
}

TEST(RequestSigner, SignsWhatIsSent) {
    Stage stage;
    RequestSigner signer;
    Url url = *Url::Parse("https://game.example.com/game/mail/list?page_num=1&page_size=20");
    // A fixed result, because the other tests compare ComputeSignature with itself and would not
    // notice if its recipe changed. The server would, and it would refuse every signed request.
    // The method in small letters and the Chinese body and key are part of what is pinned down.
    std::string signature = RequestSigner::ComputeSignature(
        "post", url, "1767225600", "0123456789abcdef0123456789abcdef", "{\"a\":\"小\"}", "钥匙");
    EXPECT_EQ(signature, "ffb3d5fec9e6c9615e0da98aaf982872a5dd8038966f18cf0ce4d561f8aab6cc");
    {
        LogCapture log;
        // A key made of blanks, one of them full-width, counts as none: there is a warning, and
        // BuildHeaders returns no headers although signing was switched on.
        signer.Configure(true, "　 ");
        EXPECT_EQ(log.Count(Severity::Warning, "未配置密钥"), 1u);
        EXPECT_TRUE(signer.BuildHeaders("GET", url, "").empty());
    }
    signer.Configure(true, "key");
    HttpHeaders headers = signer.BuildHeaders("GET", url, "");
    // Stops the test here if the number is wrong, as the lines below reach in by index: timestamp,
    // nonce and signature, in this order.
    ASSERT_EQ(headers.size(), 3u);
    EXPECT_EQ(headers[0], (std::pair<std::string, std::string>{"X-Timestamp", "1767225600"}));
    EXPECT_EQ(headers[2].second,
              RequestSigner::ComputeSignature("GET", url, headers[0].second, headers[1].second, "", "key"));
    EXPECT_NE(headers[2].second, signer.BuildHeaders("GET", url, "")[2].second) << "a new nonce each time";
}

// Many a phone's clock has been set by hand, and a server takes a signature for a few minutes only.
TEST(RequestSigner, GoesByTheServersClockOnceItIsKnown) {
    TestHouse house([](const std::string& request) {
        // Accepts one exact second, 74,400 after the phone's time. The test passes only if the
        // lead is taken over from the 401 exactly and the phone's clock stands still meanwhile.
        const bool isFresh = request.find("X-Timestamp: 1767300000") != request.npos;
        return isFresh ? TestHouse::Reply{R"({"code":200})"}
                       : TestHouse::Reply{R"({"code":401,"success":false,"time":1767300000})", "401 Unauthorized"};
    });
    house.signer.Configure(true, "key");
    // Before any answer has brought a time, the signer goes by the phone's clock.
    EXPECT_EQ(house.signer.BuildHeaders("GET", *Url::Parse("https://a/x"), "")[0].second, "1767225600");
    // Nobody else would repeat the first requests of a game, of which one renews the login.
    const auto ask = [](const TestHouse& house, int& answered, int& accepted) -> Task {
        const HttpCall call{.method = "POST", .baseUrl = house.session.BaseUrl(), .endpoint = "/game/refresh"};
        // SendRequest returns nothing for success, so the negation adds 1 for an accepted request
        // and 0 for a failed one.
        accepted += !co_await house.http.SendRequest(call);
        ++answered;
    };
    // The running tasks hold references to both counters, so the test has to wait for two answers
    // before it leaves.
    int answered = 0, accepted = 0;
    // Both start before either is answered and are thus signed with the wrong time. The first 401
    // turns the clock; the second brings no further change and still has to lead to a repetition.
    for (int i = 0; i < 2; ++i) house.stage.application.Start(ask(house, answered, accepted));
    EXPECT_TRUE(house.RunUntil([&] { return answered == 2; }));
    EXPECT_EQ(accepted, 2) << "also the one that was answered when the clock was right already";
    // Two refused and two repeated.
    EXPECT_EQ(house.Requests().size(), 4u);
}

TEST(RequestSigner, SignsAnewOnlyOnceForAServerWhoseClockLeaps) {
    std::atomic<int> asked = 0;
    TestHouse house([&](const std::string&) {
        // The first answer says 1767301000 and the second 1767302000, so the clock moves each time
        // and only isRedated can end the repetition. From the ninth on the time stays the same:
        // without that guard the test would fail on its count instead of running on.
        const int time = 1'767'300'000 + 1000 * std::min(++asked, 9);
        return TestHouse::Reply{fmt::format(R"({{"code":401,"success":false,"time":{}}})", time), "401 Unauthorized"};
    });
    house.signer.Configure(true, "key");
    EXPECT_TRUE(house.Run(house.http.SendRequest({.baseUrl = house.session.BaseUrl(), .endpoint = "/game/x"})));
    EXPECT_EQ(asked, 2);
}

TEST(ServerClock, IsTurnedByWrongPhonesButNotBySlowLines) {
    Stage stage;
    ServerClock& clock = ServerClock::Current();
    // The server dated its answer somewhere between askedAt and now, so its true lead lies between
    // told and told - askedAt. In the first row that is -8 to 1, and the present lead of 0 fits
    // and stays. In the second it is -8 to -7, so 0 cannot be right and -8 is taken. In the last
    // it is 10,790 to 10,802, which 10,800 fits. Each row starts from the lead the one before it
    // left, so their order matters.
    const struct {
        int told, askedAt, shown;  // seconds, by the phone's clock
    } answers[] = {
        {-8, -9, 0},            // was long on its way back
        {-8, -1, -8},           // the phone is fast
        {2, 0, 2},              // the line is quick again
        {3, 0, 2},              // dated in whole seconds
        {10'800, -20, 10'800},  // somebody has set the phone's clock meanwhile
        {10'790, -12, 10'800},
    };
    for (const auto& [told, askedAt, shown] : answers) {
        // Times are in milliseconds here, while the replies above give theirs in seconds; Hear has
        // to understand both.
        clock.Hear(Json(UtcNow() + told * 1000), UtcNow() + askedAt * 1000);
        EXPECT_EQ(clock.UtcNow() - UtcNow(), shown * 1000) << told;
    }
    clock.Hear(Json("2001-02-03T04:05:06"), UtcNow());
    EXPECT_EQ(clock.UtcNow() - UtcNow(), 10'800'000) << "nobody knows in which zone that is";
    // With a zone the moment is certain: 04:05:06 at +08:00 is 20:05:06 UTC on the day before, and
    // the clock shows just that.
    clock.Hear(Json("2001-02-03T04:05:06+08:00"), UtcNow());
    EXPECT_EQ(clock.UtcNow(), 981'144'306'000);
}

// What reaches the server through a web server's hands is still what was signed.
TEST(RequestSigner, IsUnderstoodBehindAProxy) {
    // The process id keeps test runs at the same time out of each other's folder. The block below
    // ends the web server and the house before the folder is removed.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("signed-" + std::to_string(::getpid()));
    {
        TestHouse house([](const std::string&) { return TestHouse::Reply{R"({"code":200})"}; });
        const TestWebServer web(folder, static_cast<std::uint16_t>(Url::Parse(house.session.BaseUrl())->port));
        // The web server's certificate comes from its own authority, so the https requests below
        // need that authority among the accepted ones.
        house.stage.application.Service<NetworkSettings>().certificates = web.Authority();
        house.signer.Configure(true, "key");
        // Paths and queries with escapes in small and capital letters, an escaped "~", a "+" and
        // Chinese characters: a proxy may write such things differently when it passes them on,
        // and then the signature would no longer match.
        const HttpCall calls[] = {
            {.method = "GET", .endpoint = "/game/mail/list", .query = "?page_num=1&page_size=20"},
            {.method = "GET", .endpoint = "/game/login/status/a%20b%7e%e5%b0%8f%2B", .query = "?q=%2f+%e5%b0%8f%7E"},
            {.method = "POST", .endpoint = "/game/friend/7/chat", .body = R"({"text":"小 & <b>"})"},
        };
        for (HttpCall call : calls) {
            call.baseUrl = "https://localhost:" + std::to_string(web.Port());
            const size_t before = house.Requests().size();
            house.Run(house.http.SendRequest(call));
            // Without exactly one new request, back() below would show an earlier one.
            ASSERT_EQ(house.Requests().size(), before + 1) << call.endpoint;
            const std::string request = house.Requests().back();
            const auto header = [&](const std::string& name) {
                // Skips the line break, the name and ": ", hence the name's length plus 4.
                const size_t at = request.find("\r\n" + name + ": ") + name.size() + 4;
                return request.substr(at, request.find("\r\n", at) - at);
            };
            const size_t path = request.find('/');
            // Built from the request line as it arrived behind the proxy. Scheme and host are mere
            // filling and differ from those that were signed, so the signature must not depend on
            // them.
            const Url asked = *Url::Parse("http://a" + request.substr(path, request.find(' ', path) - path));
            EXPECT_EQ(header("X-Signature"),
                      RequestSigner::ComputeSignature(call.method, asked, header("X-Timestamp"), header("X-Nonce"),
                                                      request.substr(request.find("\r\n\r\n") + 4), "key"))
                << request;
        }
    }
    std::filesystem::remove_all(folder);
}

TEST(MaskUrl, HidesWhatOpensASession) {
    // "Sign" is matched whatever its capitals and written back as it came, while "design" only
    // contains the word and keeps its value.
    EXPECT_EQ(MaskUrl("https://a/game/x?access_token=abc&page=1&Sign=2&design=3"),
              "https://a/game/x?access_token=***&page=1&Sign=***&design=3");
    // The id has 32 characters and keeps its first 4; "status" and the other words stay under the
    // limit of 24.
    EXPECT_EQ(MaskUrl("https://a/game/login/status/0123456789abcdef0123456789abcdef"),
              "https://a/game/login/status/0123***");
    EXPECT_EQ(MaskHeaderValue("authorization", "Bearer 0123456789abc"), "Bearer 0...9abc");
    EXPECT_EQ(MaskHeaderValue("X-Signature", "0123456789abcdef"), "012345...cdef");
    // Ten characters are just the limit for x-signature, whose two ends add up to 10, and below
    // that of 12 for authorization.
    for (const char* header : {"Authorization", "X-Signature"}) EXPECT_EQ(MaskHeaderValue(header, "0123456789"), "***");
    EXPECT_EQ(MaskHeaderValue("Accept", "application/json"), "application/json");
}

}  // namespace ReZazerove
