/*
 * Gathers log lines from the threads that write them, hands them over in batches and folds repeats
 * for display. EnsureSubscribed sets the bound and opens the sink once; after that a line passes
 * through OnLogReceived into the buffer, where it waits until Drain moves the whole batch out. The
 * gate guards the buffer and its capacity, which writers and reader share.
 */
#include "DebugConsoles/ConsoleLog.h"

#include <execinfo.h>

#include <cstdlib>
#include <exception>

#include "core/formats/Unicode.h"

namespace DebugConsoles {

using namespace engine;

static ConsoleLogType ToConsoleLogType(Severity severity) {
    // current_exception sees just the exception being handled on the calling thread, so this has
    // to run on the thread that logs, inside its catch block.
    if (severity == Severity::Error)
        return std::current_exception() ? ConsoleLogType::Exception : ConsoleLogType::Error;
    return severity == Severity::Warning ? ConsoleLogType::Warning : ConsoleLogType::Log;
}

static std::string PresentStack() {
    void* calls[32];
    const int count = backtrace(calls, std::size(calls));
    // The array and its strings are one malloc'd block, so a single free releases both. It can be
    // null, which the loop checks.
    const std::unique_ptr<char*[], decltype(&std::free)> lines(backtrace_symbols(calls, count), &std::free);
    std::string stack;
    for (int call = 0; lines && call < count; ++call) stack += std::string(lines[call]) + "\n";
    return stack;
}

GmConsoleLogCollector& GmConsoleLogCollector::Current() {
    return Application::Current().Service<GmConsoleLogCollector>();
}

void GmConsoleLogCollector::EnsureSubscribed(int newCapacity) {
    {
        std::lock_guard lock(gate);
        capacity = static_cast<size_t>(std::max(newCapacity, 10));
    }
    if (!sink) sink.emplace([this](Severity severity, std::string_view line) { OnLogReceived(severity, line); });
}

void GmConsoleLogCollector::OnLogReceived(Severity severity, std::string_view message) {
    const std::chrono::duration<float> time = std::chrono::steady_clock::now() - started;
    ConsoleLogEntry entry{std::string(message), ToConsoleLogType(severity), time.count()};
    // Taken before the lock, so that other threads need not wait for the stack walk.
    if (severity == Severity::Error) entry.StackTrace = PresentStack();
    std::lock_guard lock(gate);
    buffer.push_back(std::move(entry));
    while (buffer.size() > capacity) buffer.pop_front();
}

size_t GmConsoleLogCollector::Drain(std::vector<ConsoleLogEntry>& into) {
    std::lock_guard lock(gate);
    into.assign(std::make_move_iterator(buffer.begin()), std::make_move_iterator(buffer.end()));
    buffer.clear();
    return into.size();
}

std::deque<ConsoleLogEntry> MergeRepeats(const std::deque<ConsoleLogEntry>& logs) {
    constexpr size_t Longest = 300;
    std::deque<ConsoleLogEntry> rows;
    int repeats = 0;
    const auto endRun = [&] {
        if (repeats > 0) rows.push_back({Format("  ... (重复 {0} 次)", std::exchange(repeats, 0))});
    };
    for (const ConsoleLogEntry& entry : logs) {
        std::string shown(FirstCharacters(entry.Message, Longest));
        if (shown.size() < entry.Message.size()) shown += "...";
        // Compares the cut texts: long messages that differ only after character 300 count as
        // repeats.
        if (!rows.empty() && rows.back().Message == shown) {
            ++repeats;
            continue;
        }
        endRun();
        rows.push_back({std::move(shown), entry.LogType, entry.Timestamp});
    }
    endRun();
    return rows;
}

}  // namespace DebugConsoles
