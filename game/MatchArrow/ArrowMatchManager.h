#pragma once
#include "MatchArrow/Rules/ArrowGameService.h"
#include "MiniGames/Scene/Round.h"
#include "ReZazerove/ConfigRegistry.h"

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

// The rounds of the mall: board, lives, clock and items. It draws nothing; the screen follows its events, and tells it
// when the opening and the closing have been shown. The board is made on a worker.
class ArrowMatchManager : public Round {
public:
    static constexpr std::string_view ItemKeyEraser = "橡皮擦", ItemKeyCompass = "指南针", ItemKeyFreeze = "冻结";
    static constexpr float WinPresentationFallbackSeconds = 5, ReviveSeconds = 30;

    Event<const BoardRef&, bool> BoardChanged;  // and whether a match begins with it; none while one is being made
    Event<const ArrowMoveResult&> MoveResolved;
    Event<> GameCompleted;
    Event<int32_t> OnHealthChanged, HealthLost;
    Event<const ArrowMatchItemProgress&> ItemStarted, ItemEnded;
    Event<const ArrowMatchItemProgress&> ItemProgressChanged;  // in every frame of an item; nothing in the game listens
    Event<const ArrowMatchGameProgress&> GameProgressChanged;  // in every frame while the clock runs
    Event<const std::string&> StatusMessageChanged;

    void StartMatch() { Begin(); }
    void RestartMatch() { Begin(); }
    void PauseMatch() { Pause(); }
    void ResumeMatch() { Resume(); }
    void ReviveByTime() { Revive(Loss::Time); }
    void ReviveByLife() { Revive(Loss::Lives); }
    void ForceWin();

    void RequestCellClick(Cell cell);
    void RequestLineClick(int32_t lineId);
    bool RequestHint();
    void OnItemUsedByKey(const std::string& key);  // one that is refused is given back
    void CancelDeleteLineItem();

    void NotifyOpeningPresentationCompleted() { isOpeningShown = true; }
    void NotifyGameClearPresentationCompleted() { isClosingShown = true; }

    const ArrowGameService& Game() const { return gameService; }
    BoardRef CurrentBoard() const { return gameService.CurrentBoard(); }
    std::optional<int32_t> TryGetHintLine() const { return gameService.TryGetHintLine(); }
    const ArrowMatchStartOptions& EffectiveStartOptions() const { return effectiveStartOptions; }
    ArrowMatchGameProgress CurrentGameProgress() const;
    std::string CurrentStatusMessage() const;
    bool IsPaused() const { return IsHeld(); }
    bool IsAwaitingOpeningPresentation() const { return CurrentPhase() == Phase::Intro; }
    bool IsDeleteLineToolPending() const { return deleteLineToolPending; }
    bool IsItemAimed() const override { return deleteLineToolPending; }
    bool IsHighlightDirectExitActive() const { return highlight.timer.IsValid(); }

    DESCRIBE(ArrowMatchManager, Round, fallbackStartConfig, levelConfig, level, ForceWin)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    Task Load() override;
    Task Intro() override;
    void Clear() override;
    void GoOn() override;

private:
    struct TimedItem {
        ArrowMatchItemType type;
        float duration = 0;
        TimerTaskHandle timer;  // none while it is not in use
    };

    void ResolveStartOptions();
    void ApplyLevelConfig();
    void ResetRuntimeState();
    void OnRoundChanged();

    void OnMoveResolved(const ArrowMoveResult& result);
    void SetLife(int32_t life);
    void FailGame(Loss type, const std::string& reason);
    Task ShowClosing();

    void NotifyProgress() { GameProgressChanged(CurrentGameProgress()); }
    void SetStatus(std::string message);

    bool TryUseItem(const std::string& key);
    void StartItem(TimedItem& item, float seconds);
    void EndItem(TimedItem& item);
    void EndItems();
    void OnItemRanOut(TimedItem& item);
    ArrowMatchItemProgress ProgressOf(const TimedItem& item) const;

    ArrowMatchFallbackConfig fallbackStartConfig;
    ConfigLink<ArrowMatchLevelConfigSO> levelConfig;

    ArrowGameService gameService;
    ArrowMatchStartOptions effectiveStartOptions;
    bool deleteLineToolPending = false, nextBoardChangeStartsMatch = false, wasHeld = false;
    bool isOpeningShown = false, isClosingShown = false;
    int32_t currentLife = 1;
    std::string statusMessage;
    TimedItem highlight{ArrowMatchItemType::HighlightDirectExit}, addedTime{ArrowMatchItemType::FreezeCountdown};
};

}  // namespace MatchArrow
