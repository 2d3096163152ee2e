#pragma once
#include "DessertShop/DessertIcons.h"
#include "DessertShop/DessertShopDataService.h"
#include "DessertShop/Rules/ShopFloor.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "MainGame/Push/PushDeliveryGate.h"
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
    static constexpr const char *SceneName = "DessertShop", *ReadinessKey = "DessertShopReady";

    DessertShopManager();
    static DessertShopManager* Instance();  // none outside of its scene

    ShopFloor floor;
    DessertIcons icons;

    Event<const CoinChangedEvent&> OnCoinChanged;
    Event<const LevelChangedEvent&> OnLevelChanged;
    Event<> OnStatusRefreshed;

    // ---- What it knows
    bool BackendReady() const { return isOnline; }
    // Whose shop it is. Until then nothing of it can be shown.
    bool IsKnown() const { return !isOnline || DessertShopDataCache::Current().IsLoaded(); }
    // Empty before the first answer.
    const ManagementStatusModel& CachedStatus() const { return DessertShopDataCache::Current().Status(); }
    int32_t CurrentLevel() const { return currentLevel; }
    int64_t TotalCoins() const { return totalCoins; }
    std::optional<double> NextUpgradeCost() const;
    bool IsBusy() const { return DessertShopDataService::Current().growth.IsAnyBusy(); }
    bool KnowsPrices() const { return !DessertShopDataCache::Current().IsDirty(); }
    // Nothing that grows the shop is under way, and the prices are the present ones.
    bool CanGrow() const { return !IsBusy() && KnowsPrices(); }

    // ---- What the player does. Answers say whether it has happened, however late; he has been told why not.
    void StartProduce(int cookerIndex);
    Answer<bool> TryServeCustomer(int slotIndex);
    bool IsServing(int slotIndex) const {
        return ShopFloor::IsSlot(slotIndex) && slotBusy[static_cast<size_t>(slotIndex)];
    }
    // One of these three at a time.
    Answer<bool> LevelUp();
    Answer<bool> Expand();
    Answer<bool> ClaimReward(const std::string& category, int32_t level);

    // ---- The first visit
    ConfigLink<OnboardingChainSO> onboardingChain;
    void ShowRetryPopup() { ShowErrorAndExitPopup("甜品店数据请求失败，请返回主场景重试。"); }

    // ---- For developers
    void Debug_AddCoin100() { SetCoins(totalCoins + 100, 100); }
    void Debug_LevelUp() { LevelUp(); }
    void Debug_FillAllStock();
    void Debug_ClearAllCustomers() { floor.ClearCustomers(); }
    void Debug_ToggleGameAvailable() { floor.SetGameAvailable(!floor.GameAvailable()); }

    DESCRIBE(DessertShopManager, Component, config, autoSpawnCustomer, onboardingChain, returnToMainTask,
             returnToMainSortOrder, Debug_AddCoin100, Debug_LevelUp, Debug_FillAllStock, Debug_ClearAllCustomers,
             Debug_ToggleGameAvailable)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnUpdate() override;
    void OnDestroyed() override;

    virtual int64_t CalcReward(int32_t foodCount) const;  // without a server

private:
    void OnProductTableLoaded(bool succeeded);
    void StartBackend();
    Task LoadStatus();
    void ApplyStatus();
    void MarkDessertShopReady();
    void ShowErrorAndExitPopup(std::string_view description = "重新获取数据失败，请返回主场景重试。");

    void OnUserDataChanged(const UserDataChangedSignal& signal);
    int64_t ReadGlobalCoin() const;
    void SetCoins(int64_t total, int64_t delta);
    void SetLevel(int32_t level);

    Task Produce(int cookerIndex);
    bool MayServe(int slot, const ShopFloor::Portion& portion) const;
    Task Serve(ShopFloor::Portion portion, Answer<bool> served);
    TaskOf<bool> Sell(ShopFloor::Portion portion);
    Task Upgrade(Command<ManagementUpgradeLevelResult> upgrade, Answer<bool> upgraded);
    bool MayGrow() const;
    template <class Result>
    void WhenRefused(const CommandOf<Result>& command, std::function<void()> show);

    void OnTaskCacheUpdated();
    Task TryGuideReturnToMain();

    DessertShopConfig config;
    bool autoSpawnCustomer = true;
    ConfigLink<GuidanceTaskSO> returnToMainTask;  // while the main line stands at…
    int32_t returnToMainSortOrder = 13;

    ModalReadiness modal{SceneName};
    int32_t currentLevel = 1;
    int64_t totalCoins = 0;
    std::array<bool, CustomerSlotCount> slotBusy{};
    bool isOnline = false;
    bool errorShown = false;
};

}  // namespace DessertShop
