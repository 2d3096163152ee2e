#include "MainGame/Guides/Pointing.h"

#include <array>
#include <cmath>
#include <limits>
#include <vector>

#include "MainGame/Common/NodeSearch.h"
#include "core/Application.h"
#include "ui/Interface.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/FigureView.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {
namespace {

// A hand as it is drawn: from its fingertip it reaches into one direction, and grows wider.
struct Hand {
    glm::vec2 tip;
    float direction;  // degrees, from the right and anticlockwise
    float size = 1;

    glm::vec2 Along() const { return {std::cos(glm::radians(direction)), std::sin(glm::radians(direction))}; }
    // The fingertip while the hand draws back to tap, which it does most of the time.
    static constexpr float Sway = 40;
    glm::vec2 DrawnBack() const {
        const glm::vec2 along = Along();
        return tip + size * (Sway * along + 16.0f * glm::vec2(-along.y, along.x));
    }
    std::array<Box, 3> Parts() const {
        const auto part = [&](float away, float width) {
            return Box::Around(tip + away * size * Along(), glm::vec2(width * size));
        };
        return {part(35, 50), part(95, 100), part(160, 100)};
    }
    // All that is drawn, also while it draws back.
    Box Drawn() const {
        constexpr float Knuckles = 40, Cuff = 215, HalfWidth = 72;
        const glm::vec2 along = Along() * size, across = HalfWidth * glm::vec2(along.y, -along.x);
        Box drawn = Box::Around(tip, {});
        for (const glm::vec2 middle : {tip + Knuckles * along, tip + Cuff * along})
            for (const glm::vec2 edge : {middle - across, middle + across}) drawn = drawn.Joined(Box::Around(edge, {}));
        return drawn;
    }
};

Box BoxOfWords(const Node& space, Label& label) {
    const glm::vec2 size = label.node.Size(), words = glm::min(label.Measure(size.x), size);
    const Box all = BoxIn(space, label.node);
    const glm::vec2 share = words / glm::max(size, 1.0f);
    const glm::vec2 start{static_cast<float>(label.align) / 2, 1 - static_cast<float>(label.alignY) / 2};
    return Box::FromSize(all.min + all.Size() * (1.0f - share) * start, all.Size() * share);
}

// All people are drawn alike: the head has the middle of the upper half.
Box FaceOf(const Box& person) {
    const glm::vec2 size = person.Size();
    return Box::FromSize(person.min + size * glm::vec2(0.25f, 0.5f), size * glm::vec2(0.5f, 0.42f));
}

// What it costs to cover all of it with a hand; and with a hint, which stays: how much farther from its finger that
// would rather stand. So it hides nothing that is told and names no other button, then is near, then off pictures.
struct Worth {
    float underHand, underHint;
    bool operator==(const Worth&) const = default;
};
constexpr float Never = 3000, Unkind = 1000, Scenery = 150;
constexpr Worth Words{8, Never}, Bars{8, Never}, Plates{0.5f, Never}, Buttons{1, Never};
constexpr Worth Faces{6, Unkind}, Title{0.5f, Scenery};
// Those of buttons, of the target, and of what lies on a board, such as a bottle: the rest is scenery.
constexpr Worth Pictures{0.3f, Scenery}, OwnPictures{2, Scenery}, Pieces{2, Unkind};
// A house, or somebody's card: what it is called is written on it.
constexpr Worth Places{1, Unkind};

struct Thing {
    Box place;
    Worth worth;
};

bool IsTapped(const Thing& thing) {
    return thing.worth == Buttons || thing.worth == Places;
}

// What can be read or tapped on the target's screen: between the last picture behind it that fills the whole screen and
// the first one before it, as of a window that is about to go.
std::vector<Thing> WhatMatters(const Node& guide, const Node& target) {
    constexpr uint8_t Hides = 120;  // a veil does
    constexpr float LargestButton = 180;
    Interface& ui = Application::Current().Service<Interface>();
    std::vector<Thing> things;
    const Node* control = nullptr;
    bool isBeforeTarget = false;
    for (Element* element : ui.Order()) {
        if (element->node.IsBelow(guide)) continue;
        isBeforeTarget = isBeforeTarget || &element->node == &target;
        if (dynamic_cast<Plate*>(element)) {
            things.push_back({BoxIn(guide, element->node), Plates});
        } else if (auto* label = dynamic_cast<Label*>(element)) {
            if (!label->text.empty()) things.push_back({BoxOfWords(guide, *label), Words});
        } else if (dynamic_cast<ProgressBar*>(element)) {
            things.push_back({BoxIn(guide, element->node), Bars});
        } else if (auto* figure = dynamic_cast<FigureView*>(element); figure && figure->figure.starts_with("people/")) {
            things.push_back({FaceOf(BoxIn(guide, element->node)), Faces});
        } else if (dynamic_cast<Portrait*>(element)) {
            things.push_back({BoxIn(guide, element->node), Faces});
        } else if ((element->Handles() & (Element::Press | Element::Click)) && !FillsScreen(element->node)) {
            const Box place = BoxIn(guide, element->node);
            things.push_back({place, std::min(place.Size().x, place.Size().y) > LargestButton ? Places : Buttons});
            control = &element->node;
        } else if (auto* picture = dynamic_cast<Image*>(element); picture && Color(picture->color).alpha > Hides) {
            if (!FillsScreen(picture->node)) {
                if (picture->sprite == "ui/bubble")
                    things.push_back({BoxIn(guide, picture->node), Words});
                else if (control && picture->node.IsBelow(*control))
                    things.push_back({BoxIn(guide, picture->node), picture->node.IsBelow(target) ? OwnPictures
                                                                   : control->Get<Control>()     ? Pictures
                                                                                                 : Pieces});
                else if (picture->sprite.starts_with("ui/plate/"))
                    things.push_back({BoxIn(guide, picture->node), Plates});
                continue;
            }
            if (isBeforeTarget) break;
            things.clear();
        }
    }
    return things;
}

float AreaOf(const Box& box) {
    return box.Empty() ? 0 : box.Size().x * box.Size().y;
}

// The strip of a target in which its words stand, or else its middle.
Box LevelOfWords(const Box& target, const std::vector<Thing>& things) {
    Box words{target.max, target.min};
    for (const Thing& thing : things)
        if (thing.worth == Words && target.Contains(thing.place.Centre())) words = words.Joined(thing.place);
    if (words.Empty()) words = Box::Around(target.Centre(), {});
    return {{target.min.x, words.min.y}, {target.max.x, words.max.y}};
}

// Where a target's words and pictures stand, for it may take taps far around them.
Box SeenOf(const Node& space, const Node& target) {
    const Box all = BoxIn(space, target);
    Box seen{all.max, all.min};
    const auto add = [&](const Box& part) { seen = seen.Joined(part); };
    for (Element* element : Application::Current().Service<Interface>().Order()) {
        if (!element->node.IsBelow(target)) continue;
        if (auto* label = dynamic_cast<Label*>(element)) add(BoxOfWords(space, *label));
        if (auto* picture = dynamic_cast<Image*>(element); picture && picture->Shown())
            add(BoxIn(space, picture->node));
    }
    seen = seen.Intersection(all);
    return seen.Empty() ? all : seen;
}

float Distance(const Box& box, glm::vec2 point) {
    return glm::length(glm::max(glm::max(box.min - point, point - box.max), 0.0f));
}

// What a hand hides, and whether it could mean something else than its own target.
float CostOf(const Hand& hand, const Box& own, const Box& screen, const std::vector<Thing>& others) {
    constexpr float Near = 32, Nearer = 24, CutOff = 0.05f, Smaller = 1, Astray = 0.2f, Margin = 10;
    const Box drawn = hand.Drawn();
    const glm::vec2 outside = glm::max(glm::max(screen.min - drawn.min, drawn.max - screen.max), 0.0f);
    float cost = Smaller * (1 - hand.size) + CutOff * (outside.x + outside.y);
    const glm::vec2 back = hand.DrawnBack();
    const Box inner = own.Grown(-Margin);
    cost += Astray * (Distance(inner, hand.tip) + Distance(inner, back));
    for (const Thing& thing : others)
        if (IsTapped(thing) && !thing.place.Contains(hand.tip) &&
            (Distance(thing.place, hand.tip) < Near || Distance(thing.place, back) < Distance(own, back) + Nearer))
            cost += 0.5f;  // it could mean that one
    for (const Box& part : hand.Parts())
        for (const Thing& thing : others)
            if (!IsTapped(thing) || !thing.place.Contains(hand.tip))  // it has to touch its own
                cost += thing.worth.underHand * AreaOf(part.Intersection(thing.place)) /
                        std::max(AreaOf(thing.place), 1.0f);
    return cost;
}

}  // namespace

