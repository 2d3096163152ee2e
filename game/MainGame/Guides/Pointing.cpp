#include "MainGame/Guides/Pointing.h"

#include <cmath>
#include <limits>
#include <vector>

#include "MainGame/Common/NodeSearch.h"
#include "core/Application.h"
#include "ui/Interface.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/Control.h"

namespace MainGame {
namespace {

constexpr float HandReach = 190;  // from the fingertip

// The hand comes from the lower right, unless the screen ends there.
glm::vec2 SideOfHand(glm::vec2 point, const Box& screen) {
    return {point.x + HandReach > screen.max.x ? -1 : 1, point.y - HandReach < screen.min.y ? 1 : -1};
}

// From the target's middle to where the finger touches it. A hand from above stays low, for it lies over the next
// thing, and comes to the side of the target's words instead.
glm::vec2 WayToEdge(const Box& target, glm::vec2 side, const Box& screen) {
    constexpr float Inside = 18, FarthestDown = 110, FarthestUp = 30, Aside = 0.6f;
    const glm::vec2 room = glm::max(target.Size() / 2.0f - Inside, 0.0f);
    if (side.y < 0) return {0, -std::min(room.y, FarthestDown)};
    const float end = side.x > 0 ? screen.max.x - target.Centre().x : target.Centre().x - screen.min.x;
    return {side.x * std::clamp(end - HandReach, 0.0f, Aside * room.x), std::min(room.y, FarthestUp)};
}

Box BoxOfWords(const Node& space, Label& label) {
    const glm::vec2 size = label.node.Size(), words = glm::min(label.Measure(size.x), size);
    const Box all = BoxIn(space, label.node);
    const glm::vec2 share = words / glm::max(size, 1.0f);
    const glm::vec2 start{static_cast<float>(label.align) / 2, 1 - static_cast<float>(label.alignY) / 2};
    return Box::FromSize(all.min + all.Size() * (1.0f - share) * start, all.Size() * share);
}

struct Thing {
    Box place;
    float worth;  // what it costs to cover a hint's whole size of it
};

// What can be read or tapped on the target's screen: between the last picture behind it that fills the whole screen and
// the first one before it, as of a window that is about to go.
std::vector<Thing> WhatMatters(const Node& guide, const Node& target) {
    constexpr uint8_t Hides = 120;                            // a veil does
    constexpr float Words = 5, Buttons = 1, Pictures = 0.3f;  // those of buttons: the rest is scenery
    Interface& ui = Application::Current().Service<Interface>();
    std::vector<Thing> things;
    const Node* control = nullptr;
    bool isBeforeTarget = false;
    for (Element* element : ui.Order()) {
        if (element->node.IsBelow(guide)) continue;
        isBeforeTarget = isBeforeTarget || &element->node == &target;
        if (auto* label = dynamic_cast<Label*>(element)) {
            if (!label->text.empty()) things.push_back({BoxOfWords(guide, *label), Words});
        } else if (dynamic_cast<Control*>(element) || dynamic_cast<Slider*>(element)) {
            things.push_back({BoxIn(guide, element->node), Buttons});
            control = &element->node;
        } else if (auto* picture = dynamic_cast<Image*>(element); picture && Color(picture->color).alpha > Hides) {
            if (!FillsScreen(picture->node)) {
                if (control && picture->node.IsBelow(*control))
                    things.push_back({BoxIn(guide, picture->node), Pictures});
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

}  // namespace

void PointAt(Node& hand, const Box& target) {
    const Box screen = hand.Parent()->Area();
    const glm::vec2 point = target.Centre(), side = SideOfHand(point, screen);
    // From above it comes flat, so that it stays off what stands over the lowest bar.
    const float angle = side.y < 0 ? (side.x > 0 ? 0.f : -70.f) : (side.x > 0 ? 75.f : 195.f);
    hand.SetPosition({point, 0});
    hand.SetAngle(angle);
    Node* finger = hand.FindDeep("fingertip");
    if (!finger) return;  // not loaded yet
    const glm::vec2 way = WayToEdge(target, side, screen);
    const float sine = std::sin(glm::radians(angle)), cosine = std::cos(glm::radians(angle));
    finger->SetAnchoredPosition({way.x * cosine + way.y * sine, way.y * cosine - way.x * sine});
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

// Tries the places from the lower to the upper end of the screen, three at each height.
void PlaceHintBeside(Node& hint, const Node& target) {
    constexpr float Gap = 24, Above = 112, Below = 140, Side = 40, Step = 10, Worst = 100, Far = 3, Touch = 0.1f;
    Application::Current().Service<Interface>().LayoutNow(hint);
    const Node& guide = *hint.Parent();
    const Box screen = guide.Area(), aim = BoxIn(guide, target);
    const glm::vec2 size = hint.Size(), side = SideOfHand(aim.Centre(), screen);
    const glm::vec2 fingertip = aim.Centre() + WayToEdge(aim, side, screen);
    const glm::vec2 wrist = fingertip + side * HandReach;
    const Box hand{glm::min(fingertip, wrist), glm::max(fingertip, wrist)};
    const std::vector<Thing> others = WhatMatters(guide, target);

    const float leeway = std::max((screen.Size().x - size.x) / 2 - Side, 0.0f), middle = screen.Centre().x;
    const float beside = std::clamp(aim.Centre().x, middle - leeway, middle + leeway);
    float least = std::numeric_limits<float>::max();
    for (float y = screen.min.y + Below + size.y / 2; y <= screen.max.y - Above - size.y / 2; y += Step)
        for (const float x : {beside, middle - leeway, middle + leeway}) {
            const Box place = Box::Around({x, y}, size);
            const auto covered = [&](const Box& box) { return AreaOf(place.Intersection(box)) / AreaOf(place); };
            float cost = Worst * (covered(aim.Grown(Gap)) + covered(hand.Grown(Gap)));
            for (const Thing& thing : others)
                if (const float share = covered(thing.place.Grown(8)); share > 0) cost += thing.worth * (Touch + share);
            cost += Far * glm::distance(glm::vec2(x, y), aim.Centre()) / screen.Size().y;
            if (cost >= least) continue;
            least = cost;
            hint.SetPosition({x, y, 0});
        }
}

}  // namespace MainGame
