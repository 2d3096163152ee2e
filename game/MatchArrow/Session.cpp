#include "MatchArrow/ArrowMatchManager.h"
#include "MatchArrow/View/MatchArrowBoardView.h"
#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Session/SessionController.h"

// How a round of the mall is paid for, and the hand of its first level. Only scenes and screens name these classes.
namespace MatchArrow {

class ArrowMatchSessionController : public MiniGameSessionController {
public:
    ArrowMatchSessionController() : MiniGameSessionController({.venue = "购物中心"}) {}
    DESCRIBE(ArrowMatchSessionController, MiniGameSessionController)
};

// Points at the head of a line that can leave, for as long as the match takes taps.
class ArrowMatchLevelGuide : public LevelGuide {
public:
    static constexpr const char* ANCHOR_ID = "arrowmatch_hint_line";
    DESCRIBE(ArrowMatchLevelGuide, LevelGuide)

protected:
    void OnCreated() override {
        manager = FindManager<ArrowMatchManager>();
        if (!manager) return;
        manager->BoardChanged.Add({this, &ArrowMatchLevelGuide::OnBoardChanged});
        manager->MoveResolved.Add({this, &ArrowMatchLevelGuide::OnMoveResolved});
    }

    void Evaluate() override {
        auto* view = Application::Current().world.First<MatchArrowBoardView>();
        const auto lineId = manager->TryGetHintLine();
        if (!lineId || !view || !view->Running()) return Hide();
        PointAt(view->node, view->Layout().CellToLocal(manager->CurrentBoard()->TryGetLine(*lineId)->Head()),
                ANCHOR_ID);
    }

private:
    void OnBoardChanged(const BoardRef&, bool) { Reevaluate(); }
    void OnMoveResolved(const ArrowMoveResult& result) {
        if (result.State == ArrowMoveState::Removed) CountStep();
    }

    Ref<ArrowMatchManager> manager;
};

REGISTER(ArrowMatchSessionController, ArrowMatchLevelGuide)

}  // namespace MatchArrow
