#pragma once
#include <fmt/core.h>

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

// Log lines of the whole process, from any thread:
//
//     Log::Warning("[Catalog] {} of {} bundles are missing", missing, all);
//
// Formats are checked by the compiler. A ready text goes out as it is, whatever braces it holds: texts of the
// game or the server are never used as a format.
namespace engine {

enum class Severity : uint8_t { Verbose, Info, Warning, Error, Off };

namespace Log {

// Lines below it are dropped before they are formatted, for everybody. `Off` drops all; no line has that severity.
void SetThreshold(Severity least);
Severity Threshold();

void Write(Severity severity, std::string_view text);
void WriteFormatted(Severity severity, fmt::string_view format, fmt::format_args arguments);

#define ENGINE_LOG_LEVEL(Name)                                                            \
    inline void Name(std::string_view text) {                                             \
        Write(Severity::Name, text);                                                      \
    }                                                                                     \
    template <class First, class... Rest>                                                 \
    void Name(fmt::format_string<First, Rest...> format, First&& first, Rest&&... rest) { \
        WriteFormatted(Severity::Name, format, fmt::make_format_args(first, rest...));    \
    }
ENGINE_LOG_LEVEL(Verbose)  // for sinks that want everything; not shown on the standard error output
ENGINE_LOG_LEVEL(Info)
ENGINE_LOG_LEVEL(Warning)
ENGINE_LOG_LEVEL(Error)
#undef ENGINE_LOG_LEVEL

}  // namespace Log

// Hears every line for as long as it lives, on the thread that logs and under no lock of the log. What is
// logged inside of it goes to the standard error output only. It must not end inside its own call.
class LogSink {
public:
    using Function = std::function<void(Severity, std::string_view)>;
    enum class Output : uint8_t { Kept, Replaced };  // whether lines still go to the standard error output
    explicit LogSink(Function function, Output output = Output::Kept);
    ~LogSink();
    LogSink(const LogSink&) = delete;
    LogSink& operator=(const LogSink&) = delete;

private:
    struct Entry;
    friend void Log::Write(Severity, std::string_view);
    std::shared_ptr<Entry> entry;
};

// For tests: collects the lines and keeps them off the standard error output.
class LogCapture {
public:
    struct Line {
        Severity severity;
        std::string text;
    };

    LogCapture();

    std::vector<Line> Lines() const;
    // Lines of this severity that contain `part`.
    size_t Count(Severity severity, std::string_view part = {}) const;
    void Clear();

private:
    mutable std::mutex mutex;
    std::vector<Line> lines;
    LogSink sink;
};

}  // namespace engine
