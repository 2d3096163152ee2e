#pragma once
#include <memory>
#include <string>
#include <vector>

#include "graphics/DrawList.h"
#include "graphics/Material.h"
#include "motion/Fading.h"
#include "ui/Element.h"
#include "ui/Theme.h"

namespace engine {

// Something that is drawn. A class builds its mesh in the node's own space; moving, fading and tinting leave it alone.
class Graphic : public Element, public Fading {
public:
    Paint color;
    bool hit = false;      // stops touches, for the controls above it
    std::string material;  // a shader's name, "UI/Additive"; none: the usual one

    void SetColor(Color value);
    void SetAlpha(float value) override {
        SetColor(color.WithAlpha(static_cast<uint8_t>(glm::clamp(value, 0.0f, 1.0f) * 255 + 0.5f)));
    }
    void SetMaterial(std::shared_ptr<Material> value);
    const std::shared_ptr<Material>& OwnMaterial() const { return ownMaterial; }
    // A copy for this graphic alone, to set properties on: the one it has, or the usual one.
    Material& MakeMaterial();

    // Looks different: a new mesh before the next drawing.
    void Rebuild();
    // For a modifier that bends the graphic every frame: another mesh for a piece that it was given, until the next
    // build. Ignored when a build is due anyway, or the last one had no such piece.
    void ShowMesh(size_t piece, const DrawMesh& mesh);

    const DrawItem& Item() const { return items[0]; }

    void Record(Painter& painter) override;
    bool Touched(glm::vec2 point) const override;
    void OnInherited(const Inherited& value) override;
    DESCRIBE(Graphic, Element, color, hit, material)

protected:
    Graphic();
    ~Graphic() override;
    virtual void Build(DrawMesh& mesh) = 0;
    virtual void Refresh();
    virtual void Place();  // placement, alpha, tint and grey
    // Of one piece of the shape; none: "UI/Default".
    virtual std::shared_ptr<Material> UsualMaterial(size_t piece) const {
        (void)piece;
        return nullptr;
    }
    virtual const char* ShaderToCopy() const { return "UI/Default"; }  // for a material of its own
    virtual bool Greys() const { return true; }
    virtual void OnRecolored(Color before);
    virtual Color Tint() const { return color; }
    void OnBuilt() override;
    void OnResized() override { Rebuild(); }
    void OnMoved() override;
    // A piece of the shape; most graphics have one. Modifiers on the node bend it first.
    void Show(size_t index, DrawMesh& mesh, std::shared_ptr<Texture> texture);
    void ShowNone(size_t from);
    // To be set while it is built: where no pixel of the first piece lets anything through unless the graphic is faded.
    Rect solid;
    bool plain = false;  // that is all of it, in its one colour

private:
    friend class Interface;
    Inherited inherited;
    std::vector<DrawItem> items;
    std::vector<bool> textured;  // by item
    size_t pieces = 0;           // the items that show something
    std::shared_ptr<Material> ownMaterial;
    bool stale = true, queued = false;
};

// Stands beside a graphic and bends its mesh each time it is built, piece by piece: a label has one for each page of
// letters, a figure for each texture. Vertices come four to a quad unless there are indices, see DrawMesh.
class MeshModifier : public Element {
public:
    virtual void Modify(DrawMesh& mesh, size_t piece) = 0;
    // Off: all corners stay where they are, and as solid.
    virtual bool Bends() const { return true; }
    DESCRIBE(MeshModifier, Element)
};

}  // namespace engine
