/*
 * Plays a figure and draws its parts as textured quads fitted into the node's rectangle. SetFigure
 * makes the player and looks up its pictures; from then on OnAnimate advances the player and asks
 * for a rebuild while something moves. Build takes the current pose, maps each part through
 * Standing and splits the result into one mesh for each run of parts on the same texture. Calls
 * that may set the player moving go through Stir, because OnAnimate stops itself when the figure
 * rests.
 */
#include "ui/widgets/FigureView.h"

#include <algorithm>

#include "core/Application.h"
#include "motion/Figures.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"

namespace engine {

void FigureView::OnBuilt() {
    Graphic::OnBuilt();
    // A figure given before the node was built is kept, with whatever it plays already.
    if (!figure.empty() && !player) SetFigure(figure);
}

void FigureView::SetFigure(const std::string& name) {
    figure = name;
    SetFigure(name.empty() ? nullptr : Application::Current().Service<Figures>().Find(name));
}

void FigureView::SetFigure(std::shared_ptr<const FigureData> data) {
    player = data ? std::make_shared<Figure>(std::move(data)) : nullptr;
    pictures.clear();
    if (player) {
        for (const std::string& name : player->Pictures()) {
            // With pictures under "people/a/", `clothes` takes the place of "people/a/body". Each
            // name adds one entry, found or not, since poses refer to pictures by index.
            const bool changed = !clothes.empty() && name == player->Data().pictures + "body";
            pictures.push_back(Application::Current().Service<Sprites>().Find(changed ? clothes : name));
        }
        player->speed = speed;
        player->completed.Add({this, &FigureView::Tell});
        // With a `next`, the first animation must not loop, or the queued one would not get its
        // turn.
        if (!animation.empty()) player->Play(animation, {.loops = loop && next.empty(), .blend = 0});
        if (!next.empty()) player->Queue(next, {.loops = true});
    }
    Stir();
    Rebuild();
    WishChanged();
}

void FigureView::SetSpeed(float value) {
    speed = value;
    if (player) player->speed = value;
    Stir();
}

void FigureView::Play(const std::string& name) {
    if (player) player->Play(name);
    Stir();
}
void FigureView::PlayLoop(const std::string& name) {
    if (player) player->Play(name, {.loops = true});
    Stir();
}

bool FigureView::OnAnimate(float seconds) {
    // False ends the calls until Stir asks for them again.
    if (!player || !player->Moving()) return false;
    const auto kept = player;  // a listener may put another figure in its place
    kept->Advance(scaled ? static_cast<float>(Application::Current().clocks.Delta(Clock::Scaled)) : seconds);
    Rebuild();
    if (!player || !player->Moving()) return false;
    // From the next beat on it takes only those, unless the game's own time drives it.
    calm = !scaled && player->Idling() && (calm || Application::Current().clocks.Beat() > 0);
    return true;
}

Wish FigureView::WishFor(int axis) {
    if (!player) return {};
    return {-1, axis == 0 ? player->Data().width : player->Data().height};
}

FigureView::Stand FigureView::Standing() const {
    const Box area = node.Area();
    // At least 1 each way, so a figure without a size does not divide by zero.
    const glm::vec2 size = glm::max(glm::vec2(player->Data().width, player->Data().height), glm::vec2(1));
    // The smaller ratio fits both ways: a drawing of 100 by 200 in a rectangle of 200 by 200 gets
    // scale 1 and stands in the middle.
    const float scale = std::min(area.Size().x / size.x, area.Size().y / size.y);
    // Flipped, the horizontal scale is negative and the corner moves to the right edge: for a
    // width of 100 around 0 it is 50, and points run leftwards from there. The vertical scale is
    // negative because the drawing counts downwards.
    const float across = flipped ? -scale : scale;
    return {{area.Centre().x - size.x * across / 2, area.min.y + size.y * scale}, {across, -scale}};
}

void FigureView::AddPart(int part, const Sprite& picture, const Stand& stand, DrawMesh& mesh) const {
    // The quad covers just what trimming left: a size of 100 by 200 with trims of 40, 50, 40 and
    // 140 spans (40, 50) to (60, 60).
    const glm::vec2 low(picture.trim.left, picture.trim.top);
    const glm::vec2 high = picture.size - glm::vec2(picture.trim.right, picture.trim.bottom);
    const Color shade = Color::From(player->Pose().parts[part].color);
    // Corners from below, as texture coordinates are.
    for (const glm::vec2 corner : {glm::vec2(0, 0), glm::vec2(0, 1), glm::vec2(1, 1), glm::vec2(1, 0)}) {
        // Corner 0 is the lower edge, which in the drawing has the larger y.
        const glm::vec2 point(corner.x > 0 ? high.x : low.x, corner.y > 0 ? low.y : high.y);
        mesh.vertices.push_back({{stand(player->Place(part, point)), 0}, shade, picture.uv.At(corner)});
    }
}

std::shared_ptr<Material> FigureView::UsualMaterial(size_t) const {
    return ui.MixedMaterial();
}

void FigureView::Build(DrawMesh& mesh) {
    size_t item = 0;
    std::shared_ptr<Texture> texture;
    if (player) {
        const Stand stand = Standing();
        const auto& parts = player->Pose().parts;
        for (size_t part = 0; part < parts.size(); ++part) {
            const SpriteRef& picture = parts[part].picture < 0 ? SpriteRef() : pictures[parts[part].picture];
            if (!picture || parts[part].color.a <= 0) continue;
            // Neighbours on one texture are drawn together.
            if (picture->texture != texture && !mesh.vertices.empty()) {
                // The finished run is shown with its own texture before the next begins. Parts
                // keep their drawing order, so textures a, a, b, a make three meshes.
                Show(item++, mesh, texture);
                mesh.Clear();
            }
            texture = picture->texture;
            AddPart(static_cast<int>(part), *picture, stand, mesh);
        }
    }
    if (!mesh.vertices.empty()) Show(item++, mesh, texture);
    // Pieces that an earlier build used beyond this count are hidden; without a player that is all
    // of them.
    ShowNone(item);
}

REGISTER(FigureView)

}  // namespace engine
