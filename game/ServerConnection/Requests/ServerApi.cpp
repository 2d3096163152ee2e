/*
 * Builds the paths and queries of requests, and carries a request from its description to the
 * executor. Get, Post and PostJson fill a ServerCall, which sends nothing until Run awaits Send.
 * Send hands the executor a reader that unpacks the envelope and writes the model straight into
 * Run's variables.
 */
#include "ServerConnection/Requests/ServerApi.h"

#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "net/Url.h"

namespace ReZazerove {

std::string UrlValue::Escaped() const {
    // Path does not ask HasValue as Query does, so a missing value ends here as an empty text.
    return EscapeUrlData(text.value_or(""));
}

std::string Query(std::initializer_list<std::pair<std::string_view, UrlValue>> values) {
    std::string query;
    for (const auto& [name, value] : values) {
        // Only values are escaped; names go in as they are. An empty text counts as a value and
        // keeps its name in the query.
        if (value.HasValue()) query += (query.empty() ? "?" : "&") + std::string(name) + "=" + value.Escaped();
    }
    return query;
}

std::string Path(std::string_view endpoint, std::initializer_list<UrlValue> values) {
    std::string path(endpoint);
    int number = 0;
    for (const UrlValue& value : values) {
        // The number goes up even when a place is not found, so the second value belongs to {1}
        // all the same.
        std::string place = "{" + std::to_string(number++) + "}";
        size_t at = path.find(place);
        std::string segment = value.Escaped();
        // Dots need no escape, but two of them alone would climb to the folder above.
        if (segment == "." || segment == "..") segment = segment.size() == 1 ? "%2E" : "%2E%2E";
        if (at != path.npos) path.replace(at, place.size(), segment);
    }
    return path;
}

std::string PathBelow(std::string_view endpoint, const UrlValue& segment) {
    while (endpoint.ends_with('/')) endpoint.remove_suffix(1);
    return Path(std::string(endpoint) + "/{0}", {segment});
}

std::optional<std::string> UnlessBlank(const std::string& text) {
    return IsBlank(text) ? std::nullopt : std::optional(text);
}

Task ServerCall::Send(ServerRequestContext& result, const ValueType& type, void* data, std::string& msg) {
    if (!refusal.empty()) {
        result.Fail(ServerErrorCode::Failure, refusal, Fate::NotSent);
        co_return;
    }
    // The reader holds references to Send's parameters and to this call, so it must not run after
    // Send has ended.
    request.read = [&](const Json& answer, std::string& error) {
        ApiEnvelopeCodec::Envelope envelope = ApiEnvelopeCodec::Parse(answer);
        msg = envelope.msg;
        const Json& source = isWhole ? answer : envelope.data;
        // Run passes the type of an optional, so NoData is compared as one. Without data the
        // answer still counts as read, and the model stays empty.
        bool isWanted = source.Exists() && type.key != KeyOf<std::optional<NoData>>();
        return !isWanted || ReadJson(source, type, data, error, JsonNames::Exact);
    };
    co_await executor->Execute(result, std::move(request));
}

ServerCall ServerApi::Get(std::string endpoint, std::string query) const {
    return {*executor, {.method = "GET", .endpoint = std::move(endpoint), .query = std::move(query)}};
}

ServerCall ServerApi::Post(std::string endpoint, std::string query) const {
    return {*executor, {.method = "POST", .endpoint = std::move(endpoint), .query = std::move(query)}};
}

ServerCall ServerApi::PostJson(std::string endpoint, const Json& body, std::string query) const {
    return {*executor,
            {.method = "POST", .endpoint = std::move(endpoint), .query = std::move(query), .body = body.Print()}};
}

Json RawJsonRequestBody(const Json& payload) {
    if (payload.AsObject()) return payload;
    // A list [1,2] becomes {"payload":[1,2]}.
    return payload.HasValue() ? Json::Of({{"payload", payload}}) : Json(Json::Object());
}

}  // namespace ReZazerove
