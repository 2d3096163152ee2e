#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Draw/ActivityPendingCommandState.h"
#include "MainGame/Draw/GateOfOpportunityDataCache.h"

namespace MainGame {

class GateOfOpportunityServerApi;

struct GateOfOpportunityStateChangedSignal {
    std::string ActivityCode;
    int32_t TicketQuantity = 0;
    bool FreeClaimedToday = false;
};

// The prize draw: its tickets, its prizes and the cards that fragments buy. All its rules are the server's. Nothing of
// it is pushed, so a fetch follows every command. Every change also goes out as GateOfOpportunityStateChangedSignal.
class GateOfOpportunityDataService : public CachedDataService {
public:
    static GateOfOpportunityDataService& Current();
    GateOfOpportunityDataService();

    // ---- What it holds
    const std::string& CurrentActivityCode() const { return currentActivityCode; }
    const ActivityStatusModel* TryGetStatus() const { return cache.Status(); }
    std::optional<int32_t> GetTicketQuantity() const;  // none while it is not known
    const ActivityPoolModel* TryGetFirstPool() const;
    const std::vector<ActivitySrConditionModel>& SrConditions() const { return cache.SrConditions(); }
    const ActivitySrConditionModel* TryGetSrConditionByFriendCode(std::string_view friendCode) const;  // in any case
    int32_t SrConditionsVersion() const { return cache.SrConditionsVersion(); }
    const ActivityPendingCommandState& PendingCommands() const { return commandState; }
    Event<>& StateChanged = CacheChanged;

    // ---- Loading. Without an activity there is no status and there are no conditions.
    void Preload();
    void SetCurrentActivity(const std::string& activityCode);  // another one empties the cache
    Answer<bool> EnsureCurrentActivity();                      // else the first of the server's list
    Arrival Where() const override;
    void AskFor() override { Preload(); }
    // Waits for the activity and then for its status, each for so long.
    TaskOf<bool> AwaitAuthoritative(double timeoutSeconds = CacheWaitTimeoutSeconds);
    Answer<bool> EnsureSrConditions();  // does not ask again after a failure
    Answer<bool> RefreshSrConditions();

    // ---- Commands
    Command<ActivityClaimFreeTicketResultModel> ClaimFreeTicket();
    Command<ActivityWatchResultModel> WatchVideo();  // counts one; so does each ActivityVideoWatchedSignal
    Command<ActivityDrawResultModel> Draw(int64_t poolId, int32_t count);
    Command<ActivityDrawRecordsModel> GetDrawRecords(std::optional<int32_t> pageNum = {},
                                                     std::optional<int32_t> pageSize = {});
    // A screen's own work that must outlive it, though not the session.
    void RunCommand(Task task) { Start(std::move(task)); }

    // ---- Adverts: begun, then watched to the end and reported, or discarded.
    std::optional<std::string> BeginAdEvent() { return commandState.BeginAd(currentActivityCode); }
    void MarkAdEventCompleted(const std::string& clientEventId) { commandState.MarkAdCompleted(clientEventId); }
    void DiscardPendingAdEvent(const std::string& clientEventId = "");  // without an id: all
    Command<ActivityReportAdResultModel> ReportAd(const std::string& clientEventId);
    std::optional<std::string> PendingAdEventId() const;
    bool HasPendingAdReport() const { return !commandState.CompletedAds().empty(); }
    void ReportPendingAdIfAny();  // those under way ask again at once

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots freeClaims{*this}, videos{*this}, adReports{*this}, draws{*this, "抽奖处理中，请稍候"};
    static std::string DrawOf(int64_t poolId, int32_t count);  // its name among the draws

private:
    using Watched = ActivityPendingCommandState::Watched;
    template <class Request>
    using TaskFor = std::invoke_result_t<Request, const GateOfOpportunityServerApi&>;
    template <class Request>
    TaskFor<Request> AskApi(Request request);
    template <class Request>
    TaskFor<Request> AskApiUntilKnown(Request request, bool isEarned = false);

    Answer<bool> Resolve();
    TaskOf<bool> ResolveActivity();
    TaskOf<bool> ChooseActivity();
    TaskOf<bool> FetchAuthority() override;
    TaskOf<bool> FetchSrConditions();
    void OnApplied() override;
    void Announce();
    void Forget() override;

    CommandTask<ActivityClaimFreeTicketResultModel> SendFreeClaim();
    CommandTask<ActivityWatchResultModel> CountVideo(std::string eventId);
    CommandTask<ActivityDrawResultModel> SendDraw(int64_t poolId, int32_t count);
    CommandTask<ActivityReportAdResultModel> SendAdReport(std::string clientEventId);
    void Patch(const std::string& activityCode, const std::function<void()>& patch);
    void RefetchAll();

    GateOfOpportunityDataCache& cache = GateOfOpportunityDataCache::Current();
    std::string currentActivityCode;
    Answer<bool> resolving = Answer<bool>::Ready(false), fetchingSr = Answer<bool>::Ready(false);
    bool isActivityAwaited = false;  // by the player; else it repeats a failed search
    bool srConditionsFetchFailed = false;
    bool hasNoActivity = false;  // when it has last been asked for, the server had none
    ActivityPendingCommandState commandState;
};

}  // namespace MainGame
