/*
 * Keeps the channels in a service of the current application, one for each signal type. Slot hands
 * out an empty place on first use, which the caller fills; clearing removes listeners but leaves
 * the channels.
 */
#include "ReZazerove/SignalBus.h"

#include "core/Application.h"
#include "core/Log.h"

namespace ReZazerove {

std::unique_ptr<SignalBus::AnyChannel>& SignalBus::Slot(const void* type) {
    return Application::Current().Service<SignalBus>().channels[type];
}

void SignalBus::ClearAll() {
    for (auto& [type, channel] : Application::Current().Service<SignalBus>().channels) channel->Clear();
}

void SignalBus::Report(std::string_view signal) {
    Log::Error("SignalBus<{}> 监听器执行异常: {}", signal, CaughtError());
}

}  // namespace ReZazerove
