#pragma once
#include <set>

#include "DessertShop/DessertShopDataService.h"
#include "DessertShop/Rules/ShopFloor.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "ReZazerove/Contracts/TaskProgress.h"
#include "assets/Operation.h"
#include "core/Component.h"

namespace MainGame {
struct UserDataChangedSignal;
}

namespace DessertShop {

// Runs the scene: it keeps the floor, the level and the coins in step with what DessertShopDataService knows. Screens
// read it, listen to it and give it their taps. Without a connection to begin with, the shop plays by itself and
// nothing is kept.
class DessertShopManager : public Component {
public:
    static constexpr int CreationOrder = -100;
    static constexpr int32_t OnboardingTaskGateMaxSortOrder = 3;
    static constexpr const char *SceneName = "DessertShop", *ReadinessKey = "DessertShopReady";

    DessertShopManager();
    static DessertShopManager* Instance();  // none outside of its scene

    ShopFloor floor;

    Event<const CoinChangedEvent&> OnCoinChanged;
    Event<const LevelChangedEvent&> OnLevelChanged;
    Event<> OnStatusRefreshed, OnVisualDataReady;
    Event<bool> OnBusyChanged;

    // ---- What it knows
    bool BackendReady() const { return isOnline; }
    // Whose shop it is. Until then nothing of it can be shown.
    bool IsKnown() const { return isKnown; }
    // Empty before the first answer.
    const ManagementStatusModel& CachedStatus() const { return DessertShopDataCache::Current().Status(); }
    int32_t CurrentLevel() const { return currentLevel; }
    int64_t TotalCoins() const { return totalCoins; }
    std::optional<double> NextUpgradeCost() const;
    bool IsBusy() const { return opInFlight; }
    // Nothing that grows the shop is under way, and the prices are the present ones.
    bool CanGrow() const { return !opInFlight && KnowsPrices(); }
    bool KnowsPrices() const { return !DessertShopDataCache::Current().IsDirty(); }

    // Names of pictures; empty until the catalog is there.
    bool IsVisualDataReady() const { return iconConfigLoaded && catalogLoaded; }
    std::string GetProductIcon(std::string_view productCode) const;
    std::string GetToolIcon(std::string_view toolCode) const;
    std::string GetFoodIcon(FoodType food) const;

    // ---- What the player does. Answers say whether it has happened, however late; he has been told why not.
    void StartProduce(int cookerIndex);
    Answer<bool> TryServeCustomer(int slotIndex);
    // One of these three at a time.
    Answer<bool> LevelUp();
    Answer<bool> Expand();
    Answer<bool> ClaimReward(const std::string& category, int32_t level);

    // ---- For developers
    void Debug_AddCoin100() { SetCoins(totalCoins + 100, 100); }
    void Debug_LevelUp() { LevelUp(); }
    void Debug_FillAllStock();
    void Debug_ClearAllCustomers() { floor.ClearCustomers(); }
    void Debug_ToggleGameAvailable() { floor.SetGameAvailable(!floor.GameAvailable()); }

    DESCRIBE(DessertShopManager, Component, config, autoSpawnCustomer, onboardingChain, firstSaleTask, returnToMainTask,
             returnToMainSortOrder, Debug_AddCoin100, Debug_LevelUp, Debug_FillAllStock, Debug_ClearAllCustomers,
             Debug_ToggleGameAvailable)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnUpdate() override;
    void OnDestroyed() override;

    virtual int64_t CalcReward(int32_t foodCount) const;  // without a server

private:
    void OnIconsLoaded(const Operation&);
    void OnProductTableLoaded(bool succeeded);
    void StartBackend();
    Task LoadStatus();
    void ApplyStatus();
    void MarkDessertShopReady();
    void ShowErrorAndExitPopup(std::string_view description = "重新获取数据失败，请返回主场景重试。");
    void ShowRetryPopup() { ShowErrorAndExitPopup("甜品店数据请求失败，请返回主场景重试。"); }

    void OnUserDataChanged(const UserDataChangedSignal& signal);
    int64_t ReadGlobalCoin() const;
    void SetCoins(int64_t total, int64_t delta);
    void SetLevel(int32_t level);

    Task Produce(int cookerIndex);
    void SayWhyNot(int slot, const ShopFloor::Portion& portion) const;
    Task Serve(ShopFloor::Portion portion, Answer<bool> served);
    TaskOf<bool> Sell(int slot, int guest, ShopFloor::Portion portion);
    Task Upgrade(Command<ManagementUpgradeLevelResult> upgrade, Answer<bool> upgraded);
    bool MayGrow() const;
    template <class Result>
    void HoldWriteSlot(const CommandOf<Result>& command);
    template <class Result>
    void WhenRefused(const CommandOf<Result>& command, std::function<void()> show);

    void TryStartOnboarding();
    Task TaskGateThenRunOnboarding();
    TaskOf<bool> UnlockSceneBackend();
    void OnTaskCacheUpdated();
    Task TryGuideReturnToMain();

    DessertShopConfig config;
    bool autoSpawnCustomer = true;
    ConfigLink<OnboardingChainSO> onboardingChain;
    ConfigLink<GuidanceTaskSO> firstSaleTask;     // follows the first visit's chain
    ConfigLink<GuidanceTaskSO> returnToMainTask;  // while the main line stands at…
    int32_t returnToMainSortOrder = 13;

    AssetHandle<DessertShopProductSO> iconConfigHandle;
    ModalReadiness modal{SceneName};
    int32_t currentLevel = 1;
    int64_t totalCoins = 0;
    std::set<std::pair<int, int>> guestsInHand;  // by place and number: tapped, and not yet served
    bool isKnown = false, isOnline = false, opInFlight = false, iconConfigLoaded = false, catalogLoaded = false;
    bool readinessMarked = false, onboardingBegun = false, errorShown = false;
};

}  // namespace DessertShop
