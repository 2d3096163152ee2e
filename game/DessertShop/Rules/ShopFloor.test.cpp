/*
 * Checks the shop's rules without pictures or a server, along with how codes and coins are read.
 * Most ShopFloor tests build a status with StatusWith, apply it, move the clock by hand and read
 * the result through the public queries. No listener is attached, so a customer whose dessert is
 * gone leaves at once.
 */
#include "DessertShop/Rules/ShopFloor.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

using namespace DessertShop;
using namespace DessertShopCookerMapping;
using Portion = ShopFloor::Portion;

namespace {

// All rows are unlocked but only the first ones claimed, so exactly that many cookers become
// available. The stock is reported for the locked ones too.
ManagementStatusModel StatusWith(int cookers, int32_t stock = 0) {
    ManagementStatusModel status;
    status.basicRewards.emplace();
    for (int index = 0; index < CookerCount; ++index) {
        ManagementBasicReward& row = status.basicRewards->emplace_back();
        row.unlocked = true, row.claimed = index < cookers;
        row.desserts.push_back({.toolCode = IndexToToolCode(index)});
        status.toolProductQuantities[IndexToToolCode(index)] = stock;
    }
    return status;
}

void Assign(ManagementStatusModel& status, const char* toolCode, const char* productCode) {
    status.activeDesserts.push_back({{.toolCode = toolCode, .productCode = productCode}});
}

}  // namespace

TEST(Desserts, CodesAreReadLeniently) {
    for (const char* code : {"1", "01", " 1 ", "+1"}) EXPECT_EQ(ToolCodeToIndex(code), 0) << code;
    for (const char* code : {"0", "7", "", "a"}) EXPECT_EQ(ToolCodeToIndex(code), -1) << code;
    EXPECT_EQ(TryProductCodeToFoodType("07"), FoodType::StrawberryJuice);
    EXPECT_FALSE(TryProductCodeToFoodType("13"));
    EXPECT_EQ(IndexToProductCode(5), "06");

    // The codes "1" and "01.png" count as the same product. The entry without a picture is passed
    // over, and the first one with a picture wins.
    const DessertShopProductSO icons{
        .productIcons = {{"1", ""}, {"01.png", "first"}, {"1", "second"}, {"00", "zeros"}}};
    for (const char* code : {"01", "1", " 01 ", "1.PNG"}) EXPECT_EQ(icons.GetProductIcon(code), "first") << code;
    for (const char* code : {"0", " ", "2"}) EXPECT_EQ(icons.GetProductIcon(code), "") << code;
}

