/*
 * Turns a script into one flat list of steps, and reports mistakes, doubts and texts beside it.
 * Constructing a Compiler does all the work: Split cuts the script into lines, NameSections lists
 * the headers, then declarations and sections are read, and Link fills in the jumps between
 * sections. The reading methods share the cursor `next`; what they read goes through Emit, and a
 * step's index in document.steps serves as its address, which Land and Link write into jumps. The
 * escaping functions at the end go the other way, from plain text to script.
 */
#include "narrative/Compiler.h"

#include <algorithm>
#include <utility>

#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

// One pass over the script's lines, after a look at the names of its sections. Blocks (answers, branches) are read by
// recursion, and a jump forwards is filled in when its block has ended; jumps to sections when all have begun. A
// mistake costs its line and no more, so that a writer hears of all of them at once.
namespace engine::narrative {
namespace {

constexpr std::string_view EndOfStory = "DONE";
// A backslash before a sign that is not in this list is kept as an ordinary character, so a\b
// stays a\b.
constexpr std::string_view Escapable = "\\{}[]#~*-=@|/";
constexpr std::string_view Openers = "~*-=@|/#";  // signs that mean something at the start of a line

// The views point into the script, so lines must not outlive it. Whatever goes into the result is
// copied into strings.
struct SourceLine {
    int number;
    // Counted in bytes, not in columns.
    size_t indent;
    std::string_view text, translation;
};

// Takes `prefix` and the blanks behind it off the front.
bool Strip(std::string_view& text, std::string_view prefix) {
    // On failure `text` stays untouched, so callers can try one prefix after another in a chain of
    // ifs.
    if (!text.starts_with(prefix)) return false;
    text = TrimStart(text.substr(prefix.size()));
    return true;
}

// Steps over a backslash together with the byte behind it. Looking for ] in "a\] b]" therefore
// gives 5, not 2.
size_t FindUnescaped(std::string_view text, std::string_view wanted) {
    for (size_t i = 0; i < text.size(); i += text[i] == '\\' ? 2 : 1)
        if (text.substr(i).starts_with(wanted)) return i;
    return text.npos;
}

std::string Unescaped(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 1 < text.size() && Escapable.find(text[i + 1]) != text.npos) ++i;
        plain += text[i];
    }
    return plain;
}

// Takes " # a # b" off the end.
std::vector<std::string> TakeTags(std::string_view& text) {
    std::vector<std::string> tags;
    // The blank belongs to the mark, so "a#b" holds no tag. From "Hi # a # b" the mark is 2, the
    // text becomes "Hi", and the loop finds "a" and then "b". Without a mark the whole text stays
    // and the loop never runs.
    size_t mark = FindUnescaped(text, " #");
    std::string_view rest = text;
    text = Trim(text.substr(0, mark));
    while (mark != rest.npos) {
        rest.remove_prefix(mark + 2);
        mark = FindUnescaped(rest, " #");
        if (const auto tag = Trim(rest.substr(0, mark)); !tag.empty()) tags.push_back(Unescaped(tag));
    }
    return tags;
}

// None means an ordinary line; an empty name means a header made of = alone, which NameSections
// then refuses. The signs at the end may be missing: "== a" names a as well.
std::optional<std::string_view> SectionName(std::string_view text) {
    if (!text.starts_with("==")) return std::nullopt;
    const size_t first = text.find_first_not_of('=');
    return first == text.npos ? "" : Trim(text.substr(first, text.find_last_not_of('=') + 1 - first));
}

// "{{name}}" begins a text.
bool IsCondition(std::string_view text) {
    return text.starts_with('{') && !text.starts_with("{{");
}
bool IsConditionalJump(std::string_view text) {
    // The closing } on the same line tells a jump from the head of a branch, which ends with a
    // colon.
    return IsCondition(text) && text.ends_with('}');
}
// Compared as a whole, so "- else :" is a line to be spoken. To speak one of these two, a writer
// puts a backslash in front.
bool EndsBranch(std::string_view text) {
    return text == "}" || text == "- else:";
}

