/*
 * Holds the records that are exchanged with the server: what commands send, the status of the
 * shop, and what commands answer. They are plain data whose fields DESCRIBE names for reading and
 * writing, with shared fields kept in base records. Optional fields keep a missing value apart
 * from a zero, and ManagementStatusModel ties the parts together with a few lookups.
 */
#pragma once
#include "DessertShop/Rules/Desserts.h"
#include "core/formats/Json.h"

// The dessert shop on the wire. Bonuses are percent.
namespace DessertShop {

// Filled by position, as SellRequest{toolCode, quantity}, so the order of its fields matters to
// the caller.
struct SellRequest {
    std::string toolCode;
    int32_t quantity = 0;
    DESCRIBE(SellRequest, Record, toolCode, quantity)
};
struct GenerateToolRequest {
    std::string toolCode;
    DESCRIBE(GenerateToolRequest, Record, toolCode)
};
struct ClaimRewardRequest {
    // The two categories. The status compares with Expansion and takes anything else for basic.
    static constexpr const char *Basic = "basic", *Expansion = "expansion";
    std::string category;
    int32_t level = 0;
    DESCRIBE(ClaimRewardRequest, Record, category, level)
};

// ---- The status

struct CoinBonuses {
    // Taken as delivered: nothing here adds the first two up or checks the total against them.
    double basicBonusPercent = 0, expansionBonusPercent = 0, totalCoinBonusPercent = 0;
    DESCRIBE(CoinBonuses, Record, basicBonusPercent, expansionBonusPercent, totalCoinBonusPercent)
};
struct ManagementBasicRewardDessert {
    // The toolCode ties a dessert to its cooker. MarkClaimed compares it as plain text, so "1" and
    // "01" would count as two cookers.
    std::string toolCode, toolName, productCode, productName;
    double productBaseValue = 0;
    DESCRIBE(ManagementBasicRewardDessert, Record, toolCode, toolName, productCode, productName, productBaseValue)
};
// MarkClaimed builds one as {dessert, level}, which needs the base part first and unlockLevel as
// the first field of its own. A new field belongs behind it. The bonus and price of such an entry
// are 0 until a new status arrives.
struct ManagementDessertModel : ManagementBasicRewardDessert {
    int32_t unlockLevel = 0;
    double bonusPercent = 0, sellPrice = 0;
    DESCRIBE(ManagementDessertModel, ManagementBasicRewardDessert, unlockLevel, bonusPercent, sellPrice)
};
struct ManagementBonusMilestone {
    int32_t level = 0;
    double bonusPercent = 0;
    DESCRIBE(ManagementBonusMilestone, Record, level, bonusPercent)
};
struct ManagementCostItem {
    std::string itemCode;
    int32_t quantity = 0;
    DESCRIBE(ManagementCostItem, Record, itemCode, quantity)
};
struct ManagementConsumedItem : ManagementCostItem {
    std::string itemName;
    DESCRIBE(ManagementConsumedItem, ManagementCostItem, itemName)
};

struct PendingRewardBasic : ManagementBonusMilestone {
    // Kept as raw Json, so no shape is demanded of it here, unlike the typed desserts of
    // ManagementBasicReward.
    Json desserts;
    DESCRIBE(PendingRewardBasic, ManagementBonusMilestone, desserts)
};
using PendingRewardExpansion = ManagementBonusMilestone;
// Used by the status as well as by the answers to level steps and claims, so a change here touches
// all of them.
struct ManagementPendingRewards {
    std::vector<PendingRewardBasic> basic;
    std::vector<PendingRewardExpansion> expansion;
    DESCRIBE(ManagementPendingRewards, Record, basic, expansion)
};

// A row of one of the two reward tracks.
struct TrackReward : ManagementBonusMilestone {
    // A reward goes from locked to unlocked to claimed, and can be claimed in the middle state
    // alone. With both flags missing it counts as locked.
    bool unlocked = false, claimed = false;
    bool IsClaimable() const { return unlocked && !claimed; }
    DESCRIBE(TrackReward, ManagementBonusMilestone, unlocked, claimed)
};
// The list may be empty: such a row brings its bonus and no dessert.
struct ManagementBasicReward : TrackReward {
    std::vector<ManagementBasicRewardDessert> desserts;
    DESCRIBE(ManagementBasicReward, TrackReward, desserts)
};
struct ManagementExpansionReward : TrackReward {
    std::vector<ManagementCostItem> costItems;
    DESCRIBE(ManagementExpansionReward, TrackReward, costItems)
};

struct ManagementStatusBasic {
    int32_t shopLevel = 0;
    std::optional<double> nextUpgradeCost;  // none at the highest level
    std::optional<ManagementBonusMilestone> nextBonusMilestone;
    std::optional<ManagementDessertModel> nextDessertUnlock;
    DESCRIBE(ManagementStatusBasic, Record, shopLevel, nextUpgradeCost, nextBonusMilestone, nextDessertUnlock)
};
struct ManagementStatusExpansion {
    int32_t expansionLevel = 0;
    // Absent when no limit was told, which is not a limit of 0.
    std::optional<int32_t> maxLevel;
    // False unless the server says otherwise, so a missing flag does not permit an expansion.
    bool canExpand = false;
    std::vector<ManagementCostItem> nextLevelCostItems;
    // Coins are kept apart from the items above; an expansion can name both.
    std::optional<double> nextLevelCoinCost;
    std::optional<ManagementBonusMilestone> nextBonusMilestone;
    DESCRIBE(ManagementStatusExpansion, Record, expansionLevel, maxLevel, canExpand, nextLevelCostItems,
             nextLevelCoinCost, nextBonusMilestone)
};

struct ManagementStatusModel : CoinBonuses {
    int64_t playerId = 0, shopId = 0;
    bool unlocked = false;
    // Either half may be missing, so test it before use, as ExpansionLevel does.
    std::optional<ManagementStatusBasic> basic;
    std::optional<ManagementStatusExpansion> expansion;
    std::vector<ManagementDessertModel> activeDesserts;  // what each cooker makes now
    std::optional<ManagementPendingRewards> pendingRewards;
    std::optional<std::vector<ManagementBasicReward>> basicRewards;  // absent is not the same as empty
    // Unlike basicRewards this list is not optional: a missing one and an empty one look alike.
    std::vector<ManagementExpansionReward> expansionRewards;
    double baseCoinPerSec = 0, effectiveCoinPerSec = 0;
    std::map<std::string, int32_t> toolProductQuantities;

