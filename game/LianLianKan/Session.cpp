#include "MiniGames/Session/SessionController.h"

#include "LianLianKan/LianLianKanManager.h"
#include "MiniGames/Guide/LevelGuide.h"

// How a round of the diner is paid for, and the hand of its first level. Only its scene names these classes.
namespace LianLianKan {

class LianLianKanSessionController : public MiniGameSessionController {
public:
    LianLianKanSessionController() : MiniGameSessionController({.venue = "快餐店"}) {}
    DESCRIBE(LianLianKanSessionController, MiniGameSessionController)
};

// Points at a tile that can be linked and, once that is chosen, at its partner.
class LianLianKanLevelGuide : public LevelGuide {
public:
    static constexpr const char* ANCHOR_ID = "llk_hint_cell";
    DESCRIBE(LianLianKanLevelGuide, LevelGuide)

protected:
    void OnCreated() override {
        manager = FindManager<LianLianKanManager>();
        if (!manager) return;
        manager->OnScored.Add({this, [this] { CountStep(); }});
        manager->SelectionChanged.Add({this, [this](std::optional<Coordinate>) { Reevaluate(); }});
    }

    void Evaluate() override {
        const auto pair = manager->TryGetHintPair();
        if (!pair) return Hide();
        PointAt(manager->TryGetCell(manager->SelectedCell() == pair->first ? pair->second : pair->first)->node,
                ANCHOR_ID);
    }

private:
    Ref<LianLianKanManager> manager;
};

REGISTER(LianLianKanSessionController, LianLianKanLevelGuide)

}  // namespace LianLianKan
