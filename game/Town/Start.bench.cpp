#include <chrono>
#include <filesystem>
#include <string_view>
#include <thread>

#include "Town/Program.h"
#include "core/Log.h"
#include "device/Memory.h"
#include "localserver/LocalServer.h"
#include "testing/Bench.h"
#include "ui/Audience.h"
#include "ui/Seen.h"

namespace Town {

using namespace engine;

// From the icon to a login that takes a number, on a phone that has everything from an earlier start.
BENCH(start) {
    using Watch = std::chrono::steady_clock;
    const LogSink quiet([](Severity, std::string_view) {}, LogSink::Output::Replaced);
    localserver::LocalServer server({.files = "build/content/remote"});
    server.Start();
    const std::filesystem::path phone = std::filesystem::temp_directory_path() / "bench-start";
    std::filesystem::remove_all(phone);
    for (const char* name : {"start.first_login_ms", "start.login_ms"}) {
        const auto begin = Watch::now();
        const auto seconds = [&] { return std::chrono::duration<double>(Watch::now() - begin).count(); };
        Program program({.offscreen = true, .data = phone.string(), .server = server.Url()});
        Application::Current().Service<Audience>().isLive = true;  // as with a window
        program.Start();
        const auto reacts = [] {
            Node* phoneField = FindActive("phone");
            return phoneField && Seen(*phoneField).Interactable();
        };
        for (bool isThere = false; !isThere && seconds() < 60;) {
            const auto next = Watch::now() + std::chrono::microseconds(16667);  // as a screen would ask for them
            program.Frame();
            isThere = reacts() && program.IsUpToDate();  // with its pictures
            std::this_thread::sleep_until(next);
        }
        bench::Report(name, seconds() * 1000, "ms");
        if (name == std::string_view("start.login_ms"))
            bench::Report("start.memory_mb", static_cast<double>(MemoryUse::Now().resident) / 1e6, "MB");
    }
    std::filesystem::remove_all(phone);
}

}  // namespace Town
