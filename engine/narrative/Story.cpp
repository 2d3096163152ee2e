/*
 * Walks a compiled document step by step, with the position, the variables and the visit counts
 * held in one State. The constructor, Continue and Choose move on through RunOn, which performs
 * the silent steps and leaves state.next where the story rests; CanContinue, Choices and SaveState
 * only read that position. Expressions are evaluated recursively, and mistakes in them become
 * reports through Tell. LoadState builds a whole new State before it replaces the old one.
 */
#include "narrative/Story.h"

#include "core/Event.h"
#include "core/formats/Format.h"
#include "narrative/Sealed.h"

// After each line the caller must know whether another follows. So the story runs on at once, through assignments,
// conditions and jumps, and rests at the next thing that the outside would notice: a line, a call, a choice, the end.
// Nobody outside reads its variables, so running ahead needs no copy that is thrown away, and a saved state is no more
// than the step at which the story rests, its variables and its visits.
namespace engine::narrative {
namespace {

// The budget of a single RunOn; it starts afresh with the next one.
constexpr int MostStepsWithoutALine = 100'000;

bool Waits(const Step& step) {
    return step.kind == StepKind::Choose || step.kind == StepKind::End || step.kind == StepKind::RunOut;
}
// Must name the same steps at which RunOn stops with BeforeCalls, since ReadState accepts a saved
// position by it.
bool RestsAt(const Step& step) {
    return Waits(step) || step.kind == StepKind::Say || step.expression.Calls();
}

Json ToJson(const Value& value) {
    return std::visit(
        []<class T>(const T& held) {
            if constexpr (std::is_same_v<T, std::monostate>)
                return Json(nullptr);
            else
                return Json(held);
        },
        value);
}

// As a value of the model's kind.
Value FromJson(const Json& json, const Value& model) {
    Value value;
    if (const bool* truth = json.AsBool()) value = *truth;
    if (const double* real = json.AsReal()) value = *real;
    if (const std::string* text = json.AsText()) value = *text;
    // Looked at last, so that a whole number stays whole if it can also be read as a real one. One
    // beyond 32 bits, such as 3000000000, becomes a double, which fits only a model of that kind.
    if (const int64_t* whole = json.AsInteger())
        value = std::in_range<int32_t>(*whole) ? Value(static_cast<int32_t>(*whole)) : static_cast<double>(*whole);
    // For a model of double, a 5 in the file becomes 5.0; for a whole one, 0.5 fits nothing and
    // throws.
    if (const auto fitting = Like(model, value)) return *fitting;
    throw Mistake("a value is missing or of the wrong kind");
}

}  // namespace

Story::Story(std::shared_ptr<const Document> compiled, Report reportTo)
    : document(std::move(compiled)), report(std::move(reportTo)) {
    state.next = document->start;
    // Variables and visits must be in place before RunOn, which may assign and count at once. The
    // initial value also fixes the kind that a variable keeps, because Assign and ReadState fit
    // new values to the present one.
    for (const auto& variable : document->variables) state.variables.push_back(ParseLiteral(variable.initial));
    state.visits.resize(document->sections.size());
    RunOn(Reach::BeforeCalls);
}

// ---- Lines and choices

bool Story::CanContinue() const {
    return !Waits(Next());
}

Story::Line Story::Continue() {
    // A function of the game that calls Continue gets an empty line; otherwise RunOn would start
    // again inside the RunOn that is making the call.
    if (!CanContinue() || calling) return {};
    RunOn(Reach::ThroughCalls);
    const Step& step = Next();
    if (step.kind != StepKind::Say) return {};
    // Arrive records state.next, so it comes before the increment. The reference to the step
    // points into the document, not into the state, and stays good while RunOn moves on.
    Arrive();
    ++state.next;
    RunOn(Reach::BeforeCalls);
    return {step.text, step.tags};
}

std::span<const Choice> Story::Choices() const {
    return Next().choices;
}

bool Story::Choose(size_t index) {
    if (index >= Choices().size()) return false;
    // RunOn recorded the choice as current when it reached it, so only the position changes here.
    state.next = Choices()[index].target;
    RunOn(Reach::BeforeCalls);
    return true;
}

// A choice or an end is recorded as soon as it is reached, but a line only when Continue gives it.
// BeforeCalls stops in front of a call; ThroughCalls makes it and goes on to the next line, choice
// or end.
void Story::RunOn(Reach reach) {
    for (int budget = MostStepsWithoutALine; budget > 0; --budget) {
        const Step& step = Next();
        if (step.kind == StepKind::RunOut) Tell(Trouble::Warning, "the story has run out without \"-> DONE\"");
        if (Waits(step)) return Arrive();
        if (step.kind == StepKind::Say) return;
        if (step.expression.Calls()) {
            if (reach == Reach::BeforeCalls) return;
            Arrive();
        }
        Perform(step);
    }
    // Tell names the step at state.next, so it must come before the position is moved to the last
    // step.
    Tell(Trouble::Error, "the story goes round without a line, and is ended");
    state.next = document->steps.size() - 1;
}

void Story::Perform(const Step& step) {
    if (step.kind == StepKind::Enter) {
        int32_t& visits = state.visits[document->SectionOf(state.next)];
        // Stays at INT32_MAX, as one more would overflow.
        visits += visits < INT32_MAX;
    }
    // Evaluated while state.next is still this step, so that reports name it. For an assignment or
    // a call the evaluation is the work itself; only JumpUnless looks at the result.
    const bool holds = IsTrue(Evaluate(step.expression));
    const bool jumps = step.kind == StepKind::Jump || (step.kind == StepKind::JumpUnless && !holds);
    state.next = jumps ? step.target : state.next + 1;
}

// ---- Expressions

Value Story::Evaluate(const Expression& expression) {
    using Kind = Expression::Kind;
    switch (expression.kind) {
        case Kind::Literal:
            return expression.value;
        case Kind::Variable:
            return state.variables[expression.index];
        case Kind::Visits:
            return state.visits[expression.index];
        case Kind::Call:
            return Call(expression);
        case Kind::Not:
            return !IsTrue(Evaluate(expression.operands[0]));
        case Kind::Assign:
            return Assign(expression.index, Evaluate(expression.operands[0])), Value();
        case Kind::Binary:
            break;
    }
    // The right side is evaluated only if the left one leaves the answer open, so a call in it may
    // never be made: false && ring(2) does not ring.
    const Value left = Evaluate(expression.operands[0]);
    if (expression.what == Operator::Or && IsTrue(left)) return true;
    if (expression.what == Operator::And && !IsTrue(left)) return false;
    try {
        return Calculate(left, expression.what, Evaluate(expression.operands[1]));
    } catch (const Mistake& mistake) {
        Tell(Trouble::Error, mistake.what());
        // The 0 stands in for the failed part only, and the expression around it goes on: 1 / 0 +
        // 2 is reported once and gives 2.
        return 0;
    }
}

void Story::Assign(size_t variable, const Value& value) {
    // A variable keeps its kind: one that holds 0.0 takes 5 as 5.0, while one that holds 0 refuses
    // 2.5 and stays as it was.
    if (auto fitting = Like(state.variables[variable], value))
        state.variables[variable] = std::move(*fitting);
    else
        Tell(Trouble::Error, Format("{0} cannot hold \"{1}\"", document->variables[variable].name, ToText(value)));
}

Value Story::Call(const Expression& call) {
    std::vector<Value> arguments;
    // Arguments are evaluated before calling is set, because a call among them clears the flag
    // when it ends.
    for (const Expression& operand : call.operands) arguments.push_back(Evaluate(operand));
    const std::string& name = document->functions[call.index].name;
    const auto bound = functions.find(name);
    if (bound == functions.end()) return Tell(Trouble::Error, Format("nothing is bound to {0}", name)), Value();

    const Function function = bound->second;  // it may unbind itself
    Value answer;
    calling = true;
    try {
        answer = function(arguments);
    } catch (...) {
        // Whatever the function throws stops here, so calling is cleared below and the answer
        // stays an empty value.
        Tell(Trouble::Error, Format("{0} has failed: {1}", name, CaughtError()));
    }
    calling = false;
    return answer;
}

void Story::Bind(const std::string& name, Function function) {
    // try_emplace leaves the function that was bound first in place.
    if (!functions.try_emplace(name, std::move(function)).second)
        Tell(Trouble::Error, Format("{0} is bound already", name));
}

void Story::Tell(Trouble trouble, std::string_view what) const {
    if (report) report(trouble, Format("{0}: {1}", document->PathOf(state.next), what));
}

int Story::Visits(std::string_view path) const {
    const auto step = document->StepAt(path);
    return step ? state.visits[document->SectionOf(*step)] : 0;
}

// ---- Saved states

std::string Story::SaveState() const {
    Json::Object variables, visits;
    for (size_t i = 0; i < state.variables.size(); ++i)
        variables.emplace_back(document->variables[i].name, ToJson(state.variables[i]));
    for (size_t i = 0; i < state.visits.size(); ++i) visits.emplace_back(document->sections[i].name, state.visits[i]);
    return Seal(Json::Of({{"story", document->hash},
                          {"next", PathOf(state.next)},
                          {"current", CurrentPath()},
                          {"previous", PreviousPath()},
                          {"variables", std::move(variables)},
                          {"visits", std::move(visits)}}),
                "state");
}

Story::State Story::ReadState(std::string_view text) const {
    const Json saved = Unseal(text, "state").content;
    if (saved["story"] != Json(document->hash)) throw Mistake("it belongs to another story, or to an older version");
    const auto stepAt = [&](std::string_view key) {
        // FromJson fits the value to a text or throws, so std::get finds a string here.
        const auto path = std::get<std::string>(FromJson(saved[key], std::string()));
        const auto step = document->StepAt(path);
        // An empty path stands for none. That is allowed for current and previous, but refused for
        // next below.
        if (!step && !path.empty()) throw Mistake(Format("there is no step \"{0}\"", path));
        return step;
    };
    const auto next = stepAt("next");
    if (!next || !RestsAt(document->steps[*next])) throw Mistake("the story never rests there");

    State read{.next = *next, .current = stepAt("current"), .previous = stepAt("previous")};
    for (size_t i = 0; i < state.variables.size(); ++i)
        read.variables.push_back(FromJson(saved["variables"][document->variables[i].name], state.variables[i]));
    for (const auto& section : document->sections)
        read.visits.push_back(std::get<int32_t>(FromJson(saved["visits"][section.name], 0)));
    return read;
}

bool Story::LoadState(std::string_view text, std::string& error) {
    try {
        // Perform sets state.next once the call returns, and would move a position that was loaded
        // in between.
        if (calling) throw Mistake("the story is in the middle of a call");
        // ReadState throws before anything is assigned, so a refused state leaves the present one
        // whole.
        state = ReadState(text);
        return true;
    } catch (const Mistake& mistake) {
        error = mistake.what();
        return false;
    }
}

}  // namespace engine::narrative
