#pragma once
#include "MiniGames/Scene/RoundClock.h"
#include "ReZazerove/ConfigRegistry.h"
#include "WaterSort/Rules/GameService.h"
#include "ui/Theme.h"

namespace WaterSort {
using namespace MiniGames;

// Runs the café's rounds: chooses the level, has its board dealt, and keeps the clock. Views, the guide and the session
// know only this.
class WaterSortManager : public Component {
public:
    static constexpr float InitialGameDurationSeconds = 300, ReviveBonusSeconds = 120;

    Event<> Dealing;       // the last round is over, and a worker is making the next board
    Event<> MatchStarted;  // after that board's BoardChanged
    Event<const SharedBoard&> BoardChanged;
    Event<int32_t> SelectionChanged;
    Event<const WaterSortMoveResult&> MoveResolved;
    Event<const std::string&> StatusMessageChanged;
    Event<bool> BringSegmentToTopModeChanged, GameFailedChanged;
    Event<> DeadlockDetected, GameCompleted;
    Event<float> RemainingTimeChanged;

    // ---- The round
    void SetCurrentLevel(int32_t level) { currentLevel = std::max(level, 1); }  // for the next board
    void StartGame();
    void PauseMatch();
    void ResumeMatch();
    void ReviveByTime();
    void OnReturnToStart();
    void ForceWin();  // whatever the board looks like

    // ---- Playing; what comes of it arrives as events
    void ClickBottle(int32_t index) { gameService.ClickBottle(index); }
    void ClearSelection() { gameService.ClearSelection(); }
    void UndoLastMove() { gameService.UndoLastMove(); }
    bool EnterBringSegmentToTopMode() { return gameService.EnterBringSegmentToTopMode(); }
    void CancelBringSegmentToTopMode() { gameService.CancelBringSegmentToTopMode(); }
    void TryBringSegmentToTop(int32_t index, int32_t layer) { gameService.BringSegmentToTop(index, layer); }
    bool AddEmptyBottle(int32_t count) { return gameService.AddEmptyBottle(count); }
    bool AddSingleEmptyBottle() { return gameService.AddSingleEmptyBottle(); }

    // ---- Reading
    int32_t CurrentLevel() const { return currentLevel; }
    SharedBoard CurrentBoard() const { return gameService.CurrentBoard(); }
    int32_t SelectedBottleIndex() const { return gameService.SelectedBottleIndex(); }
    bool CanUndo() const { return gameService.CanUndo(); }
    bool IsBringSegmentToTopMode() const { return gameService.IsBringSegmentToTopMode(); }
    const WaterSortGenerationReport& LastGenerationReport() const { return gameService.LastGenerationReport(); }
    const WaterSortStartOptions& EffectiveStartOptions() const { return effectiveStartOptions; }
    const std::string& CurrentStatusMessage() const { return statusMessage; }
    bool IsInPlay() const { return phase == Phase::Playing; }
    bool IsWon() const { return phase == Phase::Won; }
    bool IsGameFailed() const { return phase == Phase::Failed; }
    bool IsPaused() const { return clock.IsHeldBy(RoundClock::Pause); }
    float RemainingGameDurationSeconds() const { return remainingGameDurationSeconds; }
    Color GetDrinkColor(int32_t drinkId) const;  // white for one that this round does not have

    ConfigLink<WaterSortLevelConfigSO> levelConfig;
    WaterSortFallbackConfig fallbackStartConfig;  // where neither the table nor the scene's parameter speaks

    DESCRIBE(WaterSortManager, Component, fallbackStartConfig, levelConfig, colorPresets, useDebugFixedSeed,
             debugFixedSeed, ForceWin)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnDestroyed() override;

private:
    enum class Phase { Idle, Dealing, Playing, Won, Failed };

    void RelayServiceEvents();
    void ReadSceneParam();
    void ResolveStartOptions();
    void ApplyLevelConfig();
    void UseConfig(const WaterSortLevelConfig& config);
    Task Deal();
    void BeginMatch(GeneratedBoard generated);
    void AbandonMatch(const std::string& error);
    void StartGameCountdown(float seconds);
    void HandleGameCountdownProgress(float seconds);
    void HandleGameCountdownCompleted();
    void HandleMoveResolved(const WaterSortMoveResult& result);
    void HandleBringSegmentToTopModeChanged(bool isOn);
    void HandleGameCompleted();
    void SetStatus(const std::string& message);

    std::vector<Paint> colorPresets;  // for the drinks 1, 2, 3 …
    bool useDebugFixedSeed = false;   // to play a reported board again
    int32_t debugFixedSeed = 20240101;

    WaterSortGameService gameService;
    std::optional<WaterSortParam> cachedSceneParam;
    WaterSortStartOptions effectiveStartOptions;
    std::string statusMessage;
    int32_t currentLevel = 1;
    Phase phase = Phase::Idle;
    float remainingGameDurationSeconds = 0;
    RoundClock clock;
    TaskHandle dealing;
};

}  // namespace WaterSort
