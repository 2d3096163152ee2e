/*
 * Declares the check before a round, the opener of the energy window and the window itself. A
 * caller passes a context for the log and a continuation; both travel in StaminaWindowParam to the
 * window, which runs the continuation only after a film or ticket has brought enough. The window
 * keeps the last view and a flag for each request under way, and its buttons follow from these.
 */
#pragma once
#include <optional>
#include <string>

#include "MiniGames/MiniGames.h"
#include "MiniGames/Panels/LabelCountdown.h"
#include "ReZazerove/Contracts/Energy.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Bars.h"

// Energy, as the player meets it before a round. The server takes it; here it is only shown, checked and topped up.
namespace MiniGames {

namespace MiniGameEnergyGuard {
// True: go on. False: the stamina window has opened, and `onResolvedAfterTopUp` runs if he gets enough there.
bool TryPass(const std::string& context, Delegate<void()> onResolvedAfterTopUp = {});
}  // namespace MiniGameEnergyGuard

namespace EnergyPanelOpener {
// An empty continuation is allowed, as from the stamina entry of StartPanel: the window then never
// closes by itself.
void Open(Delegate<void()> onResolvedAfterTopUp, const std::string& source);
}

class StaminaWindow : public BasePanel {
public:
    struct StaminaWindowParam {
        // Used for the log only; it decides nothing.
        std::string source;
        Delegate<void()> onResolvedAfterTopUp;
    };

    DESCRIBE(StaminaWindow, BasePanel, energyFill, energyLimitObject, energyUnlimitObject, energyValueText,
             energyMaxText, recoverRowObject, recoverCountdownText, watchAdButton, watchAdMaxTipGroup,
             maxTipShowSeconds, maxTipFadeSeconds, useTicketButton, ticketCountText, unlimitedTicketEffectType,
             ticketCountFormat, watchAdVideoId, OnClickWatchAd, OnClickUseTicket)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;
    void OnUpdate() override;

private:
    bool IsShowing() const { return Panels::IsPresent(PanelKey()); }
    void OnViewChanged(const EnergyViewChangedSignal& signal);
    void OnFilmSettled();
    void Apply(const std::optional<EnergyView>& next);
    void RefreshButtons();
    TaskOf<bool> Settle();
    Task SettleAndContinue();
    void TryContinue();
    void OnClickWatchAd();
    void OnVideoLeft();
    void OnClaimed(const EnergyVideoClaimResult& result);
    void OnClickUseTicket();
    void OnTicketUsed(const EnergyTicketUseResult& result);
    void PlayMaxTip();
    void ResetMaxTip();

    Ref<ProgressBar> energyFill;
    Ref<Node> energyLimitObject, energyUnlimitObject, recoverRowObject;
    Ref<Label> energyValueText, energyMaxText, recoverCountdownText, ticketCountText;
    Ref<Button> watchAdButton, useTicketButton;
    Ref<CanvasGroup> watchAdMaxTipGroup;
    float maxTipShowSeconds = 1, maxTipFadeSeconds = 0.15f;
    std::string unlimitedTicketEffectType = "unlimited_energy", ticketCountFormat = "({0})", watchAdVideoId;

    StaminaWindowParam param;
    // Empty until energy data is there; both buttons are off as long as it is.
    std::optional<EnergyView> view;
    LabelCountdown recover;
    Tween maxTip;
    // OnEnter resets all four. The first two each block a second request of their kind, hasGotMore
    // permits the automatic start, and the last limits the countdown's end to one settlement.
    bool claimInProgress = false, ticketInProgress = false, hasGotMore = false, settleRequestedOnZero = false;
    // Not reset on opening, so a ticket used just before still counts for the double tap check.
    double ticketUsedAt = -1;  // real time
};

}  // namespace MiniGames
