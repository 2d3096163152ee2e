#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// How to gain life, and the way to the capsules.
class GetHealthWindow : public BasePanel {
public:
    DESCRIBE(GetHealthWindow, BasePanel, OpenBag)

private:
    void OpenBag() {
        ClosePage();
        Panels::Load(PanelType::BagPanel);
    }
};

REGISTER(GetHealthWindow)

}  // namespace MainGame
