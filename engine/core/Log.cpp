/*
 * Passes lines at or above the threshold to the living sinks, and those above Verbose also to
 * standard error unless a sink replaces that output. Write walks a snapshot of the sink list with
 * the mutex released, so sinks may come and go on other threads meanwhile. A LogSink swaps in a
 * new list when it starts and when it ends, and its destructor then waits for running calls.
 */
#include "core/Log.h"

#include <algorithm>
#include <atomic>
#include <cstdio>

namespace engine {

struct LogSink::Entry {
    Function function;
    bool replacesOutput = false;
    std::atomic<bool> ended = false;
    std::atomic<int> calls = 0;
};

namespace {

using Sinks = std::vector<std::shared_ptr<void>>;

// The only state that outlives an Application: lines are written before the first and after the last one.
struct Shared {
    std::mutex mutex;
    std::shared_ptr<const Sinks> sinks = std::make_shared<Sinks>();  // replaced, never changed
    std::atomic<int> replacements = 0;
    std::atomic<Severity> threshold = Severity::Verbose;
};

Shared& State() {
    static Shared& shared = *new Shared;  // never destroyed: threads may log until the very end
    return shared;
}

std::shared_ptr<const Sinks> Present() {
    std::lock_guard lock(State().mutex);
    return State().sinks;
}

bool& InsideSink() {
    thread_local bool inside = false;
    return inside;
}

void Print(Severity severity, std::string_view text) {
    std::string line;
    line.reserve(text.size() + 16);
    if (severity == Severity::Warning) line = "warning: ";
    if (severity == Severity::Error) line = "error: ";
    line.append(text).push_back('\n');
    std::fwrite(line.data(), 1, line.size(), stderr);  // one call a line, so that threads do not mix theirs
}

}  // namespace

void Log::SetThreshold(Severity least) {
    State().threshold = least;
}

Severity Log::Threshold() {
    return State().threshold;
}

void Log::Write(Severity severity, std::string_view text) {
    if (severity < State().threshold) return;
    if (severity > Severity::Verbose && (State().replacements == 0 || InsideSink())) Print(severity, text);
    // A line from inside a sink stops here, or a sink that logs would call itself without end.
    if (InsideSink()) return;
    InsideSink() = true;
    // Holding this list keeps its entries alive even when a sink ends during the loop.
    auto sinks = Present();
    for (const auto& any : *sinks) {
        auto& entry = *static_cast<LogSink::Entry*>(any.get());
        ++entry.calls;  // before the look at `ended`, so that an ending sink waits for this call
        try {
            if (!entry.ended) entry.function(severity, text);
        } catch (...) {
            Print(Severity::Error, "[Log] a sink failed on this line: " + std::string(text));
        }
        // Reached after a throw of the sink too; a count left raised would keep the destructor
        // waiting forever.
        --entry.calls;
        entry.calls.notify_all();
    }
    InsideSink() = false;
}

void Log::WriteFormatted(Severity severity, fmt::string_view format, fmt::format_args arguments) {
    if (severity >= State().threshold) Write(severity, fmt::vformat(format, arguments));
}

LogSink::LogSink(Function function, Output output) : entry(std::make_shared<Entry>()) {
    entry->function = std::move(function);
    entry->replacesOutput = output == Output::Replaced;
    State().replacements += entry->replacesOutput;
    std::lock_guard lock(State().mutex);
    auto sinks = std::make_shared<Sinks>(*State().sinks);
    sinks->push_back(entry);
    State().sinks = sinks;
}

LogSink::~LogSink() {
    {
        std::lock_guard lock(State().mutex);
        auto sinks = std::make_shared<Sinks>(*State().sinks);
        std::erase(*sinks, std::shared_ptr<void>(entry));
        State().sinks = sinks;
    }
    // Set before `calls` is read: a Write that counts itself later finds it ended, and one that
    // counted itself earlier is waited for.
    entry->ended = true;
    State().replacements -= entry->replacesOutput;
    // Sleeps until the count changes and looks again, since 2 may only have become 1. A sink that
    // ended inside its own call would wait here for itself.
    for (int calls = entry->calls; calls != 0; calls = entry->calls) entry->calls.wait(calls);
}

// `sink` is the last member, so `mutex` and `lines` exist before a line can arrive and outlast the
// sink's wait for running calls.
LogCapture::LogCapture()
    : sink(
          [this](Severity severity, std::string_view text) {
              std::lock_guard lock(mutex);
              lines.push_back({severity, std::string(text)});
          },
          LogSink::Output::Replaced) {}

std::vector<LogCapture::Line> LogCapture::Lines() const {
    std::lock_guard lock(mutex);
    return lines;
}

// The default empty `part` is found in every text, so it counts all lines of the severity.
size_t LogCapture::Count(Severity severity, std::string_view part) const {
    std::lock_guard lock(mutex);
    return static_cast<size_t>(std::count_if(lines.begin(), lines.end(), [&](const Line& line) {
        return line.severity == severity && line.text.find(part) != std::string::npos;
    }));
}

void LogCapture::Clear() {
    std::lock_guard lock(mutex);
    lines.clear();
}

}  // namespace engine
