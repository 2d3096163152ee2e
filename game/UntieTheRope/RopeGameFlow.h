#pragma once
#include "UntieTheRope/RopeGameBootstrap.h"

namespace UntieTheRope {

enum class RopeGameState : int32_t { Loading, Playing, Paused, Win, Fail };

// The rules of a round: all ropes must be off the board before the time is up. Ropes can be touched only in `Playing`.
//
//     start → Loading → Playing ⇄ Paused
//                       Playing → Win, or → Fail → (revive) Playing
class RopeGameFlow : public Component {
public:
    static constexpr int MinLevel = 1, MaxLevel = 100;
    static constexpr float ConfirmWindow = 0.5f;  // seconds for which the board must be clear
    static constexpr const char* GamePanelKey = "UntieTheRopeGamePanel";
    static RopeGameFlow* Instance();

    // ---- The level of the next start
    static int ClampLevel(int raw) { return std::clamp(raw, MinLevel, MaxLevel); }
    int CurrentLevel() const { return level; }
    void SetCurrentLevel(int value) { level = ClampLevel(value); }
    bool TryGoNextLevel() { return level < MaxLevel && ++level; }

    // ---- The round
    void StartGame();  // from any state, unless a level is on its way
    void PauseGame();  // a level that is on its way arrives paused
    void ResumeGame();
    void ReviveFromFail();
    void EndRound();  // nothing runs or loads any more, until the next start

    RopeGameState CurrentState() const { return state; }
    Event<RopeGameState, RopeGameState> StateChanged;  // the new one first
    float RemainingSeconds() const { return remainingSeconds; }
    bool LastRunWon() const { return state == RopeGameState::Win; }
    const std::string& LastLevelError() const { return lastLevelError; }
    RopeGameBootstrap* Host() const { return bootstrap.Get(); }
    RopeWorld* World() const { return bootstrap ? bootstrap->World() : nullptr; }

    DESCRIBE(RopeGameFlow, Component, bootstrap, countdownSeconds, reviveBonusSeconds)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnUpdate() override;
    void OnDestroyed() override;

private:
    Task Load();
    void GiveUp(std::string error);
    void OnLevelReady(RopeWorld& world);
    void OnPointerFeedback();
    void OnRevive();
    void OnReturnStart();
    void SetState(RopeGameState next);
    void SetWorldInteraction(bool enabled);

    Ref<RopeGameBootstrap> bootstrap;
    int countdownSeconds = 180, reviveBonusSeconds = 30;

    int level = MinLevel;
    RopeGameState state = RopeGameState::Loading;
    float remainingSeconds = 0, winTimer = 0;
    bool pauseWanted = false;
    TaskHandle loading;
    std::string lastLevelError;
};

}  // namespace UntieTheRope
