/*
 * Writes values into texts and reads numbers back out of them. Formatting and filling by index run
 * through Compose, which looks for braces, has ReadItem take an item apart, lets
 * FormatValue::Print write the value and Insert pad it. Print sends a number to Plain, GeneralText
 * or DrawPicture, depending on the form; each expects digits that were rounded before. Filling by
 * name has its own scan but shares Print and EscapeMarkup. The parsers share Parse, which handles
 * blanks and the plus sign.
 */
#include "core/formats/Format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <tuple>
#include <vector>

#include "core/formats/Scan.h"
#include "core/formats/Time.h"
#include "core/formats/Unicode.h"

// Every number becomes a row of decimal digits first: whole numbers as they are, others with the fewest digits that
// read back as the same number. Rounding and pictures then work on what a person would have written, so 0.145 with
// two decimals is a true half.
namespace engine {

namespace {

// The value is 0.DIGITS times 10^point: 12.5 is "125" with point 2, 0.00125 is "125" with point
// -2.
struct Decimal {
    bool negative = false;
    std::string digits;  // without zeros in front; empty for 0
    int point = 0;       // how many of them stand before the point; may be negative or beyond the last

    // The value must be finite, so callers ask PrintSpecial first. The type matters: 0.1f gives
    // the digit 1 as a float, but 10000000149011612 once widened to double.
    template <class Number>
    static Decimal Of(Number value) {
        char text[64];
        return Read({text, std::to_chars(text, text + sizeof(text), value, std::chars_format::scientific).ptr});
    }

    // "-1.25e+02"
    static Decimal Read(std::string_view text) {
        Decimal result{.negative = text[0] == '-'};
        size_t exponent = text.find('e');
        for (char c : text.substr(0, exponent))
            if (IsDigit(c)) result.digits += c;
        // For 0 nothing but zeros is there: find_last_not_of gives npos, + 1 wraps to 0, and the
        // whole string goes.
        result.digits.erase(result.digits.find_last_not_of('0') + 1);
        if (result.digits.empty()) return result;
        // from_chars takes a minus but no plus, so a plus is stepped over.
        std::from_chars(text.data() + exponent + (text[exponent + 1] == '+' ? 2 : 1), text.data() + text.size(),
                        result.point);
        // The exponent places the point behind the first digit, while this field counts from in
        // front of it: "1.25e+02" ends with point 3, which is 125.
        ++result.point;
        return result;
    }

    // Rounds to the given number of decimals, a tie to the even neighbour. 0.145 with two keeps
    // "14"; the rest is exactly a half and 4 is even, so it stays 0.14, while 0.155 becomes 0.16.
    void Round(int decimals) {
        int keep = point + decimals;
        // Nothing lies behind the cut. This also guards digits[cut] below, and lets zero through
        // untouched.
        if (keep >= static_cast<int>(digits.size())) return;
        bool up = false;
        // With keep below 0 the value is less than a tenth of the last place, so it becomes zero.
        // With keep at 0 the first digit still decides: 0.51 without decimals gives 1.
        if (keep >= 0) {
            auto cut = static_cast<size_t>(keep);
            bool odd = cut > 0 && (digits[cut - 1] - '0') % 2 == 1;
            bool half = digits[cut] == '5' && digits.find_first_not_of('0', cut + 1) == std::string::npos;
            up = half ? odd : digits[cut] >= '5';
        }
        digits.resize(static_cast<size_t>(std::max(keep, 0)));
        // Nines at the end turn into zeros, which At supplies by itself, so they can go. 9.996
        // with two decimals keeps "999", loses all of it, and restarts as "1" one place higher:
        // 10.00.
        if (up) {
            while (!digits.empty() && digits.back() == '9') digits.pop_back();
            if (digits.empty()) digits = "0", ++point;
            ++digits.back();
        }
        // Zero has a single shape, no digits and point 0. Plain and DrawPicture rely on it to
        // leave out the minus, and DrawPicture to find its zero section.
        if (digits.find_first_not_of('0') == std::string::npos) digits.clear(), point = 0;
    }

