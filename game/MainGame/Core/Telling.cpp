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

std::string WhatToSay(const ServerRequestContext& outcome, const Words& words) {
    if (outcome.IsBadToken()) return "";  // the player is being asked to log in
    switch (outcome.fate) {
        case Fate::Done:
            return words.done;
        case Fate::Refused:
            return words.refused.empty()
                       ? outcome.errorMessage
                       : Fill(GetText(words.refused),
                              {{"error", outcome.errorMessage.empty() ? GetText("未知错误") : outcome.errorMessage}});
        case Fate::NotSent:
            return outcome.errorMessage;
        case Fate::Unknown:
            return "";  // he has read that it is pending, and sees his state
    }
    return "";
}

void Say(const ServerRequestContext& outcome, std::string text) {
    Log::Info("[Tell] fate={} requestId={} text={}", EnumName(outcome.fate), outcome.traceId, text);
    ToastInTurn(std::move(text));
}

}  // namespace MainGame
