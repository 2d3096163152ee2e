#pragma once
#include <cstdint>
#include <optional>
#include <string_view>

#include "MainGame/MainGame.h"
#include "core/reflection/Reflect.h"

namespace MainGame {

struct MarqueePace {
    float idleStepSeconds = 0.45f, spinStepFast = 0.07f, spinStepSlow = 0.3f;  // for one step
    int32_t spinMinimumLoops = 2;
    DESCRIBE(MarqueePace, Record, idleStepSeconds, spinStepFast, spinStepSlow, spinMinimumLoops)
};

// The light that walks round the prizes: slowly at rest, fast while the server is asked, and slower and slower over
// its last lap, which ends on the cell that it is given. It decides nothing, and knows no picture.
class PrizeMarquee {
public:
    enum class MarqueeState : int32_t { Idle, Spinning, Hold };
    static constexpr std::string_view SpinHumSfxId = "activity.gate_of_opportunity.spin_hum",
                                      SpinLandingSfxId = "activity.gate_of_opportunity.spin_landing",
                                      SpinWinSfxId = "activity.gate_of_opportunity.spin_win";
    // The tick that best fills about half of a step.
    static std::string_view PickSpinTickSfx(float interval);

    explicit PrizeMarquee(int32_t cells = 0, MarqueePace pace = {}) : cells(cells), pace(pace) {}

    // With fewer than two cells nothing walks.
    void StartIdleMarquee();
    void BeginSpin();
    // At least one more lap. When it does not spin, it is there at once.
    void StopMarqueeAt(int32_t target);
    void StopMarqueeImmediate(bool resetHighlight);

    // One step at most, however long the frame was. Gives the sound of that step: an empty one at rest.
    std::optional<std::string_view> Advance(float seconds);

    int32_t HighlightIndex() const { return highlightIndex; }  // -1: none
    bool Settled() const { return state != MarqueeState::Spinning; }
    float SpinInterval() const;

private:
    int32_t cells;
    MarqueePace pace;
    MarqueeState state = MarqueeState::Hold;
    int32_t highlightIndex = -1, spinCompleted = 0;
    std::optional<int32_t> spinRemaining;  // none until the landing is planned
    float waited = 0;
};

}  // namespace MainGame