// Tries the directions from which a hand may come, for each how far from the target's middle it stops, and on a wide
// target also places beside its words. Where a whole hand would lie on a neighbour, a smaller one comes.
static Hand ChooseHand(const Node& space, const Node& target, const std::vector<Thing>& others) {
    constexpr float Inside = 18, Farthest = 180, Apart = 0.002f;
    struct {
        float degrees, odd;  // how odd it looks, in what it costs to cover a button
    } constexpr Directions[] = {{-45, 0},     {-75, 0.05f}, {-105, 0.1f}, {-135, 0.15f}, {60, 0.2f}, {90, 0.25f},
                                {120, 0.25f}, {0, 0.3f},    {180, 0.3f},  {30, 0.5f},    {150, 0.5f}};
    const Box screen = ScreenIn(space), aim = SeenOf(space, target), own = BoxIn(space, target);
    const Box level = LevelOfWords(own, others);
    const glm::vec2 room = glm::max(aim.Size() / 2.0f - Inside, 0.0f);
    Hand best{};
    float least = std::numeric_limits<float>::max();
    for (const float size : {1.0f, 0.7f})
        for (const auto& [direction, odd] : Directions)
            for (const float share : {1.0f, 0.6f, 0.2f})
                for (const float aside : {0.0f, 0.6f, -0.6f}) {
                    Hand hand{aim.Centre() + glm::vec2(aside * std::max(room.x - room.y, 0.0f), 0), direction, size};
                    const glm::vec2 way = glm::max(glm::abs(hand.Along()), 0.01f), edge = room / way;
                    const float reach = std::min({edge.x, edge.y, Farthest});
                    hand.tip += hand.Along() * std::max(reach * share - Hand::Sway * size, -reach);
                    const float cost = odd + 0.1f * (1 - share) + 0.1f * std::abs(aside) +
                                       Apart * Distance(level, hand.tip) + CostOf(hand, own, screen, others);
                    if (cost < least) least = cost, best = hand;
                }
    return best;
}