// There are two ways to report a mistake. Throwing gives up the current line and ends in Guard;
// Fail notes it and lets the reading go on, for places where the lines behind would otherwise be
// misread.
class Compiler {
public:
    Compiler(std::string_view script, std::vector<Document::Function> known) {
        // These come first in the list, so that a declaration of one of them is checked against it
        // instead of being added twice.
        document.functions = std::move(known);
        Split(script);
        // Has to run before anything that looks up a section: the start, jumps and visits() may
        // all name one that stands further down. Each `first` is still 0 after this.
        NameSections();
        while (next < lines.size() && !SectionName(lines[next].text)) Guard(&Compiler::Declaration);
        for (auto& section : document.sections) Section(section);
        if (document.sections.empty()) result.mistakes.push_back({1, "a story needs a section, such as === start ==="});
        Link();
        // A line given up leaves steps out or jumps unset, so doubts would mislead. The test also
        // keeps FindDoubts from an empty list of steps, as a story without sections has a mistake
        // by now.
        if (result.mistakes.empty()) FindDoubts();
        // Split and NameSections have gone over the whole script before the first declaration is
        // read, so mistakes are not found in the order of lines. Several on one line keep the
        // order in which they were found.
        std::ranges::stable_sort(result.mistakes, {}, &Compilation::Remark::line);
    }

    Compilation result;

private:
    // ---- The script's lines

    void Split(std::string_view script) {
        // The UTF-8 byte order mark would otherwise hide the sign that the first line begins with.
        Strip(script, "\xEF\xBB\xBF");
        for (int number = 1; !script.empty(); ++number) {
            const std::string_view whole = script.substr(0, script.find('\n'));
            // The last line may lack its line break; without the minimum this would remove one
            // byte too many.
            script.remove_prefix(std::min(whole.size() + 1, script.size()));
            std::string_view text = Trim(whole);
            // Dropped lines still count in `number`, but leave `lines` alone: a note or an empty
            // line may stand between a text and its translation, or between two choices.
            if (text.empty() || text.starts_with("//")) continue;
            if (!IsValidUtf8(text))
                result.mistakes.push_back({number, "this is not UTF-8"});
            else if (!Strip(text, "|"))
                lines.push_back({number, whole.size() - TrimStart(whole).size(), text, {}});
            else if (lines.empty() || !lines.back().translation.empty())
                result.mistakes.push_back({number, "this translates nothing"});
            else
                lines.back().translation = text;
        }
    }

    // Reads the next line with `read`, which may take further ones.
    void Guard(void (Compiler::*read)(const SourceLine&)) {
        // Moves on before reading, so a line that fails is not read again and the loops that call
        // this come to an end.
        const SourceLine& line = lines[next++];
        try {
            (this->*read)(line);
        } catch (const Mistake& mistake) {
            Fail(line, mistake.what());
        }
    }
    void Fail(const SourceLine& line, std::string what) { result.mistakes.push_back({line.number, std::move(what)}); }
    bool Sees(std::string_view text) const { return next < lines.size() && lines[next].text == text; }

    // ---- Above the first section

    void Declaration(const SourceLine& line) {
        std::string_view text = line.text;
        // The comma with void() lets a method without a result return right behind a call that has
        // one.
        if (Strip(text, "#")) return document.tags.emplace_back(text), void();
        if (Strip(text, "VAR ")) return Variable(text);
        if (Strip(text, "EXTERNAL ")) return Function(text);
        if (!Strip(text, "->")) throw Mistake("this belongs into a section, such as === start ===");
        if (entry) throw Mistake("the story has a start already");
        // Only the index can be kept here, since the section's first step does not exist yet. Link
        // looks it up at the end.
        entry = FindSection(text);
    }

    void Variable(std::string_view text) {
        const size_t sign = text.find('=');
        const std::string_view name = Trim(text.substr(0, sign));
        if (sign == text.npos || !IsName(name)) throw Mistake("a variable is written VAR name = value");
        if (std::ranges::count(document.variables, name, &Document::Variable::name))
            throw Mistake(Format("there is a variable \"{0}\" already", name));
        document.variables.push_back({std::string(name), std::string(Trim(text.substr(sign + 1)))});
    }

    void Function(std::string_view text) {
        const size_t open = text.find('(');
        const std::string_view name = Trim(text.substr(0, open));
        if (open == text.npos || !text.ends_with(')') || !IsName(name))
            throw Mistake("a function is written EXTERNAL name(parameters)");
        // Cuts off both brackets: "ring(bell)" has 10 bytes and its bracket at 4, which leaves 10
        // - 4 - 2 = 4 bytes, "bell".
        const std::string_view parameters = text.substr(open + 1, text.size() - open - 2);
        // One more than there are commas, or 0 between empty brackets. The names of the parameters
        // are not kept.
        const auto count = static_cast<uint32_t>(IsBlank(parameters) ? 0 : std::ranges::count(parameters, ',') + 1);
        const auto known = std::ranges::find(document.functions, name, &Document::Function::name);
        if (known == document.functions.end())
            document.functions.push_back({std::string(name), count});
        else if (known->arguments != count)
            throw Mistake(Format("{0} takes {1} argument(s)", name, known->arguments));
    }