    // The digit that counts 10^place.
    char At(int place) const {
        // Place 0 is the ones: 12.5 has its 5 at place -1, index 2. Places outside the digits read
        // as 0, which pads numbers on both sides.
        int index = point - 1 - place;
        return index < 0 || index >= static_cast<int>(digits.size()) ? '0' : digits[static_cast<size_t>(index)];
    }
};

// Cuts digits beyond the decimals without rounding, so the caller rounds first.
std::string Plain(const Decimal& value, int decimals, bool grouped) {
    std::string text;
    if (value.negative && !value.digits.empty()) text += '-';
    // At least the ones are written, so 0.5 starts with "0".
    for (int place = std::max(value.point, 1) - 1; place >= 0; --place) {
        text += value.At(place);
        if (grouped && place > 0 && place % 3 == 0) text += ',';
    }
    if (decimals > 0) text += '.';
    for (int place = 1; place <= decimals; ++place) text += value.At(-place);
    return text;
}

// One section of a picture: 0 is a digit that always stands, # one that stands when it counts.
struct Picture {
    // The least counts are the digits that stand even when they are zeros: "#,##0.0#" gives whole
    // 4, leastWhole 1, most 2 and least 1.
    int whole = 0, leastWhole = 0, most = 0, least = 0;  // places before and behind the point
    int shift = 0;                                       // % and commas before the point move it
    bool grouped = false;

    explicit Picture(std::string_view section) {
        bool behind = false, counting = false;
        int commas = 0;
        Walk(section, [&](char c, bool literal) {
            if (literal) return;
            if (c == '%') shift += 2;
            if (c == '.') behind = true;
            // What a comma means depends on what follows. Another placeholder before the point
            // makes it a thousands separator; commas still waiting at the end each divide by 1000,
            // so "0,.0K" writes 1500 as 1.5K.
            if (c == ',' && !behind && whole > 0) ++commas;
            if (c != '0' && c != '#') return;
            if (behind) {
                ++most;
                if (c == '0') least = most;
            } else {
                if (commas > 0) grouped = true, commas = 0;
                // From the first 0 on, every placeholder before the point counts, so "#,000"
                // writes 12 as 012.
                counting |= c == '0';
                leastWhole += counting;
                ++whole;
            }
        });
        shift -= 3 * commas;
    }

    // Splits a section into literals and signs for both the constructor and Draw, so that the two
    // agree on what a placeholder is. A backslash makes the next character literal; quotes do so
    // up to their partner, or to the end if there is none, and are not visited themselves.
    template <class Visit>
    static void Walk(std::string_view section, Visit visit) {
        for (size_t i = 0; i < section.size(); ++i) {
            char c = section[i];
            if (c == '\\' && i + 1 < section.size()) {
                visit(section[++i], true);
            } else if (c == '\'' || c == '"') {
                while (++i < section.size() && section[i] != c) visit(section[i], true);
            } else {
                visit(c, std::string_view("0#.,%").find(c) == std::string_view::npos);
            }
        }
    }

