#pragma once
#include <functional>

#include "MainGame/MainGame.h"
#include "core/Task.h"

namespace MainGame {

// In case a push was lost: while the town is there and a main task waits for a chat, it asks for the friends' questions
// every half minute.
class ChatTaskWatch : public Object {
public:
    static constexpr double TaskWatchPollSeconds = 30;
    static constexpr std::string_view ChatTaskEventType = "evt.friend.chatted";

    explicit ChatTaskWatch(std::function<TaskHandle()> pullChatTopics) : pullChatTopics(std::move(pullChatTopics)) {}
    void Begin();  // with each session
    void End();
    void NotifyMainSceneActive(bool active);

private:
    void EvaluateChatTaskGate();
    void RefreshTaskWatch();
    Task TaskWatchLoop();

    std::function<TaskHandle()> pullChatTopics;
    bool chatTaskGated = false, mainSceneActive = false;
    TaskHandle taskWatchRoutine;
};

}  // namespace MainGame
