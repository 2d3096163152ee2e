/*
 * Sends the questions and commands about activities to the server and shapes some of the answers.
 * Questions go out through Get and commands through Post, and several of them refuse unusable
 * arguments before anything is posted. The answers about status and conditions pass through a tidy
 * step on their way back: it copies the ticket sections into the flat fields of the status, and
 * reads each condition's unlock tree into the derived downline fields. ReadFlexibleInt and
 * FreeDownlines help whoever reads those conditions later.
 */
#include "MainGame/Draw/GateOfOpportunityServerApi.h"

#include <algorithm>
#include <cmath>

#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace MainGame {
namespace {

using Api = GateOfOpportunityServerApi;
constexpr std::string_view NoCode = "activityCode 不能为空";

// Gives a failure in the same shape as a real answer, so that a caller handles both in one way;
// Fate::NotSent and the validation mark tell it apart from a failure after sending. The coroutine
// keeps the view and not the text, so the text must live until the body has run. The callers here
// pass literals.
template <class T>
ServerTask<T> Rejected(std::string_view why) {
    RequestResult<T> result;
    result.Fail(ServerErrorCode::ValidationError, std::string(why), Fate::NotSent);
    result.isValidationError = true;
    co_return result;
}

std::string CodeQuery(const std::string& activityCode, const std::string& clientEventId = "") {
    return Query({{"activityCode", UnlessBlank(activityCode)}, {"clientEventId", UnlessBlank(clientEventId)}});
}

// Only the leaves count; how a tree joins them is not read.
void CollectConditionLeaves(const Json& tree, ActivitySrConditionModel& condition) {
    // A list is walked element by element. It is no object, so the check below then ends the call.
    if (const Json::List* branches = tree.AsList())
        for (const Json& branch : *branches) CollectConditionLeaves(branch, condition);
    if (!tree.AsObject()) return;

    const Json& field = tree["field"];
    // A "field" that holds an object or a list names nothing. It counts as nameless, so that the
    // object around it can still be walked as a joint.
    const std::string name = field.AsObject() || field.AsList() ? "" : field.To<std::string>().value_or("");
    // With neither a name nor a type this is a joint, and each member is searched whatever its
    // key: {"all": [{"field": "x"}]} leads through the list to the leaf. A "type" alone is enough
    // to make a leaf.
    if (name.empty() && !tree["type"].Exists()) {
        for (const auto& member : *tree.AsObject()) CollectConditionLeaves(member.second, condition);
        return;
    }
    const bool isDownline = EqualsIgnoreCase(name, ActivitySrConditionModel::DownlineFieldName);
    // Three states: none while no leaf was met, false when the leaves met so far name other
    // fields, true from the first downline leaf on. Later leaves cannot take true back.
    condition.conditionIsDownlineCount = isDownline || condition.conditionIsDownlineCount.value_or(false);
    const int64_t* threshold = tree["value"].AsInteger();
    // With several downline leaves the last usable value wins. A value that is no integer or does
    // not fit 32 bits leaves the earlier threshold as it was.
    if (isDownline && threshold && std::in_range<int32_t>(*threshold))
        condition.conditionDownlineThreshold = static_cast<int32_t>(*threshold);
}

}  // namespace

// ---- Reading answers

std::optional<int32_t> ReadFlexibleInt(const Json& value) {
    if (const std::string* text = value.AsText()) return ParseInt(*text);
    if (!value.AsInteger() && !value.AsReal()) return std::nullopt;
    const double number = *value.To<double>();
    // NaN fails the first test because it equals nothing, and infinity fails the range. Both tests
    // must come before the cast, which is undefined for a double that does not fit; 7.5 gives
    // none.
    if (number != std::trunc(number) || number < INT32_MIN || number > INT32_MAX) return std::nullopt;
    return static_cast<int32_t>(number);
}

// None when the current value cannot be read, which is not the same as zero. The subtraction runs
// in 64 bits so that it cannot overflow, and is then clamped: 3 with 5 consumed gives 0, and a
// missing consumed value counts as 0.
std::optional<int32_t> ActivitySrConditionModel::FreeDownlines() const {
    const std::optional<int32_t> current = ReadFlexibleInt(currentValue);
    if (!current) return std::nullopt;
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t{*current} - consumedValue.value_or(0), 0, INT32_MAX));
}