    // ---- Sections

    void NameSections() {
        for (const SourceLine& line : lines) {
            const auto name = SectionName(line.text);
            if (!name) continue;
            // Jump takes this name for the end of the story, so a section called that could not be
            // reached.
            if (!IsName(*name) || *name == EndOfStory)
                Fail(line, Format("a section cannot be called \"{0}\"", *name));
            else if (std::ranges::count(document.sections, *name, &Document::Section::name))
                Fail(line, Format("there is a section \"{0}\" already", *name));
            // A refused name is entered all the same. The constructor reads one section for each
            // entry and expects `next` to stand on its header, so entries and headers must match
            // one to one.
            document.sections.push_back({std::string(*name), 0});
        }
    }

    size_t FindSection(std::string_view name) const {
        const auto found = std::ranges::find(document.sections, name, &Document::Section::name);
        if (found == document.sections.end()) throw Mistake(Format("there is no section \"{0}\"", name));
        return static_cast<size_t>(found - document.sections.begin());
    }

    void Section(Document::Section& section) {
        const SourceLine& header = lines[next++];
        section.first = Emit(header, {.kind = StepKind::Enter});
        // With depth 0, Block stops at the next header, at the end, or at a } or "- else:" that
        // belongs to no branch. Such a line is reported and skipped, and the section goes on
        // behind it.
        for (Block(0); next < lines.size() && !SectionName(lines[next].text); Block(0))
            Fail(lines[next++], "this has no { before it");
        // Emptied here so that tags do not wander into the next section.
        if (!std::exchange(waitingTags, {}).empty())
            result.doubts.push_back({header.number, "a tag in this section has no line to go to"});
        Emit(header, {.kind = StepKind::RunOut});
    }

    void Block(size_t indent) {
        // Answers are bounded by their depth, branches by their closing line. Branches therefore
        // pass 0, and what stands inside them need not be indented.
        while (next < lines.size() && lines[next].indent >= indent && !SectionName(lines[next].text) &&
               !EndsBranch(lines[next].text))
            Guard(&Compiler::Statement);
    }

    void Statement(const SourceLine& line) {
        std::string_view text = line.text;
        if (text.starts_with('*')) return Choices(line);
        if (Strip(text, "#"))
            waitingTags.emplace_back(text);
        else if (Strip(text, "->"))
            Jump(line, text);
        else if (Strip(text, "~"))
            Code(line, StepKind::Run, text);
        else if (IsConditionalJump(text))
            ConditionalJump(line);
        else if (IsCondition(text))
            Branches(line);
        else
            return Say(line);
        // Comes last, so the step or the whole branch has been read by now and the translation is
        // all that is reported. Choices and Say return before this because they use translations
        // themselves.
        if (!line.translation.empty()) throw Mistake("only lines and choices have translations");
    }

    void Say(const SourceLine& line) {
        std::string_view text = line.text;
        std::vector<std::string> tags;
        if (Strip(text, "@")) {
            // Without a blank the name takes the whole rest, and "@ann" alone ends below as a line
            // that says nothing.
            const std::string_view who = text.substr(0, text.find(' '));
            tags.push_back("speaker:" + std::string(who));
            text.remove_prefix(who.size());
        }
        std::ranges::move(TakeTags(text), std::back_inserter(tags));
        // The exchange empties the waiting tags, so they go to one line only. They are used up
        // even if this line then fails.
        std::ranges::move(std::exchange(waitingTags, {}), std::back_inserter(tags));
        if (text.empty()) throw Mistake("this line says nothing");
        // Has to copy the tags, because the step below moves them away.
        result.texts.push_back({line.number, false, Unescaped(text), Unescaped(line.translation), tags});
        Emit(line, {.kind = StepKind::Say, .text = Unescaped(text), .tags = std::move(tags)});
    }

    // A mistake in the code is noted here, so that the block behind it is still read as one.
    uint32_t Code(const SourceLine& line, StepKind kind, std::string_view code) {
        try {
            // Parsed only to find mistakes; the result is dropped. The step keeps the text, and
            // Document::Read parses it again.
            kind == StepKind::Run ? ParseStatement(code, document) : ParseExpression(code, document);
        } catch (const Mistake& mistake) {
            Fail(line, mistake.what());
        }
        // Emitted even after a mistake, because the callers need a step whose target they can fill
        // in.
        return Emit(line, {.kind = kind, .text = std::string(Trim(code))});
    }

