/*
 * Answers questions about the graphics card and the window, and changes the window's size and
 * mode, through whichever window has the current OpenGL context. Without one, queries return
 * empty, zero or windowed, and the setters do nothing.
 */
#include "graphics/Display.h"

#include <SDL.h>
#include <epoxy/gl.h>

#include <algorithm>

namespace engine::Display {

// SDL keeps the current context per thread, so another thread than the drawing one gets null here.
static SDL_Window* Shown() {
    return SDL_WasInit(SDL_INIT_VIDEO) ? SDL_GL_GetCurrentWindow() : nullptr;
}

static std::string Ask(GLenum what) {
    const auto* answer = Shown() ? glGetString(what) : nullptr;
    return answer ? reinterpret_cast<const char*>(answer) : "";
}

std::string GpuName() {
    return Ask(GL_RENDERER);
}

std::string GpuVersion() {
    return Ask(GL_VERSION);
}

int GpuMegabytes() {
    int kilobytes = 0;
    // The query exists only with this NVIDIA extension; elsewhere the answer stays 0.
    if (Shown() && epoxy_has_gl_extension("GL_NVX_gpu_memory_info"))
        glGetIntegerv(GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX, &kilobytes);
    return kilobytes / 1024;
}

int LargestTexture() {
    int pixels = 0;
    if (Shown()) glGetIntegerv(GL_MAX_TEXTURE_SIZE, &pixels);
    return pixels;
}

int Samples() {
    int samples = 0;
    if (Shown()) SDL_GL_GetAttribute(SDL_GL_MULTISAMPLESAMPLES, &samples);
    return samples;
}

std::vector<glm::ivec2> Resolutions() {
    std::vector<glm::ivec2> sizes;
    const int display = Shown() ? SDL_GetWindowDisplayIndex(Shown()) : -1;
    for (int i = 0; display >= 0 && i < SDL_GetNumDisplayModes(display); ++i) {
        SDL_DisplayMode mode;
        if (SDL_GetDisplayMode(display, i, &mode) != 0 || mode.w <= 0) continue;
        // SDL lists a size once for each refresh rate and format, but here it is wanted once.
        if (const glm::ivec2 size(mode.w, mode.h); std::ranges::find(sizes, size) == sizes.end()) sizes.push_back(size);
    }
    return sizes;
}

void SetResolution(glm::ivec2 size) {
    if (!Shown()) return;
    const SDL_DisplayMode mode{.w = size.x, .h = size.y};
    // The mode applies to exclusive full screen, the size below to a window.
    SDL_SetWindowDisplayMode(Shown(), &mode);
    SDL_SetWindowSize(Shown(), size.x, size.y);
}

DisplayMode Mode() {
    // The desktop flag contains the plain full-screen bit, so the whole mask must match before the
    // single bit is tested.
    const Uint32 flags = Shown() ? SDL_GetWindowFlags(Shown()) & SDL_WINDOW_FULLSCREEN_DESKTOP : 0;
    return flags == SDL_WINDOW_FULLSCREEN_DESKTOP ? DisplayMode::FullScreenWindow
           : flags                                ? DisplayMode::ExclusiveFullScreen
                                                  : DisplayMode::Windowed;
}

void SetMode(DisplayMode mode) {
    // Indexed by the value of DisplayMode, so the order must follow that enum.
    constexpr Uint32 Flags[] = {SDL_WINDOW_FULLSCREEN, SDL_WINDOW_FULLSCREEN_DESKTOP, 0};
    if (Shown()) SDL_SetWindowFullscreen(Shown(), Flags[static_cast<int>(mode)]);
}

}  // namespace engine::Display
