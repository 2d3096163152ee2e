#include "MainGame/Push/PushDeliveryGate.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// The plaza has neither an introduction nor a loading mask: pop-ups may show there at once.
class PlazaSceneBootstrap : public Component {
public:
    DESCRIBE(PlazaSceneBootstrap, Component)

protected:
    void OnEnabled() override {
        modal.Register();
        modal.MarkReady();
    }
    void OnDisabled() override { modal.Unregister(); }

private:
    ModalReadiness modal{"广场"};
};

// Holds its place in the catalogue of panels; nothing opens it.
class LoginRequestWindow : public BasePanel {
public:
    DESCRIBE(LoginRequestWindow, BasePanel)
};

REGISTER(PlazaSceneBootstrap, LoginRequestWindow)

}  // namespace MainGame
