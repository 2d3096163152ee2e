#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "GameServerApi/People/ChatModels.h"
#include "MainGame/MainGame.h"

namespace MainGame {

struct CharacterConfigSO;
struct NpcConfigSO;

// One bubble. Its speaker is in the catalogs of characters, if they know him.
struct MessageViewData {
    bool isSelf = false;
    std::string text;
    const NpcConfigSO* npcConfig = nullptr;
    const CharacterConfigSO* playerConfig = nullptr;
};

// The question of the day.
struct PendingDailyChat {
    int32_t topicId = 0;
    std::string dialogue;
    std::vector<ChatChoiceModel> choices;
    bool resolved = false;
};

// What one relation and the player have said since the login.
struct ConversationViewData {
    std::string npcIdentityCode;  // the relation id while the character is not known
    std::string displayName;      // "朋友" until then; may be a key of the translations
    const NpcConfigSO* npcConfig = nullptr;
    int32_t relationId = 0;
    std::string lastMessage;
    int32_t unreadCount = 0;
    int32_t chatDoneCount = 0, chatTotalCount = 0;  // topics answered, and received
    std::vector<MessageViewData> messages;          // oldest first
    bool needsBackfill = false;                     // the roster has not yet said who it is
    std::optional<PendingDailyChat> pendingChat;

    bool HasOpenQuestion() const { return pendingChat && !pendingChat->resolved; }
    // What is empty or none stays as it was.
    void Backfill(const std::string& identityCode, const std::string& name, const NpcConfigSO* npc);
};

}  // namespace MainGame
