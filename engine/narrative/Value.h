#pragma once
#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <variant>

namespace engine::narrative {

// Something is wrong in a script, a document or a saved state. It never leaves this module.
struct Mistake : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// What a story calculates with. The first kind is nothing: the answer of a function that has none.
using Value = std::variant<std::monostate, bool, int32_t, double, std::string>;

bool IsTrue(const Value& value);  // all but nothing, false, 0 and the empty text
std::string ToText(const Value& value);
// The value as one of the same kind as `model`; a whole number also serves as a fraction. None where it cannot.
std::optional<Value> Like(const Value& model, const Value& value);

enum class Operator : uint8_t {
    Or,
    And,
    Equal,
    Unequal,
    Less,
    AtMost,
    Greater,
    AtLeast,
    Add,
    Subtract,
    Multiply,
    Divide
};

// Whole numbers stay whole, and + joins whatever meets a text. Throws Mistake for kinds that don't go together, a
// division by zero and a result out of range.
Value Calculate(const Value& left, Operator what, const Value& right);

}  // namespace engine::narrative
