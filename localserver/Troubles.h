#pragma once

#include <optional>

#include "localserver/LocalServer.h"

namespace localserver {

// Trouble that somebody ordered, waiting for its endpoint to be called.
struct Trouble {
    enum Kind { ActLate, Refuse, Delay, Cut, Repeat } kind;
    std::string path;  // may leave parts open, as an endpoint's
    int times = 1;
    std::string messageCode;
    LocalServer::Refusal refusal;
    std::chrono::milliseconds delay{0};
};

class Troubles {
public:
    void Order(Trouble trouble) { waiting.push_back(std::move(trouble)); }

    // The next trouble of that kind for the path, once less to come; or none.
    std::optional<Trouble> Take(Trouble::Kind kind, const std::string& path);

private:
    std::vector<Trouble> waiting;
};

}  // namespace localserver
