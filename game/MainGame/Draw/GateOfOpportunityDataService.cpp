/*
 * Finds out which activity runs, fetches its status and SR conditions into the cache, and sends
 * the player's commands to the server. The activity code comes from a caller or from the server's
 * list, and without one neither status nor conditions can be fetched. The code may change while a
 * request is under way, so an answer reaches the cache only if the code it was asked under is
 * still the current one. After a successful command Patch shows its effect at once, and RefetchAll
 * then asks for the server's own numbers.
 */
#include "MainGame/Draw/GateOfOpportunityDataService.h"

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Draw/GateOfOpportunityServerApi.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "ServerConnection/Requests/ServerClock.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace MainGame {
namespace {

using Service = GateOfOpportunityDataService;
using Api = GateOfOpportunityServerApi;

// For an answer without a text; one that ended with a logout has none either.
template <class T>
void WordFailure(RequestResult<T>& result, std::string_view fallback) {
    if (!result && result.IsDecided() && result.errorMessage.empty()) result.errorMessage = GetText(fallback);
}

}  // namespace

Service& Service::Current() {
    return Application::Current().Service<GateOfOpportunityDataService>();
}

Service::GateOfOpportunityDataService()
    : CachedDataService("GateOfOpportunity", GateOfOpportunityDataCache::Current(),
                        {.order = FetchPolicy::Order::QueuedStarterCache}) {
    // The service itself listens, so a watched video counts with no gate screen open.
    SignalBus::Subscribe<ActivityVideoWatchedSignal>({this, [this](const ActivityVideoWatchedSignal&) {
                                                          Log::Info("{}资料室视频播完，上报活动观看计数", LogPrefix);
                                                          WatchVideo();
                                                      }});
}

// With the code gone, the next Preload goes through EnsureCurrentActivity again instead of loading
// the status of the former activity.
void Service::Forget() {
    currentActivityCode.clear();
    isActivityAwaited = false;
    srConditionsFetchFailed = false;
    commandState.Reset();
    cache.ClearSilently();
}

template <class Request>
Service::TaskFor<Request> Service::AskApi(Request request) {
    return Ask("创建活动 API 失败: ",
               [request](const GameServerApiHub&) { return request(Api::CreateFromContainer()); });
}

// For commands whose outcome must become known. Callers make the event id before they build the
// request and capture it by value, so a repeated request carries the same id. Only watched videos
// and adverts pass isEarned, as the player has already spent the time on them; a claim or a draw
// does not.
template <class Request>
Service::TaskFor<Request> Service::AskApiUntilKnown(Request request, bool isEarned) {
    return AskUntilKnown(
        "创建活动 API 失败: ", [request](const GameServerApiHub&) { return request(Api::CreateFromContainer()); },
        {.twice = Twice::IsAnswered,
         .refetch = [this] { return ReconcileBelongingsAnd(*this); },
         .mustArrive = isEarned});
}

// ---- What it holds

std::optional<int32_t> Service::GetTicketQuantity() const {
    return cache.Status() ? std::optional(cache.Status()->ticketQuantity) : std::nullopt;
}

// The pointer leads into the cached status and is good until that is replaced or dropped. Copy
// what is needed from it before a co_await.
const ActivityPoolModel* Service::TryGetFirstPool() const {
    const ActivityStatusModel* status = cache.Status();
    return status && !status->pools.empty() ? &status->pools.front() : nullptr;
}

// The first match wins. A blank code finds nothing, not even a condition whose own code is blank.
const ActivitySrConditionModel* Service::TryGetSrConditionByFriendCode(std::string_view friendCode) const {
    for (const ActivitySrConditionModel& condition : cache.SrConditions())
        if (!IsBlank(friendCode) && EqualsIgnoreCase(condition.friendCode, friendCode)) return &condition;
    return nullptr;
}

// For changes made outside FetchAuthority, which are the patches and the separately fetched SR
// conditions. The cache's readers are told first, then the signal goes out.
void Service::Announce() {
    cache.NotifyChanged();
    OnApplied();
}

// The signal can't say "unknown": without a status it carries 0 tickets and an unclaimed free
// ticket. Whoever needs the difference asks GetTicketQuantity, which is then empty.
void Service::OnApplied() {
    const ActivityStatusModel* status = cache.Status();
    SignalBus::Publish(GateOfOpportunityStateChangedSignal{cache.CurrentActivityCode(), GetTicketQuantity().value_or(0),
                                                           status && status->freeClaimedToday});
}

// ---- The activity

