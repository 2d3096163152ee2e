/*
 * Words the outcome of a command and shows it as a toast. WhatToSay or Because makes the text, Say
 * logs it, and ToastInTurn passes it to the shared ToastLine service. A Telling keeps the value of
 * Pauses::Returns() from the moment of asking; if that has changed by the answer, Run marks the
 * line as late while `say` runs. Late texts queue up and are read one after another, the others
 * replace the toast at once.
 */
#include "MainGame/Core/Telling.h"

#include <algorithm>
#include <deque>

#include "MainGame/Core/DataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "net/LostLine.h"

namespace MainGame {
namespace {

class ToastLine : public DataService {
public:
    ToastLine() : DataService("ToastLine") {}

    // Outside a session nothing is said. A late text is dropped if the same one is still waiting,
    // but not if it is the toast already up, for Speak has taken that off the queue.
    void Add(std::string text) {
        if (!IsSessionOpen()) return;
        if (!isLate) return Say(text);
        if (std::ranges::count(waiting, text) > 0) return;
        waiting.push_back(std::move(text));
        if (!speaking.Running()) speaking = Start(Speak());
    }

    bool isLate = false;  // what is being told of now

private:
    static constexpr double ReadingSeconds = 2.5;

    void Forget() override { waiting.clear(); }

    void Say(const std::string& text) {
        Toast(text);
        readAt = Now(Clock::Unscaled) + ReadingSeconds;
    }

    Task Speak() {
        // The queue is tested again after each wait: Forget may have emptied it, and front() of an
        // empty deque is undefined.
        while (!waiting.empty()) {
            if (const double left = readAt - Now(Clock::Unscaled); left > 0) {
                co_await Seconds(left);
                continue;  // another word may have come meanwhile
            }
            Say(waiting.front());
            waiting.pop_front();
        }
    }

    std::deque<std::string> waiting;
    double readAt = 0;  // the last word
    TaskHandle speaking;
};

ToastLine& Line() {
    return Application::Current().Service<ToastLine>();
}

}  // namespace

void ToastInTurn(std::string text) {
    if (!text.empty()) Line().Add(std::move(text));
}

Telling::Telling() : returns(Pauses::Returns()) {}

// Puts back the former value rather than false, so that a Run within `say` does not end the
// lateness of the outer one.
void Telling::Run(const std::function<void()>& say) const {
    const bool before = std::exchange(Line().isLate, returns != Pauses::Returns());
    Guarded(say);
    Line().isLate = before;
}

// The function keeps the two views, not their characters, so both texts must outlive it, as
// literals do.
std::function<std::string(const ServerRequestContext&)> Because(std::string_view plain, std::string_view withReason) {
    return [=](const ServerRequestContext& refusal) {
        return refusal.errorMessage.empty() ? GetText(plain)
                                            : Fill(GetText(withReason), {{"err", refusal.errorMessage}});
    };
}

bool HasFailed(const ServerRequestContext& outcome) {
    const bool isOver = outcome.fate == Fate::Refused || outcome.fate == Fate::NotSent;
    return isOver && outcome.errorCode != ServerErrorCode::Unknown && !outcome.IsBadToken();
}

// An empty result means silence, as ToastInTurn drops it. A failure with neither a reason nor
// `words.refused` ends that way too.
std::string WhatToSay(const ServerRequestContext& outcome, const Words& words) {
    if (outcome.IsSuccess()) return words.done;
    if (!HasFailed(outcome)) {
        // Else he has read that it is pending, or is being asked to log in.
        return outcome.errorCode == ServerErrorCode::Unknown ? outcome.errorMessage : "";
    }
    const std::string& reason = outcome.errorMessage;
    return words.refused.empty()
               ? reason
               : Fill(GetText(words.refused), {{"error", reason.empty() ? GetText("未知错误") : reason}});
}

void Say(const ServerRequestContext& outcome, std::string text) {
    Log::Info("[Tell] fate={} requestId={} text={}", EnumName(outcome.fate), outcome.traceId, text);
    ToastInTurn(std::move(text));
}

}  // namespace MainGame
