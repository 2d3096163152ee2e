/*
 * Runs the logins behind the login screen and answers each with a LoginOutcome. Typed and resumed
 * logins go through Run, which lends the screen's callbacks to the provider, waits for the
 * session's LoginServer and, on failure, prefers the provider's own error text. The automatic
 * refresh asks the session directly, and both paths end a success in Complete. EnsureBridgeRoot
 * has to come before either, because it creates the provider and finds or builds the connection
 * they use. The last phone and the pending login are read and written through the session store.
 */
#include "MainGame/Login/LoginPanelService.h"

#include "MainGame/Login/SessionExpiryGuard.h"
#include "MainGame/Login/UserAgreementLocalStore.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "assets/Assets.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "net/LostLine.h"

namespace MainGame {

// A null argument is replaced by a default object, so both members can be used below without a
// check.
LoginPanelService::LoginPanelService(std::shared_ptr<QuarnServerEndpoints> endpoints,
                                     std::shared_ptr<QuarnSessionStore> sessionStore)
    : endpoints(endpoints ? std::move(endpoints) : std::make_shared<QuarnServerEndpoints>()),
      sessionStore(sessionStore ? std::move(sessionStore) : std::make_shared<QuarnSessionStore>()) {}

// Defaulted here, where ServerBridgeRoot.h is included: the unique_ptr must see the whole type to
// delete it.
LoginPanelService::~LoginPanelService() = default;

// Only the call that sets things up uses initialPhone; later ones return the same session, which
// is why the callers set the phone on the provider themselves. serverBridgeRoot is a plain
// pointer, either borrowed from the container or pointing into ownRoot. On null nothing is kept
// but the provider, and the next call tries again with a new one.
ServerSessionService* LoginPanelService::EnsureBridgeRoot(std::string_view initialPhone) {
    if (serverBridgeRoot) return &serverBridgeRoot->session;
    authProvider = std::make_shared<QuarnAuthProvider>(std::string(initialPhone), endpoints, sessionStore);
    if (auto* shared = ServiceContainer::Find<ServerBridgeRoot>()) {
        QuarnServices::ConfigureServerUrl(shared->session.ServerUrlEndPoint(), *endpoints);
        shared->session.ConfigureAuthentication(authProvider);
        serverBridgeRoot = shared;
        SessionExpiryGuard::Watch(shared->session);
        Log::Info("[LoginPanelService] 复用共享 ServerBridgeRoot，并切换为 QUARN 鉴权");
        return &serverBridgeRoot->session;
    }
    // Stays null without a platform config, and a default profile is then used.
    std::shared_ptr<ServerURLProfileSO> profile;
    if (const auto* config = PlatformBridge::Instance().Config())
        profile = Application::Current().Service<Assets>().Load<ServerURLProfileSO>(config->serverURL);
    ownRoot =
        QuarnServices::CreateServerBridgeRoot(profile ? *profile : ServerURLProfileSO(), authProvider, *endpoints);
    serverBridgeRoot = ownRoot.get();
    Log::Info("[LoginPanelService] 未发现共享 ServerBridgeRoot，已创建独立登录根");
    return serverBridgeRoot ? &serverBridgeRoot->session : nullptr;
}

// ---- The ways in

// A way succeeds by the answer to its own request. That the connection holds a token says nothing: it may be that of a
// player who was in before.
TaskOf<LoginOutcome> LoginPanelService::Run(LoginEntryWay way, Steps steps) {
    // The shared copy keeps the provider alive for the whole login. The order of these locals
    // matters: lent is declared last and so destroyed first, while the provider and the forwarder
    // it refers to still exist. The forwarder in turn refers to steps, which lives as long as this
    // coroutine.
    const std::shared_ptr<QuarnAuthProvider> provider = authProvider;
    const Delegate<void(const QuarnLoginProgress&)> forwarder(this, [&steps](const QuarnLoginProgress& progress) {
        if (steps.onProgress) steps.onProgress(progress);
    });
    struct Lent {  // until the login ends, also when it is stopped
        QuarnAuthProvider& provider;
        const Delegate<void(const QuarnLoginProgress&)>& forwarder;
        ~Lent() {
            provider.ProgressChanged.Remove(forwarder);
            provider.PrePollGate = nullptr;
            provider.PollSuspendPredicate = nullptr;
            provider.IsDevLogin = false;
        }
    } const lent{*provider, forwarder};
    provider->ProgressChanged.Add(forwarder);
    provider->PrePollGate = steps.prePollGate;
    provider->PollSuspendPredicate = steps.pollSuspendPredicate;
    provider->IsDevLogin = way == LoginEntryWay::Debug;

    const ServerRequestContext result = co_await serverBridgeRoot->session.LoginServer();
    // The session's text is used only when the provider left none. The code comes from the
    // provider in either case.
    if (!result.IsSuccess())
        co_return LoginOutcome{
            .error = provider->LastErrorMessage().empty() ? result.errorMessage : provider->LastErrorMessage(),
            .errorCode = provider->LastErrorCode()};
    Complete(way, steps);
    co_return LoginOutcome{.succeeded = true};
}

void LoginPanelService::Complete(LoginEntryWay way, const Steps& steps) {
    if (steps.onSuccess) steps.onSuccess();
    Log::Info("[LoginPanelService] 发布 LoginCompletedSignal: way={}", EnumName(way));
    SignalBus::Publish(LoginCompletedSignal{way});
}

TaskOf<LoginOutcome> LoginPanelService::StartNew(LoginEntryWay way, std::string rawPhone, Steps steps) {
    const std::optional<std::string> phone = TryBuildLoginPhone(rawPhone);
    if (!phone) co_return LoginOutcome{.error = "请输入手机号"};
    // Saved before the connection is tried, so the number is remembered even if the login fails.
    SaveLastInputPhone(*phone);
    ServerSessionService* session = EnsureBridgeRoot(*phone);
    if (!session) co_return LoginOutcome{.error = "ServerBridgeRoot 未初始化"};
    // Who names another number has left the old account, whether or not the new one lets him in.
    session->CheckToken();
    // With a refresh token held for "123", entering "456" forgets that player, while entering
    // "123" keeps him. Every read of the refresh token in this class follows a CheckToken.
    if (!IsBlank(session->RefreshTokenValue()) && session->CurrentPhone() != *phone) ForgetPlayer(*session);
    authProvider->SetPhone(*phone);
    // Without this the provider's Login would find a stored pending login and go on with that one
    // instead of asking for a new approval.
    authProvider->ResetPendingSession();
    co_return co_await Run(way, std::move(steps));
}

TaskOf<LoginOutcome> LoginPanelService::ResumePendingLoginOnce(std::string phone, Steps steps, bool singlePoll) {
    if (!EnsureBridgeRoot(phone)) co_return LoginOutcome{.error = "ServerBridgeRoot 未初始化"};
    authProvider->SetPhone(phone);
    // Must come before Run, as the provider reads the mark while it resumes.
    if (singlePoll) authProvider->RestrictPendingResumeToSinglePoll();
    LoginOutcome outcome = co_await Run(LoginEntryWay::ResumePending, std::move(steps));
    if (!outcome && IsBlank(outcome.error)) outcome.error = "登录尚未放行，请重新输入手机号";
    co_return outcome;
}

TaskOf<LoginOutcome> LoginPanelService::TryAutoRefreshLogin(Steps steps) {
    ServerSessionService* session = EnsureBridgeRoot();
    if (!session) co_return LoginOutcome{.error = "ServerBridgeRoot 未初始化"};
    session->CheckToken();
    if (IsBlank(session->RefreshTokenValue())) {
        Log::Info("[LoginPanelService] 本地无 refreshToken，跳过自动 Refresh");
        co_return LoginOutcome{.error = "本地缺少 refreshToken"};
    }
    Log::Info("[LoginPanelService] 检测到本地 refreshToken，发起自动 Refresh");
    // One lost answer must not cost another approval. A line that is silent will be so again.
    ServerRequestContext result;
    Tries tries(3);
    // Again is reached only when another try is wanted, so a success, a decided refusal or a
    // timeout leaves the loop without waiting.
    do result = co_await session->RefreshToken();
    while (!result.IsDecided() && result.errorCode != ServerErrorCode::Timeout && co_await tries.Again(1));
    if (!result.IsSuccess()) {
        Log::Warning("[LoginPanelService] 自动 Refresh 失败，AccessToken 仍为空: {}", result.errorMessage);
        // The player gets a general text and the log the exact one. The code is still handed on,
        // so IsAccountNotFound works for this way too.
        co_return LoginOutcome{.error = "自动续登失败，请重新输入手机号", .errorCode = result.MessageCode()};
    }
    Complete(LoginEntryWay::AutoRefresh, steps);
    co_return LoginOutcome{.succeeded = true};
}

// ---- What is remembered

std::optional<std::string> LoginPanelService::TryBuildLoginPhone(std::string_view rawPhone) {
    // "12-34 a5" becomes "12345". The character itself is appended, not its value, so a digit
    // keeps the script it was typed in.
    std::string digits;
    for (const char32_t character : Characters(rawPhone))
        if (DigitValue(character) >= 0) Append(digits, character);
    return digits.empty() ? std::nullopt : std::optional(digits);
}

void LoginPanelService::SaveLastInputPhone(const std::string& phone) {
    if (IsBlank(phone)) return;
    sessionStore->SaveLastInputPhone(phone);
    Log::Info("[LoginPanelService] 已记录最近输入账号（长度 {}）", CharacterCount(phone));
}

std::optional<std::string> LoginPanelService::TryGetPendingResumePhone(std::string& message) {
    // Emptied first, so a text in it afterwards means an expired login. With nothing pending both
    // the result and the message are empty.
    message.clear();
    const auto pending = sessionStore->TryLoadPending();
    if (!pending) return std::nullopt;
    if (!pending->IsPendingExpired()) return TryBuildLoginPhone(pending->phone);
    sessionStore->ClearPending();
    message = "上次登录申请已过期，请重新输入手机号";
    return std::nullopt;
}

bool LoginPanelService::HasLocalRefreshToken() {
    // The store is asked first because that needs no connection. Only when it has no session to
    // renew is the bridge root set up and its token looked at.
    if (const auto stored = sessionStore->TryLoad(); stored && stored->HasRefreshSession()) return true;
    ServerSessionService* session = EnsureBridgeRoot();
    if (!session) return false;
    session->CheckToken();
    return !IsBlank(session->RefreshTokenValue());
}

void LoginPanelService::LogLocalLoginState() {
    ServerSessionService* session = EnsureBridgeRoot();
    if (session) session->CheckToken();
    const auto stored = sessionStore->TryLoad();
    Log::Info("[LoginPanelService] 本地登录态: pending={}, refreshToken={}", stored && stored->HasPendingSession(),
              session && !IsBlank(session->RefreshTokenValue()));
}

// The three agreement calls are static and use neither the session store nor the connection, so
// they work before a provider exists.
bool LoginPanelService::HasAcceptedUserAgreement() {
    return UserAgreementLocalStore::IsAccepted();
}

void LoginPanelService::MarkUserAgreementAccepted() {
    UserAgreementLocalStore::MarkAccepted();
    Log::Info("[LoginPanelService] 已记录本机同意《用户协议》。");
}

void LoginPanelService::ClearUserAgreementAccepted() {
    UserAgreementLocalStore::ClearAccepted();
    Log::Info("[LoginPanelService] 已清除本机《用户协议》同意记录。");
}

}  // namespace MainGame
