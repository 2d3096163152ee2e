#pragma once
#include "MainGame/Core/Command.h"
#include "core/Application.h"

namespace MainGame {

// What the player reads of a command. What a text leaves out is said by the server or shown by `show`.
struct Words {
    std::string done;
    std::string refused;                 // or could not be sent; in place of the reason, and may hold it as {{error}}
    std::string pending = "操作进行中";  // when it is still not known after 15 s
};

// Tells him once, wherever he is by then. One that ended with a logout, or for want of a login, says nothing.
//
// `show` is called with a success, and takes nothing of the screen along: that may be gone. So does `explain`, which
// words a failure in place of `words.refused`, or shows it and leaves no words.
template <class Result>
void Tell(const CommandOf<Result>& command, Words words,
          std::type_identity_t<std::function<void(const Result&)>> show = {},
          std::type_identity_t<std::function<std::string(const Result&)>> explain = {});

// For `explain`: the server's reason in a sentence that holds it as {{err}}, or a plain one if it gives none.
std::function<std::string(const ServerRequestContext&)> Because(std::string_view plain, std::string_view withReason);

// Says it at once. What `Telling` brings late is said when the words before it have been read; a logout drops the rest.
void ToastInTurn(std::string text);

// Made when something is asked for, and used when the player hears of it. After an outage several things become known
// together, and a toast replaces the one before it: what `say` says stands in line then.
class Telling {
public:
    Telling();
    void Run(const std::function<void()>& say) const;

private:
    int returns;  // of the line, until then
};

// ----

// Refused, or not sent; neither a second tap on what is under way nor the end of a session.
bool HasFailed(const ServerRequestContext& outcome);
std::string WhatToSay(const ServerRequestContext& outcome, const Words& words);
void Say(const ServerRequestContext& outcome, std::string text);

template <class Result>
void Tell(const CommandOf<Result>& command, Words words, std::type_identity_t<std::function<void(const Result&)>> show,
          std::type_identity_t<std::function<std::string(const Result&)>> explain) {
    Application& game = Application::Current();
    command.Then(&game, [words](const Result& soon) {
        if (soon.IsUnknownOutcome()) ToastInTurn(words.pending);
    });
    command.truth.Then(&game, [words, show, explain, telling = Telling()](const Result& outcome) {
        telling.Run([&] {
            Say(outcome, explain && HasFailed(outcome) ? explain(outcome) : WhatToSay(outcome, words));
            if (outcome && show) show(outcome);
        });
    });
}

}  // namespace MainGame
