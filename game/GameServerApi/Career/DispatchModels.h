/*
 * Holds the records that follow a dispatch from start to claim, and those of a star promotion.
 * StartDispatchRequest opens a dispatch, ActiveDispatchModel describes it while it is listed as
 * active, and ClaimDispatchResult tells what it brought. The relationId and dispatchId found in
 * the start result and in the active list are the pair that a claim needs. DESCRIBE lists the
 * fields that belong to the wire format; a member left out of it stays local.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/formats/Json.h"

// Times are texts as the server sends them, durations whole seconds, ids of relations decimal texts.
namespace ReZazerove {

// What a dispatch may bring.
struct GameFriendDispatchRewardModel {
    std::string itemCode, itemName, iconUrl;
    float chancePercent = 0;
    int32_t min = 0, max = 0;
    DESCRIBE(GameFriendDispatchRewardModel, Record, itemCode, itemName, iconUrl, chancePercent, min, max)
};

// `remainSeconds` is already ageing when it arrives, so a countdown needs a fixed point in time to
// run against; `localDeadlineUtc` has room for one. It is empty in a freshly read record, because
// DESCRIBE does not name it, and local code has to set it before reading it.
struct ActiveDispatchModel {
    std::string relationId, friendId, friendCode, friendName, dispatchId;
    int32_t sceneId = 0;
    std::string dispatchTime;
    int32_t dispatchDuration = 0;
    std::string expectedFinishTime;
    int32_t remainSeconds = 0;  // when the answer was made
    std::string status;
    std::vector<GameFriendDispatchRewardModel> rewards;
    std::optional<int64_t> localDeadlineUtc;  // milliseconds; ours, never on the wire
    DESCRIBE(ActiveDispatchModel, Record, relationId, friendId, friendCode, friendName, dispatchId, sceneId,
             dispatchTime, dispatchDuration, expectedFinishTime, remainSeconds, status, rewards)
};

struct StartDispatchRequest {
    int32_t dispatchDuration = 0;
    // Filled from the optional that StartDispatch receives; empty when the caller names no scene.
    Maybe<int32_t> sceneId;
    DESCRIBE(StartDispatchRequest, Record, dispatchDuration, sceneId)
};

struct StartDispatchResult {
    std::string dispatchId, relationId, friendId;
    int32_t sceneId = 0;
    std::string dispatchTime;
    int32_t dispatchDuration = 0;
    std::string expectedFinishTime;
    DESCRIBE(StartDispatchResult, Record, dispatchId, relationId, friendId, sceneId, dispatchTime, dispatchDuration,
             expectedFinishTime)
};

// Received by a claim, or consumed by a promotion.
struct DispatchClaimedItem {
    std::string itemCode, itemName;
    int32_t quantity = 0;
    DESCRIBE(DispatchClaimedItem, Record, itemCode, itemName, quantity)
};

// An item as it was finally worked out, unlike GameFriendDispatchRewardModel, which gives just a
// chance and a range.
struct DispatchResolvedItem {
    std::string itemCode, itemName, iconUrl;
    int32_t quantity = 0;
    bool isGuaranteedReward = false;
    // Optional, so that a value the server did not send can be told from a real 0. Check both this
    // and the percentage before showing a reduction.
    std::optional<int32_t> quantityBeforeDiscount;
    std::optional<float> quantityDebuffPct;
    Json quantityMeta;
    DESCRIBE(DispatchResolvedItem, Record, itemCode, itemName, iconUrl, quantity, isGuaranteedReward,
             quantityBeforeDiscount, quantityDebuffPct, quantityMeta)
};

struct DispatchRewardsModel {
    // A missing list and an empty list mean different things here: ActualResolvedItems falls back
    // to the outer list for a missing one only.
    std::optional<std::vector<DispatchResolvedItem>> resolvedItems;
    DESCRIBE(DispatchRewardsModel, Record, resolvedItems)
};

struct ClaimDispatchResult {
    std::string dispatchId, relationId, friendId;
    int32_t dCount = 0;               // produced by this dispatch
    int32_t pairEliminatedCount = 0;  // above 0: a collision
    int64_t goldWealthAdded = 0;
    int32_t friendPendingDCount = 0, friendMonthlyDCount = 0, friendStarLevel = 0, playerStarLevel = 0,
            leftDistrictDCount = 0, rightDistrictDCount = 0;
    std::vector<DispatchClaimedItem> claimedItems;
    std::optional<DispatchRewardsModel> rewards;
    std::vector<DispatchResolvedItem> resolvedItems;
    std::string claimedAt;
    int64_t playerGoldWealth = 0;  // afterwards

    // The rewards, from whichever place this server uses.
    const std::vector<DispatchResolvedItem>& ActualResolvedItems() const {
        // Presence decides, not size. If `rewards` holds a list with 0 entries and the outer
        // `resolvedItems` has 3, the empty list is returned; the outer one is used when `rewards`
        // or its list is absent. Both branches refer to members, so nothing is copied, and the
        // reference is good only while this result lives and stays unchanged. Do not keep it from
        // a temporary.
        return rewards && rewards->resolvedItems ? *rewards->resolvedItems : resolvedItems;
    }
    DESCRIBE(ClaimDispatchResult, Record, dispatchId, relationId, friendId, dCount, pairEliminatedCount,
             goldWealthAdded, friendPendingDCount, friendMonthlyDCount, friendStarLevel, playerStarLevel,
             leftDistrictDCount, rightDistrictDCount, claimedItems, rewards, resolvedItems, claimedAt, playerGoldWealth)
};

// Two levels are reported, each as a before and after pair: the relation's star level and the
// player's own. Compare each pair by itself, since one can differ while the other is equal, such
// as 2 to 3 beside 4 to 4.
struct StarPromotionResult {
    std::string relationId;
    int32_t previousStarLevel = 0, currentStarLevel = 0, previousPlayerStarLevel = 0, currentPlayerStarLevel = 0,
            friendMonthlyDCount = 0;
    std::vector<DispatchClaimedItem> consumedItems;
    DESCRIBE(StarPromotionResult, Record, relationId, previousStarLevel, currentStarLevel, previousPlayerStarLevel,
             currentPlayerStarLevel, friendMonthlyDCount, consumedItems)
};

}  // namespace ReZazerove
