/*
 * Parses JSON text into a tree of JsonValue and lets callers read typed members from it, refusing
 * whatever does not fit instead of repairing it. One Parser goes through the text once by
 * recursive descent, with all its methods moving the same position. Each value keeps the slice of
 * text it came from, so a caller can hash a part exactly as written. The dialect chooses the
 * wording of errors and how strictly the whole part of a number is checked. A fault leaves the
 * parser as a thrown Refusal.
 */
#include "DadaZARA.Levels/Layout/StrictJson.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <set>

#include "core/formats/Scan.h"
#include "core/formats/Unicode.h"

namespace DadaZARA {
namespace {

// One fault in the words of both dialects. {0} is the position in UTF-16 units, {1} the characters at fault.
struct Fault {
    // A wording may leave out either placeholder. It must not use {1} where the call to Fail
    // passes no characters.
    std::string_view layout, published;
};
constexpr Fault Trailing{"末尾存在多余内容（位置 {0}）", "JSON 末尾存在多余内容"};
constexpr Fault EarlyEnd{"意外的文件结尾", "JSON 意外结束"};
constexpr Fault TooDeep{"JSON 嵌套过深", "JSON 嵌套过深"};
constexpr Fault BadCharacter{"非法字符 '{1}'（位置 {0}）", "非法 JSON 字符：'{1}'"};
// Here {1} is the word that was expected, not the one found.
constexpr Fault BadBool{"期望 {1}", "非法布尔值"};
constexpr Fault BadNull{"期望 {1}", "非法 null"};
constexpr Fault BadKey{"对象键必须是字符串（位置 {0}）", "对象 key 必须是字符串"};
constexpr Fault RepeatedKey{"重复字段：{1}", "重复 key：{1}"};
constexpr Fault NoColon{"缺少 ':'（位置 {0}）", "缺少 ':'"};
constexpr Fault OpenObject{"对象未闭合", "对象未结束"};
// The doubled brace stands for a single one, since the wording goes through Format.
constexpr Fault BadObjectSeparator{"对象期望 ',' 或 '}}'（位置 {0}）", "对象分隔符非法"};
constexpr Fault OpenArray{"数组未闭合", "数组未结束"};
constexpr Fault BadArraySeparator{"数组期望 ',' 或 ']'（位置 {0}）", "数组分隔符非法"};
constexpr Fault OpenNumber{"数字不完整", "非法数字：{1}"};
constexpr Fault BadNumber{"数字格式错误", "非法数字：{1}"};
constexpr Fault NoFraction{"小数位缺失", "小数点后缺少数字"};
constexpr Fault NoExponent{"指数位缺失", "指数缺少数字"};
constexpr Fault HugeNumber{"数字超出范围：{1}", "非有限数字"};
constexpr Fault OpenString{"字符串未闭合", "字符串未结束"};
constexpr Fault ControlCharacter{"字符串含控制字符", "字符串含控制字符"};
constexpr Fault OpenEscape{"转义未完成", "字符串转义不完整"};
constexpr Fault BadEscape{"未知转义 \\{1}", "非法转义"};
constexpr Fault OpenUnit{"\\u 转义不完整", "\\u 转义不完整"};
constexpr Fault BadUnit{"\\u 转义不是十六进制", "\\u 转义不是十六进制"};

// For a number that no double holds: whether it is too small for one, rather than too large.
bool Underflows(std::string_view number) {
    // Works out how far the first significant digit stands from the decimal point once the
    // exponent is applied. 1e400 gives 1 - 0 + 400 = 401 and is too large; 0.001e-400 gives 1 - 4
    // - 400 = -403 and is too small. A leading minus moves both positions by one and cancels out.
    const size_t mark = std::min(number.find_first_of("eE"), number.size());
    const double point = static_cast<double>(std::min(number.find('.'), mark));
    const double firstDigit = static_cast<double>(number.find_first_of("123456789"));
    // A double, so that an exponent with very many digits grows towards infinity instead of
    // overflowing an integer.
    double exponent = 0;
    for (const char digit : number.substr(mark))
        if (digit >= '0' && digit <= '9') exponent = exponent * 10 + (digit - '0');
    return point - firstDigit + (number.find('-', mark) == number.npos ? exponent : -exponent) < 0;
}

class Parser {
public:
    // Text and failure are kept as views and must outlive the parser. The description of a fault
    // is put in place of {0} in failure.
    Parser(std::string_view text, JsonDialect dialect, std::string_view failure)
        : text(text), dialect(dialect), failure(failure) {}

