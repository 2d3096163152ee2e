#pragma once
#include "DessertShop/Rules/Desserts.h"
#include "assets/Operation.h"

namespace DessertShop {

// What cookers and desserts look like: names of pictures, empty until the catalog is there.
class DessertIcons {
public:
    Task Load();

    std::string GetProductIcon(std::string_view productCode) const;
    std::string GetToolIcon(std::string_view toolCode) const;
    std::string GetFoodIcon(FoodType food) const;

    // With the product table, which says what there is to show.
    bool IsVisualDataReady() const;
    Event<> OnVisualDataReady;  // once, also when one of the two could not be loaded

private:
    AssetHandle<DessertShopProductSO> catalog;
};

}  // namespace DessertShop
