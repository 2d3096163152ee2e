#include "DebugConsoles/ConsoleLog.h"

#include "core/formats/Unicode.h"

namespace DebugConsoles {

using namespace engine;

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
    const ConsoleLogType type = severity == Severity::Error     ? ConsoleLogType::Error
                                : severity == Severity::Warning ? ConsoleLogType::Warning
                                                                : ConsoleLogType::Log;
    const std::chrono::duration<float> time = std::chrono::steady_clock::now() - started;
    ConsoleLogEntry entry{std::string(message), type, time.count()};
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
