/*
 * Gives a friend one question a day, takes the player's choice and turns it into a change of that
 * friend's feelings. The state lies in the Relation: topicId and chatDay hold what was asked and
 * when, position is 0 until there is an answer, and chatGain keeps its effect for later views. The
 * endpoints call TellQuestions before they read any of this, so the questions of a new day are set
 * and announced by whichever request comes first. Further calls on that day find them set and
 * announce nothing.
 */
#include <algorithm>

#include "localserver/rules/Friends.h"

// The daily chat: one question a day from everybody, and what the answer does to their feelings.
namespace localserver {

namespace {

json::value TopicView(const World& world, const Relation& relation) {
    const Row& topic = world.tables.Find("ChatTopics", "TopicID", relation.topicId);
    json::array choices;
    // The positions count from 1 in the order that Choices gives. AnswerChat resolves a position
    // with the same function, so what the player saw and what he picks stay in step.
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

// Each day another one, and while there are enough for everybody, nobody asks what somebody else has asked today.
int QuestionOfTheDay(const World& world, const Player& player, const Relation& relation, std::vector<int> topics) {
    // The number of the day plus the relation's id picks the start, so it moves on by one each day
    // and differs between neighbours. With 5 topics, day 20000 and id 7 it is 20007 % 5 = 2, and 3
    // the day after. The list must not be empty, or this divides by zero.
    const auto first = ((world.Now() + AheadOfUtc) / 86400 + relation.id) % static_cast<Count>(topics.size());
    std::rotate(topics.begin(), topics.begin() + first, topics.end());
    const std::string today = Day(world.Now());
    const auto isNew = [&](int topic) {
        return std::ranges::none_of(
            player.relations, [&](const Relation& other) { return other.chatDay == today && other.topicId == topic; });
    };
    // The search goes on from the friend's own start and takes the first topic not asked today. If
    // all are taken he repeats his first one, so there is always a question.
    const auto found = std::ranges::find_if(topics, isNew);
    return found == topics.end() ? topics.front() : *found;
}

std::vector<const Relation*> AskQuestions(const World& world, Player& player) {
    std::vector<const Relation*> asked;
    const std::string today = Day(world.Now());
    for (Relation& relation : player.relations) {
        // Makes the call repeatable: whoever was asked today keeps his question and his answer,
        // even if his status changes meanwhile.
        if (relation.chatDay == today) continue;
        std::vector<int> topics;
        for (const Row& row : world.tables.Rows("ChatTopics"))
            if (row.Integer("FriendStatus") == relation.status && row.Integer("IsActive") != 0)
                topics.push_back(static_cast<int>(row.Integer("TopicID")));
        // Without a fitting topic the relation stays untouched, chatDay included, so the next call
        // tries again.
        if (topics.empty()) continue;
        // Stored at once, because the friends later in this loop must see the topic as taken.
        relation.topicId = QuestionOfTheDay(world, player, relation, std::move(topics));
        relation.chatDay = today;
        relation.position = 0;
        // The pointers lead into player.relations and hold until that list changes.
        asked.push_back(&relation);
    }
    return asked;
}

json::value Topics(Call& call) {
    json::array topics;
    TellQuestions(call.world, call.player);
    for (const Relation& relation : call.player.relations) {
        // A topicId of 0 means that he has not been asked anything yet. With a relationId in the
        // call, the others are left out.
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
            // Shows the gain stored with the answer; working it out again could differ, as the
            // feelings have changed since.
            topic["result"] = ChatResult(call.world, relation, relation.chatGain, choice.Text("Reply"));
        }
        topics.push_back(std::move(topic));
    }
    return topics;
}

json::value AnswerChat(Call& call) {
    // After midnight this replaces yesterday's question, which is how an old topicId from the game
    // is noticed below.
    TellQuestions(call.world, call.player);
    Relation& relation = RelationOf(call);
    const auto choices = Choices(call.world, relation.topicId);
    const auto position = call.Integer("position");
    if (relation.topicId != call.Integer("topicId")) throw Refusal{"ChatMessages.TOPIC_OUTDATED"};
    if (relation.position > 0) throw Refusal{"ChatMessages.ALREADY_ANSWERED"};
    // All refusals come before the first change, so a refused answer can be sent again. With three
    // choices, 1 to 3 are accepted.
    if (position < 1 || position > static_cast<Count>(choices.size())) throw Refusal{"ChatMessages.CHOICE_UNKNOWN"};
    const Row& choice = *choices[position - 1];
    relation.position = static_cast<int>(position);
    relation.choiceId = static_cast<int>(choice.Integer("ChoiceID"));
    ++relation.interactCount;
    // Keeps what Raise returns and not the Delta of the table, so the answer tells what was really
    // applied.
    relation.chatGain = Raise(call, relation, GainWith(call, relation, choice.Integer("Delta")));
    Happened(call.world, call.player, {.event = "evt.friend.chatted", .friendCode = relation.friendCode});
    return ChatResult(call.world, relation, relation.chatGain, choice.Text("Reply"));
}

json::value DailyStatus(Call& call) {
    TellQuestions(call.world, call.player);
    json::array chatted, open;
    for (const Relation& relation : call.player.relations)
        (relation.position > 0 ? chatted : open).push_back(relation.id);
    // The first open friend is copied before the list is moved into the answer below.
    json::value pending = open.empty() ? json::value(nullptr) : open.front();
    return {{"totalFriends", call.player.relations.size()},
            {"chattedToday", std::move(chatted)},
            {"notChatted", std::move(open)},
            {"pendingRelationId", std::move(pending)}};
}

}  // namespace

std::span<const Endpoint> ChatEndpoints() {
    // Static, because the span that is returned only points to it.
    static constexpr Endpoint table[] = {
        {"GET", "/game/friend/chat/topic", "relationId i?", Topics},
        {"GET", "/game/friend/chat/daily-status", "", DailyStatus},
        {"POST", "/game/friend/{relationId}/chat", "relationId i, topicId i, position i", AnswerChat},
    };
    return table;
}

std::vector<const Row*> Choices(const World& world, int topicId) {
    std::vector<const Row*> choices;
    for (const Row& row : world.tables.Rows("ChatChoices"))
        if (row.Integer("TopicID") == topicId && row.Integer("IsActive") != 0) choices.push_back(&row);
    // Rows of one topic need different SortOrder values, since std::sort does not promise any
    // order among equals.
    std::sort(choices.begin(), choices.end(),
              [](const Row* a, const Row* b) { return a->Integer("SortOrder") < b->Integer("SortOrder"); });
    return choices;
}

void TellQuestions(World& world, Player& player) {
    // Announces just the questions set in this call, so the player gets one message for each
    // friend and day.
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