    // Expects a value already shifted and rounded for this section. The variable place counts the
    // whole digits still to write, and each placeholder writes down to its own place. The first
    // one thus takes any surplus: "0'0'0" draws 12 as 1, the literal 0, then 2.
    void Draw(std::string& text, std::string_view section, const Decimal& value) const {
        int place = std::max(value.point, leastWhole), placeholders = whole, behind = 0, shown = least;
        // Zeros at the end are dropped down to the least count; 2.0 in "0.#" shows no decimals and
        // so no point either.
        for (int i = least + 1; i <= most; ++i)
            if (value.At(-i) != '0') shown = i;
        auto wholeDownTo = [&](int end) {
            for (; place > end; --place) {
                text += value.At(place - 1);
                if (grouped && place > 1 && (place - 1) % 3 == 0) text += ',';
            }
        };
        bool point = false;
        Walk(section, [&](char c, bool literal) {
            if (literal || c == '%') {
                text += c;
            } else if (c == '.' && !point) {
                point = true;
                // Writes whole digits that no placeholder has taken, as when the picture starts
                // with its point.
                wholeDownTo(0);
                if (shown > 0) text += '.';
            } else if (c == '0' || c == '#') {
                if (!point)
                    wholeDownTo(--placeholders);
                else if (++behind <= shown)
                    text += value.At(-behind);
            }
        });
    }
};

void DrawPicture(std::string& text, Decimal value, std::string_view form) {
    std::vector<std::string_view> sections;
    // The <= gives an empty form one empty section, so sections[0] exists, and keeps an empty
    // section behind a last semicolon.
    for (size_t begin = 0; begin <= form.size();) {
        size_t end = std::min(form.find(';', begin), form.size());
        sections.push_back(form.substr(begin, end - begin));
        begin = end + 1;
    }
    // Each section has its own shift and number of decimals, so switching sections means starting
    // again from the unrounded value.
    auto prepare = [&](std::string_view section) {
        Picture picture(section);
        Decimal rounded = value;
        // A zero with a moved point would be drawn with extra zeros, "00%" for "0%".
        if (!rounded.digits.empty()) rounded.point += picture.shift;
        rounded.Round(picture.most);
        return std::pair(picture, rounded);
    };
    // A second section brings its own sign. If it is empty, the first is used with a minus in
    // front.
    bool ownMinus = value.negative && sections.size() > 1 && !sections[1].empty();
    std::string_view section = sections[ownMinus ? 1 : 0];
    auto [picture, rounded] = prepare(section);
    // Decided after rounding: 0.004 in "0.00;-0.00;none" becomes "none".
    if (rounded.digits.empty() && sections.size() > 2)
        section = sections[2], std::tie(picture, rounded) = prepare(section);
    if (rounded.negative && !rounded.digits.empty() && !ownMinus) text += '-';
    picture.Draw(text, section, rounded);
}

// "F2": a letter and up to two digits.
bool IsNamedForm(std::string_view form) {
    // Letters without a meaning pass too; Print then refuses "Q", while "QQ" is drawn as a
    // picture.
    bool letter = !form.empty() && ((form[0] | 0x20) >= 'a' && (form[0] | 0x20) <= 'z');
    return letter && form.size() <= 3 && std::all_of(form.begin() + 1, form.end(), IsDigit);
}

// Writes plainly from 0.0001 up to below 10^widest and with an exponent otherwise: 0.00001 becomes
// 1E-05. It leaves the number of digits alone.
std::string GeneralText(const Decimal& value, int widest) {
    int exponent = value.point - 1;
    if (exponent > -5 && exponent < widest)
        return Plain(value, std::max(0, static_cast<int>(value.digits.size()) - value.point), false);
    Decimal mantissa = value;
    mantissa.point = 1;
    std::string text = Plain(mantissa, static_cast<int>(value.digits.size()) - 1, false);
    int distance = std::abs(exponent);
    return text + (exponent < 0 ? "E-" : "E+") + (distance < 10 ? "0" : "") + std::to_string(distance);
}

// NaN and the infinities have no digits.
bool PrintSpecial(std::string& result, double value) {
    if (std::isfinite(value)) return false;
    result += std::isnan(value) ? "NaN" : value < 0 ? "-Infinity" : "Infinity";
    return true;
}

template <class Number>
std::string ShortestText(Number value) {
    std::string text;
    if (PrintSpecial(text, value)) return text;
    return GeneralText(Decimal::Of(value), 15);
}

template <class Number>
std::optional<Number> Parse(std::string_view text) {
    text = Trim(text);
    // The plus is removed before the number is read. What follows must not bring a second sign, or
    // "+-1" would pass as -1.
    if (text.starts_with('+')) {
        text.remove_prefix(1);
        if (text.starts_with('-')) return {};
    }
    Number value{};
    if (!ParseExactly(text, value)) return {};
    return value;
}

void Insert(std::string& result, std::string_view text, int width) {
    // The width counts characters, not bytes: two Chinese characters in a width of 4 get two
    // blanks. Longer text is not cut.
    auto missing = static_cast<size_t>(std::max(0, std::abs(width) - static_cast<int>(CharacterCount(text))));
    if (width > 0) result.append(missing, ' ');
    result += text;
    if (width < 0) result.append(missing, ' ');
}

// Reads "{index,width:form}" from behind its brace; returns where it ends, or 0.
size_t ReadItem(std::string_view format, size_t at, size_t& index, int& width, std::string_view& form) {
    auto blanks = [&] {
        while (at < format.size() && format[at] == ' ') ++at;
    };
    auto number = [&](auto& value) {
        // Takes no blanks or plus in front. An index is unsigned, so "{-1}" fails here, as does a
        // number too large for its type.
        auto [end, error] = std::from_chars(format.data() + at, format.data() + format.size(), value);
        at = static_cast<size_t>(end - format.data());
        return error == std::errc();
    };
    if (!number(index)) return 0;
    blanks();
    if (at < format.size() && format[at] == ',') {
        ++at;
        blanks();
        // The limit keeps the padding small and std::abs in Insert defined, which it is not for
        // the lowest int.
        if (!number(width) || width < -1000 || width > 1000) return 0;
        blanks();
    }
    if (at < format.size() && format[at] == ':') {
        // The form ends at the first brace of either kind; if that one opens, the last check
        // fails. A form therefore cannot contain braces.
        size_t end = std::min(format.find_first_of("{}", at), format.size());
        form = format.substr(at + 1, end - at - 1);
        at = end;
    }
    return at < format.size() && format[at] == '}' ? at + 1 : 0;
}

// One bad item gives up the whole text and sets the error; on success the error is left as it was.
std::optional<std::string> Compose(std::string_view format, FormatValues values, bool escape, std::string& error) {
    std::string result;
    for (size_t i = 0; i < format.size();) {
        size_t brace = std::min(format.find_first_of("{}", i), format.size());
        result += format.substr(i, brace - i);
        if (brace == format.size()) break;
        i = brace + 1;
        // Doubled braces are taken first, from the left: "{{{0}}}" is a brace, the item, a brace.
        // A single closing brace has no item and counts as malformed.
        if (i < format.size() && format[i] == format[brace]) {
            result += format[i++];
            continue;
        }
        size_t index = 0;
        int width = 0;
        std::string_view form;
        i = format[brace] == '{' ? ReadItem(format, i, index, width, form) : 0;
        std::string text;
        // The position counts characters from 1, as an editor shows it, and points at the brace.
        if (i == 0)
            error = "malformed at character " + std::to_string(CharacterCount(format.substr(0, brace)) + 1);
        else if (index >= values.size())
            error = "no value {" + std::to_string(index) + "}";
        else if (!values[index].Print(text, form))
            error = "unknown form \"" + std::string(form) + "\"";
        else {
            Insert(result, escape && values[index].IsForeignText() ? EscapeMarkup(text) : text, width);
            continue;
        }
        return {};
    }
    return result;
}

}  // namespace

bool FormatValue::Print(std::string& result, std::string_view form) const {
    // Texts ignore the form.
    if (kind == Kind::Text) return result += text, true;
    if (kind == Kind::Date) return result += date->Format(form.empty() ? "yyyy-MM-dd HH:mm:ss" : form), true;
    if (kind != Kind::Integer && PrintSpecial(result, real)) return true;

    // A float was stored as a double; going back to float finds its own short digits again.
    Decimal value = kind == Kind::Single ? Decimal::Of(static_cast<float>(real)) : Decimal::Of(real);
    if (kind == Kind::Integer) {
        // Zero must have no digits here as well. Unlike in Read, zeros at the end stay, so that
        // point equals the number of digits.
        value = {.negative = negative, .digits = integer ? std::to_string(integer) : ""};
        value.point = static_cast<int>(value.digits.size());
    }
    if (!form.empty() && !IsNamedForm(form)) return DrawPicture(result, value, form), true;

    int count = -1;
    // A count of -1 means none was given, which F, N and P take as two decimals.
    if (form.size() > 1) std::from_chars(form.data() + 1, form.data() + form.size(), count);
    int decimals = count < 0 ? 2 : count;
    switch (form.empty() ? 'G' : form[0] & ~0x20) {
        case 'F':
        case 'N':
            value.Round(decimals);
            result += Plain(value, decimals, (form[0] | 0x20) == 'n');
            return true;
        case 'P':
            // Moves the point instead of multiplying, so no binary error comes in. Zero keeps
            // point 0, or it would be written "00".
            if (!value.digits.empty()) value.point += 2;
            value.Round(decimals);
            result += Plain(value, decimals, true) + " %";
            return true;
        case 'G':
        case 'R':
            // Leaves count significant digits, since Round adds point back: 1.204 with G3 keeps
            // "120".
            if (count > 0) value.Round(count - value.point);
            // Drops zeros behind the point, so that 120 with point 1 reads 1.2; zeros of a whole
            // number such as 150 stay.
            while (value.digits.ends_with('0') && static_cast<int>(value.digits.size()) > value.point)
                value.digits.pop_back();
            // The largest 64-bit number has 20 digits, so whole numbers without a count get no
            // exponent.
            result += GeneralText(value, count > 0 ? count : kind == Kind::Integer ? 20 : 15);
            return true;
        case 'D':
            if (kind != Kind::Integer) return false;
            if (negative) result += '-';
            // At least one digit is asked for, which gives zero its "0".
            if (int missing = std::max(count, 1) - value.point; missing > 0)
                result.append(static_cast<size_t>(missing), '0');
            result += value.digits;
            return true;
        case 'X': {
            if (kind != Kind::Integer) return false;
            char text[16];
            // Negative numbers show all 64 bits, whatever their type was: -1 is sixteen f. These
            // also fill the buffer exactly.
            uint64_t bits = negative ? 0 - integer : integer;
            std::string digits(text, std::to_chars(text, text + 16, bits, 16).ptr);
            if (int missing = count - static_cast<int>(digits.size()); missing > 0)
                result.append(static_cast<size_t>(missing), '0');
            result += form[0] == 'X' ? ToUpper(digits) : digits;
            return true;
        }
        default:
            return false;
    }
}

std::optional<std::string> TryFormat(std::string_view format, FormatValues values, std::string& error) {
    return Compose(format, values, false, error);
}

std::string FormatAll(std::string_view format, FormatValues values) {
    std::string error;
    return Compose(format, values, false, error).value_or(std::string(format));
}

std::string FillAll(std::string_view format, FormatValues values) {
    std::string error;
    return Compose(format, values, true, error).value_or(std::string(format));
}

std::string Fill(std::string_view text, std::initializer_list<NamedValue> values) {
    std::string result;
    for (size_t i = 0; i < text.size();) {
        // Without an opening pair the second search starts at npos and fails too, so one check
        // covers both.
        size_t open = text.find("{{", i), close = text.find("}}", open);
        if (close == std::string_view::npos) return result += text.substr(i);
        std::string_view name = text.substr(open + 2, close - open - 2);
        auto known =
            std::find_if(values.begin(), values.end(), [&](const NamedValue& value) { return value.name == name; });
        if (known == values.end()) {
            result += text.substr(i, open + 1 - i);  // perhaps a name begins at the next brace
            i = open + 1;
            continue;
        }
        // The scan goes on in the source text, not in the result, so a value containing "{{name}}"
        // is not filled again.
        result += text.substr(i, open - i);
        std::string value;
        known->value.Print(value, {});
        result += known->value.IsForeignText() ? EscapeMarkup(value) : value;
        i = close + 2;
    }
    return result;
}

// A word joiner (no width, no ink, no line break) behind "<" keeps readers of markup from seeing a tag. One at
// the very end gets it too: nobody knows what follows.
std::string EscapeMarkup(std::string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        result += text[i];
        if (text[i] == '<' && (i + 1 == text.size() || text[i + 1] != ' ')) Append(result, 0x2060);
    }
    return result;
}

