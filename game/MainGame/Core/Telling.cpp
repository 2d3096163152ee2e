#include "MainGame/Core/Telling.h"

#include <algorithm>
#include <deque>

#include "MainGame/Core/DataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {
namespace {

// After an outage several commands become known at once, and a toast replaces the one before it.
class ToastLine : public DataService {
public:
    ToastLine() : DataService("ToastLine") {}

    // Who taps on and on while the line is away has read enough of that when it is back.
    void Add(std::string text) {
        if (std::ranges::count(waiting, text) > 0) return;
        waiting.push_back(std::move(text));
        if (!speaking.Running()) speaking = Start(Speak());
    }

private:
    static constexpr double ReadingSeconds = 2.5;

    void Forget() override { waiting.clear(); }

    Task Speak() {
        while (!waiting.empty()) {
            Toast(waiting.front());
            waiting.pop_front();
            co_await Seconds(ReadingSeconds);
        }
    }

    std::deque<std::string> waiting;
    TaskHandle speaking;
};

}  // namespace

void ToastInTurn(std::string text) {
    if (!text.empty()) Application::Current().Service<ToastLine>().Add(std::move(text));
}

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
