/*
 * Finds nodes by path or name and compares the places they cover. Screen pixels are the common
 * ground: ScreenBox turns a node's corners into pixels, FromPixels brings a box of pixels into the
 * space of another node, and BoxIn is one after the other.
 */
#include "MainGame/Common/NodeSearch.h"

#include "core/Application.h"
#include "ui/Interface.h"
#include "ui/widgets/Label.h"

namespace MainGame {

Node* TransformExtensions::FindGameObject(Node& root, std::string_view path) {
    if (path.empty()) return nullptr;
    Node* found = root.Find(path);
    return found ? found : root.FindDeep(path);
}

Box ScreenBox(const Node& node) {
    Interface& ui = Application::Current().Service<Interface>();
    const Box area = node.Area();
    // Starts as a point at one corner and grows to take in the other three, so a tilted node gets
    // the upright box around it.
    Box covered = Box::Around(ui.ToScreen(node, area.min), {0, 0});
    for (const glm::vec2 corner : {glm::vec2(0, 1), glm::vec2(1, 1), glm::vec2(1, 0)}) {
        const glm::vec2 point = ui.ToScreen(node, area.At(corner));
        covered = {glm::min(covered.min, point), glm::max(covered.max, point)};
    }
    return covered;
}

static Box FromPixels(const Node& space, const Box& pixels) {
    Interface& ui = Application::Current().Service<Interface>();
    Box local;
    ui.ToLocal(space, pixels.min, local.min);
    ui.ToLocal(space, pixels.max, local.max);
    return local;
}

Box BoxIn(const Node& space, const Node& node) {
    return FromPixels(space, ScreenBox(node));
}

Box BoxOfWords(const Node& space, Label& label) {
    const glm::vec2 size = label.node.Size(), share = glm::min(label.Measure(size.x), size) / glm::max(size, 1.0f);
    // The start is the part of the free room that lies before the words. With a width of 200,
    // words of 50 and an align of 1, that is 200 * 0.75 * 0.5 = 75, so they cover 75 to 125. The
    // vertical one is turned round because y grows upwards.
    const glm::vec2 start{static_cast<float>(label.align) / 2, 1 - static_cast<float>(label.alignY) / 2};
    const Box all = BoxIn(space, label.node);
    return Box::FromSize(all.min + all.Size() * (1.0f - share) * start, all.Size() * share);
}

Box ScreenIn(const Node& space) {
    return FromPixels(space, {{0, 0}, Application::Current().Service<Interface>().Screen()});
}

bool FillsScreen(const Node& node) {
    // A node that ends a fraction of a pixel short of the edge still counts.
    const Box place = ScreenBox(node).Grown(1);
    return place.Contains({0, 0}) && place.Contains(Application::Current().Service<Interface>().Screen());
}

float ShareBelow(const Box& cover, const Box& thing) {
    // Boxes that lie apart may give a negative size both ways, and the product of the two would
    // pass for an overlap. Hiding 50 by 40 of a thing of 100 by 100 gives 0.2.
    const glm::vec2 hidden = glm::max(cover.Intersection(thing).Size(), 0.0f), all = glm::max(thing.Size(), 1.0f);
    return hidden.x * hidden.y / (all.x * all.y);
}

}  // namespace MainGame
