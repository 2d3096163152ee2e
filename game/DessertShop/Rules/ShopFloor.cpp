/*
 * Holds the cookers and the customers' places as plain state, changed by commands, by the server's
 * status and by a clock that only Advance moves. A reported stock becomes the visible one in
 * ShowStock, and customers are placed and removed through Put, so both changes raise their events.
 * PortionFor works out a sale without changing anything; Serve books it later and uses the guest
 * number to see that the same customer still stands there. When the menu may have shrunk,
 * RemoveStaleCustomerDemands sends off those whose wish no usable cooker makes.
 */
#include "DessertShop/Rules/ShopFloor.h"

#include "core/Changes.h"
#include "core/Log.h"

namespace DessertShop {

using namespace DessertShopCookerMapping;

ShopFloor::ShopFloor(uint64_t seed) : random(seed) {
    // Fields not named here take their defaults, so each cooker counts as available and the shop
    // has a menu before the first status comes.
    for (int index = 0; index < CookerCount; ++index)
        At(index) = {.toolCode = IndexToToolCode(index), .currentFoodType = IndexToFoodType(index)};
}

void ShopFloor::ApplyStatus(const ManagementStatusModel& status) {
    for (const ManagementDessertModel& dessert : status.activeDesserts) {
        const int index = ToolCodeToIndex(dessert.toolCode);
        if (index < 0) continue;
        At(index).toolCode = dessert.toolCode;
        // A product code that stands for no food leaves the cooker with the food it has.
        At(index).currentFoodType = TryProductCodeToFoodType(dessert.productCode).value_or(GetCookerFoodType(index));
    }
    // A list that is present counts as complete: all are locked first, then rows both unlocked and
    // claimed open theirs. Without a list the last availability stands.
    if (status.basicRewards) {
        for (Cooker& cooker : cookers) cooker.available = false;
        for (const ManagementBasicReward& row : *status.basicRewards)
            for (const ManagementBasicRewardDessert& dessert : row.desserts)
                if (const int index = ToolCodeToIndex(dessert.toolCode); index >= 0 && row.unlocked && row.claimed)
                    At(index).available = true;
    }
    // Comes after the foods, because the event that ShowStock raises carries the cooker's current
    // food.
    for (const auto& [toolCode, quantity] : status.toolProductQuantities) {
        const int index = ToolCodeToIndex(toolCode);
        if (index < 0) continue;
        At(index).reportedStock = quantity;
        ShowStock(index);
    }
    // Waits for the whole status, or customers would be judged by a half-updated menu.
    RemoveStaleCustomerDemands();
}

void ShopFloor::Advance(double seconds) {
    now += seconds;
    for (int slot = 0; slot < CustomerSlotCount; ++slot) {
        if (!Place(slot).refillTime || now < *Place(slot).refillTime) continue;
        // Dropped even if nobody can come now; the place then falls to the regular spawning below.
        Place(slot).refillTime.reset();
        if (autoSpawnCustomer) SpawnRandomCustomerAt(slot);
    }
    if (!gameAvailable || !autoSpawnCustomer || now < nextSpawnTime) return;
    nextSpawnTime = now + config.customerInterval;
    // Fills one place per interval at most, and passes over a place whose own refill time is still
    // to come.
    for (int slot = 0; slot < CustomerSlotCount; ++slot)
        if (!Place(slot).customer && !Place(slot).refillTime) return SpawnRandomCustomerAt(slot);
}

// ---- Cookers

float ShopFloor::GetProduceProgress(int index) const {
    // A run started at 10 with a produceTime of 8 stands at 0.5 when now is 14. It stays at 1
    // after that, since time alone does not end a run.
    if (!IsProducing(index)) return 0;
    if (config.produceTime <= 0) return 1;
    return std::min(static_cast<float>(now - At(index).produceStartTime) / config.produceTime, 1.0f);
}

int ShopFloor::AvailableCookerCount() const {
    return static_cast<int>(std::ranges::count_if(cookers, &Cooker::available));
}

// Lists a food once even if two cookers make it, so it is not wished for more often.
std::vector<FoodType> ShopFloor::GetCurrentFoodPool() const {
    std::vector<FoodType> menu;
    for (const Cooker& cooker : cookers)
        if (cooker.available && !std::ranges::count(menu, cooker.currentFoodType))
            menu.push_back(cooker.currentFoodType);
    return menu;
}

int ShopFloor::CookerOf(FoodType food) const {
    int first = -1;
    for (int index = 0; index < CookerCount; ++index) {
        if (!IsCookerAvailable(index) || GetCookerFoodType(index) != food) continue;
        if (GetStock(index) > 0) return index;
        if (first < 0) first = index;
    }
    return first;
}

void ShopFloor::SetMaxStock(int index, int32_t max) {
    // A capacity below 1 means unknown, so a known one cannot be taken back.
    if (!IsCooker(index) || max < 1) return;
    At(index).maxStock = max;
    ShowStock(index);
}

void ShopFloor::SetMaxStockFromUI(int index, int32_t max) {
    if (IsCooker(index) && GetMaxStock(index) < 1) SetMaxStock(index, max);
}

void ShopFloor::SetStock(int index, int32_t stock) {
    if (!IsCooker(index)) return;
    At(index).reportedStock = stock;
    ShowStock(index);
}

// Derives the visible stock anew from the reported one: 12 reported with a capacity of 10 shows
// 10, and with an unknown capacity 12. During a run the report is only kept, and StopRun shows it.
void ShopFloor::ShowStock(int index) {
    Cooker& cooker = At(index);
    if (cooker.isProducing) return;
    cooker.backendStock = std::clamp(cooker.reportedStock, 0, cooker.maxStock > 0 ? cooker.maxStock : INT32_MAX);
    OnFoodStockChanged({index, cooker.currentFoodType, cooker.backendStock, cooker.maxStock});
}

void ShopFloor::SwitchCookerFood(int index, FoodType newFood) {
    if (!IsCookerAvailable(index) || GetCookerFoodType(index) == newFood) return;
    At(index).currentFoodType = newFood;
    OnFoodStockChanged({index, newFood, GetStock(index), GetMaxStock(index)});
    // The last cooker of the old food may just have gone.
    RemoveStaleCustomerDemands();
    Log::Verbose("[DessertShop] 厨具 {} 切换为 {}", index, EnumName(newFood));
}

void ShopFloor::BeginRun(int index) {
    At(index).isProducing = true;
    At(index).produceStartTime = now;
    OnProduceStateChanged({.cookerIndex = index, .foodType = GetCookerFoodType(index), .isProducing = true});
}

void ShopFloor::EndRun(int index) {
    StopRun(index, true);
}

void ShopFloor::BreakOffRun(int index) {
    StopRun(index, false);
}

void ShopFloor::StopRun(int index, bool hasBaked) {
    // Has to come before ShowStock, which does nothing while the cooker runs. The state event
    // follows last, so its listeners already find the new stock.
    At(index).isProducing = false;
    ShowStock(index);
    OnProduceStateChanged({index, GetCookerFoodType(index), false, hasBaked});
}

// ---- Customers

std::optional<CustomerDemand> ShopFloor::GetCustomer(int slot) const {
    return IsSlot(slot) ? slots[static_cast<size_t>(slot)].customer : std::nullopt;
}

int ShopFloor::CountActiveCustomers() const {
    return static_cast<int>(std::ranges::count_if(slots, [](const Slot& slot) { return slot.customer.has_value(); }));
}

int32_t ShopFloor::MaxDemandPerCustomer() const {
    // One available cooker gives 1, two or three give 2, and four or more give 3.
    return std::min(AvailableCookerCount() / 2 + 1, 3);
}

bool ShopFloor::ShouldLeave(int slot) const {
    const auto customer = GetCustomer(slot);
    // With no cooker available at all, only a satisfied customer leaves; the others wait for the
    // menu to return.
    return customer &&
           (customer->IsFullySatisfied() || (AvailableCookerCount() > 0 && CookerOf(customer->foodType) < 0));
}

void ShopFloor::SetGameAvailable(bool value) {
    if (!Changes(gameAvailable, value)) return;
    // Counts from the opening, so the first regular arrival is a full interval behind the initial
    // customers.
    nextSpawnTime = now + config.customerInterval;
    value ? SpawnInitialCustomers() : ClearCustomers();
}

void ShopFloor::SpawnInitialCustomers() {
    for (int slot = 0; slot < CustomerSlotCount; ++slot) SpawnRandomCustomerAt(slot);
}

void ShopFloor::SpawnRandomCustomerAt(int slot) {
    const std::vector<FoodType> menu = GetCurrentFoodPool();
    if (!gameAvailable || menu.empty() || GetCustomer(slot)) return;
    // The upper bound of Range is exclusive, hence the + 1 for the quantity below.
    const FoodType wish = menu[static_cast<size_t>(random.Range(static_cast<int>(menu.size())))];
    SpawnTestCustomer(slot, wish, random.Range(1, MaxDemandPerCustomer() + 1));
}

void ShopFloor::SpawnTestCustomer(int slot, FoodType type, int32_t quantity) {
    if (!IsSlot(slot)) return;
    // A new number for each arrival makes Serve refuse a portion meant for the one before.
    ++Place(slot).guests;
    Put(slot, CustomerDemand{type, std::clamp(quantity, 1, 3)});
}

void ShopFloor::HandleCustomerLeft(int slot) {
    if (!IsSlot(slot)) return;
    Place(slot).refillTime = now + config.customerInterval;
    Put(slot, std::nullopt);
}

// Sets no refill time, unlike HandleCustomerLeft, so these places need not wait out a pause of
// their own.
void ShopFloor::ClearCustomers() {
    for (int slot = 0; slot < CustomerSlotCount; ++slot)
        if (GetCustomer(slot)) Put(slot, std::nullopt);
}

void ShopFloor::Put(int slot, std::optional<CustomerDemand> customer) {
    Place(slot).customer = customer;
    OnCustomerChanged({slot, customer});
}

void ShopFloor::RemoveStaleCustomerDemands() {
    for (int slot = 0; slot < CustomerSlotCount; ++slot) {
        // A satisfied customer is already on his way out and must not be sent off a second time.
        if (!ShouldLeave(slot) || GetCustomer(slot)->IsFullySatisfied()) continue;
        Log::Verbose("[DessertShop] 顾客位 {} 需求 {} 已不在需求池，强制离场", slot,
                     EnumName(GetCustomer(slot)->foodType));
        // With a listener he keeps his place until HandleCustomerLeft, so the listener can be
        // called for him again.
        OnCustomerShouldLeave.Count() > 0 ? OnCustomerShouldLeave(slot) : HandleCustomerLeft(slot);
    }
}

// ---- Serving

ShopFloor::Portion ShopFloor::PortionFor(int slot) const {
    const auto customer = GetCustomer(slot);
    if (!customer) return {Portion::NoCustomer};
    // The first cooker of his food with stock decides, even when it is running. A stock of 2
    // against 3 still wanted gives a portion of 2; a satisfied customer skips the loop and gets
    // NoStock.
    for (int index = 0; index < CookerCount && !customer->IsFullySatisfied(); ++index) {
        if (GetCookerFoodType(index) != customer->foodType) continue;
        if (GetStock(index) < 1) continue;
        if (IsProducing(index)) return {Portion::StillProducing};
        return {Portion::None, slot, index, std::min(GetStock(index), customer->Remaining()),
                slots[static_cast<size_t>(slot)].guests};
    }
    return {Portion::NoStock};
}

// Wants a portion whose obstacle is None: the default slot of -1 would make Place throw.
bool ShopFloor::Serve(const Portion& portion, int32_t remainingStock) {
    SetStock(portion.cooker, remainingStock);
    std::optional<CustomerDemand>& customer = Place(portion.slot).customer;
    if (!customer || Place(portion.slot).guests != portion.guest) return false;
    customer->satisfiedQuantity += portion.quantity;
    // Copied before any event, so the choice of the second one does not hang on what a listener
    // does to the place.
    const CustomerServedEvent served{portion.slot, portion.quantity, portion.cooker, customer->IsFullySatisfied()};
    OnCustomerServed(served);
    served.isFullySatisfied ? OnCustomerServeCompleted(served) : OnCustomerChanged({portion.slot, customer});
    return true;
}

}  // namespace DessertShop
