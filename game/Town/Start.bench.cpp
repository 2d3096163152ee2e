#include <chrono>
#include <filesystem>
#include <thread>

#include "Town/Program.h"
#include "localserver/LocalServer.h"
#include "testing/Bench.h"
#include "ui/Seen.h"

namespace Town {

using namespace engine;

// From the icon to a login that takes a number, on a phone that has everything from an earlier start.
BENCH(start) {
    using Watch = std::chrono::steady_clock;
    localserver::LocalServer server({.files = "build/content/remote"});
    server.Start();
    const std::filesystem::path phone = std::filesystem::temp_directory_path() / "bench-start";
    std::filesystem::remove_all(phone);
    for (const char* name : {"start.first_seconds", "start.seconds"}) {
        const auto begin = Watch::now();
        const auto seconds = [&] { return std::chrono::duration<double>(Watch::now() - begin).count(); };
        Program program({.offscreen = true, .data = phone.string(), .server = server.Url()});
        const double ready = seconds();
        program.Start();
        int frames = 0;
        const auto reacts = [] {
            Node* phoneField = FindActive("phone");
            return phoneField && Seen(*phoneField).Interactable();
        };
        for (; !reacts() && seconds() < 60; ++frames) {
            const auto next = Watch::now() + std::chrono::microseconds(16667);  // as a screen would ask for them
            program.Frame();
            std::this_thread::sleep_until(next);
        }
        bench::Report(name, seconds(), "s");
        bench::Report(std::string(name) + ".program", ready, "s");
        bench::Report(std::string(name) + ".frames", frames, "");
    }
    std::filesystem::remove_all(phone);
}

}  // namespace Town
