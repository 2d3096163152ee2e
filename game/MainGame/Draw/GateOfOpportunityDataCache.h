/*
 * Holds the latest activity status, the code it belongs to and the list of SR conditions, and
 * lends them to readers by pointer or reference. Whole server answers come in through the Replace
 * methods. Between fetches the patch methods alter single numbers of a status that is already
 * there, and do nothing without one.
 */
#pragma once
#include <algorithm>

#include "MainGame/Core/DataCache.h"
#include "MainGame/Draw/ActivityModels.h"
#include "core/Application.h"

namespace MainGame {

// The server's last word on the Gate of Opportunity. No change here raises anything: the service announces.
class GateOfOpportunityDataCache : public DataCache {
public:
    static GateOfOpportunityDataCache& Current() {
        return Application::Current().Service<GateOfOpportunityDataCache>();
    }

    // Null until a status is stored, and again after DropData. The pointer leads into the
    // optional, so don't keep it across a co_await: a reset in between would leave it dangling.
    const ActivityStatusModel* Status() const { return status ? &*status : nullptr; }
    const std::string& CurrentActivityCode() const { return activityCode; }  // whose status it is
    const std::vector<ActivitySrConditionModel>& SrConditions() const { return srConditions; }
    bool HasSrConditions() const { return !srConditions.empty(); }
    int32_t SrConditionsVersion() const { return srConditionsVersion; }  // counts their replacements

    void ReplaceStatus(ActivityStatusModel next, std::string code) {
        status = std::move(next);
        activityCode = std::move(code);
    }
    // An empty list leaves the old one.
    void ReplaceSrConditions(std::vector<ActivitySrConditionModel> conditions) {
        if (conditions.empty()) return;
        srConditions = std::move(conditions);
        ++srConditionsVersion;
    }

    // ---- What a command has done, until the fetch that follows it
    void ConsumeTickets(int32_t usedCount) {
        // Never goes below zero: 3 tickets less 5 used leaves 0, not -2. A zero or negative count
        // is ignored, so it can't add tickets.
        if (status && usedCount > 0) status->ticketQuantity = std::max(0, status->ticketQuantity - usedCount);
    }
    void ApplyDrawResult(const ActivityDrawResultModel& result) {
        if (status) status->ticketQuantity = result.remainingTicketQuantity;
    }
    void MarkFreeTicketClaimed() {
        if (status) status->freeClaimedToday = true;
    }
    void ApplyWatchResult(const ActivityWatchResultModel& result) {
        if (!status) return;
        status->todayViewCount = result.viewCount;
        status->todayRemainingViews = result.todayRemainingViews;
        status->maxDailyViews = result.maxDailyViews;
        // Without a grant the ticket count stays as it was, whatever the result carries in
        // ticketQuantity.
        if (result.ticketGranted) status->ticketQuantity = result.ticketQuantity;
    }

private:
    void DropData() override {
        status.reset();
        activityCode.clear();
        srConditions.clear();
        srConditionsVersion = 0;
    }

    std::optional<ActivityStatusModel> status;
    std::string activityCode;
    std::vector<ActivitySrConditionModel> srConditions;
    int32_t srConditionsVersion = 0;
};

}  // namespace MainGame
