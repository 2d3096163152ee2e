#pragma once
#include <string>
#include <vector>

#include "ReZazeroveUI/Scenes/SceneLoadingPages.h"
#include "ui/widgets/Image.h"

namespace ReZazerove {

// What covers the way from one place of the town to the next: a striped shutter that comes down and goes up again. It
// is the shutter of the house that the player enters or leaves, and has its colour and its emblem.
class ShopDoor : public SceneLoadingGlobalPanel {
public:
    struct House {
        std::string scene, shutter, emblem;
        DESCRIBE(House, Record, scene, shutter, emblem)
    };

    static void Hang();  // in place of the plain page
    void OnProgress(float) override {}
    DESCRIBE(ShopDoor, SceneLoadingGlobalPanel, houses, shutter, emblem)

protected:
    void OnEnter() override;

private:
    std::vector<House> houses;  // the first is for every other way
    Ref<Image> shutter, emblem;
};

}  // namespace ReZazerove
