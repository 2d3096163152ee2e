#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Session/SessionController.h"
#include "WaterSort/GamePanel.h"
#include "WaterSort/Rules/Solver.h"

// How a round of the café is paid for, and the hand of its first level. Only its scene names these classes.
namespace WaterSort {

class WaterSortSessionController : public MiniGameSessionController {
public:
    WaterSortSessionController() : MiniGameSessionController({.venue = "咖啡厅", .marksFirstClear = true}) {}
    DESCRIBE(WaterSortSessionController, MiniGameSessionController)
};

// Points at the source of the solver's first pour, then at its target, and rests while either is still pouring. The
// first level has a few dozen positions, so the search needs no worker.
class WaterSortLevelGuide : public LevelGuide {
public:
    static constexpr const char* ANCHOR_PREFIX = "ws_bottle_";
    WaterSortLevelGuide() { firstHintDelay = 0.5; }  // the bottles appear
    DESCRIBE(WaterSortLevelGuide, LevelGuide)

protected:
    void OnCreated() override {
        manager = FindManager<WaterSortManager>();
        if (!manager) return;
        manager->BoardChanged.Add({this, [this](const SharedBoard&) { Reevaluate(); }});
        manager->SelectionChanged.Add({this, [this](int32_t) { Reevaluate(); }});
        manager->MoveResolved.Add({this, &WaterSortLevelGuide::OnMoveResolved});
    }

    void Evaluate() override {
        auto* panel = Panels::Get<GamePanel>(PanelType::GamePanel);
        if (!panel) return Hide();
        panel->PourEnded.AddOnce({this, &WaterSortLevelGuide::OnPourEnded});
        const WaterSortSolveResult solution = WaterSortSolver().Solve(*manager->CurrentBoard());
        if (solution.Actions.empty()) return Hide();
        const WaterSortPourAction& pour = solution.Actions.front();
        const bool holdsSource = manager->SelectedBottleIndex() == pour.SourceBottleIndex;
        if (manager->SelectedBottleIndex() >= 0 && !holdsSource) return Hide();  // a tap would pour the one in hand
        const int32_t index = holdsSource ? pour.TargetBottleIndex : pour.SourceBottleIndex;
        BottoleView* view = panel->GetBottleView(index);
        if (!view || view->IsBusy()) return Hide();
        PointAt(view->node, ANCHOR_PREFIX + std::to_string(index));
    }

private:
    void OnMoveResolved(const WaterSortMoveResult& result) {
        if (result.State == WaterSortMoveState::PourApplied) CountStep();
    }
    void OnPourEnded() { Reevaluate(); }

    Ref<WaterSortManager> manager;
};

REGISTER(WaterSortSessionController, WaterSortLevelGuide)

}  // namespace WaterSort
