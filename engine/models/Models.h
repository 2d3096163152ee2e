#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "graphics/scenery/Scenery.h"
#include "ui/Sprites.h"
#include "ui/Theme.h"

// Things in space as content names them; content/README.md says how they are written.
namespace engine {

// Each is made once and shared for as long as somebody holds it. A broken file is thrown as a ContentError.
class Models {
public:
    static Models& Current();

    // "Cube", "Ball", "Quad" or "Tile", each 1 across, or a file of content/shapes. None if there is no such thing.
    std::shared_ptr<Mesh> FindShape(const std::string& name);
    // A file of content/materials, else a shader as it is. None where there are no shaders at all.
    std::shared_ptr<Material> FindMaterial(const std::string& name);

private:
    std::map<std::string, std::weak_ptr<Mesh>> shapes;
    std::map<std::string, std::weak_ptr<Material>> materials;
};

template <>
struct TextForm<std::shared_ptr<Mesh>> {
    static bool Parse(std::string_view text, std::shared_ptr<Mesh>& mesh);
    static std::string Print(const std::shared_ptr<Mesh>& mesh) { return mesh ? mesh->Name() : std::string(); }
};
template <>
struct TextForm<std::shared_ptr<Material>> {
    static bool Parse(std::string_view text, std::shared_ptr<Material>& material);
    static std::string Print(const std::shared_ptr<Material>& material);
};

DESCRIBE_ENUM(Blend, Opaque, Over, Add, Multiply)

// A mesh renderer that a file sets up. The fields are read once; code changes those of the renderer.
class Model : public MeshRenderer {
public:
    void SetTint(Color color);  // multiplies the shape's own colours

private:
    std::shared_ptr<Mesh> shape;
    std::shared_ptr<Material> material_;
    std::optional<Paint> tint;
    Blend blend = Blend::Opaque;  // what is blended hides nothing
    bool twoSided = false;
    DESCRIBE(Model, MeshRenderer, shape, material_, tint, blend, twoSided)

protected:
    void OnBuilt() override;
};

// A picture that covers the whole screen behind what other cameras see, if these clear only their depth.
class SceneBackdrop : public Camera {
public:
    SpriteRef sprite;
    Paint veil{Color{0, 0, 0, 0}};  // lies over it
    DESCRIBE(SceneBackdrop, Camera, sprite, veil)

protected:
    void OnBuilt() override;
    void OnLateUpdate() override;

private:
    Ref<MeshRenderer> picture;
};

}  // namespace engine
