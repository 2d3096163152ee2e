#pragma once
#include <array>

#include "DessertShop/Rules/ManagementModels.h"
#include "core/Event.h"
#include "core/maths/Random.h"

namespace DessertShop {

// Cookers and customers, without pictures and without a server. The stock is what it was last told; customers exist
// only here. One who has had enough, or whose dessert is off the menu, stays until HandleCustomerLeft: he has to walk
// out first. Commands ignore an index out of range; queries of a cooker want a valid one.
class ShopFloor {
public:
    explicit ShopFloor(uint64_t seed);

    DessertShopConfig config;
    bool autoSpawnCustomer = true;

    Event<const FoodStockChangedEvent&> OnFoodStockChanged;
    Event<const ProduceStateEvent&> OnProduceStateChanged;
    Event<const CustomerChangedEvent&> OnCustomerChanged;
    Event<const CustomerServedEvent&> OnCustomerServed, OnCustomerServeCompleted;
    Event<int> OnCustomerShouldLeave;  // without a listener he is gone at once

    void ApplyStatus(const ManagementStatusModel& status);
    void Advance(double seconds);

    // ---- Cookers
    static bool IsCooker(int index) { return index >= 0 && index < CookerCount; }
    bool IsCookerAvailable(int index) const { return IsCooker(index) && At(index).available; }
    bool IsProducing(int index) const { return At(index).isProducing; }
    int32_t GetStock(int index) const { return At(index).backendStock; }
    int32_t GetMaxStock(int index) const { return At(index).maxStock; }
    FoodType GetCookerFoodType(int index) const { return At(index).currentFoodType; }
    const std::string& GetCookerToolCode(int index) const { return At(index).toolCode; }
    float GetProduceProgress(int index) const;  // 0 to 1
    int AvailableCookerCount() const;
    std::vector<FoodType> GetCurrentFoodPool() const;  // the menu
    int CookerOf(FoodType food) const;                 // that can be used, one with stock first; -1 for none

    void SetMaxStock(int index, int32_t max);
    void SetMaxStockFromUI(int index, int32_t max);  // only where the table has given none
    void SetStock(int index, int32_t stock);         // a cooker that runs shows it when it is done
    void SwitchCookerFood(int index, FoodType newFood);
    void BeginRun(int index);
    void EndRun(int index);
    void BreakOffRun(int index);  // it has baked nothing

    // ---- Customers
    static bool IsSlot(int slot) { return slot >= 0 && slot < CustomerSlotCount; }
    std::optional<CustomerDemand> GetCustomer(int slot) const;
    int CountActiveCustomers() const;
    int32_t MaxDemandPerCustomer() const;
    bool ShouldLeave(int slot) const;

    bool GameAvailable() const { return gameAvailable; }
    void SetGameAvailable(bool value);
    void SpawnInitialCustomers();
    void SpawnTestCustomer(int slot, FoodType type, int32_t quantity);
    void HandleCustomerLeft(int slot);
    void ClearCustomers();

    // ---- Serving
    struct Portion {
        enum Obstacle { None, NoCustomer, NoStock, StillProducing } obstacle = None;
        int slot = -1, cooker = -1;
        int32_t quantity = 0;
        int guest = 0;  // whom it is for: the next one in his place has not paid
    };
    Portion PortionFor(int slot) const;
    // The stock is taken in any case; false when the customer has gone meanwhile.
    bool Serve(const Portion& portion, int32_t remainingStock);

private:
    void StopRun(int index, bool hasBaked);
    struct Cooker {
        std::string toolCode;
        FoodType currentFoodType{};
        int32_t maxStock = 0, backendStock = 0;
        int32_t reportedStock = 0;  // whatever the capacity is
        bool available = true, isProducing = false;
        double produceStartTime = 0;
    };
    struct Slot {
        std::optional<CustomerDemand> customer;
        std::optional<double> refillTime;
        int guests = 0;  // that have come so far
    };

    Cooker& At(int index) { return cookers.at(static_cast<size_t>(index)); }
    const Cooker& At(int index) const { return cookers.at(static_cast<size_t>(index)); }
    Slot& Place(int slot) { return slots.at(static_cast<size_t>(slot)); }
    void ShowStock(int index);
    void Put(int slot, std::optional<CustomerDemand> customer);
    void SpawnRandomCustomerAt(int slot);
    void RemoveStaleCustomerDemands();

    std::array<Cooker, CookerCount> cookers;
    std::array<Slot, CustomerSlotCount> slots;
    Random random;
    double now = 0, nextSpawnTime = 0;
    bool gameAvailable = false;
};

}  // namespace DessertShop
