#include "ReZazeroveUI/Panels/Veil.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "ui/Graphic.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Pieces.h"

namespace ReZazerove {

// The page behind the windows is equally dark, however many there are: from above, each veil adds only what those
// before it lack. So does the dusk, which keeps it dark for a moment once the last has gone, for whatever follows, and
// then brightens. It lies below all veils; but a story or a tutorial has darkened the open windows, too, and what it
// leaves lies above them until it has faded:
//
//     page   window that was there   dusk   window that follows
class Dusk : public Component {
public:
    static Dusk& In(Node& layer);
    void TakeOver(Color color);
    float GiveWay(Color color);
    DESCRIBE(Dusk, Component)

protected:
    void OnLateUpdate() override;

private:
    template <class Visit>
    void EachFromAbove(Visit visit) const;
    void ShareOut();
    void ReturnBelow(const Node& window);  // once it has faded

    static constexpr double HoldSeconds = 0.25;         // after a window
    static constexpr float Quickly = 2, Slowly = 0.5f;  // brighter in a second

    float dark = 0;       // here, with all that lies above
    double unwanted = 0;  // seconds since anybody wanted it so dark
    float pace = Quickly;
};

Dusk& Dusk::In(Node& layer) {
    constexpr const char* Name = "dusk";
    if (Node* known = layer.Find(Name)) return *known->Get<Dusk>();
    Node& node = layer.AddChild(Name, Node::Shape::Rectangle);
    node.Stretch();
    auto& image = node.Add<Image>();
    image.hit = false;  // who taps the page once the last window has gone means the page
    image.SetAlpha(0);
    return node.Add<Dusk>();
}

// The windows with a veil, and the dusk, which has none; down to a whole page, which hides the rest.
template <class Visit>
void Dusk::EachFromAbove(Visit visit) const {
    for (Node* part : node.Parent()->Children() | std::views::reverse) {
        const auto* panel = part->Active() ? part->Get<AbstractBasePanel>() : nullptr;
        Veil* veil = panel ? Veil::Of(*part) : nullptr;
        if (panel && !veil && !panel->IsPlayingAnimation()) return;
        if (veil || part == &node) visit(*part, veil);
    }
}

void Dusk::OnLateUpdate() {
    // What opens next may hold up a frame: that is not to be seen as a jump.
    const double seconds = std::min(Application::Current().clocks.Delta(Clock::Unscaled), 0.05);
    float wanted = 0;
    const Node* lowest = nullptr;
    bool isSeen = false, isBelowAwning = false;
    EachFromAbove([&](const Node& part, Veil* veil) {
        if (!veil) return void(isSeen = true);
        const bool leaves = part.Get<AbstractBasePanel>()->State() == PanelState::Started;
        veil->Move(isBelowAwning);
        isBelowAwning |= veil->hasAwning && !leaves;
        lowest = &part;
        if (isSeen) return;  // it lies below the dusk
        dark = std::max(dark, veil->wanted);
        if (!leaves) wanted = std::max(wanted, veil->darkness);
    });
    if (wanted >= dark)
        unwanted = 0, pace = Quickly;
    else if ((unwanted += seconds) > HoldSeconds)
        dark = std::max(wanted, dark - pace * static_cast<float>(seconds));
    auto& image = *node.Get<Image>();
    if (!isSeen) dark = 0, image.SetAlpha(0);
    ShareOut();
    if (lowest && image.color.alpha == 0) ReturnBelow(*lowest);
}

void Dusk::ReturnBelow(const Node& window) {
    node.Get<Image>()->SetColor(Veil::Of(window)->node.Get<Graphic>()->color.WithAlpha(0));
    const int place = window.Place(), own = node.Place();
    if (own + 1 != place) node.SetPlace(own < place ? place - 1 : place);
}

static float Lacks(float light, float wanted) {
    return std::max(0.0f, 1 - (1 - wanted) / light);
}

void Dusk::ShareOut() {
    float light = 1;  // that comes through from below
    EachFromAbove([&](Node& part, Veil* veil) {
        const float alpha = Lacks(light, veil ? veil->wanted : dark);
        (veil ? veil->node : part).Get<Graphic>()->SetAlpha(alpha);
        const auto* group = part.Get<CanvasGroup>();
        light *= 1 - alpha * (group ? group->Alpha() : 1);
    });
}

void Dusk::TakeOver(Color color) {
    auto& image = *node.Get<Image>();
    dark = std::max(image.color.alpha > 0 ? dark : 0, static_cast<float>(color.alpha) / 255);
    unwanted = HoldSeconds, pace = Slowly;  // a hand may follow, but seldom at once
    image.SetColor(color);
    // What the same tap has opened or closed is on its way, and was not darkened.
    const auto isOnItsWay = [](const Node& window) {
        const auto* panel = window.Get<AbstractBasePanel>();
        return !window.Active() || (panel && panel->IsPlayingAnimation());
    };
    node.SetPlace(-1);
    int place = node.Place();
    while (place > 0 && isOnItsWay(*node.Parent()->Children()[place - 1])) --place;
    node.SetPlace(place);
    ShareOut();
}

float Dusk::GiveWay(Color color) {
    if (node.Get<Image>()->color.alpha == 0) return 0;
    const float wanted = static_cast<float>(color.alpha) / 255, share = std::min(dark / wanted, 1.0f);
    dark = Lacks(1 - wanted, dark), pace = Quickly;
    ShareOut();
    return share;
}

void Veil::TakeOver(Color dark) {
    Dusk::In(UIManager::Instance()->WindowLayer()).TakeOver(dark);
}

float Veil::GiveWay(Color dark) {
    return Dusk::In(UIManager::Instance()->WindowLayer()).GiveWay(dark);
}

Veil* Veil::Of(const Node& window) {
    for (const Node* child : window.Children())
        if (auto* veil = child->Get<Veil>(); veil && veil->darkness < 1) return veil;
    return nullptr;
}

void Veil::OnCreated() {
    auto& dark = *node.Get<Graphic>();
    darkness = static_cast<float>(dark.color.alpha) / 255;
    dark.SetAlpha(0);  // a window that opens late in a frame is drawn once before it moves
    const auto* board = node.Parent()->InSubtree<Board>();
    hasAwning = board && !board->awning.empty();
}

void Veil::OnLateUpdate() {
    const auto* panel = node.InAncestors<AbstractBasePanel>();
    if (panel && panel->Layer() == UILayerType::Window && Of(panel->node) == this)
        return void(Dusk::In(*panel->node.Parent()));  // which moves it with the others
    Move(false);
    node.Get<Graphic>()->SetAlpha(wanted);
}

void Veil::Move(bool isBelowAwning) {
    const auto* panel = node.InAncestors<AbstractBasePanel>();
    const bool moves = panel && panel->IsPlayingAnimation(), leaves = panel && panel->State() == PanelState::Started;
    const bool isWindow = panel && panel->Layer() == UILayerType::Window;
    const bool begins = !std::exchange(panelMoved, moves) && moves;
    if (moves && !leaves) sight = 1;  // above all others
    if (begins && speaks && sight > 0 && isWindow) PlayUISound(leaves ? "close" : "open");
    std::optional<float> shown;
    if (moves)
        for (const Node* sibling : node.Parent()->Children())
            if (const auto* board = sibling->Active() ? sibling->Get<CanvasGroup>() : nullptr)
                shown = std::max(shown.value_or(0), board->Alpha());
    wanted = darkness * std::min(shown.value_or(1), 1.0f);
    if (hasAwning && panel) StepAside(*panel->node.Get<CanvasGroup>(), moves ? sight : isBelowAwning ? 0 : 1);
}

// Out of sight and back. Its way out would bring a window into sight once more.
void Veil::StepAside(CanvasGroup& window, float goal) {
    constexpr float FadeSeconds = 0.2f;
    if (sight == 1 && goal == 1) return;
    const float step = static_cast<float>(Application::Current().clocks.Delta(Clock::Unscaled)) / FadeSeconds;
    sight += std::clamp(goal - sight, -step, step);
    window.SetAlpha(sight);
}

REGISTER(Veil, Dusk)

}  // namespace ReZazerove
