#pragma once
#include "GameServerApi/Belongings/EnergyModels.h"
#include "GameServerApi/Belongings/InventoryModels.h"
#include "MainGame/Core/DataService.h"
#include "ReZazerove/Contracts/Energy.h"
#include "ReZazerove/Flows.h"

namespace MainGame {

// The energy that games cost. The server computes it; this keeps its last view, writes that into the profile and
// publishes it. It tells the player itself when a video or a ticket fails. Screens use EnergyServiceAccessor.
class EnergyService : public DataService, public IEnergyService {
public:
    static EnergyService& Current();
    EnergyService();

    std::optional<EnergyView> TryGetView() const override { return view; }
    void Settle(Delegate<void(bool)> onDone) override;
    void ClaimVideoReward(const std::string& videoId, Delegate<void(const EnergyVideoClaimResult&)> onDone) override;
    void UseUnlimitedTicket(const std::string& effectType,
                            Delegate<void(const EnergyTicketUseResult&)> onDone) override;

    // Times are measured against the server's own clock, never the phone's.
    static EnergyView BuildView(const EnergyViewModel& model, double nowUnscaled);
    static std::string GetErrorText(std::string_view messageCode, const std::string& fallback);

private:
    void Forget() override;
    std::string_view ResetLine() const override { return "会话重置：已清空体力 View 与未确认幂等键。"; }
    TaskOf<bool> SendSettle();
    CommandTask<EnergyVideoCompleteResultModel> SendVideo(std::string videoId);
    CommandTask<UseConsumableResultModel> SendTicket(std::string effectType);
    void Apply(const EnergyViewModel& model, const std::string& eventId);
    void OnBagChanged();
    void Explain(ServerRequestContext& failure, std::string_view operation, const std::string& eventId) const;

    std::optional<EnergyView> view;
    SingleFlight settling{[this] { return SendSettle(); }, LogPrefix + "结算回调异常: "};
    CommandSlot videoSlot{*this}, ticketSlot{*this};
    PendingEventId settleEventId{*this}, videoEventId{*this}, ticketEventId{*this};
};

}  // namespace MainGame
