#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "core/Clocks.h"
#include "core/Event.h"
#include "core/Scenes.h"
#include "core/Task.h"
#include "core/World.h"
#include "core/reflection/Reflect.h"

namespace engine {

// The process, as far as the game is concerned: clocks, tasks, the world, and one of each service that lives as long
// as the process does. There is one at a time, and a new one starts clean.
class Application : public Object {
public:
    // Without a source the system's own clocks are used.
    explicit Application(TimeSource* time = nullptr);
    ~Application() override;
    static Application& Current();
    static bool Exists();
    // Whether the caller is on the thread that made the application; true when there is none.
    static bool OnMainThread();

    Clocks clocks;
    Tasks tasks;
    World world;
    Scenes scenes;
    TypeRegistry types;

    // The one T of this application, made at its first use and destroyed in reverse order.
    template <class T>
    T& Service() {
        for (auto& [key, service] : services)
            if (key == KeyOf<T>()) return static_cast<Holder<T>&>(*service).value;
        auto made = std::make_unique<Holder<T>>();
        T& value = made->value;
        services.emplace_back(KeyOf<T>(), std::move(made));
        return value;
    }

    // Work that outlives its screen: commands to the server, loads that others share.
    template <class Result>
    TaskHandle Start(TaskOf<Result> task) {
        return tasks.Start(std::move(task));
    }

    // From any thread: runs on the main thread at the start of the next frame.
    void Post(std::function<void()> call);
    // From any thread: something has come that the next frame wants to see to, so the main thread sleeps no longer.
    void Wake();
    bool HasNews() const { return news; }
    // Called by Wake, on its thread. Set before there are others.
    std::function<void()> woken;

    // One frame. Modules take part in the phases they belong to, in order of subscription.
    //   input → scene switch → pointers → first frames → physics steps → updates → tasks → timers →
    //   late updates → layout → draw → destruction
    void Frame();
    struct Phases {
        Event<> input, pointers, timers, layout, draw;
    } phases;

    // The system's word, passed on by the device module. Suspension comes before the loss of focus; save there,
    // since phones end a game without asking.
    void Suspend();
    void Resume();
    bool Suspended() const { return asleep; }
    void Quit();
    int targetFrameRate = 60;  // frames a second that are enough; 0: as many as the display shows
    bool Quitting() const { return quitting; }
    Event<> suspended, resumed, quit;
    Event<bool> focusChanged;

private:
    struct AnyHolder {
        virtual ~AnyHolder() = default;
    };
    template <class T>
    struct Holder : AnyHolder {
        T value;
    };
    std::vector<std::pair<const void*, std::unique_ptr<AnyHolder>>> services;
    std::mutex postLock;
    std::vector<std::function<void()>> posted, running;
    std::atomic<bool> news = false;
    bool quitting = false, asleep = false;
};

}  // namespace engine
