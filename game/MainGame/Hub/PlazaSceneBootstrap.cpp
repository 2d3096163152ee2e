#include "MainGame/Push/PushDeliveryGate.h"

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

REGISTER(PlazaSceneBootstrap)

}  // namespace MainGame
