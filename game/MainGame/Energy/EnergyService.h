#pragma once
#include "GameServerApi/Belongings/EnergyModels.h"
#include "GameServerApi/Belongings/InventoryModels.h"
#include "MainGame/Core/DataService.h"
#include "ReZazerove/Contracts/Energy.h"
#include "ReZazerove/Flows.h"

namespace MainGame {

struct UserDataChangedSignal;

// The energy that games cost. The server computes it; this keeps its last view, writes that into the profile and
// publishes it. It tells the player itself what a video or a ticket has brought. Screens use EnergyServiceAccessor.
class EnergyService : public DataService, public IEnergyService {
public:
    static EnergyService& Current();
    EnergyService();

    // Until it is known what a video has brought, no other can be watched.
    std::optional<EnergyView> TryGetView() const override;
    void Settle(Delegate<void(bool)> onDone) override;
    void ClaimVideoReward(const std::string& videoId, Delegate<void(const EnergyVideoClaimResult&)> onDone) override;
    void UseUnlimitedTicket(const std::string& effectType,
                            Delegate<void(const EnergyTicketUseResult&)> onDone) override;

    // As above, for whoever wants the truth however late.
    Command<EnergyVideoCompleteResultModel> ClaimVideoReward(const std::string& videoId);
    Command<UseConsumableResultModel> UseUnlimitedTicket(const std::string& effectType);

    // Times are measured against the server's own clock, never the phone's.
    static EnergyView BuildView(const EnergyViewModel& model, double nowUnscaled);
    static std::string GetErrorText(std::string_view messageCode, const std::string& fallback);

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots videos{*this}, tickets{*this};

private:
    void Forget() override;
    std::string_view ResetLine() const override { return "会话重置：已清空体力 View 与未确认幂等键。"; }
    TaskOf<bool> SendSettle();
    TaskOf<bool> SettleAnew();
    TaskOf<bool> SettleWithBag();
    CommandTask<EnergyVideoCompleteResultModel> SendVideo(std::string videoId);
    CommandTask<UseConsumableResultModel> SendTicket(std::string effectType);
    void Apply(const EnergyViewModel& model, const std::string& eventId);
    void OnBagChanged();
    void OnUserDataChanged(const UserDataChangedSignal& signal);
    Task SettleWhenDue(int32_t seconds);
    void Explain(ServerRequestContext& failure, std::string_view operation, const std::string& eventId) const;
    void LogView(const std::string& eventId, const EnergyView& next, int32_t onServer, int32_t inBag) const;

    std::optional<EnergyView> view;
    TaskHandle nextPoint;
    std::optional<int32_t> toldMeanwhile;  // what a round has left, since the latest view was asked for
    SingleFlight settling{[this] { return SendSettle(); }, LogPrefix + "结算回调异常: "};
};

}  // namespace MainGame
