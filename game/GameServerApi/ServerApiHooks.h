#pragma once
#include <functional>
#include <string>

#include "GameServerApi/Career/TaskModels.h"
#include "GameServerApi/People/ChatModels.h"

namespace ReZazerove {

// What the rest of the game adds to the server's answers. Whoever owns a table or service installs its part; until then
// the server's own words stand.
struct ServerApiHooks {
    static ServerApiHooks& Current();

    // Texts, rewards and triggers of a task from the design table.
    std::function<void(GameTaskItemModel&)> applyTaskContent;
    // A task's name by template id; empty when the table has none.
    std::function<std::string(int32_t templateId)> taskName;
    // Question, answers and replies of a chat in the player's language.
    std::function<void(AnsweredChatTopicModel&)> applyChatContent;
    // "zh-CN", "zh-HK" or "en-US".
    std::function<std::string()> clientLanguageCode;
    // Forgets everything that the game knows about the player who logs out.
    std::function<void()> resetSession;
};

}  // namespace ReZazerove
