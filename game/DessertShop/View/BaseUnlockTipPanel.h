#pragma once
#include <string>

namespace DessertShop {

// What the panel of the same name presents: a dessert that the shop may bake from now on.
struct UnlockTipData {
    std::string name, icon;
    double price = 0, revenue = 0;  // of a portion; percent
};

}  // namespace DessertShop
