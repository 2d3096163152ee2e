/*
 * Defines what the values of a script do under its operators, and how they count as true or turn
 * into text. Calculate sends comparisons to Compare and the rest to Arithmetic; both throw Mistake
 * when the kinds do not go together, and a caller has to catch it. Like decides whether a value
 * fits the kind of another.
 */
#include "narrative/Value.h"

#include <cmath>
#include <compare>
#include <utility>

#include "core/formats/Format.h"

namespace engine::narrative {
namespace {

// A truth is no number here, so true + 1 ends in the mistake that "true" is no number.
std::optional<double> AsNumber(const Value& value) {
    if (const auto* whole = std::get_if<int32_t>(&value)) return *whole;
    if (const auto* real = std::get_if<double>(&value)) return *real;
    return std::nullopt;
}

std::partial_ordering Compare(const Value& left, const Value& right) {
    const auto a = AsNumber(left), b = AsNumber(right);
    // A whole and a real number compare as doubles, which hold every int32_t exactly, so 2 >= 2.5
    // is false and 2 == 2.0 is true.
    if (a && b) return *a <=> *b;
    // Different kinds are a mistake even for == and !=, so true == 1 throws instead of being
    // false.
    if (left.index() != right.index())
        throw Mistake(Format("\"{0}\" cannot be compared with \"{1}\"", ToText(left), ToText(right)));
    return left <=> right;
}

template <class Number>
Number Arithmetic(Number left, Operator what, Number right) {
    if (what == Operator::Add) return left + right;
    if (what == Operator::Subtract) return left - right;
    if (what == Operator::Multiply) return left * right;
    if (right == 0) throw Mistake("division by zero");
    return left / right;
}

Value Arithmetic(const Value& left, Operator what, const Value& right) {
    const bool hasText = std::holds_alternative<std::string>(left) || std::holds_alternative<std::string>(right);
    // Stands before the check for numbers, because one text is enough to join both sides: "x, " +
    // 1 gives "x, 1".
    if (hasText && what == Operator::Add) return ToText(left) + ToText(right);
    const auto a = AsNumber(left), b = AsNumber(right);
    if (!a || !b) throw Mistake(Format("\"{0}\" is no number", ToText(a ? right : left)));
    if (std::holds_alternative<int32_t>(left) && std::holds_alternative<int32_t>(right)) {
        // Calculated in 64 bits, where no result of two int32_t can overflow. 2147483647 + 1 gives
        // 2147483648, which fails the range check and falls through to the throw at the end.
        const int64_t whole = Arithmetic<int64_t>(std::get<int32_t>(left), what, std::get<int32_t>(right));
        if (std::in_range<int32_t>(whole)) return static_cast<int32_t>(whole);
    } else if (const double real = Arithmetic<double>(*a, what, *b); std::isfinite(real)) {
        return real;
    }
    throw Mistake("the result is too large");
}

}  // namespace

bool IsTrue(const Value& value) {
    if (const auto* truth = std::get_if<bool>(&value)) return *truth;
    if (const auto* text = std::get_if<std::string>(&value)) return !text->empty();
    // An empty value is no number, counts as 0 and is therefore false.
    return AsNumber(value).value_or(0) != 0;
}

std::string ToText(const Value& value) {
    if (const auto* truth = std::get_if<bool>(&value)) return *truth ? "true" : "false";
    if (const auto* text = std::get_if<std::string>(&value)) return *text;
    const auto number = AsNumber(value);
    return number ? Shortest(*number) : "";
}

std::optional<Value> Like(const Value& model, const Value& value) {
    if (model.index() == value.index()) return value;
    // A whole number widens to a double, but a double never narrows, not even 2.0.
    if (const auto number = AsNumber(value); number && std::holds_alternative<double>(model)) return *number;
    return std::nullopt;
}

Value Calculate(const Value& left, Operator what, const Value& right) {
    switch (what) {
        case Operator::Or:
            // Both sides are values already, so nothing is skipped here; Story::Evaluate leaves
            // out the right side before it comes to this.
            return IsTrue(left) || IsTrue(right);
        case Operator::And:
            return IsTrue(left) && IsTrue(right);
        case Operator::Equal:
            return Compare(left, right) == 0;
        case Operator::Unequal:
            return Compare(left, right) != 0;
        case Operator::Less:
            return Compare(left, right) < 0;
        case Operator::AtMost:
            return Compare(left, right) <= 0;
        case Operator::Greater:
            return Compare(left, right) > 0;
        case Operator::AtLeast:
            return Compare(left, right) >= 0;
        default:
            return Arithmetic(left, what, right);
    }
}

}  // namespace engine::narrative
