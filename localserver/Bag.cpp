/*
 * Answers the game's requests about items and energy, and holds the bag functions that the
 * dispatch rules use as well. Owned, Give and Take turn the reward words for currencies into bag
 * codes first, so callers may use either spelling. Energy is stored as a value together with the
 * moment from which the next point is reckoned. RecoverEnergy moves both forward, while EnergyView
 * just reports what is stored.
 */
#include <algorithm>

#include "localserver/Rules.h"

// What a player owns, what his things do when he uses them, and the energy that games cost.
namespace localserver {

namespace {

constexpr Time EnergyComesBackEvery = 5 * 60;
constexpr int VideosADay = 5;
constexpr Count VideoEnergy = 10;

// Rewards name the currencies by words.
std::string InBag(const std::string& itemCode) {
    // Other codes pass unchanged, a currency's bag code among them, so translating twice gives the
    // same result.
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

json::object Effect(const Row& row) {
    const Count value = row.Integer("EffectValue");
    if (row.Text("EffectType") == "metric") return {{"affection", value}, {"trust", value}, {"intimacy", value}};
    return {{"seconds", value}};
}

json::value Inventory(Call& call) {
    json::array items;
    for (const auto& [code, quantity] : call.player.bag) {
        // Take leaves an entry at 0 when the last one is gone, so such entries are skipped.
        if (quantity == 0 || code == item::Coin || code == item::Wealth) continue;  // those two lie in the profile
        const Row& row = Describe(call.world, code);
        items.push_back({{"itemId", row.Integer("ItemID")},
                         {"itemCode", code},
                         {"itemName", row.Text("ItemName")},
                         {"itemType", row.Integer("ItemType")},
                         {"description", row.Text("About")},
                         {"effectType", row.Text("EffectType")},
                         {"effectValue", Effect(row)},
                         {"quantity", quantity},
                         {"iconUrl", ""}});
    }
    return items;
}

json::value UseConsumable(Call& call) {
    Player& player = call.player;
    std::string code = call.Text("itemCode");
    // Pads to five places, since a number loses its leading zeros: 2101 becomes 02101.
    code.insert(0, code.size() < 5 ? 5 - code.size() : 0, '0');  // the game may send it as a number
    const Count count = call.Integer("useCount");
    const Row& row = Describe(call.world, code);
    if (count < 1) throw Refusal{"AssetMessages.INVENTORY_ITEM_UNAVAILABLE"};
    const Time now = call.world.Now(), seconds = row.Integer("EffectValue") * count;
    json::object effects = {{"effect", row.Text("EffectType")}, {"seconds", seconds}};

    if (row.Text("EffectType") == "life") {
        // The new time runs from the later of now and the old end, so a life that ran out an hour
        // ago still gains the full time. The sum is cut at LongestLife from now.
        player.lifeExpiresAt = std::min(std::max(player.lifeExpiresAt, now) + seconds, now + LongestLife);
        player.dead = false;
        Happened(call.world, player, {.event = "evt.capsule.used", .count = count});
    } else if (row.Text("EffectType") == "unlimited_energy") {
        // Adds up the same way but without a limit: with 20 minutes left, 30 more give 50.
        player.energy.unlimitedUntil = std::max(player.energy.unlimitedUntil, now) + seconds;
        effects["unlimitedUntil"] = Moment(player.energy.unlimitedUntil);
    } else {
        throw Refusal{"AssetMessages.ITEM_NOT_USABLE"};
    }
    Take(player, code, count);
    return {{"playerId", player.id},
            {"itemId", row.Integer("ItemID")},
            {"itemCode", code},
            {"usedCount", count},
            {"remainQuantity", Owned(player, code)},
            {"lifeExpireAt", Moment(player.lifeExpiresAt)},
            {"lifeRemainingSeconds", std::max<Time>(0, player.lifeExpiresAt - now)},
            {"energy", player.energy.value},
            {"energyMax", FullEnergy},
            {"effects", std::move(effects)}};
}

// Videos start again at the town's midnight.
int VideosToday(const World& world, const Energy& energy) {
    // The stored count belongs to videoDay. On another day it reads as 0 without being cleared,
    // and CompleteVideo then writes count and day together.
    return energy.videoDay == Day(world.Now()) ? energy.videos : 0;
}

json::value EnergyView(Call& call) {
    const Energy& energy = call.player.energy;
    const Time now = call.world.Now();
    const int videos = VideosToday(call.world, energy);
    // The next midnight at UTC+8: shift, round down to the day, add a day, shift back. From 100000
    // this goes over 128800, 86400 and 172800 to 144000. At midnight itself the following one
    // comes out.
    const Time midnight = (now + 8 * 3600) / 86400 * 86400 + 86400 - 8 * 3600;
    return {{"energy", energy.value},
            {"naturalRecoveryLimit", FullEnergy},
            {"recoveryIntervalSeconds", EnergyComesBackEvery},
            {"nextRecoveryAt", energy.value < FullEnergy ? Moment(energy.since + EnergyComesBackEvery) : ""},
            {"unlimitedActive", energy.unlimitedUntil > now},
            {"unlimitedUntil", energy.unlimitedUntil > now ? Moment(energy.unlimitedUntil) : ""},
            {"unlimitedTicketCount", Owned(call.player, item::UnlimitedEnergy)},
            {"videoRewardLimit", VideosADay},
            {"videoRewardCount", videos},
            {"videoRewardRemaining", VideosADay - videos},
            {"videoRewardResetAt", Moment(midnight)},
            {"canClaimVideoReward", videos < VideosADay && energy.value < FullEnergy},
            {"serverTime", Moment(now)}};
}

json::value CompleteVideo(Call& call) {
    Energy& energy = call.player.energy;
    const Time now = call.world.Now();
    if (!call.Flag("completed")) throw Refusal{"EnergyMessages.VIDEO_INCOMPLETE"};
    const int videos = VideosToday(call.world, energy);
    const char* outcome = "GRANTED";
    // The later check wins, so a full player who has also used up his videos hears of the daily
    // limit. Both are outcomes in the answer, whereas an unfinished video is thrown as a refusal.
    if (energy.value >= FullEnergy) outcome = "REJECTED_FULL";
    if (videos >= VideosADay) outcome = "REJECTED_DAILY_LIMIT";
    const bool granted = std::string_view(outcome) == "GRANTED";
    if (granted) {
        // This may go past FullEnergy: from one point below, it ends nine above. RecoverEnergy
        // leaves such a surplus alone.
        energy.value += VideoEnergy;
        energy.videos = videos + 1;
        energy.videoDay = Day(now);
    }
    return {{"clientEventId", call.Text("clientEventId")},
            {"outcome", outcome},
            {"rewardedEnergy", granted ? VideoEnergy : 0},
            {"rewardDate", Day(now)},
            {"processedAt", Moment(now)}};
}

constexpr Endpoint Table[] = {
    {"GET", "/item/get_inventory", "", Inventory},
    {"POST", "/item/use_consumable_item", "itemCode s, useCount i, clientEventId s?", UseConsumable},
    {"GET", "/game/energy/status", "", EnergyView},
    {"POST", "/game/energy/settle", "clientEventId s", EnergyView},
    {"POST", "/game/energy/video/complete", "clientEventId s, completed b, videoId s?", CompleteVideo},
};

}  // namespace

std::span<const Endpoint> BagEndpoints() {
    return Table;
}

Count Owned(const Player& player, const std::string& itemCode) {
    const auto found = player.bag.find(InBag(itemCode));
    return found == player.bag.end() ? 0 : found->second;
}

void Give(Player& player, const std::string& itemCode, Count quantity) {
    player.bag[InBag(itemCode)] += quantity;
}

// Checks before it subtracts, so a refused call leaves the bag as it was. A negative quantity is
// refused because subtracting it would add things.
void Take(Player& player, const std::string& itemCode, Count quantity) {
    if (quantity < 0 || Owned(player, itemCode) < quantity) throw Refusal{"CommonMessages.ITEM_QUANTITY_INSUFFICIENT"};
    player.bag[InBag(itemCode)] -= quantity;
}

// Expects a text such as {"rewards": [{"itemCode": "coin", "quantity": 50}]} and throws when it is
// broken or lacks a key. Codes come back as written, since Give and AsRewards translate them.
std::vector<Amount> ConfiguredRewards(const std::string& config) {
    const json::value parsed = json::parse(config);
    std::vector<Amount> rewards;
    for (const json::value& reward : parsed.at("rewards").as_array())
        rewards.push_back({std::string(reward.at("itemCode").as_string()), reward.at("quantity").as_int64()});
    return rewards;
}

json::array AsRewards(const std::vector<Amount>& amounts) {
    json::array rewards;
    for (const Amount& amount : amounts) {
        // Into the bag's code and back, so that both spellings of a currency come out as its word,
        // by which the kind below is told.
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

void RecoverEnergy(Energy& energy, Time now) {
    // At full energy the start moves along with each call. Otherwise the time spent full would
    // count as waiting, and energy would come back at once after it was used. A start that lies in
    // the future is set to now as well.
    if (energy.value >= FullEnergy || now < energy.since) {
        energy.since = now;
        return;
    }
    const Count points = (now - energy.since) / EnergyComesBackEvery;
    energy.value = std::min(FullEnergy, energy.value + points);
    // Keeps the unused part of an interval: 720 seconds give 2 points and move the start by 600,
    // so 120 seconds already count towards the next point. Setting it to now would lose them.
    energy.since = energy.value == FullEnergy ? now : energy.since + points * EnergyComesBackEvery;
}

}  // namespace localserver
