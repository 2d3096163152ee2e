/*
 * Turns a name, a path or a text into nodes of the running game, and judges what its labels and
 * story pictures look like. A search starts below the scene and the persistent tree; FindBelow
 * tries names first, then splits paths, and falls back on the text of labels. Find then picks one
 * of several matches by asking whether it can be touched or seen. Texts go through a Phrasebook
 * held by the running application, which Reading and Says share. The checks for misfits and for
 * people seen twice read the current state and change nothing in it.
 */
#include "tour/Sight.h"

#include <algorithm>
#include <map>
#include <set>

#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Story/Playback/StoryPortraits.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "assets/Assets.h"
#include "boot/StartLanguage.h"
#include "core/Application.h"
#include "core/Log.h"
#include "graphics/scenery/Scenery.h"
#include "ui/Seen.h"
#include "ui/widgets/FigureView.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/ScrollView.h"
#include "ui/widgets/TextField.h"

namespace Tour {

using namespace ReZazerove;

Interface& Ui() {
    return Application::Current().Service<Interface>();
}

namespace {

using Nodes = std::vector<Node*>;

// ---- Texts

bool IsAscii(std::string_view text) {
    return std::all_of(text.begin(), text.end(), [](unsigned char byte) { return byte < 128; });
}

// The player's own dictionary: asking the game would count each of his words as a text without translation.
class Phrasebook {
public:
    // That of `text` itself, or else those of all sentences that contain it.
    const std::vector<std::string>& Translations(std::string_view text) {
        // Early in the start there may be no localization module yet; the saved language stands in
        // for it.
        const auto* localization = ServiceContainer::Find<ILocalizationModule>();
        const std::string language = localization ? localization->CurrentLanguageCode() : Boot::SavedLanguage();
        // Each pair of language and text is looked up once, and an empty answer is remembered as
        // well. A map never moves its entries, so the returned reference outlives later
        // insertions.
        const auto [known, isNew] = asked.try_emplace({language, std::string(text)});
        if (!isNew || language.empty() || IsAscii(text)) return known->second;
        auto& table = tables[language];
        if (!table)
            table = Application::Current().Service<Assets>().Load<LocalizationKeyValueSO>("Localization/" + language);
        if (!table) return known->second;
        for (const auto& entry : table->entries) {
            // The sentence itself beats those that merely contain it: this assignment throws away
            // what was gathered so far and ends the search.
            if (entry.key == text) return known->second = {entry.value};
            // An entry whose value equals its key is untranslated and would add nothing to a
            // search for the text itself.
            if (entry.key != entry.value && entry.key.find(text) != std::string::npos)
                known->second.push_back(entry.value);
        }
        return known->second;
    }

private:
    // By language. A failed load leaves a null here, so the next new text tries to load again.
    std::map<std::string, std::shared_ptr<LocalizationKeyValueSO>> tables;
    std::map<std::pair<std::string, std::string>, std::vector<std::string>> asked;
};

const std::vector<std::string>& Translations(std::string_view text) {
    return Application::Current().Service<Phrasebook>().Translations(text);
}

// Whether `shown` has the words of a sentence, whatever stands in its "{…}".
bool HasWordsOf(std::string_view shown, std::string_view sentence) {
    // Takes the sentence piece by piece, each to be found after the one before. For "Level {0}
    // reached" and "Level 5 reached": "Level " is found at 0 and leaves "5 reached"; the sentence
    // goes on behind its brace with " reached", found at 1. No brace follows, so the answer is
    // true. An empty piece, as before a leading "{", matches at once.
    while (true) {
        const std::string_view words = sentence.substr(0, sentence.find('{'));
        const size_t place = shown.find(words), after = sentence.find_first_not_of('}', sentence.find('}'));
        if (place == shown.npos) return false;
        if (after == sentence.npos) return true;
        shown.remove_prefix(place + words.size());
        sentence.remove_prefix(after);
    }
}

// ---- Finding

template <class Fits>
void Collect(Node& node, const Fits& fits, Nodes& found) {
    // An inactive node ends its whole branch. Parents come before their children, which gives the
    // order of the tree, and a node that fits is still searched further down.
    if (!node.ActiveInTree()) return;
    if (fits(node)) found.push_back(&node);
    for (Node* child : node.Children()) Collect(*child, fits, found);
}

// The scopes themselves are not tested, only what lies under them. Where one scope lies within
// another, a node under both is found twice.
template <class Fits>
Nodes Below(const Nodes& scopes, const Fits& fits) {
    Nodes found;
    for (Node* scope : scopes)
        for (Node* child : scope->Children()) Collect(*child, fits, found);
    return found;
}

Nodes Named(const Nodes& scopes, std::string_view name) {
    return Below(scopes, [&](const Node& node) { return node.Name() == name; });
}

Nodes Reading(const Nodes& scopes, std::string_view text) {
    const auto labels = [&](const auto& reads) {
        return Below(scopes, [&](const Node& node) {
            const Label* label = node.Get<Label>();
            return label && label->Enabled() && reads(label->ShownText());
        });
    };
    const auto& translations = Translations(text);
    // A single translation is that of the text itself or of the only sentence containing it, and
    // may count as exact. With several, the text is just a part of different sentences, and none
    // of them is preferred here.
    const Nodes exact = labels([&](const std::string& shown) {
        return shown == text || (translations.size() == 1 && shown == translations[0]);
    });
    if (!exact.empty() || IsAscii(text)) return exact;  // "login" is a name, whatever English texts say
    return labels([&](const std::string& shown) { return Says(shown, text); });
}

// A name wins over a path, and a path over a text, so a slash may be part of a name or a label.
// "3/10" ends as a text when no node bears that name and neither a node nor a label "3" leads to a
// "10".
Nodes FindBelow(const Nodes& scopes, std::string_view what) {
    if (Nodes named = Named(scopes, what); !named.empty()) return named;
    const size_t slash = what.find('/');
    if (slash == what.npos) return Reading(scopes, what);
    const std::string_view first = what.substr(0, slash), rest = what.substr(slash + 1);
    Nodes found = FindBelow(Named(scopes, first), rest);
    if (!found.empty()) return found;
    for (Node* around : Reading(scopes, first)) {
        // Not beyond a list's row or the panel: what lies there belongs to somebody else.
        const auto ends = [](Node& node) {
            // Rows lie two levels below their List. The loop searches a node before it asks
            // whether to stop there, so the row or panel itself still counts.
            return !node.Parent() || !node.Parent()->Parent() || node.Parent()->Parent()->Get<List>() ||
                   node.Get<AbstractBasePanel>();
        };
        Nodes near;
        while ((near = FindBelow({around}, rest)).empty() && !ends(*around)) around = around->Parent();
        // Two or more at the same distance are ambiguous, so this label contributes nothing.
        if (near.size() == 1) found.push_back(near[0]);
    }
    return found.empty() ? Reading(scopes, what) : found;
}

// ---- Labels

std::string PathOf(const Node& node) {
    // Ends with the panel, whose name is included, or just below the canvas, whose name is not.
    std::string path = node.Name();
    for (const Node* above = node.Parent(); above && !above->Get<Canvas>(); above = above->Parent()) {
        path = above->Name() + "/" + path;
        if (above->Get<AbstractBasePanel>()) break;
    }
    return path;
}

// What is wrong with it; nothing when it fits.
const char* Misfit(Label& label) {
    constexpr float Slack = 2;  // canvas units
    const TextLayout& layout = label.Placed();
    if (layout.Shortened()) return label.overflow == TextOverflow::Ellipsis && !label.markup ? nullptr : "is cut";
    // There must be at least one line for front() and back(); the caller has left out labels with
    // empty text.
    const auto lines = layout.Lines();
    const Box area = label.node.Area();
    // A line is higher than its letters, so one may stick out by less than half.
    const float height = lines.front().top - lines.back().bottom;
    // Two lines of 60 units together may stick out by 15: an area 50 high passes, one 40 high does
    // not. A single line is never judged by its height.
    if (lines.size() > 1 && height - area.Size().y > height / static_cast<float>(lines.size()) / 2)
        return "is higher than its label";
    const Control* control = label.node.InAncestors<Control>();
    for (const TextLine& line : lines) {
        if (line.width > area.Size().x + Slack) return "is wider than its label";
        // Both ends of the line, drawn in by the slack and taken at half the label's height, so
        // that only sideways overflow counts.
        for (const float x : {line.left + Slack, line.left + line.width - Slack}) {
            const glm::vec2 end = Ui().ToScreen(label.node, {area.min.x + x, area.Centre().y});
            // Only the label that is the control's face has to stay within it; others inside are
            // measured against the screen alone.
            if (control && control->FaceLabel() == &label && !Ui().Contains(control->node, end))
                return "is wider than its button";
            // Under a clip mask a text may reach past the screen, since the mask cuts it.
            if (!label.node.InAncestors<ClipMask>() && !Box{{0, 0}, Ui().Screen()}.Contains(end))
                return "leaves the screen";
        }
    }
    return nullptr;
}

}  // namespace

std::vector<Node*> FindAll(std::string_view what) {
    World& world = Application::Current().world;
    return FindBelow({&world.Scene(), &world.Persistent()}, what);
}

// A lone match comes back even when it is covered or out of sight; whoever wants to touch it must
// still ask for its touch point.
Node* Find(std::string_view what) {
    const Nodes all = FindAll(what);
    if (all.size() < 2) return all.empty() ? nullptr : all[0];
    for (Node* node : all)
        if (TouchPoint(*node)) return node;
    const auto visible = std::find_if(all.begin(), all.end(), [](Node* node) { return IsVisible(*node); });
    return visible == all.end() ? all[0] : *visible;
}

// Asking the one node is enough: among several matches Find prefers one that can be touched.
bool CanTouch(std::string_view what) {
    Node* node = Find(what);
    return node && TouchPoint(*node);
}

// ASCII text has no translations here, so for it this is a plain search within `shown`.
bool Says(std::string_view shown, std::string_view text) {
    if (shown.find(text) != shown.npos) return true;
    const auto& translations = Translations(text);
    return std::any_of(translations.begin(), translations.end(),
                       [&](const std::string& sentence) { return HasWordsOf(shown, sentence); });
}

std::vector<std::string> TextsThatDoNotFit() {
    World& world = Application::Current().world;
    std::vector<std::string> sentences;
    for (Node* node :
         Below({&world.Scene(), &world.Persistent()}, [](Node& it) { return it.Get<Label>() != nullptr; })) {
        Label& label = *node->Get<Label>();
        // The middle decides: a label scrolled so far that its middle is out of sight is not
        // judged.
        const glm::vec2 middle = MiddleOf(*node);
        const bool inSight = label.Enabled() && IsVisible(*node) && IsInSight(*node, middle);
        if (!inSight || label.text.empty() || label.color.alpha == 0 || node->InAncestors<TextField>()) continue;
        if (const char* misfit = Misfit(label))
            sentences.push_back(fmt::format("\"{}\" {} ({})", label.ShownText(), misfit, PathOf(*node)));
    }
    return sentences;
}

// ---- People

std::string SeenTwice() {
    // Elements are taken in the interface's order, later ones lying over earlier ones. Only
    // figures enter this set, so two portraits of the same person do not count as twice.
    std::set<std::string> standing;  // that nothing has covered so far
    for (const Element* element : Ui().Order()) {
        const auto* figure = dynamic_cast<const FigureView*>(element);
        const auto* picture = dynamic_cast<const Image*>(element);
        if ((!figure && !picture) || !Seen(element->node).Visible()) continue;
        if (figure && figure->color.alpha > 0) standing.insert(figure->figure);
        const AssetPtr<Sprite> shown = picture && picture->color.alpha > 0 ? picture->Shown() : nullptr;
        if (!shown) continue;
        // An opaque picture across the whole screen hides all that came before it; a translucent
        // one leaves those figures standing.
        if (picture->color.alpha == 255 && MainGame::FillsScreen(picture->node)) standing.clear();
        if (!element->node.InAncestors<MainGame::StoryPortraits>()) continue;
        // Without a slash the whole name is kept. The result must equal a figure's own string, as
        // "people/gaoyuan" does.
        const std::string who = shown->name.substr(0, shown->name.rfind('/'));  // "people/gaoyuan/smile" shows him
        if (standing.contains(who)) return who;
    }
    return "";
}

}  // namespace Tour
