#pragma once
#include "FindNiuniu/FindNiuniuConfig.h"
#include "FindNiuniu/Rules/CowHintSolver.h"
#include "core/Component.h"

namespace FindNiuniu {

enum class GameResult : int32_t { None, Win, Lose };
enum class LoseReason : int32_t { None, NoLife, Timeout, Quit };
DESCRIBE_ENUM(LoseReason, None, NoLife, Timeout, Quit)

// Runs the rounds of the puzzle: time, lives, hints, win and loss. Nothing of it leaves the scene, not even the level.
class FindNiuniuManager : public Component {
public:
    int32_t level = 1;  // of this round, or of the next one

    Event<> GameStarted, BoardRebuilt, StatsChanged, HintTipsCleared;
    Event<int> CellChanged;
    Event<GameResult> Finished;
    Event<const Cells&> HintShown;
    Event<const std::string&, const std::string&> NoticeShown;  // what has happened and, after a hint, why

    std::shared_ptr<const CowBoard> Board() const { return board; }  // none before the first round
    const FindNiuniuRoundConfig& CurrentConfig() const { return config; }
    float TimeLeft() const { return timeLeft; }
    float TimeLimit() const { return config.timeLimit; }
    int32_t LifeLeft() const { return lifeLeft; }
    int32_t HintLeft() const { return hintLeft; }  // cows that may still be shown
    int HintIndex() const { return hintIndex; }    // the last one that was
    bool IsPlaying() const { return isPlaying; }
    GameResult Result() const { return result; }
    LoseReason LastLoseReason() const { return loseReason; }

    // ---- The player's wishes; outside of a round they do nothing
    void RequestToggleCross(int index);
    void RequestSetCross(int index, bool cross);
    void RequestReveal(int index);
    void RequestShowCow();
    void RequestHint();  // free, as often as he likes
    void RequestClearMarks();
    void RequestMarkAll();

    void ClearHintTips();
    void ClearHint() { hintIndex = -1; }
    void PauseCountdown() { countdownPaused = true; }
    void ResumeCountdown() { countdownPaused = countdownPaused && !isPlaying; }
    void SetCurrentLevel(int32_t value) { level = std::max(value, 1); }

    static FindNiuniuRoundConfig BuildRoundConfig(const FindNiuniuLevelData& data, const FindNiuniuGameConfig& global);

    DESCRIBE(FindNiuniuManager, Component, level, hintTipSeconds)

protected:
    void OnFirstFrame() override;
    void OnUpdate() override;

private:
    void OnGameStart();
    Task StartRound();
    const FindNiuniuLevelData* FindLevel();
    void ReturnToStart();
    void WinIfAllAreFound();
    Task ShowWinPanel();
    void Lose(LoseReason reason);
    void ReviveByTime();
    void ReviveByLife();
    void GoOn(const char* failPanel);

    bool TryCarryOut(const CowHintStep& step);
    Cells SetCrosses(Cells cells, bool cross);  // gives those that have changed
    void Notice(std::string_view key);
    void ShowHintTips(const Cells& cells);
    Task HideHintTipsLater();
    std::string CowCoord(int index) const;

    float hintTipSeconds = 2;

    std::shared_ptr<CowBoard> board;
    FindNiuniuRoundConfig config;
    float timeLeft = 0;
    int32_t lifeLeft = 0, hintLeft = 0, lastShownSecond = -1, hintIndex = -1;
    bool isPlaying = false, countdownPaused = false, hintTipsVisible = false;
    GameResult result = GameResult::None;
    LoseReason loseReason = LoseReason::None;
    TaskHandle starting, hidingTips, winning;
};

}  // namespace FindNiuniu
