/*
 * Sends members of the team out for a time, brings back what they find and raises their stars.
 * SendOut puts a dispatch into player.dispatches, where it stays until Claim or CallOff removes
 * it; nothing is drawn before BringHome runs. Active and BringHome both work from Prospects, so
 * the chances shown are computed like those that decide. The D brought home goes to the member and
 * into player.counts["d"], from which RaiseRank derives the rank.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// Members of the team go out for a few hours and come back with D and things. Stars are promoted with badges.
namespace localserver {

namespace {

constexpr Time FullDispatch = 3 * 3600;  // a shorter one brings its share, a longer one no more; the game asks for this
// For each star of the member on a full dispatch: three stars bring 6.
constexpr int DPerStar = 2;
constexpr int HighestStar = 7;

// Finds the member that the call names, with one refusal for a relation who is no downline and
// another for an unknown id. The reference points into player.relations, so changes made through
// it are kept.
Relation& MemberOf(Call& call) {
    for (Relation& relation : call.player.relations) {
        if (relation.id != call.Integer("relationId")) continue;
        if (relation.status != Relation::Downline) throw Refusal{"DispatchMessages.NOT_A_DOWNLINE"};
        return relation;
    }
    throw Refusal{"FriendMessages.RELATION_NOT_FOUND"};
}

// The duration told is the real one, after bonuses, and not what was asked for. At the very second
// of finishesAt the status is "ready_to_claim", the same limit that Claim uses.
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

// Empty for a code that the table does not have.
std::string NameOf(const World& world, const std::string& itemCode) {
    return world.tables.Find("ItemData", "ItemCode", itemCode).Text("ItemName");
}

// Something that a dispatch may bring. The game is told the very list that decides.
struct Prospect {
    std::string itemCode;
    // Both ends of the quantity are included. D has the same value for both, so its quantity is
    // fixed.
    Count chance, least, most;  // the chance in per cent
};

// Worked out anew at each call, so bonuses, stars and trainings gained while the member is out
// still count when he is claimed.
std::vector<Prospect> Prospects(const World& world, const Player& player, const Dispatch& dispatch,
                                const Relation& member) {
    const Bonuses bonuses = BonusesOf(world, player);
    // Goes by the time asked for, so a bonus that shortens the way does not shrink the reward. It
    // multiplies before it divides and the result is rounded down: an hour with one star gives 2 *
    // 3600 / 10800 = 0 D, with two stars 1.
    const auto share = [&](Count whole) { return whole * std::min(dispatch.asked, FullDispatch) / FullDispatch; };
    std::vector<Prospect> prospects;
    // D takes a member who has been trained.
    if (const Count d = share(DPerStar * member.starLevel); d > 0 && member.trainings > 0)
        prospects.push_back({item::D, 100, d, d});
    for (const Row& row : world.tables.Rows("DispatchRewards")) {
        // The bonus on coins raises their quantity; the one on chances below applies to every row.
        const Count more = row.Text("ItemCode") == item::Coin ? bonuses.dispatchCoinPercent : 0;
        // The cap comes before the share, so a large bonus cannot make up for a short dispatch: a
        // chance capped at 100 is 33 for one hour.
        const Count chance = share(std::min<Count>(100, Raised(row.Integer("Chance"), bonuses.dispatchChancePercent)));
        // A chance that rounds down to 0 is left out altogether, so the game does not show it: 2
        // per cent for one hour is such a case.
        if (chance > 0)
            prospects.push_back(
                {row.Text("ItemCode"), chance, Raised(row.Integer("Min"), more), Raised(row.Integer("Max"), more)});
    }
    return prospects;
}

json::value Active(Call& call) {
    json::array active;
    for (const Dispatch& dispatch : call.player.dispatches) {
        // Looks for the member of the dispatch; one whose relation is no longer there is not
        // listed.
        for (const Relation& relation : call.player.relations) {
            if (relation.id != dispatch.relationId) continue;
            json::object view = View(call.world, dispatch, relation);
            json::array& rewards = view["rewards"].emplace_array();
            for (const Prospect& prospect : Prospects(call.world, call.player, dispatch, relation))
                rewards.push_back({{"itemCode", prospect.itemCode},
                                   {"itemName", NameOf(call.world, prospect.itemCode)},
                                   {"iconUrl", ""},
                                   {"chancePercent", prospect.chance},
                                   {"min", prospect.least},
                                   {"max", prospect.most}});
            active.push_back(std::move(view));
        }
    }
    return active;
}

// All refusals come before the dispatch is added, so a refused call leaves nothing behind.
json::value SendOut(Call& call) {
    const Relation& relation = MemberOf(call);
    const Count seconds = call.Integer("dispatchDuration");
    // Both limits are allowed themselves. Up to a day can be asked for, though the reward stops
    // growing at FullDispatch.
    if (seconds < 60 || seconds > 86400) throw Refusal{"DispatchMessages.DURATION_INVALID"};
    for (const Dispatch& dispatch : call.player.dispatches)
        if (dispatch.relationId == relation.id) throw Refusal{"DispatchMessages.ALREADY_OUT"};
    // A member who is in training cannot go out as well.
    for (const Training& training : call.player.trainings)
        if (training.relationId == relation.id) throw Refusal{"TrainingMessages.ALREADY_TRAINING"};
    Dispatch& dispatch = call.player.dispatches.emplace_back();
    dispatch.id = "d" + std::to_string(++call.world.state.lastId);
    dispatch.relationId = relation.id;
    dispatch.sceneId = static_cast<int>(call.Integer("sceneId"));
    dispatch.startedAt = call.world.Now();
    // Kept beside finishesAt because Prospects pays by what was asked, while the bonus below only
    // brings the end closer.
    dispatch.asked = seconds;
    dispatch.finishesAt = dispatch.startedAt + Raised(seconds, -BonusesOf(call.world, call.player).dispatchPercent);
    return View(call.world, dispatch, relation);
}

// What a finished dispatch brings is decided now and belongs to the player. Says it as the game is told.
json::value BringHome(World& world, Player& player, Relation& relation, const Dispatch& dispatch) {
    // The game shows the resolved items as all that there is, so D and wealth stand among them.
    json::array items, resolved;
    // Only adds to what the game displays. Handing the things over is done apart from it.
    const auto show = [&](const std::string& code, Count quantity, bool isCertain) {
        resolved.push_back({{"itemCode", code},
                            {"itemName", NameOf(world, code)},
                            {"iconUrl", ""},
                            {"quantity", quantity},
                            {"isGuaranteedReward", isCertain}});
    };
    int d = 0;
    for (const auto& [code, chance, least, most] : Prospects(world, player, dispatch, relation)) {
        // Counts on Random staying between 0 and one less than its bound: then a chance of 100
        // always passes, and 33 passes for 0 to 32.
        if (Random(world, 100) >= chance) continue;
        // The + 1 lets the highest quantity come up too: with 2 to 5 the draw is 0 to 3.
        const Count quantity = least + Random(world, most - least + 1);
        show(code, quantity, chance >= 100);
        // D is no possession of the player. It is summed up for the member below and does not
        // stand in claimedItems.
        if (code == item::D) {
            d += static_cast<int>(quantity);
            continue;
        }
        Give(player, code, quantity);
        items.push_back({{"itemCode", code}, {"itemName", NameOf(world, code)}, {"quantity", quantity}});
    }
    // This must come before Collide, so that the new D can already take part in it.
    relation.pendingD += d;
    relation.monthlyD += d;
    relation.earnings += d;
    // Here the total only grows, whatever becomes of the pending D. RaiseRank reads it.
    player.counts["d"] += d;
    // The wealth is read before Collide runs, and after the items were given. The difference is
    // therefore what the collision brought, without any wealth found on the way.
    const Count wealthBefore = Owned(player, item::Wealth), pairs = Collide(player);
    const Count wealth = Owned(player, item::Wealth) - wealthBefore;
    if (wealth > 0) show(item::Wealth, wealth, true);
    Happened(world, player, {.event = "evt.dispatch.claimed", .friendCode = relation.friendCode});
    // Read after Collide, so the pending counts are what is left over.
    return {{"dispatchId", dispatch.id},
            {"relationId", std::to_string(relation.id)},
            {"friendId", world.tables.Find("Friends", "FriendCode", relation.friendCode).Text("FriendID")},
            {"dCount", d},
            {"pairEliminatedCount", pairs},
            {"goldWealthAdded", wealth},
            {"friendPendingDCount", relation.pendingD},
            {"friendMonthlyDCount", relation.monthlyD},
            {"friendStarLevel", relation.starLevel},
            {"playerStarLevel", player.starLevel},
            {"leftDistrictDCount", PendingD(player, Relation::Left)},
            {"rightDistrictDCount", PendingD(player, Relation::Right)},
            {"claimedItems", std::move(items)},
            {"rewards", {{"resolvedItems", resolved}}},
            {"resolvedItems", resolved},
            {"claimedAt", Moment(world.Now())},
            {"playerGoldWealth", Owned(player, item::Wealth)}};
}

json::value Claim(Call& call) {
    Player& player = call.player;
    Relation& relation = MemberOf(call);
    // The dispatch must belong to the member named in the path, not only exist.
    const auto dispatch = std::find_if(player.dispatches.begin(), player.dispatches.end(), [&](const Dispatch& one) {
        return one.id == call.Text("dispatchId") && one.relationId == relation.id;
    });
    if (dispatch == player.dispatches.end()) throw Refusal{"DispatchMessages.DISPATCH_NOT_FOUND"};
    if (dispatch->finishesAt > call.world.Now()) throw Refusal{"DispatchMessages.NOT_FINISHED"};
    // BringHome still reads the dispatch, so it is erased only afterwards. Erasing it is what
    // keeps a second claim from paying.
    json::value brought = BringHome(call.world, player, relation, *dispatch);
    player.dispatches.erase(dispatch);
    return brought;
}

json::value PromoteStar(Call& call) {
    Relation& relation = MemberOf(call);
    if (relation.starLevel >= HighestStar) throw Refusal{"DispatchMessages.HIGHEST_STAR"};
    // The price is the star he has now: from 3 to 4 costs 3 badges, the whole way from 1 to 7
    // costs 21.
    const Count badges = relation.starLevel;
    // Comes before the star is raised, so that a refusal thrown here leaves it as it was.
    Take(call.player, item::Badge, badges);
    const int before = relation.starLevel++;
    return {{"relationId", std::to_string(relation.id)},
            {"previousStarLevel", before},
            {"currentStarLevel", relation.starLevel},
            {"previousPlayerStarLevel", call.player.starLevel},
            {"currentPlayerStarLevel", call.player.starLevel},
            {"friendMonthlyDCount", relation.monthlyD},
            {"consumedItems",
             json::array{
                 {{"itemCode", item::Badge}, {"itemName", NameOf(call.world, item::Badge)}, {"quantity", badges}}}}};
}

}  // namespace

std::span<const Endpoint> TeamEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/friend/dispatch/active", "", Active},
        {"POST", "/game/friend/{relationId}/dispatch", "relationId i, dispatchDuration i, sceneId i?", SendOut},
        {"POST", "/game/friend/{relationId}/dispatch/{dispatchId}/claim", "relationId i, dispatchId s", Claim},
        {"POST", "/game/friend/{relationId}/promote-star", "relationId i", PromoteStar},
    };
    return table;
}

// The D that a team has ever made decides the player's rank. Once he has one, a star brings that of its number.
void RaiseRank(const World& world, Player& player) {
    for (const Row& rank : world.tables.Rows("RankLevels")) {
        const Count level = rank.Integer("WorldLevel");
        const bool byTeam = rank.Integer("DTotal") <= player.counts["d"];
        // worldLevel may have risen in an earlier round of this loop. With 3 stars, no rank and D
        // enough for level 1 only, the first row is reached by the team, and then 2 and 3 by the
        // stars. This needs the rows in rising order.
        const bool byStar = player.worldLevel > 0 && level <= player.starLevel;
        // A rank is never lowered, whatever the table or the stars say later.
        if (level <= player.worldLevel || !(byTeam || byStar)) continue;
        player.worldLevel = static_cast<int>(level);
        player.rank = rank.Text("Code");
    }
}

// Settles whatever the member is busy with. A finished dispatch still pays, a running one ends
// without anything, and the item of a training comes back even if only its video was missing.
void CallOff(World& world, Player& player, Relation& member) {
    const auto isHis = [&](const auto& absence) { return absence.relationId == member.id; };
    for (const Dispatch& dispatch : player.dispatches)
        if (isHis(dispatch) && dispatch.finishesAt <= world.Now()) BringHome(world, player, member, dispatch);
    // Erased after the loop, as BringHome works on an element of this list while the loop goes
    // through it.
    std::erase_if(player.dispatches, isHis);
    for (const Training& training : player.trainings)
        if (isHis(training)) Give(player, training.itemCode, 1);
    std::erase_if(player.trainings, isHis);
}

// Only announces the end, once for each dispatch thanks to `told`. The dispatch stays in the list
// until it is claimed or called off.
void FinishDispatches(World& world, Player& player) {
    for (Dispatch& dispatch : player.dispatches) {
        if (dispatch.told || dispatch.finishesAt > world.Now()) continue;
        dispatch.told = true;
        world.Tell(player, "FRIEND_DISPATCH_FINISHED",
                   {{"relationId", dispatch.relationId}, {"dispatchId", dispatch.id}});
    }
}

}  // namespace localserver