void PointAt(Node& hand, const Node& target) {
    Node* finger = hand.FindDeep("fingertip");
    if (!finger) return;  // not loaded yet
    const Node& space = *hand.Parent();
    const Hand chosen = ChooseHand(space, target, WhatMatters(space, target));
    const glm::vec2 middle = BoxIn(space, target).Centre(), way = chosen.tip - middle;
    const float angle = chosen.direction + 45;  // it is drawn as coming from the lower right
    const float sine = std::sin(glm::radians(angle)), cosine = std::cos(glm::radians(angle));
    hand.SetPosition({middle, 0});
    hand.SetAngle(angle);
    finger->SetAnchoredPosition({way.x * cosine + way.y * sine, way.y * cosine - way.x * sine});
    finger->SetScale(chosen.size);
}

void StayAt(Node& hand, const Node& target) {
    hand.SetPosition({BoxIn(*hand.Parent(), target).Centre(), 0});
}

void SetHint(Node& hint, Label& words, const std::string& key) {
    constexpr float Widest = 840, Play = 4;
    words.SetKey(key);
    hint.SetActive(!key.empty());
    if (key.empty()) return;
    Interface& ui = Application::Current().Service<Interface>();
    hint.SetSize({Widest, hint.Size().y});
    ui.LayoutNow(hint);
    const float unused = words.node.Size().x - words.Measure().x - Play;
    if (unused > 0) hint.SetSize({Widest - unused, hint.Size().y});
}

