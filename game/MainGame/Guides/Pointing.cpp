#include "MainGame/Guides/Pointing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

#include "MainGame/Common/NodeSearch.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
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

// What lies on a screen. A place is a house, or somebody's card: what it is called is written on it. A piece is what
// lies on a board, such as a bottle; other pictures are scenery, but for those of the target. From the place on, their
// boxes have empty corners.
enum class Kind : uint8_t { Words, Bar, Plate, Face, Button, Card, Piece, Place, OwnPicture, Picture };

struct Thing {
    Box place;
    Kind kind;
};

bool IsTapped(const Thing& thing) {
    return thing.kind == Kind::Button || thing.kind == Kind::Place;
}

// What it costs to cover all of one with a hand; and with a note, which stays: how much farther from its finger that
// would rather stand.
struct Cost {
    float underHand, underNote;
};
constexpr float Told = 1600, Named = 400, Scenery = 100;

Cost CostOf(Kind kind) {
    static constexpr Cost Costs[] = {{8, Told},    {8, Told},  {0.5f, Told}, {6, Told},    {1, Told},
                                     {0, Scenery}, {2, Named}, {1, Named},   {2, Scenery}, {0.3f, Scenery}};
    static_assert(std::size(Costs) == static_cast<size_t>(Kind::Picture) + 1);
    return Costs[static_cast<size_t>(kind)];
}

// Of a picture that does not fill the screen, if it matters. `control` is the last thing before it that takes taps.
std::optional<Kind> KindOf(const Image& picture, const Node& target, const Node* control) {
    const std::string& sprite = picture.sprite;
    const bool isOwn = picture.node.IsBelow(target);
    const bool isSign = !isOwn && (sprite.starts_with("icons/") || sprite.starts_with("ui/tag"));  // as of a price
    if (sprite == "ui/bubble") return Kind::Words;
    if (!isOwn && sprite == "ui/card") return Kind::Card;
    if (isSign || sprite.starts_with("ui/plate/")) return Kind::Plate;
    if (!control || !picture.node.IsBelow(*control)) return std::nullopt;
    return isOwn ? Kind::OwnPicture : control->Get<Control>() ? Kind::Picture : Kind::Piece;
}