TEST(Desserts, CoinsAreNotCutTo32Bits) {
    // Five billion does not fit into 32 bits, and 1e300 not even into 64, yet the result must stay
    // positive.
    EXPECT_EQ(WholeCoins(5e9 + 0.7), 5'000'000'000);
    EXPECT_GT(WholeCoins(1e300), 0);
    EXPECT_FALSE(WholeCoins(std::nan("")));
}

TEST(ShopFloor, CustomersWantWhatIsOnTheMenuAndMoreOfItInALargerShop) {
    // The second number is how many different quantities may turn up: 3 / 2 + 1 gives 2 for three
    // cookers, and six are capped at 3.
    for (const auto& [cookers, most] : {std::pair{1, 1u}, {2, 2u}, {3, 2u}, {4, 3u}, {6, 3u}}) {
        ShopFloor floor(1);
        floor.ApplyStatus(StatusWith(cookers));
        floor.SetGameAvailable(true);
        std::set<int> wishes, quantities;
        for (int round = 0; round < 200; ++round) {
            wishes.insert(static_cast<int>(floor.GetCustomer(0)->foodType));
            quantities.insert(floor.GetCustomer(0)->requiredQuantity);
            floor.HandleCustomerLeft(0);
            // The pause after a departure is longer than 4.5 seconds and over by 5.
            floor.Advance(4.5);
            ASSERT_FALSE(floor.GetCustomer(0));
            floor.Advance(0.5);
        }
        EXPECT_EQ(std::ssize(wishes), cookers);
        EXPECT_EQ(*wishes.rbegin(), cookers - 1);
        EXPECT_EQ(quantities.size(), most);
    }
}

TEST(ShopFloor, NobodyComesToAClosedShopOrOneWithoutAMenu) {
    ShopFloor floor(1);
    // Opened while the default menu still stands, so all three places fill before the menu is
    // emptied.
    floor.SetGameAvailable(true);
    floor.ApplyStatus(StatusWith(0));
    EXPECT_EQ(floor.CountActiveCustomers(), 3);  // nobody is sent away either
    floor.HandleCustomerLeft(1);
    // The refill time runs out with an empty menu and is dropped, and the place stays empty.
    floor.Advance(20);
    EXPECT_EQ(floor.CountActiveCustomers(), 2);

    floor.ApplyStatus(StatusWith(6));
    // He comes by the regular spawning, as his place has no refill time any more.
    floor.Advance(5);
    EXPECT_EQ(floor.CountActiveCustomers(), 3);
    floor.HandleCustomerLeft(1);
    floor.SetGameAvailable(false);
    floor.Advance(20);
    EXPECT_EQ(floor.CountActiveCustomers(), 0);
}

TEST(ShopFloor, ACustomerIsServedInPartsAndStaysUntilHeHasWalkedOut) {
    ShopFloor floor(1);
    floor.ApplyStatus(StatusWith(6, 2));
    floor.SpawnTestCustomer(0, FoodType::Cake, 3);
    // Cooker 3 bakes the cake and has 2 of the 3 wanted.
    const Portion first = floor.PortionFor(0);
    EXPECT_EQ(std::pair(first.cooker, first.quantity), std::pair(3, 2));
    floor.Serve(first, 0);
    EXPECT_FALSE(floor.ShouldLeave(0));
    EXPECT_EQ(floor.PortionFor(0).obstacle, Portion::NoStock);

    floor.SetStock(3, 1);
    floor.BeginRun(3);
    // The report of 5 is held back until EndRun. Then 5 are there but only 1 is still wanted.
    floor.SetStock(3, 5);
    EXPECT_EQ(floor.GetStock(3), 1);
    EXPECT_EQ(floor.PortionFor(0).obstacle, Portion::StillProducing);
    floor.EndRun(3);
    EXPECT_EQ(floor.PortionFor(0).quantity, 1);
    floor.Serve(floor.PortionFor(0), 4);
    EXPECT_TRUE(floor.ShouldLeave(0));
    // Four are left in stock, but he wants nothing more.
    EXPECT_NE(floor.PortionFor(0).obstacle, Portion::None);
}

// The server may take its time to say that it is sold.
TEST(ShopFloor, WhatOneHasPaidForIsNotGivenToTheNext) {
    ShopFloor floor(1);
    floor.ApplyStatus(StatusWith(6, 4));
    floor.SpawnTestCustomer(0, FoodType::Juice, 1);
    const Portion paid = floor.PortionFor(0);
    // Nobody else bakes juice, so its customer goes and the next one gets a new guest number. The
    // payment still lowers the stock to 3.
    floor.SwitchCookerFood(0, FoodType::StrawberryJuice);
    ASSERT_FALSE(floor.GetCustomer(0));
    floor.SpawnTestCustomer(0, FoodType::Cake, 1);
    EXPECT_FALSE(floor.Serve(paid, 3));
    EXPECT_EQ(floor.GetStock(0), 3);
    EXPECT_EQ(floor.GetCustomer(0)->satisfiedQuantity, 0);
}

TEST(ShopFloor, AReassignedCookerIsFoundAndItsOldCustomersGo) {
    ShopFloor floor(1);
    floor.SpawnTestCustomer(0, FoodType::Juice, 1);
    floor.SpawnTestCustomer(1, FoodType::Coffee, 1);
    ManagementStatusModel status = StatusWith(2, 4);
    // Code 07 gives cooker 0 a new food, 13 is no food and leaves cooker 1 with coffee, and tool 9
    // is no cooker.
    Assign(status, "01", "07"), Assign(status, "2", "13"), Assign(status, "9", "01");
    floor.ApplyStatus(status);
    EXPECT_EQ(floor.CookerOf(FoodType::StrawberryJuice), 0);
    EXPECT_EQ(floor.GetCookerToolCode(0), "01");
    EXPECT_EQ(floor.GetStock(0), 4);
    EXPECT_FALSE(floor.GetCustomer(0));
    EXPECT_TRUE(floor.GetCustomer(1));

    floor.ApplyStatus({});  // says nothing of cookers
    EXPECT_EQ(floor.AvailableCookerCount(), 2);
}

TEST(ShopFloor, ALateTableBringsNoSoldStockBack) {
    ShopFloor floor(1);
    floor.ApplyStatus(StatusWith(6, 12));
    floor.SetStock(0, 7);
    // Cooker 0 keeps the 7 reported last, cooker 1 is cut from 12 to 10, and the 5 from the UI
    // comes too late to count.
    floor.SetMaxStock(0, 10), floor.SetMaxStock(1, 10), floor.SetMaxStockFromUI(1, 5);
    EXPECT_EQ(floor.GetStock(0), 7);
    EXPECT_EQ(floor.GetStock(1), 10);
}
