#pragma once
#include "DessertShop/Rules/ManagementModels.h"
#include "MainGame/Core/AuthorityFetch.h"

namespace DessertShop {
using namespace MainGame;

// The shop as the server last told of it.
class DessertShopDataCache : public DataCache {
public:
    static DessertShopDataCache& Current();

    const ManagementStatusModel& Status() const { return status; }  // empty before the first answer
    int32_t Stock(const std::string& toolCode) const;               // also more than a tray can show

    void Apply(ManagementStatusModel next) { status = std::move(next); }
    void SetStock(const std::string& toolCode, int32_t stock) { status.toolProductQuantities[toolCode] = stock; }
    void SetLevel(int32_t level) {
        status.basic.emplace(status.basic.value_or(ManagementStatusBasic())).shopLevel = level;
    }
    void SetClaimed(std::string_view category, int32_t level) {
        status.MarkClaimed(category, level);
        NotifyChanged();
    }

protected:
    void DropData() override { status = {}; }

private:
    ManagementStatusModel status;
};

// Bakes, sells and grows on the server. It tells the player what has become of each command, but not of a refused sale,
// batch or claim: those have a window in the shop.
class DessertShopDataService : public CachedDataService {
public:
    static DessertShopDataService& Current();
    DessertShopDataService();

    // One of the two at a time for each tool: both move its stock.
    Command<SellResult> Sell(const std::string& toolCode, int32_t quantity);
    Command<GenerateToolResult> Generate(const std::string& toolCode);
    bool IsAwaited(const std::string& toolCode) const { return stock.IsAwaited(toolCode); }

    // The prices are known again once the status has been read, which follows by itself.
    Command<ManagementUpgradeLevelResult> LevelUp();
    Command<ManagementExpandResult> Expand();
    Command<ManagementClaimRewardResult> ClaimReward(const std::string& category, int32_t level);
    Command<ManagementUnlockResult> Unlock();

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots stock{*this}, growth{*this};  // by tool; "level", "expansion" or the reward to claim
    static std::string RewardKey(const std::string& category, int32_t level);

private:
    void Forget() override { cache.Clear(); }
    TaskOf<bool> FetchAuthority() override;
    CommandTask<SellResult> SendSale(std::string toolCode, int32_t quantity);
    CommandTask<GenerateToolResult> SendBatch(std::string toolCode);
    CommandTask<ManagementUpgradeLevelResult> SendLevelUp();
    CommandTask<ManagementExpandResult> SendExpansion();
    CommandTask<ManagementClaimRewardResult> SendClaim(std::string category, int32_t level);
    CommandTask<ManagementUnlockResult> SendUnlock();
    IfLost StateTellsBy(std::function<bool()> hasHappened, Twice twice = Twice::Counts);
    void ReadAgain();

    void TakeStock(const std::string& toolCode, int32_t stock, int32_t statusesBefore);

    DessertShopDataCache& cache = DessertShopDataCache::Current();
    int32_t statuses = 0;  // that have been read
};

}  // namespace DessertShop
