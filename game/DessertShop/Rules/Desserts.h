#pragma once
#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "core/reflection/Reflect.h"

// The words of the dessert shop: what is sold, who wants it, and how the server spells both.
namespace DessertShop {
using namespace MainGame;

// A dessert's place on the menu; its product code is one more. What it is called and looks like, the product table and
// the icon catalog say.
enum class FoodType : int32_t {
    Juice,
    Coffee,
    Waffle,
    Cake,
    EggTart,
    Pudding,
    StrawberryJuice,
    CrispyIcedWaffle,
    ButterCroissant,
    SmallCoffee,
    Tiramisu,
    SmallPuddingssant
};
DESCRIBE_ENUM(FoodType, Juice, Coffee, Waffle, Cake, EggTart, Pudding, StrawberryJuice, CrispyIcedWaffle,
              ButterCroissant, SmallCoffee, Tiramisu, SmallPuddingssant)

inline constexpr int CookerCount = 6, CustomerSlotCount = 3, FoodTypeCount = 12;

struct CustomerDemand {
    FoodType foodType = FoodType::Juice;
    int32_t requiredQuantity = 1, satisfiedQuantity = 0;

    bool IsFullySatisfied() const { return satisfiedQuantity >= requiredQuantity; }
    int32_t Remaining() const { return std::max(requiredQuantity - satisfiedQuantity, 0); }
};

struct DessertShopConfig {
    float produceTime = 3;          // seconds of one run of a cooker
    float customerInterval = 5;     // seconds until a free place is taken
    int32_t baseRewardPerFood = 1;  // coins at level 1, where no server names a price
    DESCRIBE(DessertShopConfig, Record, produceTime, customerInterval, baseRewardPerFood)
};

struct FoodStockChangedEvent {
    int cookerIndex;
    FoodType foodType;
    int32_t stock, max;
};
struct CustomerChangedEvent {
    int slotIndex;
    std::optional<CustomerDemand> demand;  // none: the place is free
};
struct CoinChangedEvent {
    int64_t total, delta;
};
struct ProduceStateEvent {
    int cookerIndex;
    FoodType foodType;
    bool isProducing;
    bool hasBaked = false;  // at the end of a run
};
struct LevelChangedEvent {
    int32_t level;
};
struct CustomerServedEvent {
    int slotIndex;
    int32_t given;
    int cookerIndex;
    bool isFullySatisfied;
};

// As tasks count them.
namespace DessertShopEvents {
inline constexpr std::string_view ShopUpgraded = "evt.shop.upgraded", ShopExpanded = "evt.shop.expanded",
                                  DessertSold = "evt.dessert.sold";
}

enum class DessertShopPanels : int32_t { none, MainPanel, GamePanel, UpgradeDessertshopPanel, BaseUnlockTipPanel };
DESCRIBE_ENUM(DessertShopPanels, none, MainPanel, GamePanel, UpgradeDessertshopPanel, BaseUnlockTipPanel)

// Tool codes are "1" to "6", product codes "01" to "12".
namespace DessertShopCookerMapping {
std::string IndexToToolCode(int cookerIndex);
std::string FoodTypeToProductCode(FoodType food);
int ToolCodeToIndex(std::string_view toolCode);  // -1 for what is no cooker
std::optional<FoodType> TryProductCodeToFoodType(std::string_view productCode);

// Until the server says otherwise, each cooker makes the dessert of its own number.
inline FoodType IndexToFoodType(int cookerIndex) {
    return static_cast<FoodType>(cookerIndex);
}
inline std::string IndexToProductCode(int cookerIndex) {
    return FoodTypeToProductCode(IndexToFoodType(cookerIndex));
}
inline int ProductCodeToIndex(std::string_view productCode) {
    return ToolCodeToIndex(productCode);
}
}  // namespace DessertShopCookerMapping

// Whole coins of a balance from the server; none for what is no number.
std::optional<int64_t> WholeCoins(double balance);

// The pictures of cookers and desserts, by their codes, however those are spelt: "1", "01" and "01.png" are one.
struct DessertShopProductSO {
    static constexpr const char* Address = "DessertShopProductConfig";

    struct IconEntry {
        std::string code, icon;
        bool IsValid() const { return !Normalize(code).empty() && !icon.empty(); }
        DESCRIBE(IconEntry, Record, code, icon)
    };
    std::vector<IconEntry> toolIcons, productIcons;

    // The first valid entry of a code counts; empty when there is none.
    std::string GetToolIcon(std::string_view toolCode) const { return Find(toolIcons, toolCode); }
    std::string GetProductIcon(std::string_view productCode) const { return Find(productIcons, productCode); }

    DESCRIBE(DessertShopProductSO, Record, toolIcons, productIcons)

private:
    static std::string Normalize(std::string_view code);
    static std::string Find(const std::vector<IconEntry>& entries, std::string_view code);
};

}  // namespace DessertShop
