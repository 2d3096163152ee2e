/*
 * Carries out login, approval polling and token refresh over HTTP, and turns the server's answers
 * into framework sessions or errors. Login takes one of three paths: a test login that gets its
 * tokens at once, a stored pending login that is resumed, or a new request. The last two meet in
 * PollUntilApproved, which asks for the status until tokens arrive, an error stays or the attempts
 * run out. A login ends in Approve or Fail; Fail also keeps the last error, which Login and
 * Refresh empty when they start. The pending session id is held both in memory and in the store,
 * and ForgetPending clears the two together.
 */
#include "MainGame/Login/QuarnAuthProvider.h"

#include <algorithm>

#include "MainGame/Core/ServerMessageResolver.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "ServerConnection/Session/Installation.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "net/LostLine.h"

namespace MainGame {
namespace {

constexpr std::string_view NoServer = "serverUrl.httpUrl 为空，无法执行 Quarn 请求";

template <class Answer>
TaskOf<std::optional<HttpError>> Ask(const HTTPManager& http, HttpCall call, Answer& answer) {
    // Emptied on each call, so a retry does not start with fields left from the attempt before.
    answer = {};
    // The reader writes through a reference, so the answer must live until the request has ended.
    // The callers hold it as a local and await at once.
    call.read = [&answer](const Json& body, std::string& problem) { return ReadJson(body, answer, problem); };
    return http.SendRequest(std::move(call));
}

// The body is turned into text before the request is handed over, so the parameter object is not
// needed while waiting.
template <class Parameter, class Answer>
TaskOf<std::optional<HttpError>> Post(const HTTPManager& http, const ServerURLProfileSO& server,
                                      const std::string& endpoint, const Parameter& body, Answer& answer) {
    return Ask(http,
               {.method = "POST", .baseUrl = server.httpUrl, .endpoint = endpoint, .body = WriteJson(body).Print()},
               answer);
}

// A lost answer, or a server in trouble that does not say why.
HttpError ForPlayer(HttpError error) {
    // An error that carries a service message keeps its text, because Fail tries to resolve that
    // message first.
    if (error.isNetworkError && !error.serviceMessage.HasValue())
        error.message = GetText("网络连接不稳定，请检查网络后重试");
    return error;
}

// A log tells sessions apart by it, but cannot open one.
std::string Masked(const std::string& sessionId) {
    // "ab12cd34" becomes "ab12***". substr takes what there is, so an empty id gives just "***".
    return sessionId.substr(0, 4) + "***";
}

// The whole snapshot also goes along as JSON, which carries fields the framework session is not
// given here, such as the roles and the star level.
ServerSessionState ToFrameworkSession(const QuarnSessionSnapshot& snapshot) {
    return {.accessToken = snapshot.accessToken,
            .refreshToken = snapshot.refreshToken,
            .userId = snapshot.userId,
            .expireAt = snapshot.accessExpireAt,
            .refreshExpireAt = snapshot.refreshExpireAt,
            .phone = snapshot.phone,
            .nickname = snapshot.nickname,
            .rawPayloadJson = WriteJson(snapshot).Print()};
}

}  // namespace

// The parameter endpoints has been moved from by the time the default phone is chosen, hence
// this->endpoints. Members are initialised in the order of their declaration, so endpoints must be
// declared before defaultPhone, and defaultPhone before currentPhone.
QuarnAuthProvider::QuarnAuthProvider(std::string phone, std::shared_ptr<const QuarnServerEndpoints> endpoints,
                                     std::shared_ptr<QuarnSessionStore> store)
    : endpoints(endpoints ? std::move(endpoints) : std::make_shared<QuarnServerEndpoints>()),
      sessionStore(store ? std::move(store) : std::make_shared<QuarnSessionStore>()),
      defaultPhone(IsBlank(phone) ? this->endpoints->defaultPhone : std::move(phone)),
      currentPhone(defaultPhone) {}

// A blank phone goes back to the default instead of leaving the earlier number in place.
void QuarnAuthProvider::SetPhone(std::string_view phone) {
    currentPhone = IsBlank(phone) ? defaultPhone : std::string(Trim(phone));
}

void QuarnAuthProvider::ForgetPending() {
    pendingSessionId.clear();
    sessionStore->ClearPending();
}

// The mark is dropped too, or a single poll asked for earlier would cut short some later resume.
void QuarnAuthProvider::ResetPendingSession() {
    singlePollPendingResumeOnNextLogin = false;
    ForgetPending();
}

void QuarnAuthProvider::Report(QuarnLoginStage stage, std::string status, std::string message, int attempt,
                               int attempts) {
    ProgressChanged({stage, std::move(status), std::move(message), attempt, attempts});
}

// The error is stored before it is reported, so a listener can already read it. The player's text
// is the resolved service message, or the error's own when there is none; the returned answer
// keeps the error as it came in.
AuthAnswer QuarnAuthProvider::Fail(HttpError error) {
    const std::optional<std::string> resolved = ServerMessageResolver::TryResolve(error.serviceMessage);
    lastErrorMessage = resolved.value_or(error.message);
    lastErrorCode = error.serviceMessage.messageCode;
    Report(QuarnLoginStage::Failed, "", lastErrorMessage);
    return {.error = std::move(error)};
}

AuthAnswer QuarnAuthProvider::Fail(std::string message) {
    return Fail(HttpError{.message = std::move(message)});
}

// ---- Login

TaskOf<AuthAnswer> QuarnAuthProvider::Login(const HTTPManager& http, const ServerURLProfileSO& server) {
    lastErrorMessage.clear();
    lastErrorCode.clear();
    if (!IsDevLogin && endpoints->IsDevLoginTestPhone(Phone()))
        Log::Info("[QuarnAuthProvider] 命中配置的测试手机号，改走测试登录 {}", endpoints->devLogin);
    // Chosen before the store is looked at, so a test login never resumes a pending one. The test
    // path checks the server address itself.
    if (IsDevLogin || endpoints->IsDevLoginTestPhone(Phone())) co_return co_await LoginViaDevAccount(http, server);
    if (IsBlank(server.httpUrl)) co_return Fail(std::string(NoServer));
    // A stored login takes precedence over a new request. Whoever wants a new one has to call
    // ResetPendingSession first.
    if (auto pending = sessionStore->TryLoadPending())
        co_return co_await ResumePending(http, server, std::move(*pending));

    Report(QuarnLoginStage::RequestingLogin, "", "正在提交登录申请");
    // Copied before the wait, so the pending login is saved under the number that was sent, even
    // if SetPhone is called in the meantime.
    const std::string phone = Phone();
    QuarnLoginSessionResponse session;
    const QuarnLoginParameter parameter{endpoints->application, phone};
    const std::optional<HttpError> error = co_await Post(http, server, endpoints->login, parameter, session);
    if (error) co_return Fail(ForPlayer(*error));
    // The status is asked for by this id, so without it there is nothing to poll.
    if (IsBlank(session.sessionId)) co_return Fail("Quarn 登录申请失败：响应中缺少 session_id");

    // AskStatus uses the id in memory; the stored copy lets a later Login resume.
    pendingSessionId = session.sessionId;
    sessionStore->SavePending(session, phone);
    Report(QuarnLoginStage::PendingApproval, session.status, "登录申请已提交，等待服务器放行");
    Log::Info("Quarn 登录申请已提交，等待服务器放行");
    // The try covers only the call that makes the gate's task, not the wait for it below. If the
    // call throws, it is logged and gate remains an empty Task, as it does when no gate is set. A
    // resumed login does not pass through here.
    Task gate;
    try {
        if (PrePollGate) gate = PrePollGate();
    } catch (const std::exception& problem) {
        Log::Error("Quarn 登录 PrePollGate 调用异常: {}", problem.what());
    }
    co_await std::move(gate);
    // A limit of zero or less still gives one poll. The false keeps the pending login stored when
    // the attempts run out, so that it can be resumed.
    co_return co_await PollUntilApproved(http, server, std::max(1, endpoints->maxPollAttempts), false);
}

TaskOf<AuthAnswer> QuarnAuthProvider::ResumePending(const HTTPManager& http, const ServerURLProfileSO& server,
                                                    QuarnSessionSnapshot pending) {
    if (pending.IsPendingExpired()) {
        ForgetPending();
        co_return Fail(GetText("上次登录申请已过期，请重新输入手机号登录"));
    }
    pendingSessionId = pending.sessionId;
    // Approve writes the current phone into the session, so it has to be the number this login was
    // requested for.
    SetPhone(pending.phone);
    Report(QuarnLoginStage::PendingApproval, pending.status, "检测到待放行登录会话，继续轮询放行结果");
    // The exchange clears the mark as it reads it, so it holds for one resume. A configured limit
    // of 1 or less also yields one attempt, and one attempt counts as the last chance: if it
    // brings no approval, the pending login is forgotten.
    const int attempts =
        std::exchange(singlePollPendingResumeOnNextLogin, false) ? 1 : std::max(1, endpoints->maxPollAttempts);
    co_return co_await PollUntilApproved(http, server, attempts, attempts == 1);
}

TaskOf<AuthAnswer> QuarnAuthProvider::LoginViaDevAccount(const HTTPManager& http, const ServerURLProfileSO& server) {
    if (IsBlank(server.httpUrl)) co_return Fail(std::string(NoServer));
    Report(QuarnLoginStage::RequestingLogin, "", "正在提交 Debug 登录申请");
    QuarnLoginStatusResponse answer;
    const QuarnDevLoginParameter parameter{Phone()};
    const std::optional<HttpError> error = co_await Post(http, server, endpoints->devLogin, parameter, answer);
    if (error) co_return Fail(*error);
    // Both tokens are required, since a session without a refresh token could not be renewed
    // later.
    if (!answer.HasTokenPair()) co_return Fail("Debug 登录失败：响应中缺少 access_token 或 refresh_token");
    co_return Approve(answer, "Debug 登录成功");
}

// Takes the phone from the provider and the rest from the answer. The user id is the player id if
// that is positive, otherwise subId: 42 gives "42", 0 gives subId. Forgetting the pending login
// keeps the next Login from resuming one that has been used.
AuthAnswer QuarnAuthProvider::Approve(const QuarnLoginStatusResponse& answer, const std::string& message) {
    const QuarnSessionSnapshot snapshot{.phone = Phone(),
                                        .sessionId = answer.sessionId,
                                        .status = answer.status,
                                        .accessToken = answer.accessToken,
                                        .refreshToken = answer.refreshToken,
                                        .userId = answer.playerId > 0 ? std::to_string(answer.playerId) : answer.subId,
                                        .accessExpireAt = answer.accessEx,
                                        .refreshExpireAt = answer.refreshEx,
                                        .nickname = answer.nickname,
                                        .playerId = answer.playerId,
                                        .starLevel = answer.starLevel,
                                        .subId = answer.subId,
                                        .masterId = answer.masterId,
                                        .isBinded = answer.isBinded,
                                        .roles = answer.roles,
                                        .rank = answer.rank,
                                        .identityId = answer.identityId,
                                        .lifeExpireAt = answer.lifeExpireAt};
    ForgetPending();
    Report(QuarnLoginStage::Approved, answer.status, message);
    return {.session = ToFrameworkSession(snapshot)};
}

// ---- Polling

TaskOf<AuthAnswer> QuarnAuthProvider::PollUntilApproved(const HTTPManager& http, const ServerURLProfileSO& server,
                                                        int attempts, bool isLastChance) {
    // The loop has no condition of its own, because it must end between the last answer and the
    // next wait. Three attempts make three status queries with two waits between them.
    for (int attempt = 1;; ++attempt) {
        // Checked before every query, so a suspension that begins during the wait holds back the
        // next request. Running out of time here leaves the pending login stored.
        if (!co_await WaitWhileSuspended(attempt, attempts)) co_return Fail(GetText("等待网页端授权超时，请重新登录"));
        QuarnLoginStatusResponse answer;
        const std::optional<HttpError> error = co_await AskStatus(http, server, answer);
        // AskStatus has done its own retries by now, so an error that gets here ends the polling.
        // The pending login stays stored.
        if (error) co_return Fail(ForPlayer(*error));
        if (answer.HasTokenPair()) co_return Approve(answer, "登录已通过服务器放行");
        Log::Info("Quarn 登录会话等待放行: attempt={}/{}, status={}", attempt, attempts,
                  answer.status.empty() ? "<null>" : answer.status);
        Report(QuarnLoginStage::PendingApproval, answer.status, "等待服务器放行", attempt, attempts);
        if (attempt >= attempts) break;
        // At least a tenth of a second, so that a zero or negative setting does not flood the
        // server with queries.
        co_await Seconds(std::max(0.1f, endpoints->pollIntervalSeconds), Clock::Real);
    }
    if (!isLastChance) co_return Fail(GetText("Quarn 登录仍未放行：轮询达到上限"));
    ForgetPending();
    co_return Fail(GetText("登录尚未被放行，请重新输入手机号登录"));
}

TaskOf<std::optional<HttpError>> QuarnAuthProvider::AskStatus(const HTTPManager& http, const ServerURLProfileSO& server,
                                                              QuarnLoginStatusResponse& status) {
    const int limit = endpoints->pollTransientRetryLimit;
    // The first request counts as a try: a limit of 2 allows three requests, and a limit of 0 or
    // less just one. These retries are apart from the poll attempts and do not use them up.
    Tries tries(1 + std::max(limit, 0));
    while (true) {
        const std::optional<HttpError> error =
            co_await Ask(http,
                         {.baseUrl = server.httpUrl,
                          .endpoint = endpoints->BuildLoginStatusEndpoint(pendingSessionId),
                          .mayBeSentTwice = false},  // the tokens may be given once
                         status);
        // An error that MayPass rules out is returned at once, and so is the error of the last
        // try.
        if (!error || !MayPass(*error) || tries.IsLast()) co_return error;
        Log::Warning("[QuarnAuthProvider] 状态查询失败，第 {}/{} 次重试：code={}, bizCode={}, {}，session={}",
                     tries.Made(), limit, error->code, error->bizCode, error->message, Masked(pendingSessionId));
        // The result can be ignored, since the last try has already returned above.
        co_await tries.Again(std::max(endpoints->pollTransientRetryBackoffSeconds, 0.0f));
    }
}

// Without a predicate, or when it throws, polling counts as not suspended, so a broken predicate
// cannot hold the login up.
bool QuarnAuthProvider::IsSuspended() const {
    try {
        return PollSuspendPredicate && PollSuspendPredicate();
    } catch (const std::exception& problem) {
        Log::Error("[QuarnAuthProvider] 轮询挂起判据执行异常，按未挂起继续轮询: {}", problem.what());
        return false;
    }
}

// True means polling may go on, false that the suspension outlasted its limit. The poll loop waits
// inside this call, so its attempt number stands still. The limit applies to one suspension, and a
// later one gets the full time again.
TaskOf<bool> QuarnAuthProvider::WaitWhileSuspended(int attempt, int attempts) {
    if (!IsSuspended()) co_return true;
    Log::Info("[QuarnAuthProvider] 轮询挂起（网页端授权中）：冻结在 attempt={}/{}，挂起期间不发请求、不消耗次数。",
              attempt, attempts);
    const Clocks& clocks = Application::Current().clocks;
    const double since = clocks.Now(Clock::Real);
    if (!co_await Until([this] { return !IsSuspended(); }, std::max(0.0f, endpoints->pollSuspendLimitSeconds),
                        Clock::Real))
        co_return false;
    Log::Info("[QuarnAuthProvider] 轮询恢复：已挂起 {:.1f}s，立即补发状态查询，attempt={}/{}。",
              clocks.Now(Clock::Real) - since, attempt, attempts);
    co_return true;
}

// ---- Refresh

TaskOf<AuthAnswer> QuarnAuthProvider::Refresh(const HTTPManager& http, const ServerURLProfileSO& server,
                                              ServerSessionState current) {
    lastErrorMessage.clear();
    lastErrorCode.clear();
    if (IsBlank(server.httpUrl)) co_return Fail(std::string(NoServer));
    if (IsBlank(current.refreshToken)) co_return Fail("Quarn 刷新 Token 失败：本地缺少 refresh_token");
    QuarnRefreshTokenResponse answer;
    const QuarnRefreshTokenParameter parameter{current.refreshToken};
    const std::optional<HttpError> error = co_await Post(http, server, endpoints->refresh, parameter, answer);
    if (error) co_return Fail(*error);
    if (!answer.HasTokenPair()) co_return Fail("Quarn 刷新 Token 失败：响应中缺少 access_token 或 refresh_token");
    // The phone falls back to the current one when the answer has none, and the user id and
    // nickname are carried over from the current session. Pending logins are not touched by a
    // refresh.
    co_return AuthAnswer{.session = ToFrameworkSession({.phone = IsBlank(answer.phone) ? current.phone : answer.phone,
                                                        .accessToken = answer.accessToken,
                                                        .refreshToken = answer.refreshToken,
                                                        .userId = current.userId,
                                                        .accessExpireAt = answer.accessEx,
                                                        .refreshExpireAt = answer.refreshEx,
                                                        .nickname = current.nickname})};
}

std::unique_ptr<ServerBridgeRoot> QuarnServices::CreateServerBridgeRoot(ServerURLProfileSO serverUrl,
                                                                        std::shared_ptr<QuarnAuthProvider> provider,
                                                                        const QuarnServerEndpoints& endpoints) {
    // Null tells EnsureBridgeRoot that no connection can be built, and its callers then end with
    // an error or do without the session.
    if (!Installation::Current().files) return nullptr;
    // Works on the copy taken by value, so the profile the caller loaded stays as it was.
    ConfigureServerUrl(serverUrl, endpoints);
    return std::make_unique<ServerBridgeRoot>(std::move(serverUrl), std::move(provider));
}

}  // namespace MainGame
