/*
 * Tells whether the images below a node have their textures, so that a page can wait until it is
 * complete.
 */
#include "MainGame/Common/Pictures.h"

#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "graphics/Texture.h"
#include "ui/widgets/Image.h"

namespace MainGame {

bool HasItsPictures(const Node& page) {
    bool hasAll = true;
    // Goes on after the first missing texture, since asking is what fetches each one again.
    page.EachInSubtree<Image>([&](Image& image) {
        if (const SpriteRef& picture = image.Shown(); picture && picture->texture->IsOnItsWay()) hasAll = false;
    });
    return hasAll;
}

bool HasItsPictures(PanelType page) {
    const AbstractBasePanel* panel = Panels::Get(page);
    return !panel || HasItsPictures(panel->node);
}

}  // namespace MainGame
