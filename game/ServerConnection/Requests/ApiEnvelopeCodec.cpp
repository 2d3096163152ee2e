/*
 * Reads the server's JSON answers leniently and puts failures into words. Parse turns an answer
 * into an Envelope, taking numbers, texts or missing fields without failing, and
 * BuildFailureMessage picks the most telling text from it. Validation errors have a shape of their
 * own, a `detail` list, and are described directly from the JSON. The only state is the strictness
 * switch, which lives in the Application.
 */
#include "ServerConnection/Requests/ApiEnvelopeCodec.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

#include "core/Application.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace ReZazerove::ApiEnvelopeCodec {
namespace {

struct Strictness {
    bool success = true;
};

// Gives 0 for whatever cannot be read as a 32-bit number, so 0 stands for "no code" further on.
int32_t ReadCode(const Json& code) {
    if (const int64_t* number = code.AsInteger())
        return std::in_range<int32_t>(*number) ? static_cast<int32_t>(*number) : 0;
    // The range is checked first because casting a double that does not fit is undefined. NaN
    // fails the comparison and gives 0 too; 200.9 becomes 200.
    if (const double* number = code.AsReal())
        return std::abs(*number) < 2147483648.0 ? static_cast<int32_t>(*number) : 0;
    const std::string* text = code.AsText();
    if (!text) return 0;
    std::string_view digits = Trim(*text);
    // `from_chars` does not accept a leading plus sign.
    if (digits.starts_with('+')) digits.remove_prefix(1);
    int32_t value = 0;
    auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    // The whole text must be digits: "12x" gives 0, not 12.
    return error == std::errc() && end == digits.data() + digits.size() ? value : 0;
}

// Keeps three answers apart: true, false and not told. A number such as 1 counts as not told.
std::optional<bool> ReadSuccess(const Json& success) {
    if (const bool* truth = success.AsBool()) return *truth;
    const std::string* text = success.AsText();
    if (!text) return std::nullopt;
    if (EqualsIgnoreCase(Trim(*text), "true")) return true;
    if (EqualsIgnoreCase(Trim(*text), "false")) return false;
    return std::nullopt;
}

// A text as it is, null as nothing, anything else as JSON.
std::string TextOf(const Json& value) {
    if (const std::string* text = value.AsText()) return *text;
    return value.HasValue() ? value.Print() : "";
}

// Names the field and the message code. A `loc` of ["body","items",0] becomes "body.items.0". If
// neither is there, the whole item is printed, so nothing is lost.
std::string Describe(const Json& item) {
    std::string field;
    if (const Json::List* path = item["loc"].AsList()) {
        // Comparing addresses finds the first part, which gets no dot in front.
        for (const Json& part : *path) field += (&part == path->data() ? "" : ".") + TextOf(part);
    }
    const Json& message = item["message"];
    std::string code = TextOf(message["messageCode"]);
    if (field.empty() && code.empty()) return item.Print();
    std::string text = field.empty() ? "<未知字段>" : field;
    if (!code.empty()) return text + "（" + code + "）";
    return message.Exists() ? text + "（" + message.Print() + "）" : text;
}

}  // namespace

Envelope Parse(const Json& answer) {
    const Json& data = answer["data"];
    return {.code = ReadCode(answer["code"]),
            .success = ReadSuccess(answer["success"]),
            .msg = TextOf(answer["msg"]),
            .data = data.HasValue() ? data : Json(),
            .serviceMessage = ReadServiceMessage(answer)};
}

ServiceMessage ReadServiceMessage(const Json& answer) {
    const Json& message = answer["message"];
    ServiceMessage result{.messageCode = TextOf(message["messageCode"])};
    const Json::List* arguments = message["messageArgs"].AsList();
    // Arguments are kept only if there is a service message to fill. Those that are not text are
    // stored as JSON, and null as an empty text.
    if (result.HasValue() && arguments)
        std::ranges::transform(*arguments, std::back_inserter(result.messageArgs), TextOf);
    return result;
}

// One of these keys is enough. `detail` is not among them, so an answer with nothing but
// validation errors does not pass as an envelope.
bool LooksLikeEnvelope(const Json& answer) {
    return answer.FirstKey({"code", "message", "success", "data", "time"}).Exists();
}

// True for an empty list as well, for which DescribeValidationDetail returns an empty text.
bool HasValidationDetail(const Json& answer) {
    return answer["detail"].AsList() != nullptr;
}

std::string DescribeValidationDetail(const Json& answer, size_t maxItems) {
    const Json::List* items = answer["detail"].AsList();
    if (!items || items->empty()) return "";
    std::string text = "参数校验失败：";
    size_t count = 0;
    for (const Json& item : *items) {
        if (!item.HasValue()) continue;
        if (count > 0) text += "；";
        text += Describe(item);
        // A limit of 0 is treated as 1. With five items and a limit of 2, two are described and
        // "…共 5 项" follows. The total is the size of the list, including null entries that were
        // skipped.
        if (++count < std::max<size_t>(maxItems, 1)) continue;
        if (items->size() > count) text += Format("；…共 {0} 项", items->size());
        break;
    }
    return text;
}

// Strict when no Application exists, the same as the default in Strictness. SetStrictSuccess has
// no such fallback and needs a running Application.
bool StrictSuccess() {
    return !Application::Exists() || Application::Current().Service<Strictness>().success;
}

void SetStrictSuccess(bool value) {
    Application::Current().Service<Strictness>().success = value;
}

// Goes from the most specific cause to the least: the server's message code, a business code, an
// explicit refusal, then the bare HTTP status. A code of 0 is passed over because ReadCode also
// returns it for a missing or unreadable one.
std::string BuildFailureMessage(const Envelope& envelope, int32_t httpStatus) {
    if (envelope.serviceMessage.HasValue()) return envelope.serviceMessage.messageCode;
    if (envelope.code != 0 && envelope.code != OkCode) {
        return Format("服务器返回业务错误：code={0}（响应未带 message）", envelope.code);
    }
    if (envelope.ExplicitRejected()) {
        return Format("服务器拒绝了本次操作（success=false，HTTP {0}，响应未带 message）", httpStatus);
    }
    return Format("服务器返回异常响应（HTTP {0}，无 code/message）", httpStatus);
}

}  // namespace ReZazerove::ApiEnvelopeCodec
