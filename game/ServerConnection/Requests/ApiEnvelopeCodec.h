#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/formats/Json.h"

namespace ReZazerove {

// A text of the server's that the client has in its own tables, and what to fill in.
struct ServiceMessage {
    std::string messageCode;
    std::vector<std::string> messageArgs;
    bool HasValue() const { return !messageCode.empty(); }
};

// The one shape of all answers: {"code":200,"success":true,"message":null,"msg":"","data":…,"time":…}. It is read with
// good will, since numbers and truths may arrive as texts.
namespace ApiEnvelopeCodec {

constexpr int32_t OkCode = 200;

// On unless the configuration says otherwise: "success": false is a refusal, whatever the code is.
bool StrictSuccess();
void SetStrictSuccess(bool value);

struct Envelope {
    int32_t code = 0;
    std::optional<bool> success;
    std::string msg;
    Json data;  // nothing for null
    ServiceMessage serviceMessage;

    bool ExplicitRejected() const { return success == false; }
    bool IsOk() const { return code == OkCode && !(ExplicitRejected() && StrictSuccess()); }
};

Envelope Parse(const Json& answer);
ServiceMessage ReadServiceMessage(const Json& answer);
bool LooksLikeEnvelope(const Json& answer);

// Rejected parameters come as a list "detail", mostly without an envelope around it.
bool HasValidationDetail(const Json& answer);
std::string DescribeValidationDetail(const Json& answer, size_t maxItems);  // empty when there is nothing to tell

std::string BuildFailureMessage(const Envelope& envelope, int32_t httpStatus);

}  // namespace ApiEnvelopeCodec
}  // namespace ReZazerove
