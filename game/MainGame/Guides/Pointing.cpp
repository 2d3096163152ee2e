#include "MainGame/Guides/Pointing.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/People/Person.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "core/Application.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Pieces.h"

// A hand comes from one of eight sides and touches any part of its target, best the middle; its note hangs on its cuff.
// Of all these pairs the first that hides nothing is taken, or else the one that hides the least. The road "hands"
// shows what has become of it everywhere.
namespace MainGame {
namespace {

// How many things are hidden, in parts of each. What is read or looked at matters more than what takes taps.
struct Hidden {
    float read = 0, tapped = 0;
    auto operator<=>(const Hidden&) const = default;
};

struct Thing {
    Box place;
    float Hidden::* kind;
};

Hidden HiddenBelow(const std::vector<Box>& covers, const std::vector<Thing>& things) {
    Hidden hidden;
    for (const auto& [place, kind] : things)
        for (const Box& cover : covers) hidden.*kind += ShareBelow(cover, place);
    return hidden;
}

// On the target's screen: between the last picture behind it that fills the whole screen and the first one before it,
// as of a window that is about to go.
std::vector<Thing> ThingsAround(const Node& guide, const Node& target) {
    constexpr uint8_t Hides = 120;  // a veil does
    std::vector<Thing> things;
    bool isBeforeTarget = false;
    for (Element* element : Application::Current().Service<Interface>().Order()) {
        const Node& node = element->node;
        if (node.IsBelow(guide)) continue;
        isBeforeTarget = isBeforeTarget || &node == &target;
        const bool takesTaps = (element->Handles() & (Element::Press | Element::Click)) != 0;
        if (FillsScreen(node)) {
            const auto* picture = dynamic_cast<const Image*>(element);
            if (!picture || Color(picture->color).alpha <= Hides) continue;
            if (isBeforeTarget) break;
            things.clear();
        } else if (const auto place = ToRead(guide, *element)) {
            things.push_back({*place, &Hidden::read});
        } else if (takesTaps && !node.IsBelow(target) && !target.IsBelow(node)) {
            things.push_back({BoxIn(guide, node), &Hidden::tapped});
        }
    }
    return things;
}

// As it is drawn: from its fingertip straight on, and wider, to its cuff.
struct Hand {
    glm::vec2 tip, from;  // `from` has the length 1

