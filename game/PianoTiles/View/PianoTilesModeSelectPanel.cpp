/*
 * Turns two buttons into a game of the matching mode through the shared StartGame, and the third
 * into the way home.
 */
#include "PianoTiles/View/PianoPanel.h"

namespace PianoTiles {

class ModeSelectPanel : public PianoPanel {
public:
    DESCRIBE(ModeSelectPanel, PianoPanel, OnClickClassic, OnClickEndless, OnClickHome)

private:
    void OnClickClassic() { StartGame(GameMode::Classic); }
    void OnClickEndless() { StartGame(GameMode::Endless); }
    void OnClickHome() { ReturnHome(); }
};

REGISTER(ModeSelectPanel)

}  // namespace PianoTiles
