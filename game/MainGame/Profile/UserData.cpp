/*
 * Copies the server's profile into the player's record and merges in what arrives separately:
 * energy views, a forced world level and the list of finished guides. ApplyProfile overwrites the
 * server's fields in place, while the forced level lies in its own optional, so a new profile can
 * arrive during a guide without disturbing it.
 */
#include "MainGame/Profile/UserData.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "GameServerApi/Account/UserModels.h"
#include "core/Changes.h"

namespace MainGame {
namespace {

// Halves go to the even neighbour in the default rounding mode: 2.5 gives 2 and 3.5 gives 4. The
// clamp keeps the result within int32_t, which ends near 2.147e9.
int32_t RoundedToEven(float value) {
    return static_cast<int32_t>(std::lrint(std::clamp(value, -1e9f, 1e9f)));
}

}  // namespace

UserData UserData::FromProfile(const PlayerProfileModel& profile) {
    UserData record;
    record.ApplyProfile(profile);
    return record;
}

void UserData::ApplyProfile(const PlayerProfileModel& profile) {
    PlayerId = profile.playerId;
    Nickname = profile.nickname;
    Phone = profile.phone;
    Rank = profile.rank;
    IdentityCode = profile.identityCode;
    IdentityId = profile.identityId;
    SkillCode = profile.skillCode;
    SkillName = profile.skillName;
    SkillEffect = profile.skillEffect;
    SkillPosition = profile.skillPosition;
    IsBinded = profile.isBinded != 0;

    StarLevel = profile.starLevel;
    // Only the server's level. WorldLevel() goes on returning the forced one while it is set.
    worldLevel = profile.worldLevel;
    RingWhite = profile.ringWhite;
    RingYellow = profile.ringYellow;
    RingPurple = profile.ringPurple;
    RingBlack = profile.ringBlack;
    RingRed = profile.ringRed;
    IQ = RoundedToEven(profile.iq);
    EQ = RoundedToEven(profile.eq);
    AQ = RoundedToEven(profile.aq);
    Gold = profile.goldWealth;
    Coin = profile.coin;
    Influence = profile.influence;
    TrainingStatus = profile.trainingStatus;
    TrainingFinishTime = profile.trainingFinishTime;

    Energy = profile.energy;
    EnergyMax = profile.energyMax;

    LifeRemainingSeconds = profile.lifeRemainingSeconds;
    LifeExpireAt = profile.lifeExpireAt;
    LifeMax = profile.lifeMax;
    IsDead = profile.isDead != 0;
    DeadNum = profile.deadNum;
    WeakElapsedSeconds = profile.weakElapsedSeconds;
    WeakIncomeReductionPct = profile.weakIncomeReductionPct;
    WeakLoseDownlineInSeconds = profile.weakLoseDownlineInSeconds;

    TutorialCompleted = profile.tutorialCompleted;
    ApplyGuideIds(profile.guideIds);
}

bool UserData::ForceWorldLevel(int32_t value) {
    // Compared with the last forced value, not with the visible level: forcing 5 while the server
    // also says 5 still returns true.
    return Changes(forcedWorldLevel, value);
}

bool UserData::ClearForcedWorldLevel() {
    return std::exchange(forcedWorldLevel, std::nullopt).has_value();
}

void UserData::ApplyEnergyView(int32_t energy, int32_t naturalMax, int32_t nextRecoverSeconds, bool unlimitedActive,
                               int32_t unlimitedRemainSeconds, double syncUnscaledTime) {
    Energy = energy;
    // A maximum of 0 or less keeps the last known one, so EnergyBarMax does not fall back to the
    // profile's.
    if (naturalMax > 0) NaturalEnergyMax = naturalMax;
    NextRecoverSeconds = nextRecoverSeconds;
    UnlimitedActive = unlimitedActive;
    UnlimitedRemainSeconds = unlimitedRemainSeconds;
    // Both countdowns above run from this moment, so the three must be stored together.
    EnergySyncedAtUnscaled = syncUnscaledTime;
}

bool UserData::ContainsGuide(std::string_view guideId) const {
    return std::ranges::find(guideIds, guideId) != guideIds.end();
}

void UserData::ApplyGuideIds(std::vector<std::string> ids) {
    // Replaces the list rather than adding to it. Empty and repeated ids are dropped and the first
    // order is kept: "a", "", "b", "a" becomes "a", "b".
    guideIds.clear();
    for (std::string& id : ids)
        if (!id.empty() && !ContainsGuide(id)) guideIds.push_back(std::move(id));
}

}  // namespace MainGame