// What can be read or tapped on the target's screen: between the last picture behind it that fills the whole screen and
// the first one before it, as of a window that is about to go.
std::vector<Thing> WhatMatters(const Node& guide, const Node& target) {
    constexpr uint8_t Hides = 120;  // a veil does
    constexpr float LargestButton = 180;
    std::vector<Thing> things;
    const Node* control = nullptr;
    bool isBeforeTarget = false;
    for (Element* element : Application::Current().Service<Interface>().Order()) {
        const Node& node = element->node;
        if (node.IsBelow(guide)) continue;
        isBeforeTarget = isBeforeTarget || &node == &target;
        const auto add = [&](Kind kind) { things.push_back({BoxIn(guide, node), kind}); };
        if (dynamic_cast<Plate*>(element)) {
            add(Kind::Plate);
        } else if (auto* label = dynamic_cast<Label*>(element)) {
            if (!label->text.empty()) things.push_back({BoxOfWords(guide, *label), Kind::Words});
        } else if (dynamic_cast<ProgressBar*>(element)) {
            add(Kind::Bar);
        } else if (auto* figure = dynamic_cast<FigureView*>(element); figure && figure->figure.starts_with("people/")) {
            things.push_back({FaceOf(BoxIn(guide, node)), Kind::Face});
        } else if (dynamic_cast<Portrait*>(element)) {
            add(Kind::Face);
        } else if ((element->Handles() & (Element::Press | Element::Click)) && !FillsScreen(node)) {
            const glm::vec2 size = BoxIn(guide, node).Size();
            add(std::min(size.x, size.y) > LargestButton ? Kind::Place : Kind::Button);
            control = &node;
        } else if (auto* picture = dynamic_cast<Image*>(element); picture && Color(picture->color).alpha > Hides) {
            if (!FillsScreen(node)) {
                if (const auto kind = KindOf(*picture, target, control)) add(*kind);
            } else if (isBeforeTarget) {
                break;
            } else {
                things.clear();
            }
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
        if (thing.kind == Kind::Words && target.Contains(thing.place.Centre())) words = words.Joined(thing.place);
    if (words.Empty()) words = Box::Around(target.Centre(), {});
    return {{target.min.x, words.min.y}, {target.max.x, words.max.y}};
}

// Where a target's words and pictures stand, for it may take taps far around them.
Box SeenOf(const Node& space, const Node& target) {
    if (const auto* anchor = target.Get<GuideAnchor>(); anchor && anchor->face) return BoxIn(space, *anchor->face);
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
                cost += CostOf(thing.kind).underHand * AreaOf(part.Intersection(thing.place)) /
                        std::max(AreaOf(thing.place), 1.0f);
    return cost;
}

// A hand at a target, or a note beside it, with what it would hide there.
struct Choice {
    float cost;
    Hand hand;
};
struct Spot {
    float cost;
    Box place;
    float least = 0;  // with what it costs at best to stand apart from a hand
};

// Tries the directions from which a hand may come, for each on several points of what is seen of the target. Where a
// whole hand would lie on a neighbour, a smaller one comes.
std::vector<Choice> HandsAt(const Node& space, const Node& target, const std::vector<Thing>& others) {
    constexpr float Inside = 18, Apart = 0.002f, Aside = 0.3f, Across = 0.1f;
    struct {
        float degrees, odd;  // how odd it looks, in what it costs to cover a button
    } constexpr Directions[] = {{-45, 0},     {-75, 0.05f}, {-105, 0.1f}, {-135, 0.15f}, {60, 0.2f}, {90, 0.25f},
                                {120, 0.25f}, {0, 0.3f},    {180, 0.3f},  {30, 0.5f},    {150, 0.5f}};
    constexpr float Points[] = {-0.75f, -0.4f, 0, 0.4f, 0.75f};
    const Box screen = ScreenIn(space), aim = SeenOf(space, target), own = BoxIn(space, target);
    const Box level = LevelOfWords(own, others);
    const glm::vec2 room = glm::max(aim.Size() / 2.0f - Inside, 0.0f);
    std::vector<Choice> hands;
    for (const float size : {1.0f, 0.7f})
        for (const auto& [direction, odd] : Directions)
            for (const float x : Points)
                for (const float y : Points) {
                    const Hand hand{aim.Centre() + room * glm::vec2(x, y), direction, size};
                    const glm::vec2 along = hand.Along();
                    const float aside = std::abs(x * along.y - y * along.x), across = 1 - (x * along.x + y * along.y);
                    hands.push_back({odd + Aside * aside + Across * across + Apart * Distance(level, hand.tip) +
                                         CostOf(hand, own, screen, others),
                                     hand});
                }
    std::ranges::sort(hands, {}, &Choice::cost);
    return hands;
}

// What it costs that a note stands so far from its hand: the farther, the more.
float CostOfWay(float away) {
    constexpr float TooFar = 400;
    return away + away * away / TooFar;
}

// All places around a target where a note is whole and clear of it.
std::vector<Spot> SpotsBeside(const Box& own, const Box& screen, glm::vec2 size, const std::vector<Thing>& others) {
    constexpr float Gap = 20, Border = 8, Cramped = 200, Margin = 24, Reach = 600, Play = 5;
    constexpr glm::vec2 Step{24, 6};
    const Box near = own.Grown(Reach).Intersection(screen.Grown(-Margin));
    const glm::vec2 first = near.min + size / 2.0f, last = near.max - size / 2.0f;
    std::vector<Spot> spots;
    for (float y = first.y; y <= last.y; y += Step.y)
        for (float x = first.x; x <= last.x; x += Step.x) {
            Spot spot{0, Box::Around({x, y}, size)};
            if (!spot.place.Intersection(own.Grown(-Border)).Empty()) continue;
            if (!spot.place.Intersection(own.Grown(Gap)).Empty()) spot.cost = Cramped;
            for (const Thing& thing : others) {
                const Box kept = thing.place.Empty() ? Box() : thing.place.Grown(Play);
                if (const float hidden = AreaOf(spot.place.Intersection(kept)); hidden > 0)
                    spot.cost += CostOf(thing.kind).underNote * hidden / std::min(AreaOf(kept), AreaOf(spot.place));
            }
            // Every fingertip is on the target.
            const glm::vec2 way = glm::max(glm::max(own.min - spot.place.max, spot.place.min - own.max), 0.0f);
            spot.least = spot.cost + CostOfWay(glm::length(way) / 2);
            spots.push_back(spot);
        }
    std::ranges::sort(spots, {}, &Spot::least);
    return spots;
}

// How far a note stands from a hand. Beside its wrist it is still seen to belong to it, though less than by the finger.
float Apart(const Box& note, const Hand& hand) {
    constexpr float Gap = 12;
    float nearest = std::numeric_limits<float>::max();
    for (const Box& part : hand.Parts()) {
        if (!note.Intersection(part.Grown(Gap)).Empty()) return std::numeric_limits<float>::max();
        nearest = std::min(nearest, Distance(note, part.Centre()));
    }
    return CostOfWay((nearest + Distance(note, hand.tip)) / 2);
}

// From the edge of a note to the nearest part of its hand.
struct Way {
    Box note;
    glm::vec2 foot, end;
    float outwards;  // degrees, from straight up and anticlockwise
};

Way WayTo(const Hand& hand, const Box& note) {
    constexpr float Corner = 44, Lip = 7;
    const Box edge{note.min + glm::vec2(0, Lip), note.max};
    const auto parts = hand.Parts();
    const Box part = *std::ranges::min_element(
        parts, {}, [&](const Box& one) { return Distance(edge, one.Centre()) - one.Size().x / 2; });
    const glm::vec2 middle = part.Centre(), away = glm::max(edge.min - middle, middle - edge.max);
    const bool isBefore = middle.x < edge.min.x, isBelow = middle.y < edge.min.y;
    const glm::vec2 aside{isBefore ? edge.min.x : edge.max.x, edge.Centre().y};
    const glm::vec2 along{std::clamp(middle.x, edge.min.x + Corner, edge.max.x - Corner),
                          isBelow ? edge.min.y : edge.max.y};
    const glm::vec2 foot = away.x > away.y ? aside : along;
    return {note, foot, glm::clamp(foot, part.min, part.max),
            away.x > away.y ? (isBefore ? 90.0f : -90.0f) : (isBelow ? 180.0f : 0.0f)};
}

// Whether a note could seem to speak of something else that lies there. It doesn't speak of what it stands on itself.
bool IsFree(const Way& way, const Box& own, const std::vector<Thing>& others) {
    constexpr float Width = 40;  // of the corner, as it is drawn
    const glm::vec2 across = std::abs(way.outwards) == 90 ? glm::vec2(0, Width / 2) : glm::vec2(Width / 2, 0);
    const Box all{glm::min(way.foot, way.end) - across, glm::max(way.foot, way.end) + across};
    return std::ranges::none_of(others, [&](const Thing& thing) {
        return thing.kind < Kind::Place && !all.Intersection(thing.place).Empty() &&
               !own.Contains(thing.place.Centre()) && !thing.place.Contains(way.note.Centre()) &&
               !(thing.kind == Kind::Button && thing.place.Contains(way.end));
    });
}

void Put(Node& hand, Node& finger, const Hand& chosen, glm::vec2 middle) {
    const glm::vec2 way = chosen.tip - middle;
    const float angle = chosen.direction + 45;  // it is drawn as coming from the lower right
    const float sine = std::sin(glm::radians(angle)), cosine = std::cos(glm::radians(angle));
    hand.SetPosition({middle, 0});
    hand.SetAngle(angle);
    finger.SetAnchoredPosition({way.x * cosine + way.y * sine, way.y * cosine - way.x * sine});
    finger.SetScale(chosen.size);
}

void PointTail(Node& note, const Way& way) {
    constexpr float Lean = 35;
    const glm::vec2 along = way.end - way.foot;
    const float lean = std::remainder(glm::degrees(std::atan2(-along.x, along.y)) - way.outwards, 360.0f);
    Node& tail = *note.Find("tail");
    tail.SetActive(true);
    tail.SetAnchoredPosition(way.foot - way.note.Centre());
    tail.SetAngle(way.outwards + std::clamp(lean, -Lean, Lean));
}

}  // namespace

// Hand and note are chosen together: the best pair hides little and stands close. Both lists begin with their best, so
// most pairs are never looked at. To change the choice, compare all hands before and after: the road "hands" shows
// them.
void PointAt(Node& hand, const Node& target, Node* note) {
    constexpr float Button = 250;  // how much farther a note may stand, so that its hand need not cover a button
    constexpr float Parted = 150;  // and so that nothing else lies between the two
    const Node& space = *hand.Parent();
    const Box own = BoxIn(space, target);
    const std::vector<Thing> others = WhatMatters(space, target);
    Node* finger = hand.Active() ? hand.FindDeep("fingertip") : nullptr;  // it may not be loaded yet
    const std::vector<Choice> hands =
        finger ? HandsAt(space, target, others) : std::vector<Choice>{{0, {own.Centre(), 0, 0}}};
    Hand chosen = hands.front().hand;
    if (note) {
        const Interface& ui = Application::Current().Service<Interface>();
        Box screen = ScreenIn(space);
        screen.max.y -= ui.Covered().top * screen.Size().y / ui.Screen().y;
        const std::vector<Spot> spots = SpotsBeside(own, screen, note->Size(), others);
        Box place = Box::Around(screen.Centre(), note->Size());
        float least = std::numeric_limits<float>::max();
        for (const Choice& choice : hands)
            for (const Spot& spot : spots) {
                if (Button * choice.cost + spot.least >= least) break;
                float cost = Button * choice.cost + spot.cost + Apart(spot.place, choice.hand);
                if (cost < least && !IsFree(WayTo(choice.hand, spot.place), own, others)) cost += Parted;
                if (cost >= least) continue;
                least = cost;
                chosen = choice.hand;
                place = spot.place;
            }
        note->SetPosition({place.Centre(), 0});
        const Way way = WayTo(chosen, place);
        IsFree(way, own, others) ? PointTail(*note, way) : note->Find("tail")->SetActive(false);
    }
    if (finger) Put(hand, *finger, chosen, own.Centre());
}

void StayAt(Node& hand, const Node& target) {
    hand.SetPosition({BoxIn(*hand.Parent(), target).Centre(), 0});
}

// On one line, or on two of the same length: a small note finds a place near its finger.
void SetHint(Node& hint, Label& words, const std::string& key) {
    constexpr float Widest = 840, OneLine = 560, Play = 4;
    words.SetKey(key);
    hint.SetActive(!key.empty());
    if (key.empty()) return;
    Interface& ui = Application::Current().Service<Interface>();
    hint.SetSize({Widest, hint.Size().y});
    ui.LayoutNow(hint);
    const float beside = Widest - words.node.Size().x;
    const glm::vec2 line = words.Measure();
    float width = line.x;
    if (line.x > OneLine)
        for (width = line.x / 2; words.Measure(width).y > 2.5f * line.y; width += Play) {
        }
    hint.SetSize({std::min(beside + width + Play, Widest), hint.Size().y});
    ui.LayoutNow(hint);
}

}  // namespace MainGame
