/*
 * Keeps the player's relations: who is known, how far each of them is won, in which area they
 * stand and how much D waits there. D lies in two places, on the relations and in the player's
 * areaD, and PendingD adds both up for an area. GiveD fills areaD, and Collide later removes equal
 * amounts from the left and the right and pays wealth for them. The endpoints describe this state
 * or change a zone, which is followed by a collision at once. The other functions are shared with
 * the catalogue, the gifts and further rules.
 */
#include "localserver/rules/Friends.h"

#include <algorithm>

// The people whom a player knows. A won challenge makes a friend a customer and a customer a member of the team, who
// then stands in the left or the right area.
namespace localserver {

namespace {

// Collide pays by this number and the answers of SetZone and CollideByHand report by it, so all
// three have to use the same one.
constexpr Count WealthPerPair = 10;

// Only the metric of the present status is stored. Earlier ones count as full and later ones as
// empty: status 1 with metric 40 shows affection 100, trust 40 and intimacy 0.
int Metric(const Relation& relation, int status) {
    return relation.status == status ? relation.metric : relation.status > status ? FullMetric : 0;
}

json::value Roster(Call& call) {
    // Indexed by the zone of a relation, with 0 for those who have no area yet. A zone outside 0
    // to 2 would write past the end.
    json::array sides[3];
    const Count pending[3] = {0, PendingD(call.player, Relation::Left), PendingD(call.player, Relation::Right)};
    // Looked up with find, so that a mere question does not add an entry to the counts.
    const auto pairs = call.player.counts.find("pairs");
    const Count paired = pairs == call.player.counts.end() ? 0 : pairs->second;  // each has taken a D from both areas
    for (const Relation& relation : call.player.relations) {
        const Row& row = Character(call.world, relation);
        const Quotients quotients = QuotientsOf(call.world, relation);
        sides[relation.zone].push_back(
            {{"relationId", relation.id},
             {"playerId", call.player.id},
             {"friendId", row.Text("FriendID")},
             {"friendCode", relation.friendCode},
             {"friendName", row.Text("FriendName")},
             {"status", relation.status},
             {"zone", relation.zone},
             {"starLevel", relation.starLevel},
             {"affection", Metric(relation, 0)},
             {"trust", Metric(relation, 1)},
             {"intimacy", Metric(relation, 2)},
             {"friendRarity", row.Text("Rarity")},
             {"pendingDCount", relation.pendingD},
             {"totalEarnings", relation.earnings},
             {"iq", quotients.iq},
             {"eq", quotients.eq},
             {"aq", quotients.aq},
             {"level", relation.starLevel},
             {"experience", 0},
             {"interactCount", relation.interactCount},
             {"valueAtRisk", 0},
             {"vanishStatus", 0},
             {"acquiredAt", Moment(relation.acquiredAt)},
             {"metricBase", FullMetric},
             {"intimacyPct", Metric(relation, 2)},
             {"intimacyBonusPct", relation.status == Relation::Downline ? relation.metric / 10 : 0},
             {"downgradeProbabilityPct", relation.status == Relation::Downline ? 100 - relation.metric : 0},
             {"downgradeThresholdPct", 50}});
    }
    // The total of an area is what still waits plus what went into pairs. With 3 D waiting on the
    // left and 4 pairs made, leftTotalEarnings is 7.
    return {{"leftSide", std::move(sides[1])},
            {"rightSide", std::move(sides[2])},
            {"noSide", std::move(sides[0])},
            {"leftDistrictDCount", pending[1]},
            {"rightDistrictDCount", pending[2]},
            {"leftTotalPendingDCount", pending[1]},
            {"rightTotalPendingDCount", pending[2]},
            {"leftTotalEarnings", pending[1] + paired},
            {"rightTotalEarnings", pending[2] + paired}};
}

// Shows the neighbours of the table that have a side, the same for every player except for the
// ownerId.
json::value PlacementTree(Call& call) {
    json::object tree = {{"leftSide", json::array()}, {"rightSide", json::array()}};
    for (const Row& row : call.world.tables.Rows("Neighbours")) {
        if (row.Text("Side").empty()) continue;
        // The Side column is part of the key: left leads to leftSide. Just the two keys made above
        // hold arrays, so the column has to say left or right, or be empty.
        tree[row.Text("Side") + "Side"].as_array().push_back({{"memberId", "M" + row.Text("PlayerID")},
                                                              {"ownerId", "M" + std::to_string(call.player.id)},
                                                              {"playerId", row.Text("PlayerID")},
                                                              {"rank", row.Text("Rank")},
                                                              {"realName", row.Text("Nickname")},
                                                              {"playerData",
                                                               {{"playerId", row.Text("PlayerID")},
                                                                {"identityCode", row.Text("Identity")},
                                                                {"nickname", row.Text("Nickname")},
                                                                {"starLevel", row.Integer("Star")}}}});
    }
    return tree;
}

json::value RelationTo(Call& call) {
    const Row& row = call.world.tables.Find("Neighbours", "PlayerID", call.Text("playerId"));
    // The same test as in PlacementTree, so whoever appears in the tree is a downline here too.
    // The player's own relations are not asked.
    const bool related = !row.Text("Side").empty();
    return {{"memberId", "M" + std::to_string(call.player.id)},
            {"targetId", "M" + call.Text("playerId")},
            {"relationship", related ? "downline" : "none"},
            {"hasRelationship", related}};
}

// --- Customers, members and their areas

json::value SetZone(Call& call) {
    Relation& relation = RelationOf(call);
    const Count zone = call.Integer("zone");
    // Checked before the cast and the assignment, because the zone later serves as an index in
    // Roster and Collide.
    if (zone != Relation::Left && zone != Relation::Right) throw Refusal{"FriendMessages.ZONE_UNKNOWN"};
    if (relation.status == Relation::Friend) throw Refusal{"FriendMessages.ZONE_NOT_YET"};
    relation.zone = static_cast<int>(zone);
    // The D waiting with this person moves to the new area along with the zone and may now find a
    // partner, so pairs are made at once. Collide has already paid the wealth, and the answer just
    // repeats it: 3 pairs are 30.
    const Count pairs = Collide(call.player);
    return {{"zone", zone}, {"pairEliminated", pairs}, {"goldWealthAdded", pairs * WealthPerPair}};
}

// What remains is read after the collision, when at least one of the two areas is empty.
json::value CollideByHand(Call& call) {
    const Count pairs = Collide(call.player);
    return {{"pairs", pairs},
            {"goldWealthAdded", pairs * WealthPerPair},
            {"zone1Remaining", PendingD(call.player, Relation::Left)},
            {"zone2Remaining", PendingD(call.player, Relation::Right)}};
}

}  // namespace

std::span<const Endpoint> FriendEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/friend/placement_tree", "", PlacementTree},
        {"GET", "/game/friend/friend_downlines", "", Roster},
        {"GET", "/game/friend/relation/{playerId}", "playerId s", RelationTo},
        {"POST", "/game/friend/{relationId}/zone", "relationId i, zone i", SetZone},
        {"POST", "/game/friend/d-collision", "", CollideByHand},
    };
    return table;
}

