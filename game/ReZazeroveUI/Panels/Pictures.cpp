/*
 * Walks a node tree and asks the textures of its images, figures, particles and raw images whether
 * they are still on their way. The tree has its pictures when none is.
 */
#include "ReZazeroveUI/Panels/Pictures.h"

#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "graphics/Texture.h"
#include "ui/widgets/FigureView.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Particles.h"

namespace ReZazerove {

bool HasItsPictures(const Node& page) {
    bool hasAll = true;
    // A widget without a texture counts as complete. There is no early exit after a miss, so one
    // call asks about all the textures.
    const auto ask = [&](const std::shared_ptr<Texture>& texture) { hasAll &= !texture || !texture->IsOnItsWay(); };
    const auto askFor = [&](const SpriteRef& picture) { ask(picture ? picture->texture : nullptr); };
    page.EachInSubtree<Image>([&](const Image& image) { askFor(image.Shown()); });
    page.EachInSubtree<FigureView>([&](const FigureView& figure) { std::ranges::for_each(figure.Pictures(), askFor); });
    page.EachInSubtree<Particles>([&](const Particles& particles) { askFor(particles.Picture()); });
    page.EachInSubtree<RawImage>([&](const RawImage& image) { ask(image.GetTexture()); });
    return hasAll;
}

bool HasItsPictures(const PanelName& page) {
    const AbstractBasePanel* panel = Panels::Get(page);
    return !panel || HasItsPictures(panel->node);
}

}  // namespace ReZazerove