    // The first row that fits; none when there is none.
    const ManagementBasicReward* RewardOfProduct(std::string_view productCode) const;
    // Points into expansionRewards, so do not keep it beyond a change of that list or of the
    // status.
    const ManagementExpansionReward* RewardOfExpansion(int32_t level) const;
    bool IsClaimed(std::string_view category, int32_t level) const;
    // Touches the claimed flags and the active desserts. The bonus figures and pendingRewards keep
    // their old values until a new status replaces them.
    void MarkClaimed(std::string_view category, int32_t level);  // as the next status will tell it
    int ClaimableDesserts() const;
    int ClaimableExpansions() const;
    // Gives 0 both for a missing expansion part and for a shop at level 0; look at expansion
    // itself to tell them apart.
    int32_t ExpansionLevel() const { return expansion ? expansion->expansionLevel : 0; }

    DESCRIBE(ManagementStatusModel, CoinBonuses, playerId, shopId, unlocked, basic, expansion, activeDesserts,
             pendingRewards, basicRewards, expansionRewards, baseCoinPerSec, effectiveCoinPerSec, toolProductQuantities)
};

// ---- What commands answer

struct SellResult : CoinBonuses {
    std::string toolCode, productName;
    // Balances arrive as double; WholeCoins turns such a value into whole coins, or into none if
    // it is not finite.
    double productBaseValue = 0, sellPrice = 0, balanceAfter = 0;
    int32_t toolLevel = 0, quantity = 0, remainingQuantity = 0;
    DESCRIBE(SellResult, CoinBonuses, toolCode, productName, productBaseValue, sellPrice, balanceAfter, toolLevel,
             quantity, remainingQuantity)
};
struct GenerateToolResult {
    std::string toolCode;
    int32_t batchQuantity = 0;
    // Without a value the stock was not told, which differs from a stock of 0.
    std::optional<int32_t> currentQuantity;
    DESCRIBE(GenerateToolResult, Record, toolCode, batchQuantity, currentQuantity)
};
// LevelStep logs previousLevel and currentLevel of whichever result it handles, so the answers to
// a level-up and to an expansion both need these fields from here.
struct LevelStepResult : CoinBonuses {
    int32_t previousLevel = 0, currentLevel = 0;
    std::optional<ManagementPendingRewards> pendingRewards;
    DESCRIBE(LevelStepResult, CoinBonuses, previousLevel, currentLevel, pendingRewards)
};
struct ManagementUpgradeLevelResult : LevelStepResult {
    double upgradeCost = 0, balanceAfter = 0;
    DESCRIBE(ManagementUpgradeLevelResult, LevelStepResult, upgradeCost, balanceAfter)
};
struct ManagementExpandResult : LevelStepResult {
    std::vector<ManagementConsumedItem> consumedItems;
    DESCRIBE(ManagementExpandResult, LevelStepResult, consumedItems)
};
struct ManagementUnlockResult {
    int64_t playerId = 0;
    std::optional<int64_t> shopId;
    // Two flags, so that a shop which was open before can be told from one opened by this call.
    bool unlocked = false, alreadyUnlocked = false;
    DESCRIBE(ManagementUnlockResult, Record, playerId, shopId, unlocked, alreadyUnlocked)
};
struct ManagementClaimRewardResult : CoinBonuses {
    std::string category;
    // The claimed rewards come in the same shape as pending ones, split into basic and expansion.
    std::optional<ManagementPendingRewards> claimed;
    DESCRIBE(ManagementClaimRewardResult, CoinBonuses, category, claimed)
};

}  // namespace DessertShop