    JsonValue ParseDocument() {
        JsonValue value = ParseValue(0);
        SkipWhitespace();
        // A document is a single value, so only white space may follow it.
        if (!AtEnd()) Fail(Trailing);
        return value;
    }

private:
    // Reports the place where the parser stands, so a method must not move past a fault before
    // calling this. The text is counted in UTF-16 units up to there, not in bytes.
    [[noreturn]] void Fail(const Fault& fault, std::string_view characters = {}) const {
        const std::string_view wording = dialect == JsonDialect::Layout ? fault.layout : fault.published;
        throw Refusal(
            engine::Format(failure, engine::Format(wording, engine::Utf16Length(text.substr(0, at)), characters)));
    }

    bool AtEnd() const { return at == text.size(); }
    std::string_view Character() const { return engine::FirstCharacters(text.substr(at), 1); }
    // Moves on only when the character matches. The increment comes last and is never zero, so it
    // also serves as the true result.
    bool Take(char wanted) { return !AtEnd() && text[at] == wanted && ++at; }
    // At the end of the text the search finds nothing, and the minimum turns that into the text's
    // size.
    void SkipWhitespace() { at = std::min(text.find_first_not_of(" \t\n\r", at), text.size()); }
    bool TakeDigits() {
        const size_t from = at;
        while (!AtEnd() && text[at] >= '0' && text[at] <= '9') ++at;
        return at > from;
    }

    JsonValue ParseValue(int depth) {
        SkipWhitespace();
        if (AtEnd()) Fail(EarlyEnd);
        // Bounds the recursion, so that deeply nested input gives an error and does not exhaust
        // the stack. The root has depth 0.
        if (depth > JsonValue::MaxDepth) Fail(TooDeep);
        // Taken after the white space, so Source begins with the value's own first character.
        const size_t start = at;
        const char first = text[at];
        JsonValue value;
        if (Take('{'))
            value = ParseObject(depth);
        else if (Take('['))
            value = ParseArray(depth);
        else if (Take('"'))
            value = {.Kind = JsonKind::String, .String = ParseString()};
        else if (first == '-' || (first >= '0' && first <= '9'))
            value = {.Kind = JsonKind::Number, .Number = ParseNumber()};
        else
            value = ParseLiteral(first);
        // Has to follow the branches, because each of them replaces the whole value and would wipe
        // an earlier Source.
        value.Source = text.substr(start, at - start);
        return value;
    }

    JsonValue ParseLiteral(char first) {
        if (first != 't' && first != 'f' && first != 'n') Fail(BadCharacter, Character());
        const std::string_view word = first == 't' ? "true" : first == 'f' ? "false" : "null";
        // Only the beginning is compared. With "truex" the word is taken and the x is left for the
        // caller to refuse.
        if (!text.substr(at).starts_with(word)) Fail(first == 'n' ? BadNull : BadBool, word);
        at += word.size();
        return {.Kind = first == 'n' ? JsonKind::Null : JsonKind::Bool, .Bool = first == 't'};
    }

    // True after a comma, false after the closing character.
    bool GoesOn(char closing, const Fault& open, const Fault& badSeparator) {
        SkipWhitespace();
        if (AtEnd()) Fail(open);
        if (Take(closing)) return false;
        if (!Take(',')) Fail(badSeparator);
        return true;
    }

