#include "MiniGames/Panels/StartPanel.h"

#include "MiniGames/Panels/StaminaWindow.h"
#include "MiniGames/Session/SessionController.h"

namespace MiniGames {

void StartPanel::OnStart() {
    SignalBus::Subscribe<EnergyStateChangedSignal>({this, [this](const auto&) { ShowPrice(); }});
}

void StartPanel::OnEnter() {
    EnergyServiceAccessor::Settle();
    if (collectionButton) collectionButton->node.SetActive(Panels::Get("CollectionPanel") != nullptr);
    if (Node* stamina = node.FindDeep("stamina")) stamina->SetActive(MiniGameSessionController::Instance() != nullptr);
    ShowPrice();
}

// Of the next round, so it stays as it is while that is being paid for.
void StartPanel::ShowPrice() {
    if (!price || IsInputBlocked()) return;
    const auto* session = MiniGameSessionController::Instance();
    const auto energy = EnergyState::TryGet();
    const bool isFree = !session || session->IsPaid() || (energy && energy->UnlimitedActive);
    const int32_t cost = isFree ? 0 : session->EnergyCost();
    price->node.SetActive(cost > 0);
    price->SetText(std::to_string(cost));
}

void StartPanel::OnClickStart() {
    if (!openPanel && !sentEvent) return Begin();
    const auto* session = MiniGameSessionController::Instance();
    if ((session && session->IsPaid()) || MiniGameEnergyGuard::TryPass("StartPanel/开始游戏"))
        RequestRound(*this, {this, &StartPanel::Begin});
}

void StartPanel::Begin() {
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
