/*
 * Declares the requests that the activity screen can make, each returning a ServerTask with its
 * own type of answer. Arguments that fail a check come back through that same task as a failed
 * result, so a caller has one place to look for errors. The two static steps change an answer in
 * place, and are public so that they can also be applied to a model that came another way.
 */
#pragma once
#include "MainGame/Draw/ActivityModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace MainGame {

// The activity's own way to the server.
class GateOfOpportunityServerApi : public ServerApi {
public:
    static constexpr const char *EndpointList = "/game/activity/list", *EndpointStatus = "/game/activity/status",
                                *EndpointWatch = "/game/activity/watch",
                                *EndpointClaimFree = "/game/activity/claim-free-ticket",
                                *EndpointReportAd = "/game/activity/report-ad", *EndpointDraw = "/game/activity/draw",
                                *EndpointDrawRecords = "/game/activity/draw-records",
                                *EndpointSrConditions = "/game/activity/sr-conditions";
    using Conditions = std::vector<ActivitySrConditionModel>;

    explicit GateOfOpportunityServerApi(ServerRequestExecutor& executor) : ServerApi(executor, nullptr) {}
    static GateOfOpportunityServerApi CreateFromContainer();  // throws when there is no connection

    ServerTask<std::vector<ActivityListItemModel>> GetActivityList() const;
    ServerTask<ActivityStatusModel> GetActivityStatus(const std::string& activityCode) const;
    ServerTask<Conditions> GetSrConditions(const std::string& activityCode) const;
    // Any argument may be left out, the code by passing a blank one.
    ServerTask<ActivityDrawRecordsModel> GetDrawRecords(std::optional<int32_t> pageNum, std::optional<int32_t> pageSize,
                                                        const std::string& activityCode) const;

    // The code must not be blank; the event id may be.
    ServerTask<ActivityClaimFreeTicketResultModel> ClaimFreeTicket(const std::string& activityCode,
                                                                   const std::string& clientEventId) const;
    ServerTask<ActivityWatchResultModel> WatchVideo(const std::string& activityCode,
                                                    const std::string& clientEventId) const;
    // Neither argument may be blank.
    ServerTask<ActivityReportAdResultModel> ReportAd(const std::string& activityCode,
                                                     const std::string& clientEventId) const;
    // Takes a poolId from 1 upwards and a count of exactly 1 or 10; anything else is refused
    // without a request.
    ServerTask<ActivityDrawResultModel> Draw(int64_t poolId, int32_t count, const std::string& clientEventId) const;

    // What is done to the answers before anybody sees them.
    static void NormalizeTicketSections(ActivityStatusModel& status);
    // Fills conditionIsDownlineCount and conditionDownlineThreshold from each unlockCondition,
    // which SrRedeemRequirement::Resolve reads later.
    static void HydrateConditionDerivedFields(Conditions& conditions);
};

// A whole number of 32 bits, also as 7.0 or " 7 "; none for anything else.
std::optional<int32_t> ReadFlexibleInt(const Json& value);

}  // namespace MainGame
