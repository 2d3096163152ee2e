/*
 * Passes the game's log lines to the engine's log and keeps a separate, switchable trace for the
 * server connection. The level lives in the engine alone, so both ways of logging share one
 * threshold. A backend is a sink kept as a service of the current application, while the trace's
 * switch and request counter are process-wide atomics that are reset when that application ends.
 */
#include "ReZazerove/Tools/DebugLogger.h"

#include <atomic>

#include "ReZazerove/Development.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {

// `Level` and `SetLevel` cast between the two enums by number. A level put in before Off on one
// side only would shift the numbers and stops the build here.
static_assert(static_cast<int>(LogLevel::Off) == static_cast<int>(Severity::Off));

void EngineLogger::Log(std::string_view message) {
    engine::Log::Info(message);
}
void EngineLogger::LogWarning(std::string_view message) {
    engine::Log::Warning(message);
}
void EngineLogger::LogError(std::string_view message) {
    engine::Log::Error(message);
}

LogLevel DebugLogger::Level() {
    return static_cast<LogLevel>(engine::Log::Threshold());
}
void DebugLogger::SetLevel(LogLevel level) {
    engine::Log::SetThreshold(static_cast<Severity>(level));
}
void DebugLogger::SetBackend(std::shared_ptr<ILogger> logger) {
    if (!logger) return;
    struct Backend {
        std::unique_ptr<LogSink> sink;
    };
    // The copy of `logger` keeps the backend alive for as long as the sink can call it. A line of
    // another severity than these three reaches none of its methods.
    const auto write = [logger](Severity severity, std::string_view line) {
        if (severity == Severity::Info) logger->Log(line);
        if (severity == Severity::Warning) logger->LogWarning(line);
        if (severity == Severity::Error) logger->LogError(line);
    };
    // The new sink is built before the assignment destroys the previous one, so a second call
    // replaces the backend.
    Application::Current().Service<Backend>().sink = std::make_unique<LogSink>(write, LogSink::Output::Replaced);
}
void DebugLogger::Log(std::string_view message) {
    engine::Log::Info(message);
}
void DebugLogger::LogWarning(std::string_view message) {
    engine::Log::Warning(message);
}
void DebugLogger::LogError(std::string_view message) {
    engine::Log::Error(message);
}
void DebugLogger::LogSensitive(std::string_view message) {
    if (Development::Current().on) Log(message);
}
void DebugLogger::LogSensitiveWarning(std::string_view message) {
    if (Development::Current().on) LogWarning(message);
}
void DebugLogger::LogSensitiveError(std::string_view message) {
    if (Development::Current().on) LogError(message);
}

namespace {

// Beside the application and not in it, because the connection's own thread reads it.
struct Trace {
    std::atomic<bool> enabled = false;
    std::atomic<int32_t> requests = 0;
};
Trace& State() {
    static Trace trace;
    return trace;
}
struct EndWithApplication {
    // Without this the next application in the same process would start with the trace on and go
    // on counting from the last request.
    ~EndWithApplication() { State().enabled = false, State().requests = 0; }
};

}  // namespace

bool NewPlatformDebugLog::Enabled() {
    return State().enabled;
}

void NewPlatformDebugLog::SetEnabled(bool value) {
    // Asking for the service is what creates it; its destructor then switches the trace off
    // together with the application.
    if (value) Application::Current().Service<EndWithApplication>();
    State().enabled = value;
}

int32_t NewPlatformDebugLog::NextRequestId() {
    // One atomic step, so two threads never get the same number.
    return ++State().requests;
}

void NewPlatformDebugLog::Warn(std::string_view category, std::string_view message) {
    // Checked first, so a trace that is off does not pay for building the text.
    if (Enabled()) engine::Log::Warning(Format(category, message));
}

void NewPlatformDebugLog::Error(std::string_view category, std::string_view message) {
    if (Enabled()) engine::Log::Error(Format(category, message));
}

std::string NewPlatformDebugLog::Format(std::string_view category, std::string_view message) {
    return "[NewPlatformDebug][" + std::string(category) + "] " + std::string(message);
}

std::string NewPlatformDebugLog::Truncate(std::string_view text, size_t maxLength) {
    size_t length = Utf16Length(text);
    if (length <= maxLength) return std::string(text);
    size_t bytes = 0, units = 0;
    // Stops before the character that would pass the limit and never splits one. A character above
    // 0xFFFF takes two units: "ab😀c" has 5, and with a limit of 3 only "ab" stays, since 2 + 2 is
    // too many. No check for the end is needed, because the whole text is known to be longer than
    // the limit. The note added behind the cut does not count towards it.
    for (Characters::Iterator it(text); units + (*it > 0xFFFF ? 2 : 1) <= maxLength; ++it)
        units += *it > 0xFFFF ? 2 : 1, bytes += it.Bytes().size();
    return std::string(text.substr(0, bytes)) + "...<截断 共" + std::to_string(length) + "字符>";
}

}  // namespace ReZazerove
