#include "PianoTiles/View/PianoPanel.h"

namespace PianoTiles {

class ModeSelectPanel : public PianoPanel {
public:
    DESCRIBE(ModeSelectPanel, PianoPanel, OnClickClassic, OnClickEndless)

private:
    void OnClickClassic() { StartGame(GameMode::Classic); }
    void OnClickEndless() { StartGame(GameMode::Endless); }
};

REGISTER(ModeSelectPanel)

}  // namespace PianoTiles