    void Jump(const SourceLine& line, std::string_view target) {
        if (target == EndOfStory) return Emit(line, {.kind = StepKind::End}), void();
        // Looked up before Emit, so an unknown name leaves no step behind.
        const size_t section = FindSection(target);
        jumps.push_back({Emit(line, {.kind = StepKind::Jump}), section});
    }

    void ConditionalJump(const SourceLine& line) {
        const std::string_view inside = line.text.substr(1, line.text.size() - 2);
        // The last question mark, so that one inside a quoted text of the condition does no harm.
        // If there is none, mark + 1 wraps round to 0, and the test below refuses the line.
        const size_t mark = inside.rfind('?');
        std::string_view target = Trim(inside.substr(mark + 1));
        if (mark == inside.npos || !Strip(target, "->")) throw Mistake("this is written { condition ? -> section }");
        const uint32_t test = Code(line, StepKind::JumpUnless, inside.substr(0, mark));
        Jump(line, target);
        // Leads past the jump: with the test at step 5 and the jump at 6, a condition that fails
        // goes on at 7.
        Land(test);
    }

    void Branches(const SourceLine& line) {
        if (!line.text.ends_with(':')) throw Mistake("a condition ends with a colon");
        // `over` is the jump that still needs a target: first the test, and after an else the jump
        // that ends the first branch.
        uint32_t over = Code(line, StepKind::JumpUnless, line.text.substr(1, line.text.size() - 2));
        const std::vector<std::string> tags = waitingTags;  // go to the first line of whichever branch is taken
        Block(0);
        if (Sees("- else:")) {
            // Emit runs before Land, so the test lands behind the new jump. With the test at 5,
            // one line at 6 and the jump at 7, the else begins at 8, and `over` becomes 7.
            Land(std::exchange(over, Emit(lines[next++], {.kind = StepKind::Jump})));
            waitingTags = tags;
            Block(0);
        }
        Land(over);
        // `next` is left where the block stopped, so a header found here still begins its section.
        if (!Sees("}")) throw Mistake("this { is never closed");
        ++next;
    }

    // All that follow one another at the same depth are offered together.
    void Choices(const SourceLine& first) {
        // Guard has already moved past the first choice. Stepping back lets the loop below read it
        // like the others, each under a Guard of its own. The jump has to be taken out before the
        // Choose step is emitted, or it would be tested too late.
        TakeJumpBehindChoices(--next);
        const uint32_t point = Emit(first, {.kind = StepKind::Choose});
        std::vector<uint32_t> answered;
        while (next < lines.size() && lines[next].text.starts_with('*') && lines[next].indent == first.indent) {
            const SourceLine& line = lines[next];
            // Set anew for each option, because choices inside the previous answer have changed
            // it.
            choosing = point;
            Guard(&Compiler::Option);
            // Read even if the option itself failed, so its answer is not taken for lines of the
            // story. Deeper choices are read in here, too.
            Block(line.indent + 1);
            // Ends each answer with a jump to the common point behind all of them; until the last
            // answer is read, that point is unknown.
            answered.push_back(Emit(line, {.kind = StepKind::Jump}));
        }
        for (const uint32_t jump : answered) Land(jump);
    }

