#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/MainGame.h"

namespace ReZazerove {
struct PlayerProfileModel;
}

namespace MainGame {

// The logged-in player's profile. UserDataService owns the one live record, writes it and announces every change.
class UserData {
public:
    static UserData FromProfile(const PlayerProfileModel& profile);
    // Leaves what only the energy view tells, and a forced world level.
    void ApplyProfile(const PlayerProfileModel& profile);

    // ---- Who ----
    int32_t PlayerId = 0;
    std::string Nickname, Phone;
    std::string Rank;          // as the server names it
    std::string IdentityCode;  // empty before the character is made
    std::optional<int32_t> IdentityId;
    std::string SkillCode, SkillName, SkillEffect, SkillPosition;
    bool IsBinded = false;

    // ---- How far ----
    int32_t StarLevel = 0;
    int32_t RingWhite = 0, RingYellow = 0, RingPurple = 0, RingBlack = 0, RingRed = 0;
    int32_t IQ = 0, EQ = 0, AQ = 0;
    int64_t Gold = 0;
    double Coin = 0;
    float Influence = 0;
    std::string TrainingStatus, TrainingFinishTime;

    int32_t WorldLevel() const { return forcedWorldLevel.value_or(worldLevel); }
    int32_t ServerWorldLevel() const { return worldLevel; }
    // A guide shows another level for a while. Both say whether they changed anything.
    bool ForceWorldLevel(int32_t value);
    bool ClearForcedWorldLevel();

    // ---- Energy ----
    int32_t Energy = 0, EnergyMax = 0;
    int32_t NaturalEnergyMax = 0;  // 0 until an energy view arrives
    bool UnlimitedActive = false;
    int32_t NextRecoverSeconds = -1, UnlimitedRemainSeconds = -1;  // from the moment below; -1: unknown
    double EnergySyncedAtUnscaled = 0;

    int32_t EnergyBarMax() const { return NaturalEnergyMax >= 1 ? NaturalEnergyMax : EnergyMax; }
    void ApplyEnergyView(int32_t energy, int32_t naturalMax, int32_t nextRecoverSeconds, bool unlimitedActive,
                         int32_t unlimitedRemainSeconds, double syncUnscaledTime);

    // ---- Life ----
    int32_t LifeRemainingSeconds = 0, LifeMax = 0;
    std::string LifeExpireAt;
    bool IsDead = false;
    int32_t DeadNum = 0;
    int32_t WeakElapsedSeconds = 0, WeakIncomeReductionPct = 0, WeakLoseDownlineInSeconds = 0;

    bool IsWeak() const { return WeakElapsedSeconds > 0; }

    // ---- Guides ----
    int32_t TutorialCompleted = 0;  // 1 when it is

    const std::vector<std::string>& GuideIds() const { return guideIds; }  // those that the server knows as done
    bool ContainsGuide(std::string_view guideId) const;
    void ApplyGuideIds(std::vector<std::string> ids);

private:
    int32_t worldLevel = 0;
    std::optional<int32_t> forcedWorldLevel;
    std::vector<std::string> guideIds;
};

}  // namespace MainGame