// A section that is present overwrites its flat fields; one that is absent leaves them as they
// came. Readers can therefore use the flat fields for either form of answer.
void Api::NormalizeTicketSections(ActivityStatusModel& status) {
    if (const auto& free = status.freeTicket) {
        status.dailyFreeTickets = free->dailyFreeTickets;
        status.freeClaimedToday = free->freeClaimedToday;
    }
    if (const auto& watch = status.watchTicket) {
        status.maxDailyViews = watch->maxDailyViews;
        status.viewsPerTicket = watch->viewsPerTicket;
        status.todayViewCount = watch->todayViewCount;
        status.todayRemainingViews = watch->todayRemainingViews;
        status.viewsToNextTicket = watch->viewsToNextTicket;
    }
    if (const auto& ad = status.adTicket) {
        status.adRewardEnabled = ad->adRewardEnabled;
        status.maxDailyAds = ad->maxDailyAds;
        status.adTicketQuantity = ad->adTicketQuantity;
        status.todayAdCount = ad->todayAdCount;
        status.todayRemainingAds = ad->todayRemainingAds;
        status.adsPerTicket = ad->adsPerTicket;
        status.adsToNextTicket = ad->adsToNextTicket;
    }
}

// Works in place and only adds what the tree tells: a condition without leaves keeps the derived
// fields that it had.
void Api::HydrateConditionDerivedFields(Conditions& conditions) {
    for (ActivitySrConditionModel& condition : conditions) CollectConditionLeaves(condition.unlockCondition, condition);
}

// ---- Questions

Api Api::CreateFromContainer() {
    return Api(ServerBridgeRoot::Registered().executor);
}

ServerTask<std::vector<ActivityListItemModel>> Api::GetActivityList() const {
    return Get(EndpointList);
}

ServerTask<ActivityStatusModel> Api::GetActivityStatus(const std::string& activityCode) const {
    // A result without data is left alone, so its error reaches the caller unchanged.
    const auto tidy = [](RequestResult<ActivityStatusModel>& status) {
        if (!status.data) return;
        NormalizeTicketSections(*status.data);
        HydrateConditionDerivedFields(status.data->srConditions);
    };
    return Then<ActivityStatusModel>(Get(EndpointStatus, CodeQuery(activityCode)).Needs(!IsBlank(activityCode), NoCode),
                                     tidy);
}

// Applies the same reading of the trees as GetActivityStatus, so that a condition looks alike
// whichever way it was fetched.
ServerTask<Api::Conditions> Api::GetSrConditions(const std::string& activityCode) const {
    const auto tidy = [](RequestResult<Conditions>& conditions) {
        if (conditions.data) HydrateConditionDerivedFields(*conditions.data);
    };
    return Then<Conditions>(Get(EndpointSrConditions, CodeQuery(activityCode)).Needs(!IsBlank(activityCode), NoCode),
                            tidy);
}

ServerTask<ActivityDrawRecordsModel> Api::GetDrawRecords(std::optional<int32_t> pageNum,
                                                         std::optional<int32_t> pageSize,
                                                         const std::string& activityCode) const {
    // No argument is checked here: the page values may be none and the code may be blank.
    return Get(EndpointDrawRecords,
               Query({{"pageNum", pageNum}, {"pageSize", pageSize}, {"activityCode", UnlessBlank(activityCode)}}));
}

// ---- Commands

ServerTask<ActivityClaimFreeTicketResultModel> Api::ClaimFreeTicket(const std::string& activityCode,
                                                                    const std::string& clientEventId) const {
    return Post(EndpointClaimFree, CodeQuery(activityCode, clientEventId)).Needs(!IsBlank(activityCode), NoCode);
}

ServerTask<ActivityWatchResultModel> Api::WatchVideo(const std::string& activityCode,
                                                     const std::string& clientEventId) const {
    if (IsBlank(activityCode)) return Rejected<ActivityWatchResultModel>(NoCode);
    return Post(EndpointWatch, CodeQuery(activityCode, clientEventId));
}

ServerTask<ActivityReportAdResultModel> Api::ReportAd(const std::string& activityCode,
                                                      const std::string& clientEventId) const {
    if (IsBlank(activityCode)) return Rejected<ActivityReportAdResultModel>(NoCode);
    // Unlike the other commands with an activity code, this one insists on an event id as well,
    // and sends both in a body instead of the query.
    if (IsBlank(clientEventId)) return Rejected<ActivityReportAdResultModel>("clientEventId 不能为空");
    return Post(EndpointReportAd, ActivityReportAdRequest{activityCode, clientEventId});
}

ServerTask<ActivityDrawResultModel> Api::Draw(int64_t poolId, int32_t count, const std::string& clientEventId) const {
    // Checked in this order, so a call with both a bad pool and a bad count reports the pool. Only
    // 1 and 10 pass as counts; a blank event id is no reason to refuse.
    if (poolId < 1) return Rejected<ActivityDrawResultModel>("poolId 无效");
    if (count != 1 && count != 10) return Rejected<ActivityDrawResultModel>("抽取次数仅支持 1 单抽 / 10 十连");
    return Post(EndpointDraw, ActivityDrawRequest{poolId, count, UnlessBlank(clientEventId)});
}

}  // namespace MainGame
