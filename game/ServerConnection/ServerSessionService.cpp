/*
 * Holds the player's login: gets it from the auth provider, keeps it through the persistence and
 * judges whether its token can still be used. LoginServer and RunRefresh both hand a new session
 * to ApplySessionState, which stores it and reports the user. sessionNumber rises with each login
 * and logout but not with a refresh, so code that waited can compare it and drop an answer that
 * belongs to an earlier session.
 */
#include "ServerConnection/ServerSessionService.h"

#include "core/Application.h"
#include "core/Log.h"
#include "core/Time.h"

namespace ReZazerove {

// An end that is missing or cannot be parsed counts as over. The end itself still counts as valid:
// with an end of 1000, the token is good at 1000 and expired at 1001.
bool ServerSessionState::IsExpired(int64_t utcMilliseconds) const {
    if (accessToken.empty()) return true;
    std::optional<int64_t> end = ParseInstant(expireAt, TimeZone::Local);
    return !end || *end < utcMilliseconds;
}

ServerSessionService::ServerSessionService(const HTTPManager& http, ServerURLProfileSO profile,
                                           std::shared_ptr<IServerAuthProvider> provider,
                                           std::shared_ptr<IServerSessionPersistence> persistence)
    : http(http),
      profile(std::move(profile)),
      authProvider(std::move(provider)),
      sessionPersistence(std::move(persistence)) {}

void ServerSessionService::ConfigureAuthentication(std::shared_ptr<IServerAuthProvider> provider,
                                                   std::shared_ptr<IServerSessionPersistence> persistence) {
    authProvider = std::move(provider);
    // Without a new persistence the present one stays.
    if (persistence) sessionPersistence = std::move(persistence);
    Log::Info("[ServerSessionService] 已切换鉴权策略: provider={}, persistence={}", authProvider->Name(),
              sessionPersistence->Name());
}

// Of two logins begun at number 4, the first to succeed makes it 5; the other then finds 5 instead
// of 4, fails with BadToken and its session is dropped.
TaskOf<ServerRequestContext> ServerSessionService::LoginServer() {
    ServerRequestContext context;
    uint64_t before = sessionNumber;
    std::shared_ptr<IServerAuthProvider> provider = authProvider;  // a newer login screen may install another
    AuthAnswer answer = co_await provider->Login(http, profile);
    if (answer.error) {
        context.HandleError(*answer.error);
        Log::Error("登录游戏服务器失败");
    } else if (sessionNumber != before) {
        context.Fail(ServerErrorCode::BadToken, "登录态失效，请重新登录");
    } else {
        // A refresh still under way belongs to the session that is being replaced.
        refreshing.Stop();
        ++sessionNumber;
        ApplySessionState(std::move(answer.session));
        context.Succeed();
    }
    co_return context;
}

// Callers that come while a refresh runs wait for that one and share its result in lastRefresh.
TaskOf<ServerRequestContext> ServerSessionService::RefreshToken() {
    if (!refreshing.Running()) {
        // Set to failed beforehand, so that a refresh which is stopped or returns early reads as a
        // bad token instead of as the result of the one before.
        lastRefresh.Fail(ServerErrorCode::BadToken, "登录态失效，请重新登录");
        refreshing = Application::Current().Start(RunRefresh());
    }
    if (refreshing.Running()) co_await refreshing;
    co_return lastRefresh;
}

Task ServerSessionService::RunRefresh() {
    uint64_t before = sessionNumber;
    std::shared_ptr<IServerAuthProvider> provider = authProvider;
    AuthAnswer answer = co_await provider->Refresh(http, profile, session);
    if (sessionNumber != before) co_return;  // the player has left meanwhile
    if (answer.error) {
        lastRefresh.HandleError(*answer.error);
        Log::Error("刷新服务器登录态失败");
        // Reported for a refused token alone; after another error the session stays as it is.
        if (lastRefresh.IsBadToken()) expired();
        co_return;
    }
    ApplySessionState(std::move(answer.session));
    lastRefresh.Succeed();
}

bool ServerSessionService::CheckToken() {
    if (session.IsEmpty() && !LoadTokenFromLocal()) {
        Log::Info("本地无token数据, 请执行登录或刷新流程！");
        return false;
    }
    // A session loaded from storage may hold a refresh token and no access token. The empty token
    // is tested by itself because isExpiryUseless switches off IsExpired, which would otherwise
    // catch it.
    if (session.accessToken.empty() ||
        (!isExpiryUseless && session.IsExpired(Application::Current().clocks.UtcMilliseconds()))) {
        Log::Info("本地token已过期, 请执行登录或刷新流程！");
        return false;
    }
    return true;
}

// The result of the refresh is not passed on; the caller has to look at the access token
// afterwards.
Task ServerSessionService::CheckTokenCor() {
    if (!CheckToken()) co_await RefreshToken();
}

bool ServerSessionService::LoadTokenFromLocal() {
    std::optional<ServerSessionState> stored = sessionPersistence->TryLoad(TokenKey);
    if (!stored || stored->IsEmpty()) return false;
    session = std::move(*stored);
    // A stored session is judged by the clock again.
    isExpiryUseless = false;
    if (!session.userId.empty()) userChanged(session.userId);
    return true;
}

void ServerSessionService::ApplySessionState(ServerSessionState next) {
    session = std::move(next);
    // A fresh token that is over when it arrives means that the phone's clock is wrong. Then the server decides: it
    // refuses the token when its time has come.
    isExpiryUseless = session.IsExpired(Application::Current().clocks.UtcMilliseconds());
    if (!session.userId.empty()) userChanged(session.userId);
    sessionPersistence->Save(TokenKey, session);
    Log::Info("保存SessionState到本地成功");
}

void ServerSessionService::ClearSession() {
    // Makes a login that is still waiting drop its answer.
    ++sessionNumber;
    refreshing.Stop();
    session = {};
    // CheckToken loads from storage when the session is empty, so a copy left there would log the
    // player in again.
    sessionPersistence->Clear(TokenKey);
    userChanged("");
    Log::Info("[ServerSessionService] 本地会话已清除");
}

}  // namespace ReZazerove