    JsonValue ParseObject(int depth) {
        JsonValue object{.Kind = JsonKind::Object};
        SkipWhitespace();
        if (Take('}')) return object;
        std::set<std::string> keys;
        do {
            SkipWhitespace();
            // After a comma the loop comes back here, so a closing brace straight after one is
            // refused.
            if (!Take('"')) Fail(BadKey);
            std::string key = ParseString();
            if (!keys.insert(key).second) Fail(RepeatedKey, key);
            SkipWhitespace();
            if (!Take(':')) Fail(NoColon);
            object.Items.emplace_back(ParseValue(depth + 1)).Key = std::move(key);
        } while (GoesOn('}', OpenObject, BadObjectSeparator));
        return object;
    }

    JsonValue ParseArray(int depth) {
        JsonValue array{.Kind = JsonKind::Array};
        SkipWhitespace();
        if (Take(']')) return array;
        // A comma must be followed by a value: ParseValue refuses a closing bracket there as a bad
        // character.
        do array.Items.push_back(ParseValue(depth + 1));
        while (GoesOn(']', OpenArray, BadArraySeparator));
        return array;
    }

    double ParseNumber() {
        const size_t start = at;
        Take('-');
        // Published takes any run of digits, even none, and leaves the verdict to ReadReal. Layout
        // takes either a single 0 or a run of digits: of 01 it reads the 0, and the 1 left over is
        // refused by whoever reads on.
        if (dialect == JsonDialect::Published)
            TakeDigits();
        else if (!Take('0') && !TakeDigits())
            Fail(AtEnd() ? OpenNumber : BadNumber);
        if (Take('.') && !TakeDigits()) Fail(NoFraction);
        if (Take('e') || Take('E')) {
            // At most one sign is taken: the minus is tried only if there was no plus.
            if (!Take('+')) Take('-');
            if (!TakeDigits()) Fail(NoExponent);
        }

        const std::string_view written = text.substr(start, at - start);
        double number = 0;
        const std::errc error = engine::ReadReal(written.data(), written.data() + written.size(), number).ec;
        if (error == std::errc::invalid_argument) Fail(BadNumber, written);
        // Only a number too large is refused. One too close to zero for a double, such as 1e-400,
        // is let through.
        if (error == std::errc::result_out_of_range && !Underflows(written)) Fail(HugeNumber, written);
        return number;
    }

    // From behind the opening quote.
    std::string ParseString() {
        std::string value;
        // Sees only quotes that end the string, as an escaped one is used up by ParseEscape.
        while (!Take('"')) {
            if (AtEnd()) Fail(OpenString);
            // Without the cast, bytes of UTF-8 characters would be negative where char is signed,
            // and would pass for control characters.
            if (static_cast<unsigned char>(text[at]) < 0x20) Fail(ControlCharacter);
            if (Take('\\'))
                engine::Append(value, ParseEscape());
            else
                value += text[at++];
        }
        return value;
    }

    char32_t ParseEscape() {
        // The two strings run in parallel: n is at index 5 of the letters, and index 5 of the
        // meanings is the line feed.
        constexpr std::string_view Letters = "\"\\/bfnrt", Meanings = "\"\\/\b\f\n\r\t";
        if (AtEnd()) Fail(OpenEscape);
        if (Take('u')) return ParseCodePoint();
        const size_t which = Letters.find(text[at]);
        if (which == Letters.npos) Fail(BadEscape, Character());
        ++at;
        return static_cast<char32_t>(Meanings[which]);
    }

    // Half of a surrogate pair has no UTF-8 form, and becomes U+FFFD.
    char32_t ParseCodePoint() {
        const char32_t high = ParseUnit();
        if (high < 0xD800 || high > 0xDFFF) return high;
        // Either a second half without a first, or a first half with no escape after it.
        if (high >= 0xDC00 || !text.substr(at).starts_with("\\u")) return 0xFFFD;
        const size_t second = at;
        at += 2;
        // Joins both halves, ten bits from each: D83D and DE00 give 0x10000 + 0xF400 + 0x200 =
        // 0x1F600.
        if (const char32_t low = ParseUnit(); low >= 0xDC00 && low <= 0xDFFF)
            return 0x10000 + ((high - 0xD800) << 10) + (low - 0xDC00);
        at = second;
        return 0xFFFD;
    }

