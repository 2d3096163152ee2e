// JSON as text: read into a tree, and written from one.
#include "core/formats/Json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <unordered_map>

#include "core/formats/Format.h"
#include "core/formats/Scan.h"
#include "core/formats/Unicode.h"

namespace engine {

namespace {

// ---- Text to tree. By hand, because numbers must come back to the last bit. ----

class Parser {
public:
    // Keeps a view and not a copy, so the text must outlive the parser. One parser reads one text,
    // since position and depth are not reset.
    Parser(std::string_view text, JsonLimits limits) : text(text), limits(limits) {}

    // The size is checked before anything is read. A byte order mark is stepped over, being no
    // part of the value.
    Json Whole() {
        if (text.size() > limits.bytes) Fail("too long");
        if (text.starts_with("\xEF\xBB\xBF")) at = 3;
        Json result = Value();
        // `Next` gives 0 at the end but also for a zero byte in the text, so the position has to
        // tell the two apart.
        if (Next() != 0 || at < text.size()) Fail("something follows the value");
        return result;
    }

    // Worked out only after a failure, from where `at` then stands. Whoever calls `Fail` therefore
    // decides the reported place by how far it has advanced.
    std::string Place() const {
        std::string_view before = text.substr(0, at);
        auto line = std::count(before.begin(), before.end(), '\n') + 1;
        before.remove_prefix(before.rfind('\n') + 1);  // npos + 1 is 0
        return "line " + std::to_string(line) + ", column " + std::to_string(CharacterCount(before) + 1);
    }

private:
    [[noreturn]] static void Fail(const char* what) { throw JsonError(what); }

    // The end of the text reads as a zero byte, so callers can look at a character without
    // checking the length first.
    char Peek() const { return at < text.size() ? text[at] : '\0'; }
    char Next() {
        while (at < text.size() && std::string_view(" \t\r\n").find(text[at]) != std::string_view::npos) ++at;
        return Peek();
    }
    // Moves only on a full match, so a failed try leaves `at` where it was and another can follow.
    bool Skip(std::string_view word) {
        if (!text.substr(at).starts_with(word)) return false;
        at += word.size();
        return true;
    }

    Json Value() {
        switch (Next()) {
            case '{':
                return Object();
            case '[':
                return List();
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
                // A real zero byte inside the text is not the end and is reported as a value that
                // is expected.
                if (at >= text.size()) Fail("the text ends too early");
                break;
            default:
                if (Peek() == '-' || IsDigit(Peek())) return Number();
        }
        Fail("a value is expected");
    }

    Json Object() {
        Json::Object object;
        std::unordered_map<std::string, size_t> places;  // of the members, once they are many
        Enter();
        if (Next() == '}')
            ++at;
        else
            do Member(object, places);
            while (More('}'));
        // Undone only on success; after a failure the exception ends the whole parse anyway.
        --depth;
        return object;
    }

    void Member(Json::Object& object, std::unordered_map<std::string, size_t>& places) {
        if (Next() != '"') Fail("a name in quotes is expected");
        std::string key = Text();
        if (Next() != ':') Fail("a colon is expected");
        ++at;
        Json member = Value();
        Json* earlier = nullptr;
        // Up to 32 members a plain search does. From then on `places` maps names to positions and
        // is brought up to date before each lookup: the first time it takes in 32 entries, later
        // at most the one member added since. This keeps large objects from taking quadratic time.
        if (object.size() < 32) {
            earlier = object.Find(key);
        } else {
            for (size_t i = places.size(); i < object.size(); ++i) places.emplace(object.at(i).first, i);
            if (auto place = places.find(key); place != places.end()) earlier = &object.at(place->second).second;
        }
        // The last of several equal names gives the value, the first gives the position.
        if (earlier)
            *earlier = std::move(member);
        else
            object.emplace_back(std::move(key), std::move(member));
    }

