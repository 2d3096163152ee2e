#include <algorithm>

#include "localserver/rules/Rules.h"

// Where the money goes: the shop, equipment and fashion; and the achievements that pay some of it back.
namespace localserver {

namespace {

constexpr int Slots = 6;

// --- The shop

// How often an offer was and still can be bought; a limit of 0 is none.
struct Offer {
    const Row& row;
    int today, thisMonth, total;
    Time cooldown;  // seconds left

    int Left(const char* limit, int bought) const { return static_cast<int>(row.Integer(limit)) - bought; }
    const char* Blocked() const {
        if (row.Integer("IsActive") == 0) return "inactive";
        if (cooldown > 0) return "cooldown";
        if (row.Integer("DailyLimit") > 0 && Left("DailyLimit", today) <= 0) return "daily_limit";
        if (row.Integer("MonthlyLimit") > 0 && Left("MonthlyLimit", thisMonth) <= 0) return "monthly_limit";
        if (row.Integer("TotalLimit") > 0 && Left("TotalLimit", total) <= 0) return "total_limit";
        return "";
    }
    void AddCounts(json::object& view) const {
        view["dailyPurchasedCount"] = today;
        view["monthlyPurchasedCount"] = thisMonth;
        view["totalPurchasedCount"] = total;
        if (row.Integer("DailyLimit") > 0) view["dailyRemainingCount"] = Left("DailyLimit", today);
        if (row.Integer("MonthlyLimit") > 0) view["monthlyRemainingCount"] = Left("MonthlyLimit", thisMonth);
        if (row.Integer("TotalLimit") > 0) view["totalRemainingCount"] = Left("TotalLimit", total);
        view["cooldownRemainingSeconds"] = cooldown;
    }
};

Offer OfferOf(const Call& call, const Row& row) {
    const auto found = call.player.purchases.find(static_cast<int>(row.Integer("ShopID")));
    const Purchases bought = found == call.player.purchases.end() ? Purchases() : found->second;
    const Time now = call.world.Now();
    return {row, bought.day == Day(now) ? bought.today : 0,
            bought.month == Day(now).substr(0, 7) ? bought.thisMonth : 0, bought.total,
            std::max<Time>(0, bought.last + row.Integer("Cooldown") - now)};
}

json::value Offers(Call& call) {
    json::array offers;
    for (const Row& row : call.world.tables.Rows("ShopOffers")) {
        const Offer offer = OfferOf(call, row);
        const std::string blocked = offer.Blocked(), currency = row.Text("Currency");
        const Row& thing = call.world.tables.Find("ItemData", "ItemCode", row.Text("ItemCode"));
        json::object view = {{"shopId", row.Integer("ShopID")},
                             {"itemId", thing.Integer("ItemID")},
                             {"itemCode", row.Text("ItemCode")},
                             {"rarity", thing.Text("Rarity")},
                             {"shopName", thing.Text("ItemName")},
                             {"price", row.Integer("Price")},
                             {"currencyType", currency},
                             {"currencyCode", currency == "coin"          ? item::Coin
                                              : currency == "gold_wealth" ? item::Wealth
                                                                          : row.Text("PaidWith").c_str()},
                             {"cooldownSeconds", row.Integer("Cooldown")},
                             {"dailyLimit", row.Integer("DailyLimit")},
                             {"monthlyLimit", row.Integer("MonthlyLimit")},
                             {"totalLimit", row.Integer("TotalLimit")},
                             {"sortOrder", row.Integer("ShopID")},
                             {"isHot", row.Integer("IsHot")},
                             {"isActive", row.Integer("IsActive")},
                             {"canPurchase", blocked.empty()},
                             {"blockReason", blocked},
                             {"nextAvailableTime", offer.cooldown > 0 ? Moment(call.world.Now() + offer.cooldown) : ""},
                             {"purchaseGroupCount", row.Integer("Units")},
                             {"payType", currency == "item" ? "item" : "currency"},
                             {"exchangeItemCode", row.Text("PaidWith")}};
        offer.AddCounts(view);
        offers.push_back(std::move(view));
    }
    return offers;
}

json::value Purchase(Call& call) {
    Player& player = call.player;
    const std::string code = call.Text("itemCode");
    const Row& row = call.world.tables.Find("ShopOffers", "ItemCode", code);
    const int quantity = static_cast<int>(call.Integer("quantity"));
    if (row.attributes.empty() || quantity < 1 || quantity > 999) throw Refusal{"ShopMessages.OFFER_NOT_FOUND"};

    const std::string currency = row.Text("Currency");
    const std::string paidWith = currency == "coin"          ? item::Coin
                                 : currency == "gold_wealth" ? item::Wealth
                                                             : row.Text("PaidWith");
    const Count cost = row.Integer("Price") * quantity, held = Owned(player, paidWith);
    const auto refuse = [&](const std::string& reason) {
        throw Refusal{
            "ShopMessages.PURCHASE_REFUSED",
            {},
            {{"reason", reason}, {"required", cost}, {"hold", held}, {"exchange_item_code", row.Text("PaidWith")}}};
    };
    const Offer before = OfferOf(call, row);
    if (const std::string blocked = before.Blocked(); !blocked.empty()) refuse(blocked);
    if (row.Integer("DailyLimit") > 0 && before.Left("DailyLimit", before.today) < quantity) refuse("daily_limit");
    if (row.Integer("MonthlyLimit") > 0 && before.Left("MonthlyLimit", before.thisMonth) < quantity)
        refuse("monthly_limit");
    if (row.Integer("TotalLimit") > 0 && before.Left("TotalLimit", before.total) < quantity) refuse("total_limit");
    if (held < cost) refuse(currency == "item" ? "insufficient_exchange_item" : "insufficient_balance");

    Take(player, paidWith, cost);
    Give(player, row.Text("Gives").empty() ? code : row.Text("Gives"), row.Integer("Units") * quantity);
    const Time now = call.world.Now();
    player.purchases[static_cast<int>(row.Integer("ShopID"))] = {now,
                                                                 Day(now),
                                                                 Day(now).substr(0, 7),
                                                                 before.today + quantity,
                                                                 before.thisMonth + quantity,
                                                                 before.total + quantity};

    json::object answer = {{"playerId", player.id},
                           {"shopId", row.Integer("ShopID")},
                           {"itemId", call.world.tables.Find("ItemData", "ItemCode", code).Integer("ItemID")},
                           {"quantity", quantity},
                           {"itemCode", code},
                           {"currencyType", currency},
                           {"payType", currency == "item" ? "item" : "currency"},
                           {"exchangeItemCode", row.Text("PaidWith")},
                           {"costAmount", cost},
                           {"balanceAfter", Owned(player, paidWith)}};
    const Offer after = OfferOf(call, row);
    after.AddCounts(answer);
    answer["nextAvailableTime"] = after.cooldown > 0 ? Moment(now + after.cooldown) : "";
    return answer;
}

// --- Equipment and fashion, also other players'

const Player& Somebody(const Call& call, Player& stranger) {
    if (!call.Has("playerId")) return call.player;
    for (const Player& player : call.world.state.players)
        if (player.id == call.Integer("playerId")) return player;
    stranger.id = static_cast<int>(call.Integer("playerId"));
    return stranger;
}

json::value Equipment(Call& call) {
    Player stranger;
    return EquipmentView(Somebody(call, stranger));
}

// Type 1 raises by one level, 2 as far as the player can pay.
json::value UpgradeEquipment(Call& call) {
    const Count slot = call.Integer("slot"), type = call.Integer("type");
    if (slot < 1 || slot > Slots || type < 1 || type > 2) throw Refusal{"EquipMessages.SLOT_UNKNOWN"};
    int& level = call.player.equipment[static_cast<int>(slot)];
    const int highest = static_cast<int>(PiecesOf(call.world, call.player, static_cast<int>(slot)).size()) - 1;
    const int before = level;
    while (level < highest && (type == 2 || level == before)) {
        const auto price = Amounts(call.world.tables.Find("EquipUpgradeComsume", "Level", level + 1).Text("Comsume"));
        const bool affordable = std::all_of(price.begin(), price.end(), [&](const Amount& amount) {
            return Owned(call.player, amount.itemCode) >= amount.quantity;
        });
        if (!affordable) break;
        for (const Amount& amount : price) Take(call.player, amount.itemCode, amount.quantity);
        ++level;
    }
    if (before >= highest) throw Refusal{"EquipMessages.HIGHEST_LEVEL"};
    if (level == before) throw Refusal{"CommonMessages.ITEM_QUANTITY_INSUFFICIENT"};
    Happened(call.world, call.player, {.event = "evt.equip.upgraded", .count = level - before});
    return {{"playerId", call.player.id}, {"slot", slot}, {"slotLevel", level}, {"type", type}};
}

json::value Fashion(Call& call) {
    Player stranger;
    return FashionView(call.world, Somebody(call, stranger));
}

bool MayWear(const Player& player, const Row& fashion) {
    return !fashion.attributes.empty() && fashion.Integer("OpenLevel") <= player.worldLevel;
}

json::value ChangeFashion(Call& call) {
    const Count id = call.Integer("fashionId");
    if (id != 0 && !MayWear(call.player, call.world.tables.Find("Fashions", "ID", id)))
        throw Refusal{"FashionMessages.FASHION_LOCKED"};
    call.player.fashion = static_cast<int>(id);
    call.player.wornAt = call.world.Now();
    return {{"playerId", call.player.id}, {"fashionId", id}, {"wornAt", Moment(call.player.wornAt)}};
}

// The box shows what the player's level may wear and is not used up: the rings of honour are for those who keep it.
json::value OpenFashionBox(Call& call) {
    const Player& player = call.player;
    if (Owned(player, item::FashionBox) < 1) throw Refusal{"CommonMessages.ITEM_QUANTITY_INSUFFICIENT"};
    json::array unlocked;
    for (const Row& row : call.world.tables.Rows("Fashions"))
        if (MayWear(player, row)) unlocked.push_back(row.Integer("ID"));
    const std::size_t count = unlocked.size();
    return {{"playerId", player.id},
            {"itemCode", item::FashionBox},
            {"useCount", 0},
            {"remainQuantity", Owned(player, item::FashionBox)},
            {"worldLevel", player.worldLevel},
            {"fashionIds", std::move(unlocked)},
            {"fashionCount", count}};
}

// --- Achievements

Count Reached(const Player& player, const Row& row) {
    const auto found = player.counts.find(row.Text("Event"));
    return found == player.counts.end() ? 0 : found->second;
}

bool Claimed(const Player& player, Count achievement) {
    return std::find(player.achievements.begin(), player.achievements.end(), achievement) != player.achievements.end();
}

json::value Achievements(Call& call) {
    json::array series;
    for (const Row& row : call.world.tables.Rows("game_achievement_templates")) {
        if (row.Integer("Active") == 0) continue;
        const std::string name = row.Text("Series"), part = row.Text("Sub_series");
        auto group = std::find_if(series.begin(), series.end(), [&](const json::value& one) {
            return one.at("series").as_string() == name && one.at("subSeries").as_string() == part;
        });
        if (group == series.end()) {
            series.push_back({{"series", name}, {"subSeries", part}, {"achievements", json::array()}});
            group = series.end() - 1;
        }
        const Count id = row.Integer("Achievement_id"), reached = Reached(call.player, row),
                    needed = row.Integer("Condition_value");
        group->at("achievements")
            .as_array()
            .push_back({{"achievementId", id},
                        {"code", row.Text("Achievement_code")},
                        {"name", row.Text("Achievement_name")},
                        {"series", name},
                        {"subSeries", part},
                        {"tier", row.Integer("Tier")},
                        {"conditionType", row.Text("Condition_type")},
                        {"conditionValue", needed},
                        {"rewardType", row.Text("Reward_type")},
                        {"rewardConfig", json::parse(row.Text("Reward_config"))},
                        {"status", Claimed(call.player, id) ? 2
                                   : reached >= needed      ? 1
                                                            : 0},
                        {"currentProgress", std::min(reached, needed)}});
    }
    return {{"series", std::move(series)}};
}

json::value ClaimAchievement(Call& call) {
    const Count id = call.Integer("achievementId");
    const Row& row = call.world.tables.Find("game_achievement_templates", "Achievement_id", id);
    if (row.attributes.empty()) throw Refusal{"AchievementMessages.ACHIEVEMENT_NOT_FOUND"};
    if (Claimed(call.player, id)) throw Refusal{"AchievementMessages.ALREADY_CLAIMED"};
    if (Reached(call.player, row) < row.Integer("Condition_value")) throw Refusal{"AchievementMessages.NOT_COMPLETED"};
    call.player.achievements.push_back(static_cast<int>(id));
    return {{"achievementId", id},
            {"name", row.Text("Achievement_name")},
            {"rewards", Reward(call.player, ConfiguredRewards(row.Text("Reward_config")))}};
}

constexpr Endpoint Table[] = {
    {"GET", "/shop/items", "", Offers},
    {"POST", "/shop/purchase", "itemCode s, quantity i", Purchase},
    {"GET", "/game/equipment/level", "playerId i?", Equipment},
    {"POST", "/game/equipment/upgrade", "slot i, type i", UpgradeEquipment},
    {"GET", "/game/fashion/current", "playerId i?", Fashion},
    {"POST", "/game/fashion/change", "fashionId i", ChangeFashion},
    {"POST", "/game/fashion/use_unlock_item", "", OpenFashionBox},
    {"GET", "/game/achievement/list", "", Achievements},
    {"POST", "/game/achievement/claim", "achievementId i", ClaimAchievement},
};

}  // namespace

std::span<const Endpoint> ShopEndpoints() {
    return Table;
}

json::object EquipmentView(const Player& player) {
    json::object view = {{"playerId", player.id}};
    int total = 0, worn = 0;
    for (int slot = 1; slot <= Slots; ++slot) {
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

json::object FashionView(const World& world, const Player& player) {
    return {{"playerId", player.id},
            {"fashionId", player.fashion},
            {"fashionName", world.tables.Find("Fashions", "ID", player.fashion).Text("Name")},
            {"wornAt", player.wornAt > 0 ? Moment(player.wornAt) : ""}};
}

}  // namespace localserver
