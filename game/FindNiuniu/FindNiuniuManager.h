#pragma once
#include "FindNiuniu/FindNiuniuConfig.h"
#include "FindNiuniu/Rules/CowHintSolver.h"
#include "MiniGames/Scene/Round.h"

namespace FindNiuniu {

enum class GameResult : int32_t { None, Win, Lose };
enum class LoseReason : int32_t { None, NoLife, Timeout, Quit };
DESCRIBE_ENUM(LoseReason, None, NoLife, Timeout, Quit)

// The rounds of the puzzle: cows, lives and hints. Nothing of it leaves the scene, not even the level.
class FindNiuniuManager : public Round {
public:
    Event<> BoardRebuilt, StatsChanged, HintTipsCleared;
    Event<> GameStarted;  // right before the board is; nothing in the game listens
    Event<int> CellChanged;
    Event<GameResult> Finished;
    Event<const Cells&> HintShown;
    Event<const std::string&> NoticeShown;

    std::shared_ptr<const CowBoard> Board() const { return board; }  // none before the first round
    const FindNiuniuRoundConfig& CurrentConfig() const { return config; }
    float TimeLeft() const { return clock.Left(); }
    float TimeLimit() const { return config.timeLimit; }
    int32_t LifeLeft() const { return lifeLeft; }
    int32_t HintLeft() const { return hintLeft; }  // cows that may still be shown
    int HintIndex() const { return hintIndex; }    // the last one that was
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
    void PauseCountdown() { Pause(); }
    void ResumeCountdown() { Resume(); }

    static FindNiuniuRoundConfig BuildRoundConfig(const FindNiuniuLevelData& data, const FindNiuniuGameConfig& global);

    DESCRIBE(FindNiuniuManager, Round, level, hintTipSeconds)

protected:
    void OnFirstFrame() override;
    Task Load() override;
    void Clear() override;
    void GoOn() override;

private:
    const FindNiuniuLevelData& FindLevel();
    void OnTick(float left);
    void WinIfAllAreFound();
    void Lose(LoseReason reason);

    bool TryCarryOut(const CowHintStep& step);
    Cells SetCrosses(Cells cells, bool cross);  // gives those that have changed
    void Notice(std::string_view key);
    void ShowHintTips(const Cells& cells);
    Task HideHintTipsLater();
    std::string CowCoord(int index) const;

    float hintTipSeconds = 2;

    std::shared_ptr<CowBoard> board;
    FindNiuniuRoundConfig config;
    int32_t lifeLeft = 0, hintLeft = 0, lastShownSecond = -1, hintIndex = -1;
    bool hintTipsVisible = false;
    GameResult result = GameResult::None;
    LoseReason loseReason = LoseReason::None;
    TaskHandle hidingTips;
};

}  // namespace FindNiuniu
