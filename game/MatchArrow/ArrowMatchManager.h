#pragma once
#include "MatchArrow/ArrowGameService.h"
#include "MiniGames/Scene/RoundClock.h"
#include "ReZazerove/ConfigRegistry.h"
#include "core/Component.h"

namespace MatchArrow {
using namespace MiniGames;

enum class ArrowMatchItemType : int32_t { DeleteLine = 1, HighlightDirectExit, FreezeCountdown };

inline float ShareLeft(float remaining, float duration) {
    return duration <= 0.0001f ? 0 : std::clamp(remaining / duration, 0.0f, 1.0f);
}

struct ArrowMatchItemProgress {
    ArrowMatchItemType ItemType;
    float DurationSeconds = 0, RemainingSeconds = 0;
    bool IsPaused = false;
    float Progress01() const { return ShareLeft(RemainingSeconds, DurationSeconds); }
};

struct ArrowMatchGameProgress {
    int32_t CurrentLife, MaxLife;
    float RemainingTimeSeconds, TotalTimeSeconds;  // added time does not raise the total
    bool IsPaused, IsFailed, IsCompleted, IsCountdownFrozen = false;
    float Progress01() const { return ShareLeft(RemainingTimeSeconds, TotalTimeSeconds); }
};

// Runs a match: board, lives, clock and items. It draws nothing; the screen follows its events, and tells it when the
// opening and the closing have been shown.
//
//     Opening ──▶ Playing ──▶ Completed       the board is made on a worker during the opening
//                   ▲ ▼                       a pause lies over any of them, and a start leads to Opening from all
//                  Failed
class ArrowMatchManager : public Component {
public:
    static constexpr std::string_view ItemKeyEraser = "橡皮擦", ItemKeyCompass = "指南针", ItemKeyFreeze = "冻结";
    static constexpr float WinPresentationFallbackSeconds = 5, ReviveSeconds = 30;

    Event<const BoardRef&, bool> BoardChanged;  // and whether a match begins with it; none while one is being made
    Event<const ArrowMoveResult&> MoveResolved;
    Event<> GameCompleted;
    Event<int32_t> OnHealthChanged, HealthLost;
    Event<const ArrowMatchItemProgress&> ItemStarted, ItemProgressChanged, ItemEnded;
    Event<const ArrowMatchGameProgress&> GameProgressChanged;  // in every frame while the clock runs
    Event<const std::string&> StatusMessageChanged;

    void SetCurrentLevel(int32_t level) { currentLevel = std::max(1, level); }  // for the next start
    void StartMatch();
    void RestartMatch() { StartMatch(); }
    void PauseMatch();
    void ResumeMatch();
    void ReviveByTime();
    void ReviveByLife();
    void ForceWin();

    void RequestCellClick(Cell cell);
    void RequestLineClick(int32_t lineId);
    bool RequestHint();
    void OnItemUsedByKey(const std::string& key);  // one that is refused is given back
    void CancelDeleteLineItem();

    void NotifyOpeningPresentationCompleted();
    void NotifyGameClearPresentationCompleted();
    void CancelPendingWinPresentation();

    int32_t CurrentLevel() const { return currentLevel; }
    const ArrowGameService& Game() const { return gameService; }
    BoardRef CurrentBoard() const { return gameService.CurrentBoard(); }
    std::optional<int32_t> TryGetHintLine() const { return gameService.TryGetHintLine(); }
    const ArrowMatchStartOptions& EffectiveStartOptions() const { return effectiveStartOptions; }
    ArrowMatchGameProgress CurrentGameProgress() const;
    std::string CurrentStatusMessage() const;
    bool TakesInput() const { return phase == Phase::Playing && !IsPaused(); }
    bool IsPaused() const { return clock.IsHeldBy(RoundClock::Pause); }
    bool IsAwaitingOpeningPresentation() const { return phase == Phase::Opening; }
    bool IsDeleteLineToolPending() const { return deleteLineToolPending; }
    bool IsHighlightDirectExitActive() const { return highlight.timer.IsValid(); }

    DESCRIBE(ArrowMatchManager, Component, fallbackStartConfig, levelConfig, currentLevel, ForceWin)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;

private:
    enum class Phase { Idle, Opening, Playing, Failed, Completed };
    enum class FailType { Timeout, OutOfHealth };
    struct TimedItem {
        ArrowMatchItemType type;
        float duration = 0;
        TimerTaskHandle timer;  // none while it is not in use
    };

    void ResolveStartOptions();
    void ApplyLevelConfig();
    void ResetRuntimeState();
    Task BuildBoard();
    void AbandonMatch(const std::string& error);
    void ReturnToStart();

    void OnMoveResolved(const ArrowMoveResult& result);
    void SetLife(int32_t life);
    void FailGame(FailType type, const std::string& reason);
    void EndPlay(Phase end);

    void StartCountdown();
    void SetRemainingTime(float seconds);
    void OnTimeUp();
    void NotifyProgress() { GameProgressChanged(CurrentGameProgress()); }
    void SetStatus(std::string message);

    bool TryUseItem(const std::string& key);
    void StartItem(TimedItem& item, float seconds);
    void EndItem(TimedItem& item);
    void OnItemRanOut(TimedItem& item);
    void SetPaused(bool paused);
    ArrowMatchItemProgress ProgressOf(const TimedItem& item) const;

    ArrowMatchFallbackConfig fallbackStartConfig;
    ConfigLink<ArrowMatchLevelConfigSO> levelConfig;
    int32_t currentLevel = 1;

    ArrowGameService gameService;
    ArrowMatchStartOptions effectiveStartOptions;
    Phase phase = Phase::Idle;
    FailType lastFailType = FailType::Timeout;
    bool deleteLineToolPending = false, nextBoardChangeStartsMatch = false;
    int32_t currentLife = 1;
    float remainingGameDurationSeconds = 0;
    std::string statusMessage;
    TaskHandle building;
    RoundClock clock;
    TimerTaskHandle winPresentationFallbackHandle;
    TimedItem highlight{ArrowMatchItemType::HighlightDirectExit}, addedTime{ArrowMatchItemType::FreezeCountdown};
};

}  // namespace MatchArrow
