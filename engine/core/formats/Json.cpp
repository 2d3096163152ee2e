#include "core/formats/Json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <unordered_map>

#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "core/maths/Maths.h"

namespace engine {

namespace {

const Json Nothing;

const char* KindOf(const Json& json) {
    if (!json.Exists()) return "nothing";
    if (json.AsBool()) return "a truth";
    if (json.AsInteger() || json.AsReal()) return "a number";
    if (json.AsText()) return "a text";
    if (json.AsList()) return "a list";
    return json.AsObject() ? "an object" : "null";
}

// ---- Text to tree. By hand, because numbers must come back to the last bit and sources by the character. ----

class Parser {
public:
    Parser(std::string_view text, JsonLimits limits) : text(text), limits(limits) {}

    Json Whole() {
        if (text.size() > limits.bytes) Fail("too long");
        if (text.starts_with("\xEF\xBB\xBF")) at = 3;
        Json result = Value();
        if (Next() != 0 || at < text.size()) Fail("something follows the value");
        return result;
    }

    std::string_view Source(std::string_view wanted) {
        std::string_view found;
        if (text.starts_with("\xEF\xBB\xBF")) at = 3;
        if (Next() != '{') return found;
        Members([&](std::string key) {
            Next();
            size_t begin = at;
            Value();
            if (key == wanted) found = text.substr(begin, at - begin);
        });
        return found;
    }

    std::string Place() const {
        std::string_view before = text.substr(0, at);
        auto line = std::count(before.begin(), before.end(), '\n') + 1;
        before.remove_prefix(before.rfind('\n') + 1);  // npos + 1 is 0
        return "line " + std::to_string(line) + ", column " + std::to_string(CharacterCount(before) + 1);
    }

private:
    [[noreturn]] static void Fail(const char* what) { throw JsonError(what); }

    char Peek() const { return at < text.size() ? text[at] : '\0'; }
    char Next() {
        while (at < text.size() && std::string_view(" \t\r\n").find(text[at]) != std::string_view::npos) ++at;
        return Peek();
    }
    bool Skip(std::string_view word) {
        if (!text.substr(at).starts_with(word)) return false;
        at += word.size();
        return true;
    }

    Json Value() {
        switch (Next()) {
            case '{': {
                Json::Object object;
                std::unordered_map<std::string, size_t> places;  // of the members, once they are many
                Members([&](std::string key) {
                    Json member = Value();
                    Json* earlier = nullptr;
                    if (object.size() < 32) {
                        earlier = object.Find(key);
                    } else {
                        for (size_t i = places.size(); i < object.size(); ++i) places.emplace(object.at(i).first, i);
                        if (auto place = places.find(key); place != places.end())
                            earlier = &object.at(place->second).second;
                    }
                    if (earlier)
                        *earlier = std::move(member);
                    else
                        object.emplace_back(std::move(key), std::move(member));
                });
                return object;
            }
            case '[': {
                Json::List list;
                Enter();
                if (Next() == ']')
                    ++at;
                else
                    do list.push_back(Value());
                    while (More(']'));
                --depth;
                return list;
            }
            case '"':
                return Text();
            case 't':
                if (Skip("true")) return true;
                break;
            case 'f':
                if (Skip("false")) return false;
                break;
            case 'n':
                if (Skip("null")) return nullptr;
                break;
            case '\0':
                if (at >= text.size()) Fail("the text ends too early");
                break;
            default:
                if (Peek() == '-' || IsDigit(Peek())) return Number();
        }
        Fail("a value is expected");
    }

    template <class Read>
    void Members(Read read) {
        Enter();
        if (Next() == '}') {
            ++at;
        } else {
            do {
                if (Next() != '"') Fail("a name in quotes is expected");
                std::string key = Text();
                if (Next() != ':') Fail("a colon is expected");
                ++at;
                read(std::move(key));
            } while (More('}'));
        }
        --depth;
    }
    void Enter() {
        ++at;
        if (++depth > limits.depth) Fail("too deeply nested");
    }
    bool More(char end) {
        char next = Next();
        if (next != ',' && next != end) Fail(end == '}' ? "a comma or } is expected" : "a comma or ] is expected");
        ++at;
        return next == ',';
    }

