#pragma once
#include <cstdlib>
#include <string_view>

#include "ServerConnection/Pushes/LongConnectionService.h"
#include "ServerConnection/Requests/HTTPManager.h"
#include "ServerConnection/ServerURLProfileSO.h"

namespace ReZazerove {

template <class T>
void Convert(const Json& value) {
    try {
        (void)value.To<T>();
    } catch (const JsonError&) {
    }
}

inline void ConvertAll(const Json& value) {
    Convert<int32_t>(value);
    Convert<int64_t>(value);
    Convert<float>(value);
    Convert<double>(value);
    Convert<bool>(value);
    Convert<std::string>(value);
    if (const Json::List* items = value.AsList()) {
        for (const Json& item : *items) ConvertAll(item);
    }
    if (const Json::Object* members = value.AsObject()) {
        for (const auto& [key, member] : *members) ConvertAll(member);
    }
}

// For the fuzzer and its test: reads `bytes` in every way in which words of the server are read. Returns when all is
// well; whatever they are, nothing worse than a refusal may come of them.
inline void ReadAsServerTexts(std::string_view bytes) {
    HttpCall call{.read = [](const Json& answer, std::string& error) {
        ServerURLProfileSO record;
        return ReadJson(answer["data"], record, error, JsonNames::IgnoreCase);
    }};
    for (HttpOutcome outcome : {HttpOutcome::Success, HttpOutcome::StatusError}) {
        int status = outcome == HttpOutcome::Success ? 200 : 400;
        (void)JudgeAnswer({.outcome = outcome, .status = status, .body = std::string(bytes)}, call);
    }
    if (auto frame = LongConnectionMessageEnvelope::Parse(bytes)) ConvertAll(frame->headers);
    (void)MaskUrl(bytes);

    std::string error;
    std::optional<Json> json = ParseJson(bytes, error);
    if (!json) return;
    ConvertAll(*json);
    std::optional<Json> again = ParseJson(json->Print(), error);
    if (!again || again->Print() != json->Print()) std::abort();  // what is written reads as the same
}

}  // namespace ReZazerove
