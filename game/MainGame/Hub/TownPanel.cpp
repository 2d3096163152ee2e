#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// The hub's first tab: the square with its houses. Each of them opens a panel by its key, or leads into a scene.
class TownPanel : public BasePanel {
public:
    void Visit(const std::string& sceneName) { JumpToSceneAsync(sceneName, SceneTransitionAnimations::Fade); }
    DESCRIBE(TownPanel, BasePanel, Visit)
};

REGISTER(TownPanel)

}  // namespace MainGame