    // After a comma `Value` is called without looking for the bracket, which is why "[1,]" is
    // refused.
    Json List() {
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

    // Steps over the opening bracket and counts the level. Objects and lists nest by recursion, so
    // this limit also bounds the use of the stack.
    void Enter() {
        ++at;
        if (++depth > limits.depth) Fail("too deeply nested");
    }
    // Consumes the comma or closing bracket and tells whether another entry must follow.
    bool More(char end) {
        char next = Next();
        if (next != ',' && next != end) Fail(end == '}' ? "a comma or } is expected" : "a comma or ] is expected");
        ++at;
        return next == ',';
    }

    // Demands at least one digit, so "-", "1." and "1e" are refused.
    void Digits() {
        if (!IsDigit(Peek())) Fail("a digit is expected");
        while (IsDigit(Peek())) ++at;
    }
    // Checks the JSON grammar first and converts afterwards, because the conversion functions
    // accept forms that JSON does not, such as leading zeros.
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
        // Whole numbers beyond int64_t fail here and are read as doubles below:
        // 9223372036854775807 stays an integer, 9223372036854775808 becomes a real.
        if (whole && std::from_chars(first, last, integer).ec == std::errc()) return integer;
        double real = 0;
        if (ReadReal(first, last, real).ec == std::errc()) return real;
        // Out of range: tiny ones are 0, huge ones no number that anybody could use.
        if (std::fabs(std::strtod(std::string(first, last).c_str(), nullptr)) > 1) Fail("the number is too large");
        // Reached by numbers such as 1e-400, which are too close to zero for a double.
        return 0.0;
    }

    // Starts on the opening quote and ends behind the closing one. Stretches without escapes are
    // copied whole, and each turn of the loop then handles the one character that stopped the
    // stretch.
    std::string Text() {
        std::string result;
        for (++at;;) {
            size_t begin = at;
            while (at < text.size() && text[at] != '"' && text[at] != '\\' &&
                   static_cast<unsigned char>(text[at]) >= 0x20)
                ++at;
            std::string_view plain = text.substr(begin, at - begin);
            // Checking stretch by stretch is enough: they stop at ASCII characters or at the end,
            // and neither can split a character of several bytes.
            if (!IsValidUtf8(plain)) Fail("the text is damaged");
            result += plain;
            if (at >= text.size()) Fail("a text does not end");
            if (Skip("\"")) return result;
            if (!Skip("\\")) Fail("a line break or control character stands in a text");
            // The two strings run in parallel: the letter n at index 5 stands for the line feed at
            // index 5.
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
        // The second escape was no matching half. Going back lets `Text` read it as a character of
        // its own.
        at = before;
        return unit;
    }
    char32_t Hexadecimal() {
        uint32_t value = 0;
        const char* begin = text.data() + at;
        // The length is checked first so that nothing is read past the view. The end pointer shows
        // whether all four characters were hexadecimal digits; for "00g0" it stops after two.
        if (text.size() - at < 4 || std::from_chars(begin, begin + 4, value, 16).ptr != begin + 4)
            Fail("an unknown escape");
        at += 4;
        return value;
    }

    std::string_view text;
    JsonLimits limits;
    // Counts bytes and never exceeds the size of the text, which `substr` relies on.
    size_t at = 0;
    int depth = 0;
};

// ---- Tree to text ----

void PrintText(std::string& out, std::string_view text) {
    out += '"';
    // Declared outside the branch because `text` may point into it until the loop below is done.
    std::string mended;
    if (!IsValidUtf8(text)) {
        for (char32_t character : Characters(text)) Append(mended, character);
        text = mended;
    }
    for (char c : text) {
        // Parallel strings again, this time from character to escape letter. The slash is missing
        // because it needs no escape.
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
    // A negative indent is passed down unchanged, so one-line output stays on one line at every
    // depth.
    int inner = indent < 0 ? indent : indent + 1;
    auto newLine = [&](int depth) {
        if (depth >= 0) out += '\n', out.append(static_cast<size_t>(depth) * 2, ' ');
    };
    auto block = [&](char open, char close, const auto& items, auto print) {
        out += open;
        bool any = false;
        for (const auto& item : items) {
            // Only object members have a `first`. Missing members are skipped together with their
            // names, but a missing list item is printed as null so that the items behind it keep
            // their positions.
            if constexpr (requires { item.first; })
                if (!item.second.Exists()) continue;
            if (any) out += ',';
            any = true;
            newLine(inner);
            print(item);
        }
        // Without entries no line is broken, so empty lists and objects print as [] and {} even
        // when indented.
        if (any) newLine(indent);
        out += close;
    };
    // JSON has no form for infinity or NaN, so such reals are written as null, as is a missing
    // value on its own.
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

}  // namespace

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
    // Stands outside the try block because the handler still needs its position to say where the
    // error is.
    Parser parser(text, limits);
    try {
        return parser.Whole();
    } catch (const JsonError& problem) {
        error = parser.Place() + ": " + problem.what();
        return {};
    }
}

}  // namespace engine
