/*
 * Looks for guide hands that point at the wrong thing and for hints that hide what they speak
 * about. FaultsOfHands gathers the visible hands and hints, finds each fingertip, and compares
 * what would take a tap there with what the guide means. HandWatch repeats this over time and
 * reports a fault only after it has lasted. It knows a fault again by its text, so the wording
 * must stay the same from look to look.
 */
#include "tour/Hands.h"

#include <fmt/format.h>

#include <algorithm>

#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Guides/GuidanceTipPanel.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "core/Application.h"
#include "tour/Sight.h"
#include "ui/Canvas.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/FigureView.h"
#include "ui/widgets/ScrollView.h"

namespace Tour {

using MainGame::FillsScreen, MainGame::ScreenBox, MainGame::ShareBelow;
using ReZazerove::AbstractBasePanel;

namespace {

constexpr std::string_view Drawing = "guide/hand";
constexpr float Margins = 0.1f;  // of the hint, with which it may touch what it speaks about

bool IsHand(Element& element) {
    if (const auto* figure = dynamic_cast<FigureView*>(&element)) return figure->figure == Drawing;
    const auto* image = dynamic_cast<Image*>(&element);
    return image && image->sprite == Drawing;
}

const AbstractBasePanel* PanelOf(const Node& node) {
    return node.InAncestors<AbstractBasePanel>();
}

bool IsSeen(Node& node) {
    return IsVisible(node) && !CoveredAt(node);
}

// As it is drawn at this moment, for a figure draws back to tap. A picture has its pivot there.
glm::vec2 Fingertip(Element& hand) {
    constexpr glm::vec2 InDrawing{80, 80};
    auto* view = dynamic_cast<FigureView*>(&hand);
    Figure* figure = view ? view->Player() : nullptr;
    // A figure that has no player is treated like a picture.
    if (!figure) return Ui().ToScreen(hand.node, {0, 0});
    const auto& parts = figure->Data().parts;
    const auto part = std::ranges::find(parts, "hand", &FigurePart::name) - parts.begin();
    // Divided by the size of the drawing, the point becomes a share of it, which fits the node at
    // whatever size it is shown.
    const glm::vec2 tip =
        figure->Place(static_cast<int>(part), InDrawing) / glm::vec2(figure->Data().width, figure->Data().height);
    const Box area = hand.node.Area();
    // The drawing counts y from the top and the area from the bottom: at a height of 200, a y of
    // 50 is 0.25 and lies a quarter of the area below its upper edge.
    return Ui().ToScreen(hand.node, {area.min.x + tip.x * area.Size().x, area.max.y - tip.y * area.Size().y});
}

// What a tap there would use. None on a veil, on a list as such and on what is locked or grey.
Node* TakerAt(glm::vec2 point) {
    Node* node = Ui().pointers.TopAt(point);
    if (!node || LockedAt(*node)) return nullptr;
    // Climbs from the topmost node, because a label on a button takes no taps while its parent
    // does. A node that scrolls is passed by even if it handles drags, so the search goes on above
    // it.
    for (; node; node = node->Parent()) {
        bool takes = false, scrolls = false;
        EachElement(*node, [&](const Element& element) {
            takes |= (element.Handles() & (Element::Press | Element::Click | Element::Drag)) != 0;
            scrolls |= dynamic_cast<const ScrollView*>(&element) != nullptr;
        });
        if (takes && !scrolls) break;
    }
    if (!node || FillsScreen(*node)) return nullptr;
    // A taker without a Control counts as usable; one that has it must be interactable.
    const Control* control = node->Get<Control>();
    return control && !control->Interactable() ? nullptr : node;
}

// What the words beside a hand are about: a piece of a board may take no taps by itself.
const Node& MeantBy(const Node& hand, const Node& taker) {
    const auto* tip = dynamic_cast<const MainGame::GuidanceTipPanel*>(PanelOf(hand));
    // Without a tip panel or a registered anchor nothing tells what is meant, so the node that
    // takes the tap stands in for it.
    auto* anchor = tip ? ReZazerove::GuideAnchorRegistry::TryGet(tip->CurrentAnchorId()) : nullptr;
    return anchor ? anchor->Target() : taker;
}

std::string PlaceOf(const Node& node) {
    // Gives "Panel/Button" inside a panel, and the bare name for the panel's own node or one
    // outside any panel.
    const AbstractBasePanel* panel = PanelOf(node);
    return panel && &panel->node != &node ? panel->node.Name() + "/" + node.Name() : node.Name();
}

}  // namespace

std::vector<std::string> FaultsOfHands() {
    std::vector<std::string> faults;
    std::vector<Element*> hands, hints;
    for (Element* element : Ui().Order()) {
        const bool isHand = IsHand(*element);
        if ((isHand || element->node.Name() == "hint") && IsSeen(element->node))
            (isHand ? hands : hints).push_back(element);
    }
    // Too many hands are one fault more; each hand is still examined by itself below.
    if (hands.size() > 1) faults.push_back(fmt::format("{} hands point at once", hands.size()));
    for (Element* hand : hands) {
        const glm::vec2 tip = Fingertip(*hand);
        const std::string owner = PlaceOf(hand->node);
        // Off the screen there is nothing to hit, so the other checks are left out for this hand.
        if (!Box{{0, 0}, Ui().Screen()}.Contains(tip)) {
            faults.push_back("a hand points off the screen (" + owner + ")");
            continue;
        }
        Node* taker = TakerAt(tip);
        Node* top = Ui().pointers.TopAt(tip);
        // Has to come before the next test, since where nothing lies on top there is no taker
        // either.
        if (!top && Application::Current().scenes.Active() != "MainScene") continue;  // a game takes the touch itself
        if (!taker) {
            faults.push_back(fmt::format("a hand points at what takes no tap: {} ({})",
                                         top ? PlaceOf(*top) : std::string("nothing"), owner));
            continue;
        }
        const Node& meant = MeantBy(hand->node, *taker);
        // Either may contain the other: the target can be a piece of the button or a board around
        // it. Two nodes side by side are a fault.
        if (!taker->IsBelow(meant) && !meant.IsBelow(*taker))
            faults.push_back(fmt::format("a hand means {} and points at {}", PlaceOf(meant), PlaceOf(*taker)));
        // Hints of other panels are left out. A share of exactly a tenth still passes.
        for (const Element* hint : hints)
            if (PanelOf(hint->node) == PanelOf(hand->node) &&
                ShareBelow(ScreenBox(meant), ScreenBox(hint->node)) > Margins)
                faults.push_back("a hint covers what it speaks about: " + PlaceOf(meant));
    }
    return faults;
}

std::vector<std::string> HandWatch::Look(double now) {
    // Holds only the faults of this look. One that is gone for a single look loses its beginning,
    // and its time is counted anew when it returns.
    std::map<std::string, double> still;
    std::vector<std::string> noticed;
    for (const std::string& fault : FaultsOfHands()) {
        const auto begun = since.find(fault);
        const double start = still[fault] = begun == since.end() ? now : begun->second;
        // The count rises only once the fault has lasted long enough, and only the first such look
        // reports it. It is not set back here, so a fault that goes and returns is not told twice.
        if (now - start >= Noticed && ++told[fault] == 1) noticed.push_back(fault);
    }
    since = std::move(still);
    return noticed;
}

}  // namespace Tour
