#pragma once
#include <string_view>

#include "MainGame.PushCore/PushRoutingBootstrap.h"
#include "core/Application.h"

namespace ReZazerove {

// For the fuzzer and its test: gives a payload to every parser. Returns when all is well.
inline void ReadAsEveryPush(std::string_view bytes) {
    Application application;
    std::string error;
    std::optional<Json> data = ParseJson(bytes, error);
    if (!data || !data->AsObject()) return;
    PushRoutingBootstrap::EnsureRegistered();
    for (const PushRoute& route : PushRoutingBootstrap::Routes().Routes()) {
        DomainEventMeta meta;
        try {
            route.deliver(*data, *data, meta);
        } catch (const JsonError&) {
        }
    }
}

}  // namespace ReZazerove
