/*
 * Keeps the draw items of a visible element up to date with as little work as possible. Rebuild
 * marks the mesh stale, while colour, inheritance and moves only queue the graphic with the
 * interface. Refresh then runs Build if the mesh is stale, which hands its pieces to Show, and in
 * either case ends in Place, which sets placement, alpha, tint and material.
 */
#include "ui/Graphic.h"

#include <algorithm>

#include "ui/Canvas.h"
#include "ui/Interface.h"

namespace engine {

Graphic::Graphic() : textured(1) {
    items.emplace_back(ui.Pool());
}

Graphic::~Graphic() {
    // Leaves a null in the queue instead of erasing, so the other entries keep their places.
    if (queued) std::replace(ui.changed.begin(), ui.changed.end(), this, static_cast<Graphic*>(nullptr));
}

void Graphic::OnBuilt() {
    if (!material.empty() && !ownMaterial) ownMaterial = ui.SharedMaterial(material);
    Rebuild();
}

void Graphic::SetColor(Color value) {
    if (color == value) return;
    // The new colour is in place before the hook runs, which gets the old one to compare.
    const Color before = std::exchange(color, value);
    OnRecolored(before);
}

void Graphic::SetMaterial(std::shared_ptr<Material> value) {
    ownMaterial = std::move(value);
    Rebuild();
}

Material& Graphic::MakeMaterial() {
    std::shared_ptr<Material> from = ownMaterial ? ownMaterial : UsualMaterial(0);
    // The mixed material is not copied; a copy of the one named by ShaderToCopy takes its place.
    if (!from || from == ui.MixedMaterial()) from = ui.SharedMaterial(ShaderToCopy());
    auto copy = std::make_shared<Material>(from ? *from : Material(nullptr));
    SetMaterial(copy);
    return *copy;
}

void Graphic::Rebuild() {
    stale = true;
    ui.Changed(*this);
}

void Graphic::ShowMesh(size_t piece, const DrawMesh& mesh) {
    // A stale mesh is about to be built anew, so a direct update would be wasted.
    if (!stale && piece < pieces) items[piece].SetMesh(mesh);
}

void Graphic::OnRecolored(Color) {
    ui.Changed(*this);
}

void Graphic::OnInherited(const Inherited& value) {
    inherited = value;
    ui.Changed(*this);
}

void Graphic::OnMoved() {
    ui.Changed(*this);
}

void Graphic::Record(Painter& painter) {
    for (const DrawItem& item : items) painter.Draw(item);
}

bool Graphic::Touched(glm::vec2 point) const {
    return hit && node.Area().Contains(point);
}

void Graphic::Refresh() {
    // Cleared before Build, so a Rebuild asked for during it is not lost.
    if (std::exchange(stale, false)) {
        DrawMesh& mesh = ui.scratch;
        mesh.Clear();
        // Build has to claim these again each time; otherwise they stay off.
        solid = {};
        plain = false;
        Build(mesh);
    }
    Place();
}

void Graphic::Show(size_t index, DrawMesh& mesh, std::shared_ptr<Texture> texture) {
    EachElement(node, [&](Element& element) {
        if (!element.Type().Is(MeshModifier::StaticType().key)) return;
        auto& modifier = static_cast<MeshModifier&>(element);
        modifier.Modify(mesh, index);
        plain = false;
        // A modifier that doesn't bend the mesh leaves the solid rectangle valid, though the piece
        // is no longer plain.
        if (modifier.Bends()) solid = {};
    });
    // Adds one item at most, so pieces must be shown in order, without gaps in the index.
    if (index >= items.size()) {
        items.emplace_back(ui.Pool());
        textured.push_back(false);
        ui.OrderChanged();
    }
    ++ui.counting.meshes;
    pieces = std::max(pieces, index + 1);
    items[index].SetMesh(mesh);
    textured[index] = texture != nullptr;
    items[index].SetTexture(std::move(texture));
}

void Graphic::ShowNone(size_t from) {
    static const DrawMesh nothing;
    // Items stay in the list and only turn empty, so the drawing order needs no update.
    pieces = std::min(pieces, from);
    for (; from < items.size(); ++from) {
        items[from].SetMesh(nothing);
        items[from].SetTexture(nullptr);
    }
}

void Graphic::Place() {
    const glm::mat4 placement = inherited.Placed(node.ToWorld());
    // A material of its own beats the grey, so such a graphic keeps its colours.
    const bool grey = inherited.grey && Greys() && !ownMaterial;
    for (size_t i = 0; i < items.size(); ++i) {
        DrawItem& item = items[i];
        const std::shared_ptr<Material> shown = grey          ? inherited.grey->Grey()
                                                : ownMaterial ? ownMaterial
                                                              : UsualMaterial(i);
        item.SetSolid(i == 0 && !ownMaterial ? solid : Rect());
        item.SetPlain(i == 0 && !ownMaterial && !grey && plain);
        item.SetNeedsTexture(textured[i] || !shown || shown != ui.MixedMaterial());
        item.SetPlacement(placement);
        // Both alphas multiply: 128 of 255 under an inherited 0.5 gives about 0.25.
        item.SetAlpha(inherited.alpha * static_cast<float>(color.alpha) / 255);
        item.SetTint(Tint());
        item.SetMaterial(shown);
    }
}

}  // namespace engine
