/*
 * Sends one signed JSON request and reports either nothing, when it was accepted, or an error that
 * tells a refusal from an open matter. SendRequest checks the address, adds headers and signature
 * and waits for Fetch; JudgeAnswer then reads outcome and body and leaves the error to Refusal or
 * Uncertain. A timeout is settled before that. URLs pass through MaskUrl on their way to the debug
 * log. Nothing is sent a second time here: that is up to the caller.
 */
#include "ServerConnection/HTTPManager.h"

#include <array>

#include "ReZazerove/DebugLogger.h"
#include "ServerConnection/RequestSigner.h"
#include "core/Format.h"
#include "core/Unicode.h"
#include "crypto/Crypto.h"
#include "net/Network.h"

// The one question that matters when a request fails is whether the server may have acted on it. Whoever spends or
// claims something repeats an uncertain request under the same event id and a refused one under a new id; mixed up, a
// player pays twice. So only a whole, readable refusal counts as one. An empty, cut or garbled answer, also to a status
// of 200, and every status from 500 on, leave the matter open: `isNetworkError`.

namespace ReZazerove {
namespace {

constexpr std::string_view ConnectionTrouble = "网络连接不稳定，请检查网络后重试";
constexpr std::array TraceResponseHeaders = {"X-Request-Id", "X-Trace-Id", "X-Span-Id"};

// The first of these headers that is not empty wins, in the order of the array.
std::string TraceIdOf(const HttpAnswer& answer) {
    for (const char* name : TraceResponseHeaders) {
        if (std::string_view id = answer.Header(name); !id.empty()) return std::string(id);
    }
    return "";
}

// Keeps the status as it came, so `code` can be 200 here; `isNetworkError` and not the code
// decides.
HttpError Uncertain(const HttpAnswer& answer, std::string message) {
    return {.code = answer.status, .message = std::move(message), .isNetworkError = true, .traceId = TraceIdOf(answer)};
}

// What a readable body says about a request that was not accepted.
HttpError Refusal(const HttpAnswer& answer, const Json& body) {
    // A readable refusal with status 400, or with 200 and a rejecting envelope, is final. The same
    // body with 503 fills the same fields but leaves the matter open through `isNetworkError`.
    ApiEnvelopeCodec::Envelope envelope = ApiEnvelopeCodec::Parse(body);
    HttpError error{.code = answer.status,
                    .bizCode = envelope.code,
                    .message = ApiEnvelopeCodec::BuildFailureMessage(envelope, answer.status),
                    .serviceMessage = envelope.serviceMessage,
                    .envelopeRejected = envelope.ExplicitRejected(),
                    .isValidationError = ApiEnvelopeCodec::HasValidationDetail(body) && !body["code"].Exists(),
                    .isNetworkError = answer.status >= 500,
                    .traceId = TraceIdOf(answer),
                    .errorPayload = envelope.data.AsObject() ? envelope.data : Json()};
    if (error.isValidationError) {
        std::string detail = ApiEnvelopeCodec::DescribeValidationDetail(body, 6);
        error.message = detail.empty() ? Format("参数校验失败（HTTP {0}）", answer.status) : detail;
    }
    return error;
}

// Turns "a=1&accessToken=xy" into "a=1&accessToken=***". Keys are compared in lower case but
// written as they came.
std::string MaskQuery(std::string_view query) {
    std::string masked;
    while (!query.empty()) {
        // After the last separator find gives npos, and min makes the whole rest the last piece.
        size_t end = std::min(query.find('&'), query.size());
        std::string_view piece = query.substr(0, end);
        size_t equals = piece.find('=');
        std::string key = ToLower(piece.substr(0, equals));
        // The words token and secret count anywhere in a key, the others only as the whole key:
        // "design" stays readable although it contains "sign".
        bool isSecret = key.find("token") != key.npos || key.find("secret") != key.npos || key == "sig" ||
                        key == "sign" || key == "signature" || key == "password" || key == "phone";
        masked +=
            isSecret && equals != piece.npos ? std::string(piece.substr(0, equals + 1)) + "***" : std::string(piece);
        if (end < query.size()) masked += '&';
        // The last piece has no separator behind it. Without the limit remove_prefix would go
        // beyond the end, which is undefined.
        query.remove_prefix(std::min(end + 1, query.size()));
    }
    return masked;
}

}  // namespace

// Splits at slashes, scheme and host included, and keeps the separators. A piece of 23 characters
// stays whole; one of 24 shrinks to its first four and three stars.
std::string MaskUrl(std::string_view url) {
    size_t queryStart = std::min(url.find('?'), url.size());
    std::string masked;
    std::string_view path = url.substr(0, queryStart);
    while (!path.empty()) {
        size_t end = std::min(path.find('/'), path.size());
        // No word of an endpoint is that long: this is an id that opens a session.
        masked += end < 24 ? std::string(path.substr(0, end)) : std::string(path.substr(0, 4)) + "***";
        if (end < path.size()) masked += '/';
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    if (queryStart < url.size()) masked += "?" + MaskQuery(url.substr(queryStart + 1));
    return masked;
}

std::optional<HttpError> JudgeAnswer(const HttpAnswer& answer, const HttpCall& call) {
    if (answer.outcome == HttpOutcome::NoConnection || answer.outcome == HttpOutcome::BrokenBody) {
        return Uncertain(answer, std::string(ConnectionTrouble));
    }
    // HEAD brings no body, so the status must do; the checks below would call the answer empty.
    if (call.method == "HEAD" && answer.outcome == HttpOutcome::Success) return std::nullopt;

    std::string problem;
    std::optional<Json> body = ParseJson(answer.body, problem);
    bool isObject = body && body->AsObject();
    // An unreadable body, such as the HTML page of a proxy, does not say what became of the
    // request, so even a 404 stays open then.
    if (answer.outcome == HttpOutcome::StatusError) {
        bool isReadable =
            isObject && (ApiEnvelopeCodec::LooksLikeEnvelope(*body) || ApiEnvelopeCodec::HasValidationDetail(*body));
        return isReadable ? Refusal(answer, *body) : Uncertain(answer, std::string(ConnectionTrouble));
    }
    if (answer.body.empty()) return Uncertain(answer, "响应内容为空");
    if (body && !body->HasValue()) return Uncertain(answer, "响应内容为空对象");
    if (!isObject) return Uncertain(answer, "响应 JSON 解析失败：" + (body ? "不是对象" : problem));
    // A good status is not enough: the envelope may still refuse.
    if (!ApiEnvelopeCodec::Parse(*body).IsOk()) return Refusal(answer, *body);
    // The envelope has accepted by now, so an answer that the caller cannot read is left open and
    // not called a refusal.
    if (call.read && !call.read(*body, problem)) return Uncertain(answer, "响应反序列化失败：" + problem);
    return std::nullopt;
}

TaskOf<std::optional<HttpError>> HTTPManager::SendRequest(HttpCall call) const {
    if (call.baseUrl.empty()) {
        // "POST" becomes "Post", for the message only.
        std::string method = call.method.substr(0, 1) + ToLower(call.method.substr(1));
        co_return HttpError{.message = "HTTP " + method + "请求失败：Base_URL不能为空"};
    }
    std::optional<Url> url = Url::Parse(call.baseUrl + call.endpoint + call.query);
    if (!url) co_return HttpError{.message = "HTTP 请求失败：Base_URL无效"};

    HttpRequest request{.method = call.method,
                        .url = url->Text(),
                        .headers = {{"Content-Type", "application/json; charset=utf-8"}},
                        .body = IsBlank(call.body) ? "" : call.body,
                        .totalSeconds = static_cast<double>(timeoutSeconds),
                        .maxBytes = 8 << 20};
    request.headers.insert(request.headers.end(), call.headers.begin(), call.headers.end());
    // New for each sending, so it cannot serve to recognise a repeated event.
    request.headers.emplace_back("X-Request-Id", crypto::NewId());
    // Signed over the parsed URL and the body as it will be sent, in which blank text has already
    // become empty. Changing either of them after this would part them from their signature.
    for (auto& header : signer.BuildHeaders(call.method, *url, request.body))
        request.headers.push_back(std::move(header));

    int32_t number = NewPlatformDebugLog::Enabled() ? NewPlatformDebugLog::NextRequestId() : 0;
    // Taken now, because the request is moved away in the next line.
    std::string masked = MaskUrl(request.url);
    HttpAnswer answer = co_await Fetch(std::move(request));
    std::optional<HttpError> error;
    // The 408 is filled in here and was not sent by the server.
    if (answer.outcome == HttpOutcome::OutOfTime) {
        error = HttpError{.code = 408, .message = Format("请求超时（>{0}s）", timeoutSeconds), .isNetworkError = true};
    } else {
        error = JudgeAnswer(answer, call);
    }
    if (error && NewPlatformDebugLog::Enabled()) {
        NewPlatformDebugLog::Warn(NewPlatformDebugLog::CatHttp,
                                  Format("#{0} ← HTTP 失败 {1} httpCode={2} code={3} url={4} error={5} {6} traceId={7}",
                                         number, call.method, error->code, error->bizCode, masked, error->message,
                                         answer.error, NewPlatformDebugLog::Or(error->traceId, "<null>")));
    }
    co_return error;
}

}  // namespace ReZazerove
