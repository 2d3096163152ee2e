/*
 * Translates between the shop's indices and the codes of the server and the icon tables, and cuts
 * balances to whole coins. Nothing here keeps state, and unusable input yields -1, none or an
 * empty text.
 */
#include "DessertShop/Rules/Desserts.h"

#include <cmath>

#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace DessertShop {

REGISTER_DATA(DessertShopProductSO)

namespace {

int IndexBelow(int count, std::string_view code) {
    // Text that is no number becomes 0 and fails the range check like any other stranger: of 6,
    // "6" gives 5, while "7" and "" give -1.
    const int32_t number = ParseInt(code).value_or(0);
    return number >= 1 && number <= count ? number - 1 : -1;
}

}  // namespace

std::string DessertShopCookerMapping::IndexToToolCode(int cookerIndex) {
    return std::to_string(cookerIndex + 1);
}

std::string DessertShopCookerMapping::FoodTypeToProductCode(FoodType food) {
    return FormatNumber(static_cast<int>(food) + 1, "00");
}

int DessertShopCookerMapping::ToolCodeToIndex(std::string_view toolCode) {
    return IndexBelow(CookerCount, toolCode);
}

std::optional<FoodType> DessertShopCookerMapping::TryProductCodeToFoodType(std::string_view productCode) {
    const int index = IndexBelow(FoodTypeCount, productCode);
    return index < 0 ? std::nullopt : std::optional(static_cast<FoodType>(index));
}

std::optional<int64_t> WholeCoins(double balance) {
    // Just below the largest int64_t, about 9.22e18, beyond which the cast would be undefined.
    // Fractions are cut off: 2.9 gives 2.
    constexpr double Most = 9e18;
    if (!std::isfinite(balance)) return std::nullopt;
    return static_cast<int64_t>(std::clamp(balance, -Most, Most));
}

std::string DessertShopProductSO::Normalize(std::string_view code) {
    std::string key(Trim(code));
    // A leading dot is no extension, so ".png" stays whole.
    if (const size_t stop = key.rfind('.'); stop != key.npos && stop > 0) key.resize(stop);
    for (char& letter : key)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    // Zeros go from pure numbers alone: "01.PNG" becomes "1", "a01" stays, and "00" stays for want
    // of another digit.
    const size_t zeros = key.find_first_not_of('0');
    const bool isAllDigits = key.find_first_not_of("0123456789") == key.npos;
    return isAllDigits && zeros != key.npos ? key.substr(zeros) : key;
}

std::string DessertShopProductSO::Find(const std::vector<IconEntry>& entries, std::string_view code) {
    const std::string key = Normalize(code);
    for (const IconEntry& entry : entries)
        if (entry.IsValid() && Normalize(entry.code) == key) return entry.icon;
    return {};
}

}  // namespace DessertShop
