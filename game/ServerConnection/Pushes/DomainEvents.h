#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// The parts of the server's state that are invalidated and read again as a whole.
enum class DomainId : int32_t {
    Training,
    Bag,
    Friend,
    Archives,
    Shop,
    User,
    Stage,
    Task,
    Scene,
    Guidance,
    Mail,
    Notice,
    Chat,
    Story,
    Dispatch,
    Signin,
    Activity,
    Achievement
};
DESCRIBE_ENUM(DomainId, Training, Bag, Friend, Archives, Shop, User, Stage, Task, Scene, Guidance, Mail, Notice, Chat,
              Story, Dispatch, Signin, Activity, Achievement)

enum class EventSource : int32_t {
    Push,     // the server told it
    Command,  // a request of ours has done it
    Local,
};

// Counts the logins and logouts of the game. What was said to one player is not for the next.
class SessionGeneration {
public:
    static int32_t Current();
    static void Bump();
    static void Reset(int32_t value = 0);
};

// Where a fact comes from.
struct DomainEventMeta {
    std::string eventId;
    std::optional<int64_t> serverSequence;
    int32_t sessionGeneration = 0;
    std::optional<int64_t> entityVersion;  // a task id, a training id or a progress version: never compare across facts
    std::optional<int64_t> serverAt;       // UTC milliseconds
    EventSource source = EventSource::Push;

    // For what a request of ours has done, now and in this session.
    static DomainEventMeta CreateCommand(std::optional<int64_t> entityVersion = {},
                                         std::optional<std::string> eventId = {});
    bool IsCurrentSession() const { return sessionGeneration == SessionGeneration::Current(); }
};

// Asks the owner of one domain to read it from the server again.
struct DomainInvalidatedSignal {
    DomainId domain;
    std::string hint;    // why, for developers
    std::string action;  // the push that caused it
    DomainEventMeta meta;
};

}  // namespace ReZazerove
