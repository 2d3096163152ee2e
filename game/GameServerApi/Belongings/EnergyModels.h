/*
 * Describes what is sent and received about energy: its current state, the settling of an event,
 * and the reward for a watched video. DESCRIBE names the fields a second time for reflection, so a
 * new field has to be added in both places. The client's event id goes out with both requests and
 * comes back in the video result.
 */
#pragma once
#include <cstdint>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

// Date-times are texts; without an offset they are UTC.
namespace ReZazerove {

struct EnergyViewModel {
    int32_t energy = 0, naturalRecoveryLimit = 0, recoveryIntervalSeconds = 0;
    // Empty until an answer fills it, so check before parsing it as a time.
    std::string nextRecoveryAt;
    bool unlimitedActive = false;
    std::string unlimitedUntil;
    int32_t unlimitedTicketCount = 0;
    int32_t videoRewardLimit = 0;  // a day
    int32_t videoRewardCount = 0, videoRewardRemaining = 0;
    std::string videoRewardResetAt;
    bool canClaimVideoReward = false;
    std::string serverTime;  // the clock that the other times are measured against
    DESCRIBE(EnergyViewModel, Record, energy, naturalRecoveryLimit, recoveryIntervalSeconds, nextRecoveryAt,
             unlimitedActive, unlimitedUntil, unlimitedTicketCount, videoRewardLimit, videoRewardCount,
             videoRewardRemaining, videoRewardResetAt, canClaimVideoReward, serverTime)
};

struct EnergySettleRequest {
    std::string clientEventId;
    DESCRIBE(EnergySettleRequest, Record, clientEventId)
};

struct EnergyVideoCompleteRequest {
    std::string clientEventId;
    bool completed = false;
    // May be none, as CompleteVideo takes an optional id.
    Maybe<std::string> videoId;
    DESCRIBE(EnergyVideoCompleteRequest, Record, clientEventId, completed, videoId)
};

struct EnergyVideoCompleteResultModel {
    std::string clientEventId;
    std::string outcome;  // "GRANTED", "REJECTED_FULL", "REJECTED_DAILY_LIMIT"
    // Read together with `outcome`: the default of 0 alone does not tell which refusal it was.
    int32_t rewardedEnergy = 0;
    std::string rewardDate, processedAt;
    DESCRIBE(EnergyVideoCompleteResultModel, Record, clientEventId, outcome, rewardedEnergy, rewardDate, processedAt)
};

}  // namespace ReZazerove
