#pragma once
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "core/reflection/Reflect.h"

// JSON as a tree, and described records from and to it:
//
//     struct MailRow { int64_t mailId = 0; std::string title; Maybe<int> status; DESCRIBE(MailRow, Record, mailId,
//     title, status) };
//
//     MailRow row;
//     std::string error;
//     if (!ReadJsonText(text, row, error)) …          // "status: a number is expected, not a text"
//     body = WriteJson(row).Print();              // {"mailId":7,"title":"…"}
namespace engine {

// What a payload holds cannot become what was asked for.
struct JsonError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class Json {
public:
    using List = std::vector<Json>;
    using Object = OrderedMap<Json>;  // members keep the order in which they came

    // Nothing at all: what a missing member reads as. Written, it leaves no trace; JSON's null is nullptr.
    Json() = default;
    Json(std::nullptr_t) : value(nullptr) {}
    Json(std::same_as<bool> auto truth) : value(truth) {}
    template <std::integral T>
        requires(!std::same_as<T, bool>)
    Json(T number) : value(Whole(number)) {}
    Json(std::floating_point auto number) : value(static_cast<double>(number)) {}
    Json(std::string text) : value(std::move(text)) {}
    Json(std::string_view text) : value(std::string(text)) {}
    Json(const char* text) : value(std::string(text)) {}
    Json(List items) : value(std::move(items)) {}
    Json(Object members) : value(std::move(members)) {}
    // Json::Of({{"code", 200}, {"data", nullptr}})
    static Json Of(std::initializer_list<std::pair<std::string_view, Json>> members);

    bool Exists() const { return value.index() != 0; }
    // Neither missing nor null.
    bool HasValue() const { return value.index() > 1; }

    // The content when it is of that kind, else none.
    const bool* AsBool() const { return std::get_if<bool>(&value); }
    const int64_t* AsInteger() const { return std::get_if<int64_t>(&value); }
    const double* AsReal() const {
        return std::get_if<double>(&value);
    }  // a number with a fraction, exponent or beyond 64 bits
    const std::string* AsText() const { return std::get_if<std::string>(&value); }
    const List* AsList() const { return std::get_if<List>(&value); }
    const Object* AsObject() const { return std::get_if<Object>(&value); }
    List* AsList() { return std::get_if<List>(&value); }
    Object* AsObject() { return std::get_if<Object>(&value); }

    // Nothing where there is no such member or item.
    const Json& operator[](std::string_view key) const;
    const Json& operator[](size_t index) const;
    // The first of these members that has a value: payloads come in camelCase or snake_case.
    const Json& FirstValue(std::initializer_list<std::string_view> keys) const;
    // The first of these members that is there at all, even when it is null.
    const Json& FirstKey(std::initializer_list<std::string_view> keys) const;

    // Makes an object of anything that is none.
    void Set(std::string_view key, Json member);

    // The value as T, read with good will: texts that hold numbers, numbers for texts, halves rounded to even,
    // 1 and 0 for truths. Nothing for null or missing; JsonError for what cannot be converted. T is int32_t, int64_t,
    // float, double, bool, std::string or Json::Object.
    template <class T>
    std::optional<T> To() const;

    std::string Print() const;          // compact
    std::string PrintIndented() const;  // for people

    bool operator==(const Json&) const = default;

private:
    using Value = std::variant<std::monostate, std::nullptr_t, bool, int64_t, double, std::string, List, Object>;
    template <class T>
    static Value Whole(T number) {
        if (std::in_range<int64_t>(number)) return static_cast<int64_t>(number);
        return static_cast<double>(number);
    }
    Value value;
};

// In a record: all members that no other field takes. They are written behind the fields, at the same level.
struct JsonExtra : Json::Object {};

struct JsonLimits {
    int depth = 64;
    size_t bytes = 64 << 20;
};
// Strict: one complete value. Nothing, and what is wrong with its line and column, for anything else.
std::optional<Json> ParseJson(std::string_view text, std::string& error, JsonLimits limits = {});

enum class JsonNames : uint8_t { Exact, IgnoreCase };  // the exact name wins

bool ReadJson(const Json& json, const ValueType& type, void* value, std::string& error, JsonNames names);
Json WriteJson(const ValueType& type, const void* value);

// Unknown members are ignored, missing ones leave the field's default. Null empties texts, lists, maps, optional and
// shared values; elsewhere it counts as missing. Numbers, truths and texts are read with the good will of `To`. What
// cannot be converted fails: `error` names the field but never quotes the payload, and `value` stays as it was.
template <class T>
bool ReadJson(const Json& json, T& value, std::string& error, JsonNames names = JsonNames::Exact) {
    T fresh{};
    if (!ReadJson(json, TypeOf<T>(), &fresh, error, names)) return false;
    value = std::move(fresh);
    return true;
}
template <class T>
bool ReadJsonText(std::string_view text, T& value, std::string& error, JsonNames names = JsonNames::Exact) {
    auto json = ParseJson(text, error);
    return json && ReadJson(*json, value, error, names);
}

// All fields in order of declaration, base classes first; empty Maybe fields are left out, others are null.
template <class T>
Json WriteJson(const T& value) {
    return WriteJson(TypeOf<T>(), &value);
}

}  // namespace engine
