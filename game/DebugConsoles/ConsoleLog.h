#pragma once
#include <chrono>
#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "core/Log.h"
#include "core/reflection/Reflect.h"

namespace DebugConsoles {

// Exception: an error that was logged by whoever caught one.
enum class ConsoleLogType : int32_t { Log, Warning, Error, Exception };
DESCRIBE_ENUM(ConsoleLogType, Log, Warning, Error, Exception)

struct ConsoleLogEntry {
    std::string Message;
    ConsoleLogType LogType = ConsoleLogType::Log;
    float Timestamp = 0;     // seconds since the collector was first used
    std::string StackTrace;  // of errors: a line for each call that led to the log, as addr2line takes it
};

// Takes every line of the log, on whichever thread writes it, and keeps the newest for the main thread. A service.
class GmConsoleLogCollector {
public:
    static GmConsoleLogCollector& Current();
    void EnsureSubscribed(int newCapacity);  // at least 10
    // Replaces what `into` holds with all that came since the last call.
    size_t Drain(std::vector<ConsoleLogEntry>& into);

private:
    void OnLogReceived(engine::Severity severity, std::string_view message);

    const std::chrono::steady_clock::time_point started = std::chrono::steady_clock::now();
    std::mutex gate;
    std::deque<ConsoleLogEntry> buffer;
    size_t capacity = 500;
    std::optional<engine::LogSink> sink;  // last, so that it ends first
};

// Each run of equal messages as its first, and a line that says how often it was repeated. Long messages are cut.
std::deque<ConsoleLogEntry> MergeRepeats(const std::deque<ConsoleLogEntry>& logs);

}  // namespace DebugConsoles
