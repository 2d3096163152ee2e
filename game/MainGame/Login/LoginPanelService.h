#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "MainGame/Login/QuarnAuthProvider.h"

namespace ReZazerove {
class ServerSessionService;
}

namespace MainGame {

enum class LoginEntryWay : int32_t { Manual, AutoRefresh, ResumePending, Debug };
DESCRIBE_ENUM(LoginEntryWay, Manual, AutoRefresh, ResumePending, Debug)

// A player is in. Published once for each login.
struct LoginCompletedSignal {
    LoginEntryWay Way = LoginEntryWay::Manual;
};

// How a login ended: an error for the player, and the server's code for it if there is one.
struct LoginOutcome {
    bool succeeded = false;
    std::string error, errorCode;
    explicit operator bool() const { return succeeded; }
    // There is no such account.
    bool IsAccountNotFound() const { return errorCode == "AuthMessages.THIRD_PARTY_PUSH_LOGIN_USER_NOT_FOUND"; }
};

// What lies behind the login screen: the four ways in, and what the device remembers of earlier ones. Each way is a
// task that ends with its outcome; one runs at a time.
class LoginPanelService : public Object {
public:
    struct Steps {
        std::function<void(const QuarnLoginProgress&)> onProgress;
        // Before LoginCompletedSignal goes out: what it starts may fail at once, and the screen has to hear of it.
        std::function<void()> onSuccess;
        std::function<Task()> prePollGate;
        std::function<bool()> pollSuspendPredicate;
    };

    explicit LoginPanelService(std::shared_ptr<QuarnServerEndpoints> endpoints = nullptr,
                               std::shared_ptr<QuarnSessionStore> sessionStore = nullptr);
    ~LoginPanelService() override;

    // Asks for a new approval.
    TaskOf<LoginOutcome> StartLogin(std::string rawPhone, Steps steps) {
        return StartNew(LoginEntryWay::Manual, std::move(rawPhone), std::move(steps));
    }
    // Needs none.
    TaskOf<LoginOutcome> StartDebugLogin(std::string rawPhone, Steps steps) {
        return StartNew(LoginEntryWay::Debug, std::move(rawPhone), std::move(steps));
    }
    TaskOf<LoginOutcome> ResumePendingLoginOnce(std::string phone, Steps steps, bool singlePoll = false);
    TaskOf<LoginOutcome> TryAutoRefreshLogin(Steps steps);

    // The digits of a text, of any script, in their order. Nothing when there is none.
    static std::optional<std::string> TryBuildLoginPhone(std::string_view rawPhone);

    std::optional<std::string> TryGetLastInputPhone() { return sessionStore->TryLoadLastInputPhone(); }
    void SaveLastInputPhone(const std::string& phone);

    // The phone of a login that still waits for its approval. One that came too late is forgotten, and `message` says
    // so.
    std::optional<std::string> TryGetPendingResumePhone(std::string& message);
    void ClearPendingLoginState() { sessionStore->ClearPending(); }

    // A session from an earlier run can be renewed.
    bool HasLocalRefreshToken();
    void LogLocalLoginState();

    static bool HasAcceptedUserAgreement();
    static void MarkUserAgreementAccepted();
    static void ClearUserAgreementAccepted();

private:
    // Installs the provider in the game's connection, or in one of its own when the game has none.
    ServerSessionService* EnsureBridgeRoot(std::string_view initialPhone = {});
    TaskOf<LoginOutcome> StartNew(LoginEntryWay way, std::string rawPhone, Steps steps);
    TaskOf<LoginOutcome> Run(LoginEntryWay way, Steps steps);
    void Complete(LoginEntryWay way, const Steps& steps);

    std::shared_ptr<QuarnServerEndpoints> endpoints;
    std::shared_ptr<QuarnSessionStore> sessionStore;
    std::shared_ptr<QuarnAuthProvider> authProvider;
    ServerBridgeRoot* serverBridgeRoot = nullptr;
    std::unique_ptr<ServerBridgeRoot> ownRoot;
};

}  // namespace MainGame
