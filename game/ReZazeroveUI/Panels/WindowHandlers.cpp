#include "ReZazeroveUI/Panels/WindowHandlers.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "core/Application.h"
#include "ui/Graphic.h"
#include "ui/Interface.h"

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
    darkness = static_cast<float>(node.Get<Graphic>()->color.alpha) / 255;
}

void Veil::OnLateUpdate() {
    const auto* panel = node.InAncestors<AbstractBasePanel>();
    const bool moves = panel && panel->IsPlayingAnimation();
    const bool begins = !std::exchange(panelMoved, moves) && moves;
    if (begins && speaks && panel->Layer() == UILayerType::Window)
        PlayUISound(panel->State() == PanelState::Started ? "close" : "open");
    std::optional<float> shown;
    if (moves)
        for (const Node* sibling : node.Parent()->Children())
            if (const auto* board = sibling->Active() ? sibling->Get<CanvasGroup>() : nullptr)
                shown = std::max(shown.value_or(0), board->Alpha());
    node.Get<Graphic>()->SetAlpha(darkness * shown.value_or(1));
}

REGISTER(Veil)

}  // namespace ReZazerove
