#pragma once
#include <cstdint>
#include <deque>

#include "ReZazerove/Engine.h"
#include "core/Event.h"

namespace ReZazerove {

enum class TimerTaskTimeMode : int32_t { Scaled, Unscaled };

struct TimerTaskHandle {
    int32_t id = 0;
    bool IsValid() const { return id > 0; }
};

// The two ways on from one outcome, to be handed over together.
struct CallbackGroup {
    Delegate<void()> onSuccess, onFail;
};

// Countdowns, moved on once a frame.
//
//     timer = TimerTaskManager::Schedule({.duration = 60,
//                                         .onCompleted = {this, &Game::OnTimeUp},
//                                         .onProgress = {this, &Hud::ShowSeconds}});
//
// A timer reports the seconds left in every frame, 0 just before it completes; it never completes inside `Schedule`.
// One that is scheduled by a callback joins in the next frame. It ends with the owners of its callbacks. Operations on
// a timer that is over return false and change nothing.
class TimerTaskManager : public Object {
public:
    struct Options {
        float duration = 0;  // seconds
        Delegate<void()> onCompleted;
        Delegate<void(float)> onProgress;  // seconds left
        bool paused = false;
        bool loop = false;    // begins again after each completion, once a frame at most
        float timeScale = 1;  // 0 or less: stands still
        TimerTaskTimeMode timeMode = TimerTaskTimeMode::Scaled;
    };
    static TimerTaskHandle Schedule(Options options);

    static bool Cancel(TimerTaskHandle handle);  // without another callback
    static bool Pause(TimerTaskHandle handle);
    static bool Resume(TimerTaskHandle handle);
    static bool Restart(TimerTaskHandle handle);  // runs, and reports the whole duration at once
    static bool SetTimeScale(TimerTaskHandle handle, float timeScale);
    static float GetRemainingTime(TimerTaskHandle handle);  // 0 when it is over

    TimerTaskManager();

private:
    struct TimerTask {
        int32_t id;
        Options options;
        double remaining;
        bool over = false;
    };
    static TimerTask* Find(TimerTaskHandle handle);
    void Tick();
    void Advance(TimerTask& task, double seconds);

    std::deque<TimerTask> tasks;  // by id; stays where it is while callbacks add to it
    int32_t nextTaskId = 1;
};

}  // namespace ReZazerove
