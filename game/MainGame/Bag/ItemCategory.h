#pragma once
#include <cstdint>
#include <string_view>

#include "MainGame/Core/ECGlobal.h"

namespace MainGame {

// The tabs of the shop and of the bag, as they stand.
enum class ItemCategory : int32_t { All, Product, Training, Gift };

inline ItemCategory ClassifyCategory(std::string_view itemCode) {
    if (itemCode.starts_with(ECGlobal::GiftPrefix)) return ItemCategory::Gift;
    return itemCode.starts_with(ECGlobal::TrainingPrefix) ? ItemCategory::Training : ItemCategory::Product;
}

inline bool BelongsTo(ItemCategory category, std::string_view itemCode) {
    return category == ItemCategory::All || ClassifyCategory(itemCode) == category;
}

}  // namespace MainGame
