#include "MainGame/Core/DataService.h"

#include <fmt/ranges.h>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Core/CommandsUnderWay.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Core/Verdict.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "net/LostLine.h"

namespace MainGame {
namespace {

// Whose state the services hold. A logout leaves the login stored, so a screen that reloads as its cache is cleared
// would fetch the old player's state for the next one: between the two the session is closed.
struct PlayerSession : Object {
    static PlayerSession& Current() { return Application::Current().Service<PlayerSession>(); }

    void WatchConnection() {
        auto* root = ServiceContainer::Find<ServerBridgeRoot>();
        if (!root) return;
        root->session.userChanged.AddOnce({this, &PlayerSession::OnUserChanged});
        if (userId.empty()) userId = root->session.CurrentUserId();
    }

    void OnUserChanged(const std::string& next) {
        const bool isSame = next == userId;
        if (isOpen && !isSame && !userId.empty()) DataService::ResetAllForLogout();
        userId = next;
        const bool isOnlyRenewed = isSame && LoginNumber() == closedAtLogin;
        if (!next.empty() && !isOnlyRenewed) isOpen = true;
    }

    void Close() {
        isOpen = false;
        closedAtLogin = LoginNumber();
    }

    static uint64_t LoginNumber() {
        const auto* root = ServiceContainer::Find<ServerBridgeRoot>();
        return root ? root->session.SessionNumber() : 0;
    }

    std::vector<Ref<DataService>> services;
    std::shared_ptr<char> commands = std::make_shared<char>();  // each that is under way holds it, too
    std::string userId;
    bool isOpen = true;
    uint64_t closedAtLogin = 0;
};

}  // namespace

NotSent::NotSent(std::string_view key, ServerErrorCode code) : text(GetText(key)), code(code) {}

// ---- The session

DataService::DataService(std::string_view name) : LogPrefix(fmt::format("[{}] ", name)) {
    PlayerSession::Current().services.emplace_back(this);
    PlayerSession::Current().WatchConnection();
}

void DataService::InitializeForSession() {
    PlayerSession::Current().isOpen = true;
    PlayerSession::Current().WatchConnection();
}

bool DataService::IsSessionOpen() {
    return PlayerSession::Current().isOpen;
}

void DataService::ResetForLogout() {
    PlayerSession::Current().Close();
    ++generation;
    std::vector<Work> dropped = std::exchange(work, {});
    for (Work& each : dropped) each.task.Stop();
    stopped();
    Forget();
    for (const Work& each : dropped)
        if (each.onDropped) each.onDropped();
    Log::Info("{}{}", LogPrefix, ResetLine());
}

void DataService::ResetAllForLogout() {
    PlayerSession::Current().Close();
    for (const Ref<DataService>& service : std::vector(PlayerSession::Current().services))
        if (service) Guarded([&] { service->ResetForLogout(); });
}

TaskHandle DataService::Start(Task task, std::function<void()> onDropped) {
    const int32_t startedIn = generation;
    TaskHandle started;
    if (IsSessionOpen()) {
        started = Application::Current().Start(std::move(task));
        if (generation == startedIn) {
            std::erase_if(work, [](const Work& each) { return !each.task.Running(); });
            work.push_back({started, std::move(onDropped)});
            return started;
        }
    }
    started.Stop();
    if (onDropped) onDropped();
    return {};
}

// ---- The server

std::string DataService::ConnectionTrouble() {
    try {
        GameServerApiHub::CreateFromContainer();
        return {};
    } catch (const std::exception& error) {
        return error.what();
    }
}

std::shared_ptr<const GameServerApiHub> DataService::TryHub(std::string_view noHubLine) const {
    if (!IsSessionOpen()) return nullptr;
    PlayerSession::Current().WatchConnection();
    try {
        return std::make_shared<GameServerApiHub>(GameServerApiHub::CreateFromContainer());
    } catch (const std::exception& error) {
        Log::Warning("{}{}{}", LogPrefix, noHubLine, error.what());
        return nullptr;
    }
}

bool DataService::Received(const ServerRequestContext& result, bool hasData, std::string_view failureLine) const {
    if (result.IsSuccess() && hasData) return true;
    const bool hasText = !result.IsSuccess() && !result.errorMessage.empty();
    Log::Warning("{}{}{}", LogPrefix, failureLine, hasText ? result.errorMessage : "响应为空");
    return false;
}

void DataService::FailWithoutData(ServerRequestContext& answer) {
    answer.Fail(ServerErrorCode::NetworkError, GetText("响应内容为空"), Fate::Unknown);
}

void DataService::OnInvalidated(DomainId domain, std::string domainName, std::string consequence,
                                std::function<void()> refetch) {
    On<DomainInvalidatedSignal>([=, this](const DomainInvalidatedSignal& signal) {
        if (signal.domain != domain) return;
        Log::Warning("{}收到{}失效通知（action={}, hint={}），{}", LogPrefix, domainName, signal.action, signal.hint,
                     consequence);
        refetch();
    });
}

// ---- Commands

std::shared_ptr<void> DataService::MarkUnderWay() {
    return std::make_shared<std::shared_ptr<void>>(PlayerSession::Current().commands);
}

bool IsAnyCommandUnderWay() {
    return PlayerSession::Current().commands.use_count() > 1;
}

// A server that carries a command out very late tells nobody: level and purse would stay as they were before it.
static Task LookOnceMore(std::function<TaskOf<bool>()> refetch) {
    co_await Seconds(Refetches::PauseSeconds, Clock::Real);
    co_await refetch();
}

// A lapsed login is no verdict on the command, and the player is asked for a new one. What the game itself refuses to
// send, for want of a parameter, never gets better.
static Said WhatIsSaid(const ServerRequestContext& outcome) {
    if (outcome.IsSuccess()) return Said::Yes;
    const bool isSenseless = outcome.fate == Fate::NotSent && outcome.errorCode == ServerErrorCode::Failure;
    const bool isRefused = outcome.fate == Fate::Refused && !outcome.IsBadToken();
    return isSenseless || isRefused ? Said::No : Said::Nothing;
}

namespace {
// All that is known of a command while it is found out what has become of it. In real time: the server does not sleep
// with the phone.
class Inquiry {
public:
    // `taps` counts those on commands that are under way.
    Inquiry(const ServerRequestContext& outcome, const IfLost& ifLost, const int32_t& taps)
        : outcome(outcome), ifLost(ifLost), taps(taps), heardTaps(taps) {}

