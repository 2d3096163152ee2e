/*
 * Turns calls about the player's account into requests and their answers into typed results. A
 * public method picks an endpoint, puts its arguments in the query, the path or a body, and states
 * with Needs what must hold of them. Several requests go through WithData, which logs an answer
 * without data; logout and the god login have coroutines that work on the answer once it is there.
 * The login session is the shared state, reached through its number and the reset hook.
 */
#include "GameServerApi/Account/UserServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"
#include "GameServerApi/ServerApiHooks.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {
namespace {

// These answers always have data; a server that sends none is at fault.
template <class T>
ServerTask<T> WithData(ServerCall call) {
    // Copied before the call is moved away, since the lambda runs after the answer and still needs
    // the path.
    std::string path = call.Endpoint();
    return Then<T>(std::move(call), [path](RequestResult<T>& result) {
        // This only logs. The result stays a success with empty data, so callers must still check
        // `data`.
        if (result && !result.data)
            Log::Warning("[UserServerApi] {} 响应成功但 data 为 null（服务端契约异常，请排查）", path);
    });
}

// The path is taken by value: a coroutine outlives the full expression that starts it, and a
// reference could dangle by the time of the warning.
ServerTask<int32_t> CountOf(std::string path, ServerTask<Json> request) {
    RequestResult<Json> answer = co_await std::move(request);
    // Carries over the outcome of the request without its data, so a failure reaches the caller
    // with its error and no count.
    RequestResult<int32_t> count{ServerRequestContext(answer)};
    if (!answer) co_return count;
    try {
        // Data that cannot be read as a number ends like missing data, at 0 below.
        if (answer.data) count.data = answer.data->To<int32_t>();
    } catch (const JsonError&) {
        // No count is as good as none.
    }
    // Failures have returned already, so 0 stands only for a successful answer. Data of 3 gives 3,
    // null gives 0.
    if (!count.data) {
        Log::Warning("[UserServerApi] {} 响应成功但 data 为 null，公告数按 0 兜底（服务端契约异常，请排查）", path);
        count.data = 0;
    }
    co_return count;
}

// The player's own, and so only for developers.
void LogRings(RequestResult<PlayerProfileModel>& result) {
    // Runs for failed answers too, and those may have no data.
    if (!result.data) return;
    const PlayerProfileModel& it = *result.data;
    DebugLogger::LogSensitive(
        Format("[UserServerApi] ← user/profile 荣誉之环: ringWhite={0}, ringYellow={1}, ringPurple={2}, ringBlack={3}, "
               "ringRed={4} (playerId={5}, rank={6}, leaderboard={7}, starLevel={8}, worldLevel={9})",
               it.ringWhite, it.ringYellow, it.ringPurple, it.ringBlack, it.ringRed, it.playerId, it.rank,
               it.leaderboard, it.starLevel, it.worldLevel));
}

// Without a bridge root the number is 0, so two calls without one compare as equal.
uint64_t LoginNumber() {
    const auto* root = ServiceContainer::Find<ServerBridgeRoot>();
    return root ? root->session.SessionNumber() : 0;
}

// By the time of the answer the player may have left by another way, and the next one be in.
ServerTask<NoData> ResetSessionAfter(ServerTask<NoData> request) {
    // Must be read before the wait. If it is 4 here and 5 after the answer, the reset is skipped,
    // because it would wipe the session of the next login.
    const uint64_t player = LoginNumber();
    RequestResult<NoData> logout = co_await std::move(request);
    if (LoginNumber() != player) co_return logout;
    if (!logout)
        Log::Warning("[UserServerApi] 登出请求失败（本地会话状态仍统一重置以防残留）: {}", logout.errorMessage);
    // The hook may be unset. It runs before co_return, so whoever awaits the logout continues
    // after the reset.
    if (const auto& reset = ServerApiHooks::Current().resetSession) reset();
    if (logout) Log::Info("[UserServerApi] 登出成功，本地会话状态已统一重置（SessionResetRegistry.ResetAll）");
    co_return logout;
}

}  // namespace

// ---- Who the player is ----

ServerTask<PlayerProfileModel> UserServerApi::GetProfile() const {
    // WithData comes first, so its warning is logged before LogRings looks at the data.
    return Then<PlayerProfileModel>(WithData<PlayerProfileModel>(Get(endpoints->userProfile)), LogRings);
}

