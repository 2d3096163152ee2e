#pragma once
#include <glm/vec4.hpp>
#include <memory>
#include <span>
#include <vector>

#include "core/maths/Color.h"
#include "graphics/gpu/Shader.h"

namespace engine {

class Texture;

// Values for shader properties, by name. Setting a value that is already there allocates nothing. Values of names that
// a shader doesn't declare are kept, and ignored by it.
class PropertyBlock {
public:
    void Set(PropertyId id, float value) { Store(id, ShaderProperty::Type::Float, &value, 1); }
    void Set(PropertyId id, const glm::vec4& value) { Store(id, ShaderProperty::Type::Vector, &value.x, 4); }
    void Set(PropertyId id, Color value) { Set(id, value.ToVector()); }
    void Set(PropertyId id, std::span<const float> values) {
        Store(id, ShaderProperty::Type::Float, values.data(), values.size());
    }
    void Set(PropertyId id, std::span<const glm::vec4> values) {
        Store(id, ShaderProperty::Type::Vector, values.empty() ? nullptr : &values[0].x, values.size() * 4);
    }
    void Set(PropertyId id, std::shared_ptr<Texture> texture);
    void Remove(PropertyId id);

    bool Has(PropertyId id) const { return Find(id); }
    // Empty if there is no value of this kind.
    std::span<const float> Values(PropertyId id, ShaderProperty::Type type) const;
    const std::shared_ptr<Texture>& TextureOf(PropertyId id) const;

private:
    struct Entry {
        PropertyId id;
        ShaderProperty::Type type;
        uint32_t first, count;  // in `numbers`; for a texture, `first` is its place in `textures`
    };
    const Entry* Find(PropertyId id) const;
    void Store(PropertyId id, ShaderProperty::Type type, const float* values, size_t count);

    std::vector<Entry> entries;
    std::vector<float> numbers;
    std::vector<std::shared_ptr<Texture>> textures;
};

// A shader with values. Copies are independent. How the result is blended, masked and depth-tested is no part of it:
// see RenderState and DrawState.
class Material : public PropertyBlock {
public:
    explicit Material(std::shared_ptr<Shader> shader) : shader(std::move(shader)) {}

    const std::shared_ptr<Shader>& GetShader() const { return shader; }
    // Keeps all values.
    void SetShader(std::shared_ptr<Shader> newShader) { shader = std::move(newShader); }
    bool Declares(PropertyId id) const { return shader->Find(id); }

    // The value set here, else the shader's default, else zero.
    float GetFloat(PropertyId id) const;
    glm::vec4 GetVector(PropertyId id) const;

private:
    std::span<const float> ValuesOrDefaults(PropertyId id, ShaderProperty::Type type) const;
    std::shared_ptr<Shader> shader;
};

}  // namespace engine
