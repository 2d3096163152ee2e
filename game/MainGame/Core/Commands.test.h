#pragma once
#include <functional>
#include <string>
#include <vector>

#include "GameStage/GameStage.h"
#include "MainGame/Core/AuthorityFetch.h"

// Every command to the server goes through the same troubles: refused, tapped twice, cut or timed out after the server
// has acted, carried out late, lost in an outage, answered with an old answer, overtaken by another account, left by
// its screen. None may pay twice, the player must read the truth once, and afterwards every cache must say what the
// server says. A feature adds its caches and its commands in a test file of its own:
//
//     const bool mirrored = AddMirrors({MirrorOf<SigninDataService>("sign-in", [](auto& it) { return …; })});
//
//     INSTANTIATE_TEST_SUITE_P(Signin, Commands, testing::Values(CommandCase{
//         .name = "Signin", .path = "/game/signin/signin",
//         .send = [] { return Succeeded(SigninDataService::Current().Signin()); },
//         .effect = InAccount({"signIn", "total"})}), NameOfCommand);
namespace MainGame {

// The services of a logged-in player, with the push channel, behind the login screen: no town and no guide acts.
class PlayerStage : public GameStage {
public:
    PlayerStage();

    // As a new account that starts like another, with `changes` merged in (see LocalServer::Change). Whoever was in
    // leaves without a logout. No cache is loaded.
    void Enter(const std::string& like = Returning, const std::string& changes = "");
    void LoadCaches();  // all that have a mirror
    // Lets what is under way come to rest, then compares each cache with what a new fetch brings.
    void ExpectCachesMirrorTheServer();

    template <class T>
    T Wait(Answer<T> answer) {
        if (!RunUntil([&] { return answer.IsReady(); }, 120)) throw std::runtime_error("no answer came");
        return answer.Value();
    }
    template <class T>
    T Wait(TaskOf<T> task) {
        const Answer<T> answer;
        App().Start(Deliver(std::move(task), answer));
        return Wait(answer);
    }

private:
    template <class T>
    static Task Deliver(TaskOf<T> task, Answer<T> answer) {
        answer.Give(co_await std::move(task));
    }

    int accounts = 0;
};

// ---- Caches

struct Mirror {
    std::string name;
    std::function<TaskOf<bool>()> fetch;
    // All that commands and pushes must keep right; not what changes with the clock.
    std::function<std::string()> describe;
};
bool AddMirrors(std::vector<Mirror> mirrors);
template <class Service>
Mirror MirrorOf(std::string name, std::function<std::string(Service&)> describe) {
    return {std::move(name), [] { return Service::Current().Reconcile(); },
            [describe] { return describe(Service::Current()); }};
}

// ---- Commands

// Whether a command succeeded, as its CommandOf tells it: within 15 s, and in truth.
struct Sent {
    Sent(Answer<bool> known) : soon(known), truth(known) {}
    Sent(Answer<bool> soon, Answer<bool> truth) : soon(std::move(soon)), truth(std::move(truth)) {}
    Answer<bool> soon, truth;
};

// The reasons: of each refusal here, and of what could not be sent.
inline constexpr std::string_view NotEnough = "道具数量不足", NoLine = "网络连接不稳定，请检查网络后重试";

// What the player reads, wherever he is by then.
struct Told {
    std::string done;  // when it has worked; perhaps nothing
    std::string refused{NotEnough}, pending = "操作进行中";
    std::optional<std::string> unsent = {};  // if not `refused` with the line as the reason
    std::optional<std::string> found = {};   // in place of `done`, when only his state tells that it has worked
    bool isEarned = false;                   // so that it waits for a connection, too

    // His way to it, when it is the screen that makes him hear of it. Else the service does, whoever has sent it.
    ReZazerove::PanelName screen = "";
    std::vector<std::string> taps = {};
    std::function<ReZazerove::PanelData()> context = {};
};

struct CommandCase {
    std::string name, path;
    std::string like = Returning, changes;      // the account; see Enter
    std::function<void(PlayerStage&)> prepare;  // after the login, before the caches are loaded
    std::function<Sent()> send;
    // A number on the server that moves each time that it carries the command out.
    std::function<int64_t(const PlayerStage&)> effect;

    std::function<Sent()> sendToAnother = {};  // the same for another person, while the first is under way
    std::optional<Told> told = {};
};
inline void PrintTo(const CommandCase& command, std::ostream* out) {
    *out << command.name;
}
class Commands : public testing::TestWithParam<CommandCase> {};
inline std::string NameOfCommand(const testing::TestParamInfo<CommandCase>& info) {
    return info.param.name;
}

template <class Result>
Answer<bool> Succeeded(const Answer<Result>& command) {
    const Answer<bool> succeeded;
    command.Then(&Application::Current(), [=](const Result& result) { succeeded.Give(static_cast<bool>(result)); });
    return succeeded;
}
template <class Result>
Sent Succeeded(const CommandOf<Result>& command) {
    return {Succeeded<Result>(static_cast<const Answer<Result>&>(command)), Succeeded(command.truth)};
}
// The number, or the length of the list, at that place of the account.
std::function<int64_t(const PlayerStage&)> InAccount(std::vector<std::string> path);

}  // namespace MainGame
