#pragma once
#include <deque>
#include <functional>
#include <set>
#include <span>

#include "MainGame/Chat/ConversationViewData.h"
#include "core/Event.h"

namespace ReZazerove {
struct DailyChatArrivedFact;
}  // namespace ReZazerove

namespace MainGame {

struct FriendViewData;
struct NpcCatalogConfigSO;

// Merges pushed chats, fetched topics, the player's answers and the replies into one conversation for each relation.
// A topic counts once, whichever way it comes first, until the server asks it again. Conversations stay where they are
// until Clear.
class DailyChatInbox {
public:
    explicit DailyChatInbox(const NpcCatalogConfigSO* npcCatalog) : npcCatalog(npcCatalog) {}
    void SetPlayerConfig(const CharacterConfigSO* value) { playerConfig = value; }  // for the lines to come

    std::vector<const ConversationViewData*> GetConversations() const;  // oldest first
    const ConversationViewData* GetConversation(int32_t relationId) const;
    // Today's topic is here, or there is none. False again after an answer.
    bool IsTopicFetched(int32_t relationId) const { return topicFetched.contains(relationId); }
    bool IsOpen(int32_t relationId, int32_t topicId) const;  // waits for the player's answer
    bool IsAnswered(int32_t relationId, int32_t topicId) const {
        return answeredTopicIds.contains({relationId, topicId});
    }
    // Was asked before, and is answered or has given way to another. Topics come round.
    bool IsPast(int32_t relationId, int32_t topicId) const;
    Event<> OnChanged;

    void ApplyPush(const DailyChatArrivedFact& fact);
    // Both say how many topics were new. Topic id 0 means that there is none today.
    int ApplyTopics(std::span<const AnsweredChatTopicModel> topics);
    int ApplyTopic(int32_t relationId, const AnsweredChatTopicModel& answered);
    void ApplyFriends(std::span<const FriendViewData> roster);
    void ApplyAnswer(int32_t relationId, int32_t topicId, const std::string& choiceText, const std::string& reply = "");
    // What is still to be answered, after a change of language. What has been said stays as it was said.
    void TranslateQuestions(const std::function<void(ChatTopicModel&)>& translate);
    void AppendReply(int32_t relationId, const std::string& reply);
    void MarkRead(int32_t relationId);  // raises nothing
    void Clear();

private:
    ConversationViewData* Find(int32_t relationId);
    ConversationViewData& EnsureConversation(int32_t relationId);
    ConversationViewData& GetOrCreateConversation(const DailyChatArrivedFact& fact);
    void RestoreAnswer(ConversationViewData& conversation, const AnsweredChatTopicModel& answered) const;
    void AddPlayerLine(ConversationViewData& conversation, const std::string& text) const;

    std::deque<ConversationViewData> conversations;
    std::set<std::pair<int32_t, int32_t>> appliedTopicIds, answeredTopicIds;  // relation, topic
    std::set<int32_t> topicFetched;
    const NpcCatalogConfigSO* npcCatalog;
    const CharacterConfigSO* playerConfig = nullptr;
};

}  // namespace MainGame