void Service::Preload() {
    // A successful search starts the status fetch by itself in ChooseActivity, so both branches
    // lead to a status.
    if (IsBlank(currentActivityCode))
        EnsureCurrentActivity();
    else
        EnsureLoaded();
}

// Changes stores the new code and tells whether it differed, so setting the same code again keeps
// the cache. On a switch the old status and conditions go, and a failure to get the old conditions
// no longer stops EnsureSrConditions from asking for the new ones.
void Service::SetCurrentActivity(const std::string& activityCode) {
    if (!Changes(currentActivityCode, activityCode)) return;
    srConditionsFetchFailed = false;
    cache.ClearSilently();
}

Answer<bool> Service::EnsureCurrentActivity() {
    if (!IsBlank(currentActivityCode)) return Answer<bool>::Ready(true);
    const Answer<bool> resolved = Resolve();
    // Set from the answer and not simply to true: a search that ends at once has already lowered
    // the flag in ResolveActivity, and raising it again would leave Where saying OnItsWay with
    // nothing under way.
    isActivityAwaited = !resolved.IsReady();  // nobody is asked without a session
    arrivalChanged();
    return resolved;
}

// The activity comes first, then what it offers. Where none runs there is nothing to wait for.
Arrival Service::Where() const {
    if (isActivityAwaited) return Arrival::OnItsWay;
    return hasNoActivity && IsBlank(currentActivityCode) ? Arrival::There : CachedDataService::Where();
}

Answer<bool> Service::Resolve() {
    // One search at a time: whoever calls while it runs shares its answer. Once that is ready,
    // found or not, the next call searches again. The field starts as Ready(false), so the first
    // call does run.
    if (resolving.IsReady()) resolving = Run(ResolveActivity());
    return resolving;
}

TaskOf<bool> Service::ResolveActivity() {
    const bool isFound = co_await ChooseActivity();
    // Lowered before arrivalChanged, so that whoever then asks Where gets the new state.
    isActivityAwaited = false;
    arrivalChanged();
    co_return isFound;
}

TaskOf<bool> Service::ChooseActivity() {
    auto list = co_await AskApi([](const Api& api) { return api.GetActivityList(); });
    // This stays true even when the list does hold an activity, so it means nothing without a look
    // at the code. Where tests both, and CountVideo reads it only after a search that found
    // nothing.
    hasNoActivity = list.IsDecided() && !list.IsBadToken();  // unless one is found below
    Refetches::Current().Note(*this, hasNoActivity, [this] { Resolve(); });
    if (!list || !list.data || list.data->empty()) {
        Log::Warning("{}活动列表获取失败（无可用活动）: {}", LogPrefix, list ? "空列表" : list.errorMessage);
        co_return false;
    }
    // Must come before the choice: an entry without a code could have the lowest sortOrder and
    // win, and a blank current code means that no activity is chosen.
    std::erase_if(*list.data, [](const ActivityListItemModel& each) { return IsBlank(each.activityCode); });
    if (list.data->empty()) co_return false;
    // The lowest sortOrder wins, and among equals the one listed first: orders 20, 10, 10 choose
    // the second entry.
    const auto first = std::ranges::min_element(*list.data, {}, &ActivityListItemModel::sortOrder);
    SetCurrentActivity(first->activityCode);
    Log::Info("{}自动解析活动代码: {}（{}）", LogPrefix, first->activityCode, first->activityName);
    StartFetch();
    co_return true;
}

// ---- Its status and its conditions

TaskOf<bool> Service::AwaitAuthoritative(double timeoutSeconds) {
    const Answer<bool> chosen = EnsureCurrentActivity();
    // The search and the status each get the full time, so a timeout of 5 seconds can take about
    // 10 in all. With zero or less there is no wait here, and only a search that is already
    // finished lets the call go on.
    if (timeoutSeconds > 0) co_await Until([&] { return chosen.IsReady(); }, timeoutSeconds);
    if (!chosen.IsReady() || !chosen.Value()) co_return false;
    co_return co_await AuthorityFetch::AwaitAuthoritative(false, timeoutSeconds);
}

