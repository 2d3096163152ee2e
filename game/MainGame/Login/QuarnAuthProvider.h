#pragma once
#include <functional>
#include <memory>
#include <string>

#include "MainGame/Login/QuarnSessionStore.h"
#include "ServerConnection/Session/ServerSessionState.h"
#include "core/Event.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {
class ServerBridgeRoot;
}

namespace MainGame {

enum class QuarnLoginStage : int32_t { Idle, RequestingLogin, PendingApproval, Approved, Failed };

struct QuarnLoginProgress {
    QuarnLoginStage Stage = QuarnLoginStage::Idle;
    std::string Status;                // the server's word for the session
    std::string Message;               // for the player
    int Attempt = 0, MaxAttempts = 0;  // of the status polls; 0 outside of polling
};

// Logs in by phone number. The player approves it outside of the game, on a page of the account provider, while this
// asks the server once a second whether it has happened. The session that waits survives a restart.
//
//     Login ─→ request ─→ gate ─→ poll ⇄ suspended (page open) ─→ approved: a pair of tokens
//        └───→ a session from before that still waits ──↑
class QuarnAuthProvider final : public IServerAuthProvider {
public:
    // Without a store of its own it uses the default one.
    explicit QuarnAuthProvider(std::string phone, std::shared_ptr<const QuarnServerEndpoints> endpoints = nullptr,
                               std::shared_ptr<QuarnSessionStore> store = nullptr);

    std::string_view Name() const override { return "QuarnAuthProvider"; }
    TaskOf<AuthAnswer> Login(const HTTPManager& http, const ServerURLProfileSO& server) override;
    TaskOf<AuthAnswer> Refresh(const HTTPManager& http, const ServerURLProfileSO& server,
                               ServerSessionState current) override;

    void SetPhone(std::string_view phone);  // of the next login; blank: the default
    void ResetPendingSession();             // the next login asks anew
    void RestrictPendingResumeToSinglePoll() { singlePollPendingResumeOnNextLogin = true; }

    const std::string& PendingSessionId() const { return pendingSessionId; }
    const std::string& LastErrorMessage() const { return lastErrorMessage; }
    const std::string& LastErrorCode() const { return lastErrorCode; }  // the server's message code

    // ---- For one login; set by who starts it
    bool IsDevLogin = false;                     // logs in at once, without an approval
    std::function<Task()> PrePollGate;           // after the request was accepted, before the first poll
    std::function<bool()> PollSuspendPredicate;  // no polls while it holds
    Event<const QuarnLoginProgress&> ProgressChanged;

private:
    TaskOf<AuthAnswer> LoginViaDevAccount(const HTTPManager& http, const ServerURLProfileSO& server);
    TaskOf<AuthAnswer> ResumePending(const HTTPManager& http, const ServerURLProfileSO& server,
                                     QuarnSessionSnapshot pending);
    TaskOf<AuthAnswer> PollUntilApproved(const HTTPManager& http, const ServerURLProfileSO& server, int attempts,
                                         bool isLastChance);
    // One answer to a status poll, through short troubles of the line.
    TaskOf<std::optional<HttpError>> AskStatus(const HTTPManager& http, const ServerURLProfileSO& server,
                                               QuarnLoginStatusResponse& status);
    TaskOf<bool> WaitWhileSuspended(int attempt, int attempts);  // false when that took too long
    bool IsSuspended() const;

    const std::string& Phone() const { return IsBlank(currentPhone) ? defaultPhone : currentPhone; }
    void ForgetPending();
    void Report(QuarnLoginStage stage, std::string status, std::string message, int attempt = 0, int attempts = 0);
    AuthAnswer Approve(const QuarnLoginStatusResponse& answer, const std::string& message);
    AuthAnswer Fail(std::string message);
    AuthAnswer Fail(HttpError error);

    std::shared_ptr<const QuarnServerEndpoints> endpoints;
    std::shared_ptr<QuarnSessionStore> sessionStore;
    std::string defaultPhone, currentPhone;
    bool singlePollPendingResumeOnNextLogin = false;
    std::string pendingSessionId, lastErrorMessage, lastErrorCode;
};

namespace QuarnServices {
// A connection of its own that logs in this way. None when there is no place for its session.
std::unique_ptr<ServerBridgeRoot> CreateServerBridgeRoot(ServerURLProfileSO serverUrl,
                                                         std::shared_ptr<QuarnAuthProvider> provider,
                                                         const QuarnServerEndpoints& endpoints);
}  // namespace QuarnServices

}  // namespace MainGame
