#pragma once
#include "GameServerApi/Belongings/RewardModels.h"
#include "MainGame/Bag/BagDataCache.h"
#include "MainGame/Core/AuthorityFetch.h"

namespace ReZazerove {
struct InventoryChangedFact;
struct TrainingSelectedFact;
}  // namespace ReZazerove

namespace MainGame {

// The player's bag. While it is not loaded, it holds nothing.
class BagDataService : public CachedDataService {
public:
    static constexpr std::string_view DefaultUnlimitedEnergyEffectType = "unlimited_energy";
    static constexpr std::string_view UnlimitedEnergyTicketItemCode = "09001";
    static constexpr int32_t UnlimitedEnergyTicketItemId = 40;

    static BagDataService& Current();
    BagDataService();

    std::optional<int32_t> TryGetQty(std::string_view itemCode) const;  // none while it is not loaded
    bool HasItem(std::string_view itemCode, int32_t minimum = 1) const;
    bool HasItemWithPrefix(std::string_view prefix) const;
    std::vector<InventoryItemModel> GetSnapshot() const { return cache.GetAll(); }
    static bool IsUsableInventoryRow(const InventoryItemModel& row) {
        return row.quantity > 0 && !row.itemCode.empty();
    }

    // The one with the lowest code is spent first.
    std::optional<InventoryItemModel> TryGetUnlimitedEnergyTicket(std::string_view effectType = {}) const;
    int32_t GetUnlimitedEnergyTicketCount() const;

    Command<UseConsumableResultModel> UseConsumable(const std::string& itemCode, int32_t useCount = 1);
    // Tells everybody what a use has left.
    static void ReportConsumableUsed(const std::string& itemCode, int32_t remainQuantity,
                                     std::optional<int32_t> lifeRemainingSeconds = {});
    void ApplyPreloaded(std::vector<InventoryItemModel> rows);

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots uses{*this};

private:
    friend TaskOf<bool> ReconcileBelongingsAnd(AuthorityFetch& domain);
    TaskOf<bool> FetchAuthority() override;
    void Forget() override { cache.Clear(); }
    CommandTask<UseConsumableResultModel> SendUse(std::string itemCode, int32_t useCount);
    void PatchQuantity(const std::string& itemCode, int32_t quantity);
    void OnInventoryChanged(const InventoryChangedFact& fact);
    void OnTrainingSelected(const TrainingSelectedFact& fact);
    std::vector<InventoryItemModel> ScanUnlimitedEnergyTickets(std::string_view effectType) const;

    BagDataCache& cache = BagDataCache::Current();
};

// Tells the bag and the profile of rewards that a command has paid, and waits for the profile when they hold a
// currency.
Task AnnounceRewards(std::vector<GrantedReward> rewards);
// What a claim has paid whose answer was lost.
std::vector<GrantedReward> AsGranted(const std::vector<RewardItem>& promised);

// Fetches the bag and the profile anew: all that a command whose answer was lost may have taken or paid.
TaskOf<bool> ReconcileBelongings();
// And the energy, which some items give.
TaskOf<bool> ReconcileUse();
TaskOf<bool> ReconcileBelongingsAnd(AuthorityFetch& domain);

}  // namespace MainGame
