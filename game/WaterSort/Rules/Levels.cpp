/*
 * Brings level settings into usable ranges and finds the settings that belong to a level number.
 * Normalizing works on a copy and leaves the original as it was.
 */
#include "WaterSort/Rules/Levels.h"

#include "core/reflection/DataClass.h"

namespace WaterSort {

REGISTER_DATA(WaterSortLevelConfigSO)

Color DefaultPalette::GetColor(int index) {
    constexpr Color Colors[] = {Color::Hex(0xE84747), Color::Hex(0x3BA3F2), Color::Hex(0x47C261), Color::Hex(0xF7C43D),
                                Color::Hex(0xBD6EF5), Color::Hex(0xFA8238), Color::Hex(0x40C9C4), Color::Hex(0xF261AB)};
    // The remainder is taken before abs, so even the lowest int stays in range: 9 gives 1 and -3
    // gives 3.
    return Colors[std::abs(index % static_cast<int>(std::size(Colors)))];
}

WaterSortLevelConfig WaterSortLevelConfig::CloneNormalized() const {
    WaterSortLevelConfig clone = *this;
    clone.totalBottleCount = TotalBottleCount();
    clone.filledBottleCount = std::clamp(filledBottleCount, 1, TotalBottleCount());
    clone.emptyBottleCount = std::max(emptyBottleCount, 0);
    clone.bottleCapacity = std::max(bottleCapacity, 2);
    clone.drinkTypeCount = std::max(drinkTypeCount, 1);
    clone.hiddenBottleCount = std::clamp(hiddenBottleCount, 0, TotalBottleCount());
    clone.deadlockRetryLimit = std::max(deadlockRetryLimit, 1);
    clone.drinkDefinitions.resize(static_cast<size_t>(clone.drinkTypeCount));
    for (int index = 0; DrinkDefinition & drink : clone.drinkDefinitions) {
        // The size compared is that of the original list, so only drinks added by the resize get a
        // palette colour. Ids are then set by position from 1, whatever they were, to match the
        // units the generator deals.
        if (index >= std::ssize(drinkDefinitions)) drink.displayColor = DefaultPalette::GetColor(index);
        drink.id = ++index;
    }
    return clone;
}

const WaterSortLevelEntry* WaterSortLevelConfigSO::GetLevelConfigByLevel(int32_t level) const {
    const WaterSortLevelEntry *exact = nullptr, *highest = nullptr;
    for (const WaterSortLevelEntry& entry : levelConfigs) {
        // Among entries with the same level the last one wins. A level without an entry gets the
        // highest one, and an empty list gives null.
        if (entry.level == level) exact = &entry;
        if (!highest || entry.level > highest->level) highest = &entry;
    }
    return exact ? exact : highest;
}

}  // namespace WaterSort
