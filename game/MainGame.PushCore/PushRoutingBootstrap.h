#pragma once
#include <string_view>

#include "ServerConnection/Pushes/PushRouteRegistry.h"

namespace ReZazerove {

// What the server pushes.
struct GamePushActionKeys {
    static constexpr std::string_view FriendTrainingFinished = "FRIEND_TRAINING_FINISHED",
                                      TrainingFinished = "TRAINING_FINISHED",
                                      TrainingVideoReady = "TRAINING_VIDEO_READY", PlayerDead = "PLAYER_DEAD",
                                      FriendDispatchFinished = "FRIEND_DISPATCH_FINISHED",
                                      PlayerSceneUnlocked = "PLAYER_SCENE_UNLOCKED", TaskCompleted = "TASK_COMPLETED",
                                      PlayerItemChangeResult = "PLAYER_ITEM_CHANGE_RESULT",
                                      SystemNotice = "SYSTEM_NOTICE", LoginAnnouncement = "LOGIN_ANNOUNCEMENT",
                                      GameEvent = "GAME_EVENT", ManagementIncome = "MANAGEMENT_INCOME",
                                      TaskProgress = "TASK_PROGRESS", FriendDailyChat = "FRIEND_DAILY_CHAT",
                                      StageLevelCompleted = "STAGE_LEVEL_COMPLETED",
                                      AchievementUnlocked = "ACHIEVEMENT_UNLOCKED", MailNew = "MAIL_NEW",
                                      FriendDowngraded = "FRIEND_DOWNGRADED";
};

namespace PushRoutingBootstrap {

// The table of this application: which push brings which fact, and what is read again when it cannot be understood.
PushRouteRegistry& Routes();
// Fills it with the game's routes. Those whose action is known already stay as they are.
void EnsureRegistered(PushRouteRegistry& routes = Routes());

}  // namespace PushRoutingBootstrap
}  // namespace ReZazerove
