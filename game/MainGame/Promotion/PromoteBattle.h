#pragma once
#include <cstdint>
#include <limits>

#include "MainGame/MainGame.h"
#include "core/reflection/Reflect.h"

namespace engine {
class Random;
}

namespace MainGame {

// Four phases, each of taps, a hold and a release.
enum class BattleState : int32_t {
    Click1,
    Charge1,
    Release1,
    Click2,
    Charge2,
    Release2,
    Click3,
    Charge3,
    Release3,
    Click4,
    Charge4,
    Release4,
};

constexpr bool IsClickState(BattleState state) {
    return static_cast<int>(state) % 3 == 0;
}
constexpr bool IsChargeState(BattleState state) {
    return static_cast<int>(state) % 3 == 1;
}
constexpr bool IsReleaseState(BattleState state) {
    return static_cast<int>(state) % 3 == 2;
}
constexpr int PhaseOf(BattleState state) {  // 1 to 4
    return static_cast<int>(state) / 3 + 1;
}
constexpr BattleState NextState(BattleState state) {
    return state == BattleState::Release4 ? state : static_cast<BattleState>(static_cast<int>(state) + 1);
}

// Times are seconds, levels shares of the bar.
struct BattleTuning {
    int phase1ClickCount = 10, phase2ClickCount = 10, phase3ClickCount = 10, phase4ClickCount = 10;
    float phase1TargetProgress = 0.2f, phase2TargetProgress = 0.5f, phase3TargetProgress = 0.8f,
          phase4TargetProgress = 1;
    float clickComboInterval = 1;  // a longer pause drains the bar
    float clickComboDrainSpeed = 0.2f;
    float longPressDuration = 1.5f;
    float longPressVibrateThreshold = 0.15f, vibrationMinInterval = 0.35f;

    int ClickCountOfPhase(int phase) const;
    float TargetProgressOfPhase(int phase) const;
    float ClickBaseProgressOfPhase(int phase) const { return phase < 2 ? 0 : TargetProgressOfPhase(phase - 1); }

    DESCRIBE(BattleTuning, Record, phase1ClickCount, phase2ClickCount, phase3ClickCount, phase4ClickCount,
             phase1TargetProgress, phase2TargetProgress, phase3TargetProgress, phase4TargetProgress, clickComboInterval,
             clickComboDrainSpeed, longPressDuration, longPressVibrateThreshold, vibrationMinInterval)
};

// The ritual before a promotion. It cannot be lost: a pause drains the bar to the start of its phase, a hold that is
// broken off starts over, and nothing leads back to an earlier state. Whether it was of use, the server says.
class PromoteBattle {
public:
    explicit PromoteBattle(const BattleTuning& tuning = {}) : tuning(tuning) {}

    BattleState State() const { return currentState; }
    bool Started() const { return battleStarted; }  // by the first tap
    float Progress() const { return progress; }
    bool Pressing() const { return moment == Moment::Pressing; }
    float HeldSeconds() const { return pressAccumulate; }
    float Charge() const;                                           // of the hold gauge, 0 to 1
    bool Releasing() const { return moment == Moment::Releasing; }  // from the click that releases until FinishRelease
    const BattleTuning& Tuning() const { return tuning; }

    // A click ends a press over the button, however long that lasted: lifting after a full charge is one.
    enum class ClickResult { Ignored, Counted, Released };
    ClickResult Click(double now);
    bool Press();  // whether a hold begins
    void Lift();   // or the finger has left the button

    enum class Vibration { None, Short, Long };
    struct Frame {
        bool beganToDrain = false;
        Vibration vibration = Vibration::None;
    };
    Frame Advance(double now, float seconds);

    // The skill has played: on to the next phase. After the last one nothing follows.
    void FinishRelease();

private:
    // Within a state: the bar drains in a phase of taps, the finger is down in a hold, and the skill plays in a
    // release.
    enum class Moment { Resting, Draining, Pressing, Releasing };

    void EnterState(BattleState next);
    void RegisterClick(double now);
    bool UpdateClickCombo(double now, float seconds);
    Vibration UpdateLongPress(double now, float seconds);
    bool TryVibrate(double now);

    BattleTuning tuning;
    BattleState currentState = BattleState::Click1;
    float progress = 0, pressAccumulate = 0;
    int clickCount = 0;
    double lastClickTime = 0, lastVibrationTime = -std::numeric_limits<double>::infinity();
    Moment moment = Moment::Resting;
    bool battleStarted = false;
};

// Any of `count` skills but the last one; -1 when there are none.
int PickRandomEffectIndex(int count, int lastEffectIndex, Random& random);

}  // namespace MainGame
