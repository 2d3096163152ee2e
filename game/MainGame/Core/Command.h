#pragma once
#include <concepts>
#include <functional>
#include <limits>
#include <string>
#include <string_view>

#include "MainGame/MainGame.h"
#include "ReZazerove/Answer.h"
#include "ServerConnection/Requests/ServerRequestContext.h"

namespace MainGame {

// A command to the server, from the tap until it is known what became of it. Its service goes on asking, through
// outages and changes of scene, and until it knows, the same thing cannot be done again. So a doubt has no state of its
// own: it is a coroutine that has not ended.
//
//     const auto upgrade = EquipDataService::Current().Upgrade(slot);
//     Tell(upgrade, {.done = "升级成功"});        // Telling.h
//     if (co_await upgrade) Celebrate();
//
// The answer itself comes within 15 s that the player has waited, and may then be Unknown: for whoever keeps a button
// locked. At logout both come empty, without a text.
template <class Result>
class CommandOf : public Answer<Result> {
public:
    CommandOf(Answer<Result> known) : Answer<Result>(known), truth(known) {}
    CommandOf(Answer<Result> soon, Answer<Result> truth) : Answer<Result>(std::move(soon)), truth(std::move(truth)) {}

    Answer<Result> truth;  // however late, and once: for whoever tells the player, or acts on a success
};
template <class T>
using Command = CommandOf<RequestResult<T>>;
// The coroutine that does it, in its service.
template <class T>
using CommandTask = TaskOf<RequestResult<T>>;

// The outcome of a command that is not sent: `co_return NotSent("道具编码为空");`. The text is translated.
class NotSent {
public:
    explicit NotSent(std::string_view key = "", ServerErrorCode code = ServerErrorCode::Failure);
    template <std::derived_from<ServerRequestContext> Result>
    operator Result() const {
        Result result;
        result.Fail(code, text, Fate::NotSent);
        return result;
    }

private:
    std::string text;
    ServerErrorCode code;
};

// What the server does with the same command a second time.
enum class Twice {
    Counts,      // pays again, as for a purchase: never sent again, the player's state tells whether it was done
    IsRefused,   // as a claim: the state tells, and when nothing has happened it is sent again
    IsAnswered,  // as the first time, and does no more: by event id, by match, or because the wish is fulfilled already
};

// How to find out what a command has done whose answer was lost.
struct IfLost {
    Twice twice = Twice::Counts;
    static constexpr double Always = std::numeric_limits<double>::infinity();
    double rememberedSeconds = 3600;  // for so long it IsAnswered; Always for a wish that may be said again and again
    // All that the command may have changed; whether that worked. It begins anew with each call.
    std::function<TaskOf<bool>()> refetch;
    // As the state shows then. It reads nothing that another command of the same service may change meanwhile.
    std::function<bool()> hasHappened;
    bool mustArrive = false;  // earned already, as a win: it waits for a connection and a login too
};

}  // namespace MainGame
