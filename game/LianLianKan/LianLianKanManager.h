/*
 * Holds a round's state and the calls that the scene, the panels and the tests use on it. `tiles`
 * says what lies on the board and gameArea draws it, while Round supplies the level and the clock.
 * A pair can leave by ClickCell or UseBomb, and OnScored and SelectionChanged tell the listeners.
 */
#pragma once
#include "LianLianKan/View/BoardView.h"
#include "MiniGames/Scene/Round.h"
#include "ReZazerove/ConfigRegistry.h"

namespace LianLianKan {

// The rounds of the diner: deals a board, and takes taps and items.
class LianLianKanManager : public Round {
public:
    // Compared with the key of the item signal, letter for letter; another key does nothing but
    // warn.
    static constexpr std::string_view ItemKeyBomb = "炸弹", ItemKeyTip = "提示", ItemKeyShuffle = "洗牌";
    static LianLianKanManager* Instance();

    Event<> OnGameFailed;
    Event<> OnScored;  // a pair has left the board; its link is still to be seen
    // Carries the new choice, or nothing when it is let go.
    Event<std::optional<Coordinate>> SelectionChanged;

    int32_t GetCurrentLevel() const { return CurrentLevel(); }
    void StartGame(int32_t value) { SetCurrentLevel(value), Begin(); }
    void RestartCurrentLevel() { Begin(); }
    void Revive() { Round::Revive(Loss::Time); }

    const Tiles& Board() const { return tiles; }
    // A link that is still shown shuts the board to taps and items alike.
    bool TakesTaps() const override { return Round::TakesTaps() && !linking.Running(); }
    std::optional<Coordinate> SelectedCell() const { return selected; }
    std::optional<std::pair<Coordinate, Coordinate>> TryGetHintPair() const;
    LianLianKanCell* TryGetCell(Coordinate at) const { return gameArea->TryGetCell(at); }
    void ClickCell(Coordinate at);

    void PauseLevelTimer() { Pause(); }
    void ResumeLevelTimer() { Resume(); }
    float GetCountdownRemainingSeconds() const { return clock.Left(); }
    // Capped, since a revival may add more than the level's whole time: 30 seconds on a limit of
    // 20 still show a full bar. Before the first load the limit is 0, and so is the share.
    float GetCountdownProgress01() const { return timeLimit > 0 ? std::min(clock.Left() / timeLimit, 1.0f) : 0; }

    // ---- Items. False, and nothing has changed, when one can do nothing.
    void OnItemUsedByKey(const std::string& key);
    bool UseBomb();
    bool UseTip();
    bool UseShuffle();

    // ---- Without a caller in the game
    std::string GetCountdownTimeString() const;

    DESCRIBE(LianLianKanManager, Round, levelConfig, skins, defaultSkin, gameArea, reviveBonusSeconds)

protected:
    void OnFirstFrame() override;
    Task Load() override;
    void Clear() override;
    void GoOn() override;

private:
    static constexpr double TipSeconds = 10;

    const LianLianKanSkinSO* ResolveSkin(std::string_view skinId = {}) const;
    Tiles GenerateBoard(const Boarder& board, const LianLianKanSkinSO& skin);
    void OnTimeUp();
    void GameWin();
    Task ShowLastMatch();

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

    // Seeded anew by each Load that finds its skin and board.
    Random random{1};
    Tiles tiles;
    float timeLimit = 0;
    std::optional<Coordinate> selected;
    // The two hinted tiles, or empty.
    std::vector<Coordinate> tip;
    // A running `linking` stops taps; a running `tipping` does not.
    TaskHandle linking, tipping;
};

}  // namespace LianLianKan
