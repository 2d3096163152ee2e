/*
 * Holds what GmServerApi posts and what it gets back, in pairs: a Request goes out and the Data of
 * the same name returns. Plain fields start at 0, false or empty, so they cannot tell a missing
 * value from a real one; std::optional is used where that difference has to be kept. Each DESCRIBE
 * repeats the fields of its record, so a new field belongs in both places.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/formats/Json.h"

namespace ReZazerove {

struct GmTaskAdvanceRequest {
    std::string command;
    DESCRIBE(GmTaskAdvanceRequest, Record, command)
};

struct GmTaskAdvanceData {
    std::string command, targetTaskCode;
    int32_t targetTaskStatus = 0;
    std::string status;
    std::vector<std::string> completedTaskCodes, createdTaskCodes;
    DESCRIBE(GmTaskAdvanceData, Record, command, targetTaskCode, targetTaskStatus, status, completedTaskCodes,
             createdTaskCodes)
};

// Both defaults are 0, which ClearStage does not accept, so both have to be filled in.
struct GmStageClearRequest {
    int32_t sceneId = 0, level = 0;
    DESCRIBE(GmStageClearRequest, Record, sceneId, level)
};

struct GmStageClearData {
    int32_t sceneId = 0;
    std::string sceneCode;
    int32_t currentLevel = 0, maxLevel = 0;
    DESCRIBE(GmStageClearData, Record, sceneId, sceneCode, currentLevel, maxLevel)
};

struct GmManagementLevelRequest {
    int32_t level = 0;
    DESCRIBE(GmManagementLevelRequest, Record, level)
};

struct GmManagementLevelData {
    int32_t playerId = 0, previousLevel = 0, currentLevel = 0;
    double upgradeCost = 0, topupAmount = 0;
    DESCRIBE(GmManagementLevelData, Record, playerId, previousLevel, currentLevel, upgradeCost, topupAmount)
};

// Has the same shape as GmManagementLevelRequest but goes to another endpoint, so the two levels
// are not interchangeable.
struct GmStageUnlockRequest {
    int32_t level = 0;
    DESCRIBE(GmStageUnlockRequest, Record, level)
};

struct GmStageUnlockData {
    int32_t currentLevel = 0, maxLevel = 0, unlockedTables = 0;
    DESCRIBE(GmStageUnlockData, Record, currentLevel, maxLevel, unlockedTables)
};

struct GmTestMailRequest {
    // No value and an empty string are two different things here.
    std::optional<std::string> typeIdentifier;
    int32_t count = 0;
    DESCRIBE(GmTestMailRequest, Record, typeIdentifier, count)
};

struct GmTestMailData {
    int32_t playerId = 0;
    std::string typeIdentifier;
    int32_t mailType = 0;
    std::vector<int32_t> mailIds;
    DESCRIBE(GmTestMailData, Record, playerId, typeIdentifier, mailType, mailIds)
};

struct GmLifeWeaknessRequest {
    // For either time, 0 is a real setting and no value means no change, which is why these are
    // not plain numbers.
    std::optional<int32_t> lifeRemainingSeconds, weaknessElapsedSeconds;
    bool resetLoseDownlineMark = false, revive = false;
    DESCRIBE(GmLifeWeaknessRequest, Record, lifeRemainingSeconds, weaknessElapsedSeconds, resetLoseDownlineMark, revive)
};

// The optional fields keep an answer that was left out apart from false or 0. Check that a value
// is there before reading it.
struct GmLifeWeaknessData {
    std::optional<bool> isDead;
    std::optional<int32_t> deadNum, weaknessElapsedSeconds;
    std::optional<double> weakIncomeReductionPct;
    std::optional<int32_t> weakLoseDownlineInSeconds, rDownlineCount;
    std::optional<bool> willLoseDownline;
    Json applied;
    JsonExtra extra;  // everything else that the server tells
    DESCRIBE(GmLifeWeaknessData, Record, isDead, deadNum, weaknessElapsedSeconds, weakIncomeReductionPct,
             weakLoseDownlineInSeconds, rDownlineCount, willLoseDownline, applied, extra)
};

}  // namespace ReZazerove
