/*
 * Keeps an event's listeners in a shared list that is copied before a change if anyone else holds
 * it. Raise walks such a held list, so listeners may add and remove others during the call.
 */
#include "core/Event.h"

#include <algorithm>

#include "core/Log.h"

namespace engine {

// Call it only inside a catch block: rethrowing with no exception at hand ends the program.
std::string CaughtError() {
    try {
        throw;
    } catch (const std::exception& error) {
        return error.what();
    } catch (...) {
        return "unknown error";
    }
}

void ReportListenerError() noexcept {
    Log::Error("[Engine] a call failed: {}", CaughtError());
}

bool AnyDelegate::operator==(const AnyDelegate& other) const {
    return call == other.call && target == other.target && function == other.function && owner == other.owner &&
           std::memcmp(bytes, other.bytes, sizeof(bytes)) == 0;
}

std::vector<AnyDelegate>& AnyEvent::Own() {
    if (!listeners)
        listeners = std::make_shared<std::vector<AnyDelegate>>();
    else if (listeners.use_count() > 1)
        listeners = std::make_shared<std::vector<AnyDelegate>>(*listeners);
    return *listeners;
}

void AnyEvent::Add(AnyDelegate listener) {
    Own().push_back(std::move(listener));
}

bool AnyEvent::Remove(const AnyDelegate& listener) {
    if (!Has(listener)) return false;
    std::vector<AnyDelegate>& own = Own();
    // Removes the latest of equal listeners. In [a, b, a] the reverse search finds the last a,
    // whose base() is the end, and one before that is index 2.
    own.erase(std::find(own.rbegin(), own.rend(), listener).base() - 1);
    return true;
}

bool AnyEvent::Has(const AnyDelegate& listener) const {
    return listeners && std::ranges::count(*listeners, listener);
}

size_t AnyEvent::Count() const {
    return listeners ? static_cast<size_t>(std::ranges::count_if(*listeners, &AnyDelegate::Live)) : 0;
}

void AnyEvent::Raise(const Step& tell, const Step& failed) {
    if (!listeners) return;
    // A listener added during the round is first told at the next one.
    auto snapshot = listeners;
    bool dead = false;
    for (const AnyDelegate& listener : *snapshot) {
        if (!listener.Live()) {
            dead = true;
            continue;
        }
        try {
            tell(listener);
        } catch (...) {
            failed(listener);
        }
    }
    // Let go first, or Own would see a second holder and copy the list.
    snapshot.reset();
    if (dead) std::erase_if(Own(), [](const AnyDelegate& listener) { return !listener.Live(); });
}

}  // namespace engine