TaskOf<bool> Service::FetchAuthority() {
    // Goes round again only after a switch. If A is asked for and B is chosen meanwhile, A's
    // answer is dropped and B is asked for in the same fetch. A failed answer leaves the loop and
    // the old cache stays.
    while (!IsBlank(currentActivityCode)) {
        const std::string code = currentActivityCode;
        auto status = co_await AskApi([&](const Api& api) { return api.GetActivityStatus(code); });
        if (!Received(status, "获取活动状态失败（保留旧缓存）: ")) break;
        if (code != currentActivityCode) {
            Log::Warning("{}活动已切换（{} → {}），丢弃旧活动状态响应并改拉新活动。", LogPrefix, code,
                         currentActivityCode);
            continue;
        }
        Log::Info("{}权威对账完成: activity={}, ticketQuantity={}, pools={}", LogPrefix, code,
                  status.data->ticketQuantity, status.data->pools.size());
        // The conditions are copied out before the next line moves the whole status away; the
        // other way round they would be read from a moved-from object.
        cache.ReplaceSrConditions(status.data->srConditions);
        cache.ReplaceStatus(std::move(*status.data), code);
        co_return true;
    }
    co_return false;
}

// A failure is remembered, so a screen may call this often without sending a request each time.
// RefreshSrConditions, a switch of activity and Forget lift that.
Answer<bool> Service::EnsureSrConditions() {
    if (cache.HasSrConditions() || srConditionsFetchFailed) return Answer<bool>::Ready(cache.HasSrConditions());
    return RefreshSrConditions();
}

Answer<bool> Service::RefreshSrConditions() {
    if (IsBlank(currentActivityCode)) return Answer<bool>::Ready(false);
    srConditionsFetchFailed = false;
    // Callers during a running fetch share it. If the activity is switched meanwhile, they get
    // false, as the answer is then for the wrong one.
    if (fetchingSr.IsReady()) fetchingSr = Run(FetchSrConditions());
    return fetchingSr;
}

TaskOf<bool> Service::FetchSrConditions() {
    const std::string code = currentActivityCode;
    auto conditions = co_await AskApi([&](const Api& api) { return api.GetSrConditions(code); });
    if (code != currentActivityCode) {
        Log::Warning("{}活动已切换（{} → {}），丢弃旧 SR 获得条件响应。", LogPrefix, code, currentActivityCode);
        co_return false;
    }
    // An empty list counts as a failure too: the cache would ignore it, and EnsureSrConditions
    // would otherwise ask again on each call.
    srConditionsFetchFailed = !conditions || !conditions.data || conditions.data->empty();
    if (srConditionsFetchFailed) {
        Log::Warning("{}获取 SR 获得条件失败（回退本地兜底口径）: {}", LogPrefix,
                     conditions ? "空列表" : conditions.errorMessage);
        co_return false;
    }
    Log::Info("{}SR 获得条件对账完成: {} 条", LogPrefix, conditions.data->size());
    cache.ReplaceSrConditions(std::move(*conditions.data));
    Announce();
    co_return true;
}

// ---- Commands

// A status that is on its way would undo it.
void Service::Patch(const std::string& activityCode, const std::function<void()>& patch) {
    // The code is the one the command was sent under. If another activity has been chosen since,
    // its numbers must not be touched by the old one's result.
    if (activityCode != currentActivityCode) return;
    Supersede();
    patch();
    Announce();
}

// After a command that has, or may have, moved tickets or prizes.
void Service::RefetchAll() {
    PublishFact(InventoryChangedFact());
    RefreshFromServer();
}

Command<ActivityClaimFreeTicketResultModel> Service::ClaimFreeTicket() {
    return freeClaims.Run(SendFreeClaim());
}

CommandTask<ActivityClaimFreeTicketResultModel> Service::SendFreeClaim() {
    const std::string code = currentActivityCode;
    if (IsBlank(code)) co_return NotSent("未设置当前活动");
    const std::string id = ActivityClientEventIds::FreeClaimEventId(code, ServerClock::Current().UtcNow());
    auto claim = co_await AskApiUntilKnown([=](const Api& api) { return api.ClaimFreeTicket(code, id); });
    WordFailure(claim, "领取失败");
    // The patch has to come before RefetchAll. Patch supersedes the status fetch under way, so in
    // the opposite order it would hit the very fetch that is to confirm the command.
    if (claim) Patch(code, [&] { cache.MarkFreeTicketClaimed(); });
    RefetchAll();
    co_return claim;
}

// Each video has been watched: none stands in the way of another.
Command<ActivityWatchResultModel> Service::WatchVideo() {
    const std::string id = ActivityClientEventIds::NewWatchEventId();
    // The id has two uses: it names the slot here and goes to the server as the event id.
    return videos.Run(CountVideo(id), id);
}

