/*
 * Loads the pictures of desserts and cookers, waits for the product table as well and then raises
 * the event. Lookups answer with an empty name while there is no catalog.
 */
#include "DessertShop/DessertIcons.h"

#include "MainGame/Core/Tables/DessertShopConfigService.h"
#include "assets/Catalog.h"

namespace DessertShop {

Task DessertIcons::Load() {
    catalog = Application::Current().Service<Catalog>().Load<DessertShopProductSO>(DessertShopProductSO::Address);
    co_await catalog.Wait();
    // A failure is logged but does not end the loading, so listeners still get their event.
    if (!catalog.Result())
        Log::Error("[DessertShopManager] 图标表加载失败：address={}, status={}。甜品/厨具图标将不显示。",
                   DessertShopProductSO::Address, EnumName(catalog.Status()));
    co_await DessertShopConfigService::Current().WaitLoaded();
    OnVisualDataReady();
}

bool DessertIcons::IsVisualDataReady() const {
    // Done says that loading has ended, not that it succeeded.
    return catalog.Done() && DessertShopConfigService::Current().IsLoaded();
}

std::string DessertIcons::GetProductIcon(std::string_view productCode) const {
    const auto icons = catalog.Result();
    return icons ? icons->GetProductIcon(productCode) : "";
}

std::string DessertIcons::GetToolIcon(std::string_view toolCode) const {
    const auto icons = catalog.Result();
    return icons ? icons->GetToolIcon(toolCode) : "";
}

std::string DessertIcons::GetFoodIcon(FoodType food) const {
    return GetProductIcon(DessertShopCookerMapping::FoodTypeToProductCode(food));
}

}  // namespace DessertShop
