/*
 * Hides the figures of people on the panel and window layers by setting their alpha to 0, and
 * later shows the same ones again. Figures without a Person stay as they are.
 */
#include "MainGame/Story/Playback/Bystanders.h"

#include <algorithm>

#include "MainGame/Common/People/Person.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ui/widgets/FigureView.h"

namespace MainGame {

void Bystanders::StepBack() {
    const UIManager* panels = UIManager::Instance();
    if (!panels) return;
    for (const Node* layer : {&panels->PanelLayer(), &panels->WindowLayer()})
        layer->EachInSubtree<FigureView>([this](FigureView& figure) {
            if (!figure.node.Get<Person>() || std::ranges::count(away, &figure) > 0) return;
            away.emplace_back(&figure);
            figure.SetAlpha(0);
        });
}

void Bystanders::Return() {
    // The list is emptied at once, so the next StepBack starts afresh; figures destroyed meanwhile
    // are skipped.
    for (const Ref<FigureView>& figure : std::exchange(away, {}))
        if (figure) figure->SetAlpha(1);
}

}  // namespace MainGame