std::string FormatNumber(FormatValue value, std::string_view form) {
    std::string result;
    value.Print(result, form);
    // A form that means nothing for the value gives an empty text.
    return result;
}

std::string Shortest(double value) {
    return ShortestText(value);
}
std::string Shortest(float value) {
    return ShortestText(value);
}

std::string General(double value, int digits) {
    std::string result;
    if (PrintSpecial(result, value)) return result;
    // The exact value decides here, not its shortest form: what is written must read back as closely as possible.
    char text[64];
    digits = std::clamp(digits, 1, 17);
    // The precision counts digits behind the first one, hence - 1. Read then strips zeros at the
    // end, so 150 with nine digits is still "150".
    auto end = std::to_chars(text, text + sizeof(text), value, std::chars_format::scientific, digits - 1).ptr;
    return GeneralText(Decimal::Read({text, end}), digits);
}

std::optional<int32_t> ParseInt(std::string_view text) {
    return Parse<int32_t>(text);
}
std::optional<int64_t> ParseLong(std::string_view text) {
    return Parse<int64_t>(text);
}
std::optional<double> ParseDouble(std::string_view text) {
    auto value = Parse<double>(text);
    // Infinities and NaN are refused even if the text was read as one.
    return value && std::isfinite(*value) ? value : std::nullopt;
}

}  // namespace engine
