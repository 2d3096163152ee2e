/*
 * Turns the names that content uses into meshes and materials, and sets up the renderers that
 * carry them. A name goes from TextForm to Models, which returns the living object or makes it
 * from a built-in, a file or a plain shader. Failure travels two ways: an unknown name makes Parse
 * return false, while a broken file throws a ContentError with its path. Model and SceneBackdrop
 * apply their described fields once they are built, and the backdrop refits its picture in every
 * late update.
 */
#include "models/Models.h"

#include <fmt/format.h>

#include <pugixml.hpp>

#include "core/Application.h"
#include "core/reflection/Template.h"
#include "graphics/Texture.h"
#include "models/Shape.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"

namespace engine {
namespace {

// Gives nothing both when the file is missing and when no reader has been set, so callers treat
// the two alike.
std::optional<std::string> ReadContent(const std::string& file) {
    const auto& read = Application::Current().Service<Templates>().read;
    return read ? read(file) : std::nullopt;
}

std::shared_ptr<Material> PlainMaterial(const std::string& shader) {
    return Application::Current().Service<Interface>().SharedMaterial(shader);
}

std::shared_ptr<Mesh> Tile() {
    std::vector<MeshVertex> corners;
    // Lies flat at height 0 around the origin: the corner with uv (1, 0) is at x 0.5, z -0.5.
    for (const glm::vec2 uv : {glm::vec2(0, 0), glm::vec2(0, 1), glm::vec2(1, 1), glm::vec2(1, 0)})
        corners.push_back({.position = {uv.x - 0.5f, 0, uv.y - 0.5f}, .uv = uv});
    auto mesh = std::make_shared<Mesh>("Tile");
    mesh->Set(corners, std::array<uint16_t, 6>{0, 1, 2, 0, 2, 3});
    return mesh;
}

std::shared_ptr<Mesh> MakeShape(const std::string& name) {
    // Built-in names come first, so a file called Cube.xml would not be looked at.
    if (name == "Cube") return Mesh::Cube();
    if (name == "Quad") return Mesh::Quad();
    if (name == "Tile") return Tile();
    if (name == "Ball") return Shape{{{.form = ShapeForm::Ball}}}.ToMesh(name);
    const std::string file = "shapes/" + name + ".xml";
    const auto text = ReadContent(file);
    if (!text) return nullptr;
    try {
        return ReadData<Shape>(*text, file).ToMesh(name);
    } catch (const std::logic_error& error) {
        throw ContentError(file, 1, error.what());
    }
}

// A picture lies somewhere on its texture: a shader learns where from the vector NAMEArea.
bool SetProperty(Material& material, const std::string& name, std::string_view text) {
    const ShaderProperty* property = material.GetShader()->Find(PropertyId(name));
    // False for an unknown property as for an unreadable value; MakeMaterial makes the error
    // message out of it.
    if (!property) return false;
    if (property->type == ShaderProperty::Type::Texture) {
        const SpriteRef sprite = Application::Current().Service<Sprites>().Find(text);
        if (!sprite) return false;
        material.Set(property->id, sprite->texture);
        // A picture in the left half of its texture gives (0, 0, 0.5, 1).
        material.Set(PropertyId(name + "Area"), glm::vec4(sprite->uv.min, sprite->uv.max));
    } else if (float number = 0; property->type == ShaderProperty::Type::Float) {
        if (!TypeOf<float>().parse(&number, text)) return false;
        // Vectors are tried as a colour first and as four numbers only if that fails, so a text
        // that reads as both is a colour.
        material.Set(property->id, number);
    } else if (Paint color; TextForm<Paint>::Parse(text, color)) {
        material.Set(property->id, color);
    } else {
        Insets four;
        if (!TextForm<Insets>::Parse(text, four)) return false;
        material.Set(property->id, glm::vec4(four.left, four.top, four.right, four.bottom));
    }
    return true;
}

std::shared_ptr<Material> MakeMaterial(const std::string& name) {
    const std::string file = "materials/" + name + ".xml";
    const auto text = ReadContent(file);
    // Without a file the name is that of a shader, and the caller gets the interface's shared
    // material itself, not a copy.
    if (!text) return PlainMaterial(name);
    pugi::xml_document document;
    if (const auto result = document.load_string(text->c_str()); !result)
        throw ContentError(file, 1, result.description());
    pugi::xml_node root = document.document_element();
    const auto plain = PlainMaterial(root.attribute("shader").value());
    if (!plain) return nullptr;
    // Taken out before the loop below, which hands every attribute left to the shader as a
    // property.
    root.remove_attribute("shader");
    // A copy, since the plain material is shared and the values of this file must not show
    // wherever else the shader is used.
    auto material = std::make_shared<Material>(*plain);
    for (const pugi::xml_attribute value : root.attributes())
        if (!SetProperty(*material, value.name(), value.value()))
            throw ContentError(file, 1, fmt::format("the shader takes no {}=\"{}\"", value.name(), value.value()));
    return material;
}

template <class T>
std::shared_ptr<T> Shared(std::map<std::string, std::weak_ptr<T>>& known, const std::string& name,
                          std::shared_ptr<T> (*make)(const std::string&)) {
    // The map holds weak pointers, so a thing that nobody uses is freed and made again when next
    // asked for, from the file as it then is. A null result is not remembered either: a missing
    // name is looked up anew each time.
    std::shared_ptr<T> thing = known[name].lock();
    if (!thing) known[name] = thing = make(name);
    return thing;
}

}  // namespace

REGISTER(Model, SceneBackdrop)

Models& Models::Current() {
    return Application::Current().Service<Models>();
}

std::shared_ptr<Mesh> Models::FindShape(const std::string& name) {
    return Shared(shapes, name, MakeShape);
}

std::shared_ptr<Material> Models::FindMaterial(const std::string& name) {
    return Shared(materials, name, MakeMaterial);
}

bool TextForm<std::shared_ptr<Mesh>>::Parse(std::string_view text, std::shared_ptr<Mesh>& mesh) {
    mesh = text.empty() ? nullptr : Models::Current().FindShape(std::string(text));
    // An empty text is a valid way to say "no mesh"; only a name that leads nowhere fails.
    return mesh || text.empty();
}

bool TextForm<std::shared_ptr<Material>>::Parse(std::string_view text, std::shared_ptr<Material>& material) {
    material = text.empty() ? nullptr : Models::Current().FindMaterial(std::string(text));
    // A name that ends at the fallback shader is refused. No material at all passes, so scenes can
    // also be built where there are no shaders.
    return !material || !material->GetShader()->IsFallback();
}

std::string TextForm<std::shared_ptr<Material>>::Print(const std::shared_ptr<Material>& material) {
    return material ? material->GetShader()->Name() : std::string();
}

void Model::OnBuilt() {
    mesh = shape;
    material = material_;
    state = {.blend = blend, .twoSided = twoSided, .writesDepth = blend == Blend::Opaque};
    // Without a tint the property stays unset, and JoinedModels keeps such models apart from
    // tinted ones.
    if (tint) SetTint(*tint);
}

void Model::SetTint(Color color) {
    tint = color;
    // Set on this renderer's own properties, so others that share the material keep their colour.
    properties.Set("_BaseColor", color);
}

void SceneBackdrop::OnBuilt() {
    order = -100;
    layers = 1u << BackdropLayer;
    orthographic = true;
    picture = &node.AddChild("picture").Add<MeshRenderer>();
    picture->layer = BackdropLayer;
    picture->mesh = Models::Current().FindShape("Quad");
    picture->material = Models::Current().FindMaterial("Unlit");
    picture->state.blend = Blend::Over;
    picture->node.SetPosition({0, 0, 1});
    // Fits the picture at once, so that it is right before the first late update.
    OnLateUpdate();
}

// The veil is the ground, and shows through the picture.
void SceneBackdrop::OnLateUpdate() {
    background = veil.WithAlpha(255);
    picture->SetEnabled(sprite != nullptr);
    if (!sprite) return;
    // The larger factor covers the screen and lets the rest hang over. On 1280 by 720 a picture of
    // 640 by 640 has factors 2 and 1.125, and becomes 1280 by 1280. The lower limit of 1 keeps the
    // sizes above zero on an empty screen.
    const glm::vec2 screen = glm::max(Pixels().Size(), 1.0f), enlarged = screen / sprite->size;
    // Half the height in pixels makes one unit of space one pixel, the measure in which the
    // picture is scaled below.
    halfHeight = screen.y / 2;
    picture->node.SetScale({sprite->size * std::max(enlarged.x, enlarged.y), 1});
    picture->properties.Set("_BaseMap", sprite->texture);
    picture->properties.Set("_BaseMapArea", glm::vec4(sprite->uv.min, sprite->uv.max));
    // Blending the picture at 255 minus the veil's alpha over the veil's colour looks the same as
    // laying the veil over it: at 64 the picture counts 191 parts and the veil 64.
    picture->properties.Set("_BaseColor", Color().WithAlpha(255 - veil.alpha));
}

}  // namespace engine