    static bool IsDigit(char c) { return c >= '0' && c <= '9'; }
    void Digits() {
        if (!IsDigit(Peek())) Fail("a digit is expected");
        while (IsDigit(Peek())) ++at;
    }
    Json Number() {
        size_t begin = at;
        Skip("-");
        if (!Skip("0"))
            Digits();
        else if (IsDigit(Peek()))
            Fail("a number begins with 0");
        bool whole = true;
        if (Skip(".")) whole = false, Digits();
        if (Skip("e") || Skip("E")) {
            whole = false;
            if (!Skip("+")) Skip("-");
            Digits();
        }
        const char *first = text.data() + begin, *last = text.data() + at;
        int64_t integer;
        if (whole && std::from_chars(first, last, integer).ec == std::errc()) return integer;
        double real = 0;
        if (std::from_chars(first, last, real).ec == std::errc()) return real;
        // Out of range: tiny ones are 0, huge ones no number that anybody could use.
        if (std::fabs(std::strtod(std::string(first, last).c_str(), nullptr)) > 1) Fail("the number is too large");
        return 0.0;
    }

    std::string Text() {
        std::string result;
        for (++at;;) {
            size_t begin = at;
            while (at < text.size() && text[at] != '"' && text[at] != '\\' &&
                   static_cast<unsigned char>(text[at]) >= 0x20)
                ++at;
            std::string_view plain = text.substr(begin, at - begin);
            if (!IsValidUtf8(plain)) Fail("the text is damaged");
            result += plain;
            if (at >= text.size()) Fail("a text does not end");
            if (Skip("\"")) return result;
            if (!Skip("\\")) Fail("a line break or control character stands in a text");
            constexpr std::string_view Letters = "\"\\/bfnrt", Meanings = "\"\\/\b\f\n\r\t";
            if (size_t index = Letters.find(Peek()); index != std::string_view::npos && Peek())
                ++at, result += Meanings[index];
            else if (Skip("u"))
                Append(result, Escaped());
            else
                Fail("an unknown escape");
        }
    }
    char32_t Escaped() {
        char32_t unit = Hexadecimal();
        // Two halves make one character beyond the first 65,536; a lone one becomes a replacement character.
        if (unit < 0xD800 || unit > 0xDBFF || !text.substr(at).starts_with("\\u")) return unit;
        size_t before = at;
        at += 2;
        char32_t second = Hexadecimal();
        if (second >= 0xDC00 && second <= 0xDFFF) return 0x10000 + ((unit - 0xD800) << 10) + (second - 0xDC00);
        at = before;
        return unit;
    }
    char32_t Hexadecimal() {
        uint32_t value = 0;
        const char* begin = text.data() + at;
        if (text.size() - at < 4 || std::from_chars(begin, begin + 4, value, 16).ptr != begin + 4)
            Fail("an unknown escape");
        at += 4;
        return value;
    }

