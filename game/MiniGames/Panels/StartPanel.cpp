#include "MiniGames/Panels/StartPanel.h"

#include "MiniGames/Panels/StaminaWindow.h"
#include "MiniGames/Session/SessionController.h"
#include "ui/Motion.h"

namespace MiniGames {

void StartPanel::OnEnter() {
    EnergyServiceAccessor::Settle();
    if (collectionButton) collectionButton->node.SetActive(Panels::Get("CollectionPanel") != nullptr);
    if (!offer) return;
    Tweens::Current().Kill(*offer);
    offer->SetAlpha(1);
}

void StartPanel::OnClickStart() {
    if (!openPanel && !sentEvent) return Begin();
    const auto* session = MiniGameSessionController::Instance();
    if ((session && session->IsOrdered()) || MiniGameEnergyGuard::TryPass("StartPanel/开始游戏"))
        RequestRound(*this, {this, &StartPanel::Begin});
}

// The cover goes before the room does, or its board and the real one would be seen through each other.
void StartPanel::Begin() {
    if (offer) FadeTo(*offer, 0, 0.08f);
    if (jumpscene) JumpToScene(sceneName);
    if (openPanel) {
        OpenPanelByPanelName(panelname);
        ClosePage();
    }
    if (sentEvent) EventCenter::Trigger(MyEventType::GameStart);
}

void StartPanel::OnClickStamina() {
    EnergyPanelOpener::Open({}, "StartPanel/体力入口");
}

REGISTER(StartPanel)

}  // namespace MiniGames
