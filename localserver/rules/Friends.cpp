#include <algorithm>

#include "localserver/rules/Rules.h"

// The people whom a player knows: gifts and chats raise what they feel, a won challenge makes a friend a customer and a
// customer a member of the team, who then stands in the left or the right area.
namespace localserver {

namespace {

constexpr const char* MetricNames[] = {"affection", "trust", "intimacy"};
constexpr int FullMetric = 100;
constexpr Count WealthPerPair = 10;

const Row& Character(const World& world, const Relation& relation) {
    return world.tables.Find("Friends", "FriendCode", relation.friendCode);
}

Relation& RelationOf(Call& call) {
    for (Relation& relation : call.player.relations)
        if (relation.id == call.Integer("relationId")) return relation;
    throw Refusal{"FriendMessages.RELATION_NOT_FOUND"};
}

int Metric(const Relation& relation, int status) {
    return relation.status == status ? relation.metric : relation.status > status ? FullMetric : 0;
}

// What a gain comes to with this person: members of the team also look at what the player wears.
Count GainWith(const Call& call, const Relation& relation, Count gain) {
    return relation.status == 2 && gain > 0 ? Raised(gain, BonusesOf(call.world, call.player).intimacyPercent) : gain;
}

// Raises what the character feels and returns by how much.
int Raise(Call& call, Relation& relation, Count by) {
    const int before = relation.metric;
    relation.metric = static_cast<int>(std::clamp<Count>(before + by, 0, FullMetric));
    if (relation.status == 1 && before < FullMetric && relation.metric == FullMetric)
        Happened(call.world, call.player, {.event = "evt.metric.customer_trust", .friendCode = relation.friendCode});
    return relation.metric - before;
}

json::value Roster(Call& call) {
    json::array sides[3];
    const Count pending[3] = {0, PendingD(call.player, 1), PendingD(call.player, 2)};
    const auto pairs = call.player.counts.find("pairs");
    const Count paired = pairs == call.player.counts.end() ? 0 : pairs->second;  // each has taken a D from both areas
    for (const Relation& relation : call.player.relations) {
        const Row& row = Character(call.world, relation);
        sides[relation.zone].push_back({{"relationId", relation.id},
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
                                        {"iq", row.Integer("IQ") + relation.iq},
                                        {"eq", row.Integer("EQ") + relation.eq},
                                        {"aq", row.Integer("AQ") + relation.aq},
                                        {"level", relation.starLevel},
                                        {"experience", 0},
                                        {"interactCount", relation.interactCount},
                                        {"valueAtRisk", 0},
                                        {"vanishStatus", 0},
                                        {"acquiredAt", Moment(relation.acquiredAt)},
                                        {"metricBase", FullMetric},
                                        {"intimacyPct", Metric(relation, 2)},
                                        {"intimacyBonusPct", relation.status == 2 ? relation.metric / 10 : 0},
                                        {"downgradeProbabilityPct", relation.status == 2 ? 100 - relation.metric : 0},
                                        {"downgradeThresholdPct", 50}});
    }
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

json::value PlacementTree(Call& call) {
    json::object tree = {{"leftSide", json::array()}, {"rightSide", json::array()}};
    for (const Row& row : call.world.tables.Rows("Neighbours")) {
        if (row.Text("Side").empty()) continue;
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
    const bool related = !row.Text("Side").empty();
    return {{"memberId", "M" + std::to_string(call.player.id)},
            {"targetId", "M" + call.Text("playerId")},
            {"relationship", related ? "downline" : "none"},
            {"hasRelationship", related}};
}

// --- Gifts

struct GiftTerms {
    Count delta, sendable;
    Count mostAsked;  // by a game that knows only the item's own value
};

// Gifts alone take a friend only to the first cap; whoever is beyond it, and everybody else, can be won completely.
GiftTerms TermsOf(const Call& call, const Relation& relation) {
    constexpr int FriendCap = 70;
    const bool capped = relation.status == 0 && relation.friendCode != "ljh" && relation.metric < FriendCap;
    const int cap = capped ? FriendCap : FullMetric;
    const Row& gift = call.world.tables.Find("ItemData", "ItemCode", call.Text("itemCode"));
    const Count value = GiftValue(call.world, call.player, gift), delta = GainWith(call, relation, value);
    if (value <= 0) throw Refusal{"FriendMessages.NOT_A_GIFT"};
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
    const Count asked = call.Integer("quantity"), quantity = std::min(asked, terms.sendable);
    if (asked < 1 || asked > terms.mostAsked) throw Refusal{"FriendMessages.GIFT_TOO_MANY"};
    Take(call.player, code, quantity);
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

// --- The daily chat: one question a day from everybody

std::vector<const Row*> Choices(const World& world, int topicId) {
    std::vector<const Row*> choices;
    for (const Row& row : world.tables.Rows("ChatChoices"))
        if (row.Integer("TopicID") == topicId && row.Integer("IsActive") != 0) choices.push_back(&row);
    std::sort(choices.begin(), choices.end(),
              [](const Row* a, const Row* b) { return a->Integer("SortOrder") < b->Integer("SortOrder"); });
    return choices;
}

json::value TopicView(const World& world, const Relation& relation) {
    const Row& topic = world.tables.Find("ChatTopics", "TopicID", relation.topicId);
    json::array choices;
    for (const Row* row : Choices(world, relation.topicId))
        choices.push_back({{"position", choices.size() + 1},
                           {"choiceId", row->Integer("ChoiceID")},
                           {"choiceText", row->Text("ChoiceText")},
                           {"reply", row->Text("Reply")}});
    return {{"topicId", relation.topicId},
            {"topicCode", topic.Text("TopicCode")},
            {"dialogue", topic.Text("Dialogue")},
            {"choices", std::move(choices)}};
}

json::object ChatResult(const World& world, const Relation& relation, Count delta, const std::string& reply) {
    return {{"relationId", relation.id},
            {"friendId", Character(world, relation).Integer("FriendID")},
            {"status", relation.status},
            {"metricField", MetricNames[relation.status]},
            {"metricValue", relation.metric},
            {"metricBase", FullMetric},
            {"metricPct", relation.metric},
            {"deltaApplied", delta},
            {"interactCount", relation.interactCount},
            {"reply", reply}};
}

json::value Topics(Call& call) {
    json::array topics;
    AskQuestions(call.world, call.player);
    for (const Relation& relation : call.player.relations) {
        if ((call.Has("relationId") && relation.id != call.Integer("relationId")) || relation.topicId == 0) continue;
        json::object topic = {{"relationId", relation.id},
                              {"topic", TopicView(call.world, relation)},
                              {"answered", relation.position > 0},
                              {"chosenText", ""},
                              {"result", nullptr},
                              {"answeredAt", ""}};
        if (relation.position > 0) {
            const Row& choice = *Choices(call.world, relation.topicId).at(relation.position - 1);
            topic["chosenPosition"] = relation.position;
            topic["chosenText"] = choice.Text("ChoiceText");
            topic["result"] = ChatResult(call.world, relation, choice.Integer("Delta"), choice.Text("Reply"));
        }
        topics.push_back(std::move(topic));
    }
    return topics;
}

json::value AnswerChat(Call& call) {
    AskQuestions(call.world, call.player);
    Relation& relation = RelationOf(call);
    const auto choices = Choices(call.world, relation.topicId);
    const auto position = call.Integer("position");
    if (relation.topicId != call.Integer("topicId")) throw Refusal{"ChatMessages.TOPIC_OUTDATED"};
    if (relation.position > 0) throw Refusal{"ChatMessages.ALREADY_ANSWERED"};
    if (position < 1 || position > static_cast<Count>(choices.size())) throw Refusal{"ChatMessages.CHOICE_UNKNOWN"};
    const Row& choice = *choices[position - 1];
    relation.position = static_cast<int>(position);
    ++relation.interactCount;
    const int applied = Raise(call, relation, GainWith(call, relation, choice.Integer("Delta")));
    Happened(call.world, call.player, {.event = "evt.friend.chatted", .friendCode = relation.friendCode});
    return ChatResult(call.world, relation, applied, choice.Text("Reply"));
}

json::value DailyStatus(Call& call) {
    AskQuestions(call.world, call.player);
    json::array chatted, open;
    for (const Relation& relation : call.player.relations)
        (relation.position > 0 ? chatted : open).push_back(relation.id);
    json::value pending = open.empty() ? json::value(nullptr) : open.front();
    return {{"totalFriends", call.player.relations.size()},
            {"chattedToday", std::move(chatted)},
            {"notChatted", std::move(open)},
            {"pendingRelationId", std::move(pending)}};
}

// --- Customers, members and their areas

json::value Convert(Call& call) {
    Relation& relation = RelationOf(call);
    Player& player = call.player;
    const Row& row = Character(call.world, relation);
    const std::string category = row.Text("Category");
    const Quotients own = QuotientsOf(call.world, player);
    const double mine = category == "iq" ? own.iq : category == "eq" ? own.eq : own.aq;
    const double theirs = row.Number("Power") * (relation.status == 1 ? 1.5 : 1);

    json::array reasons;
    if (relation.status == 2) {
        reasons.push_back("already_final");
    } else if (row.Integer("Power") == 0) {
        reasons.push_back("status_not_convertible");
    } else {
        if (relation.metric < FullMetric) reasons.push_back("gate_not_full");
        if (mine < theirs) reasons.push_back("challenge_failed");
    }
    const bool won = reasons.empty();
    json::object result = {{"relationId", relation.id},
                           {"friendId", row.Integer("FriendID")},
                           {"category", category},
                           {"fromStatus", relation.status},
                           {"toStatus", won ? relation.status + 1 : relation.status},
                           {"converted", won},
                           {"challengePassed", mine >= theirs},
                           {"playerValue", mine},
                           {"monsterValue", theirs},
                           {"retryable", relation.status < 2 && row.Integer("Power") > 0},
                           {"reasons", std::move(reasons)},
                           {"gaps", json::array()}};
    if (mine < theirs)
        result["gaps"].as_array().push_back({{"key", category},
                                             {"label", category == "iq"   ? "认知"
                                                       : category == "eq" ? "思维"
                                                                          : "意志"},
                                             {"current", mine},
                                             {"required", theirs},
                                             {"gap", theirs - mine}});
    if (!won) throw Refusal{"FriendMessages.CONVERT_FAILED", {}, std::move(result)};
    ++relation.status;
    relation.metric = 0;
    Happened(
        call.world, player,
        {.event = relation.status == 1 ? "evt.customer.made" : "evt.downline.made", .friendCode = relation.friendCode});
    return result;
}

json::value SetZone(Call& call) {
    Relation& relation = RelationOf(call);
    const Count zone = call.Integer("zone");
    if (zone != 1 && zone != 2) throw Refusal{"FriendMessages.ZONE_UNKNOWN"};
    if (relation.status == 0) throw Refusal{"FriendMessages.ZONE_NOT_YET"};
    relation.zone = static_cast<int>(zone);
    const Count pairs = Collide(call.player);
    return {{"zone", zone}, {"pairEliminated", pairs}, {"goldWealthAdded", pairs * WealthPerPair}};
}

json::value CollideByHand(Call& call) {
    const Count pairs = Collide(call.player);
    return {{"pairs", pairs},
            {"goldWealthAdded", pairs * WealthPerPair},
            {"zone1Remaining", PendingD(call.player, 1)},
            {"zone2Remaining", PendingD(call.player, 2)}};
}

// --- The catalogue of everybody, and those who are won with shards

json::object ConditionOf(const Row& row) {
    if (row.Text("Condition").empty()) return {};
    return {{"field", row.Text("Condition")}, {"value", row.Integer("ConditionValue")}};
}

const Relation* Known(const Player& player, const Row& row) {
    for (const Relation& relation : player.relations)
        if (relation.friendCode == row.Text("FriendCode")) return &relation;
    return nullptr;
}

json::value Catalog(Call& call) {
    json::array items;
    Count unlocked = 0;
    for (const Row& row : call.world.tables.Rows("Friends")) {
        const Relation* relation = Known(call.player, row);
        const Count required = row.Integer("ConditionValue"), current = DownlineCount(call.player);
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
    const std::size_t total = items.size();
    return {{"items", std::move(items)}, {"total", total}, {"unlockedCount", unlocked}};
}

json::value UnlockByShards(Call& call) {
    if (call.Text("itemCode") != item::Shard) throw Refusal{"AssetMessages.ITEM_NOT_USABLE"};
    const Count downlines = DownlineCount(call.player);
    const Row* wanted = nullptr;
    for (const Row& row : call.world.tables.Rows("Friends")) {
        const bool asked =
            call.Has("friendId") ? row.Integer("FriendID") == call.Integer("friendId") : row.Integer("Fragments") > 0;
        if (asked && !wanted && !Known(call.player, row)) wanted = &row;
    }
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
    Take(call.player, item::Shard, wanted->Integer("Fragments"));
    const Relation& relation = Befriend(call.world, call.player, wanted->Text("FriendCode"));
    Happened(call.world, call.player, {.event = "evt.friend.made", .friendCode = relation.friendCode});
    return {{"relationId", std::to_string(relation.id)},
            {"friendId", wanted->Text("FriendID")},
            {"friendCode", relation.friendCode},
            {"friendName", wanted->Text("FriendName")},
            {"friendRarity", wanted->Text("Rarity")}};
}

constexpr Endpoint Table[] = {
    {"GET", "/game/friend/placement_tree", "", PlacementTree},
    {"GET", "/game/friend/friend_downlines", "", Roster},
    {"GET", "/game/friend/relation/{playerId}", "playerId s", RelationTo},
    {"GET", "/game/friend/gift/preview", "relationId i, itemCode s", PreviewGift},
    {"POST", "/game/friend/gift/send", "relationId i, itemCode s, quantity i", SendGift},
    {"GET", "/game/friend/chat/topic", "relationId i?", Topics},
    {"GET", "/game/friend/chat/daily-status", "", DailyStatus},
    {"POST", "/game/friend/{relationId}/chat", "relationId i, topicId i, position i", AnswerChat},
    {"POST", "/game/friend/{relationId}/convert", "relationId i", Convert},
    {"POST", "/game/friend/{relationId}/zone", "relationId i, zone i", SetZone},
    {"POST", "/game/friend/d-collision", "", CollideByHand},
    {"GET", "/game/friend/catalog", "", Catalog},
    {"POST", "/game/friend/unlock-by-fragment", "itemCode s, friendId i?", UnlockByShards},
};

}  // namespace

std::span<const Endpoint> FriendEndpoints() {
    return Table;
}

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
    const int poorer = PendingD(player, 1) <= PendingD(player, 2) ? 1 : 2;
    player.areaD[poorer] += quantity - quantity / 2;
    player.areaD[3 - poorer] += quantity / 2;
    player.counts["d"] += quantity;
}

// One D of the left area and one of the right make a pair, and pairs make wealth.
Count Collide(Player& player) {
    const Count pairs = std::min(PendingD(player, 1), PendingD(player, 2));
    Count left[3] = {0, pairs, pairs};
    for (Relation& relation : player.relations) {
        const Count used = std::min<Count>(left[relation.zone], relation.pendingD);
        left[relation.zone] -= used;
        relation.pendingD -= static_cast<int>(used);
    }
    for (auto& [zone, d] : player.areaD) d -= left[zone];
    player.counts["pairs"] += pairs;
    Give(player, item::Wealth, pairs * WealthPerPair);
    return pairs;
}

Count DownlineCount(const Player& player) {
    return std::count_if(player.relations.begin(), player.relations.end(),
                         [](const Relation& relation) { return relation.status == 2; });
}

Count PendingD(const Player& player, int zone) {
    Count sum = player.areaD.contains(zone) ? player.areaD.at(zone) : 0;
    for (const Relation& relation : player.relations)
        if (relation.zone == zone) sum += relation.pendingD;
    return sum;
}

std::vector<const Relation*> AskQuestions(const World& world, Player& player) {
    std::vector<const Relation*> asked;
    const std::string today = Day(world.Now());
    for (Relation& relation : player.relations) {
        if (relation.chatDay == today) continue;
        std::vector<int> topics;
        for (const Row& row : world.tables.Rows("ChatTopics"))
            if (row.Integer("FriendStatus") == relation.status && row.Integer("IsActive") != 0)
                topics.push_back(static_cast<int>(row.Integer("TopicID")));
        if (topics.empty()) continue;
        relation.chatDay = today;
        relation.topicId = topics[(world.Now() / 86400 + relation.id) % topics.size()];
        relation.position = 0;
        asked.push_back(&relation);
    }
    return asked;
}

void TellQuestions(World& world, Player& player) {
    for (const Relation* relation : AskQuestions(world, player)) {
        const Row& row = Character(world, *relation);
        world.Tell(player, "FRIEND_DAILY_CHAT",
                   {{"relationId", relation->id},
                    {"friendId", row.Integer("FriendID")},
                    {"friendCode", relation->friendCode},
                    {"friendName", row.Text("FriendName")},
                    {"friendRarity", row.Text("Rarity")},
                    {"status", relation->status},
                    {"topic", TopicView(world, *relation)}});
    }
}

}  // namespace localserver