    std::string_view text;
    JsonLimits limits;
    size_t at = 0;
    int depth = 0;
};

// ---- Tree to text ----

void PrintText(std::string& out, std::string_view text) {
    out += '"';
    std::string mended;
    if (!IsValidUtf8(text)) {
        for (char32_t character : Characters(text)) Append(mended, character);
        text = mended;
    }
    for (char c : text) {
        constexpr std::string_view Special = "\"\\\b\f\n\r\t", Letters = "\"\\bfnrt";
        if (size_t index = Special.find(c); index != std::string_view::npos) {
            out += '\\';
            out += Letters[index];
        } else if (static_cast<unsigned char>(c) < 0x20) {
            out += Format("\\u{0:x4}", static_cast<int>(c));
        } else {
            out += c;
        }
    }
    out += '"';
}

// `indent` is the present depth, or negative for one line.
void PrintValue(std::string& out, const Json& json, int indent) {
    int inner = indent < 0 ? indent : indent + 1;
    auto newLine = [&](int depth) {
        if (depth >= 0) out += '\n', out.append(static_cast<size_t>(depth) * 2, ' ');
    };
    auto block = [&](char open, char close, const auto& items, auto print) {
        out += open;
        bool any = false;
        for (const auto& item : items) {
            if constexpr (requires { item.first; })
                if (!item.second.Exists()) continue;
            if (any) out += ',';
            any = true;
            newLine(inner);
            print(item);
        }
        if (any) newLine(indent);
        out += close;
    };
    if (auto truth = json.AsBool())
        out += *truth ? "true" : "false";
    else if (auto integer = json.AsInteger())
        out += std::to_string(*integer);
    else if (auto real = json.AsReal())
        out += std::isfinite(*real) ? Shortest(*real) : "null";
    else if (auto text = json.AsText())
        PrintText(out, *text);
    else if (auto list = json.AsList())
        block('[', ']', *list, [&](const Json& item) { PrintValue(out, item, inner); });
    else if (auto object = json.AsObject())
        block('{', '}', *object, [&](const auto& member) {
            PrintText(out, member.first);
            out += indent < 0 ? ":" : ": ";
            PrintValue(out, member.second, inner);
        });
    else
        out += "null";
}

// ---- Conversion with good will ----

// Errors end in logs, and a value may be a token or a phone number: they tell its kind only.
[[noreturn]] void Refuse(const Json& json, const char* wanted) {
    throw JsonError(std::string(KindOf(json)) + " is not " + wanted);
}

std::optional<int64_t> ToInteger(const Json& json, int64_t least, int64_t most) {
    if (!json.HasValue()) return {};
    int64_t result = 0;
    if (auto integer = json.AsInteger()) {
        result = *integer;
    } else if (auto real = json.AsReal()) {
        double rounded = Maths::RoundHalfEven(*real);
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
    auto number = To<double>();
    return number ? std::optional(static_cast<float>(*number)) : std::nullopt;
}

template <>
std::optional<bool> Json::To<bool>() const {
    if (!HasValue()) return {};
    if (AsBool()) return *AsBool();
    if (AsInteger()) return *AsInteger() != 0;
    if (AsReal()) return *AsReal() != 0;
    if (AsText() && EqualsIgnoreCase(Trim(*AsText()), "true")) return true;
    if (AsText() && EqualsIgnoreCase(Trim(*AsText()), "false")) return false;
    Refuse(*this, "true or false");
}

template <>
std::optional<std::string> Json::To<std::string>() const {
    if (!HasValue()) return {};
    if (AsText()) return *AsText();
    if (AsBool()) return *AsBool() ? "True" : "False";
    if (AsInteger()) return std::to_string(*AsInteger());
    if (AsReal()) return Shortest(*AsReal());
    Refuse(*this, "a text");
}

template <>
std::optional<Json::Object> Json::To<Json::Object>() const {
    if (!HasValue()) return {};
    if (!AsObject()) Refuse(*this, "an object");
    return *AsObject();
}

std::string Json::Print() const {
    std::string out;
    PrintValue(out, *this, -1);
    return out;
}

std::string Json::PrintIndented() const {
    std::string out;
    PrintValue(out, *this, 0);
    return out;
}

std::optional<Json> ParseJson(std::string_view text, std::string& error, JsonLimits limits) {
    Parser parser(text, limits);
    try {
        return parser.Whole();
    } catch (const JsonError& problem) {
        error = parser.Place() + ": " + problem.what();
        return {};
    }
}

std::string_view JsonSource(std::string_view text, std::string_view key) {
    try {
        return Parser(text, {.depth = std::numeric_limits<int>::max()}).Source(key);
    } catch (const JsonError&) {
        return {};
    }
}

// ---- Records ----

namespace {

// Reads into a value known by its description. An error starts as a reason; every level that it passes on the way
// out puts its name in front.
class RecordReader {
public:
    RecordReader(JsonNames names, std::string& path, std::string& reason) : names(names), path(path), reason(reason) {}

    bool Read(const Json& json, const ValueType& type, void* value) {
        switch (type.kind) {
            case Kind::Bool:
                return ReadScalar<bool>(json, "true or false", *static_cast<bool*>(value));
            case Kind::Enum:
                if (json.AsText() && type.parse(value, *json.AsText())) return true;
                return ReadInteger(json, "one of the known names", type, value);
            case Kind::Integer:
                return ReadInteger(json, "a whole number", type, value);
            case Kind::Real:
                if (type.size == sizeof(float)) return ReadScalar<float>(json, "a number", *static_cast<float*>(value));
                return ReadScalar<double>(json, "a number", *static_cast<double*>(value));
            case Kind::Text:
                static_cast<std::string*>(value)->clear();
                return ReadScalar<std::string>(json, "a text", *static_cast<std::string*>(value));
            case Kind::Value:
                return (json.AsText() && type.parse(value, *json.AsText())) || Expected("a text of its form", json);
            case Kind::Record:
                if (!json.HasValue()) return true;
                return json.AsObject() ? ReadRecord(json, type.record(), value) : Expected("an object", json);
            case Kind::List:
                type.clear(value);
                if (!json.HasValue()) return true;
                if (!json.AsList()) return Expected("a list", json);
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
                return !json.HasValue() || Read(json, type.element(), type.add(value, {}));
            case Kind::Special:
                if (type.key == KeyOf<Json>()) return *static_cast<Json*>(value) = json, true;
                [[fallthrough]];
            case Kind::Reference:
                break;
        }
        throw std::logic_error("a field of this kind has no JSON form");
    }

private:
    template <class T>
    bool ReadScalar(const Json& json, const char* what, T& value) {
        try {
            if (std::optional<T> read = json.To<T>()) value = std::move(*read);
            return true;
        } catch (const JsonError&) {
            return Expected(what, json);
        }
    }

    bool ReadInteger(const Json& json, const char* what, const ValueType& type, void* value) {
        if (!json.HasValue()) return true;
        int64_t number = 0;
        if (!ReadScalar(json, what, number)) return false;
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
        std::vector<const Json*> taken;
        JsonExtra* extra = nullptr;
        bool fine = true;
        type.EachField([&](const Field& field) {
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
        if (!fine || !extra) return fine;
        for (const auto& [key, member] : members)
            if (std::find(taken.begin(), taken.end(), &member) == taken.end()) extra->emplace_back(key, member);
        return true;
    }

    const Json* Find(const Json::Object& members, std::string_view name) const {
        const Json* exact = members.Find(name);
        if (exact || names == JsonNames::Exact) return exact;
        for (const auto& [key, member] : members)
            if (EqualsIgnoreCase(key, name)) return &member;
        return nullptr;
    }

    bool Expected(const char* what, const Json& json) {
        reason = std::string(what) + " is expected, not " + KindOf(json);
        return false;
    }
    bool Inside(std::string_view name) {
        path = std::string(name) + (path.empty() || path[0] == '[' ? "" : ".") + path;
        return false;
    }

    JsonNames names;
    std::string &path, &reason;
};

}  // namespace

bool ReadJson(const Json& json, const ValueType& type, void* value, std::string& error, JsonNames names) {
    std::string path, reason;
    if (RecordReader(names, path, reason).Read(json, type, value)) return true;
    error = path.empty() ? reason : path + ": " + reason;
    return false;
}

Json WriteJson(const ValueType& type, const void* value) {
    auto each = [&](const auto& visit) { type.each(const_cast<void*>(value), visit); };
    switch (type.kind) {
        case Kind::Bool:
            return *static_cast<const bool*>(value);
        case Kind::Integer:
        case Kind::Enum: {
            uint64_t bits = 0;
            std::memcpy(&bits, value, type.size);
            int unused = 64 - 8 * static_cast<int>(type.size);
            if (type.isSigned || type.kind == Kind::Enum) return static_cast<int64_t>(bits << unused) >> unused;
            return bits;
        }
        case Kind::Real:
            // A float is written with the digits that a float needs.
            if (type.size == sizeof(float))
                return ParseDouble(Shortest(*static_cast<const float*>(value))).value_or(NAN);
            return *static_cast<const double*>(value);
        case Kind::Text:
            return *static_cast<const std::string*>(value);
        case Kind::Value:
            return type.print(value);
        case Kind::Record: {
            Json::Object object;
            const JsonExtra* extra = nullptr;
            type.record().EachField([&](const Field& field) {
                if (field.type().key == KeyOf<JsonExtra>())
                    extra = static_cast<const JsonExtra*>(field.In(value));
                else if (Json member = WriteJson(field.type(), field.In(value)); member.Exists())
                    object.emplace_back(std::string(field.name), std::move(member));
            });
            if (extra)
                for (const auto& [key, member] : *extra)
                    if (!object.Find(key)) object.emplace_back(key, member);
            return object;
        }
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
