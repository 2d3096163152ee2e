#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "ServerConnection/Requests/ApiEnvelopeCodec.h"
#include "core/Task.h"
#include "core/reflection/Reflect.h"
#include "net/HttpClient.h"

namespace ReZazerove {

class RequestSigner;

// What has become of a request. Unknown: it has left, and no answer tells whether the server acted.
enum class Fate { NotSent, Done, Refused, Unknown };
DESCRIBE_ENUM(Fate, NotSent, Done, Refused, Unknown)

// Why one request failed.
struct HttpError {
    int32_t code = 0;     // the HTTP status; 408 for our own time-out, 0 without an answer
    int32_t bizCode = 0;  // the envelope's
    std::string message;  // for the player
    ServiceMessage serviceMessage;
    bool envelopeRejected = false;   // the server said "success": false
    bool isValidationError = false;  // it refused the parameters
    // No answer that could be understood, or a server in trouble: it may have done what it was asked all the same.
    bool isNetworkError = false;
    bool wasSent = true;
    std::string traceId;
    Json errorPayload;  // the envelope's "data" when it is an object

    Fate WhatBecameOfIt() const {
        if (!wasSent) return Fate::NotSent;
        return isNetworkError ? Fate::Unknown : Fate::Refused;
    }
};

// One JSON request to the game server.
struct HttpCall {
    std::string method = "GET";
    std::string baseUrl;
    std::string endpoint;  // "/game/mail/list"
    std::string query;     // empty, or "?" and what follows
    HttpHeaders headers;
    std::string body;                    // JSON; empty for none
    std::string_view target = "<null>";  // what is asked for, for the trace
    // Takes what is wanted out of an accepted answer. False, with the reason, when it is not there.
    std::function<bool(const Json& answer, std::string& error)> read;
    bool mayBeSentTwice = true;  // as HttpRequest has it
    bool isRedated = false;      // signed again, by the server's clock
};

// Sends requests and judges the answers. It repeats only what was refused because the phone's clock is wrong.
class HTTPManager {
public:
    explicit HTTPManager(const RequestSigner& signer, int32_t timeoutSeconds = 10)
        : timeoutSeconds(timeoutSeconds), signer(signer) {}

    // Nothing when the server accepted it and `read` was content.
    TaskOf<std::optional<HttpError>> SendRequest(HttpCall call) const;

    int32_t timeoutSeconds;

private:
    const RequestSigner& signer;
};

// What an answer means: SendRequest's judgement, apart from any network.
struct Verdict {
    std::optional<HttpError> error;  // nothing for success
    std::string trace = {};          // for those who watch the connection; empty when there is nothing to say
    bool isTraceError = false;       // rather than a warning
    Json serverTime = {};            // as the envelope has it
};
Verdict JudgeAnswer(const HttpAnswer& answer, const HttpCall& call);

// An address and a header's value as they may be logged: without tokens, signatures and passwords in the query or long
// ids in the path, and with no more than both ends of what proves who asks.
std::string MaskUrl(std::string_view url);
std::string MaskHeaderValue(std::string_view header, std::string_view value);

}  // namespace ReZazerove
