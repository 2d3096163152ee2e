#pragma once
#include "LianLianKan/BoardView.h"
#include "MiniGames/Scene/RoundClock.h"
#include "ReZazerove/ConfigRegistry.h"

namespace LianLianKan {

// Runs the rounds of the diner: deals a board, takes taps and items, and ends each round exactly once.
class LianLianKanManager : public Component {
public:
    static constexpr std::string_view ItemKeyBomb = "炸弹", ItemKeyTip = "提示", ItemKeyShuffle = "洗牌";
    static LianLianKanManager* Instance();

    Event<> OnGameStarted, OnGameFailed;
    Event<> OnScored;  // a pair has left the board; its link is still to be seen
    Event<std::optional<Coordinate>> SelectionChanged;

    void SetCurrentLevel(int32_t level) { currentLevelNumber = std::max(level, 1); }  // for the next round
    int32_t GetCurrentLevel() const { return currentLevelNumber; }
    void StartGame(int32_t level);
    void RestartCurrentLevel() { StartGame(currentLevelNumber); }
    void Revive();

    const Tiles& Board() const { return tiles; }
    bool IsPlaying() const { return phase == Phase::Playing; }
    bool IsBusy() const { return !IsPlaying() || linking.Running(); }
    std::optional<Coordinate> SelectedCell() const { return selected; }
    std::optional<std::pair<Coordinate, Coordinate>> TryGetHintPair() const;
    LianLianKanCell* TryGetCell(Coordinate at) const { return gameArea->TryGetCell(at); }
    void ClickCell(Coordinate at);

    void PauseLevelTimer() { clock.Hold(RoundClock::Pause); }
    void ResumeLevelTimer() { clock.Release(RoundClock::Pause); }
    float GetCountdownRemainingSeconds() const { return clock.Left(); }
    float GetCountdownProgress01() const { return timeLimit > 0 ? std::min(clock.Left() / timeLimit, 1.0f) : 0; }
    std::string GetCountdownTimeString() const;

    // ---- Items. False, and nothing has changed, when one can do nothing.
    void OnItemUsedByKey(const std::string& key);
    bool UseBomb();
    bool UseTip();
    bool UseShuffle();

    DESCRIBE(LianLianKanManager, Component, levelConfig, skins, defaultSkin, gameArea, reviveBonusSeconds)

protected:
    void OnFirstFrame() override;

private:
    enum class Phase { Waiting, Playing, Failed };
    static constexpr double TipSeconds = 10, StreakSeconds = 3;
    static constexpr int StreakSounds = 5;

    const LianLianKanSkinSO* ResolveSkin(std::string_view skinId = {}) const;
    Tiles GenerateBoard(const Boarder& board, const LianLianKanSkinSO& skin);
    void EndRound();
    void OnReturnToStart();
    void OnTimeUp();
    void GameWin();
    void GameFail();

    void Select(std::optional<Coordinate> at);
    void MatchSuccess(const Path& path);
    Task ShowMatch(Path path);
    void ShuffleBoard();
    Task ShowTip();
    void ClearTipEffects();

    ConfigLink<LianLianKanLevelSO> levelConfig;
    std::vector<ConfigLink<LianLianKanSkinSO>> skins;
    ConfigLink<LianLianKanSkinSO> defaultSkin;
    Ref<BoardView> gameArea;
    float reviveBonusSeconds = 30;

    int32_t currentLevelNumber = 1;
    Phase phase = Phase::Waiting;
    Random random{1};
    Tiles tiles;
    RoundClock clock;
    float timeLimit = 0;
    std::optional<Coordinate> selected;
    std::vector<Coordinate> tip;
    TaskHandle linking, tipping;
    int streak = 0;  // pairs in quick succession: each sounds a step higher
    Tween streakLasts;
};

}  // namespace LianLianKan
