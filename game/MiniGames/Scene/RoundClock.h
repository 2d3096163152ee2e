#pragma once
#include <algorithm>
#include <cstdint>

#include "MiniGames/MiniGames.h"
#include "ReZazerove/Tools/TimerTaskManager.h"

namespace MiniGames {

// A round's countdown. It stands still for as long as any reason holds it, so that the end of a pause does not also
// end a freeze; the reasons outlast a new start.
class RoundClock {
public:
    enum Reason : uint8_t { Pause = 1, Intro = 2, Freeze = 4 };

    Delegate<void()> onTimeUp;
    Delegate<void(float)> onTick;  // seconds left
    TimerTaskTimeMode timeMode = TimerTaskTimeMode::Scaled;

    void Start(float seconds) {
        Cancel();
        timer = TimerTaskManager::Schedule({.duration = std::max(seconds, 0.0f),
                                            .onCompleted = onTimeUp,
                                            .onProgress = onTick,
                                            .paused = reasons != 0,
                                            .timeMode = timeMode});
    }
    void Add(float seconds) { Start(Left() + seconds); }  // also after it has run out
    void Cancel() { TimerTaskManager::Cancel(std::exchange(timer, {})); }
    float Left() const { return TimerTaskManager::GetRemainingTime(timer); }

    void Hold(Reason reason) { SetReasons(reasons | reason); }
    void Release(Reason reason) { SetReasons(reasons & ~reason); }
    bool IsHeldBy(Reason reason) const { return reasons & reason; }

private:
    void SetReasons(int value) {
        reasons = value;
        reasons ? TimerTaskManager::Pause(timer) : TimerTaskManager::Resume(timer);
    }

    TimerTaskHandle timer;
    int reasons = 0;
};

}  // namespace MiniGames