    // Behind choices that all lead away, a conditional jump would never be met: it is tested before they are offered.
    void TakeJumpBehindChoices(size_t first) {
        const auto leadsAway = [&](const SourceLine& line) {
            const size_t close = FindUnescaped(line.text, "]");
            return line.text.starts_with('*') && close != line.text.npos &&
                   line.text.find("->", close) != line.text.npos;
        };
        size_t behind = first;
        while (behind < lines.size() && lines[behind].indent == lines[first].indent && leadsAway(lines[behind]))
            ++behind;
        // An answer on indented lines also ends the run above, and then the line found has another
        // depth. So this applies only to choices that stand directly below one another and all
        // carry their own ->.
        if (behind == first || behind == lines.size() || lines[behind].indent != lines[first].indent ||
            !IsConditionalJump(lines[behind].text))
            return;
        // A copy, because the erase puts other lines in its place.
        const SourceLine jump = lines[behind];
        lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(behind));  // earlier lines stay where they are
        try {
            ConditionalJump(jump);
        } catch (const Mistake& mistake) {
            // Caught here so that the mistake is told with the line of the jump, not with that of
            // the first choice.
            Fail(jump, mistake.what());
        }
    }

    void Option(const SourceLine& line) {
        std::string_view rest = TrimStart(line.text.substr(1));
        const size_t close = FindUnescaped(rest, "]");
        if (!rest.starts_with('[') || close == rest.npos) throw Mistake("a choice is written * [text]");
        const std::string text = Unescaped(Trim(rest.substr(1, close - 1)));
        if (text.empty()) throw Mistake("this choice says nothing");
        // The blank behind the bracket is kept on purpose: TakeTags needs it to see the # in
        // "[Yes] # kind".
        rest.remove_prefix(close + 1);
        const std::vector<std::string> tags = TakeTags(rest);
        result.texts.push_back({line.number, true, text, Unescaped(line.translation), tags});
        // The answer begins at whatever is emitted next: the jump below, the first step of the
        // block, or, for an empty answer, the jump that Choices adds.
        document.steps[choosing].choices.push_back({text, tags, Here()});
        if (Strip(rest, "->")) return Jump(line, rest);
        if (!rest.empty()) throw Mistake("the answer to a choice stands on the lines below it");
    }

    // ---- Steps

    uint32_t Here() const { return static_cast<uint32_t>(document.steps.size()); }
    uint32_t Emit(const SourceLine& line, Step step) {
        // Grows together with document.steps, so one index serves both. Steps should be added
        // nowhere else.
        lineOfStep.push_back(line.number);
        document.steps.push_back(std::move(step));
        return Here() - 1;
    }
    // The target is the step emitted next. There is one even behind the last line, as every
    // section is closed with RunOut.
    void Land(uint32_t jump) { document.steps[jump].target = Here(); }

    void Link() {
        for (const auto& [step, section] : jumps) document.steps[step].target = document.sections[section].first;
        // Without a declared start it stays 0, the Enter step of the first section.
        if (entry) document.start = document.sections[*entry].first;
    }

    // Follows every way from the start, whatever its conditions say.
    void FindDoubts() {
        std::vector<bool> reached(document.steps.size());
        for (std::vector<uint32_t> open{document.start}; !open.empty();) {
            const uint32_t index = open.back();
            open.pop_back();
            // Stories may run in circles; without this the search would not end.
            if (reached[index]) continue;
            reached[index] = true;
            const Step& step = document.steps[index];
            for (const Choice& choice : step.choices) open.push_back(choice.target);
            if (step.kind == StepKind::Jump || step.kind == StepKind::JumpUnless) open.push_back(step.target);
            // Relies on Enter, Say and Run being the first kinds in StepKind. A new kind that
            // simply goes on has to be put among them or named here. index + 1 exists, because the
            // last step is a RunOut.
            if (step.kind <= StepKind::Run || step.kind == StepKind::JumpUnless) open.push_back(index + 1);
        }
        for (size_t index = 0; index < reached.size(); ++index) {
            const StepKind kind = document.steps[index].kind;
            if (kind == StepKind::RunOut && reached[index])
                result.doubts.push_back({lineOfStep[index], "this section can run out: end it with -> DONE"});
            if (kind == StepKind::Say && !reached[index])
                result.doubts.push_back({lineOfStep[index], "no way leads to this line"});
        }
    }

    // Only a shorter name for the part of `result` that is being built.
    Document& document = result.document;
    std::vector<SourceLine> lines;
    size_t next = 0;  // of the lines
    std::vector<int> lineOfStep;
    std::vector<std::pair<uint32_t, size_t>> jumps;  // a step and the section that it leads to
    std::optional<size_t> entry;
    std::vector<std::string> waitingTags;
    uint32_t choosing = 0;  // the step that the next option belongs to
};

// A backslash before each of `signs` that has none.
std::string Escaped(std::string_view text, bool (*isSign)(std::string_view text, size_t at)) {
    std::string escaped;
    for (size_t i = 0; i < text.size(); ++i) {
        if (isSign(text, i) && (i == 0 || text[i - 1] != '\\')) escaped += '\\';
        escaped += text[i];
    }
    return escaped;
}

}  // namespace

Compilation Compile(std::string_view script, std::vector<Document::Function> known) {
    // The script need not live longer than this call, since the lines that point into it go with
    // the Compiler.
    return std::move(Compiler(script, std::move(known)).result);
}

std::string EscapeLine(std::string_view text) {
    return Escaped(text, [](std::string_view all, size_t at) {
        // Holds for the first byte that is not blank; blanks before it are no openers and pass
        // unchanged. It also settles position 0, so the line below may look at the byte before.
        if (IsBlank(all.substr(0, at))) return Openers.find(all[at]) != all.npos;
        return all[at] == '#' && all[at - 1] == ' ';
    });
}

std::string EscapeChoice(std::string_view text) {
    // Only ] could end the choice too early: "room #3 [east]" becomes "room #3 [east\]". A # needs
    // nothing, as tags are looked for behind the bracket.
    return Escaped(text, [](std::string_view all, size_t at) { return all[at] == ']'; });
}

}  // namespace engine::narrative
