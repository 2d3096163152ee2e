/*
 * Fills in the pairs and the wealth, then starts the appearance with the idle loop queued behind
 * it, and gives the close button back when the appearance completes.
 */
#include "MainGame/Team/TeamGetGWTipPanel.h"

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/formats/Format.h"
#include "ui/widgets/FigureView.h"

namespace MainGame {

void TeamGetGWTipPanel::SetContext(const TeamGetGWContext& context) {
    txtPairs->SetText(Fill(GetText("消除{{num}}对"), {{"num", context.Pairs}}));
    txtGw->SetText(Fill(GetText("获得{{num}}GW"), {{"num", context.GwEarned}}));
}

void TeamGetGWTipPanel::OnEnter() {
    PlaySound("collision");
    Figure* figure = skeleton ? skeleton->Player() : nullptr;
    // Null without a figure or without this animation; the button then works at once, so the panel
    // cannot get stuck.
    const auto appearance = figure ? figure->Play(AnimAppear, {.blend = 0}) : nullptr;
    btnClose->SetInteractable(!appearance);
    if (!appearance) return;
    figure->Queue(AnimIdle, {.loops = true});
    appearance->completed.Add({this, [this] { btnClose->SetInteractable(true); }});
}

REGISTER(TeamGetGWTipPanel)

}  // namespace MainGame
