/*
 * Draws sprites, circular portraits and bare textures as meshes, and opens a mask in the shape of
 * a node's graphic. A new picture runs through Changed, which rebuilds the mesh and asks for
 * layout again if its size differs. Build then fits the picture to the node, cuts it to the filled
 * share, mirrors it and hands the mesh to Show with its texture. Place and texture rectangle are
 * cut by the same shares throughout, so a partly filled picture is cropped and not squeezed.
 * CircleImage takes its texture mapping from Placed but builds its own outline, which Touched
 * repeats for hits.
 */
#include "ui/widgets/Image.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/constants.hpp>
#include <glm/vector_relational.hpp>

#include "core/Application.h"
#include "graphics/Texture.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"

namespace engine {

namespace {
// The largest or smallest rectangle of these proportions inside or around the area.
Rect Fitted(const Rect& area, glm::vec2 size, PictureFit fit) {
    // A size without extent has no proportions, and the ratio below would divide by zero.
    if (size.x <= 0 || size.y <= 0) return area;
    // For an area of 200 by 100 and a picture of 50 by 50 the ratios are 4 and 2. Contain takes 2
    // and gives 100 by 100, Cover takes 4 and gives 200 by 200, which sticks out by 50 above and
    // below.
    const glm::vec2 ratio = area.Size() / size;
    switch (fit) {
        case PictureFit::Stretch:
            return area;
        case PictureFit::Native:
            return Rect::Around(area.Centre(), size);
        case PictureFit::Contain:
            return Rect::Around(area.Centre(), size * std::min(ratio.x, ratio.y));
        case PictureFit::Cover:
            return Rect::Around(area.Centre(), size * std::max(ratio.x, ratio.y));
    }
    return area;
}

// Cuts the place and takes the same share off the texture.
void Cut(Rect& place, Rect& uv, const Rect& by) {
    const Rect left = place.Intersection(by);
    const glm::vec2 size = place.Size();
    // A flat place is left as it is, since its shares cannot be worked out.
    if (size.x <= 0 || size.y <= 0) return;
    const Rect shares{(left.min - place.min) / size, (left.max - place.min) / size};
    // With a place from 0 to 100 cut at 25, the shares are 0 and 0.25, so a uv from 0.5 to 1 ends
    // at 0.625. The shares come from the old place, which is why it is replaced last.
    uv = {uv.At(shares.min), uv.At(shares.max)};
    place = left;
}

// The part of `whole` that shows when a share of the area is filled.
Rect Filled(Rect whole, const Rect& area, FillFrom from, float share) {
    // Only the edge where the filling ends is moved. `whole` may be larger than the area, and its
    // overhang on the other three sides stays.
    const glm::vec2 size = area.Size() * share;
    if (from == FillFrom::Left) whole.max.x = area.min.x + size.x;
    if (from == FillFrom::Right) whole.min.x = area.max.x - size.x;
    if (from == FillFrom::Bottom) whole.max.y = area.min.y + size.y;
    if (from == FillFrom::Top) whole.min.y = area.max.y - size.y;
    return whole;
}

// A slice of a pie through all quads: each triangle's corners are moved into the open angle, fan by fan.
void AddPie(DrawMesh& mesh, const Rect& place, const Rect& uv, float share, bool clockwise) {
    const glm::vec2 middle = place.Centre();
    constexpr int Steps = 32;
    const auto point = [&](float turn) {  // on the rectangle's edge, a turn counted from the top
        // Sine goes to x and cosine to y, so turn 0 points up and a positive angle runs clockwise:
        // a quarter turn points right.
        const float angle = turn * glm::two_pi<float>() * (clockwise ? 1.0f : -1.0f);
        const glm::vec2 direction(std::sin(angle), std::cos(angle)), half = place.Size() * 0.5f;
        // The nearer of the two sides that the ray meets. With half sides 50 and 20 and direction
        // (0.6, 0.8) the reaches are 83.3 and 25, so the point lies on the top side. A ray
        // parallel to a pair of sides never meets them and gets a huge reach instead of a division
        // by zero.
        const float reach = std::min(std::abs(direction.x) > 1e-6f ? half.x / std::abs(direction.x) : 1e9f,
                                     std::abs(direction.y) > 1e-6f ? half.y / std::abs(direction.y) : 1e9f);
        return middle + direction * reach;
    };
    const auto add = [&](glm::vec2 at) {
        mesh.vertices.push_back({{at, 0}, {}, uv.At((at - place.min) / glm::max(place.Size(), glm::vec2(1e-6f)))});
    };
    // Every eighth turn is a corner or the middle of a side.
    const int steps = static_cast<int>(std::ceil(share * Steps));
    // A share of 0.1 is 3.2 steps and takes four triangles, the last of which ends at 0.1 and not
    // at 0.125.
    for (int step = 0; step < steps; ++step) {
        const auto first = static_cast<uint16_t>(mesh.vertices.size());
        add(middle);
        add(point(static_cast<float>(step) / Steps));
        add(point(std::min(share, static_cast<float>(step + 1) / Steps)));
        mesh.AddTriangle(first, first + 1, first + 2);
    }
}
}  // namespace

// ---- Image

void Image::OnBuilt() {
    // A picture that code has already set is kept; the name is looked up only when there is none.
    if (!sprite.empty() && !shown) shown = Application::Current().Service<Sprites>().Find(sprite);
    Graphic::OnBuilt();
}

void Image::Changed(const SpriteRef& before) {
    const SpriteRef& now = Shown();
    // Also ends here when the own sprite changes beneath an override, since what shows is still
    // the same.
    if (now == before) return;
    Rebuild();
    // Pictures of equal size can take turns without a new layout.
    if (!now || !before || now->size != before->size) WishChanged();
}

void Image::SetSprite(const std::string& name) {
    // A name that was not found earlier is looked up again, so that repeating the call can still
    // bring the picture.
    if (name == sprite && (shown || name.empty())) return;
    SetSprite(Application::Current().Service<Sprites>().Find(name));
    // The other overload empties the name when the picture is missing. It is set again here
    // because Build tells a lost picture from a plain rectangle by it.
    sprite = name;
}

void Image::SetSprite(SpriteRef value) {
    // A copy, as Shown() returns a reference to the very members that change next.
    const SpriteRef before = Shown();
    sprite = value ? value->name : std::string();
    shown = std::move(value);
    Changed(before);
}

void Image::SetOverride(SpriteRef value) {
    const SpriteRef before = Shown();
    overriding = std::move(value);
    Changed(before);
}

void Image::SetFill(float amount) {
    amount = std::clamp(amount, 0.0f, 1.0f);
    if (fill == amount) return;
    fill = amount;
    Rebuild();
}

void Image::TakeNativeSize() {
    if (Shown()) node.SetSize(Shown()->BodySize());
}

Wish Image::WishFor(int axis) {
    const SpriteRef& picture = Shown();
    if (!picture) return {};
    if (!picture->sliced) return {-1, picture->size[axis]};
    const Insets &slice = picture->slice, &bleed = picture->bleed;
    // Build draws a sliced picture larger than the node by its bleed, so that much of the corners
    // needs no room. Slices of 20 and 20 with bleeds of 6 and 6 need 28, and 28 + 12 is just the
    // 40 of the corners.
    const float corners = axis == 0 ? slice.left + slice.right - bleed.left - bleed.right
                                    : slice.top + slice.bottom - bleed.top - bleed.bottom;
    // A bleed wider than the corners must not lead to a negative length.
    return {std::max(0.0f, corners)};
}

Image::Piece Image::Placed(const Sprite& picture) const {
    const Box own = node.Area();
    Piece piece{Fitted(own, picture.size, fit), picture.uv, {}};
    // Canvas units for each unit of the picture's size. The fit uses the full size, trimmed
    // borders included, so a trimmed picture sits where the whole one would: at unit 2 a left trim
    // of 10 moves the edge in by 20.
    const glm::vec2 unit = piece.place.Size() / glm::max(picture.size, glm::vec2(1));
    // Has to come before the trim, because the solid part is measured from the untrimmed corner.
    piece.solid = {piece.place.min + picture.solid.min * unit, piece.place.min + picture.solid.max * unit};
    piece.place.min += glm::vec2(picture.trim.left, picture.trim.bottom) * unit;
    piece.place.max -= glm::vec2(picture.trim.right, picture.trim.top) * unit;
    // Cover overhangs the area by its nature and is cut back to it. A Native picture larger than
    // the node keeps its overhang here.
    if (fit == PictureFit::Cover) {
        Cut(piece.place, piece.uv, own);
        piece.solid = piece.solid.Intersection(own);
    }
    return piece;
}

std::shared_ptr<Material> Image::UsualMaterial(size_t) const {
    return ui.MixedMaterial();
}

void Image::Build(DrawMesh& mesh) {
    const SpriteRef& picture = Shown();
    const Rect area = node.Area();
    if (!picture && !sprite.empty()) return ShowNone(0);  // lost or still on its way
    if (picture && picture->sliced) {
        const Insets &bleed = picture->bleed, &slice = picture->slice;
        const Rect outer{area.min - glm::vec2(bleed.left, bleed.bottom), area.max + glm::vec2(bleed.right, bleed.top)};
        // Texture share for each unit of the picture: 64 units over a uv width of 0.25 make a
        // slice of 16 into 0.0625.
        const glm::vec2 texel = picture->uv.Size() / picture->size;
        mesh.AddNineSlice(outer, slice, picture->uv,
                          {slice.left * texel.x, slice.top * texel.y, slice.right * texel.x, slice.bottom * texel.y});
        // Its solid part keeps its distances from the edges, as long as the corners have their size.
        const glm::vec2 corners(slice.left + slice.right, slice.bottom + slice.top);
        // A solid part from 10 to 90 in a picture 100 wide runs from 10 to 290 when the outer
        // rectangle is 300 wide. Below the corners' size these distances no longer hold, and no
        // solid part is set here.
        if (!picture->solid.Empty() && glm::all(glm::greaterThanEqual(outer.Size(), corners)))
            solid = {outer.min + picture->solid.min, outer.max - (picture->size - picture->solid.max)};
        // A bar that fills up is cut, not squeezed.
        if (fillFrom != FillFrom::None && fill < 1) {
            const Rect open = Filled(outer, area, fillFrom, fill);
            solid = solid.Intersection(open);
            // Relies on four vertices for each quad, in the order lower left, upper left, upper
            // right, lower right. Vertices 0 and 2 thus give the whole rectangle, and the corners
            // are written back in the same order.
            for (size_t i = 0; i + 4 <= mesh.vertices.size(); i += 4) {
                DrawVertex* quad = &mesh.vertices[i];
                Rect place{quad[0].position, quad[2].position}, uv{quad[0].uv, quad[2].uv};
                Cut(place, uv, open);
                // A quad outside the filled part shrinks to a point and is not erased, so the
                // mesh's indices still fit.
                if (place.Empty()) place.max = place.min;
                const DrawVertex corners[] = {{{place.min, 0}, {}, uv.min},
                                              {{place.min.x, place.max.y, 0}, {}, {uv.min.x, uv.max.y}},
                                              {{place.max, 0}, {}, uv.max},
                                              {{place.max.x, place.min.y, 0}, {}, {uv.max.x, uv.min.y}}};
                std::copy(std::begin(corners), std::end(corners), quad);
            }
        }
    } else {
        Piece piece = picture ? Placed(*picture) : Piece{area, {{0, 0}, {1, 1}}, area};
        // The comparison needs both pie directions to stay last in FillFrom.
        if (fillFrom >= FillFrom::Clockwise) {
            if (fill > 0) AddPie(mesh, piece.place, piece.uv, fill, fillFrom == FillFrom::Clockwise);
        } else {
            // There is no bleed to keep here, so the area serves as both rectangles. Even at a
            // fill of 1 this crops a Native picture to the node.
            if (fillFrom != FillFrom::None) Cut(piece.place, piece.uv, Filled(area, area, fillFrom, fill));
            if (!piece.place.Empty()) mesh.AddQuad(piece.place, piece.uv);
            solid = piece.solid.Intersection(piece.place);
            plain = !picture;
        }
    }
    if (flipped) {
        // In an area from 10 to 50 the sum is 60, so x = 10 goes to 50 and back. Mirroring
        // reverses the order, hence the solid part's left edge comes from its old right one.
        const float sides = area.min.x + area.max.x;
        for (DrawVertex& vertex : mesh.vertices) vertex.position.x = sides - vertex.position.x;
        solid = {{sides - solid.max.x, solid.min.y}, {sides - solid.min.x, solid.max.y}};
    }
    if (!picture)
        for (DrawVertex& vertex : mesh.vertices) vertex.uv2.x = -1;  // the colour alone: see UI/Mixed
    Show(0, mesh, picture ? picture->texture : nullptr);
}

// ---- Circles

bool CircleImage::Touched(glm::vec2 point) const {
    const Box area = node.Area();
    // The field can be set without SetFill, so its range is not certain here.
    const float share = std::clamp(fill, 0.0f, 1.0f);
    const glm::vec2 away = point - area.Centre();
    float turn = std::atan2(away.y, away.x) / glm::two_pi<float>();
    // atan2 gives minus half a turn to half a turn; below the middle -0.25 becomes 0.75, counted
    // anticlockwise from the right as in Build.
    if (turn < 0) turn += 1;
    if (!hit || share == 0 || turn > share) return false;
    // The side between two corners is nearest in its middle.
    const float corner = std::floor(turn / Step()) * Step(), next = std::min(share, corner + Step());
    const float half = (next - corner) / 2 * glm::two_pi<float>(), off = (turn - corner) * glm::two_pi<float>() - half;
    const float radius = std::min(area.Size().x, area.Size().y) / 2;
    // Compares the distance along the side's normal with that of the side itself, 0.866 of the
    // radius for a hexagon. The sliver between side and circle does not count.
    return glm::length(away) * std::cos(off) <= radius * std::cos(half);
}

void CircleImage::Build(DrawMesh& mesh) {
    const SpriteRef& picture = Shown();
    const Box own = node.Area();
    const Piece piece = picture ? Placed(*picture) : Piece{own, {{0, 0}, {1, 1}}, {}};
    const auto add = [&](glm::vec2 at) {
        // Where the picture is smaller than the circle, corners are drawn in to its edge, which
        // also keeps the texture coordinates within the piece.
        at = glm::clamp(at, piece.place.min, piece.place.max);
        mesh.vertices.push_back(
            {{at, 0}, {}, piece.uv.At((at - piece.place.min) / glm::max(piece.place.Size(), glm::vec2(1e-6f)))});
    };
    const float radius = std::min(own.Size().x, own.Size().y) / 2, share = std::clamp(fill, 0.0f, 1.0f);
    // The small slack keeps a rounding error from adding a sliver: a full circle of 60 segments
    // must give 60, not 61.
    const int last = static_cast<int>(std::ceil(share / Step() - 1e-4f));
    if (last == 0) return ShowNone(0);
    add(own.Centre());
    for (int corner = 0; corner <= last; ++corner) {
        const float angle = glm::two_pi<float>() * std::min(share, static_cast<float>(corner) * Step());
        add(own.Centre() + radius * glm::vec2(std::cos(angle), std::sin(angle)));
        // The centre is vertex 0, so corner n is vertex n + 1, and each triangle joins a corner to
        // the one before. A full circle ends on a second vertex at its starting point.
        if (corner > 0) mesh.AddTriangle(0, static_cast<uint16_t>(corner + 1), static_cast<uint16_t>(corner));
    }
    if (!picture)
        for (DrawVertex& vertex : mesh.vertices) vertex.uv2.x = -1;  // the colour alone: see UI/Mixed
    Show(0, mesh, picture ? picture->texture : nullptr);
}

// ---- Textures

void RawImage::SetTexture(std::shared_ptr<Texture> value) {
    if (texture == value) return;
    // Compared before the old texture is given up. Frames of one size, as in a video, need a new
    // mesh but no new layout.
    const bool resized = !texture || !value || texture->Size() != value->Size();
    texture = std::move(value);
    Rebuild();
    if (resized) WishChanged();
}

Wish RawImage::WishFor(int axis) {
    return texture ? Wish{-1, static_cast<float>(texture->Size()[axis])} : Wish();
}

void RawImage::Build(DrawMesh& mesh) {
    const Rect area = node.Area();
    Rect uv{{0, 0}, {1, 1}}, place = texture ? Fitted(area, glm::vec2(texture->Size()), fit) : area;
    if (fit == PictureFit::Cover) Cut(place, uv, area);
    mesh.AddQuad(place, uv);
    Show(0, mesh, texture);
}

// ---- Masks

bool ShapeMask::Lets(glm::vec2 point) const {
    return ui.Contains(node, point);
}

void ShapeMask::Record(Painter& painter) {
    const Graphic* shape = node.Get<Graphic>();
    // Kept for RecordAfter, so that a mask is popped only if one was pushed.
    open = shape != nullptr;
    if (open) painter.PushMask(shape->Item());
}

void ShapeMask::RecordAfter(Painter& painter) {
    if (open) painter.PopMask();
}

REGISTER(Image, CircleImage, RawImage, ShapeMask)

}  // namespace engine