    Box Part(float away, float width) const { return Box::Around(tip + away * from, glm::vec2(width)); }
    Box Cuff() const { return Part(128, 80); }
    std::vector<Box> Parts() const { return {Part(20, 40), Part(76, 80), Cuff()}; }
    Box All() const { return Part(0, 0).Joined(Part(110, 140)); }  // with its shadow, and drawn back
};

std::vector<Hand> HandsAt(const Box& face) {
    constexpr float Inside = 44;  // where the finger still is when it draws back to tap
    const glm::vec2 reach = glm::max(face.Size() / 2.0f - Inside, 0.0f);
    std::vector<Hand> hands;
    for (const glm::vec2 from : {glm::vec2(1, -1), {-1, -1}, {1, 1}, {-1, 1}, {0, -1}, {0, 1}, {1, 0}, {-1, 0}})
        for (const float x : {0.0f, 0.5f, -0.5f, 1.0f, -1.0f})
            for (const float y : {0.0f, -0.5f, 0.5f, -1.0f, 1.0f})
                hands.push_back({face.Centre() + reach * glm::vec2(x, y), glm::normalize(from)});
    return hands;
}

// Hangs on one side of something: from its `foot` a corner grows towards that.
struct Note {
    Box place;
    glm::vec2 foot, side;
};

// Reaches to where the hand comes from, as far as the screen does.
Note NoteAt(const Box& held, glm::vec2 side, glm::vec2 from, glm::vec2 size, const Box& screen) {
    constexpr float Gap = 14, Corner = 44, Margin = 16;
    const glm::vec2 foot = held.Centre() + side * (held.Size() / 2.0f + Gap), half = size / 2.0f;
    const glm::vec2 along = glm::clamp(foot + glm::sign(from) * glm::max(half - Corner, 0.0f),
                                       screen.min + half + Margin, screen.max - half - Margin);
    const glm::vec2 away = foot + side * half;
    return {Box::Around(side.x == 0 ? glm::vec2(along.x, away.y) : glm::vec2(away.x, along.y), size), foot, side};
}

void Put(Node& node, const Note& note) {
    node.SetPosition({note.place.Centre(), 0});
    Node& tail = *node.Find("tail");
    tail.SetActive(true);
    tail.SetAnchoredPosition(note.foot - note.place.Centre());
    tail.SetAngle(glm::degrees(std::atan2(note.side.x, -note.side.y)));
}

}  // namespace

std::optional<Box> ToRead(const Node& space, Element& element) {
    if (auto* label = dynamic_cast<Label*>(&element)) return BoxOfWords(space, *label);
    if (element.node.Get<Person>()) return Person::FaceIn(BoxIn(space, element.node));
    if (auto* cell = dynamic_cast<ItemCell*>(&element)) return BoxIn(space, cell->Picture()->node);
    if (dynamic_cast<ProgressBar*>(&element) || dynamic_cast<Portrait*>(&element)) return BoxIn(space, element.node);
    return std::nullopt;
}

void PointAt(Node& hand, const Node& target, Node* note) {
    constexpr float Frame = 24;  // of light, which a forced guide lays around its target
    StayAt(hand, target);
    const Node& space = *hand.Parent();
    const Interface& ui = Application::Current().Service<Interface>();
    Box screen = ScreenIn(space);
    screen.max.y -= ui.Covered().top * screen.Size().y / ui.Screen().y;
    const auto* anchor = target.Get<GuideAnchor>();
    const Box own = BoxIn(space, target), face = anchor && anchor->face ? BoxIn(space, *anchor->face) : own;
    const Box framed = Box::Around(own.Centre(), own.Size() + 2 * Frame);
    const std::vector<Thing> things = ThingsAround(space, target);
    Node* finger = hand.Active() ? hand.FindDeep("fingertip") : nullptr;  // it may not be loaded yet
    const glm::vec2 size = note ? note->Size() : glm::vec2(0);

    Hidden least{.read = std::numeric_limits<float>::max()};
    Hand bestHand{};
    Note bestNote{};
    for (const Hand& one : HandsAt(face))
        for (const glm::vec2 side : {glm::vec2(0, -1), {0, 1}, {1, 0}, {-1, 0}}) {
            if (glm::dot(side, one.from) < 0) continue;  // there it would lie on the hand
            const Note two = NoteAt(finger ? one.Cuff() : own, side, one.from, size, screen);
            std::vector<Box> covers = finger ? one.Parts() : std::vector<Box>();
            covers.push_back(two.place);
            Hidden hidden = HiddenBelow(covers, things);
            hidden.read += ShareBelow(framed, two.place);
            const Box both = finger ? one.All().Joined(two.place) : two.place;
            if (both.Intersection(screen) != both) hidden.read += 100;
            if (hidden >= least) continue;
            least = hidden, bestHand = one, bestNote = two;
        }
    if (note) Put(*note, bestNote);
    if (!finger) return;
    finger->SetAnchoredPosition(bestHand.tip - own.Centre());
    finger->SetAngle(glm::degrees(std::atan2(bestHand.from.y, bestHand.from.x)) + 45);  // drawn from the lower right
}

void StayAt(Node& hand, const Node& target) {
    hand.SetPosition({BoxIn(*hand.Parent(), target).Centre(), 0});
}

// On one line, or on even ones: a small note finds a place near its finger.
void SetHint(Node& hint, Label& words, const std::string& key) {
    constexpr float Widest = 840, OneLine = 560;
    words.SetKey(key);
    hint.SetActive(!key.empty());
    if (key.empty()) return;
    Interface& ui = Application::Current().Service<Interface>();
    hint.SetSize({Widest, hint.Size().y});
    ui.LayoutNow(hint);
    const float widest = words.node.Size().x, line = words.Measure().x,
                width = line <= OneLine ? line : words.Measure(std::min(line - 1, widest)).x;
    hint.SetSize({std::ceil(Widest - widest + width), hint.Size().y});
    ui.LayoutNow(hint);
}

}  // namespace MainGame
