#include "MainGame/Core/Signals.h"
#include "MainGame/MainGame.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// The stage is complete: its button asks for the next one.
class LevelNextPanel : public BasePanel {
public:
    DESCRIBE(LevelNextPanel, BasePanel, NextLevel)

private:
    void NextLevel();
};

void LevelNextPanel::NextLevel() {
    SignalBus::Publish(StageNextLevelRequestedSignal{});
    ClosePage();
}

REGISTER(LevelNextPanel)

}  // namespace MainGame
