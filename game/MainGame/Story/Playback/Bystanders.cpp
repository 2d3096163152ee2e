#include "MainGame/Story/Playback/Bystanders.h"

#include <algorithm>

#include "ReZazeroveUI/Panels/UIManager.h"
#include "ui/Motion.h"
#include "ui/widgets/FigureView.h"

namespace MainGame {

static constexpr float StepSeconds = 0.15f;

float Bystanders::StepBack() {
    const UIManager* panels = UIManager::Instance();
    if (!panels) return 0;
    const size_t before = away.size();
    for (const Node* layer : {&panels->PanelLayer(), &panels->WindowLayer()})
        layer->EachInSubtree<FigureView>([this](FigureView& figure) {
            if (!figure.figure.starts_with("people/") || std::ranges::count(away, &figure) > 0) return;
            away.emplace_back(&figure);
            FadeTo(figure, 0, StepSeconds);
        });
    return away.size() > before ? StepSeconds : 0;
}

void Bystanders::Return() {
    for (const Ref<FigureView>& figure : std::exchange(away, {}))
        if (figure) FadeTo(*figure, 1, StepSeconds);
}

void Bystanders::ReturnAtOnce() {
    for (const Ref<FigureView>& figure : std::exchange(away, {})) {
        if (!figure) continue;
        Tweens::Current().Kill(*figure);
        figure->SetAlpha(1);
    }
}

}  // namespace MainGame
