/*
 * Describes the chats with a relation as they pass between server and game. A topic brings its
 * choices, the `position` of the picked choice goes back in the request, and the result tells
 * which metric moved and the reply.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// Has no relation id, since `FriendServerApi::Chat` puts that into the path. The same method
// requires a `topicId` of at least 1.
struct ChatRequest {
    int32_t topicId = 0, position = 0;
    DESCRIBE(ChatRequest, Record, topicId, position)
};

// How an answer was taken.
struct FriendChatResult {
    int32_t relationId = 0, friendId = 0, status = 0;
    std::string metricField;  // "affection", "trust" or "intimacy"
    int32_t metricValue = 0, metricBase = 0, metricPct = 0, deltaApplied = 0, interactCount = 0;
    std::string reply;
    DESCRIBE(FriendChatResult, Record, relationId, friendId, status, metricField, metricValue, metricBase, metricPct,
             deltaApplied, interactCount, reply)
};

struct ChatChoiceModel {
    int32_t position = 0;  // sent back as the answer
    int32_t choiceId = 0;  // key of the chat table
    std::string choiceText, reply;
    DESCRIBE(ChatChoiceModel, Record, position, choiceId, choiceText, reply)
};

struct ChatTopicModel {
    int32_t topicId = 0;
    std::string topicCode, dialogue;
    std::vector<ChatChoiceModel> choices;
    DESCRIBE(ChatTopicModel, Record, topicId, topicCode, dialogue, choices)
};

// Today's topic of one relation.
struct AnsweredChatTopicModel {
    int32_t relationId = 0;
    ChatTopicModel topic;
    bool answered = false;
    // Optional because 0 is the default of an ordinary `position`: an absent choice must stay
    // distinct from position 0.
    std::optional<int32_t> chosenPosition;
    std::string chosenText;
    std::optional<FriendChatResult> result;
    std::string answeredAt;
    DESCRIBE(AnsweredChatTopicModel, Record, relationId, topic, answered, chosenPosition, chosenText, result,
             answeredAt)
};

// Lists of relation ids.
struct FriendDailyStatusModel {
    int32_t totalFriends = 0;
    std::vector<int32_t> chattedToday, notChatted;
    // Optional, so that having no pending relation is not mistaken for an id.
    std::optional<int32_t> pendingRelationId;
    DESCRIBE(FriendDailyStatusModel, Record, totalFriends, chattedToday, notChatted, pendingRelationId)
};

}  // namespace ReZazerove