ServerTask<std::vector<IdentityConfigEntry>> UserServerApi::GetIdentityConfig(std::optional<int32_t> gender) const {
    return WithData<std::vector<IdentityConfigEntry>>(Get(endpoints->userIdentityConfig, Query({{"gender", gender}})));
}

ServerTask<NoData> UserServerApi::SetIdentity(std::optional<std::string> identityCode) const {
    return Post(endpoints->userSetIdentity, SetIdentityRequest{std::move(identityCode)});
}

ServerTask<NoData> UserServerApi::SetNickname(const std::string& nickname) const {
    return Post(endpoints->userSetNickname, SetNicknameRequest{nickname})
        .Needs(!IsBlank(nickname), "nickname 不能为空");
}

ServerTask<NoData> UserServerApi::SetPlayerLanguage(const std::string& language) const {
    return Post(endpoints->playerLanguage, SetPlayerLanguageRequest{language})
        .Needs(!IsBlank(language), "language 不能为空");
}

ServerTask<NoData> UserServerApi::Logout() const {
    return ResetSessionAfter(Post(endpoints->userLogout));
}

// ---- How far the player is ----

ServerTask<NoData> UserServerApi::UpdateTutorial(int32_t tutorialCompleted, Json tutorialPoints) const {
    // Replaces whatever HasValue turns down with a default Json, so the body has one form for no
    // points.
    if (!tutorialPoints.HasValue()) tutorialPoints = Json();
    return Post(endpoints->userTutorial, UpdateTutorialRequest{tutorialCompleted, std::move(tutorialPoints)});
}

ServerTask<GuideReportResultModel> UserServerApi::ReportGuide(const std::string& guideId) const {
    // The raw id is tested and the trimmed one sent: " a1 " goes out as "a1", and an id of spaces
    // alone fails the condition.
    return Post(endpoints->userGuide, GuideReportRequest{std::string(Trim(guideId))})
        .Needs(!IsBlank(guideId), "guideId（引导指引 id）不能为空");
}

ServerTask<std::vector<GameTaskItemModel>> UserServerApi::ReportStoryNode(const std::string& node) const {
    // Needs belongs to the call, so it has to be stated before WithData turns the call into a
    // task.
    return WithData<std::vector<GameTaskItemModel>>(
        Post(endpoints->storyNode, Query({{"node", node}})).Needs(!IsBlank(node), "story node 不能为空"));
}

ServerTask<NoData> UserServerApi::SaveArchive(const std::string& label) const {
    return Post(endpoints->archiveSave, Query({{"label", UnlessBlank(label)}}));
}

ServerTask<NoData> UserServerApi::RestoreArchive(std::optional<int32_t> archiveId) const {
    return Post(endpoints->archiveRestore, Query({{"archiveId", archiveId}}));
}

// ---- Ranks and announcements ----

ServerTask<std::vector<VipLevelModel>> UserServerApi::GetVipLevels() const {
    return WithData<std::vector<VipLevelModel>>(Get(endpoints->vipLevels));
}

ServerTask<VipCalculateResult> UserServerApi::CalculateVip(int64_t score) const {
    return WithData<VipCalculateResult>(Get(PathBelow(endpoints->vipCalculate, score)));
}

ServerTask<NoData> UserServerApi::NotifyVipLogin() const {
    return Get(endpoints->vipNotifyLogin);
}

ServerTask<int32_t> UserServerApi::NotifyGodLogin() const {
    // The endpoint is given twice: once to send the request, once as the name in the warning.
    return CountOf(endpoints->godNotifyLogin, Get(endpoints->godNotifyLogin));
}

ServerTask<NoData> UserServerApi::SendSystemNotice(const std::string& title, const std::string& content,
                                                   std::optional<std::string> noticeType,
                                                   std::optional<int32_t> priority) const {
    return Post(endpoints->systemNotice, SystemNoticeRequest{title, content, std::move(noticeType), priority});
}

ServerTask<NoData> UserServerApi::BroadcastEvent(const std::string& eventType, const Json& eventData) const {
    // The event type is a part of the path, so a blank one would not name an event. The data goes
    // out as raw JSON, without a request record around it.
    return PostJson(PathBelow(endpoints->eventBroadcast, eventType), RawJsonRequestBody(eventData))
        .Needs(!IsBlank(eventType), "eventType 不能为空");
}

}  // namespace ReZazerove
