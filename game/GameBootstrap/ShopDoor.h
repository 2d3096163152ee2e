#pragma once
#include "ReZazeroveUI/Scenes/SceneLoadingPages.h"

namespace ReZazerove {

// What covers the way from one place of the town to the next: a striped shutter that comes down and goes up again.
class ShopDoor : public SceneLoadingGlobalPanel {
public:
    static void Hang();  // in place of the plain page
    void OnProgress(float) override {}
    DESCRIBE(ShopDoor, SceneLoadingGlobalPanel)
};

}  // namespace ReZazerove