    char32_t ParseUnit() {
        if (text.size() - at < 4) Fail(OpenUnit);
        const std::string_view digits = engine::Trim(text.substr(at, 4));
        uint32_t unit = 0;
        const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), unit, 16);
        // from_chars stops at the first character that is no digit and still reports success, so
        // 00G1 is caught only by comparing the end.
        if (error != std::errc() || end != digits.data() + digits.size()) Fail(BadUnit);
        at += 4;
        return unit;
    }

    std::string_view text;
    JsonDialect dialect;
    std::string_view failure;
    // Counts bytes and never passes the size of the text, which the subtraction in ParseUnit
    // relies on.
    size_t at = 0;
};

// A missing member is refused by operator[] with its own message. The message given here is only
// for a member of the wrong kind.
const JsonValue& MemberOfKind(const JsonValue& object, std::string_view key, JsonKind kind,
                              std::string_view otherwise) {
    const JsonValue& member = object[key];
    Demand(member.Kind == kind, otherwise, key);
    return member;
}

}  // namespace

JsonValue JsonValue::Parse(std::string_view text, JsonDialect dialect, std::string_view failure) {
    return Parser(text, dialect, failure).ParseDocument();
}

void JsonValue::RequireExactKeys(std::string_view label, std::span<const std::string_view> keys,
                                 JsonDialect dialect) const {
    const bool layout = dialect == JsonDialect::Layout;
    Demand(Kind == JsonKind::Object, "{0} 必须是对象", label);
    // Missing keys are looked for before unknown ones, so a misspelt key is reported as missing.
    // Since the parser refuses repeated keys, the two passes together leave exactly the wanted
    // set, in any order.
    for (const std::string_view key : keys)
        Demand(std::ranges::find(Items, key, &JsonValue::Key) != Items.end(),
               layout ? "{0} 缺少字段：{1}" : "{0} 缺少字段 {1}", label, key);
    for (const JsonValue& member : Items)
        Demand(std::ranges::find(keys, member.Key) != keys.end(), layout ? "{0} 含未知字段：{1}" : "{0} 含未知字段 {1}",
               label, member.Key);
}

// The reference points into Items, so it lasts only as long as this value does and is not changed.
const JsonValue& JsonValue::operator[](std::string_view key) const {
    const auto found = std::ranges::find(Items, key, &JsonValue::Key);
    Demand(found != Items.end(), "缺少字段 {0}", key);
    return *found;
}

const std::string& JsonValue::ReadString(std::string_view key) const {
    return MemberOfKind(*this, key, JsonKind::String, "{0} 必须是字符串").String;
}

bool JsonValue::ReadBool(std::string_view key) const {
    return MemberOfKind(*this, key, JsonKind::Bool, "{0} 必须是布尔值").Bool;
}

double JsonValue::ReadNumber(std::string_view key) const {
    return MemberOfKind(*this, key, JsonKind::Number, "{0} 必须是数字").Number;
}

int JsonValue::ReadInt(std::string_view key, JsonDialect dialect) const {
    const bool layout = dialect == JsonDialect::Layout;
    const double number =
        layout ? MemberOfKind(*this, key, JsonKind::Number, "{0} 必须是整数").Number : ReadNumber(key);
    // Checked as a double, before the cast could overflow. 1.0 and 1e0 pass as integers, while 1.5
    // and 2147483648 are refused.
    Demand(number == std::floor(number) && number >= INT_MIN && number <= INT_MAX,
           layout ? "{0} 超出 int 范围或不是整数" : "{0} 必须是整数", key);
    return static_cast<int>(number);
}

}  // namespace DadaZARA
