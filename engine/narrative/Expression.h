#pragma once
#include <string_view>
#include <vector>

#include "narrative/Value.h"

namespace engine::narrative {

struct Document;

// A condition, an assignment or a call, with its names looked up. From the loosest to the tightest:
//
//     = += -= ++ --     ||     &&     == !=     < <= > >=     + -     * /     ! -     ( )  name(…)  visits("section")
struct Expression {
    enum class Kind : uint8_t { Literal, Variable, Visits, Call, Assign, Not, Binary };
    Kind kind = Kind::Literal;
    Value value;                   // of a literal
    size_t index = 0;              // in the document: of the variable, section or function
    Operator what = Operator::Or;  // of a binary one
    std::vector<Expression> operands;

    // Whether a function of the game is called anywhere in it.
    bool Calls() const;
};

// Both know the variables, functions and sections of `names`, and throw Mistake.
Expression ParseExpression(std::string_view code, const Document& names);
Expression ParseStatement(std::string_view code, const Document& names);  // may also assign

// true, 3, -0.5, "text". What is none of them is a text as it stands.
Value ParseLiteral(std::string_view code);

// Letters of any script, digits and "_", not beginning with a digit.
bool IsName(std::string_view text);

}  // namespace engine::narrative
