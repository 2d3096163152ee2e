/*
 * Keeps one chat history for each relation in memory and merges pushes, fetched topics, the
 * player's answers and delayed replies into it. Two sets of relation and topic pairs steer this:
 * appliedTopicIds keeps a question from entering twice, and answeredTopicIds, together with
 * pendingChat, tells whether it is over. A new question lands in pendingChat, ApplyAnswer resolves
 * it there, and AppendReply adds the friend's words later. OnChanged is raised last, when the
 * history, the counts and the sets agree again, so listeners may read the inbox at once.
 */
#include "MainGame/Chat/DailyChatInbox.h"

#include <algorithm>

#include "GameServerApi/People/FriendModels.h"
#include "MainGame/Common/People/Characters.h"
#include "MainGame/Friends/FriendViewData.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Log.h"

namespace MainGame {
namespace {

// The line takes the config that the conversation has at this moment. If the friend is still
// unknown, that is null, and Backfill fills it in later.
void AddFriendLine(ConversationViewData& conversation, const std::string& text) {
    conversation.messages.push_back({.text = text, .npcConfig = conversation.npcConfig});
    conversation.lastMessage = text;
}

// Not twice in a row.
void AddQuestionLine(ConversationViewData& conversation, const std::string& dialogue) {
    // Only the last line is compared. The same question after an answer is a new line, since the
    // player's or the friend's words stand between.
    if (conversation.messages.empty() || conversation.messages.back().text != dialogue)
        AddFriendLine(conversation, dialogue);
    conversation.lastMessage = dialogue;
}

ChatChoiceModel ToModel(const DailyChatChoiceData& choice) {
    // Checked before the cast, which would cut a larger number down to another choice's id:
    // 4294967297 would become 1. Whatever lies outside 1 to INT32_MAX becomes 0, and the choice
    // keeps its position and texts.
    const bool isTableId = choice.choiceId >= 1 && choice.choiceId <= INT32_MAX;
    return {.position = choice.position,
            .choiceId = isTableId ? static_cast<int32_t>(choice.choiceId) : 0,
            .choiceText = choice.choiceText,
            .reply = choice.reply};
}

}  // namespace

// Empty or null arguments leave the present value alone, so a partial identity never wipes out a
// better one. The flag falls in either case.
void ConversationViewData::Backfill(const std::string& identityCode, const std::string& name, const NpcConfigSO* npc) {
    if (!identityCode.empty()) npcIdentityCode = identityCode;
    if (!name.empty()) displayName = name;
    if (npc) npcConfig = npc;
    // Lines that were added before the friend was known get the config too. The player's own lines
    // carry playerConfig instead and are passed over.
    for (MessageViewData& message : messages)
        if (!message.isSelf) message.npcConfig = npcConfig;
    needsBackfill = false;
}

// ---- Conversations

std::vector<const ConversationViewData*> DailyChatInbox::GetConversations() const {
    std::vector<const ConversationViewData*> all;
    for (const ConversationViewData& conversation : conversations) all.push_back(&conversation);
    return all;
}

const ConversationViewData* DailyChatInbox::GetConversation(int32_t relationId) const {
    const auto found = std::ranges::find(conversations, relationId, &ConversationViewData::relationId);
    return found == conversations.end() ? nullptr : &*found;
}

// The topic id must match as well: an answer to a question that has since been replaced finds it
// no longer open.
bool DailyChatInbox::IsOpen(int32_t relationId, int32_t topicId) const {
    const ConversationViewData* conversation = GetConversation(relationId);
    return conversation && conversation->HasOpenQuestion() && conversation->pendingChat->topicId == topicId;
}

// Say topics 3 and then 5 were applied for relation 7, and 5 is pending. Then 3 is past because 5
// took its place, 5 is not past until it is answered, and 9 is not past because it was never
// applied.
bool DailyChatInbox::IsPast(int32_t relationId, int32_t topicId) const {
    const ConversationViewData* conversation = GetConversation(relationId);
    const bool hasGivenWay = conversation && conversation->pendingChat && conversation->pendingChat->topicId != topicId;
    return IsAnswered(relationId, topicId) || (hasGivenWay && appliedTopicIds.contains({relationId, topicId}));
}

ConversationViewData* DailyChatInbox::Find(int32_t relationId) {
    // The cast is allowed because this method is not const, so the conversations it searches are
    // not const either.
    return const_cast<ConversationViewData*>(GetConversation(relationId));
}

ConversationViewData& DailyChatInbox::EnsureConversation(int32_t relationId) {
    if (ConversationViewData* known = Find(relationId)) return *known;
    conversations.push_back({.npcIdentityCode = std::to_string(relationId),
                             .displayName = GetText("朋友"),
                             .relationId = relationId,
                             .needsBackfill = true});
    return conversations.back();
}

// A known conversation comes back unchanged. A new one takes its identity from the push, with the
// bare friend code as the name if the catalog has no such character. needsBackfill stays set, so
// the roster still has the last word.
ConversationViewData& DailyChatInbox::GetOrCreateConversation(const DailyChatArrivedFact& fact) {
    if (ConversationViewData* known = Find(fact.relationId)) return *known;
    ConversationViewData& made = EnsureConversation(fact.relationId);
    if (!npcCatalog || fact.friendCode.empty()) return made;
    made.npcIdentityCode = fact.friendCode;
    made.npcConfig = npcCatalog->TryGetNpcByIdentityCode(fact.friendCode);
    made.displayName = made.npcConfig ? made.npcConfig->DisplayName() : fact.friendCode;
    return made;
}

// Names existing conversations and creates none: friends without a chat are passed over. A roster
// that isn't empty raises OnChanged even without a hit, so callers that run often should check
// first whether anybody is unnamed.
void DailyChatInbox::ApplyFriends(std::span<const FriendViewData> roster) {
    if (roster.empty()) return;
    int hits = 0;
    for (const FriendViewData& friendly : roster) {
        ConversationViewData* conversation = Find(friendly.relationId);
        if (!conversation || !npcCatalog || friendly.friendId.empty()) continue;
        const NpcConfigSO* npc = npcCatalog->TryGetNpcByIdentityCode(friendly.friendId);
        conversation->Backfill(friendly.friendId, npc ? npc->DisplayName() : friendly.friendId, npc);
        ++hits;
    }
    Log::Info("[DailyChatInbox] 朋友身份回填: 处理={}, 命中回填={}", roster.size(), hits);
    OnChanged();
}

void DailyChatInbox::MarkRead(int32_t relationId) {
    if (ConversationViewData* conversation = Find(relationId)) conversation->unreadCount = 0;
}

// Pointers from GetConversation and GetConversations are invalid from here on. The sets go
// together with the histories; a topic id left behind would block its question from the next,
// empty history.
void DailyChatInbox::Clear() {
    conversations.clear();
    appliedTopicIds.clear();
    answeredTopicIds.clear();
    topicFetched.clear();
    OnChanged();
}

// ---- Questions

void DailyChatInbox::ApplyPush(const DailyChatArrivedFact& fact) {
    const int32_t relationId = fact.relationId, topicId = fact.topicId;
    Log::Info("[DailyChatInbox] 收到每日聊天推送: relationId={}, friendName={}, topicId={}", relationId,
              fact.friendName.empty() ? "<null>" : fact.friendName, topicId);
    // Refused before anything is recorded, so such a push leaves neither a conversation nor an
    // applied topic.
    if (relationId < 1) return Log::Warning("[DailyChatInbox] FRIEND_DAILY_CHAT 推送缺 relationId，忽略。");
    // The emplace tests and records in one step. A push without a topic id can't be recognised
    // again, so it is let through each time.
    if (topicId > 0 && !appliedTopicIds.emplace(relationId, topicId).second)
        return Log::Info("[DailyChatInbox] 重复推送已忽略: relationId={}, topicId={}", relationId, topicId);

    ConversationViewData& conversation = GetOrCreateConversation(fact);
    AddQuestionLine(conversation, fact.dialogue);
    ++conversation.unreadCount;
    // A push without choices is only a line in the history and leaves an open question as it is.
    // One with choices replaces the pending question, which makes the earlier topic past.
    if (!fact.choices.empty()) {
        conversation.pendingChat = {.topicId = topicId, .dialogue = fact.dialogue};
        std::ranges::transform(fact.choices, std::back_inserter(conversation.pendingChat->choices), ToModel);
        Log::Info("[DailyChatInbox] 记录待答话题(推送): relationId={}, topicId={}, choices={}", relationId, topicId,
                  fact.choices.size());
    }
    if (topicId > 0) ++conversation.chatTotalCount;
    topicFetched.insert(relationId);
    Log::Info("[DailyChatInbox] 收到每日聊天: friend={}, friendCode={}, relationId={}, topicId={}",
              conversation.displayName, fact.friendCode, relationId, topicId);
    OnChanged();
}

int DailyChatInbox::ApplyTopics(std::span<const AnsweredChatTopicModel> topics) {
    int applied = 0;
    for (const AnsweredChatTopicModel& topic : topics)
        if (topic.relationId > 0) applied += ApplyTopic(topic.relationId, topic);
    return applied;
}

// Order matters here: first a topic that is asked again is forgotten, then the emplace decides
// whether it is new, and only a new one touches the counts and the history.
int DailyChatInbox::ApplyTopic(int32_t relationId, const AnsweredChatTopicModel& answered) {
    const ChatTopicModel& topic = answered.topic;
    ConversationViewData& conversation = EnsureConversation(relationId);
    // The insert marks the relation as fetched and tells whether it already was, which decides
    // below whether an unchanged result is worth an event.
    const bool wasFetched = !topicFetched.insert(relationId).second;
    // Without the two erasures the emplace below would take the topic for a duplicate and it would
    // stay closed. It also means that an outdated "not answered" would reopen a question, which is
    // why DailyChatService repeats fetches that an answer has overtaken.
    if (!answered.answered && IsPast(relationId, topic.topicId)) {  // it is asked again
        answeredTopicIds.erase({relationId, topic.topicId});
        appliedTopicIds.erase({relationId, topic.topicId});
    }
    if (topic.topicId == 0 || !appliedTopicIds.emplace(relationId, topic.topicId).second) {
        // Nothing new, but the first fetch still turns IsTopicFetched to true, and listeners must
        // hear of that. Later ones return silently.
        if (wasFetched) return 0;
        if (topic.topicId == 0)
            Log::Info("[DailyChatInbox] 今日无题目: relationId={}", relationId);
        else
            Log::Info("[DailyChatInbox] 题目已应用，跳过去重: relationId={}, topicId={}", relationId, topic.topicId);
        OnChanged();
        return 0;
    }

    ++conversation.chatTotalCount;
    AddQuestionLine(conversation, topic.dialogue);
    // An answered topic goes straight into the history and leaves pendingChat alone. Only an
    // unanswered one becomes the pending question.
    if (answered.answered) {
        answeredTopicIds.emplace(relationId, topic.topicId);
        RestoreAnswer(conversation, answered);
    } else {
        conversation.pendingChat = {.topicId = topic.topicId, .dialogue = topic.dialogue, .choices = topic.choices};
        Log::Info("[DailyChatInbox] 记录待答题目: relationId={}, topicId={}, choices={}", relationId, topic.topicId,
                  topic.choices.size());
    }
    OnChanged();
    return 1;
}

// Works on a copy of the open question, because the old dialogue is needed to find its line in the
// history and in lastMessage. open.dialogue is therefore overwritten last. Resolved questions are
// skipped.
void DailyChatInbox::TranslateQuestions(const std::function<void(ChatTopicModel&)>& translate) {
    for (ConversationViewData& conversation : conversations) {
        if (!conversation.HasOpenQuestion()) continue;
        PendingDailyChat& open = *conversation.pendingChat;
        ChatTopicModel topic{.topicId = open.topicId, .dialogue = open.dialogue, .choices = open.choices};
        translate(topic);
        for (MessageViewData& message : conversation.messages)
            if (message.text == open.dialogue) message.text = topic.dialogue;
        if (conversation.lastMessage == open.dialogue) conversation.lastMessage = topic.dialogue;
        open.dialogue = topic.dialogue;
        open.choices = topic.choices;
    }
    OnChanged();
}

// ---- Answers

void DailyChatInbox::AddPlayerLine(ConversationViewData& conversation, const std::string& text) const {
    conversation.messages.push_back({.isSelf = true, .text = text, .playerConfig = playerConfig});
    conversation.lastMessage = text;
}

// ApplyTopic has already added the question and raised the total, so this adds the player's line,
// then the reply, and raises only the done count. An empty text adds no line.
void DailyChatInbox::RestoreAnswer(ConversationViewData& conversation, const AnsweredChatTopicModel& answered) const {
    const bool hasReply = answered.result && !answered.result->reply.empty();
    if (!answered.chosenText.empty()) AddPlayerLine(conversation, answered.chosenText);
    if (hasReply) AddFriendLine(conversation, answered.result->reply);
    ++conversation.chatDoneCount;
    Log::Info(
        "[DailyChatInbox] 恢复今日已答题目: relationId={}, topicId={}, chosenPos={}, hasReply={}, chatCount=({}/{})",
        conversation.relationId, answered.topic.topicId,
        answered.chosenPosition ? std::to_string(*answered.chosenPosition) : "null", TrueOrFalse(hasReply),
        conversation.chatDoneCount, conversation.chatTotalCount);
}

void DailyChatInbox::ApplyAnswer(int32_t relationId, int32_t topicId, const std::string& choiceText,
                                 const std::string& reply) {
    ConversationViewData* conversation = Find(relationId);
    if (!conversation) return;
    AddPlayerLine(*conversation, choiceText);
    if (!reply.empty()) AddFriendLine(*conversation, reply);
    answeredTopicIds.emplace(relationId, topicId);
    // Only the pending question counts as done. An answer to one that has been replaced still
    // enters the history but leaves the counts alone.
    if (IsOpen(relationId, topicId)) {
        conversation->pendingChat->resolved = true;
        // The total never falls behind the done count. A question pushed without a topic id was
        // not added to the total, so with 0 of 0 the done count becomes 1 and the total max(0, 1)
        // = 1.
        conversation->chatTotalCount = std::max(conversation->chatTotalCount, ++conversation->chatDoneCount);
    }
    // The next fetch counts as a first one again, so it raises OnChanged even if it brings the
    // same topic.
    topicFetched.erase(relationId);
    Log::Info("[DailyChatInbox] 玩家回答入历史: relationId={}, topicId={}, chatCount=({}/{})", relationId, topicId,
              conversation->chatDoneCount, conversation->chatTotalCount);
    OnChanged();
}

// The reply comes after a delay, and Clear may have run by then. In that case there is no
// conversation and the reply is dropped.
void DailyChatInbox::AppendReply(int32_t relationId, const std::string& reply) {
    ConversationViewData* conversation = Find(relationId);
    if (!conversation || reply.empty()) return;
    AddFriendLine(*conversation, reply);
    Log::Info("[DailyChatInbox] 追加朋友回应: relationId={}", relationId);
    OnChanged();
}

}  // namespace MainGame
