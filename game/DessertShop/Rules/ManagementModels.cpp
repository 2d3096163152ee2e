/*
 * Looks up rewards in a received status and brings the status up to date after a claim, without
 * asking the server again. Expansion rewards and basic rewards are separate lists, and a category
 * other than "expansion" means the basic one. Absent basic rewards give null, false or 0.
 */
#include "DessertShop/Rules/ManagementModels.h"

namespace DessertShop {

// The pointer leads into basicRewards and is good until that list is changed or replaced.
const ManagementBasicReward* ManagementStatusModel::RewardOfProduct(std::string_view productCode) const {
    if (!basicRewards || productCode.empty()) return nullptr;
    for (const ManagementBasicReward& row : *basicRewards)
        if (std::ranges::count(row.desserts, productCode, &ManagementBasicRewardDessert::productCode)) return &row;
    return nullptr;
}

const ManagementExpansionReward* ManagementStatusModel::RewardOfExpansion(int32_t level) const {
    const auto row = std::ranges::find(expansionRewards, level, &TrackReward::level);
    return row == expansionRewards.end() ? nullptr : &*row;
}

bool ManagementStatusModel::IsClaimed(std::string_view category, int32_t level) const {
    const auto isIt = [level](const TrackReward& row) { return row.level == level && row.claimed; };
    if (category == ClaimRewardRequest::Expansion) return std::ranges::any_of(expansionRewards, isIt);
    return basicRewards && std::ranges::any_of(*basicRewards, isIt);
}

void ManagementStatusModel::MarkClaimed(std::string_view category, int32_t level) {
    const auto mark = [level](auto& rows) {
        // Sets flags and never clears one, so marking twice does no harm.
        for (TrackReward& row : rows) row.claimed |= row.level == level;
    };
    if (category == ClaimRewardRequest::Expansion) return mark(expansionRewards);
    if (!basicRewards) return;
    mark(*basicRewards);
    const auto row = std::ranges::find(*basicRewards, level, &TrackReward::level);
    if (row == basicRewards->end()) return;
    for (const ManagementBasicRewardDessert& dessert : row->desserts) {  // each takes the place of its cooker's last
        const auto isOlder = [&](const ManagementDessertModel& active) {
            return active.toolCode == dessert.toolCode && active.unlockLevel < level;
        };
        // For a claim at level 5, tool "2" loses its dessert of level 3 and gets the new one. A
        // dessert of level 8 stays, and the check below then adds nothing, so a late claim cannot
        // push out a newer dessert.
        std::erase_if(activeDesserts, isOlder);
        if (!std::ranges::count(activeDesserts, dessert.toolCode, &ManagementDessertModel::toolCode))
            activeDesserts.push_back({dessert, level});
    }
}

int ManagementStatusModel::ClaimableDesserts() const {
    // Counts rows, not desserts: a row with two desserts is one, and a row with a bonus alone is
    // none.
    const auto waits = [](const ManagementBasicReward& row) { return row.IsClaimable() && !row.desserts.empty(); };
    return basicRewards ? static_cast<int>(std::ranges::count_if(*basicRewards, waits)) : 0;
}

int ManagementStatusModel::ClaimableExpansions() const {
    return static_cast<int>(std::ranges::count_if(expansionRewards, &TrackReward::IsClaimable));
}

}  // namespace DessertShop
