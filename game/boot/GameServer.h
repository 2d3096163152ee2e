#pragma once
#include <string>

#include "ReZazerove/Engine.h"
#include "ServerConnection/ServerURLProfileSO.h"
#include "core/Application.h"

namespace Boot {
using namespace ReZazerove;

// Which server the game talks to: that of the packaged profile, unless the program names another one before the first
// scene starts.
//
//     GameServer::Current().address = "http://127.0.0.1:8280";
struct GameServer {
    std::string address;

    static GameServer& Current() { return Application::Current().Service<GameServer>(); }
    // As the platform's configuration has it, with the address above in its place.
    ServerURLProfileSO Profile() const;
};

}  // namespace Boot
