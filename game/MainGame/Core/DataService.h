#pragma once
#include <algorithm>
#include <concepts>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/Core/Command.h"
#include "MainGame/MainGame.h"
#include "ReZazerove/SignalBus.h"
#include "ServerConnection/Pushes/DomainEvents.h"
#include "core/Now.h"

namespace ReZazerove {
class GameServerApiHub;
struct NoData;
}  // namespace ReZazerove

namespace MainGame {

// Base of every service that holds or changes the player's state. It keeps accounts apart, so that no service has to:
// all work of a service runs as its tasks, and when the player goes, the tasks are stopped where they wait and their
// answers are given empty. Until the next session opens, nothing new begins.
//
// A service is made at its first use (`Current()`), and subscribes to its facts in its constructor.
class DataService : public Object {
public:
    // A session begins: all services work again. A login does the same by itself.
    void InitializeForSession();
    void EnsureFactSubscriptions() { InitializeForSession(); }
    void ResetForLogout();
    // Every service that has been made. Happens by itself when the connection changes its user without a logout.
    static void ResetAllForLogout();
    static bool IsSessionOpen();
    // Why the game has no way to the server; empty when there is one. A line that is down is none of its reasons.
    static std::string ConnectionTrouble();

    const std::string LogPrefix;  // "[BagDataService] "

protected:
    explicit DataService(std::string_view name);
    // At logout, after the tasks have been stopped: clears the cache and whatever else was the player's.
    virtual void Forget() = 0;
    virtual std::string_view ResetLine() const { return "登出重置完成（generation 递增，在途响应将被丢弃）"; }

    // Work of this session; its first step runs inside the call.
    TaskHandle Start(Task task) { return Start(std::move(task), nullptr); }
    template <class Result>
    Answer<Result> Run(TaskOf<Result> task) {
        Answer<Result> answer;
        Start(Deliver(std::move(task), answer), [answer] { answer.Give(Result()); });
        return answer;
    }

    // One request. Without a way to the server `noHubLine` is logged with the reason, and it fails with "网络未就绪".
    //     auto rows = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.inventory.GetInventory(); });
    template <class Request>
    std::invoke_result_t<Request, const GameServerApiHub&> Ask(std::string_view noHubLine, Request request) {
        const std::shared_ptr<const GameServerApiHub> hub = TryHub(noHubLine);
        if (!hub) co_return NotSent(IsSessionOpen() ? "网络未就绪" : "", ServerErrorCode::NetworkError);
        co_return co_await request(*hub);
    }
    // The same, for whoever lives on the data: an acceptance without it is a failure.
    template <class Request>
    std::invoke_result_t<Request, const GameServerApiHub&> AskForData(std::string_view noHubLine, Request request) {
        auto answer = co_await Ask(noHubLine, std::move(request));
        if (answer && !answer.data) FailWithoutData(answer);
        co_return answer;
    }
    std::shared_ptr<const GameServerApiHub> TryHub(std::string_view noHubLine) const;
    // A command, in place of Ask: it ends when it is known what the request has done. A success without data was read
    // from the state, which has been fetched anew: the service fills in what it knows.
    //     auto upgraded = co_await AskUntilKnown(NoHub, [=](auto& hub) { return hub.equip.UpgradeEquipment(slot, 1); },
    //                                            {.refetch = …, .hasHappened = …});
    template <class Request>
    std::invoke_result_t<Request, const GameServerApiHub&> AskUntilKnown(std::string_view noHubLine, Request request,
                                                                         IfLost ifLost) {
        using Asked = std::invoke_result_t<Request, const GameServerApiHub&>;
        using Result = decltype(std::declval<typename Asked::Awaiter>().await_resume());
        Result result;
        const auto send = [&] { return Into(result, Ask(noHubLine, request)); };
        if (co_await StateTells(result, send, ifLost)) {
            result = {};
            result.Succeed();
        } else if (result && !result.data && !std::is_same_v<decltype(result.data), std::optional<NoData>>) {
            if (ifLost.refetch) co_await ifLost.refetch();
        }
        co_return result;
    }
    // For fetches: whether the data came. If not, `failureLine` is logged with the error, or "响应为空".
    template <class T>
    bool Received(const RequestResult<T>& result, std::string_view failureLine) const {
        return Received(result, result.data.has_value(), failureLine);
    }

