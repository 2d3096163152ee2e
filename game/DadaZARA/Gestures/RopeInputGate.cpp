/*
 * Keeps one list of blockers with the current application and asks them in order of registration
 * until one covers the point.
 */
#include "DadaZARA/Gestures/RopeInputGate.h"

#include <algorithm>
#include <vector>

#include "core/Application.h"

namespace DadaZARA::RopeInputGate {
namespace {

std::vector<Blocker>& Blockers() {
    return engine::Application::Current().Service<std::vector<Blocker>>();
}

}  // namespace

void Register(const Blocker& blocker) {
    // Blockers whose owners are gone are dropped whenever another registers, so they do not pile
    // up.
    std::erase_if(Blockers(), [](const Blocker& other) { return !other.Live(); });
    if (std::ranges::find(Blockers(), blocker) == Blockers().end()) Blockers().push_back(blocker);
}

void Unregister(const Blocker& blocker) {
    std::erase(Blockers(), blocker);
}

bool IsBlocked(Vec2 screenPoint) {
    // A blocker may change the list while it is asked.
    for (size_t i = 0; i < Blockers().size(); ++i)
        if (Blocker(Blockers()[i]).Covers(screenPoint)) return true;
    return false;
}

void Clear() {
    Blockers().clear();
}

}  // namespace DadaZARA::RopeInputGate
