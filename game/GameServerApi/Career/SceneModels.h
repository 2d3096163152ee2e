/*
 * Holds the records for venues and their matches. A venue is listed, checked for access, unlocked
 * and entered; entering yields a matchId, which goes back in SettleMinigameRequest together with
 * the result. The settle result then carries the level after the match. Requirements, bonuses and
 * rewards are kept as raw Json, so their readers have to check the shape themselves.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/formats/Json.h"

namespace ReZazerove {

// A venue of the town.
struct SceneModel {
    int32_t sceneId = 0;
    std::string sceneName;   // also the name of the scene that it loads
    int32_t energyCost = 0;  // of one match
    Json unlockRequirement;
    bool isUnlocked = false, canUnlock = false;
    // An empty optional is unequal to 0, so `isActive == 0` is true only for a venue that was
    // really reported as closed. Using value_or(0) would also close the venues for which nothing
    // was sent.
    std::optional<int32_t> isActive;  // 0 is closed, nothing is open
    DESCRIBE(SceneModel, Record, sceneId, sceneName, energyCost, unlockRequirement, isUnlocked, canUnlock, isActive)
};

struct SceneFriendModel {
    int32_t friendId = 0;
    std::string friendCode, friendName, rarity;
    float baseAffection = 0, baseTrust = 0, iq = 0, eq = 0, aq = 0;
    Json skillBonus, storyFlow;
    bool isNew = false, isUnlocked = false;
    DESCRIBE(SceneFriendModel, Record, friendId, friendCode, friendName, rarity, baseAffection, baseTrust, iq, eq, aq,
             skillBonus, storyFlow, isNew, isUnlocked)
};

// `isUnlocked`, `canUnlock` and `canEnter` are separate answers, so do not derive one from
// another; an unlocked venue may still report `canEnter` as false.
struct SceneAccessModel {
    bool canEnter = false, isUnlocked = false, canUnlock = false;
    Json unlockRequirement, failedRequirements, currentValues;
    DESCRIBE(SceneAccessModel, Record, canEnter, isUnlocked, canUnlock, unlockRequirement, failedRequirements,
             currentValues)
};

struct GameSceneStageProgressModel {
    int32_t playerId = 0;
    std::optional<int32_t> sceneId;
    std::string sceneCode;
    int32_t currentLevel = 0;  // of the next match
    int32_t maxLevel = 0;
    std::optional<int32_t> energy;
    DESCRIBE(GameSceneStageProgressModel, Record, playerId, sceneId, sceneCode, currentLevel, maxLevel, energy)
};

// Has no fields because the scene id travels in the address; it still gives the post a body.
struct UnlockSceneRequest {
    DESCRIBE(UnlockSceneRequest, Record)
};

// `alreadyUnlocked` lets a repeated unlock be told from a first one within a normal result.
struct GameSceneUnlockResultModel {
    int32_t sceneId = 0;
    std::string sceneCode, sceneName, unlockedAt;
    bool alreadyUnlocked = false;
    DESCRIBE(GameSceneUnlockResultModel, Record, sceneId, sceneCode, sceneName, unlockedAt, alreadyUnlocked)
};

struct EnterSceneRequest {
    DESCRIBE(EnterSceneRequest, Record)
};

// An open match.
struct GameSceneEnterResultModel {
    int32_t playerId = 0, sceneId = 0, energyCost = 0, energyBefore = 0, energyAfter = 0;
    std::string matchId;  // settles it
    int32_t currentLevel = 0;
    // This is a text while `serverTime` is a number, so the two cannot be compared without
    // converting one of them.
    std::string expiresAt;
    int64_t serverTime = 0;
    DESCRIBE(GameSceneEnterResultModel, Record, playerId, sceneId, energyCost, energyBefore, energyAfter, matchId,
             currentLevel, expiresAt, serverTime)
};

struct SettleMinigameRequest {
    std::string matchId, result;
    DESCRIBE(SettleMinigameRequest, Record, matchId, result)
};

// `status` speaks of this settle call, `result` of the match. With "duplicate" the match had been
// settled by an earlier call, so its rewards should not be presented as a second gain.
struct GameMatchSettleResultModel {
    int32_t playerId = 0;
    std::string sceneCode, matchId;
    std::string status;  // "success", or "duplicate" when it was settled before
    std::string result;
    int32_t currentLevel = 0;  // afterwards
    Json rewards;              // [{"itemCode":…,"quantity":…}]
    DESCRIBE(GameMatchSettleResultModel, Record, playerId, sceneCode, matchId, status, result, currentLevel, rewards)
};

}  // namespace ReZazerove
