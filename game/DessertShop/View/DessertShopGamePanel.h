#pragma once
#include "DessertShop/View/Counter.h"
#include "DessertShop/View/PriceTag.h"
#include "DessertShop/View/ShopScreen.h"

namespace engine {
class Badge;
}  // namespace engine

namespace DessertShop {

// Where the shop is played. It keeps nothing of the shop: each place at the counter has one task, which walks its
// customer in and out until the picture agrees with the floor again, so that nobody can be left standing.
class DessertShopGamePanel : public ShopScreen {
public:
    static constexpr const char* DessertNotesPanelName = "DessertNotesPanel";

    DESCRIBE(DessertShopGamePanel, ShopScreen, classRoots, customerSlots, angryKaomoji, happyKaomoji,
             flyingFoodTemplate, flyingFoodContainer, flyingCoin, image_coin, coinText, levelText, baseCoinPerSecText,
             effectiveCoinPerSecText, totalBonusPercentText, upgradePrice, expandPrice, expandBeforeText,
             expandAfterText, opening, rewardBadge, LevelUp, Expand, OpenUpgradePanel, OpenNotes, BackToMain)

protected:
    void OnStart() override;
    void OnEnterShop() override;
    void OnExit() override;

private:
    struct Place {
        TaskHandle attending;
        std::optional<CustomerServedEvent> delivery;  // whose desserts have yet to fly
    };

    // ---- Taps
    void OnClickKitchen(int cooker);
    void ServeCustomerAt(int slot);
    void LevelUp();
    void Expand();
    void OpenUpgradePanel();
    void OpenNotes();
    void BackToMain();

    // ---- Figures and cookers
    void ShowCoins(const CoinChangedEvent& change);
    void ShowLevel(const LevelChangedEvent& change);
    void ShowStatus();
    void ShowPrices();
    void ShowCookers();
    void ShowIcons();
    void ShowStock(const FoodStockChangedEvent& change);
    void ShowRun(const ProduceStateEvent& run);

    // ---- Customers
    void OnCustomerChanged(const CustomerChangedEvent& change);
    void HandleCustomerServed(const CustomerServedEvent& served);
    void Attend(int slot);
    Task Follow(int slot);
    Task Deliver(CustomerServedEvent served);
    void AssignCharacterToSlot(CustomerSlot& slot);

    CookerNode& Cooker(int index) const { return *classRoots.at(static_cast<size_t>(index)); }
    CustomerSlot& Slot(int index) const { return *customerSlots.at(static_cast<size_t>(index)); }
    Place& PlaceOf(int index) { return places.at(static_cast<size_t>(index)); }

    std::vector<Ref<CookerNode>> classRoots;
    std::vector<Ref<CustomerSlot>> customerSlots;
    std::vector<std::string> angryKaomoji, happyKaomoji;
    TemplateRef flyingFoodTemplate;
    Ref<Node> flyingFoodContainer, image_coin, opening;
    Ref<DessertShopFlyingCoin> flyingCoin;
    Ref<Label> coinText, levelText, baseCoinPerSecText, effectiveCoinPerSecText, totalBonusPercentText;
    Ref<Label> expandBeforeText, expandAfterText;
    Ref<PriceTag> upgradePrice, expandPrice;
    Ref<Badge> rewardBadge;

    std::array<Place, CustomerSlotCount> places;
    std::array<std::vector<glm::vec3>, CookerCount> pendingConsumedFoodPositions;
    std::optional<MyObjectPool<FlyingFood>> flyingFoodPool;
    int skipAnimationRemaining = 0;  // customers who are simply there
};

}  // namespace DessertShop
