// Between JSON trees and the classes that describe their fields.
#include "core/formats/Json.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "core/formats/Format.h"
#include "core/formats/JsonKind.h"
#include "core/formats/Unicode.h"

namespace engine {

namespace {

// Reads into a value known by its description. An error starts as a reason; every level that it passes on the way
// out puts its name in front.
class RecordReader {
public:
    // Both strings belong to `ReadJson`, which joins them into one message after `Read` has
    // failed.
    RecordReader(JsonNames names, std::string& path, std::string& reason) : names(names), path(path), reason(reason) {}

    // Returns true without writing where null should keep the default, so the caller has to pass
    // in a value that is already initialised. On failure the value may be half filled; the
    // template `ReadJson` reads into a fresh object for that reason.
    bool Read(const Json& json, const ValueType& type, void* value) {
        switch (type.kind) {
            case Kind::Bool:
                return ReadScalar<bool>(json, "true or false", *static_cast<bool*>(value));
            case Kind::Enum:
                // Names are tried first. Anything else goes to `ReadInteger`, which takes the
                // number 2 as well as the text "2" and lets null pass.
                if (json.AsText() && type.parse(value, *json.AsText())) return true;
                return ReadInteger(json, "one of the known names", type, value);
            case Kind::Integer:
                return ReadInteger(json, "a whole number", type, value);
            case Kind::Real:
                if (type.size == sizeof(float)) return ReadScalar<float>(json, "a number", *static_cast<float*>(value));
                return ReadScalar<double>(json, "a number", *static_cast<double*>(value));
            case Kind::Text:
                // Cleared beforehand because `ReadScalar` does not touch the value for null, and
                // null has to empty a text.
                static_cast<std::string*>(value)->clear();
                return ReadScalar<std::string>(json, "a text", *static_cast<std::string*>(value));
            case Kind::Value:
                return (json.AsText() && type.parse(value, *json.AsText())) || Expected("a text of its form", json);
            case Kind::Record:
                if (!json.HasValue()) return true;
                return json.AsObject() ? ReadRecord(json, type.record(), value) : Expected("an object", json);
            case Kind::List:
                // Clearing comes before the null check, so null empties a list that had default
                // items.
                type.clear(value);
                if (!json.HasValue()) return true;
                if (!json.AsList()) return Expected("a list", json);
                // `add` yields the place of the new item, which is then filled by recursion. A
                // failure adds its index to the path, such as "[1]".
                for (size_t i = 0; i < json.AsList()->size(); ++i)
                    if (!Read(json[i], type.element(), type.add(value, {})))
                        return Inside("[" + std::to_string(i) + "]");
                return true;
            case Kind::Map:
                type.clear(value);
                if (!json.HasValue()) return true;
                if (!json.AsObject()) return Expected("an object", json);
                for (const auto& [key, member] : *json.AsObject())
                    if (!Read(member, type.element(), type.add(value, key))) return Inside(key);
                return true;
            case Kind::Optional:
            case Kind::Shared:
                type.clear(value);
                // The element is added only when there is a value to read; otherwise the field
                // stays empty after the clearing.
                return !json.HasValue() || Read(json, type.element(), type.add(value, {}));
            case Kind::Special:
                // Takes the subtree as it is, including null, without any conversion.
                if (type.key == KeyOf<Json>()) return *static_cast<Json*>(value) = json, true;
                [[fallthrough]];
            case Kind::Reference:
                break;
        }
        // The record's description is at fault here and not the payload, so this is an exception
        // and not a false with a reason.
        throw std::logic_error("a field of this kind has no JSON form");
    }

private:
    template <class T>
    bool ReadScalar(const Json& json, const char* what, T& value) {
        try {
            // An empty optional means null or missing, and the value keeps what it had. The text
            // of a JsonError is dropped for the wording of `Expected`, which suits the field's
            // kind.
            if (std::optional<T> read = json.To<T>()) value = std::move(*read);
            return true;
        } catch (const JsonError&) {
            return Expected(what, json);
        }
    }

    // Reads into 64 bits, checks the range of the actual field and then copies as many bytes as
    // the field has.
    bool ReadInteger(const Json& json, const char* what, const ValueType& type, void* value) {
        if (!json.HasValue()) return true;
        int64_t number = 0;
        if (!ReadScalar(json, what, number)) return false;
        // Enums count as signed whatever their description says. A uint8_t has 8 value bits, so
        // `most` is 255 and the least is 0; an int8_t has 7, giving 127 and -128. From 63 bits on
        // the shift would overflow, so INT64_MAX is used directly.
        bool isSigned = type.isSigned || type.kind == Kind::Enum;
        int bits = static_cast<int>(type.size) * 8 - (isSigned ? 1 : 0);
        int64_t most = bits >= 63 ? INT64_MAX : (int64_t(1) << bits) - 1;
        if (number > most || number < (isSigned ? -most - 1 : 0)) {
            reason = "the number is out of range";
            return false;
        }
        std::memcpy(value, &number, type.size);  // little-endian, as everywhere that we run
        return true;
    }

