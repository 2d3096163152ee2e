#pragma once
#include "core/Application.h"

namespace ReZazerove {

// Whether this run is a developer's: started with --debug. Nothing that a player or a server does can turn it on.
struct Development {
    bool on = false;
    static Development& Current() { return engine::Application::Current().Service<Development>(); }
};

}  // namespace ReZazerove