// A video counts even if the player has not been to the gate yet, but for nothing while no activity runs.
CommandTask<ActivityWatchResultModel> Service::CountVideo(std::string eventId) {
    // A search that fails without a decision is repeated after a pause, so the video is not lost
    // to a bad connection. Only a decided "none" gives up. A code set by a screen in the meantime
    // ends the loop as well.
    while (IsBlank(currentActivityCode) && !co_await Resolve()) {
        if (hasNoActivity) co_return NotSent("未设置当前活动");
        co_await Seconds(Refetches::PauseSeconds, Clock::Real);
    }
    const std::string code = currentActivityCode;
    auto counted = co_await AskApiUntilKnown([=](const Api& api) { return api.WatchVideo(code, eventId); }, true);
    WordFailure(counted, "观看计数失败");
    if (counted && counted.data) Patch(code, [&] { cache.ApplyWatchResult(*counted.data); });
    RefetchAll();
    co_return counted;
}

Command<ActivityDrawResultModel> Service::Draw(int64_t poolId, int32_t count) {
    return draws.Run(SendDraw(poolId, count), DrawOf(poolId, count));
}

// Draw files its command under this name and the draw button waits for the same one, so both must
// build it here: pool 7 with count 1 gives "7 1".
std::string Service::DrawOf(int64_t poolId, int32_t count) {
    return fmt::format("{} {}", poolId, count);
}

CommandTask<ActivityDrawResultModel> Service::SendDraw(int64_t poolId, int32_t count) {
    const std::string code = currentActivityCode;
    std::string rejection;
    // Decides before anything is sent. Without an id the draw is refused with the text left in
    // rejection, and no refetch follows, since nothing can have moved.
    const std::optional<std::string> id = commandState.TryBeginDraw(poolId, count, code, rejection);
    if (!id) co_return NotSent(rejection);
    auto drawn = co_await AskApiUntilKnown([=](const Api& api) { return api.Draw(poolId, count, *id); });
    // Reached after a failed draw as well as a successful one, because the request is over either
    // way.
    commandState.CompleteDraw(*id, true);
    WordFailure(drawn, "抽奖失败");
    if (drawn && drawn.data) Patch(code, [&] { cache.ApplyDrawResult(*drawn.data); });
    RefetchAll();
    co_return drawn;
}

Command<ActivityDrawRecordsModel> Service::GetDrawRecords(std::optional<int32_t> pageNum,
                                                          std::optional<int32_t> pageSize) {
    // Everything is captured by value, the activity code included, so the request does not depend
    // on this call's arguments or on a later switch. Reading records moves no tickets, so there is
    // no patch and no refetch.
    const auto request = [=, code = currentActivityCode](const Api& api) {
        return api.GetDrawRecords(pageNum, pageSize, code);
    };
    return Run(AskApi(request));
}

// ---- Adverts

std::optional<std::string> Service::PendingAdEventId() const {
    // An advert still playing goes before those that wait for their report; of these the first in
    // the list is named.
    if (const auto& playing = commandState.InflightAd()) return playing->eventId;
    return HasPendingAdReport() ? std::optional(commandState.CompletedAds().front().eventId) : std::nullopt;
}

void Service::DiscardPendingAdEvent(const std::string& clientEventId) {
    if (clientEventId.empty())
        commandState.ClearAds();
    else
        commandState.DiscardAd(clientEventId);
}

Command<ActivityReportAdResultModel> Service::ReportAd(const std::string& clientEventId) {
    return adReports.Run(SendAdReport(clientEventId), clientEventId);
}

CommandTask<ActivityReportAdResultModel> Service::SendAdReport(std::string clientEventId) {
    if (IsBlank(clientEventId)) co_return NotSent("clientEventId 不能为空");
    // The entry keeps the activity code the advert was begun under, and the report uses that one,
    // so a switch since then does not credit the wrong activity.
    const std::optional<Watched> ad = commandState.TryGetCompletedAd(clientEventId);
    if (!ad) co_return NotSent("广告事件未完成或不存在");
    auto report =
        co_await AskApiUntilKnown([=](const Api& api) { return api.ReportAd(ad->activityCode, ad->eventId); }, true);
    WordFailure(report, "广告上报失败");
    // Only now, so that until the answer is there the advert still counts as pending and
    // ReportPendingAdIfAny can find it. A refused report is removed too and is not offered again.
    commandState.RemoveCompletedAd(clientEventId);
    RefetchAll();
    co_return report;
}

void Service::ReportPendingAdIfAny() {
    // Runs over a copy, because a report that ends removes its advert from the list, which would
    // break a loop over the list itself.
    for (const Watched& ad : std::vector(commandState.CompletedAds())) ReportAd(ad.eventId);
}

}  // namespace MainGame
