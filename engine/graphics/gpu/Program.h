#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "graphics/gpu/ContextLife.h"
#include "graphics/gpu/Shader.h"

namespace engine {

// Uniforms that the renderer sets for all shaders.
enum class Global : uint8_t {
    Time,
    LeastCover,
    ViewProjection,
    Veils,
    Veil,
    ObjectToWorld,
    CameraPosition,
    TowardsLight,
    Light,
    Sky,
    Equator,
    Ground,
    ToShadowMap,
    ShadowTexel,
    Count
};
constexpr size_t GlobalCount = static_cast<size_t>(Global::Count);

// What a shader is compiled for, each when it is first wanted: so nobody pays for what he does not use.
enum class Variant : uint8_t {
    Plain,
    Masking,   // MASK: leaves out the pixels that are less than half opaque
    Casting,   // CASTING: depth alone, for the shadow map
    Shadowed,  // SHADOWED: reads the shadow map
    Count
};

// A shader as the GPU has it.
struct Program {
    struct Uniform {
        const ShaderProperty* property;
        int location;
        int unit;                 // of a texture
        int picture;              // which of an item's pictures it is; below 0: none
        std::vector<float> sent;  // what the GPU knows; only differences are sent
    };
    GpuName name;
    std::vector<Uniform> uniforms;
    std::array<int, GlobalCount> globals{};           // locations
    std::array<uint32_t, GlobalCount> sentGlobals{};  // versions
};

struct Shader::Programs {
    std::array<Program, static_cast<size_t>(Variant::Count)> variants;
};

}  // namespace engine
