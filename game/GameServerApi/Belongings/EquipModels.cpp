/*
 * Gives access to the equipment levels by slot number, through a table of member pointers in slot
 * order.
 */
#include "GameServerApi/Belongings/EquipModels.h"

namespace ReZazerove {
namespace {

constexpr int32_t EquipmentLevelModel::* Slots[] = {&EquipmentLevelModel::slot1, &EquipmentLevelModel::slot2,
                                                    &EquipmentLevelModel::slot3, &EquipmentLevelModel::slot4,
                                                    &EquipmentLevelModel::slot5, &EquipmentLevelModel::slot6};
bool IsSlot(int32_t slot) {
    return slot >= 1 && slot <= 6;
}

}  // namespace

int32_t EquipmentLevelModel::GetSlotLevel(int32_t slot) const {
    // Slot 1 is at index 0, so the range check must come before the table is read.
    return IsSlot(slot) ? this->*Slots[slot - 1] : 0;
}

void EquipmentLevelModel::SetSlotLevel(int32_t slot, int32_t level) {
    if (!IsSlot(slot)) return;
    this->*Slots[slot - 1] = level;
    // Both sums are rebuilt from the slots instead of adjusted. Levels 3, 0, 2, 0, 0, 0 give a
    // total of 5 and 2 equipped slots.
    totalLevel = equippedSlots = 0;
    for (auto each : Slots) {
        totalLevel += this->*each;
        equippedSlots += this->*each >= 1;
    }
}

}  // namespace ReZazerove
