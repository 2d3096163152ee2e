#pragma once
#include <string>
#include <vector>

#include "ReZazeroveUI/Scenes/SceneLoadingPages.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Pieces.h"

namespace ReZazerove {

// What covers the way from one place of the town to the next: the door of the house that the player enters, with its
// name above it and its room behind the panes. Every other way leads through the town's garden gate, without a name.
// One whose pictures are late comes down when they are there, over a plain shutter that covers the change of scenes
// meanwhile.
class ShopDoor : public SceneLoadingGlobalPanel {
public:
    struct House {
        std::string scene, door, room;
        std::string nameKey;  // where it is not called like its scene
        bool open = false;    // without any glass
        DESCRIBE(House, Record, scene, door, room, nameKey, open)
    };

    static void Hang();  // in place of the plain page
    void OnProgress(float) override {}
    DESCRIBE(ShopDoor, SceneLoadingGlobalPanel, houses, house, door, room, glint, place)

protected:
    void OnEnter() override;
    void OnPanelVisibilityChanged(bool isShown) override;

private:
    Task ComeWhole();

    std::vector<House> houses;  // the first is the town
    Ref<CanvasGroup> house;     // all that follows
    Ref<Image> door, room, glint;
    Ref<Plate> place;
    TaskHandle coming;
};

}  // namespace ReZazerove
