/*
 * Parses the small language of conditions and statements into trees of Expression. A Parser eats
 * its way through `rest`: Statement sorts out assignments and calls, Chain joins operands by the
 * tightness of their signs, and Operand reads single values and brackets, calling Chain again for
 * what is inside. Names are replaced by their index in the document's lists as they are read, so
 * an unknown one throws a Mistake at once, and the trees fit only a document with the same lists.
 */
#include "narrative/Expression.h"

#include <algorithm>

#include "core/formats/Format.h"
#include "core/formats/Scan.h"
#include "core/formats/Unicode.h"
#include "narrative/Document.h"

namespace engine::narrative {
namespace {

using Kind = Expression::Kind;

constexpr size_t LongestCode = 500;  // bytes; it bounds the depth of reading and of calculating

struct Sign {
    std::string_view text;
    Operator what;
    int tightness;
};
// The first match wins, so signs of two bytes have to stand before their own beginnings: "<="
// before "<". A higher tightness binds first.
constexpr Sign Signs[] = {{"||", Operator::Or, 0},      {"&&", Operator::And, 1},     {"==", Operator::Equal, 2},
                          {"!=", Operator::Unequal, 2}, {"<=", Operator::AtMost, 3},  {">=", Operator::AtLeast, 3},
                          {"<", Operator::Less, 3},     {">", Operator::Greater, 3},  {"+", Operator::Add, 4},
                          {"-", Operator::Subtract, 4}, {"*", Operator::Multiply, 5}, {"/", Operator::Divide, 5}};

bool InName(char byte) {
    // Bytes from 0x80 up are parts of UTF-8 characters, so names may be written in any script.
    return IsDigit(byte) || byte == '_' || (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z') ||
           static_cast<unsigned char>(byte) >= 0x80;
}

std::optional<Value> ParseNumber(std::string_view code) {
    // The point alone decides the kind: 3 is read as an integer, 3.0 as a double.
    if (code.find('.') == code.npos) return ParseInt(code);
    return ParseDouble(code);
}

Expression Literal(Value value) {
    return {.value = std::move(value)};
}
Expression Binary(Expression left, Operator what, Expression right) {
    return {.kind = Kind::Binary, .what = what, .operands = {std::move(left), std::move(right)}};
}

template <class Named>
size_t IndexOf(const std::vector<Named>& list, std::string_view name, std::string_view what) {
    const auto found = std::ranges::find(list, name, &Named::name);
    if (found == list.end()) throw Mistake(Format("there is no {0} \"{1}\"", what, name));
    return static_cast<size_t>(found - list.begin());
}

class Parser {
public:
    Parser(std::string_view code, const Document& names) : rest(code), names(names) {
        if (code.size() > LongestCode) throw Mistake("this expression is too long");
    }

    Expression Whole(Expression read) const {
        // The argument has been parsed before this runs, so `rest` is what nobody wanted: in "n 5"
        // that is the 5.
        if (!IsBlank(rest)) throw Mistake(Format("\"{0}\" is not expected here", Trim(rest)));
        return read;
    }

    Expression Statement() {
        const std::string_view all = rest, name = TakeWhile(InName);
        const auto assign = [&](Expression value) -> Expression {
            return {.kind = Kind::Assign, .index = Variable(name).index, .operands = {std::move(value)}};
        };
        if (Take("++")) return assign(Binary(Variable(name), Operator::Add, Literal(1)));
        if (Take("--")) return assign(Binary(Variable(name), Operator::Subtract, Literal(1)));
        // Chain takes everything on the right first, so "n -= 1 + 2" below means n - (1 + 2).
        if (Take("+=")) return assign(Binary(Variable(name), Operator::Add, Chain()));
        if (Take("-=")) return assign(Binary(Variable(name), Operator::Subtract, Chain()));
        // Tried in this order so that the first half of == is not taken for an assignment. What
        // was eaten on the way is given back on the next line.
        if (!Take("==") && Take("=")) return assign(Chain());
        rest = all;
        Expression call = Chain();
        // A call anywhere inside is enough, while "n == 1" would have no effect and is refused.
        if (!call.Calls()) throw Mistake("this neither sets a variable nor calls a function");
        return call;
    }

    // Operands joined by signs that are at least so tight.
    Expression Chain(int tightness = 0) {
        Expression left = Operand();
        while (true) {
            const auto* sign = std::ranges::find_if(Signs, [&](const Sign& it) { return Sees(it.text); });
            // A sign that is too loose is left unread for the Chain further out.
            if (sign == std::end(Signs) || sign->tightness < tightness) return left;
            Take(sign->text);
            // The + 1 makes equal signs group to the left. In 10 - 4 - 3 the inner Chain reads
            // only the 4, so the result is (10 - 4) - 3 = 3. In 1 + 2 * 3 it takes 2 * 3 as a
            // whole.
            left = Binary(std::move(left), sign->what, Chain(sign->tightness + 1));
        }
    }

private:
    Expression Operand() {
        // Takes a single operand, so it binds tighter than every sign between two: "!a == b" is
        // (!a) == b.
        if (Take("!")) return {.kind = Kind::Not, .operands = {Operand()}};
        // There is no kind for a lone minus; -x becomes 0 - x.
        if (Take("-")) return Binary(Literal(0), Operator::Subtract, Operand());
        if (Take("+")) return Binary(Literal(0), Operator::Add, Operand());
        if (Sees("\"")) return Literal(Quoted());
        if (Take("(")) {
            Expression inner = Chain();
            Expect(")");
            return inner;
        }
        // The point is let in for numbers such as 2.5. Names cannot contain it.
        const std::string_view word = TakeWhile([](char byte) { return InName(byte) || byte == '.'; });
        if (word.empty()) throw Mistake("a value is missing");
        if (word == "true" || word == "false") return Literal(word == "true");
        if (const auto number = ParseNumber(word)) return Literal(*number);
        return Take("(") ? Call(word) : Variable(word);
    }

    Expression Variable(std::string_view name) const {
        return {.kind = Kind::Variable, .index = IndexOf(names.variables, name, "variable")};
    }

    // The opening bracket has been taken already. The name visits is tested first, so a function
    // of that name would not be found.
    Expression Call(std::string_view name) {
        if (name == "visits") {
            const size_t section = IndexOf(names.sections, Quoted(), "section");
            Expect(")");
            return {.kind = Kind::Visits, .index = section};
        }
        Expression call{.kind = Kind::Call, .index = IndexOf(names.functions, name, "function")};
        if (!Sees(")")) {
            // No comma is among the signs, so each Chain stops there by itself.
            do call.operands.push_back(Chain());
            while (Take(","));
        }
        Expect(")");
        const size_t wanted = names.functions[call.index].arguments;
        if (call.operands.size() != wanted)
            throw Mistake(Format("{0} takes {1} argument(s), not {2}", name, wanted, call.operands.size()));
        return call;
    }

    std::string Quoted() {
        Expect("\"");
        // There is no escape inside quotes; the text ends at the next one. If none follows, this
        // takes all the rest and the Expect below fails.
        const std::string_view text = rest.substr(0, rest.find('"'));
        rest.remove_prefix(text.size());
        Expect("\"");
        return std::string(text);
    }

    bool Sees(std::string_view text) const { return TrimStart(rest).starts_with(text); }
    bool Take(std::string_view text) {
        if (!Sees(text)) return false;
        // Drops blanks before the sign but not those behind it, so a quoted text keeps the blanks
        // it begins with.
        rest = TrimStart(rest).substr(text.size());
        return true;
    }
    void Expect(std::string_view text) {
        if (!Take(text)) throw Mistake(Format("{0} is missing", text));
    }
    std::string_view TakeWhile(bool (*belongs)(char)) {
        rest = TrimStart(rest);
        const std::string_view taken(rest.begin(), std::ranges::find_if_not(rest, belongs));
        rest.remove_prefix(taken.size());
        return taken;
    }

    std::string_view rest;
    const Document& names;
};

}  // namespace

bool Expression::Calls() const {
    // Looks through the whole tree, however deep the call is.
    return kind == Kind::Call || std::ranges::any_of(operands, &Expression::Calls);
}

Expression ParseExpression(std::string_view code, const Document& names) {
    Parser parser(code, names);
    return parser.Whole(parser.Chain());
}

Expression ParseStatement(std::string_view code, const Document& names) {
    Parser parser(code, names);
    return parser.Whole(parser.Statement());
}

Value ParseLiteral(std::string_view code) {
    if (code == "true" || code == "false") return code == "true";
    if (const auto number = ParseNumber(code)) return *number;
    // The length is tested because a single quote sign would count as both the first and the last.
    // Anything that is neither a truth value nor a number becomes a string, with or without
    // quotes, so this does not fail.
    const bool quoted = code.size() >= 2 && code.starts_with('"') && code.ends_with('"');
    return std::string(quoted ? code.substr(1, code.size() - 2) : code);
}

bool IsName(std::string_view text) {
    // Uses the same InName as the Parser, so a name accepted here can be read in code. It also
    // keeps points out, on which paths such as "door.3" depend.
    return !text.empty() && !IsDigit(text[0]) && std::ranges::all_of(text, InName);
}

}  // namespace engine::narrative
