/*
 * Lists all the characters of the Friends table with what the player has of them, and lets shards
 * buy one of them. Both endpoints use Known to tell who is already won and DownlineCount to
 * measure the unlock condition, so the catalogue's conditionMet agrees with what the purchase
 * demands. A purchase picks a row, checks it, takes the shards, creates the relation and then
 * reports the event.
 */
#include <algorithm>

#include "localserver/rules/Friends.h"

// The catalogue of everybody in town, and those who are won with shards.
namespace localserver {

namespace {

// A row without a condition gives an empty object. Its ConditionValue is still compared by the
// callers, which read that column themselves.
json::object ConditionOf(const Row& row) {
    if (row.Text("Condition").empty()) return {};
    return {{"field", row.Text("Condition")}, {"value", row.Integer("ConditionValue")}};
}

json::value Catalog(Call& call) {
    json::array items;
    Count unlocked = 0;
    for (const Row& row : call.world.tables.Rows("Friends")) {
        const Relation* relation = Known(call.player, row);
        // The current value is the number of downlines, whatever field the condition names.
        // Reaching the number is enough: 3 downlines meet a requirement of 3.
        const Count required = row.Integer("ConditionValue"), current = DownlineCount(call.player);
        // Stays null for somebody the player does not know yet, and is filled from the relation
        // otherwise.
        json::value snapshot = nullptr;
        if (relation)
            snapshot = {{"relationId", relation->id},
                        {"status", relation->status},
                        {"starLevel", relation->starLevel},
                        {"level", relation->starLevel}};
        unlocked += relation != nullptr;
        items.push_back({{"friendId", row.Integer("FriendID")},
                         {"friendCode", row.Text("FriendCode")},
                         {"friendName", row.Text("FriendName")},
                         {"friendAvatar", ""},
                         {"rarity", row.Text("Rarity")},
                         {"category", row.Text("Category")},
                         {"sceneCode", row.Text("SceneCode")},
                         {"isNew", 0},
                         {"iq", row.Integer("IQ")},
                         {"eq", row.Integer("EQ")},
                         {"aq", row.Integer("AQ")},
                         {"baseAffection", 0},
                         {"baseTrust", 0},
                         {"baseIntimacy", 0},
                         {"affectionGain", 0},
                         {"trustGain", 0},
                         {"intimacyGain", 0},
                         {"fragmentRequiredQuantity", row.Integer("Fragments")},
                         {"skillBonus", nullptr},
                         {"unlockCondition", ConditionOf(row)},
                         {"rawUnlockCondition", ConditionOf(row)},
                         {"stackable", false},
                         {"stackedUnlockedCount", relation ? 1 : 0},
                         {"baseRequiredValue", required},
                         {"consumedValue", 0},
                         {"requiredValue", required},
                         {"currentValue", current},
                         {"conditionMet", current >= required},
                         {"isUnlocked", relation != nullptr},
                         {"relationSnapshot", std::move(snapshot)}});
    }
    // Read before the items are moved into the answer.
    const std::size_t total = items.size();
    return {{"items", std::move(items)}, {"total", total}, {"unlockedCount", unlocked}};
}

// Chooses one character whom the player does not know yet and trades shards for the relation. The
// answer gives its ids as text, while the catalogue gives them as numbers.
json::value UnlockByShards(Call& call) {
    if (call.Text("itemCode") != item::Shard) throw Refusal{"AssetMessages.ITEM_NOT_USABLE"};
    const Count downlines = DownlineCount(call.player);
    const Row* wanted = nullptr;
    for (const Row& row : call.world.tables.Rows("Friends")) {
        // With a friendId just that character is meant, even one that has no price in shards.
        // Without it, whoever costs shards qualifies.
        const bool asked =
            call.Has("friendId") ? row.Integer("FriendID") == call.Integer("friendId") : row.Integer("Fragments") > 0;
        // The first match in the order of the table stays. If the first two characters with a
        // price are already known, the third is chosen.
        if (asked && !wanted && !Known(call.player, row)) wanted = &row;
    }
    // One refusal covers an unknown id, somebody already won and a character with no price in
    // shards. The null test has to come first, because the price is read through the pointer.
    if (!wanted || wanted->Integer("Fragments") == 0) throw Refusal{"FriendMessages.ALREADY_UNLOCKED"};
    if (downlines < wanted->Integer("ConditionValue"))
        throw Refusal{"FriendMessages.UNLOCK_CONDITION_NOT_MET",
                      {},
                      {{"friendId", wanted->Integer("FriendID")},
                       {"field", wanted->Text("Condition")},
                       {"requiredValue", wanted->Integer("ConditionValue")},
                       {"currentValue", downlines},
                       {"consumedValue", 0},
                       {"stackedUnlockedCount", 0},
                       {"unlockCondition", ConditionOf(*wanted)}}};
    // The shards go after both refusals, so neither of them costs the player anything.
    Take(call.player, item::Shard, wanted->Integer("Fragments"));
    // The search passed over everybody known, so Befriend adds a new relation here instead of
    // returning an old one.
    const Relation& relation = Befriend(call.world, call.player, wanted->Text("FriendCode"));
    Happened(call.world, call.player, {.event = "evt.friend.made", .friendCode = relation.friendCode});
    return {{"relationId", std::to_string(relation.id)},
            {"friendId", wanted->Text("FriendID")},
            {"friendCode", relation.friendCode},
            {"friendName", wanted->Text("FriendName")},
            {"friendRarity", wanted->Text("Rarity")}};
}

}  // namespace

std::span<const Endpoint> FriendCatalogEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/friend/catalog", "", Catalog},
        {"POST", "/game/friend/unlock-by-fragment", "itemCode s, friendId i?", UnlockByShards},
    };
    return table;
}

}  // namespace localserver
