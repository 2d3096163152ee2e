#pragma once
#include "MiniGames/Scene/Round.h"
#include "UntieTheRope/RopeGameBootstrap.h"

namespace UntieTheRope {

enum class RopeGameState : int32_t { Loading, Playing, Paused, Win, Fail };

// The rounds of the corner store: all ropes must be off the board before the time is up. They can be touched only in
// `Playing`.
class RopeGameFlow : public MiniGames::Round {
public:
    static constexpr int MinLevel = 1, MaxLevel = 100;
    static constexpr float ConfirmWindow = 0.5f;  // seconds for which the board must be clear
    static RopeGameFlow* Instance();

    // ---- The level of the next start
    static int ClampLevel(int raw) { return std::clamp(raw, MinLevel, MaxLevel); }
    void SetCurrentLevel(int32_t value) override { level = ClampLevel(value); }

    // ---- The round
    void StartGame() { Begin(); }
    void PauseGame() { Pause(); }
    void ResumeGame() { Resume(); }
    void ReviveFromFail() { Revive(Loss::Time); }

    RopeGameState CurrentState() const;
    Event<RopeGameState, RopeGameState> StateChanged;  // the new one first
    float RemainingSeconds() const { return clock.Left(); }
    const std::string& LastLevelError() const { return lastLevelError; }
    RopeGameBootstrap* Host() const { return bootstrap.Get(); }
    RopeWorld* World() const { return bootstrap ? bootstrap->World() : nullptr; }

    // ---- Without a caller in the game
    bool TryGoNextLevel() { return level < MaxLevel && ++level; }
    bool LastRunWon() const { return CurrentPhase() == Phase::Won; }

    DESCRIBE(RopeGameFlow, Round, bootstrap, countdownSeconds, reviveBonusSeconds)

protected:
    void OnCreated() override;
    void OnUpdate() override;
    void OnDestroyed() override;
    Task Load() override;
    void Clear() override;
    void GoOn() override;

private:
    [[noreturn]] void GiveUp(std::string error, const std::string& line);
    void OnLevelReady(RopeWorld& world);
    void OnPointerFeedback();
    void OnRoundChanged();
    void SetWorldInteraction(bool enabled);

    Ref<RopeGameBootstrap> bootstrap;
    int countdownSeconds = 180, reviveBonusSeconds = 30;

    RopeGameState lastState = RopeGameState::Loading;
    float winTimer = 0;
    bool isLevelReady = false;
    std::string lastLevelError;
};

}  // namespace UntieTheRope
