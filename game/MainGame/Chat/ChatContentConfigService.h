#pragma once
#include <span>

#include "GameServerApi/People/ChatModels.h"
#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

// A question of the daily chat.
struct ChatTopicConfig {
    int32_t topicId = 0;
    std::string topicCode;
    int32_t friendStatus = 0;
    std::string category;
    int32_t sortOrder = 0, isActive = 0;
    std::string dialogue;
};

// An answer to it, and what the friend says then.
struct ChatChoiceConfig {
    int32_t choiceId = 0, topicId = 0;
    std::string choiceKey;
    int32_t sortOrder = 0, delta = 0, isActive = 0;
    std::string text, reply;
};

// The words of the daily chat in the player's language. What the table lacks stays as the server said it.
class ChatContentConfigService final : public Table<ChatContentConfigService> {
public:
    ChatContentConfigService();

    size_t TopicCount() const { return topicsById.size(); }
    size_t ChoiceCount() const { return choiceCount; }
    const ChatTopicConfig* TryGetTopic(int32_t topicId) const;  // an unknown one is reported once
    const ChatChoiceConfig* TryGetChoice(int32_t choiceId) const;
    std::span<const ChatChoiceConfig> TryGetChoices(int32_t topicId) const;  // in their order

    std::string ResolveDialogue(int32_t topicId, const std::string& fallback) const;
    static std::string ResolveChoiceText(const ChatChoiceConfig* choice);
    static std::string ResolveReply(const ChatChoiceConfig* choice);

    // Choices are matched by their ids, never by their positions.
    void Enrich(ChatTopicModel& topic) const;
    void Enrich(AnsweredChatTopicModel& answered) const;
    void WarnMissingChoice(int32_t topicId, int32_t choiceId) const;

private:
    bool Apply(const Roots& roots) override;
    void ReadTopics(const pugi::xml_node& root);
    void ReadChoices(const pugi::xml_node& root);

    RowsBy<int32_t, ChatTopicConfig> topicsById;
    RowsBy<int32_t, std::vector<ChatChoiceConfig>> choicesByTopic;
    RowsBy<int32_t, ChatChoiceConfig> choicesById;
    size_t choiceCount = 0;
};

}  // namespace MainGame
