/*
 * Looks up members and items in a JSON tree and converts what is found to plain C++ types. A
 * failed lookup yields the shared missing value instead of an error, so lookups can be chained and
 * the absence surfaces as an empty optional in `To`. Each conversion first lets null and missing
 * values through as nothing, then tries the kinds it accepts, and ends in `Refuse`, which throws a
 * JsonError naming the kind but not the content.
 */
#include "core/formats/Json.h"

#include <limits>

#include "core/formats/Format.h"
#include "core/formats/JsonKind.h"
#include "core/formats/Unicode.h"
#include "core/maths/Maths.h"

namespace engine {

// The As functions return pointers, so these tests ask for the kind and not the content: false is
// still "a truth" and 0 still "a number".
const char* KindOf(const Json& json) {
    if (!json.Exists()) return "nothing";
    if (json.AsBool()) return "a truth";
    if (json.AsInteger() || json.AsReal()) return "a number";
    if (json.AsText()) return "a text";
    if (json.AsList()) return "a list";
    return json.AsObject() ? "an object" : "null";
}

namespace {

// Lookups return references, so a miss needs an object that outlives the call.
const Json Nothing;

// ---- Conversion with good will ----

[[noreturn]] void Refuse(const Json& json, const char* wanted) {
    throw JsonError(std::string(KindOf(json)) + " is not " + wanted);
}

// Converts to 64 bits first and checks the caller's bounds last, so one path serves both integer
// widths. A real 2.5 becomes 2 and 3.5 becomes 4.
std::optional<int64_t> ToInteger(const Json& json, int64_t least, int64_t most) {
    if (!json.HasValue()) return {};
    int64_t result = 0;
    if (auto integer = json.AsInteger()) {
        result = *integer;
    } else if (auto real = json.AsReal()) {
        double rounded = Maths::RoundHalfEven(*real);
        // Written as a negation so that NaN, which fails both comparisons, is refused too. The
        // upper bound is exclusive because 2^63 is one more than int64_t holds, and casting it
        // would be undefined.
        if (!(rounded >= -0x1p63 && rounded < 0x1p63)) Refuse(json, "a whole number in range");
        result = static_cast<int64_t>(rounded);
    } else if (auto text = json.AsText()) {
        auto parsed = ParseLong(*text);
        if (!parsed) Refuse(json, "a whole number");
        result = *parsed;
    } else if (auto truth = json.AsBool()) {
        result = *truth;
    } else {
        Refuse(json, "a number");
    }
    if (result < least || result > most) Refuse(json, "a whole number in range");
    return result;
}

}  // namespace

Json Json::Of(std::initializer_list<std::pair<std::string_view, Json>> members) {
    Object object;
    for (const auto& [key, member] : members) object.emplace_back(std::string(key), member);
    return object;
}

const Json& Json::operator[](std::string_view key) const {
    const Json* member = AsObject() ? AsObject()->Find(key) : nullptr;
    return member ? *member : Nothing;
}

const Json& Json::operator[](size_t index) const {
    return AsList() && index < AsList()->size() ? (*AsList())[index] : Nothing;
}

const Json& Json::FirstValue(std::initializer_list<std::string_view> keys) const {
    for (auto key : keys)
        if (const Json& member = (*this)[key]; member.HasValue()) return member;
    return Nothing;
}

const Json& Json::FirstKey(std::initializer_list<std::string_view> keys) const {
    for (auto key : keys)
        if (const Json& member = (*this)[key]; member.Exists()) return member;
    return Nothing;
}

void Json::Set(std::string_view key, Json member) {
    // Whatever stood here before, a list or a number for instance, is dropped.
    if (!AsObject()) value = Object();
    (*AsObject())[key] = std::move(member);
}

template <>
std::optional<int32_t> Json::To<int32_t>() const {
    auto number = ToInteger(*this, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max());
    return number ? std::optional(static_cast<int32_t>(*number)) : std::nullopt;
}

template <>
std::optional<int64_t> Json::To<int64_t>() const {
    return ToInteger(*this, std::numeric_limits<int64_t>::min(), std::numeric_limits<int64_t>::max());
}

template <>
std::optional<double> Json::To<double>() const {
    if (!HasValue()) return {};
    if (AsInteger()) return static_cast<double>(*AsInteger());
    if (AsReal()) return *AsReal();
    if (AsBool()) return *AsBool() ? 1 : 0;
    auto parsed = AsText() ? ParseDouble(*AsText()) : std::nullopt;
    if (!parsed) Refuse(*this, "a number");
    return parsed;
}

template <>
std::optional<float> Json::To<float>() const {
    // Goes through double, so it accepts and refuses the same kinds.
    auto number = To<double>();
    return number ? std::optional(static_cast<float>(*number)) : std::nullopt;
}

template <>
std::optional<bool> Json::To<bool>() const {
    if (!HasValue()) return {};
    if (AsBool()) return *AsBool();
    if (AsInteger()) return *AsInteger() != 0;
    if (AsReal()) return *AsReal() != 0;
    // Case and surrounding blanks do not matter, but a text such as "1" is refused although the
    // number 1 is accepted.
    if (AsText() && EqualsIgnoreCase(Trim(*AsText()), "true")) return true;
    if (AsText() && EqualsIgnoreCase(Trim(*AsText()), "false")) return false;
    Refuse(*this, "true or false");
}

template <>
std::optional<std::string> Json::To<std::string>() const {
    if (!HasValue()) return {};
    if (AsText()) return *AsText();
    // Capitalised, unlike the lower-case truths that `Print` writes.
    if (AsBool()) return *AsBool() ? "True" : "False";
    if (AsInteger()) return std::to_string(*AsInteger());
    if (AsReal()) return Shortest(*AsReal());
    Refuse(*this, "a text");
}

template <>
std::optional<Json::Object> Json::To<Json::Object>() const {
    if (!HasValue()) return {};
    // Nothing is converted into an object; even a list is refused.
    if (!AsObject()) Refuse(*this, "an object");
    return *AsObject();
}

}  // namespace engine
