#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Event.h"

// What mini-games and the panels that they share ask about energy. The main game's services answer; while there are
// none, everybody gets an answer that does no harm. Callbacks come exactly once, without a service inside the call.
namespace ReZazerove {

// The server's word on energy. Countdowns run on from the moment of the synchronisation.
struct EnergyView {
    static constexpr int32_t RemainUnknown = -1;
    int32_t Energy = 0;
    int32_t NaturalRecoveryLimit = 0;  // above it, nothing comes back by itself
    int32_t RecoveryIntervalSeconds = 0;
    bool UnlimitedActive = false;
    int32_t UnlimitedTicketCount = 0;
    int32_t VideoRewardLimit = 0, VideoRewardCount = 0, VideoRewardRemaining = 0;
    bool CanClaimVideoReward = false;
    std::string NextRecoveryAt, UnlimitedUntil;  // as the server wrote them
    int32_t NextRecoverSeconds = RemainUnknown;  // both from the synchronisation on
    int32_t UnlimitedRemainSeconds = RemainUnknown;
    double SyncedAtUnscaledTime = 0;

    bool IsFull() const { return NaturalRecoveryLimit >= 1 && Energy >= NaturalRecoveryLimit; }
    float Normalized() const;  // 0 to 1
    int32_t GetNextRecoverSeconds(double nowUnscaled) const { return Countdown(NextRecoverSeconds, nowUnscaled); }
    int32_t GetUnlimitedRemainSeconds(double nowUnscaled) const {
        return Countdown(UnlimitedRemainSeconds, nowUnscaled);
    }
    // What is left of the seconds, not below 0; unknown stays unknown.
    int32_t Countdown(int32_t syncedSeconds, double nowUnscaled) const;
};
struct EnergyViewChangedSignal {
    EnergyView View;
};

// The little that an energy display needs, as of now.
struct EnergyStateSnapshot {
    static constexpr int32_t NextRecoverUnknown = -1;
    int32_t Energy = 0, Max = 0;
    int32_t NextRecoverSeconds = 0;
    bool UnlimitedActive = false;
    int32_t UnlimitedRemainSeconds = 0;

    bool IsFull() const { return Max >= 1 && Energy >= Max; }
    float Normalized() const;
};
struct EnergyStateChangedSignal {
    EnergyStateSnapshot Snapshot;
};

enum class EnergyVideoOutcome : int32_t { Unknown, Granted, RejectedFull, RejectedDailyLimit };
struct EnergyVideoClaimResult {
    bool Success = false;  // false: no definite answer came, and nothing below counts
    EnergyVideoOutcome Outcome = EnergyVideoOutcome::Unknown;
    int32_t RewardedEnergy = 0;
    std::string Error;
};
struct EnergyTicketUseResult {
    bool Success = false;
    int32_t RemainQuantity = 0;
    int32_t AddedSeconds = 0;
    std::string Error;
};

// Publishes EnergyViewChangedSignal with every new view.
class IEnergyService {
public:
    virtual ~IEnergyService() = default;
    virtual std::optional<EnergyView> TryGetView() const = 0;  // none before the first synchronisation
    virtual void Settle(Delegate<void(bool)> onDone) = 0;      // asks the server anew
    virtual void ClaimVideoReward(const std::string& videoId, Delegate<void(const EnergyVideoClaimResult&)> onDone) = 0;
    virtual void UseUnlimitedTicket(const std::string& effectType,
                                    Delegate<void(const EnergyTicketUseResult&)> onDone) = 0;
};

// Its owner publishes EnergyStateChangedSignal.
class IEnergyStateProvider {
public:
    virtual ~IEnergyStateProvider() = default;
    virtual std::optional<EnergyStateSnapshot> TryGetEnergyState() const = 0;
};

// May a new round start? While nobody can tell, it may, and the server decides.
struct MinigameEnergyCheck {
    bool Resolved = false, Enough = true;
    int32_t Energy = 0, Required = 0;
    bool UnlimitedActive = false;
};
class IMinigameEnergyGate {
public:
    virtual ~IMinigameEnergyGate() = default;
    virtual MinigameEnergyCheck CheckCanStartNewGame() const = 0;
};

namespace EnergyServiceAccessor {
std::optional<EnergyView> TryGetView();
void Settle(Delegate<void(bool)> onDone = {});
void ClaimVideoReward(const std::string& videoId, Delegate<void(const EnergyVideoClaimResult&)> onDone);
void UseUnlimitedTicket(const std::string& effectType, Delegate<void(const EnergyTicketUseResult&)> onDone);
}  // namespace EnergyServiceAccessor

namespace EnergyState {
std::optional<EnergyStateSnapshot> TryGet();
}
namespace MinigameEnergyGate {
MinigameEnergyCheck Check();
}

}  // namespace ReZazerove
