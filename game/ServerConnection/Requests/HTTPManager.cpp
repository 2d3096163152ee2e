/*
 * Sends one JSON request and turns what comes back into nothing, for success, or an HttpError that
 * tells whether the server may have acted. SendRequest builds the request, awaits Fetch and hands
 * the answer to JudgeAnswer, which sorts it by transport outcome and body and leaves a whole JSON
 * object to JudgeEnvelope. Refusal and Uncertain make the errors for readable and unreadable
 * answers. The server's time travels back in the Verdict and has to reach ServerClock before
 * SendRequest looks whether the clock has moved, because that is what permits a second, newly
 * signed attempt.
 */
#include "ServerConnection/Requests/HTTPManager.h"

#include <array>
#include <utility>

#include "ReZazerove/Tools/DebugLogger.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ServerConnection/Requests/RequestSigner.h"
#include "ServerConnection/Requests/ServerClock.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "crypto/Crypto.h"
#include "net/Network.h"

// The one question that matters when a request fails is whether the server may have acted on it. Whoever spends or
// claims something repeats an uncertain request under the same event id and a refused one under a new id; mixed up, a
// player pays twice. So only a whole, readable refusal counts as one. An empty, cut or garbled answer, also to a status
// of 200, one without an envelope, and a 5xx or a time-out as status or as the envelope's code leave the matter open:
// `isNetworkError`. The exception is a server that uses a 5xx for its own refusals, and says why. One that is too busy
// has not looked at the request and may well say yes later: it counts as not sent.

