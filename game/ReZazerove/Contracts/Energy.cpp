/*
 * Looks up the service in the container anew on each call and forwards the request to it, so a
 * service may come or go between calls. Without one, queries return a neutral value and requests
 * finish at once with a failed result. The views' own arithmetic, shares and countdowns, needs no
 * service.
 */
#include "ReZazerove/Contracts/Energy.h"

#include <algorithm>
#include <cmath>

#include "ReZazerove/ServiceContainer.h"

namespace ReZazerove {

// A limit of zero or less gives 0 instead of a division by zero. Energy above the limit stays at
// 1: 30 of 120 gives 0.25, 150 of 120 gives 1.
static float Share(int32_t energy, int32_t most) {
    return most <= 0 ? 0 : std::clamp(static_cast<float>(energy) / static_cast<float>(most), 0.0f, 1.0f);
}
float EnergyView::Normalized() const {
    return Share(Energy, NaturalRecoveryLimit);
}
float EnergyStateSnapshot::Normalized() const {
    return Share(Energy, Max);
}

int32_t EnergyView::Countdown(int32_t syncedSeconds, double nowUnscaled) const {
    if (syncedSeconds < 0) return RemainUnknown;
    // A clock reading from before the synchronisation counts as no time passed, so the countdown
    // cannot exceed the synced seconds.
    double elapsed = std::max(0.0, nowUnscaled - SyncedAtUnscaledTime);
    // Rounds up, so 0 appears only when the time is over: 90 seconds synced at 100.0 and read at
    // 130.5 leave 59.5, shown as 60.
    return static_cast<int32_t>(std::max(0.0, std::ceil(syncedSeconds - elapsed)));
}

std::optional<EnergyView> EnergyServiceAccessor::TryGetView() {
    auto* service = ServiceContainer::Find<IEnergyService>();
    return service ? service->TryGetView() : std::nullopt;
}

void EnergyServiceAccessor::Settle(Delegate<void(bool)> onDone) {
    if (auto* service = ServiceContainer::Find<IEnergyService>())
        service->Settle(std::move(onDone));
    else
        onDone(false);
}

void EnergyServiceAccessor::ClaimVideoReward(const std::string& videoId,
                                             Delegate<void(const EnergyVideoClaimResult&)> onDone) {
    if (auto* service = ServiceContainer::Find<IEnergyService>())
        service->ClaimVideoReward(videoId, std::move(onDone));
    else
        onDone({});
}

void EnergyServiceAccessor::UseUnlimitedTicket(const std::string& effectType,
                                               Delegate<void(const EnergyTicketUseResult&)> onDone) {
    if (auto* service = ServiceContainer::Find<IEnergyService>())
        service->UseUnlimitedTicket(effectType, std::move(onDone));
    else
        onDone({});
}

std::optional<EnergyStateSnapshot> EnergyState::TryGet() {
    auto* provider = ServiceContainer::Find<IEnergyStateProvider>();
    return provider ? provider->TryGetEnergyState() : std::nullopt;
}

MinigameEnergyCheck MinigameEnergyGate::Check() {
    auto* gate = ServiceContainer::Find<IMinigameEnergyGate>();
    // The default has Resolved false but Enough true.
    return gate ? gate->CheckCanStartNewGame() : MinigameEnergyCheck();
}

}  // namespace ReZazerove
