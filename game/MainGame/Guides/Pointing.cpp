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
#include "core/Now.h"
#include "graphics/Sprite.h"
#include "ui/Canvas.h"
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

bool IsPerson(const Element& element) {
    constexpr std::string_view People = "people/";
    if (auto* figure = dynamic_cast<const FigureView*>(&element)) return figure->figure.starts_with(People);
    auto* picture = dynamic_cast<const Image*>(&element);
    return picture && picture->Shown() && picture->Shown()->name.starts_with(People);
}

// All people are drawn alike: the head has the middle of the upper half. What means somebody
// else keeps off the shoulders, too.
Box PersonIn(const Box& figure, bool isMeant) {
    return isMeant ? Box{figure.At({0.25f, 0.5f}), figure.At({0.75f, 0.92f})}
                   : Box{figure.At({0.12f, 0}), figure.At({0.88f, 0.92f})};
}

// What lies on a screen. A place is a house, or somebody's card: what it is called is written on it. A piece is what
// lies on a board or in a list, such as a bottle, and a row one of a list that is still locked; other pictures are
// scenery, but for those of the target. In the dark, only words are left: half of them beside a note look torn.
enum class Kind : uint8_t { Words, Bar, Plate, Face, Button, Card, Row, Piece, Place, OwnPicture, Picture, DarkWords };

struct Thing {
    Box place;
    Kind kind;
    Node* node;
};

bool IsPlace(const Box& control) {
    constexpr float LargestButton = 180;
    return std::min(control.Size().x, control.Size().y) > LargestButton;
}

bool IsTapped(const Thing& thing) {
    return thing.kind == Kind::Button || thing.kind == Kind::Place;
}

// What it costs to cover all of one with a hand, and with a note, which stays: in what a hand pays for a button.
struct Cost {
    float underHand, underNote;
};

Cost CostOf(Kind kind) {
    static constexpr Cost Costs[] = {{8, 4},       {8, 4}, {0.5f, 4},  {16, 8},    {1, 1},        {0, 0.25f},
                                     {0.5f, 0.9f}, {2, 1}, {1, 0.25f}, {2, 0.25f}, {0.3f, 0.25f}, {0, 0.4f}};
    static_assert(std::size(Costs) == static_cast<size_t>(Kind::DarkWords) + 1);
    return Costs[static_cast<size_t>(kind)];
}

// A smaller tag is a sign, as of a price.
bool IsRow(const Image& picture) {
    constexpr float LargestSign = 120;
    const glm::vec2 size = picture.node.Size();
    return picture.sprite.starts_with("ui/tag") && std::min(size.x, size.y) > LargestSign;
}

// As goods in a list.
bool IsOnCard(const Image& picture) {
    const auto* card = picture.node.Parent()->Get<Image>();
    return card && card->sprite == "ui/card" && !picture.sprite.starts_with("ui/");
}

// Of a picture that does not fill the screen, if it matters. `control` is the last thing before it that takes taps.
std::optional<Kind> KindOf(const Image& picture, const Node& target, const Node* control) {
    const std::string& sprite = picture.sprite;
    const bool isOwn = picture.node.IsBelow(target);
    const bool isSign = !isOwn && (sprite.starts_with("icons/") || sprite.starts_with("ui/tag"));
    if (sprite == "ui/bubble") return Kind::Words;
    if (!isOwn && sprite == "ui/card") return Kind::Card;
    if (!isOwn && IsRow(picture)) return Kind::Row;
    if (isSign || sprite.starts_with("ui/plate/")) return Kind::Plate;
    if (!control || !picture.node.IsBelow(*control))
        return !isOwn && IsOnCard(picture) ? std::optional(Kind::Piece) : std::nullopt;
    return isOwn ? Kind::OwnPicture : control->Get<Control>() ? Kind::Picture : Kind::Piece;
}

