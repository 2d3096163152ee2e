#pragma once
#include <optional>

#include "MatchPairs/View/MatchCard.h"
#include "MiniGames/Scene/BoardFrame.h"
#include "MiniGames/Scene/Round.h"
#include "ReZazerove/ConfigRegistry.h"

namespace MatchPairs {

// The rounds of the library: deals, checks every two cards that are turned, and keeps score and time. Several checks
// may be under way at once; each takes its cards out of the slot in the frame of the tap.
class MatchPairsManager : public Round {
public:
    static constexpr std::string_view ItemKeyAlarm = "闹钟", ItemKeyMagnifier = "放大镜";

    Event<> OnGameStart;
    Event<> OnPairMatched;  // as its second card is chosen
    Event<int32_t> OnScoreChanged;
    Event<float> OnTimeChanged, OnExtraCardPenalty;  // seconds left; seconds taken

    int32_t seed = -1;         // below 0: another one for each round
    float switchInterval = 0;  // seconds between two cards changing places; only above 1

    void RestartGame() { Begin(); }
    void Revive() { Round::Revive(Loss::Time); }

    bool IsGameOver() const { return !IsPlaying() && CurrentPhase() != Phase::Intro; }
    bool TakesTaps() const override { return Round::TakesTaps() && !isChecking; }
    const BoardConfigSO* ActiveBoard() const { return entry ? entry : board.Get().get(); }
    int32_t TotalPairCount() const { return ActiveBoard() ? ActiveBoard()->CardCount() / 2 : 0; }
    int32_t UnmatchedCardCount() const { return unmatchedCardCount; }
    int32_t CurrentRoundedScore() const { return static_cast<int32_t>(std::nearbyint(currentScore)); }
    Node& CardParent() const { return *cardParent; }
    MatchCard* FirstSelectedCard() const { return firstSelectedCard.Get(); }
    std::vector<MatchCard*> GetSelectableCards() const;  // in the order in which they lie

    float TimeLimit() const { return timeLimit; }
    float TimeLeft() const { return clock.Left(); }
    bool IsFreezeActive() const { return clock.IsHeldBy(RoundClock::Freeze); }
    void PauseCountdown() { Pause(); }
    void ResumeCountdown() { Resume(); }

    // ---- Items. False, and nothing has changed, while no round runs.
    void OnItemUsedByKey(const std::string& key);
    bool AddCountdownTime(float addTime);
    bool FreezeCountdown(float seconds);
    bool SeeEveryCardItem(float duration);

    // ---- Without a caller in the game
    void ResetGame() { Clear(); }
    void ForceWin();
    MatchCard* GetCardByIndex(int32_t index) const;

    DESCRIBE(MatchPairsManager, Round, gamePlace, boardFrame, cardParent, cardPrefab, cardPackage, cardBackPackage,
             cardBackInfo, board, levelConfig, level, timeLimit, fallbackReviveAddTime, seed, cardFadeInDuration,
             cardFlipDuration, allowContinuousFlip, switchInterval, visibleCardLimit, extraCardPenaltySeconds,
             cardMoveDuration, csDuration, csStrength, csVibrato, csRandomness)

protected:
    void OnFirstFrame() override;
    void OnUpdate() override;
    Task Load() override;
    Task Intro() override;
    void Clear() override;
    void GoOn() override;

    virtual void OnMatchSuccess(MatchCard&, MatchCard&) { OnPairMatched(); }
    virtual void OnMatchFail(MatchCard&, MatchCard&) {}
    virtual Tween InitBoardAnimation();

private:
    using Card = Ref<MatchCard>;

    void TakeLevel();
    void StopPlay();
    void UpdateTaps() { gamePlace->takesHits = TakesTaps(); }
    void AddScore(float points);
    void OnTimeUp();
    Task ShowLastPair();

    void OnSelectObject(const Card& card);
    Task Check(Card first, Card second);
    void OnCardRevealed(const Card& card);
    Task Swap();
    Task Thaw(float seconds);

    Ref<CanvasGroup> gamePlace;
    Ref<BoardFrame> boardFrame;
    Ref<Node> cardParent;
    TemplateRef cardPrefab;
    ConfigLink<CardSkinPackageSO> cardPackage;
    ConfigLink<CardBackInfoSO> cardBackPackage;
    CardBackInfo cardBackInfo;
    ConfigLink<BoardConfigSO> board;  // for a level that the table lacks
    ConfigLink<LibraryLevelConfigSO> levelConfig;
    float timeLimit = 120, fallbackReviveAddTime = 30, cardFadeInDuration = 0.5f, cardFlipDuration = 0.5f;
    bool allowContinuousFlip = true;  // off: no taps while two cards are checked
    int32_t visibleCardLimit = 2;
    float extraCardPenaltySeconds = 1, cardMoveDuration = 0.5f;
    float csDuration = 0.2f, csStrength = 0.1f, csRandomness = 90;  // how two cards shake that are no pair
    int32_t csVibrato = 3;

    const LibraryLevelRange* entry = nullptr;
    Random rand{1};
    std::optional<MyObjectPool<MatchCard>> cardPool;
    std::vector<Card> activeCards;  // in the order in which they lie, also those that are gone
    Card firstSelectedCard;
    int32_t unmatchedCardCount = 0;
    float currentScore = 0, switchTimer = 0;
    bool isChecking = false;
    TaskHandle checking, freeze;  // the latest check
    Tween intro;
};

}  // namespace MatchPairs