const Row& Character(const World& world, const Relation& relation) {
    return world.tables.Find("Friends", "FriendCode", relation.friendCode);
}

// Searches the calling player's relations alone, so the id of somebody else's relation is refused
// like an unknown one. The result refers to the stored relation, and changes to it last.
Relation& RelationOf(Call& call) {
    for (Relation& relation : call.player.relations)
        if (relation.id == call.Integer("relationId")) return relation;
    throw Refusal{"FriendMessages.RELATION_NOT_FOUND"};
}

Quotients QuotientsOf(const World& world, const Relation& relation) {
    const Row& row = Character(world, relation);
    const std::string strongest = row.Text("Category");
    const auto side = [&](const char* category, const char* column, Count learned) {
        // The factor applies to the strongest side from customer on, and what was learned is added
        // afterwards without it. A strongest side of 40 is 40 for a friend, 60 for a customer and
        // 65 for a downline who has learned 5.
        return row.Number(column) * (relation.status != Relation::Friend && strongest == category ? 1.5 : 1) +
               static_cast<double>(relation.status == Relation::Downline ? learned : 0);
    };
    return {side("iq", "IQ", relation.iq), side("eq", "EQ", relation.eq), side("aq", "AQ", relation.aq)};
}

double SideOf(const Quotients& quotients, std::string_view category) {
    // Whatever is neither iq nor eq counts as aq.
    return category == "iq" ? quotients.iq : category == "eq" ? quotients.eq : quotients.aq;
}

