#pragma once
#include <glm/vec2.hpp>
#include <optional>
#include <string>
#include <vector>

#include "core/reflection/Reflect.h"

namespace engine {

// How finely the renderer draws. It may change from frame to frame; a service.
struct Quality {
    // With either of these two the frame is drawn apart and then put on the screen, which costs a copy.
    std::optional<int> samples;  // per pixel, as far as the GPU has them; none: the window's own
    float renderScale = 1;       // pixels drawn for each of the screen's, along a side
    // For textures with mipmaps.
    bool anisotropic = false;
    int mipmapLimit = 0;  // how many of the finest levels are passed over
    bool operator==(const Quality&) const = default;
};

enum class DisplayMode : uint8_t { ExclusiveFullScreen, FullScreenWindow, Windowed };
DESCRIBE_ENUM(DisplayMode, ExclusiveFullScreen, FullScreenWindow, Windowed)

// The screen and the GPU of the window that is drawn in. While there is none, answers are empty and wishes do nothing.
namespace Display {

std::string GpuName();
std::string GpuVersion();
int GpuMegabytes();                     // 0 where it does not say, as on phones, whose GPU has no memory of its own
int Samples();                          // of the window itself
std::vector<glm::ivec2> Resolutions();  // each once, the largest first
void SetResolution(glm::ivec2 size);
DisplayMode Mode();
void SetMode(DisplayMode mode);

}  // namespace Display
}  // namespace engine
