#pragma once
#include <cstdint>

namespace engine {

// Shaders give colours that are multiplied by their alpha. One that gives alpha 0 adds light under `Over` already.
enum class Blend : uint8_t { Opaque, Over, Add, Multiply };

// How a mesh's pixels meet those that are there. Front faces are clockwise on the screen.
struct RenderState {
    Blend blend = Blend::Opaque;
    bool twoSided = false;
    bool testsDepth = true;
    bool writesDepth = true;
    bool writesColor = true;
    bool operator==(const RenderState&) const = default;
};

}  // namespace engine
