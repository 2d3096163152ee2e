#include "DessertShop/Rules/ManagementModels.h"

namespace DessertShop {

template <class Fits>
const ManagementBasicReward* ManagementStatusModel::RewardWith(Fits fits) const {
    if (!basicRewards) return nullptr;
    for (const ManagementBasicReward& row : *basicRewards)
        if (std::ranges::any_of(row.desserts, fits)) return &row;
    return nullptr;
}

const ManagementBasicReward* ManagementStatusModel::RewardOfProduct(std::string_view productCode) const {
    return RewardWith([&](const auto& dessert) { return !productCode.empty() && dessert.productCode == productCode; });
}

const ManagementBasicReward* ManagementStatusModel::RewardOfCooker(int cookerIndex) const {
    return RewardWith([&](const auto& dessert) {
        return DessertShopCookerMapping::ToolCodeToIndex(dessert.toolCode) == cookerIndex;
    });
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

int ManagementStatusModel::ClaimableDesserts() const {
    const auto waits = [](const ManagementBasicReward& row) { return row.IsClaimable() && !row.desserts.empty(); };
    return basicRewards ? static_cast<int>(std::ranges::count_if(*basicRewards, waits)) : 0;
}

int ManagementStatusModel::ClaimableExpansions() const {
    return static_cast<int>(std::ranges::count_if(expansionRewards, &TrackReward::IsClaimable));
}

}  // namespace DessertShop
