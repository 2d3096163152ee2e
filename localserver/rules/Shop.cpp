/*
 * Lists what can be bought and carries out a purchase. Both ways go through OfferOf, which joins a
 * row of ShopOffers with the player's stored purchases and yields the counts that hold for today
 * and this month. Offer then tells why nothing can be bought, or how many are left. Purchase makes
 * its checks before it moves anything, then takes the price, gives the goods, stores the new
 * counts and reads the offer again for its answer. The counts lie in player.purchases under the
 * code of the offer, not of what it gives.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// What can be bought, how often and with what.
namespace localserver {

namespace {

// How often an offer was and still can be bought; a limit of 0 is none.
struct Offer {
    // A reference into the tables, so an Offer must not outlive them. The counts beside it are
    // those of the moment when OfferOf ran and do not follow a later purchase.
    const Row& row;
    int today, thisMonth, total;
    Time cooldown;  // seconds left

    // Has a meaning only for a limit above 0, which the callers check first: with a limit of 5 and
    // 3 bought it gives 2, but with no limit it would give -3.
    int Left(const char* limit, int bought) const { return static_cast<int>(row.Integer(limit)) - bought; }
    // The first reason that applies, or an empty text when at least one can be bought. Neither the
    // player's balance nor the quantity he wants is looked at. A row without IsActive reads as 0
    // and so counts as inactive.
    const char* Blocked() const {
        if (row.Integer("IsActive") == 0) return "inactive";
        if (cooldown > 0) return "cooldown";
        if (row.Integer("DailyLimit") > 0 && Left("DailyLimit", today) <= 0) return "daily_limit";
        if (row.Integer("MonthlyLimit") > 0 && Left("MonthlyLimit", thisMonth) <= 0) return "monthly_limit";
        if (row.Integer("TotalLimit") > 0 && Left("TotalLimit", total) <= 0) return "total_limit";
        return "";
    }
    // Leaves a remaining count out where there is no limit, so that a 0 in the answer means used
    // up.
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

// Brings the stored counts to the present without writing them back: today's holds only if the
// last purchase was today, the month's only if it was in this month. A last purchase at 1000 with
// a Cooldown of 300 leaves 200 seconds at 1100, and 0 from 1300 on.
Offer OfferOf(const Call& call, const Row& row) {
    const auto found = call.player.purchases.find(row.Text("ItemCode"));
    const Purchases bought = found == call.player.purchases.end() ? Purchases() : found->second;
    const Time now = call.world.Now();
    return {row, bought.day == Day(now) ? bought.today : 0,
            bought.month == Day(now).substr(0, 7) ? bought.thisMonth : 0, bought.total,
            std::max<Time>(0, bought.last + row.Integer("Cooldown") - now)};
}

// Offers that are blocked are listed too, with the reason. canPurchase does not say that the
// player can pay: only Purchase compares the price with what he has.
json::value Offers(Call& call) {
    json::array offers;
    for (const Row& row : call.world.tables.Rows("ShopOffers")) {
        const Offer offer = OfferOf(call, row);
        const std::string blocked = offer.Blocked(), currency = row.Text("Currency");
        // A code that ItemData lacks gives an empty name and an ItemID of 0; the offer is listed
        // all the same.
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
    // An unknown code and a quantity outside 1 to 999 get the same refusal.
    if (!row || quantity < 1 || quantity > 999) throw Refusal{"ShopMessages.OFFER_NOT_FOUND"};

    const std::string currency = row.Text("Currency");
    // Any currency other than these two is paid with the item that the row names in PaidWith.
    const std::string paidWith = currency == "coin"          ? item::Coin
                                 : currency == "gold_wealth" ? item::Wealth
                                                             : row.Text("PaidWith");
    const Count cost = row.Integer("Price") * quantity, held = Owned(player, paidWith);
    // Throws, so nothing after a call of it runs. The daily and the monthly limit have messages of
    // their own; the other reasons share one and differ only in the field "reason".
    const auto refuse = [&](const std::string& reason) {
        throw Refusal{
            reason == "daily_limit"     ? "ShopMessages.DAILY_LIMIT"
            : reason == "monthly_limit" ? "ShopMessages.MONTHLY_LIMIT"
                                        : "ShopMessages.PURCHASE_REFUSED",
            {},
            {{"reason", reason}, {"required", cost}, {"hold", held}, {"exchange_item_code", row.Text("PaidWith")}}};
    };
    const Offer before = OfferOf(call, row);
    if (const std::string blocked = before.Blocked(); !blocked.empty()) refuse(blocked);
    // Blocked has only made sure that one can be bought; here the whole quantity must fit. With a
    // DailyLimit of 5 and 3 bought today, 2 pass and 3 are refused: no part of them is sold.
    if (row.Integer("DailyLimit") > 0 && before.Left("DailyLimit", before.today) < quantity) refuse("daily_limit");
    if (row.Integer("MonthlyLimit") > 0 && before.Left("MonthlyLimit", before.thisMonth) < quantity)
        refuse("monthly_limit");
    if (row.Integer("TotalLimit") > 0 && before.Left("TotalLimit", before.total) < quantity) refuse("total_limit");
    if (held < cost) refuse(currency == "item" ? "insufficient_exchange_item" : "insufficient_balance");

    // Payment comes first: Take refuses when there is less, and then nothing has been handed out
    // yet.
    Take(player, paidWith, cost);
    // An empty Gives means that the offer gives the item it is named after. Units is the size of
    // one purchase: with 10 units, a quantity of 3 gives 30, while the limits count 3.
    Give(player, row.Text("Gives").empty() ? code : row.Text("Gives"), row.Integer("Units") * quantity);
    const Time now = call.world.Now();
    // Adds to the counts in `before`, which start at 0 on a new day or in a new month. Adding to
    // the stored ones would carry yesterday's purchases into today's limit.
    player.purchases[code] = {now,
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
    // Read anew, since `before` still has the old counts and knows nothing of the cooldown that
    // this purchase has started.
    const Offer after = OfferOf(call, row);
    after.AddCounts(answer);
    answer["nextAvailableTime"] = after.cooldown > 0 ? Moment(now + after.cooldown) : "";
    return answer;
}

}  // namespace

std::span<const Endpoint> ShopEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/shop/items", "", Offers},
        {"POST", "/shop/purchase", "itemCode s, quantity i", Purchase},
    };
    return table;
}

}  // namespace localserver
