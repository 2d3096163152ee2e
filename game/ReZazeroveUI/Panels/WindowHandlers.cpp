#include "ReZazeroveUI/Panels/WindowHandlers.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "core/Application.h"
#include "ui/Canvas.h"
#include "ui/Graphic.h"
#include "ui/Interface.h"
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
    const bool begins = !std::exchange(panelMoved, moves) && moves;
    if (moves && !leaves) sight = 1;  // above all others
    if (begins && speaks && sight > 0 && panel->Layer() == UILayerType::Window) PlayUISound(leaves ? "close" : "open");
    std::optional<float> shown;
    if (moves)
        for (const Node* sibling : node.Parent()->Children())
            if (const auto* board = sibling->Active() ? sibling->Get<CanvasGroup>() : nullptr)
                shown = std::max(shown.value_or(0), board->Alpha());
    node.Get<Graphic>()->SetAlpha(darkness * std::min(shown.value_or(1), 1.0f));
    if (!panel || !hasAwning) return;

    auto* window = panel->node.Get<CanvasGroup>();
    if (moves) {
        // Its way out would bring it into sight once more.
        if (sight < 1) window->SetAlpha(std::min(window->Alpha(), sight));
        return;
    }
    constexpr float FadeSeconds = 0.2f;
    const float goal = IsOutdone(panel->node) ? 0 : 1;
    if (sight == goal) return;
    const float step = static_cast<float>(Application::Current().clocks.Delta(Clock::Unscaled)) / FadeSeconds;
    sight += std::clamp(goal - sight, -step, step);
    window->SetAlpha(sight);
}

REGISTER(Veil)

}  // namespace ReZazerove