namespace ReZazerove {
namespace {

constexpr std::string_view ConnectionTrouble = "网络连接不稳定，请检查网络后重试";
// The order is the precedence: TraceIdOf takes the first of these that is not empty, so an answer
// with both X-Request-Id and X-Span-Id goes by the former.
constexpr std::array TraceResponseHeaders = {"X-Request-Id", "X-Trace-Id", "X-Span-Id"};

std::string TraceIdOf(const HttpAnswer& answer) {
    for (const char* name : TraceResponseHeaders) {
        if (std::string_view id = answer.Header(name); !id.empty()) return std::string(id);
    }
    return "";
}

// HTTP statuses and the envelope's codes mean the same.
constexpr int32_t UnauthorisedCode = 401, TimeoutCode = 408, TooManyRequestsCode = 429;
constexpr bool IsServerTrouble(int32_t code) {
    return code >= 500 && code <= 599;
}

// The kind of refusal a wrong clock can cause. A 401 without a readable envelope comes from
// Uncertain, which sets isNetworkError, so it does not count here and is not signed again.
bool IsDistrust(const HttpError& error) {
    return !error.isNetworkError && (error.code == UnauthorisedCode || error.bizCode == UnauthorisedCode);
}

// For an answer that cannot be understood. bizCode stays 0, as there is no envelope to take it
// from. A 429 clears wasSent even when its body is a mere web page, which makes the fate NotSent
// instead of Unknown.
HttpError Uncertain(const HttpAnswer& answer, std::string message) {
    return {.code = answer.status,
            .message = std::move(message),
            .isNetworkError = true,
            .wasSent = answer.wasSent && answer.status != TooManyRequestsCode,
            .traceId = TraceIdOf(answer)};
}

// What a readable body says about a request that was not accepted.
HttpError Refusal(const HttpAnswer& answer, const Json& body) {
    ApiEnvelopeCodec::Envelope envelope = ApiEnvelopeCodec::Parse(body);
    // Excuses a 5xx in the envelope's code, not one in the HTTP status. With status 200, code 500
    // and success false, the answer is a refusal if it brings a messageCode, and leaves the matter
    // open if it does not.
    const bool saysWhyNot = envelope.ExplicitRejected() && envelope.serviceMessage.HasValue();
    const auto isEither = [&](int32_t code) { return answer.status == code || envelope.code == code; };
    // A request put off is trouble as well, so isNetworkError is set together with wasSent =
    // false. WhatBecameOfIt looks at wasSent first and therefore says NotSent.
    const bool isPutOff = isEither(TooManyRequestsCode);
    const bool isTrouble = isPutOff || isEither(TimeoutCode) || IsServerTrouble(answer.status) ||
                           (IsServerTrouble(envelope.code) && !saysWhyNot);
    // Trouble goes first: a 503 with a "detail" list stays uncertain. A body that has a "code" of
    // its own is judged by that code, not by the list.
    const bool isInvalid = !isTrouble && ApiEnvelopeCodec::HasValidationDetail(body) && !body["code"].Exists();
    // Something has to say no before the request counts as refused. A body of {} with status 200
    // has no code, no success and no detail, so saysNo is false and isNetworkError becomes true.
    const bool saysNo = answer.status >= 400 || envelope.code != 0 || envelope.ExplicitRejected() || isInvalid;
    HttpError error{.code = answer.status,
                    .bizCode = envelope.code,
                    .message = ApiEnvelopeCodec::BuildFailureMessage(envelope, answer.status),
                    .serviceMessage = envelope.serviceMessage,
                    .envelopeRejected = envelope.ExplicitRejected(),
                    .isValidationError = isInvalid,
                    .isNetworkError = isTrouble || !saysNo,
                    .wasSent = !isPutOff,
                    .traceId = TraceIdOf(answer),
                    .errorPayload = envelope.data.AsObject() ? envelope.data : Json()};
    // The list of parameters tells more than the envelope's text and replaces it. When the list
    // yields nothing, as with {"detail":[]}, a status of 400 gives "参数校验失败（HTTP 400）", while a
    // status of 200 keeps the message from BuildFailureMessage.
    if (error.isValidationError) {
        std::string detail = ApiEnvelopeCodec::DescribeValidationDetail(body, 6);
        if (!detail.empty())
            error.message = detail;
        else if (answer.status >= 400)
            error.message = Format("参数校验失败（HTTP {0}）", answer.status);
    }
    return error;
}

// Takes the query without its "?". Keys and order are kept, and so are values whose key is not on
// the list. "token" and "secret" match anywhere in the key, so access_token is hidden; "sign" has
// to be the whole key, so design stays readable.
std::string MaskQuery(std::string_view query) {
    std::string masked;
    while (!query.empty()) {
        size_t end = std::min(query.find('&'), query.size());
        std::string_view piece = query.substr(0, end);
        size_t equals = piece.find('=');
        std::string key = ToLower(piece.substr(0, equals));
        bool isSecret = key.find("token") != key.npos || key.find("secret") != key.npos || key == "sig" ||
                        key == "sign" || key == "signature" || key == "password" || key == "phone";
        masked +=
            isSecret && equals != piece.npos ? std::string(piece.substr(0, equals + 1)) + "***" : std::string(piece);
        if (end < query.size()) masked += '&';
        // The last piece has no "&" after it, so end + 1 would lie past the end, which
        // remove_prefix does not allow. For "a=1&b" the steps are 4 and then min(2, 1) = 1.
        query.remove_prefix(std::min(end + 1, query.size()));
    }
    return masked;
}

}  // namespace

// Cuts everything before the "?" at its slashes, the scheme and host included, so a host with its
// port of 24 characters or more is shortened too. Empty pieces are kept, which preserves the "//"
// after the scheme.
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

std::string MaskHeaderValue(std::string_view header, std::string_view value) {
    const std::string name = ToLower(header);
    const size_t shown = name == "authorization" ? 8 : name == "x-signature" ? 6 : 0;
    if (shown == 0 || value.empty()) return std::string(value);
    constexpr size_t ShownEnd = 4;
    // With so few characters the two ends would show the whole value: up to 12 for authorization
    // (8 + 4) and up to 10 for x-signature (6 + 4).
    if (value.size() <= shown + ShownEnd) return "***";
    return Format("{0}...{1}", value.substr(0, shown), value.substr(value.size() - ShownEnd));
}

// Of an answer that has arrived whole and is a JSON object.
static Verdict JudgeEnvelope(const HttpAnswer& answer, const HttpCall& call, const Json& body) {
    const std::string url = MaskUrl(answer.url);
    ApiEnvelopeCodec::Envelope envelope = ApiEnvelopeCodec::Parse(body);
    std::string success = envelope.success ? TrueOrFalse(*envelope.success) : "";
    const std::string& code = envelope.serviceMessage.messageCode;
    if (!envelope.IsOk()) {
        HttpError error = Refusal(answer, body);
        // Validation is asked first because such a body has no code to report. Code 200 can get
        // here only by way of success=false in strict mode, since IsOk would have let it pass
        // otherwise.
        std::string kind = error.isValidationError                     ? "HTTP 422 参数校验失败（{detail}）"
                           : envelope.code == ApiEnvelopeCodec::OkCode ? "信封 success=false（HTTP/code 均 200）"
                                                                       : Format("业务码 code={0}", envelope.code);
        std::string trace =
            Format("业务失败[{0}] code={1} success={2} msg={3} data={4} httpCode={5} traceId={6} target={7} url={8}",
                   kind, envelope.code, success, NewPlatformDebugLog::Or(code, "<空 msg（服务端未给原因）>"),
                   envelope.data.Exists() ? "<有载荷>" : "<null>", answer.status,
                   NewPlatformDebugLog::Or(error.traceId, "<null>"), call.target, url);
        return {std::move(error), std::move(trace)};
    }
    // The server has accepted the request by now, so an answer that `read` cannot use is uncertain
    // and not refused: the work may be done already. A call without `read` skips this step.
    if (std::string problem; call.read && !call.read(body, problem)) {
        return {Uncertain(answer, "响应反序列化失败：" + problem),
                Format("响应反序列化失败 code={0} success={1} target={2} err={3} url={4}", envelope.code, success,
                       call.target, problem, url),
                true};
    }
    // Reached only with strict mode off, as IsOk has turned such answers away otherwise. It counts
    // as success and leaves a warning in the trace.
    if (envelope.ExplicitRejected()) {
        return {
            std::nullopt,
            Format("⚠ code=200 + success=false 被**放行**（信封严格模式已关闭：ApiEnvelopeCodec.StrictSuccess=false）→ "
                   "业务层会把它当成功，msg={0} data={1} target={2} url={3}",
                   NewPlatformDebugLog::Or(code, "<null>"), envelope.data.Exists() ? "<有载荷>" : "<null>", call.target,
                   url)};
    }
    if (envelope.data.Exists()) return {};
    return {
        std::nullopt,
        Format("⚠ code=200 且 data 为 null（服务端契约异常或业务失败未带 data） success={0} msg={1} target={2} url={3}",
               success, NewPlatformDebugLog::Or(code, "<null>"), call.target, url)};
}

// Has no branch for OutOfTime, which SendRequest handles before it calls this. The order of the
// checks matters: transport first, then HEAD, then the status, and the body's content last.
Verdict JudgeAnswer(const HttpAnswer& answer, const HttpCall& call) {
    const std::string url = MaskUrl(answer.url);
    auto failed = [&](HttpError error) -> Verdict {
        std::string_view result = answer.outcome == HttpOutcome::StatusError    ? "ProtocolError"
                                  : answer.outcome == HttpOutcome::NoConnection ? "ConnectionError"
                                                                                : "DataProcessingError";
        std::string trace =
            Format("HTTP 失败 result={0} httpCode={1} url={2} error={3}", result, answer.status, url, answer.error);
        return {std::move(error), std::move(trace), true};
    };
    // The body is not looked at here, even if it reads {"code":200}, because it may not be whole.
    if (answer.outcome == HttpOutcome::NoConnection || answer.outcome == HttpOutcome::BrokenBody ||
        answer.outcome == HttpOutcome::TooLarge) {
        return failed(Uncertain(answer, std::string(ConnectionTrouble)));
    }
    // An answer to HEAD has no body by definition and would be taken for an empty one below.
    if (call.method == "HEAD" && answer.outcome == HttpOutcome::Success) return {};

    std::string problem;
    std::optional<Json> body = ParseJson(answer.body, problem);
    bool isObject = body && body->AsObject();
    // An error status alone may come from a gateway, so the body has to look like the server's own
    // before it counts as a refusal. Its time is passed on as well: a 401 could not put the clock
    // right without it.
    if (answer.outcome == HttpOutcome::StatusError) {
        bool isReadable =
            isObject && (ApiEnvelopeCodec::LooksLikeEnvelope(*body) || ApiEnvelopeCodec::HasValidationDetail(*body));
        Verdict verdict =
            failed(isReadable ? Refusal(answer, *body) : Uncertain(answer, std::string(ConnectionTrouble)));
        if (isReadable) verdict.serverTime = (*body)["time"];
        return verdict;
    }
    if (answer.body.empty()) {
        return {Uncertain(answer, "响应内容为空"), Format("响应内容为空 httpCode={0} url={1}", answer.status, url)};
    }
    if (body && !body->HasValue()) {
        return {Uncertain(answer, "响应内容为空对象"), Format("响应内容为空对象（JSON 反序列化为 null） url={0}", url),
                true};
    }
    // A list, a text or a number parses well and leaves `problem` empty, so the reason is filled
    // in here.
    if (!isObject) {
        if (body) problem = "不是对象";
        return {Uncertain(answer, "响应 JSON 解析失败：" + problem),
                Format("响应 JSON 解析失败: {0} url={1}", problem, url), true};
    }
    Verdict verdict = JudgeEnvelope(answer, call, *body);
    verdict.serverTime = (*body)["time"];
    return verdict;
}

// `call` is taken by value because it has to outlive the co_await. The manager, its signer and the
// text behind call.target must last until the task has ended.
TaskOf<std::optional<HttpError>> HTTPManager::SendRequest(HttpCall call) const {
    if (call.baseUrl.empty()) {
        std::string method = call.method.substr(0, 1) + ToLower(call.method.substr(1));
        co_return HttpError{.message = "HTTP " + method + "请求失败：Base_URL不能为空", .wasSent = false};
    }
    std::optional<Url> url = Url::Parse(call.baseUrl + call.endpoint + call.query);
    if (!url) co_return HttpError{.message = "HTTP 请求失败：Base_URL无效", .wasSent = false};

    // The body is settled here and `seal` copies it from the request, so a blank body is both sent
    // and signed as an empty one. maxBytes is 8,388,608.
    HttpRequest request{.method = call.method,
                        .url = url->Text(),
                        .headers = {{"Content-Type", "application/json; charset=utf-8"}},
                        .body = IsBlank(call.body) ? "" : call.body,
                        .totalSeconds = static_cast<double>(timeoutSeconds),
                        .maxBytes = 8 << 20,
                        .mayBeSentTwice = call.mayBeSentTwice};
    // The caller's headers go in first, so an X-Request-Id among them is kept. A generated one is
    // not written back to `call`, and a second attempt gets a new one.
    request.headers.insert(request.headers.end(), call.headers.begin(), call.headers.end());
    if (FindHeader(request.headers, "X-Request-Id").empty())
        request.headers.emplace_back("X-Request-Id", crypto::NewId());
    // A function instead of finished headers: timestamp and nonce are made when it is called. It
    // holds copies because the request is moved into Fetch.
    const auto seal = [this, method = call.method, address = *url, body = request.body] {
        return signer.BuildHeaders(method, address, body);
    };

    const int32_t number = NewPlatformDebugLog::Enabled() ? NewPlatformDebugLog::NextRequestId() : 0;
    // Both are read before the wait. Another request may turn the clock meanwhile, and the
    // comparison below has to notice that too.
    const int64_t askedAt = UtcNow(), ahead = ServerClock::Current().Ahead();
    HttpAnswer answer = co_await Fetch(std::move(request), std::function<HttpHeaders()>(seal));
    Verdict verdict;
    if (answer.outcome == HttpOutcome::OutOfTime) {
        verdict = {HttpError{.code = TimeoutCode,
                             .message = Format("请求超时（>{0}s）", timeoutSeconds),
                             .isNetworkError = true,
                             .wasSent = answer.wasSent},
                   Format("本地看门狗超时（>{0}s） {1} {2}", timeoutSeconds, call.method, MaskUrl(url->Text()))};
    } else {
        verdict = JudgeAnswer(answer, call);
        ServerClock::Current().Hear(verdict.serverTime, askedAt);
    }
    if (verdict.error && verdict.error->isNetworkError) {
        // What the player reads is the same for a portal, a proxy in trouble and a bad certificate.
        Log::Warning("[HTTP] {} {} {}: {}", call.method, MaskUrl(url->Text()), answer.status,
                     answer.error.empty() ? verdict.error->message : answer.error);
    }
    if (!verdict.trace.empty()) {
        const auto write = verdict.isTraceError ? NewPlatformDebugLog::Error : NewPlatformDebugLog::Warn;
        write(NewPlatformDebugLog::CatHttp, Format("#{0} ← ", number) + verdict.trace);
    }
    // Compared with the lead noted at the start, not with the one just before Hear. If two
    // requests leave together, the first 401 turns the clock; the second finds it right already,
    // and is still repeated because its own signature was made with the old time.
    const bool wasMisdated = signer.Enabled() && ServerClock::Current().Ahead() != ahead;
    // The exchange stands last, so isRedated is set only when all else calls for a second attempt.
    // That attempt finds it true and returns its error, which ends the recursion.
    if (wasMisdated && verdict.error && IsDistrust(*verdict.error) && !std::exchange(call.isRedated, true))
        co_return co_await SendRequest(std::move(call));
    co_return verdict.error;
}

}  // namespace ReZazerove
