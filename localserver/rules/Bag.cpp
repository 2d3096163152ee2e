/*
 * Keeps what a player owns as quantities by item code: bag holds what he has now, received what he
 * has been given in all, which Take never lowers. Give, Take, Owned and Received pass codes
 * through InBag, so callers may use a currency's word or its item code. UseConsumable applies an
 * item's effect first and then takes away as many as were really used. Reward gives amounts and
 * returns the same list for the answer.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// What a player owns, and what his things do when he uses them.
namespace localserver {

namespace {

constexpr Time LeastLifeGained = 60 * 60;  // a capsule is not spent on less
constexpr const char* GiftEffect = "103";  // by which the game knows a gift

// Rewards name the currencies by words.
std::string InBag(const std::string& itemCode) {
    if (itemCode == "coin") return item::Coin;
    if (itemCode == "gold_wealth") return item::Wealth;
    return itemCode;
}

std::string InRewards(const std::string& itemCode) {
    if (itemCode == item::Coin) return "coin";
    if (itemCode == item::Wealth) return "gold_wealth";
    return itemCode;
}

const Row& Describe(const World& world, const std::string& itemCode) {
    return world.tables.Find("ItemData", "ItemCode", itemCode);
}

json::object Effect(const Row& row, Count giftValue) {
    // A gift raises all three feelings by the same value; anything else is described by its
    // seconds.
    if (giftValue > 0) return {{"affection", giftValue}, {"trust", giftValue}, {"intimacy", giftValue}};
    return {{"seconds", row.Integer("EffectValue")}};
}

json::value Inventory(Call& call) {
    json::array items;
    for (const auto& [code, quantity] : call.player.bag) {
        // Take leaves an entry at 0 behind, so used-up things have to be skipped here.
        if (quantity == 0 || code == item::Coin || code == item::Wealth) continue;  // those two lie in the profile
        const Row& row = Describe(call.world, code);
        if (!row) continue;  // the table no longer has it; he keeps it, in case that it comes back
        const Count giftValue = GiftValue(call.world, call.player, row);
        items.push_back({{"itemId", row.Integer("ItemID")},
                         {"itemCode", code},
                         {"itemName", row.Text("ItemName")},
                         {"itemType", row.Integer("ItemType")},
                         {"description", row.Text("About")},
                         {"effectType", giftValue > 0 ? GiftEffect : row.Text("EffectType")},
                         {"effectValue", Effect(row, giftValue)},
                         {"quantity", quantity},
                         {"iconUrl", ""}});
    }
    return items;
}

// Of the capsules offered, only as many are used as it takes to fill the life; returns how many. The first one ends the
// tutorial: from then on life runs.
Count UseCapsules(Call& call, Time each, Count offered) {
    Player& player = call.player;
    // Life that has already run out is counted from now, so the time spent dead does not eat into
    // the capsule.
    const Time now = call.world.Now(), from = std::max(player.lifeExpiresAt, now);
    const Time missing = now + LongestLife(call.world, player) - from;
    // Before the tutorial is completed the check is passed over, so that the first capsule works
    // even on a full life.
    if (missing < LeastLifeGained && player.tutorialCompleted == 1) throw Refusal{"AssetMessages.LIFE_FULL"};
    // Another capsule is used only if it still brings an hour. With 14 hours missing and 6 hours
    // each, (50400 - 3600) / 21600 + 1 is 3, the third adding the last 2 hours; with 12.5 missing
    // it is 2. The caller must offer at least 1, since clamp needs its upper bound not below its
    // lower.
    const Count count = std::clamp<Count>((missing - LeastLifeGained) / each + 1, 1, offered);
    player.lifeExpiresAt = from + std::min(each * count, missing);
    player.dead = false;
    player.tutorialCompleted = 1;
    Happened(call.world, player, {.event = "evt.capsule.used", .count = count});
    return count;
}

json::value UseConsumable(Call& call) {
    Player& player = call.player;
    std::string code = call.Text("itemCode");
    // Leading zeros lost on the way are put back up to five characters: "1001" becomes "01001".
    code.insert(0, code.size() < 5 ? 5 - code.size() : 0, '0');  // the game may send it as a number
    Count count = call.Integer("useCount");
    const Row& row = Describe(call.world, code);
    if (count < 1) throw Refusal{"AssetMessages.INVENTORY_ITEM_UNAVAILABLE"};
    // Asked before any effect is applied, because Take comes last and its refusal would be too
    // late.
    if (Owned(player, code) < count) throw Refusal{"CommonMessages.ITEM_QUANTITY_INSUFFICIENT"};
    const Time now = call.world.Now(), each = row.Integer("EffectValue");
    json::object effects = {{"effect", row.Text("EffectType")}};

    if (row.Text("EffectType") == "life" && each > 0) {
        // From here on the count is what was used; the remaining capsules stay in the bag.
        count = UseCapsules(call, each, count);
    } else if (row.Text("EffectType") == "unlimited_energy") {
        // Adds to time still running, or starts from now: with 10 minutes left, two items of 1800
        // seconds make it 70 minutes.
        player.energy.unlimitedUntil = std::max(player.energy.unlimitedUntil, now) + each * count;
        effects["unlimitedUntil"] = Moment(player.energy.unlimitedUntil);
    } else {
        throw Refusal{"AssetMessages.ITEM_NOT_USABLE"};
    }
    // This is the full time of the items used. For life the gain may be smaller, as UseCapsules
    // stops at the longest life; lifeRemainingSeconds shows the real state.
    effects["seconds"] = each * count;
    Take(player, code, count);
    return {{"playerId", player.id},
            {"itemId", row.Integer("ItemID")},
            {"itemCode", code},
            {"usedCount", count},
            {"remainQuantity", Owned(player, code)},
            {"lifeExpireAt", Moment(player.lifeExpiresAt)},
            {"lifeRemainingSeconds", std::max<Time>(0, player.lifeExpiresAt - now)},
            {"energy", player.energy.value},
            {"energyMax", FullEnergy(call.world, player)},
            {"effects", std::move(effects)}};
}

}  // namespace

std::span<const Endpoint> BagEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/item/get_inventory", "", Inventory},
        {"POST", "/item/use_consumable_item", "itemCode s, useCount i, clientEventId s?", UseConsumable},
    };
    return table;
}

Count Owned(const Player& player, const std::string& itemCode) {
    const auto found = player.bag.find(InBag(itemCode));
    return found == player.bag.end() ? 0 : found->second;
}

Count Received(const Player& player, const std::string& itemCode) {
    const auto found = player.received.find(InBag(itemCode));
    return found == player.received.end() ? 0 : found->second;
}

void Give(Player& player, const std::string& itemCode, Count quantity) {
    player.received[InBag(itemCode)] += quantity;
    // This code is counted as received but does not go into the bag here; GiveD takes over.
    if (itemCode == item::D) return GiveD(player, quantity);
    player.bag[InBag(itemCode)] += quantity;
}

void Take(Player& player, const std::string& itemCode, Count quantity) {
    // A negative quantity would add to the bag below, so it is refused like one that is too large.
    if (quantity < 0 || Owned(player, itemCode) < quantity) throw Refusal{"CommonMessages.ITEM_QUANTITY_INSUFFICIENT"};
    player.bag[InBag(itemCode)] -= quantity;
}

json::array AsRewards(const std::vector<Amount>& amounts) {
    json::array rewards;
    for (const Amount& amount : amounts) {
        // Through InBag and back, so that either spelling of a currency ends as its word.
        const std::string code = InRewards(InBag(amount.itemCode));
        rewards.push_back({{"itemCode", code},
                           {"quantity", amount.quantity},
                           {"rewardKind", code == "coin" || code == "gold_wealth" ? "currency" : "item"},
                           {"delivery", "direct"}});
    }
    return rewards;
}

json::array Reward(Player& player, const std::vector<Amount>& amounts) {
    for (const Amount& amount : amounts) Give(player, amount.itemCode, amount.quantity);
    return AsRewards(amounts);
}

Time LongestLife(const World& world, const Player& player) {
    // In seconds: 30 bonus minutes make 86400 + 1800 = 88200.
    return 24 * 3600 + BonusesOf(world, player).lifeMinutes * 60;
}

Count GiftValue(const World& world, const Player& player, const Row& item) {
    if (item.Integer("ItemType") != 2) return 0;
    // An EffectValue of 20 with a giftPercent of 15 gives 23.
    return Raised(item.Integer("EffectValue"), BonusesOf(world, player).giftPercent);
}

}  // namespace localserver
