/*
 * Shows the slot levels of a player and raises them for items. Levels sit in a map from slot to
 * level, where a missing slot means level 0. Viewing may concern another player, but an upgrade
 * touches only the caller's own.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// Six slots that are raised level by level.
namespace localserver {

namespace {

constexpr int Slots = 6;

json::value Equipment(Call& call) {
    // Lives here because Somebody may return a reference to it.
    Player stranger;
    return EquipmentView(Somebody(call, stranger));
}

// Type 1 raises by one level, 2 as far as the player can pay.
json::value UpgradeEquipment(Call& call) {
    const Count slot = call.Integer("slot"), type = call.Integer("type");
    if (slot < 1 || slot > Slots || type < 1 || type > 2) throw Refusal{"EquipMessages.SLOT_UNKNOWN"};
    int& level = call.player.equipment[static_cast<int>(slot)];
    // Levels start at 0, so 11 pieces make 10 the highest.
    const int highest = static_cast<int>(PiecesOf(call.world, call.player, static_cast<int>(slot)).size()) - 1;
    const int before = level;
    // Type 1 stops once the level has moved; type 2 goes on until the top or an unaffordable
    // price.
    while (level < highest && (type == 2 || level == before)) {
        const auto price = call.world.tables.Find("EquipUpgradeComsume", "Level", level + 1).Amounts("Comsume");
        // The full price is checked before anything is taken, so no level is left half paid.
        const bool affordable = std::all_of(price.begin(), price.end(), [&](const Amount& amount) {
            return Owned(call.player, amount.itemCode) >= amount.quantity;
        });
        if (!affordable) break;
        for (const Amount& amount : price) Take(call.player, amount.itemCode, amount.quantity);
        ++level;
    }
    // Both refusals mean that no level was raised and nothing was paid. A type 2 upgrade that runs
    // out after two levels still succeeds.
    if (before >= highest) throw Refusal{"EquipMessages.HIGHEST_LEVEL"};
    if (level == before) throw Refusal{"CommonMessages.ITEM_QUANTITY_INSUFFICIENT"};
    Happened(call.world, call.player, {.event = "evt.equip.upgraded", .count = level - before});
    return {{"playerId", call.player.id}, {"slot", slot}, {"slotLevel", level}, {"type", type}};
}

}  // namespace

std::span<const Endpoint> EquipmentEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/equipment/level", "playerId i?", Equipment},
        {"POST", "/game/equipment/upgrade", "slot i, type i", UpgradeEquipment},
    };
    return table;
}

const Player& Somebody(const Call& call, Player& stranger) {
    if (!call.Has("playerId")) return call.player;
    for (const Player& player : call.world.state.players)
        if (player.id == call.Integer("playerId")) return player;
    // An unknown id is not refused: the blank player takes it on and shows as level 0 throughout.
    stranger.id = static_cast<int>(call.Integer("playerId"));
    return stranger;
}

json::object EquipmentView(const Player& player) {
    json::object view = {{"playerId", player.id}};
    int total = 0, worn = 0;
    for (int slot = 1; slot <= Slots; ++slot) {
        // Levels 3 and 5 with the other slots missing give a total of 8 and 2 equipped slots.
        const auto found = player.equipment.find(slot);
        const int level = found == player.equipment.end() ? 0 : found->second;
        view["slot" + std::to_string(slot)] = level;
        total += level;
        worn += level > 0;
    }
    view["totalLevel"] = total;
    view["equippedSlots"] = worn;
    return view;
}

}  // namespace localserver
