#include "MiniGames/MiniGames.h"
#include "MiniGames/Scene/Round.h"
#include "MiniGames/Session/SessionController.h"
#include "ReZazerove/Contracts/Energy.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Pieces.h"

namespace MiniGames {

// On a button that begins a round: its plate says what that costs, while it costs anything.
class RoundPrice : public Component {
public:
    DESCRIBE(RoundPrice, Component, plate)

protected:
    void OnBuilt() override {
        SignalBus::Subscribe<EnergyStateChangedSignal>({this, [this](const auto&) { Show(); }});
    }
    void OnEnabled() override { Show(); }

private:
    void Show();

    Ref<Plate> plate;
};

// Of the next round, so it stays as it is while that is being paid for. A lost one could be revived, but not restarted.
void RoundPrice::Show() {
    if (node.InAncestors<BasePanel>()->IsInputBlocked()) return;
    const auto* session = MiniGameSessionController::Instance();
    const auto energy = EnergyState::TryGet();
    const bool isLost = Round::Instance() && Round::Instance()->CurrentPhase() == Round::Phase::Lost;
    const bool isFree = !session || (session->IsPaid() && !isLost) || (energy && energy->UnlimitedActive);
    const int32_t cost = isFree ? 0 : session->EnergyCost();
    plate->node.SetActive(cost > 0);
    plate->SetText(std::to_string(cost));
}

REGISTER(RoundPrice)

}  // namespace MiniGames
