/*
 * Holds the one application and drives its frame. Other threads reach it through Post and Wake;
 * Frame takes over the posted calls, then runs the phases in their fixed order. Destruction goes
 * from quit through the world and the tasks to the services.
 */
#include "core/Application.h"

#include <chrono>
#include <ctime>
#include <stdexcept>
#include <thread>

#include "core/Changes.h"
#include "core/Log.h"

namespace engine {

namespace {
Application* current = nullptr;
std::thread::id mainThread;

class SystemTime final : public TimeSource {
public:
    double Seconds() override {
#ifdef CLOCK_BOOTTIME
        // Where there is this clock, the steady one stands still while the device sleeps.
        timespec now{};
        clock_gettime(CLOCK_BOOTTIME, &now);
        return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
#else
        return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
#endif
    }
    int64_t UtcMilliseconds() override {
        return std::chrono::duration_cast<std::chrono::milliseconds>(
                   std::chrono::system_clock::now().time_since_epoch())
            .count();
    }
};

TimeSource& SystemClock() {
    static SystemTime time;
    return time;
}
}  // namespace

// The place is claimed while `clocks`, the first member, is initialised, so the members after it
// can already use Current(). A second application throws here and leaves the first in place.
Application::Application(TimeSource* time)
    : clocks((current ? throw std::logic_error("one application at a time") : current = this,
              time ? *time : SystemClock())),
      tasks(clocks),
      scenes(*this) {
    mainThread = std::this_thread::get_id();
    Log::SetThreshold(Severity::Verbose);
}

Application::~Application() {
    Quit();
    // The world first, while everything that its hooks may call is still there.
    world.Clear();
    tasks.StopAll();
    while (!services.empty()) services.pop_back();
    // Last, so that services can still reach the application while they are destroyed.
    current = nullptr;
}

Application& Application::Current() {
    if (!current) throw std::logic_error("there is no application");
    return *current;
}
bool Application::Exists() {
    return current != nullptr;
}
bool Application::OnMainThread() {
    return !current || mainThread == std::this_thread::get_id();
}

void Application::Post(std::function<void()> call) {
    {
        const std::lock_guard lock(postLock);
        posted.push_back(std::move(call));
    }
    Wake();
}

void Application::Wake() {
    // Only the first call since the last frame began runs `woken`; a hundred posts wake the main
    // thread once.
    if (!news.exchange(true) && woken) woken();
}

void Application::Frame() {
    clocks.NextFrame();
    // Cleared before the calls are taken: a Post that comes later raises it again, so its call is
    // not left without a wake.
    news = false;
    {
        const std::lock_guard lock(postLock);
        // Calls run outside the lock and may therefore Post themselves; what they post waits for
        // the next frame.
        running.swap(posted);
    }
    for (const auto& call : running) Guarded(call);
    running.clear();
    phases.input();
    scenes.Step();
    phases.pointers();
    world.RunFirstFrames();
    scenes.AfterFirstFrames();
    world.RunPhysicsSteps(clocks.Delta(Clock::Scaled));
    world.RunUpdates();
    tasks.Step();
    phases.timers();
    world.RunLateUpdates();
    phases.layout();
    phases.draw();
    tasks.EndOfFrame();
    world.Flush();
}

void Application::Suspend() {
    if (!First(asleep)) return;
    clocks.Suspend();
    suspended();
}

void Application::Resume() {
    if (!std::exchange(asleep, false)) return;
    clocks.Resume();
    resumed();
}

void Application::Quit() {
    if (First(quitting)) quit();
}

}  // namespace engine
