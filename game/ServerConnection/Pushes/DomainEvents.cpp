/*
 * Keeps the session counter as a service of the current application and stamps command facts with
 * it, so that a later Bump makes them belong to an earlier session.
 */
#include "ServerConnection/Pushes/DomainEvents.h"

#include "core/Application.h"
#include "core/Now.h"
#include "crypto/Crypto.h"

namespace ReZazerove {
namespace {

struct Generation {
    int32_t value = 0;
};
int32_t& Counter() {
    return Application::Current().Service<Generation>().value;
}

}  // namespace

int32_t SessionGeneration::Current() {
    return Counter();
}
void SessionGeneration::Bump() {
    ++Counter();
}
void SessionGeneration::Reset(int32_t value) {
    Counter() = value;
}

DomainEventMeta DomainEventMeta::CreateCommand(std::optional<int64_t> entityVersion,
                                               std::optional<std::string> eventId) {
    // A given id is taken as it is, even an empty one; without one a new id is made.
    return {.eventId = eventId ? *eventId : "cmd-" + crypto::NewId(),
            .sessionGeneration = SessionGeneration::Current(),
            .entityVersion = entityVersion,
            .serverAt = UtcNow(),
            .source = EventSource::Command};
}

}  // namespace ReZazerove
