#include "ReZazeroveUI/Panels/WindowHandlers.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "ui/Canvas.h"
#include "ui/Graphic.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Pieces.h"

namespace ReZazerove {

void WindowDragHandler::OnDragBegin(PointerEvent& event) {
    Node* parent = target ? target->Parent() : nullptr;
    dragging = parent && parent->HasRect() && ui.ToLocal(*parent, event.pressPosition, pointerStart);
    if (dragging) targetStart = target->Layout().position;
}

void WindowDragHandler::OnDrag(PointerEvent& event) {
    glm::vec2 point;
    if (dragging && target && ui.ToLocal(*target->Parent(), event.position, point))
        target->SetAnchoredPosition(targetStart + point - pointerStart);
}

void WindowFocusHandler::OnEnabled() {
    ui.pointers.pressed.AddOnce({this, &WindowFocusHandler::Pressed});
}

void WindowFocusHandler::Pressed(Node& top) {
    if (Running() && OnFocus && top.IsBelow(node)) OnFocus();
}

// Keeps the page behind the windows of a layer equally dark, however many there are and while one follows another. Each
// veil adds only what those above it lack, and the dusk, which lies below them all, what they all lack. It goes a
// moment after the last.
class Dusk : public Component {
public:
    static Dusk& In(Node& layer) {
        constexpr const char* Name = "dusk";
        if (Node* known = layer.Find(Name)) return *known->Get<Dusk>();
        Node& node = layer.AddChild(Name, Node::Shape::Rectangle);
        node.Stretch();
        auto& dark = node.Add<Image>();
        dark.hit = false;  // who taps the page once the last window has gone means the page
        dark.SetAlpha(0);
        return node.Add<Dusk>();
    }
    bool Spread();  // false when there is no veil
    void TakeOver(Color dark);
    DESCRIBE(Dusk, Component)

protected:
    void OnLateUpdate() override;

private:
    float Depth() const { return depth * (1 - faded * faded); }  // slowly at first: who follows at once finds it dark

    float depth = 0, faded = 0;
};

void Dusk::OnLateUpdate() {
    constexpr float FadeSeconds = 0.25f;
    if (Spread()) return;
    faded += static_cast<float>(Application::Current().clocks.Delta(Clock::Unscaled)) / FadeSeconds;
    if (faded >= 1) return Destroy(node);
    node.Get<Image>()->SetAlpha(Depth());
}

bool Dusk::Spread() {
    float light = 1;  // that comes through from below
    const auto lacks = [&light](float wanted) { return std::max(0.0f, 1 - (1 - wanted) / light); };
    const Veil* lowest = nullptr;
    for (const Node* window : node.Parent()->Children() | std::views::reverse) {
        if (!window->Active() || !window->Get<AbstractBasePanel>()) continue;
        const Veil* veil = Veil::Of(*window);
        if (!veil) break;  // a whole page, which hides what lies below
        lowest = veil;
        const auto* group = window->Get<CanvasGroup>();
        const float alpha = lacks(veil->wanted);
        veil->node.Get<Graphic>()->SetAlpha(alpha);
        light *= 1 - alpha * (group ? group->Alpha() : 1);
    }
    if (!lowest) return false;
    depth = std::max(Depth(), std::min(1 - light, lowest->darkness));
    faded = 0;
    auto& image = *node.Get<Image>();
    image.SetColor(lowest->node.Get<Graphic>()->color.WithAlpha(image.color.alpha));
    image.SetAlpha(lacks(depth));
    const int window = lowest->node.Parent()->Place(), own = node.Place();
    if (own + 1 != window) node.SetPlace(own < window ? window - 1 : window);
    return true;
}

void Dusk::TakeOver(Color dark) {
    depth = std::max(Depth(), static_cast<float>(dark.alpha) / 255);
    faded = 0;
    auto& image = *node.Get<Image>();
    image.SetColor(dark);
    if (!Spread()) image.SetAlpha(depth);
}

void Veil::TakeOver(Color dark) {
    Dusk::In(UIManager::Instance()->WindowLayer()).TakeOver(dark);
}

const Veil* Veil::Of(const Node& window) {
    for (const Node* child : window.Children())
        if (const auto* veil = child->Get<Veil>(); veil && veil->darkness < 1) return veil;
    return nullptr;
}

void Veil::OnCreated() {
    auto& dark = *node.Get<Graphic>();
    darkness = static_cast<float>(dark.color.alpha) / 255;
    dark.SetAlpha(0);  // a window that opens late in a frame is drawn once before it moves
    const auto* board = node.Parent()->InSubtree<Board>();
    hasAwning = board && !board->awning.empty();
}

bool Veil::IsOutdone(const Node& window) const {
    const auto windows = window.Parent()->Children();
    return std::any_of(std::ranges::find(windows, &window) + 1, windows.end(), [](const Node* other) {
        const auto* panel = other->Active() ? other->Get<AbstractBasePanel>() : nullptr;
        if (!panel || panel->State() == PanelState::Started) return false;  // on its way out
        return std::ranges::any_of(other->Children(), [](const Node* child) {
            const auto* veil = child->Get<Veil>();
            return veil && veil->hasAwning;
        });
    });
}

void Veil::OnLateUpdate() {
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
    if (panel && hasAwning) Step(*panel->node.Get<CanvasGroup>(), moves);
    if (isWindow && Of(panel->node) == this)
        Dusk::In(*panel->node.Parent()).Spread();
    else
        node.Get<Graphic>()->SetAlpha(wanted);
}

// Out of sight and back.
void Veil::Step(CanvasGroup& window, bool moves) {
    if (moves) {
        // Its way out would bring it into sight once more.
        if (sight < 1) window.SetAlpha(std::min(window.Alpha(), sight));
        return;
    }
    constexpr float FadeSeconds = 0.2f;
    const float goal = IsOutdone(window.node) ? 0 : 1;
    if (sight == goal) return;
    const float step = static_cast<float>(Application::Current().clocks.Delta(Clock::Unscaled)) / FadeSeconds;
    sight += std::clamp(goal - sight, -step, step);
    window.SetAlpha(sight);
}

REGISTER(Veil, Dusk)

}  // namespace ReZazerove
