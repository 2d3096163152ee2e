/*
 * Holds the login with the game server in memory, renews it through an auth provider and keeps a
 * copy in a persistence. LoginServer and RunRefresh both end in ApplySessionState, which replaces
 * the session, announces the user and saves. CheckToken judges the held or stored session, and
 * CheckTokenCor goes on to RefreshToken when it does not pass. sessionNumber ties the tasks
 * together: it is read before the wait for the provider and compared afterwards, so an answer that
 * belongs to an earlier session is dropped.
 */
#include "ServerConnection/Session/ServerSessionService.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ServerConnection/Session/Installation.h"
#include "ServerConnection/Session/PlatformCodeServerAuthProvider.h"
#include "ServerConnection/Session/SecureFileServerSessionPersistence.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Time.h"

namespace ReZazerove {
namespace {

// For a game without a folder for data: its session ends with the run.
struct NoSessionPersistence final : IServerSessionPersistence {
    std::string_view Name() const override { return "NoSessionPersistence"; }
    std::optional<ServerSessionState> TryLoad(std::string_view) override { return std::nullopt; }
    // True although nothing is written, so that isStored stays set and OnSuspended has nothing to
    // retry.
    bool Save(std::string_view, const ServerSessionState&) override { return true; }
    void Clear(std::string_view) override {}
};

std::shared_ptr<IServerAuthProvider> OrDefault(std::shared_ptr<IServerAuthProvider> provider) {
    return provider ? provider : std::make_shared<PlatformCodeServerAuthProvider>();
}

std::shared_ptr<IServerSessionPersistence> OrDefault(std::shared_ptr<IServerSessionPersistence> persistence) {
    if (persistence) return persistence;
    const Installation& installation = Installation::Current();
    if (!installation.files) return std::make_shared<NoSessionPersistence>();
    return std::make_shared<SecureFileServerSessionPersistence>(*installation.files, installation.identity,
                                                                ServiceContainer::Find<ILocalStorage>());
}

}  // namespace

bool ServerSessionState::IsExpired(int64_t utcMilliseconds) const {
    if (accessToken.empty()) return true;
    std::optional<int64_t> end = ParseInstant(expireAt, TimeZone::Local);
    // A date that can't be read counts as expired. The end itself is still valid: with an end of
    // 1000, 1000 passes and 1001 does not.
    return !end || *end < utcMilliseconds;
}

// http is kept as a reference, so the manager has to outlive the service.
ServerSessionService::ServerSessionService(const HTTPManager& http, ServerURLProfileSO profile,
                                           std::shared_ptr<IServerAuthProvider> provider,
                                           std::shared_ptr<IServerSessionPersistence> persistence)
    : http(http),
      profile(std::move(profile)),
      authProvider(OrDefault(std::move(provider))),
      sessionPersistence(OrDefault(std::move(persistence))) {
    Application::Current().suspended.Add({this, &ServerSessionService::OnSuspended});
}

void ServerSessionService::ConfigureAuthentication(std::shared_ptr<IServerAuthProvider> provider,
                                                   std::shared_ptr<IServerSessionPersistence> persistence) {
    authProvider = OrDefault(std::move(provider));
    if (persistence) sessionPersistence = std::move(persistence);
    Log::Info("[ServerSessionService] 已切换鉴权策略: provider={}, persistence={}", authProvider->Name(),
              sessionPersistence->Name());
}

TaskOf<ServerRequestContext> ServerSessionService::LoginServer() {
    ServerRequestContext context;
    // ClearSession or another login that finishes during the wait raises the number, and this
    // answer is then refused instead of replacing the newer state.
    uint64_t before = sessionNumber;
    std::shared_ptr<IServerAuthProvider> provider = authProvider;  // a newer login screen may install another
    AuthAnswer answer = co_await provider->Login(http, profile);
    if (answer.error) {
        context.HandleError(*answer.error);
        Log::Error("登录游戏服务器失败");
    } else if (sessionNumber != before) {
        context.Fail(ServerErrorCode::BadToken, "登录态失效，请重新登录", Fate::Refused);
    } else {
        // Ends a refresh of the session that is being replaced; those who wait for it get the
        // failure preset in RefreshToken. The number rises before ApplySessionState because that
        // raises userChanged, and listeners should already see the new one.
        refreshing.Stop();
        ++sessionNumber;
        ApplySessionState(std::move(answer.session));
        context.Succeed();
    }
    co_return context;
}

TaskOf<ServerRequestContext> ServerSessionService::RefreshToken() {
    if (!refreshing.Running()) {
        // The answer for a refresh that ends without writing one, because it was stopped or its
        // session has gone. It must be set before the start, since RunRefresh may overwrite it.
        lastRefresh.Fail(ServerErrorCode::BadToken, "登录态失效，请重新登录", Fate::Refused);
        refreshing = Application::Current().Start(RunRefresh());
    }
    // The refresh may be over already if the provider had nothing to wait for.
    if (refreshing.Running()) co_await refreshing;
    co_return lastRefresh;
}

Task ServerSessionService::RunRefresh() {
    uint64_t before = sessionNumber;
    // The copy keeps the provider alive during the wait, even if ConfigureAuthentication replaces
    // it.
    std::shared_ptr<IServerAuthProvider> provider = authProvider;
    AuthAnswer answer = co_await provider->Refresh(http, profile, session);
    if (sessionNumber != before) co_return;  // the player has left meanwhile
    if (answer.error) {
        lastRefresh.HandleError(*answer.error);
        Log::Error("刷新服务器登录态失败");
        // Trouble on the server's side must not pass for a refusal. Code 200 with bizCode 503 is
        // such a case: the fate becomes Unknown and the session stays for a later try.
        if (MayPass(*answer.error) && lastRefresh.fate == Fate::Refused) lastRefresh.fate = Fate::Unknown;
        const bool isFinal = answer.error->code != 0 && lastRefresh.fate == Fate::Refused;
        // The session itself is left as it is; listeners decide what follows. Someone who had no
        // session is not told that it expired.
        if (!session.IsEmpty() && isFinal) expired();
        co_return;
    }
    // sessionNumber stays the same, for it is still the same login, and calls that remember the
    // number remain valid.
    ApplySessionState(std::move(answer.session));
    lastRefresh.Succeed();
}

bool ServerSessionService::CheckToken() {
    if (session.IsEmpty() && !LoadTokenFromLocal()) {
        Log::Info("本地无token数据, 请执行登录或刷新流程！");
        return false;
    }
    // isExpiryUseless switches off the date alone; a missing access token fails in either case.
    if (session.accessToken.empty() || (!isExpiryUseless && session.IsExpired(UtcNow()))) {
        Log::Info("本地token已过期, 请执行登录或刷新流程！");
        return false;
    }
    return true;
}

TaskOf<ServerRequestContext> ServerSessionService::CheckTokenCor() {
    if (!CheckToken()) co_return co_await RefreshToken();
    ServerRequestContext usable;
    usable.Succeed();
    co_return usable;
}

bool ServerSessionService::LoadTokenFromLocal() {
    std::optional<ServerSessionState> stored = sessionPersistence->TryLoad(TokenKey);
    if (!stored || stored->IsEmpty()) return false;
    session = std::move(*stored);
    // With a stored session nobody can tell a wrong clock from time that has passed, so its date
    // is taken at its word. At worst that costs a refresh.
    isExpiryUseless = false;
    if (!session.userId.empty()) userChanged(session.userId);
    return true;
}

void ServerSessionService::ApplySessionState(ServerSessionState next) {
    session = std::move(next);
    // A fresh token that is over when it arrives means that the phone's clock is wrong. Then the server decides: it
    // refuses the token when its time has come.
    isExpiryUseless = session.IsExpired(UtcNow());
    // Also raised after a refresh, so listeners may get the same id again.
    if (!session.userId.empty()) userChanged(session.userId);
    isStored = sessionPersistence->Save(TokenKey, session);
    Log::Info("保存SessionState到本地成功");
}

// The disk may have been full when the session was renewed, and the token that it holds is spent by now.
void ServerSessionService::OnSuspended() {
    // Does nothing once the session is stored; after another failure isStored stays false and the
    // next suspension tries again.
    if (!isStored) isStored = sessionPersistence->Save(TokenKey, session);
}

void ServerSessionService::ClearSession() {
    // Raised first, so that whatever Stop or userChanged sets going already finds the old session
    // over.
    ++sessionNumber;
    refreshing.Stop();
    session = {};
    // Nothing is left to save; if this stayed false, OnSuspended would write the empty session
    // after Clear.
    isStored = true;
    sessionPersistence->Clear(TokenKey);
    userChanged("");
    Log::Info("[ServerSessionService] 本地会话已清除");
}

}  // namespace ReZazerove
