#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

enum class LogLevel : int32_t { Verbose, Info, Warning, Error, Off };
DESCRIBE_ENUM(LogLevel, Verbose, Info, Warning, Error, Off)

// Where the lines that pass the level go. It is called on whatever thread logs.
class ILogger {
public:
    virtual ~ILogger() = default;
    virtual void Log(std::string_view message) = 0;
    virtual void LogWarning(std::string_view message) = 0;
    virtual void LogError(std::string_view message) = 0;
};

// The usual one: the engine's own output.
class EngineLogger final : public ILogger {
public:
    void Log(std::string_view message) override;
    void LogWarning(std::string_view message) override;
    void LogError(std::string_view message) override;
};

// The game's word on logging. Lines go to the engine's log, whose own functions (core/Log.h) are the shorter way to
// write one; the level holds for both. Any thread.
class DebugLogger {
public:
    static LogLevel Level();
    static void SetLevel(LogLevel level);
    // Takes all lines of this application from now on, the engine's too. None is ignored. Main thread only.
    static void SetBackend(std::shared_ptr<ILogger> logger);

    static void Log(std::string_view message);
    static void LogWarning(std::string_view message);
    static void LogError(std::string_view message);

    // For what must never be in a player's log: written only in a developer's run. Main thread only.
    static void LogSensitive(std::string_view message);
    static void LogSensitiveWarning(std::string_view message);
    static void LogSensitiveError(std::string_view message);
};

// A trace of the server connection for tests against a new server: off unless the game configuration turns it on.
// Any thread; one application's trace does not go on in the next.
class NewPlatformDebugLog {
public:
    static constexpr std::string_view CatHttp = "HTTP", CatWs = "WS", CatPush = "PUSH", CatTask = "TASK",
                                      CatSession = "SESSION";

    static bool Enabled();
    static void SetEnabled(bool value);
    static int32_t NextRequestId();  // 1, 2, 3 …

    static void Warn(std::string_view category, std::string_view message);
    static void Error(std::string_view category, std::string_view message);

    static std::string Format(std::string_view category, std::string_view message);
    // Cuts long texts and says how long they were, in 16-bit units.
    static std::string Truncate(std::string_view text, size_t maxLength);
    static std::string_view Or(std::string_view value, std::string_view placeholder) {
        return value.empty() ? placeholder : value;
    }
};

}  // namespace ReZazerove