// The plate with the page's name: he knows where he is, so it can be missed for a while. Empty when there is none.
static Box TitleOf(const std::vector<Thing>& things, glm::vec2 topMiddle) {
    constexpr float Aside = 80, Below = 120;
    for (const Thing& thing : things)
        if (thing.worth == Plates && std::abs(thing.place.Centre().x - topMiddle.x) < Aside &&
            thing.place.min.y > topMiddle.y - Below)
            return thing.place;
    return {};
}

// Tries places all over the screen. Those that are already too far from the finger are not looked at closely. To change
// its choice, compare all hands before and after: the road "hands" shows them.
void PlaceHintBeside(Node& hint, const Node& target, Node& hand) {
    constexpr float Gap = 24, Above = 4, Below = 140, Side = 40, Step = 10, TooFar = 400, Touch = 0.1f;
    constexpr Worth Worst{0, 100 * Never};
    constexpr int Columns = 9;
    Interface& ui = Application::Current().Service<Interface>();
    ui.LayoutNow(hint);
    const Node& guide = *hint.Parent();
    const Box screen = guide.Area(), aim = BoxIn(guide, target);
    const glm::vec2 size = hint.Size();
    const float top = screen.max.y - ui.Covered().top * screen.Size().y / ui.Screen().y;
    std::vector<Thing> others = WhatMatters(guide, target);
    const Box title = TitleOf(others, {screen.Centre().x, top});
    for (Thing& thing : others)
        if (title.Contains(thing.place.Centre())) thing.worth = Title;
    others.push_back({aim.Grown(Gap), Worst});
    Box from = aim;  // what the words are to be near to
    if (Node* finger = hand.FindDeep("fingertip"); finger && hand.Active()) {
        const glm::vec2 tip = BoxIn(guide, *finger).Centre(), way = BoxIn(guide, *finger->Children()[0]).Centre() - tip;
        for (const Box& part : Hand{tip, glm::degrees(std::atan2(way.y, way.x)), finger->Scale().x}.Parts())
            others.push_back({part.Grown(Gap / 2), Worst});
        from = Box::Around(tip, {});
    }

    const float leeway = std::max((screen.Size().x - size.x) / 2 - Side, 0.0f), middle = screen.Centre().x;
    std::array<float, Columns + 1> columns{std::clamp(from.Centre().x, middle - leeway, middle + leeway)};
    for (int i = 0; i < Columns; ++i) columns[i + 1] = middle + leeway * (2.0f * i / (Columns - 1) - 1);
    float least = std::numeric_limits<float>::max();
    for (float y = top - Above - size.y / 2; y >= screen.min.y + Below + size.y / 2; y -= Step)
        for (const float x : columns) {
            const Box place = Box::Around({x, y}, size);
            const glm::vec2 way = glm::max(glm::max(place.min - from.max, from.min - place.max), 0.0f);
            const float away = glm::length(way);
            float cost = away + away * away / TooFar;  // from there it must be plain whose words they are
            for (size_t i = others.size(); i-- > 0 && cost < least;)  // the target and its hand are the last
                if (const float share = AreaOf(place.Intersection(others[i].place.Grown(8))) / AreaOf(place); share > 0)
                    cost += others[i].worth.underHint * (Touch + share);
            if (cost >= least) continue;
            least = cost;
            hint.SetPosition({x, y, 0});
        }
}

}  // namespace MainGame
