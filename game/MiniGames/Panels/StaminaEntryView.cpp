/*
 * Keeps a small energy display up to date while it is enabled. A state comes in by signal, or is
 * read on enabling, and Apply turns it into the limited or the unlimited look and restarts both
 * countdowns. OnUpdate ticks them and, when unlimited play has run out, reads the state again and
 * asks for a settlement.
 */
#include <string>

#include "MiniGames/MiniGames.h"
#include "MiniGames/Panels/LabelCountdown.h"
#include "ReZazerove/Contracts/Energy.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MiniGames {

// The energy in a corner of a screen, with the time to the next point or the end of unlimited play.
class StaminaEntryView : public Component {
public:
    DESCRIBE(StaminaEntryView, Component, fillImage, limitObject, unlimitObject, valueText, timeText, unlimitTimeText)

protected:
    void OnEnabled() override;
    void OnDisabled() override;
    void OnUpdate() override;

private:
    void OnChanged(const EnergyStateChangedSignal& signal) { Apply(signal.Snapshot); }
    void Apply(const EnergyStateSnapshot& state);

    Ref<Image> fillImage;
    Ref<Node> limitObject, unlimitObject;
    Ref<Label> valueText, timeText, unlimitTimeText;
    LabelCountdown recoverCountdown, unlimitedCountdown;
    bool warnedUnresolved = false;
};

static void SetActive(const Ref<Node>& node, bool active) {
    if (node) node->SetActive(active);
}

void StaminaEntryView::OnEnabled() {
    SignalBus::Subscribe(this, &StaminaEntryView::OnChanged);
    if (const auto state = EnergyState::TryGet()) return Apply(*state);
    // Until a state is there both countdowns get -1, which Apply also gives to a countdown that
    // has nothing to count. The next signal fills in the rest.
    recoverCountdown.Start(timeText.Get(), -1);
    unlimitedCountdown.Start(unlimitTimeText.Get(), -1);
    if (First(warnedUnresolved)) Log::Warning("[Stamina] 体力状态未就绪，保持默认显示。");
}

void StaminaEntryView::OnDisabled() {
    SignalBus::Unsubscribe(this, &StaminaEntryView::OnChanged);
}

void StaminaEntryView::OnUpdate() {
    recoverCountdown.Tick();
    if (!unlimitedCountdown.Tick()) return;
    if (const auto state = EnergyState::TryGet()) Apply(*state);  // energy counts again
    EnergyServiceAccessor::Settle();                              // for every other display, too
}

void StaminaEntryView::Apply(const EnergyStateSnapshot& state) {
    // A state has come, so the next lack of one is worth a warning again.
    warnedUnresolved = false;
    if (fillImage) fillImage->SetFill(state.Normalized());
    SetActive(limitObject, !state.UnlimitedActive);
    SetActive(unlimitObject, state.UnlimitedActive);
    if (valueText) valueText->SetText(std::to_string(state.Energy));
    // A full or unlimited player waits for no point, hence -1. If he is neither and 40 seconds are
    // left, this one starts at 40 and the other gets -1.
    recoverCountdown.Start(timeText.Get(), state.UnlimitedActive || state.IsFull() ? -1 : state.NextRecoverSeconds);
    unlimitedCountdown.Start(unlimitTimeText.Get(), state.UnlimitedActive ? state.UnlimitedRemainSeconds : -1);
}

REGISTER(StaminaEntryView)

}  // namespace MiniGames