    // Listens to the facts of the present session.
    template <class Fact, class Self>
    void On(void (Self::*listener)(const Fact&)) {
        On<Fact>([this, listener](const Fact& fact) { (static_cast<Self*>(this)->*listener)(fact); });
    }
    template <class Fact>
    void On(std::type_identity_t<std::function<void(const Fact&)>> listener) {
        SignalBus::Subscribe<Fact>({this, [listener](const Fact& fact) {
                                        if (fact.meta.IsCurrentSession() && IsSessionOpen()) listener(fact);
                                    }});
    }
    // Warns "收到<domainName>失效通知（action=…, hint=…），<consequence>", then calls `refetch`.
    void OnInvalidated(DomainId domain, std::string domainName, std::string consequence, std::function<void()> refetch);

private:
    friend class AuthorityFetch;
    friend class CommandSlots;
    struct Work {
        TaskHandle task;
        std::function<void()> onDropped;
    };
    TaskHandle Start(Task task, std::function<void()> onDropped);
    template <class Result>
    Task Deliver(TaskOf<Result> task, Answer<Result> answer) {
        Result result = co_await OrEmpty(std::move(task));
        answer.Give(std::move(result), LogPrefix + "回调异常: ");
    }
    bool Received(const ServerRequestContext& result, bool hasData, std::string_view failureLine) const;
    static void FailWithoutData(ServerRequestContext& answer);
    static std::shared_ptr<void> MarkUnderWay();  // for as long as it is held; see CommandsUnderWay.h

    template <class Result>
    static Task Into(Result& result, TaskOf<Result> asked) {
        result = co_await std::move(asked);
    }
    // Sends a command and finds out its fate. True when it was the state that told of its success.
    TaskOf<bool> StateTells(ServerRequestContext& outcome, std::function<Task()> send, IfLost ifLost);

    std::vector<Work> work;
    int32_t generation = 0;  // counts the logouts
    int32_t busyTaps = 0;    // on commands that were under way or in doubt
    Event<> stopped;         // at logout, before Forget
};

// One command at a time for each `whom`: a double tap pays once, and two friends are answered side by side. `whom`
// names all that `hasHappened` reads.
//
//     CommandSlots upgrades{*this};
//     Command<EquipmentUpgradeResultModel> Upgrade(int32_t slot) { return upgrades.Run(SendUpgrade(slot)); }
//
// A slot is free again before the truth is given, but for a command that has it kept busy. Whoever taps on a busy one
// makes the service ask again at once.
class CommandSlots {
public:
    static constexpr double PatienceSeconds = 15;

    explicit CommandSlots(DataService& owner, std::string busyText = "操作进行中")
        : owner(owner), busyText(std::move(busyText)) {}

    // `Result` is a RequestResult, or derived from one.
    template <class Result>
    CommandOf<Result> Run(TaskOf<Result> command, const std::string& whom = "") {
        if (IsBusy(whom)) {
            ++owner.busyTaps;
            return Answer<Result>::Ready(NotSent(busyText, ServerErrorCode::Unknown));
        }
        std::shared_ptr<void> hold = DataService::MarkUnderWay();
        held[whom] = {hold, hold, Now(Clock::Real)};
        const Answer<Result> truth = owner.Run(Hold(std::move(command), std::move(hold)));
        if (truth.IsReady()) return truth;
        const Answer<Result> soon;
        truth.Then(&owner, [this, soon](const Result& result) {
            changed();
            soon.Give(result);
        });
        auto patience = std::make_shared<char>();
        held[whom].patience = patience;
        owner.Start(LosePatience(soon, std::move(patience)));
        changed();
        return {soon, truth};
    }
    // Said by a command that ends with this: the player hears of it at once, and what would do the same is not offered
    // before `more` is done.
    void KeepBusy(TaskOf<bool> more, const std::string& whom = "") {
        owner.Start(FreeAfter(std::move(more), held.at(whom).command.lock()));
    }
    // Under way or in doubt: what would do the same is not offered.
    bool IsBusy(const std::string& whom = "") const { return BusySince(whom).has_value(); }
    std::optional<double> BusySince(const std::string& whom = "") const {  // real time
        const auto it = held.find(whom);
        const bool isBusy = it != held.end() && !it->second.command.expired();
        return isBusy ? std::optional(it->second.since) : std::nullopt;
    }
    bool IsAnyBusy() const {
        return std::ranges::any_of(held, [this](const auto& each) { return IsBusy(each.first); });
    }
    // Under way, and the player still waits for the first answer: a second tap is not meant.
    bool IsAwaited(const std::string& whom = "") const { return IsBusy(whom) && !held.at(whom).patience.expired(); }
    Event<> changed;  // something is awaited now, or no more; see Common/WaitsFor.h

private:
    template <class Result>
    static TaskOf<Result> Hold(TaskOf<Result> command, std::shared_ptr<void>) {
        co_return co_await std::move(command);
    }
    Task FreeAfter(TaskOf<bool> more, std::shared_ptr<void> hold) {
        co_await std::move(more);
        hold.reset();
        changed();
    }
    template <class Result>
    Task LosePatience(Answer<Result> soon, std::shared_ptr<void> patience) {
        if (co_await Until([soon] { return soon.IsReady(); }, PatienceSeconds)) co_return;
        patience.reset();
        changed();
        Result unknown = NotSent(busyText, ServerErrorCode::Timeout);
        unknown.fate = Fate::Unknown;
        soon.Give(std::move(unknown));
    }

    DataService& owner;
    std::string busyText;
    struct Held {
        std::weak_ptr<void> command, patience;
        double since = 0;  // real time
    };
    std::map<std::string, Held> held;
};

}  // namespace MainGame
