#pragma once
#include "MiniGames/Scene/Round.h"
#include "ReZazerove/ConfigRegistry.h"
#include "WaterSort/Rules/GameService.h"
#include "ui/Theme.h"

namespace WaterSort {
using namespace MiniGames;

// The rounds of the café: chooses the level, and has its board dealt by a worker. Views and the guide know only this.
class WaterSortManager : public Round {
public:
    static constexpr float InitialGameDurationSeconds = 300, ReviveBonusSeconds = 120;

    Event<> Dealing;  // the last round is over, and a worker is making the next board
    Event<const SharedBoard&> BoardChanged;
    Event<int32_t> SelectionChanged;
    Event<const WaterSortMoveResult&> MoveResolved;
    Event<const std::string&> StatusMessageChanged;
    Event<bool> BringSegmentToTopModeChanged, GameFailedChanged;
    Event<> DeadlockDetected, GameCompleted;
    Event<float> RemainingTimeChanged;

    // ---- The round
    void StartGame() { Begin(); }
    void PauseMatch() { Pause(); }
    void ResumeMatch() { Resume(); }
    void ReviveByTime() { Revive(Loss::Time); }
    void OnReturnToStart() { ReturnToStart(); }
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
    SharedBoard CurrentBoard() const { return gameService.CurrentBoard(); }
    int32_t SelectedBottleIndex() const { return gameService.SelectedBottleIndex(); }
    bool CanUndo() const { return gameService.CanUndo(); }
    bool IsBringSegmentToTopMode() const { return gameService.IsBringSegmentToTopMode(); }
    bool IsItemAimed() const override { return IsBringSegmentToTopMode(); }
    const WaterSortGenerationReport& LastGenerationReport() const { return gameService.LastGenerationReport(); }
    const WaterSortStartOptions& EffectiveStartOptions() const { return effectiveStartOptions; }
    const std::string& CurrentStatusMessage() const { return statusMessage; }
    bool IsGameFailed() const { return CurrentPhase() == Phase::Lost; }
    bool IsPaused() const { return IsHeld(); }
    float RemainingGameDurationSeconds() const { return clock.Left(); }
    Color GetDrinkColor(int32_t drinkId) const;  // white for one that this round does not have

    ConfigLink<WaterSortLevelConfigSO> levelConfig;
    WaterSortFallbackConfig fallbackStartConfig;  // where neither the table nor the scene's parameter speaks

    DESCRIBE(WaterSortManager, Round, fallbackStartConfig, levelConfig, colorPresets, useDebugFixedSeed, debugFixedSeed,
             ForceWin)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnDestroyed() override;
    Task Load() override;
    void GoOn() override;

private:
    using Self = WaterSortManager;

    void RelayServiceEvents();
    void ReadSceneParam();
    void ResolveStartOptions();
    void ApplyLevelConfig();
    void UseConfig(const WaterSortLevelConfig& config);
    void BeginMatch(GeneratedBoard generated);
    void HandleGameCountdownCompleted();
    void OnRoundChanged();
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
    bool wasHeld = false;
};

}  // namespace WaterSort
