#pragma once
#include <glm/vec2.hpp>
#include <optional>
#include <string>
#include <vector>

#include "core/reflection/Reflect.h"

namespace engine {

// Steps of the costs that a scene may ask to have lowered: so far the size of the shadow map.
enum class QualityLevel : uint8_t { Balanced, High };
DESCRIBE_ENUM(QualityLevel, Balanced, High)

// How finely the renderer draws. It may change from frame to frame; a service.
struct Quality {
    // With either of these two the frame is drawn apart and then put on the screen, which costs a copy.
    std::optional<int> samples;  // per pixel, as far as the GPU has them; none: the window's own
    float renderScale = 1;       // pixels drawn for each of the screen's, along a side
    // For textures with mipmaps.
    bool anisotropic = false;
    int mipmapLimit = 0;  // how many of the finest levels are passed over
    QualityLevel level = QualityLevel::High;
    bool hdr = false;  // cameras may keep what is brighter than white
    bool operator==(const Quality&) const = default;
};

// What is done to the finished frame, which is drawn apart for it. 0 is none and 1 is strong.
struct Effects {
    float bloom = 0, motionBlur = 0, chromaticAberration = 0, vignette = 0;
    bool hdr = false;  // the brighter than white a thing is, the more it blooms
    bool Any() const { return bloom > 0 || motionBlur > 0 || chromaticAberration > 0 || vignette > 0; }
    bool operator==(const Effects&) const = default;
};

enum class DisplayMode : uint8_t { ExclusiveFullScreen, FullScreenWindow, Windowed };
DESCRIBE_ENUM(DisplayMode, ExclusiveFullScreen, FullScreenWindow, Windowed)

// The screen and the GPU of the window that is drawn in. While there is none, answers are empty and wishes do nothing.
namespace Display {

std::string GpuName();
std::string GpuVersion();
int GpuMegabytes();                     // 0 where it does not say, as on phones, whose GPU has no memory of its own
int LargestTexture();                   // pixels along a side
int Samples();                          // of the window itself
std::vector<glm::ivec2> Resolutions();  // each once, the largest first
void SetResolution(glm::ivec2 size);
DisplayMode Mode();
void SetMode(DisplayMode mode);

}  // namespace Display
}  // namespace engine
