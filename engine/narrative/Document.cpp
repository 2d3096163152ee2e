/*
 * Reads a sealed story back into a Document, prints one, and translates between step numbers and
 * paths. Read unseals the text, fills the fields from JSON and then lets CheckAndResolve test
 * every number and parse the code of the steps. The path methods rely on what was checked there,
 * above all on the order of the sections.
 */
#include "narrative/Document.h"

#include <algorithm>

#include "core/formats/Format.h"
#include "narrative/Sealed.h"

namespace engine::narrative {
namespace {

// After this a story may follow every number in the document blindly.
void CheckAndResolve(Document& document) {
    const auto require = [](bool holds, const char* what) {
        if (!holds) throw Mistake(what);
    };
    const size_t count = document.steps.size();
    // Any step but the last has another behind it, and the last one ends the story, so going on to
    // the next step stays within the list.
    require(count > 0 && document.steps.back().kind == StepKind::RunOut, "it has no last step");
    require(document.start < count, "it starts nowhere");
    // SectionOf needs this: were there steps before the first section, its - 1 would wrap round.
    require(!document.sections.empty() && document.sections[0].first == 0, "it has no first section");
    require(std::ranges::is_sorted(document.sections, {}, &Document::Section::first) &&
                document.sections.back().first < count,
            "its sections are out of order");
    for (Step& step : document.steps) {
        require(step.kind <= StepKind::RunOut, "a step is of an unknown kind");
        // Tested for every kind; steps that do not jump keep the 0 they began with.
        require(step.target < count, "a jump leads nowhere");
        // Holds if a Choose has choices, or if any other kind has none.
        require((step.kind == StepKind::Choose) != step.choices.empty(), "choices are missing or out of place");
        for (const Choice& choice : step.choices) require(choice.target < count, "a choice leads nowhere");
        // Expressions are not part of the JSON. They refer to names by index, so they are parsed
        // once the lists of the document are filled.
        if (step.kind == StepKind::Run) step.expression = ParseStatement(step.text, document);
        if (step.kind == StepKind::JumpUnless) step.expression = ParseExpression(step.text, document);
    }
}

}  // namespace

std::shared_ptr<const Document> Document::Read(std::string_view text, std::string& error) {
    try {
        const Unsealed unsealed = Unseal(text, "story");
        auto document = std::make_shared<Document>();
        if (!ReadJson(unsealed.content, *document, error)) return nullptr;
        document->hash = unsealed.hash;
        CheckAndResolve(*document);
        return document;
    } catch (const Mistake& mistake) {
        error = mistake.what();
        return nullptr;
    }
}

std::string Document::Print() const {
    return Seal(WriteJson(*this), "story");
}

size_t Document::SectionOf(size_t step) const {
    // Finds the first section that begins behind the step, and takes the one before. With sections
    // at 0 and 8, step 7 gives 0 and step 8 gives 1.
    return static_cast<size_t>(std::ranges::upper_bound(sections, step, {}, &Section::first) - sections.begin()) - 1;
}

std::string Document::PathOf(size_t step) const {
    const Section& section = sections[SectionOf(step)];
    return section.name + "." + std::to_string(step - section.first);
}

std::optional<size_t> Document::StepAt(std::string_view path) const {
    const size_t dot = path.rfind('.');
    const auto section = std::ranges::find(sections, path.substr(0, dot), &Section::name);
    const auto place = dot == path.npos ? 0 : ParseInt(path.substr(dot + 1));
    if (section == sections.end() || !place || *place < 0) return std::nullopt;
    const size_t step = section->first + static_cast<size_t>(*place);
    // A place too far on would fall into the next section: with a at 0 and b at 8, "a.9" is step
    // 9, which belongs to b, so there is no such path.
    if (step >= steps.size() || &sections[SectionOf(step)] != &*section) return std::nullopt;
    return step;
}

}  // namespace engine::narrative