// What can be read or tapped on the target's screen: between the last picture behind it that fills the whole screen and
// the first one before it, as of a window that is about to go.
std::vector<Thing> WhatMatters(const Node& guide, const Node& target) {
    constexpr uint8_t Hides = 120;  // a veil does
    std::vector<Thing> things;
    const Node* control = nullptr;
    bool isBeforeTarget = false;
    for (Element* element : Application::Current().Service<Interface>().Order()) {
        Node& node = element->node;
        if (node.IsBelow(guide)) continue;
        isBeforeTarget = isBeforeTarget || &node == &target;
        const auto add = [&](Kind kind) { things.push_back({BoxIn(guide, node), kind, &node}); };
        if (dynamic_cast<Plate*>(element)) {
            add(Kind::Plate);
        } else if (auto* label = dynamic_cast<Label*>(element)) {
            if (!label->text.empty()) things.push_back({BoxOfWords(guide, *label), Kind::Words, &node});
        } else if (dynamic_cast<ProgressBar*>(element)) {
            add(Kind::Bar);
        } else if (IsPerson(*element)) {
            things.push_back({PersonIn(BoxIn(guide, node), node.IsBelow(target)), Kind::Face, &node});
        } else if (dynamic_cast<Portrait*>(element)) {
            add(Kind::Face);
        } else if ((element->Handles() & (Element::Press | Element::Click)) && !FillsScreen(node)) {
            add(IsPlace(BoxIn(guide, node)) ? Kind::Place : Kind::Button);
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

// A page's name fades away below a note, and comes back by itself when that has gone, whatever ended it.
class GivingWay : public CanvasGroup {
public:
    void To(Node& itsNote) { note = &itsNote; }

    DESCRIBE(GivingWay, CanvasGroup)

private:
    void OnUpdate() override {
        constexpr float Seconds = 0.15f;
        const bool isCovered = note && note->ActiveInTree() && !ScreenBox(*note).Intersection(ScreenBox(node)).Empty();
        const float step = FrameSeconds(Clock::Unscaled) / Seconds;
        SetAlpha(std::clamp(Alpha() + (isCovered ? -step : step), 0.0f, 1.0f));
    }
    void OnDisabled() override { SetAlpha(1); }

    Ref<Node> note;
};

// The page's name, in the middle of the upper edge, can be missed for a while by whoever is shown the button beside it:
// he knows where he is.
void LetTitleGiveWay(std::vector<Thing>& things, const Box& target, glm::vec2 topMiddle, Node* note) {
    constexpr float Aside = 80, Below = 120;
    if (target.Centre().y < topMiddle.y - Below) return;
    const auto title = std::ranges::find_if(things, [&](const Thing& thing) {
        return thing.kind == Kind::Plate && std::abs(thing.place.Centre().x - topMiddle.x) < Aside &&
               thing.place.min.y > topMiddle.y - Below;
    });
    if (title == things.end()) return;
    const auto isOnIt = [plate = title->place](const Thing& thing) { return plate.Contains(thing.place.Centre()); };
    if (note && note->ActiveInTree()) {
        title->node->GetOrAdd<GivingWay>().To(*note);
        std::erase_if(things, isOnIt);
    }
    for (Thing& thing : things)
        if (isOnIt(thing)) thing.kind = Kind::Picture;
}

void Darken(std::vector<Thing>& things, const Box& light) {
    const auto isLit = [&](const Thing& thing) { return light.Contains(thing.place.Centre()); };
    std::erase_if(things, [&](const Thing& thing) { return thing.kind != Kind::Words && !isLit(thing); });
    for (Thing& thing : things)
        if (!isLit(thing)) thing.kind = Kind::DarkWords;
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

// A hand at a target, with what it would hide there.
struct Choice {
    float cost;
    Hand hand;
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

// A note whose corner grows out of its hand: from `foot` on its edge, `outwards` degrees from straight up.
struct Note {
    Box place;
    glm::vec2 foot{0};
    float outwards = 0;
};

// All that touch a thing, with their corner at the middle of one side.
std::vector<Note> NotesAt(const Box& held, glm::vec2 size) {
    constexpr float Corner = 44, Gap = 10;
    struct {
        glm::vec2 side;
        float outwards;
    } constexpr Sides[] = {{{0, -1}, 0}, {{0, 1}, 180}, {{1, 0}, 90}, {{-1, 0}, -90}};
    std::vector<Note> notes;
    for (const auto& [side, outwards] : Sides) {
        const glm::vec2 foot = held.Centre() + side * (held.Size() / 2.0f + Gap);
        const glm::vec2 play = glm::max(size / 2.0f - Corner, 0.0f) * glm::abs(glm::vec2(side.y, side.x));
        for (const float along : {0.0f, -0.25f, 0.25f, -0.5f, 0.5f, -0.75f, 0.75f, -1.0f, 1.0f})
            notes.push_back({Box::Around(foot + side * size / 2.0f + along * play, size), foot, outwards});
    }
    return notes;
}

// Beside its wrist or its back, and clear of the rest.
std::vector<Note> NotesAt(const Hand& hand, glm::vec2 size) {
    const auto parts = hand.Parts();
    std::vector<Note> notes = NotesAt(parts[2], size);
    std::ranges::copy(NotesAt(parts[1], size), std::back_inserter(notes));
    std::erase_if(notes, [&](const Note& note) {
        return std::ranges::any_of(parts, [&](const Box& part) { return !part.Intersection(note.place).Empty(); });
    });
    return notes;
}

float CostOf(const Box& note, const Box& own, const std::vector<Thing>& others) {
    constexpr float Border = 8, Play = 5, Own = 8, Neighbour = 4;
    float cost = note.Intersection(own.Grown(-Border)).Empty() ? 0 : Own;
    for (const Thing& thing : others) {
        const Box kept = thing.place.Empty() ? Box() : thing.place.Grown(Play);
        const float hidden = AreaOf(note.Intersection(kept));
        if (hidden <= 0) continue;
        float share = hidden / std::min(AreaOf(kept), AreaOf(note));
        if (thing.kind == Kind::Words) share = std::min(2 * share, 1.0f);  // of a torn sentence nothing is left
        if (thing.kind == Kind::DarkWords) share *= 4 * (1 - share);
        if (thing.kind == Kind::Place && IsPlace(own)) share *= Neighbour;  // it could speak of that one
        cost += CostOf(thing.kind).underNote * share;
    }
    return cost;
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

void Put(Node& node, const Note& note) {
    node.SetPosition({note.place.Centre(), 0});
    Node& tail = *node.Find("tail");
    tail.SetActive(note.foot != note.place.Centre());  // there it touches nothing
    tail.SetAnchoredPosition(note.foot - note.place.Centre());
    tail.SetAngle(note.outwards);
}

}  // namespace

// Hand and note are one thing to the eye wherever they lie, as long as they touch. So they are chosen together: the
// pair that hides the least. The hands begin with their best, and most are never looked at. To change the choice,
// compare all hands before and after: the road "hands" shows them.
void PointAt(Node& hand, const Node& target, Node* note, Around around) {
    constexpr float Margin = 16;
    const Node& space = *hand.Parent();
    const Box own = BoxIn(space, target);
    const Interface& ui = Application::Current().Service<Interface>();
    Box screen = ScreenIn(space);
    screen.max.y -= ui.Covered().top * screen.Size().y / ui.Screen().y;
    std::vector<Thing> others = WhatMatters(space, target);
    LetTitleGiveWay(others, own, {screen.Centre().x, screen.max.y}, note);
    if (around == Around::Dark) Darken(others, own);
    Node* finger = hand.Active() ? hand.FindDeep("fingertip") : nullptr;  // it may not be loaded yet
    const std::vector<Choice> hands = finger ? HandsAt(space, target, others) : std::vector<Choice>(1);
    Hand chosen = hands.front().hand;
    if (note) {
        screen = screen.Grown(-Margin);
        Note best{Box::Around(screen.Centre(), note->Size()), screen.Centre()};
        float least = std::numeric_limits<float>::max();
        for (const Choice& choice : hands) {
            if (choice.cost >= least) break;
            for (const Note& one : finger ? NotesAt(choice.hand, note->Size()) : NotesAt(own, note->Size())) {
                if (one.place.Intersection(screen) != one.place) continue;
                const float cost = choice.cost + CostOf(one.place, own, others);
                if (cost >= least) continue;
                least = cost;
                chosen = choice.hand;
                best = one;
            }
        }
        Put(*note, best);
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
