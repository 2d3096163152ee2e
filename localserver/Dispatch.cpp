/*
 * Takes a member's trip from its start to its reward. SendOut stores a Dispatch with start and end
 * in the player's list, and from then on its state is told by comparing the end with the present.
 * Claim removes the entry, books the D, raises the rank and draws the things. PromoteStar trades
 * badges for stars, which set the D of later claims. The three requests that act on one member go
 * through MemberOf first, which refuses unknown relations and those outside the team.
 */
#include <algorithm>

#include "localserver/Rules.h"

// Members of the team go out for a few hours and come back with D and things. Stars are promoted with badges.
namespace localserver {

namespace {

constexpr int DPerStar = 2;
constexpr int HighestStar = 7;

// Status 2 is what makes a relation a member of the team. The reference leads into the player's
// own list, so what callers change in it stays.
Relation& MemberOf(Call& call) {
    for (Relation& relation : call.player.relations) {
        if (relation.id != call.Integer("relationId")) continue;
        if (relation.status != 2) throw Refusal{"DispatchMessages.NOT_A_DOWNLINE"};
        return relation;
    }
    throw Refusal{"FriendMessages.RELATION_NOT_FOUND"};
}

// The remaining time stops at 0, and a trip is ready in the very second it ends, which is also
// when Claim accepts it.
json::object View(const World& world, const Dispatch& dispatch, const Relation& relation) {
    const Row& row = world.tables.Find("Friends", "FriendCode", relation.friendCode);
    return {{"relationId", std::to_string(relation.id)},
            {"friendId", row.Text("FriendID")},
            {"friendCode", relation.friendCode},
            {"friendName", row.Text("FriendName")},
            {"dispatchId", dispatch.id},
            {"sceneId", dispatch.sceneId},
            {"dispatchTime", Moment(dispatch.startedAt)},
            {"dispatchDuration", dispatch.finishesAt - dispatch.startedAt},
            {"expectedFinishTime", Moment(dispatch.finishesAt)},
            {"remainSeconds", std::max<Time>(0, dispatch.finishesAt - world.Now())},
            {"status", dispatch.finishesAt > world.Now() ? "running" : "ready_to_claim"}};
}

json::value Active(Call& call) {
    // The chances are the same for each trip, so the list is built once and copied. What a member
    // really brings is drawn in Claim.
    json::array rewards;
    for (const Row& row : call.world.tables.Rows("DispatchRewards"))
        rewards.push_back(
            {{"itemCode", row.Text("ItemCode")},
             {"itemName", call.world.tables.Find("ItemData", "ItemCode", row.Text("ItemCode")).Text("ItemName")},
             {"iconUrl", ""},
             {"chancePercent", row.Integer("Chance")},
             {"min", row.Integer("Min")},
             {"max", row.Integer("Max")}});
    json::array active;
    for (const Dispatch& dispatch : call.player.dispatches) {
        for (const Relation& relation : call.player.relations) {
            // A trip without a matching relation doesn't appear.
            if (relation.id != dispatch.relationId) continue;
            json::object view = View(call.world, dispatch, relation);
            view["rewards"] = rewards;
            active.push_back(std::move(view));
        }
    }
    return active;
}

json::value SendOut(Call& call) {
    const Relation& relation = MemberOf(call);
    const Count seconds = call.Integer("dispatchDuration");
    // One minute to one day, both included.
    if (seconds < 60 || seconds > 86400) throw Refusal{"DispatchMessages.DURATION_INVALID"};
    // A trip stays listed until it is claimed, so a member who is back but not yet claimed can't
    // leave again.
    for (const Dispatch& dispatch : call.player.dispatches)
        if (dispatch.relationId == relation.id) throw Refusal{"DispatchMessages.ALREADY_OUT"};
    Dispatch& dispatch = call.player.dispatches.emplace_back();
    // The counter belongs to the world and also numbers the players, so trips of different players
    // don't share an id.
    dispatch.id = "d" + std::to_string(++call.world.state.lastId);
    dispatch.relationId = relation.id;
    dispatch.sceneId = static_cast<int>(call.Integer("sceneId"));
    dispatch.startedAt = call.world.Now();
    dispatch.finishesAt = dispatch.startedAt + seconds;
    return View(call.world, dispatch, relation);
}

// The D that a team has ever made decides the player's rank.
void RaiseRank(const World& world, Player& player, Count d) {
    const Count total = player.counts["d"] += d;
    for (const Row& rank : world.tables.Rows("RankLevels")) {
        // The level can only rise, and the order of the rows doesn't matter, because a row must
        // have its threshold reached and also lie above the present level. With thresholds 0, 5,
        // 10 and 20 for levels 1 to 4, a total of 12 ends at level 3, even if that skips one.
        if (rank.Integer("DTotal") > total || rank.Integer("WorldLevel") <= player.worldLevel) continue;
        player.worldLevel = static_cast<int>(rank.Integer("WorldLevel"));
        player.rank = rank.Text("Code");
    }
}

json::value Claim(Call& call) {
    Player& player = call.player;
    Relation& relation = MemberOf(call);
    // Both must fit: an id sent with another member's relation is not found.
    const auto dispatch = std::find_if(player.dispatches.begin(), player.dispatches.end(), [&](const Dispatch& one) {
        return one.id == call.Text("dispatchId") && one.relationId == relation.id;
    });
    if (dispatch == player.dispatches.end()) throw Refusal{"DispatchMessages.DISPATCH_NOT_FOUND"};
    if (dispatch->finishesAt > call.world.Now()) throw Refusal{"DispatchMessages.NOT_FINISHED"};
    // Erased once the checks have passed, so a second claim finds nothing. The iterator is invalid
    // from here on, which is why the answer takes the id from the call.
    player.dispatches.erase(dispatch);

    // A member with 3 stars brings 6.
    const int d = DPerStar * relation.starLevel;
    relation.pendingD += d;
    relation.monthlyD += d;
    RaiseRank(call.world, player, d);
    // The wealth is read before Collide runs, so the difference in the answer holds what Collide
    // and the drawn things add. The new D are booked earlier so that Collide finds them on the
    // relation.
    const Count wealthBefore = Owned(player, item::Wealth), pairs = Collide(player);
    json::array items, resolved;
    for (const Row& row : call.world.tables.Rows("DispatchRewards")) {
        // The rows are drawn independently, so one claim may bring several things or none. With
        // draws from 0 to 99, a chance of 100 can't miss and one of 0 can't hit.
        if (Random(100) >= row.Integer("Chance")) continue;
        // Both limits can come up: Min 1 and Max 3 give 1 plus 0, 1 or 2.
        const Count quantity = row.Integer("Min") + Random(row.Integer("Max") - row.Integer("Min") + 1);
        const std::string code = row.Text("ItemCode"),
                          name = call.world.tables.Find("ItemData", "ItemCode", code).Text("ItemName");
        Give(player, code, quantity);
        items.push_back({{"itemCode", code}, {"itemName", name}, {"quantity", quantity}});
        resolved.push_back({{"itemCode", code},
                            {"itemName", name},
                            {"iconUrl", ""},
                            {"quantity", quantity},
                            {"isGuaranteedReward", row.Integer("Chance") >= 100}});
    }
    Happened(call.world, player, {.event = "evt.dispatch.claimed", .friendCode = relation.friendCode});
    return {{"dispatchId", call.Text("dispatchId")},
            {"relationId", std::to_string(relation.id)},
            {"friendId", call.world.tables.Find("Friends", "FriendCode", relation.friendCode).Text("FriendID")},
            {"dCount", d},
            {"pairEliminatedCount", pairs},
            {"goldWealthAdded", Owned(player, item::Wealth) - wealthBefore},
            {"friendPendingDCount", relation.pendingD},
            {"friendMonthlyDCount", relation.monthlyD},
            {"friendStarLevel", relation.starLevel},
            {"playerStarLevel", player.starLevel},
            {"leftDistrictDCount", PendingD(player, 1)},
            {"rightDistrictDCount", PendingD(player, 2)},
            {"claimedItems", std::move(items)},
            {"rewards", {{"resolvedItems", resolved}}},
            {"resolvedItems", resolved},
            {"claimedAt", Moment(call.world.Now())},
            {"playerGoldWealth", Owned(player, item::Wealth)}};
}

json::value PromoteStar(Call& call) {
    Relation& relation = MemberOf(call);
    if (relation.starLevel >= HighestStar) throw Refusal{"DispatchMessages.HIGHEST_STAR"};
    // The price is the present number of stars: from 3 to 4 it is 3 badges, and the whole way from
    // 1 to 7 takes 21.
    const Count badges = relation.starLevel;
    // Throws when the badges don't suffice, so it must come before the star is raised.
    Take(call.player, item::Badge, badges);
    const int before = relation.starLevel++;
    // The player's own stars don't change here, so his two values are equal.
    return {{"relationId", std::to_string(relation.id)},
            {"previousStarLevel", before},
            {"currentStarLevel", relation.starLevel},
            {"previousPlayerStarLevel", call.player.starLevel},
            {"currentPlayerStarLevel", call.player.starLevel},
            {"friendMonthlyDCount", relation.monthlyD},
            {"consumedItems",
             json::array{{{"itemCode", item::Badge},
                          {"itemName", call.world.tables.Find("ItemData", "ItemCode", item::Badge).Text("ItemName")},
                          {"quantity", badges}}}}};
}

constexpr Endpoint Table[] = {
    {"GET", "/game/friend/dispatch/active", "", Active},
    {"POST", "/game/friend/{relationId}/dispatch", "relationId i, dispatchDuration i, sceneId i?", SendOut},
    {"POST", "/game/friend/{relationId}/dispatch/{dispatchId}/claim", "relationId i, dispatchId s", Claim},
    {"POST", "/game/friend/{relationId}/promote-star", "relationId i", PromoteStar},
};

}  // namespace

// The table lasts as long as the program, so the span stays valid.
std::span<const Endpoint> DispatchEndpoints() {
    return Table;
}

// The mark makes repeated calls announce a trip once. The entry stays in the list, because Claim
// still has to find, pay and remove it.
void FinishDispatches(World& world, Player& player) {
    for (Dispatch& dispatch : player.dispatches) {
        if (dispatch.told || dispatch.finishesAt > world.Now()) continue;
        dispatch.told = true;
        world.Tell(player, "FRIEND_DISPATCH_FINISHED",
                   {{"relationId", dispatch.relationId}, {"dispatchId", dispatch.id}});
    }
}

}  // namespace localserver