// The bonus applies to real gains with downlines. Losses and zero pass unchanged, so what a player
// wears never makes a loss bigger.
Count GainWith(const Call& call, const Relation& relation, Count gain) {
    return relation.status == Relation::Downline && gain > 0
               ? Raised(gain, BonusesOf(call.world, call.player).intimacyPercent)
               : gain;
}

int Raise(Call& call, Relation& relation, Count by) {
    const int before = relation.metric;
    // Also takes negative amounts and keeps the metric between 0 and 100. From 95, a raise by 10
    // ends at 100 and returns 5.
    relation.metric = static_cast<int>(std::clamp<Count>(before + by, 0, FullMetric));
    // Happens just on the step that fills the metric. A customer who is already at 100 does not
    // cause the event again.
    if (relation.status == Relation::Customer && before < FullMetric && relation.metric == FullMetric)
        Happened(call.world, call.player, {.event = "evt.metric.customer_trust", .friendCode = relation.friendCode});
    return relation.metric - before;
}

const Relation* Known(const Player& player, const Row& row) {
    for (const Relation& relation : player.relations)
        if (relation.friendCode == row.Text("FriendCode")) return &relation;
    return nullptr;
}

// Somebody already known is returned unchanged, so a character has at most one relation made here.
// New ids come from one counter for the whole world, which keeps them distinct between players
// too.
Relation& Befriend(World& world, Player& player, const std::string& friendCode) {
    for (Relation& relation : player.relations)
        if (relation.friendCode == friendCode) return relation;
    Relation& relation = player.relations.emplace_back();
    relation.id = ++world.state.lastId;
    relation.friendCode = friendCode;
    relation.acquiredAt = world.Now();
    return relation;
}

void GiveD(Player& player, Count quantity) {
    // Compares everything that waits in an area, including the D of its people. A tie goes to the
    // left.
    const int poorer =
        PendingD(player, Relation::Left) <= PendingD(player, Relation::Right) ? Relation::Left : Relation::Right;
    // The poorer area gets the odd one: of 5 D it receives 3 and the other 2. No pairs are made
    // until Collide is called.
    player.areaD[poorer] += quantity - quantity / 2;
    player.areaD[poorer == Relation::Left ? Relation::Right : Relation::Left] += quantity / 2;
    player.counts["d"] += quantity;
}

// One D of the left area and one of the right make a pair, and pairs make wealth.
Count Collide(Player& player) {
    // The smaller area limits the pairs. If 7 D wait on the left and 5 on the right, 5 pairs are
    // made and 2 D stay on the left.
    const Count pairs = std::min(PendingD(player, Relation::Left), PendingD(player, Relation::Right));
    // What each zone still has to give up. Zone 0 starts at nothing, so people without an area
    // keep their D.
    Count left[3] = {0, pairs, pairs};
    for (Relation& relation : player.relations) {
        // People give first, in the order of the list, each no more than they have.
        const Count used = std::min<Count>(left[relation.zone], relation.pendingD);
        left[relation.zone] -= used;
        relation.pendingD -= static_cast<int>(used);
    }
    // The area itself pays the rest. If 5 are due and its people had 4, it loses 1. The rest
    // cannot exceed what it holds, because PendingD counted both.
    for (auto& [zone, d] : player.areaD) d -= left[zone];
    player.counts["pairs"] += pairs;
    Give(player, item::Wealth, pairs * WealthPerPair);
    return pairs;
}

Count DownlineCount(const Player& player) {
    return std::count_if(player.relations.begin(), player.relations.end(),
                         [](const Relation& relation) { return relation.status == Relation::Downline; });
}

Count PendingD(const Player& player, int zone) {
    // The player is const here, so a missing area is checked for instead of being created, and
    // counts as 0.
    Count sum = player.areaD.contains(zone) ? player.areaD.at(zone) : 0;
    for (const Relation& relation : player.relations)
        if (relation.zone == zone) sum += relation.pendingD;
    return sum;
}

}  // namespace localserver