    bool ReadRecord(const Json& json, const TypeInfo& type, void* record) {
        const auto& members = *json.AsObject();
        // Holds the addresses of members that a field has claimed. They stay valid because the
        // payload is not changed during the read.
        std::vector<const Json*> taken;
        JsonExtra* extra = nullptr;
        bool fine = true;
        type.EachField([&](const Field& field) {
            // The visit goes on after a failure, so the remaining fields are skipped here.
            // Otherwise a later field could overwrite the reason or lengthen the path.
            if (!fine) return;
            if (field.type().key == KeyOf<JsonExtra>()) {
                extra = static_cast<JsonExtra*>(field.In(record));
                return;
            }
            const Json* member = Find(members, field.name);
            if (!member) return;
            taken.push_back(member);
            if (!Read(*member, field.type(), field.In(record))) fine = Inside(field.name);
        });
        // Leftovers are known only when all fields have been visited, as the collecting field may
        // stand before others. Comparing addresses and not names matters when case is ignored:
        // with "SHARE" and "share" present, the field claims one and the other is kept as extra.
        if (!fine || !extra) return fine;
        for (const auto& [key, member] : members)
            if (std::find(taken.begin(), taken.end(), &member) == taken.end()) extra->emplace_back(key, member);
        return true;
    }

    const Json* Find(const Json::Object& members, std::string_view name) const {
        const Json* exact = members.Find(name);
        if (exact || names == JsonNames::Exact) return exact;
        // Without an exact match, the first in payload order that differs only in case is taken.
        for (const auto& [key, member] : members)
            if (EqualsIgnoreCase(key, name)) return &member;
        return nullptr;
    }

    // Returns false, as does `Inside`, so that callers can report and leave in one statement.
    bool Expected(const char* what, const Json& json) {
        reason = std::string(what) + " is expected, not " + KindOf(json);
        return false;
    }
    // Builds the path from the innermost name outwards: "quantity", "[1].quantity",
    // "rewards[1].quantity", "next.rewards[1].quantity". No dot is put before a bracket or at the
    // end.
    bool Inside(std::string_view name) {
        path = std::string(name) + (path.empty() || path[0] == '[' ? "" : ".") + path;
        return false;
    }

    JsonNames names;
    std::string &path, &reason;
};

// Fields whose JSON is missing, such as an empty `Maybe`, are left out. Extra members wait until
// all fields are written, so they come last wherever their field is declared.
Json WriteRecord(const TypeInfo& type, const void* value) {
    Json::Object object;
    const JsonExtra* extra = nullptr;
    type.EachField([&](const Field& field) {
        if (field.type().key == KeyOf<JsonExtra>())
            extra = static_cast<const JsonExtra*>(field.In(value));
        else if (Json member = WriteJson(field.type(), field.In(value)); member.Exists())
            object.emplace_back(std::string(field.name), std::move(member));
    });
    // A field wins over an extra member of the same name, which keeps names from appearing twice.
    if (extra)
        for (const auto& [key, member] : *extra)
            if (!object.Find(key)) object.emplace_back(key, member);
    return object;
}

}  // namespace

bool ReadJson(const Json& json, const ValueType& type, void* value, std::string& error, JsonNames names) {
    std::string path, reason;
    if (RecordReader(names, path, reason).Read(json, type, value)) return true;
    // The path is empty when the outermost value itself is of the wrong kind; then the reason
    // stands alone.
    error = path.empty() ? reason : path + ": " + reason;
    return false;
}

Json WriteJson(const ValueType& type, const void* value) {
    // `each` wants a mutable pointer because it hands out mutable items. The visitors below only
    // read them, which is what makes the cast acceptable.
    auto each = [&](const auto& visit) { type.each(const_cast<void*>(value), visit); };
    switch (type.kind) {
        case Kind::Bool:
            return *static_cast<const bool*>(value);
        case Kind::Integer:
        case Kind::Enum: {
            uint64_t bits = 0;
            std::memcpy(&bits, value, type.size);
            // Shifting up and back down copies the sign bit into the unused bytes. An int8_t of -1
            // is read as 0xFF, moved up by 56 bits and returns as -1. Unsigned numbers are already
            // right, as `bits` starts at zero.
            int unused = 64 - 8 * static_cast<int>(type.size);
            if (type.isSigned || type.kind == Kind::Enum) return static_cast<int64_t>(bits << unused) >> unused;
            return bits;
        }
        // Widened directly, a float of 0.1 would print as 0.10000000149011612. Its shortest text
        // "0.1", read again as a double, prints as 0.1.
        case Kind::Real:
            // A float is written with the digits that a float needs.
            if (type.size == sizeof(float))
                return ParseDouble(Shortest(*static_cast<const float*>(value))).value_or(NAN);
            return *static_cast<const double*>(value);
        case Kind::Text:
            return *static_cast<const std::string*>(value);
        case Kind::Value:
            return type.print(value);
        case Kind::Record:
            return WriteRecord(type.record(), value);
        case Kind::List: {
            Json::List list;
            each([&](std::string_view, void* item) { list.push_back(WriteJson(type.element(), item)); });
            return list;
        }
        case Kind::Map: {
            Json::Object object;
            each([&](std::string_view key, void* item) {
                object.emplace_back(std::string(key), WriteJson(type.element(), item));
            });
            return object;
        }
        case Kind::Optional:
        case Kind::Shared: {
            // An empty `Maybe` becomes a missing value, which `WriteRecord` drops, while other
            // empty ones become null. If there is content, the visit below replaces this.
            Json result = type.omitted ? Json() : Json(nullptr);
            each([&](std::string_view, void* item) { result = WriteJson(type.element(), item); });
            return result;
        }
        case Kind::Special:
            if (type.key == KeyOf<Json>()) return *static_cast<const Json*>(value);
            break;
        case Kind::Reference:
            break;
    }
    throw std::logic_error("a field of this kind has no JSON form");
}

}  // namespace engine