    Task Send(std::function<Task()> send) {
        if (!lostAt) knownSince = Now(Clock::Real);
        co_await send();
        if (!outcome.traceId.empty()) requestIds.push_back(outcome.traceId);
        if (!lostAt && outcome.IsUnknownOutcome()) lostAt = Now(Clock::Real);
    }

    // Longer each time, and less when the player taps or the line is back.
    Task Wait() {
        hasWaited = true;
        const double pause = pauses.Next(), late = lostAt ? *lostAt + LateSeconds - Now(Clock::Real) : 0;
        const auto isWorthAsking = [this, returns = Pauses::Returns()] {
            return heardTaps != taps || Pauses::Returns() != returns;
        };
        co_await Until(isWorthAsking, late > 0 ? std::min(pause, late) : pause, Clock::Real);
        heardTaps = taps;
    }

    Doubt Known() const {
        const double now = Now(Clock::Real);
        return {WhatIsSaid(outcome), lostAt.has_value(), now - lostAt.value_or(now), now - knownSince};
    }

    bool HasHappened() const { return ifLost.hasHappened && ifLost.hasHappened(); }

    // Returns whether it was the state that told of a success.
    bool Conclude(bool stateTells, std::string_view logPrefix) const {
        if (hasWaited)
            Log::Info("{}答复丢失的命令已有结论 fate={} requestId={}", logPrefix,
                      EnumName(stateTells ? Fate::Done : outcome.fate), fmt::join(requestIds, ","));
        return stateTells;
    }

private:
    const ServerRequestContext& outcome;  // of the last try
    const IfLost& ifLost;
    const int32_t& taps;
    int32_t heardTaps;
    std::vector<std::string> requestIds;  // the server's log has the same, and tells what it has done
    std::optional<double> lostAt;         // the first try without an answer
    double knownSince = 0;                // to the server, at the earliest
    bool hasWaited = false;
    Pauses pauses{0.5, 15};
};
}  // namespace

// Does what Verdict.h says.
TaskOf<bool> DataService::StateTells(ServerRequestContext& outcome, std::function<Task()> send, IfLost ifLost) {
    const std::shared_ptr<void> underWay = PlayerSession::Current().commands;
    Inquiry inquiry(outcome, ifLost, busyTaps);
    Next next = Next::Send;
    while (true) {
        switch (next) {
            case Next::Send:
                co_await inquiry.Send(send);
                next = AfterAnswer(inquiry.Known(), ifLost);
                break;
            case Next::Wait:
                co_await inquiry.Wait();
                next = AfterWait(inquiry.Known(), ifLost);
                break;
            case Next::Look:
                next =
                    co_await ifLost.refetch() ? AfterLook(inquiry.Known(), ifLost, inquiry.HasHappened()) : Next::Wait;
                break;
            case Next::Answered:
                co_return inquiry.Conclude(false, LogPrefix);
            case Next::Checked:
                if (ifLost.refetch) co_await ifLost.refetch();
                co_return inquiry.Conclude(!outcome.IsSuccess() && inquiry.HasHappened(), LogPrefix);
            case Next::Happened:
                co_await ifLost.refetch();  // it may have happened between two of the fetches
                co_return inquiry.Conclude(true, LogPrefix);
            case Next::GiveUp:
                outcome.Fail(ServerErrorCode::NetworkError, GetText("网络连接不稳定，请检查网络后重试"),
                             ifLost.hasHappened ? Fate::NotSent : Fate::Unknown);
                if (ifLost.twice == Twice::Counts) Start(LookOnceMore(ifLost.refetch));
                co_return inquiry.Conclude(false, LogPrefix);
        }
    }
}

}  // namespace MainGame
