/*
 * Ties the library's round to its surroundings: the session for the venue, a guiding hand, the
 * panel of the round and the shelf of faces. Guide and panel subscribe to the manager's events and
 * ask it for its present state. The guide also polls in OnUpdate, since its two subscriptions tell
 * it nothing of a newly chosen card. The panel holds the countdown while it is paused and lets it
 * go on when it is entered or resumed.
 */
#include "MainGame/Tips/Tips.h"
#include "MatchPairs/MatchPairsManager.h"
#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Panels/Countdown.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "MiniGames/Session/SessionController.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/formats/Format.h"
#include "motion/NodeTweens.h"
#include "ui/widgets/Bars.h"

// What stands around the cards in the library. Only its scene and screens name these classes.
namespace MatchPairs {

class LibrarySessionController : public SessionController<MatchPairsManager> {
public:
    LibrarySessionController() : SessionController({.venue = "图书馆"}) {}
    DESCRIBE(LibrarySessionController, MiniGameSessionController)
};

// Asks for any card, and then gives away where its partner lies.
class LibraryLevelGuide : public LevelGuide {
public:
    // The scripted tests wait for this very id, so both have to change together.
    static constexpr const char* BOARD_ANCHOR_ID = "library_board";
    DESCRIBE(LibraryLevelGuide, LevelGuide, hintKeyPhase0, hintKeyPhase1)

protected:
    void OnCreated() override {
        manager = FindManager<MatchPairsManager>();
        if (!manager) return;
        manager->OnGameStart.Add({this, [this] { BeginRound(manager->CurrentLevel()); }});
        manager->OnPairMatched.Add({this, [this] { CountStep(); }});
    }

    // A partner that is still turning back can be pointed at a moment later.
    void OnUpdate() override {
        if (!WantsHints() || !manager->TakesTaps()) return;
        const Ref<MatchCard> first = manager->FirstSelectedCard();
        // The exchange stands first so that lastFirstCard is renewed whenever this line runs. The
        // hint is worked out again when the choice has changed, or for as long as no hand shows.
        if (std::exchange(lastFirstCard, first) != first || !MiniGameGuide::IsShowing()) Reevaluate();
    }

    // With nothing chosen the hand points at the whole board, else at a selectable card of the
    // same cardID. The chosen card is no candidate itself, because the manager made it
    // unselectable when it was tapped. If its twin has index 9, the anchor is "library_card_9".
    void Evaluate() override {
        if (!manager->TakesTaps()) return Hide();
        const MatchCard* first = manager->FirstSelectedCard();
        if (!first) return PointAt(manager->CardParent(), BOARD_ANCHOR_ID, hintKeyPhase0);
        for (MatchCard* card : manager->GetSelectableCards())
            if (card->cardID == first->cardID)
                return PointAt(card->node, "library_card_" + std::to_string(card->index), hintKeyPhase1);
        // The partner cannot be tapped just now, for instance while it changes places. With the
        // hand hidden, OnUpdate keeps asking until it can.
        Hide();
    }

private:
    std::string hintKeyPhase0, hintKeyPhase1;
    Ref<MatchPairsManager> manager;
    Ref<MatchCard> lastFirstCard;
};

class GamePanel : public MiniGamePanelBase {
public:
    DESCRIBE(GamePanel, MiniGamePanelBase, manager, txt_score, countdownView, progressBar)

protected:
    // The scene has to supply the manager: it is used from here on without a test.
    void OnStart() override {
        if (!itemButtons) Log::Warning("Library.GamePanel: itemButtons 未拖入，道具点击不会生效。");
        manager->OnGameStart.Add({this, [this] { MiniGameLevelState::SetCurrentLevel(manager->CurrentLevel()); }});
        manager->OnScoreChanged.Add({this, &GamePanel::OnScoreChanged});
        manager->OnTimeChanged.Add({this, &GamePanel::OnTimeChanged});
        manager->OnExtraCardPenalty.Add({this, &GamePanel::HandleExtraCardPenalty});
    }
    void OnEnter() override {
        manager->ResumeCountdown();
        OnScoreChanged(manager->CurrentRoundedScore());
        OnTimeChanged(manager->TimeLeft());
    }
    void OnPauseRequested() override { EventCenter::Trigger(MyEventType::GamePause); }
    void OnPause() override {
        MiniGamePanelBase::OnPause();
        manager->PauseCountdown();
    }
    void OnResume() override {
        MiniGamePanelBase::OnResume();
        manager->ResumeCountdown();
    }

private:
    void OnScoreChanged(int32_t score) {
        txt_score->SetText(std::to_string(score));
        // Two scores in quick succession would otherwise leave two tweens pulling at the same
        // scale.
        Tweens::Current().Kill(txt_score->node);
        // A positive score jumps to 1.35 and shrinks back within a quarter of a second. At 0 or
        // below, such as -40 after a lost round, the label starts at 1 and so does not move.
        txt_score->node.SetScale(score > 0 ? 1.35f : 1.0f);
        ScaleTo(txt_score->node, 1, 0.25f);
    }

    void OnTimeChanged(float remainingTime) {
        countdownView->SetRemainingSeconds(remainingTime);
        if (manager->IsGameOver()) countdownView->ResetStyle();  // this zero is no alarm
        // With 70 seconds left of 60 the quotient would be 1.17, so it is cut to a full bar.
        progressBar->SetValue(manager->TimeLimit() > 0 ? std::min(remainingTime / manager->TimeLimit(), 1.0f) : 0);
    }

    void HandleExtraCardPenalty(float seconds) {
        constexpr float BelowTop = 340;
        PlaySound("miss");
        // The height is reckoned from the panel's middle: one 1920 high puts the tip at 960 - 340
        // = 620.
        FloatingTip::Show(Format("-{0:0.#}s", seconds), glm::vec2(0, node.Size().y / 2 - BelowTop));
    }

    Ref<MatchPairsManager> manager;
    Ref<Label> txt_score;
    Ref<MiniGameCountdownView> countdownView;
    Ref<ProgressBar> progressBar;
};

class CollectionPanel : public CollectionPanelBase {
public:
    DESCRIBE(CollectionPanel, CollectionPanelBase, cardPackage)

protected:
    std::vector<Entry> Entries() const override {
        std::vector<Entry> shelf;
        if (const auto package = cardPackage.Get())
            for (const CardSkinInfo& face : package->cardSkins)
                shelf.push_back({face.cardSprite, face.name, face.level});
        return shelf;
    }

private:
    ConfigLink<CardSkinPackageSO> cardPackage;
};

REGISTER(LibrarySessionController, LibraryLevelGuide, GamePanel, CollectionPanel)

}  // namespace MatchPairs
