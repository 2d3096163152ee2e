#include "MatchPairs/MatchPairsManager.h"
#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Session/SessionController.h"
#include "core/Changes.h"

// How a round of the library is paid for, and the hand of its first level. Only its scene names these classes.
namespace MatchPairs {

class LibrarySessionController : public MiniGameSessionController {
public:
    LibrarySessionController() : MiniGameSessionController({.venue = "图书馆"}) {}
    DESCRIBE(LibrarySessionController, MiniGameSessionController)
};

// Asks for any card, and then gives away where its partner lies.
class LibraryLevelGuide : public LevelGuide {
public:
    static constexpr const char* BOARD_ANCHOR_ID = "library_board";
    DESCRIBE(LibraryLevelGuide, LevelGuide, hintKeyPhase0, hintKeyPhase1)

protected:
    void OnCreated() override {
        manager = FindManager<MatchPairsManager>();
        if (!manager) return;
        manager->OnPairMatched.Add({this, [this] { CountStep(); }});
    }

    // A partner that is still turning back can be pointed at a moment later, and so can any card while two others that
    // are no pair lie open: its partner, turned as quickly, would cost time.
    void OnUpdate() override {
        LevelGuide::OnUpdate();
        if (!WantsHints() || !manager->TakesTaps()) return;
        const Ref<MatchCard> first = manager->FirstSelectedCard();
        if (Changes(lastFirstCard, first) || !MiniGameGuide::IsShowing()) Reevaluate();
    }

    void Evaluate() override {
        const MatchCard* first = manager->FirstSelectedCard();
        const std::vector<MatchCard*> cards = manager->GetSelectableCards();
        if (!first && std::ssize(cards) < manager->UnmatchedCardCount()) return Hide();
        if (!first && !cards.empty()) return PointAt(cards.front()->node, {}, BOARD_ANCHOR_ID, hintKeyPhase0);
        for (MatchCard* card : cards)
            if (first && card->cardID == first->cardID)
                return PointAt(card->node, {}, "library_card_" + std::to_string(card->index), hintKeyPhase1);
        Hide();
    }

private:
    std::string hintKeyPhase0, hintKeyPhase1;
    Ref<MatchPairsManager> manager;
    Ref<MatchCard> lastFirstCard;
};

REGISTER(LibrarySessionController, LibraryLevelGuide)

}  // namespace MatchPairs
