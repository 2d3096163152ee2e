/*
 * Shows what a gift would do and sends it. Both endpoints find the relation, let TermsOf work out
 * the gain of each item and how many still make sense, and describe the result with GiftView. The
 * preview changes nothing; sending takes the items first, then raises the metric and reports the
 * event.
 */
#include <algorithm>

#include "localserver/rules/Friends.h"

// Gifts raise what somebody feels for the player.
namespace localserver {

namespace {

// The delta is what one item really adds for this relation, and sendable is how many such items
// reach the cap.
struct GiftTerms {
    Count delta, sendable;
    Count mostAsked;  // by a game that knows only the item's own value
};

// Gifts alone take a friend only to the first cap; whoever is beyond it, and everybody else, can be won completely.
GiftTerms TermsOf(const Call& call, const Relation& relation) {
    constexpr int FriendCap = 70;
    // The first cap ends at 70 itself: a friend at 69 is held to it, one at 70 already has 100 as
    // the goal.
    const bool capped =
        relation.status == Relation::Friend && relation.friendCode != "ljh" && relation.metric < FriendCap;
    const int cap = capped ? FriendCap : FullMetric;
    const Row& gift = call.world.tables.Find("ItemData", "ItemCode", call.Text("itemCode"));
    const Count value = GiftValue(call.world, call.player, gift), delta = GainWith(call, relation, value);
    // Must come before needed is called, which divides by the value.
    if (value <= 0) throw Refusal{"FriendMessages.NOT_A_GIFT"};
    // Rounds up, so the last item may overshoot the cap. From 65 to 70 with 3 each it is (5 + 2) /
    // 3 = 2 items, which lead to 71. At a full metric the result is 0.
    const auto needed = [&](Count each) { return (cap - relation.metric + each - 1) / each; };
    return {delta, needed(delta), needed(value)};
}

json::object GiftView(const Relation& relation, const GiftTerms& terms) {
    return {{"status", relation.status},      {"metricField", MetricNames[relation.status]},
            {"metricValue", relation.metric}, {"metricMax", FullMetric},
            {"metricBase", FullMetric},       {"metricPct", relation.metric},
            {"perItemDelta", terms.delta},    {"maxSendableCount", terms.sendable}};
}

json::value PreviewGift(Call& call) {
    const Relation& relation = RelationOf(call);
    const GiftTerms terms = TermsOf(call, relation);
    const Count owned = Owned(call.player, call.Text("itemCode"));
    json::object view = GiftView(relation, terms);
    view["relationId"] = relation.id;
    view["itemId"] = call.world.tables.Find("ItemData", "ItemCode", call.Text("itemCode")).Integer("ItemID");
    view["itemCode"] = call.Text("itemCode");
    view["ownedQuantity"] = owned;
    view["sendableCount"] = std::min(owned, terms.sendable);
    return view;
}

json::value SendGift(Call& call) {
    Relation& relation = RelationOf(call);
    const GiftTerms terms = TermsOf(call, relation);
    const std::string code = call.Text("itemCode");
    // More may be asked than is used. At metric 40 of 100, with a value of 5 and a delta of 6,
    // mostAsked is 12 and sendable is 10, so a request for 12 uses 10 items.
    const Count asked = call.Integer("quantity"), quantity = std::min(asked, terms.sendable);
    // With a full metric mostAsked is 0, so every quantity is refused.
    if (asked < 1 || asked > terms.mostAsked) throw Refusal{"FriendMessages.GIFT_TOO_MANY"};
    Take(call.player, code, quantity);
    // Raise stops at 100, so applied can be less than requested: one item of 5 at metric 98
    // applies 2.
    const int applied = Raise(call, relation, terms.delta * quantity);
    Happened(call.world, call.player, {.event = "evt.gift.sent", .count = quantity, .friendCode = relation.friendCode});
    json::object view = GiftView(relation, terms);
    view["playerId"] = std::to_string(call.player.id);
    view["relationId"] = std::to_string(relation.id);
    view["itemCode"] = code;
    view["usedCount"] = quantity;
    view["remainQuantity"] = Owned(call.player, code);
    view["appliedDelta"] = applied;
    view["requestedDelta"] = terms.delta * quantity;
    return view;
}

}  // namespace

std::span<const Endpoint> FriendGiftEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/friend/gift/preview", "relationId i, itemCode s", PreviewGift},
        {"POST", "/game/friend/gift/send", "relationId i, itemCode s, quantity i", SendGift},
    };
    return table;
}

}  // namespace localserver
