/*
 * Serves the requests of the activity: its status, the ways to earn draw tickets, and the draw
 * that spends them. What can be won comes from the world's tables, while progress lives in the
 * player's draws: counters of the day, the day of the last free ticket, a pity count per pool and
 * the latest records. Whatever reads or raises the daily counters goes through Today first, since
 * that is where a new day clears them. A draw takes its tickets, picks prizes one by one by
 * weight, hands them over and records them.
 */
#include <algorithm>

#include "localserver/rules/Friends.h"

// The Gate of Opportunity: tickets come free, for videos and for adverts, and buy draws from weighted pools. Whoever
// draws often enough without a special prize gets one for certain.
namespace localserver {

namespace {

// This is the quantity of one claim, not the number of claims: the stored day allows one claim a
// day whatever stands here.
constexpr int FreeTicketsADay = 1;
// The 2nd, 4th, 6th, 8th and 10th views of a day each bring a ticket, five in all.
constexpr int ViewsADay = 10, ViewsPerTicket = 2;
constexpr int AdvertsADay = 10, AdvertsPerTicket = 1;
constexpr std::size_t RecordsKept = 200;

// Also serves as a check: some handlers drop the row and call this only so that an unknown code is
// refused before they change anything.
const Row& ActivityOf(const Call& call) {
    const auto& rows = call.world.tables.Rows("Activities");
    for (const Row& row : rows)
        if (row.Text("Code") == call.Text("activityCode")) return row;
    throw Refusal{"ActivityMessages.ACTIVITY_NOT_FOUND"};
}

// Nothing runs at midnight; the first call on another day finds the stored day different and
// clears both counters. Pity counts and records are left alone, so they carry over from day to
// day.
Draws& Today(Call& call) {
    Draws& draws = call.player.draws;
    const std::string today = Day(call.world.Now());
    if (draws.day != today) {
        draws.day = today;
        draws.views = draws.adverts = 0;
    }
    return draws;
}

// Only the free ticket counts the days of UTC: they name the game's event id for it, which is answered once.
std::string FreeTicketDay(const Call& call) {
    // Today goes by Day instead, so the free ticket and the daily counters need not turn over at
    // the same hour.
    return Moment(call.world.Now()).substr(0, 10);
}

Count Tickets(const Call& call) {
    return Owned(call.player, item::DrawTicket);
}

json::object ActivityView(const Row& row) {
    return {{"activityId", row.Integer("ID")},
            {"activityCode", row.Text("Code")},
            {"activityName", row.Text("Name")},
            {"description", row.Text("Description")}};
}

json::value Activities(Call& call) {
    json::array activities;
    for (const Row& row : call.world.tables.Rows("Activities")) {
        json::object view = ActivityView(row);
        view["sortOrder"] = row.Integer("SortOrder");
        activities.push_back(std::move(view));
    }
    return activities;
}

// Keeps the order of the table and points at its rows. With specialOnly the list shrinks to the
// special prizes, which is how a certain draw is made.
std::vector<const Row*> PrizesOf(const World& world, const std::string& pool, bool specialOnly) {
    std::vector<const Row*> prizes;
    for (const Row& row : world.tables.Rows("Prizes"))
        if (row.Text("Pool") == pool && (!specialOnly || row.Integer("IsSpecial") != 0)) prizes.push_back(&row);
    return prizes;
}

// The sum must come from the same list that is then drawn from or shown, or the chances no longer
// fit the prizes.
Count WeightOf(const std::vector<const Row*>& prizes) {
    Count sum = 0;
    for (const Row* prize : prizes) sum += prize->Integer("Weight");
    return sum;
}

json::array Conditions(Call& call) {
    json::array conditions;
    const Count downlines = DownlineCount(call.player), shards = Owned(call.player, item::Shard);
    for (const Row& row : call.world.tables.Rows("Friends")) {
        // Friends that need no fragments are left out, and unlockOrder counts only the listed
        // ones, so it has no gaps.
        if (row.Integer("Fragments") == 0) continue;
        const bool known = Known(call.player, row);
        const Count needed = row.Integer("ConditionValue");
        const json::object leaf = {{"field", row.Text("Condition")}, {"value", needed}};
        // Both must hold, and the friend must not be known yet. With 3 downlines of 3 needed but
        // 19 shards of 20, conditionMet is true and unlockable stays false.
        const bool met = downlines >= needed, enough = shards >= row.Integer("Fragments");
        conditions.push_back(
            {{"friendId", row.Integer("FriendID")},
             {"friendCode", row.Text("FriendCode")},
             {"friendName", row.Text("FriendName")},
             {"rarity", row.Text("Rarity")},
             {"unlockCondition", leaf},
             {"rawUnlockCondition", leaf},
             {"shardItemCode", item::Shard},
             {"shardItemName", call.world.tables.Find("ItemData", "ItemCode", item::Shard).Text("ItemName")},
             {"fragmentRequiredQuantity", row.Integer("Fragments")},
             {"ownedShardQuantity", shards},
             {"unlockOrder", conditions.size() + 1},
             {"stackedUnlockedCount", known ? 1 : 0},
             {"baseRequiredValue", needed},
             {"requiredValue", needed},
             {"consumedValue", 0},
             {"currentValue", downlines},
             {"stackable", false},
             {"conditionMet", met},
             {"shardEnough", enough},
             {"alreadyUnlocked", known},
             {"unlockable", met && enough && !known}});
    }
    return conditions;
}

json::value DrawStatus(Call& call) {
    const Row& activity = ActivityOf(call);
    // Taken before the view is built, so that yesterday's counts are not shown as today's.
    const Draws& draws = Today(call);
    json::array pools;
    for (const Row& pool : call.world.tables.Rows("Pools")) {
        if (pool.Text("Activity") != activity.Text("Code")) continue;
        const auto prizes = PrizesOf(call.world, pool.Text("Code"), false);
        // Each prize's percentage is its share of this sum: weights 10, 30 and 60 show as 10, 30
        // and 60 percent. These are the chances of an ordinary draw, not of a certain one.
        const Count weights = WeightOf(prizes);
        json::array views;
        for (const Row* prize : prizes)
            views.push_back(
                {{"prizeId", prize->Integer("ID")},
                 {"itemCode", prize->Text("ItemCode")},
                 {"itemName", call.world.tables.Find("ItemData", "ItemCode", prize->Text("ItemCode")).Text("ItemName")},
                 {"quantity", prize->Integer("Quantity")},
                 {"weight", prize->Integer("Weight")},
                 {"probabilityPct",
                  100.0 * static_cast<double>(prize->Integer("Weight")) / static_cast<double>(weights)},
                 {"isSpecial", prize->Integer("IsSpecial")}});
        // Looked up with find so that viewing adds no entry; a pool not drawn from yet shows 0.
        const auto pity = draws.pity.find(pool.Text("Code"));
        pools.push_back({{"poolId", pool.Integer("ID")},
                         {"poolCode", pool.Text("Code")},
                         {"poolName", pool.Text("Name")},
                         {"pityLimit", pool.Integer("PityLimit")},
                         {"pityCount", pity == draws.pity.end() ? 0 : pity->second},
                         {"prizes", std::move(views)}});
    }
    json::object status = ActivityView(activity);
    status["ticketItemCode"] = item::DrawTicket;
    status["ticketItemName"] = call.world.tables.Find("ItemData", "ItemCode", item::DrawTicket).Text("ItemName");
    status["ticketQuantity"] = Tickets(call);
    status["freeTicket"] = {{"dailyFreeTickets", FreeTicketsADay},
                            {"freeClaimedToday", draws.freeTicketDay == FreeTicketDay(call)}};
    // The views left to the next ticket run from 2 down to 1 and never show 0: after 3 views it is
    // 2 - 1 = 1, after 4 it is 2 - 0 = 2.
    status["watchTicket"] = {{"maxDailyViews", ViewsADay},
                             {"viewsPerTicket", ViewsPerTicket},
                             {"todayViewCount", draws.views},
                             {"todayRemainingViews", ViewsADay - draws.views},
                             {"viewsToNextTicket", ViewsPerTicket - draws.views % ViewsPerTicket}};
    status["adTicket"] = {{"adRewardEnabled", true},
                          {"maxDailyAds", AdvertsADay},
                          {"adTicketQuantity", 1},
                          {"todayAdCount", draws.adverts},
                          {"todayRemainingAds", AdvertsADay - draws.adverts},
                          {"adsPerTicket", AdvertsPerTicket},
                          {"adsToNextTicket", AdvertsPerTicket - draws.adverts % AdvertsPerTicket}};
    status["pools"] = std::move(pools);
    status["srConditions"] = Conditions(call);
    return status;
}

json::value Watch(Call& call) {
    ActivityOf(call);
    Draws& draws = Today(call);
    if (draws.views >= ViewsADay) throw Refusal{"ActivityMessages.DAILY_LIMIT"};
    // The view is counted before the remainder is taken, so the ticket comes with the view that
    // completes the pair: the 3rd leaves 1 and brings none, the 4th leaves 0 and brings one.
    const bool ticket = ++draws.views % ViewsPerTicket == 0;
    if (ticket) Give(call.player, item::DrawTicket, 1);
    return {{"viewCount", draws.views},
            {"maxDailyViews", ViewsADay},
            {"todayRemainingViews", ViewsADay - draws.views},
            {"ticketGranted", ticket},
            {"ticketQuantity", Tickets(call)}};
}

json::value ClaimFreeTicket(Call& call) {
    ActivityOf(call);
    // A reference, so the assignment below marks the day in the player's own state and a second
    // claim on that day is refused.
    std::string& last = call.player.draws.freeTicketDay;
    if (last == FreeTicketDay(call)) throw Refusal{"ActivityMessages.FREE_TICKET_CLAIMED"};
    last = FreeTicketDay(call);
    Give(call.player, item::DrawTicket, FreeTicketsADay);
    return {{"ticketQuantity", Tickets(call)}};
}

json::value ReportAdvert(Call& call) {
    ActivityOf(call);
    Draws& draws = Today(call);
    if (draws.adverts >= AdvertsADay) throw Refusal{"ActivityMessages.DAILY_LIMIT"};
    // With one advert per ticket the remainder is always 0, so each counted advert pays; the test
    // matters once AdvertsPerTicket is raised.
    const bool ticket = ++draws.adverts % AdvertsPerTicket == 0;
    if (ticket) Give(call.player, item::DrawTicket, 1);
    return {{"activityCode", call.Text("activityCode")},
            {"clientEventId", call.Text("clientEventId")},
            {"ticketItemCode", item::DrawTicket},
            {"rewardQuantity", ticket ? 1 : 0},
            {"ticketGranted", ticket},
            {"duplicate", false}};
}

json::value DrawPrizes(Call& call) {
    const Row& pool = call.world.tables.Find("Pools", "ID", call.Integer("poolId"));
    const Count count = call.Integer("count"), limit = pool.Integer("PityLimit");
    if (!pool || (count != 1 && count != 10)) throw Refusal{"ActivityMessages.POOL_NOT_FOUND"};
    // The whole batch is paid before the first pick, so a ticket won in it cannot help to pay for
    // it.
    Take(call.player, item::DrawTicket, count);

    Draws& draws = Today(call);
    // The first draw from a pool creates its count at 0. The count is kept per pool and outlives
    // the request, so single draws and batches add up alike.
    Count& pity = draws.pity[pool.Text("Code")];
    json::array won;
    for (Count i = 0; i < count; ++i) {
        // The draw itself is counted first: with a limit of 10, nine draws without a special prize
        // leave 9, and the tenth reaches 10 and is certain.
        const bool certain = ++pity >= limit;
        const auto prizes = PrizesOf(call.world, pool.Text("Code"), certain);
        // Walks the weights, taking each off until the rest falls inside one. With weights 10, 30
        // and 60, a chance of 35 becomes 25 after the first prize, and 25 is below 30, so the
        // second wins. The walk has no end check: it relies on the chance being below the sum.
        Count chance = Random(call.world, WeightOf(prizes));
        std::size_t index = 0;
        while (chance >= prizes[index]->Integer("Weight")) chance -= prizes[index++]->Integer("Weight");
        const Row& prize = *prizes[index];
        // A special prize won by plain luck starts the count again too, even in the middle of a
        // batch.
        if (prize.Integer("IsSpecial") != 0) pity = 0;

        const std::string code = prize.Text("ItemCode");
        Give(call.player, code, prize.Integer("Quantity"));
        json::object one = {{"itemCode", code},
                            {"itemName", call.world.tables.Find("ItemData", "ItemCode", code).Text("ItemName")},
                            {"quantity", prize.Integer("Quantity")},
                            {"isSpecial", prize.Integer("IsSpecial")},
                            {"byPity", certain ? 1 : 0}};
        // Copied here, before the fields below are added, so the reply carries the short form and
        // the record the full one.
        won.push_back(one);
        one["logId"] = ++call.world.state.lastId;
        one["poolId"] = pool.Integer("ID");
        one["poolName"] = pool.Text("Name");
        one["createdAt"] = Moment(call.world.Now());
        one["activityCode"] = pool.Text("Activity");
        // Newest first, which is the order Records pages through and the reason the cut below
        // drops the oldest.
        draws.records.insert(draws.records.begin(), std::move(one));
    }
    // Without the minimum, resize would pad a shorter list with null records up to 200.
    draws.records.resize(std::min(draws.records.size(), RecordsKept));
    // Reported once per request with the number of draws, not once per prize.
    Happened(call.world, call.player, {.event = "evt.draw.done", .count = count});
    return {{"poolId", pool.Integer("ID")},
            {"pityCount", pity},
            {"pityLimit", limit},
            {"usedTicketQuantity", count},
            {"remainingTicketQuantity", Tickets(call)},
            {"draws", std::move(won)}};
}

// Filters before paging, so page numbers count only matching records. Without an activityCode the
// records of all activities are listed.
json::value Records(Call& call) {
    json::array all;
    for (const json::value& record : call.player.draws.records)
        if (!call.Has("activityCode") || record.at("activityCode").as_string() == call.Text("activityCode"))
            all.push_back(record);
    return Page(all, call.Integer("pageNum", 1), call.Integer("pageSize", 20));
}

json::value SrConditions(Call& call) {
    // Only checks the code; the conditions themselves are the same for any activity.
    ActivityOf(call);
    return Conditions(call);
}

}  // namespace

std::span<const Endpoint> DrawEndpoints() {
    // Static, because the returned span points into the table and must stay valid after the call.
    static constexpr Endpoint table[] = {
        {"GET", "/game/activity/list", "", Activities},
        {"GET", "/game/activity/status", "activityCode s", DrawStatus},
        {"POST", "/game/activity/watch", "activityCode s, clientEventId s", Watch},
        {"POST", "/game/activity/claim-free-ticket", "activityCode s, clientEventId s?", ClaimFreeTicket},
        {"POST", "/game/activity/report-ad", "activityCode s, clientEventId s", ReportAdvert, "duplicate"},
        {"POST", "/game/activity/draw", "poolId i, count i, clientEventId s?", DrawPrizes},
        {"GET", "/game/activity/draw-records", "pageNum i?, pageSize i?, activityCode s?", Records},
        {"GET", "/game/activity/sr-conditions", "activityCode s", SrConditions},
    };
    return table;
}

}  // namespace localserver
