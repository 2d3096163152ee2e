#pragma once
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

// Texts with values in them, the same on every phone. A label is filled, anything without markup is formatted:
//
//     label->SetText(Fill(GetText("第{0}关 {1:F1}%"), level, share));
//     label->SetText(Fill(GetText("{{name}}加入了团队"), {{"name", nickname}}));
//     file = Format("level-{0:D3}.json", level);
//
// {0} is the first value, {{ and }} are braces. Behind a comma stands a least width (negative: flush left), behind a
// colon the form: F2 (two decimals), N0 (thousands separators), P0 (percent), D5 (five digits), X4 (hexadecimal), a
// picture such as 0.#, #,0.## or 00, or a date's yyyy-MM-dd HH:mm. Halves round to even.
// Developers' log lines are better off with Log.h, whose formats the compiler checks.
namespace engine {

struct DateTime;

// One thing to put into a text. It refers to strings and dates, so it does not outlive the call.
class FormatValue {
public:
    FormatValue(bool value) : kind(Kind::Text), text(value ? "True" : "False") {}
    template <class T>
        requires std::is_integral_v<T>
    FormatValue(T value)
        : kind(Kind::Integer),
          negative(value < T()),
          integer(negative ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value)) {}
    FormatValue(float value) : kind(Kind::Single), real(value) {}
    FormatValue(double value) : kind(Kind::Real), real(value) {}
    FormatValue(std::string_view value) : kind(Kind::Text), text(value) {}
    FormatValue(const std::string& value) : kind(Kind::Text), text(value) {}
    FormatValue(const char* value) : kind(Kind::Text), text(value ? value : "") {}
    FormatValue(const DateTime& value) : kind(Kind::Date), date(&value) {}
    // A text of our own whose tags shall act where it is filled in.
    static FormatValue Markup(std::string_view value) {
        FormatValue result(value);
        result.markup = true;
        return result;
    }

    // False when the form means nothing for this value.
    bool Print(std::string& result, std::string_view form) const;
    bool IsForeignText() const { return kind == Kind::Text && !markup; }

private:
    enum class Kind : uint8_t { Integer, Single, Real, Text, Date } kind;
    bool negative = false, markup = false;
    uint64_t integer = 0;
    double real = 0;
    std::string_view text;
    const DateTime* date = nullptr;
};
using FormatValues = std::span<const FormatValue>;
struct NamedValue {
    std::string_view name;
    FormatValue value;
};

// A malformed format, or one that asks for a value that is not there, comes back as it is.
std::string FormatAll(std::string_view format, FormatValues values);
std::string FillAll(std::string_view format, FormatValues values);
// Gives nothing and the reason instead.
std::optional<std::string> TryFormat(std::string_view format, FormatValues values, std::string& error);

template <class... Values>
std::string Format(std::string_view format, const Values&... values) {
    const FormatValue all[] = {FormatValue(values)..., FormatValue(0)};
    return FormatAll(format, {all, sizeof...(values)});
}

// For labels that read markup: whatever is put in looks as written, nothing in it acts as a tag.
template <class... Values>
std::string Fill(std::string_view format, const Values&... values) {
    const FormatValue all[] = {FormatValue(values)..., FormatValue(0)};
    return FillAll(format, {all, sizeof...(values)});
}
// Puts values in place of "{{name}}". Names without a value stay.
std::string Fill(std::string_view text, std::initializer_list<NamedValue> values);
// The same for a text that is shown alone.
std::string EscapeMarkup(std::string_view text);

// One value in one form: FormatNumber(12.5, "0.##").
std::string FormatNumber(FormatValue value, std::string_view form);
// The fewest digits that read back as the same number: "0.1", "150", "1E+20".
std::string Shortest(double value);
std::string Shortest(float value);
// At most `digits` significant digits: General(1.0 / 3, 9) is "0.333333333".
std::string General(double value, int digits);

// Blanks around and a sign are fine; anything else, or a value out of range, is nothing.
std::optional<int32_t> ParseInt(std::string_view text);
std::optional<int64_t> ParseLong(std::string_view text);
std::optional<double> ParseDouble(std::string_view text);  // also with an exponent; finite

}  // namespace engine
