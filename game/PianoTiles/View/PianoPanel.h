#pragma once
#include "PianoTiles/PianoTilesManager.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace PianoTiles {

// What the three screens of the bandstand share. Only its scene names them.
class PianoPanel : public BasePanel {
public:
    DESCRIBE(PianoPanel, BasePanel, manager)

protected:
    // The in-game screen listens before the game raises its first event.
    void StartGame(GameMode mode) {
        ClosePage();
        Panels::Show(PanelType::PianoTilesHUDPanel);
        manager->StartGame(mode);
    }

    Ref<PianoTilesManager> manager;
};

}  // namespace PianoTiles
