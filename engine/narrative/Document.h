#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/reflection/Reflect.h"
#include "narrative/Expression.h"

namespace engine::narrative {

struct Choice {
    std::string text;
    std::vector<std::string> tags;
    uint32_t target = 0;  // the step at which its answer begins
    DESCRIBE(Choice, Record, text, tags, target)
};

enum class StepKind : uint8_t {
    Enter,       // the first of a section: counts a visit
    Say,         // `text` with `tags`
    Run,         // `text` is an assignment or a call
    Jump,        // to `target`
    JumpUnless,  // to `target`, unless the condition in `text` holds
    Choose,      // waits for one of `choices`
    End,
    RunOut,  // the last of a section: an end that nobody wrote
};
DESCRIBE_ENUM(StepKind, Enter, Say, Run, Jump, JumpUnless, Choose, End, RunOut)

struct Step {
    StepKind kind = StepKind::End;
    std::string text;
    std::vector<std::string> tags;
    uint32_t target = 0;
    std::vector<Choice> choices;
    Expression expression;  // read from `text`
    DESCRIBE(Step, Record, kind, text, tags, target, choices)
};

// A compiled story: one flat list of steps, cut into sections. It never changes, so all who play it share it.
//
// As a text it is JSON that carries a hash of itself. Saved states name that hash, and fit no other document.
struct Document {
    struct Variable {
        std::string name, initial;  // a literal; it also fixes the variable's kind
        DESCRIBE(Variable, Record, name, initial)
    };
    struct Function {
        std::string name;
        uint32_t arguments = 0;
        DESCRIBE(Function, Record, name, arguments)
    };
    struct Section {
        std::string name;
        uint32_t first = 0;
        DESCRIBE(Section, Record, name, first)
    };
    std::vector<std::string> tags;  // of the whole story
    std::vector<Variable> variables;
    std::vector<Function> functions;
    std::vector<Section> sections;
    std::vector<Step> steps;
    uint32_t start = 0;
    std::string hash;  // known once it has been read

    // None, and the reason, for a text that is damaged in any way.
    static std::shared_ptr<const Document> Read(std::string_view text, std::string& error);
    std::string Print() const;

    // A step's path is the name of its section and its place there: "door.3".
    std::string PathOf(size_t step) const;
    std::optional<size_t> StepAt(std::string_view path) const;  // a section's name alone means its first
    size_t SectionOf(size_t step) const;

    DESCRIBE(Document, Record, tags, variables, functions, sections, steps, start)
};

}  // namespace engine::narrative
