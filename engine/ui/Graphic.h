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
    // A mesh from outside, until the next Rebuild: for what bends it every frame.
    void ShowMesh(const DrawMesh& mesh);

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

private:
    friend class Interface;
    Inherited inherited;
    std::vector<DrawItem> items;
    std::vector<bool> textured;  // by item
    std::shared_ptr<Material> ownMaterial;
    bool stale = true, queued = false;
};

// Stands beside a graphic and bends its mesh each time it is built. Vertices come four to a quad, see DrawMesh.
class MeshModifier : public Element {
public:
    virtual void Modify(DrawMesh& mesh, const Graphic& graphic) = 0;
    DESCRIBE(MeshModifier, Element)
};

}  // namespace engine
