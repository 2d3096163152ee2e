#pragma once
#include <string>
#include <vector>

#include "ReZazeroveUI/Scenes/SceneLoadingPages.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Pieces.h"

namespace ReZazerove {

// What covers the way from one place of the town to the next: a striped shutter that comes down and goes up again. It
// is the shutter of the house that the player enters or leaves, and has its colour, its emblem and its name.
class ShopDoor : public SceneLoadingGlobalPanel {
public:
    struct House {
        std::string scene, shutter, emblem;
        std::string nameKey;  // where it is not called like its scene
        DESCRIBE(House, Record, scene, shutter, emblem, nameKey)
    };

    static void Hang();  // in place of the plain page
    void OnProgress(float) override {}
    DESCRIBE(ShopDoor, SceneLoadingGlobalPanel, houses, shutter, emblem, place)

protected:
    void OnEnter() override;

private:
    std::vector<House> houses;  // the first is for every other way
    Ref<Image> shutter, emblem;
    Ref<Plate> place;
};

}  // namespace ReZazerove
