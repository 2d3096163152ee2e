/*
 * Holds the records for the task list and for claiming a task. The list is split into main, daily
 * and novice tasks plus at most one cycle task. A claim sends the taskId and returns the rewards
 * and, where there is one, the task that follows, so the list can be updated from the answer.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "GameServerApi/Belongings/RewardModels.h"
#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// Texts, rewards and triggers come from the design table where it has the task.
struct GameTaskItemModel {
    int32_t taskId = 0;
    int32_t templateId = 0;  // below 1: none
    std::string taskCode, taskName;
    std::string taskCategory;  // "main" …
    std::string description, iconUrl;
    int32_t currentProgress = 0, targetValue = 0;
    // Decide by this value whether a task can be claimed, not by comparing progress with target: 1
    // is the state between done and claimed.
    int32_t status = 0;  // 0 open, 1 done, 2 claimed
    int32_t sortOrder = 0;
    RewardConfig rewardConfig;
    int32_t cycleIteration = 0;
    std::string expiresAt, createdAt;
    std::vector<std::string> triggerEventTypes;
    std::string triggerSceneCode, triggerFriendCode;
    DESCRIBE(GameTaskItemModel, Record, taskId, templateId, taskCode, taskName, taskCategory, description, iconUrl,
             currentProgress, targetValue, status, sortOrder, rewardConfig, cycleIteration, expiresAt, createdAt,
             triggerEventTypes, triggerSceneCode, triggerFriendCode)
};

struct GameTaskListResultModel {
    std::vector<GameTaskItemModel> mainTasks, dailyTasks, noviceTasks;
    // Empty when no cycle task was sent, so test it before use; `cycleCompleted` is reported
    // separately.
    std::optional<GameTaskItemModel> cycleTask;
    bool cycleCompleted = false;
    DESCRIBE(GameTaskListResultModel, Record, mainTasks, dailyTasks, noviceTasks, cycleTask, cycleCompleted)
};

struct ClaimTaskRequest {
    int32_t taskId = 0;
    // May stay empty, unlike the plain taskId beside it.
    Maybe<std::string> clientEventId;
    DESCRIBE(ClaimTaskRequest, Record, taskId, clientEventId)
};

struct TaskClaimResultModel {
    int32_t taskId = 0, templateId = 0;
    std::string taskCode, taskName;
    std::vector<RewardItem> rewards;
    // Empty when no further task was sent, which is a normal result of a claim.
    std::optional<GameTaskItemModel> nextTask;  // of the same line
    DESCRIBE(TaskClaimResultModel, Record, taskId, templateId, taskCode, taskName, rewards, nextTask)
};

}  // namespace ReZazerove
