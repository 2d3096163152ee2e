/*
 * Holds the records exchanged with the server for a draw activity: the list, the status with its
 * tickets, pools and character conditions, the ways to earn tickets, and the draws with their
 * history. They carry data and next to no logic. A pool's poolId goes into the draw request and
 * comes back in the result, and activityCode ties an ad report to its activity. Each struct names
 * its exchanged fields in DESCRIBE, so a new field has to be added there as well, unless it is
 * worked out on this side like conditionIsDownlineCount.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "core/formats/Json.h"

// What the game and its server say to one another about the Gate of Opportunity.
namespace MainGame {

struct ActivityListItemModel {
    int64_t activityId = 0;
    std::string activityCode, activityName, description;
    int32_t sortOrder = 0;  // the lowest is the one in play
    DESCRIBE(ActivityListItemModel, Record, activityId, activityCode, activityName, description, sortOrder)
};

// ---- The status

struct ActivityPrizeModel {
    int64_t prizeId = 0;
    std::string itemCode, itemName;
    int32_t quantity = 0, weight = 0;
    float probabilityPct = 0;
    // A number rather than a bool, here and in the drawn items and records, while the ticket flags
    // are real bools.
    int32_t isSpecial = 0;
    DESCRIBE(ActivityPrizeModel, Record, prizeId, itemCode, itemName, quantity, weight, probabilityPct, isSpecial)
};

struct ActivityPoolModel {
    int64_t poolId = 0;
    std::string poolCode, poolName;
    // The same pair comes back in ActivityDrawResultModel, so the pool with that poolId can be
    // brought up to date from a draw.
    int32_t pityLimit = 0, pityCount = 0;
    std::vector<ActivityPrizeModel> prizes;
    DESCRIBE(ActivityPoolModel, Record, poolId, poolCode, poolName, pityLimit, pityCount, prizes)
};

struct ActivityFreeTicketModel {
    int32_t dailyFreeTickets = 0;
    bool freeClaimedToday = false;
    DESCRIBE(ActivityFreeTicketModel, Record, dailyFreeTickets, freeClaimedToday)
};

// These five names appear again as flat fields in ActivityStatusModel. A field added to one place
// is needed in the other too; the same goes for the free and ad sections.
struct ActivityWatchTicketModel {
    int32_t maxDailyViews = 0, viewsPerTicket = 0, todayViewCount = 0, todayRemainingViews = 0, viewsToNextTicket = 0;
    DESCRIBE(ActivityWatchTicketModel, Record, maxDailyViews, viewsPerTicket, todayViewCount, todayRemainingViews,
             viewsToNextTicket)
};

struct ActivityAdTicketModel {
    bool adRewardEnabled = false;
    int32_t maxDailyAds = 0, adTicketQuantity = 0, todayAdCount = 0, todayRemainingAds = 0;
    int32_t adsPerTicket = 0, adsToNextTicket = 0;
    DESCRIBE(ActivityAdTicketModel, Record, adRewardEnabled, maxDailyAds, adTicketQuantity, todayAdCount,
             todayRemainingAds, adsPerTicket, adsToNextTicket)
};

// What it takes to win one character with fragments.
struct ActivitySrConditionModel {
    static constexpr std::string_view DownlineFieldName = "total_downline_count";

    int64_t friendId = 0;
    std::string friendCode, friendName, rarity;
    // Without a value the server has sent none, which is not the same as 0 fragments needed. The
    // other optional fields here follow the same rule.
    std::optional<int32_t> fragmentRequiredQuantity;
    Json unlockCondition, rawUnlockCondition;  // trees of any shape
    std::string shardItemCode, shardItemName;
    std::optional<int32_t> ownedShardQuantity, unlockOrder;
    std::optional<bool> stackable;
    std::optional<int32_t> stackedUnlockedCount, baseRequiredValue, requiredValue;
    std::optional<int32_t> consumedValue;  // downlines that earlier cards have used up
    Json currentValue;                     // the downlines as the server counts them, in whatever form
    // Each has three states: true, false and not sent. A bare `if (conditionMet)` asks only
    // whether there is a value and passes for a sent false, so compare with true or use
    // value_or(false).
    std::optional<bool> conditionMet, shardEnough, alreadyUnlocked, unlockable;

    // Not on the wire: what `unlockCondition` comes to.
    std::optional<int32_t> conditionDownlineThreshold;
    std::optional<bool> conditionIsDownlineCount;  // none for a tree without leaves

    // With 7 counted and 5 consumed, 2 are free; with 4 and 5 it is 0, not -1. The result may also
    // be none, which a caller must keep apart from 0.
    std::optional<int32_t> FreeDownlines() const;  // current less consumed, at least 0

    DESCRIBE(ActivitySrConditionModel, Record, friendId, friendCode, friendName, rarity, fragmentRequiredQuantity,
             unlockCondition, rawUnlockCondition, shardItemCode, shardItemName, ownedShardQuantity, unlockOrder,
             stackable, stackedUnlockedCount, baseRequiredValue, requiredValue, consumedValue, currentValue,
             conditionMet, shardEnough, alreadyUnlocked, unlockable)
};

// The server sends the three ways to tickets as sections or as flat fields. The game reads the flat ones.
struct ActivityStatusModel {
    int64_t activityId = 0;
    std::string activityCode, activityName, description, ticketItemCode, ticketItemName;
    int32_t ticketQuantity = 0;
    // An empty optional shows that a section did not come. The flat fields below have no such
    // state: one that is missing looks like one sent as 0. When only sections come, their values
    // must be copied to the flat fields of the same names before those are read.
    std::optional<ActivityFreeTicketModel> freeTicket;
    std::optional<ActivityWatchTicketModel> watchTicket;
    std::optional<ActivityAdTicketModel> adTicket;
    int32_t maxDailyViews = 0, viewsPerTicket = 0, todayViewCount = 0, todayRemainingViews = 0, viewsToNextTicket = 0;
    int32_t dailyFreeTickets = 0;
    bool freeClaimedToday = false, adRewardEnabled = false;
    int32_t maxDailyAds = 0, adTicketQuantity = 0, todayAdCount = 0, todayRemainingAds = 0;
    int32_t adsPerTicket = 0, adsToNextTicket = 0;
    std::vector<ActivityPoolModel> pools;
    std::vector<ActivitySrConditionModel> srConditions;
    DESCRIBE(ActivityStatusModel, Record, activityId, activityCode, activityName, description, ticketItemCode,
             ticketItemName, ticketQuantity, freeTicket, watchTicket, adTicket, maxDailyViews, viewsPerTicket,
             todayViewCount, todayRemainingViews, viewsToNextTicket, dailyFreeTickets, freeClaimedToday,
             adRewardEnabled, maxDailyAds, adTicketQuantity, todayAdCount, todayRemainingAds, adsPerTicket,
             adsToNextTicket, pools, srConditions)
};

// ---- Earning tickets

struct ActivityWatchResultModel {
    // Called todayViewCount in the status, so this one cannot be carried over by name as the next
    // two can. The number of views to the next ticket is not part of this answer.
    int32_t viewCount = 0, maxDailyViews = 0, todayRemainingViews = 0;
    bool ticketGranted = false;
    // A total, to be put in place of the old number and not added to it.
    int32_t ticketQuantity = 0;  // held afterwards
    DESCRIBE(ActivityWatchResultModel, Record, viewCount, maxDailyViews, todayRemainingViews, ticketGranted,
             ticketQuantity)
};

struct ActivityClaimFreeTicketResultModel {
    int32_t ticketQuantity = 0;  // held afterwards
    DESCRIBE(ActivityClaimFreeTicketResultModel, Record, ticketQuantity)
};

// clientEventId stands for one ad watched. A report sent again has to carry the same id, or the
// server cannot tell it from a second ad.
struct ActivityReportAdRequest {
    std::string activityCode, clientEventId;
    DESCRIBE(ActivityReportAdRequest, Record, activityCode, clientEventId)
};

// Unlike the two results above, this one brings no number of tickets held, only the reward.
// `duplicate` marks a report whose event was already known, so it must not be counted as a further
// ad.
struct ActivityReportAdResultModel {
    std::string activityCode, clientEventId, ticketItemCode;
    int32_t rewardQuantity = 0;
    bool ticketGranted = false, duplicate = false;
    DESCRIBE(ActivityReportAdResultModel, Record, activityCode, clientEventId, ticketItemCode, rewardQuantity,
             ticketGranted, duplicate)
};

// ---- Drawing

struct ActivityDrawRequest {
    int64_t poolId = 0;
    int32_t count = 0;
    // With an id, a draw whose answer was lost can be asked for again as the same draw. Without
    // one, a repeat looks like a new draw and may use up tickets again.
    std::optional<std::string> clientEventId;
    DESCRIBE(ActivityDrawRequest, Record, poolId, count, clientEventId)
};

struct ActivityDrawItemModel {
    std::string itemCode, itemName;
    int32_t quantity = 0, isSpecial = 0, byPity = 0;
    DESCRIBE(ActivityDrawItemModel, Record, itemCode, itemName, quantity, isSpecial, byPity)
};

struct ActivityDrawResultModel {
    int64_t poolId = 0;
    // remainingTicketQuantity is what is left after the draw, so usedTicketQuantity must not be
    // taken off it once more.
    int32_t pityCount = 0, pityLimit = 0, usedTicketQuantity = 0, remainingTicketQuantity = 0;
    std::vector<ActivityDrawItemModel> draws;
    DESCRIBE(ActivityDrawResultModel, Record, poolId, pityCount, pityLimit, usedTicketQuantity, remainingTicketQuantity,
             draws)
};

// Carries the names of pool and item itself, so a row can be shown even when the pool is no longer
// in the status. createdAt stays the text the server sent; nothing here parses it.
struct ActivityDrawRecordModel {
    int64_t logId = 0, poolId = 0;
    std::string poolName, itemCode, itemName;
    int32_t quantity = 0, isSpecial = 0, byPity = 0;
    std::string createdAt;
    DESCRIBE(ActivityDrawRecordModel, Record, logId, poolId, poolName, itemCode, itemName, quantity, isSpecial, byPity,
             createdAt)
};

struct ActivityDrawRecordsModel {
    // Compare it with the rows gathered so far to know whether to go on: with a total of 45 and
    // pages of 20, the third page brings the last 5.
    int32_t total = 0;  // in all pages
    std::vector<ActivityDrawRecordModel> rows;
    DESCRIBE(ActivityDrawRecordsModel, Record, total, rows)
};

}  // namespace MainGame
