#pragma once
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "narrative/Document.h"

namespace engine::narrative {

// One reading of a document:
//
//     Story story(document, report);
//     while (story.CanContinue()) Show(story.Continue());
//     if (!story.Choices().empty()) story.Choose(0);
//
// Nothing here throws. What goes wrong in a story is reported, and the story goes on as well as it can.
class Story {
public:
    enum class Trouble : uint8_t { Warning, Error };
    using Report = std::function<void(Trouble, const std::string& message)>;
    // It may be called before the constructor returns.
    explicit Story(std::shared_ptr<const Document> document, Report report = nullptr);

    const std::vector<std::string>& GlobalTags() const { return document->tags; }

    // ---- Lines and choices
    struct Line {
        std::string_view text;
        std::span<const std::string> tags;
    };
    bool CanContinue() const;
    // Makes the calls that stand before the next line, then gives that line. It is empty where calls were all that was
    // left before a choice or the end. Good for as long as the document is.
    Line Continue();
    // Empty while lines remain. A choice that was taken is offered again when the story comes back to it.
    std::span<const Choice> Choices() const;
    bool Choose(size_t index);  // false when there is no such choice

    // ---- Functions of the game. They are called only when the reader has really come to them, may bind and unbind,
    // and are no part of a saved state. Whoever lets one destroy the story must keep it until Continue returns.
    using Function = std::function<Value(std::span<const Value> arguments)>;
    void Bind(const std::string& name, Function function);  // an error where the name is bound
    void Unbind(const std::string& name) { functions.erase(name); }

    // ---- Where it stands: the last line, call, choice or end that it came to, and the one before. Empty for none.
    std::string CurrentPath() const { return PathOf(state.current); }
    std::string PreviousPath() const { return PathOf(state.previous); }
    // How often a section was entered, by its name or a path in it; counted as soon as its first line is the next.
    int Visits(std::string_view path) const;

    // ---- Saved states. After loading comes the line that would have come next, or the choices that were open.
    std::string SaveState() const;
    // All or nothing: false, and the reason, for a state that is damaged or belongs to another document.
    bool LoadState(std::string_view text, std::string& error);

private:
    struct State {
        size_t next = 0;
        std::optional<size_t> current, previous;
        std::vector<Value> variables;
        std::vector<int32_t> visits;  // by section
    };
    enum class Reach : uint8_t { BeforeCalls, ThroughCalls };

    const Step& Next() const { return document->steps[state.next]; }
    void RunOn(Reach reach);
    void Perform(const Step& step);
    void Arrive() { state.previous = std::exchange(state.current, state.next); }
    Value Evaluate(const Expression& expression);
    Value Call(const Expression& call);
    void Assign(size_t variable, const Value& value);
    void Tell(Trouble trouble, std::string_view what) const;
    std::string PathOf(std::optional<size_t> step) const { return step ? document->PathOf(*step) : ""; }
    State ReadState(std::string_view text) const;

    std::shared_ptr<const Document> document;
    Report report;
    std::map<std::string, Function, std::less<>> functions;
    State state;
    bool calling = false;  // a function of the game is running: the story cannot be moved from inside it
};

}  // namespace engine::narrative
