/*
 * Holds the records of the player's account: the profile, the professions with their buffs, the
 * VIP levels, and small requests that each carry one change or report. PlayerProfileModel is flat,
 * while IdentityConfigEntry nests its buffs in a map by key. As in any plain record, a number that
 * was never filled in reads as 0, so only the optional fields can say that nothing is there.
 */
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/formats/Json.h"

namespace ReZazerove {

struct PlayerProfileModel {
    int32_t playerId = 0;
    std::string subId, masterId, phone, nickname;
    // Keeps a player without an identity apart from one whose id is 0.
    std::optional<int32_t> identityId;
    std::string identityCode;  // empty: a new player
    std::vector<std::string> roles;
    int32_t starLevel = 0;
    std::string skillCode, skillName, skillEffect, skillPosition;
    int32_t worldLevel = 0;
    // Has 64 bits, as 32 would end at 2,147,483,647.
    int64_t goldWealth = 0;
    std::string lifeExpireAt;
    // The yes-or-no values among these are numbers, as is isBinded below. Test them against 0: a
    // comparison with true holds for 1 alone.
    int32_t lifeRemainingSeconds = 0, lifeMax = 0, energy = 0, energyMax = 0, isDead = 0, deadNum = 0,
            tutorialCompleted = 0;
    // Kept as raw JSON, the same type as in UpdateTutorialRequest, so it can be handed on without
    // a conversion.
    Json tutorialPoints;
    std::vector<std::string> guideIds;
    int32_t isBinded = 0;
    std::string rank;
    int32_t leaderboard = 0, ringWhite = 0, ringYellow = 0, ringPurple = 0, ringBlack = 0, ringRed = 0;
    float iq = 0, eq = 0, aq = 0;
    // A double, unlike the values around it: a float can no longer hold every whole number above
    // 16,777,216, so 16,777,217 would lose its last coin.
    double coin = 0;
    float influence = 0;
    std::string trainingStatus, trainingFinishTime, language;
    float iqCap = 0, eqCap = 0, aqCap = 0;
    // The reduction is a whole number here but an optional double in GmLifeWeaknessData, so 12.5
    // fits there and not here. The elapsed time also has a slightly different name there.
    int32_t weakLoseDownlineInSeconds = 0, weakElapsedSeconds = 0, weakIncomeReductionPct = 0;
    DESCRIBE(PlayerProfileModel, Record, playerId, subId, masterId, phone, nickname, identityId, identityCode, roles,
             starLevel, skillCode, skillName, skillEffect, skillPosition, worldLevel, goldWealth, lifeExpireAt,
             lifeRemainingSeconds, lifeMax, energy, energyMax, isDead, deadNum, tutorialCompleted, tutorialPoints,
             guideIds, isBinded, rank, leaderboard, ringWhite, ringYellow, ringPurple, ringBlack, ringRed, iq, eq, aq,
             coin, influence, trainingStatus, trainingFinishTime, language, iqCap, eqCap, aqCap,
             weakLoseDownlineInSeconds, weakElapsedSeconds, weakIncomeReductionPct)
};

// The value type of the bonuses map in IdentityConfigEntry. Its times are text, so they have to be
// parsed before they are compared with a clock.
struct IdentityBuffEntry {
    int32_t buffId = 0;
    std::string buffCode, buffName, buffType, description, iconUrl;
    int32_t isActive = 0, maxStack = 0;
    std::string effectType;
    double effectValue = 0;
    int32_t durationSeconds = 0;
    std::string createdAt, updatedAt;
    DESCRIBE(IdentityBuffEntry, Record, buffId, buffCode, buffName, buffType, description, iconUrl, isActive, maxStack,
             effectType, effectValue, durationSeconds, createdAt, updatedAt)
};

// A profession that a new player may choose.
struct IdentityConfigEntry {
    int32_t identityId = 0;
    std::string identityCode, identityName, description;
    int32_t gender = 0;
    float iq = 0, eq = 0, aq = 0;
    int32_t isActive = 0;
    std::string createdAt, updatedAt, skillCode, skillName, skillEffect, skillPosition;
    // This map holds whole numbers and skillBuffs below holds fractions, so a value copied from
    // there to here would be cut. With std::less<>, all three maps can be searched by a
    // string_view without building a string.
    std::map<std::string, int32_t, std::less<>> skillBuffMap;
    std::map<std::string, double, std::less<>> skillBuffs;
    std::map<std::string, IdentityBuffEntry, std::less<>> bonuses;
    DESCRIBE(IdentityConfigEntry, Record, identityId, identityCode, identityName, description, gender, iq, eq, aq,
             isActive, createdAt, updatedAt, skillCode, skillName, skillEffect, skillPosition, skillBuffMap, skillBuffs,
             bonuses)
};

struct VipLevelModel {
    int32_t level = 0;
    std::string name;
    // Has the same width as the score in VipCalculateResult, so the two compare without a
    // conversion.
    int64_t minScore = 0;
    std::string color;
    DESCRIBE(VipLevelModel, Record, level, name, minScore, color)
};

// Repeats level, name and color of VipLevelModel, but with a score in place of the lowest score.
struct VipCalculateResult {
    int32_t level = 0;
    std::string name, color;
    int64_t score = 0;
    DESCRIBE(VipCalculateResult, Record, level, name, color, score)
};

struct SetPlayerLanguageRequest {
    std::string language;
    DESCRIBE(SetPlayerLanguageRequest, Record, language)
};

struct SetIdentityRequest {
    // No value is not the same as an empty code.
    std::optional<std::string> identityCode;
    DESCRIBE(SetIdentityRequest, Record, identityCode)
};

struct SetNicknameRequest {
    std::string nickname;
    DESCRIBE(SetNicknameRequest, Record, nickname)
};

// Both fields belong to one request, so a caller who only wants to change the points must set
// tutorialCompleted too, or its 0 goes along.
struct UpdateTutorialRequest {
    int32_t tutorialCompleted = 0;
    Json tutorialPoints;
    DESCRIBE(UpdateTutorialRequest, Record, tutorialCompleted, tutorialPoints)
};

struct GuideReportRequest {
    std::string guideId;
    DESCRIBE(GuideReportRequest, Record, guideId)
};

struct GuideReportResultModel {
    // Being the whole list, it can replace the guideIds of the profile; appending it would bring
    // duplicates.
    std::vector<std::string> guideIds;  // all that are completed
    bool idempotentHit = false;
    DESCRIBE(GuideReportResultModel, Record, guideIds, idempotentHit)
};

struct SystemNoticeRequest {
    std::string title, content;
    Maybe<std::string> noticeType;
    Maybe<int32_t> priority;
    DESCRIBE(SystemNoticeRequest, Record, title, content, noticeType, priority)
};

}  // namespace ReZazerove
