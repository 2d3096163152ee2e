#pragma once
#include <glm/vec2.hpp>
#include <string>

#include "graphics/Rect.h"

struct SDL_Window;

namespace engine {

// The game's window, or the phone's screen, with an OpenGL ES 3 context that is current on the thread that made it.
// Sizes are in pixels. Events come from SDL and are the device module's business.
class Window {
public:
    struct Options {
        std::string title;
        glm::ivec2 size{540, 960};
        // No display needed: the frame is only ever read back. Also chosen by SDL_VIDEODRIVER=offscreen.
        bool offscreen = false;
        int samples = 4;  // per pixel, for the edges of meshes; 1 switches it off
        bool waitsForDisplay = true;
        // A window that can be pulled into any shape keeps a part of a phone's or a tablet's shape for the game.
        bool staysUpright = false;
    };

    // Throws std::runtime_error with the system's reason.
    explicit Window(const Options& options);
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    // The part that the game has, in the middle of the whole surface. `Origin` counts from the lower left.
    glm::ivec2 Size() const;
    glm::ivec2 Origin() const { return (WholeSize() - Size()) / 2; }
    glm::ivec2 WholeSize() const;
    void Resize(glm::ivec2 size);
    int Samples() const { return options.samples; }

    // What notches, corners and bars cover. The device module knows it.
    const Insets& SafeArea() const { return safeArea; }
    void SetSafeArea(const Insets& insets) { safeArea = insets; }

    void Present();
    // How many of the display's frames each of ours waits for; 0: none. Of the context that is current.
    static int SwapInterval();
    static void SetSwapInterval(int frames);

    // Throws the context away and makes another, as a phone does to a sleeping game. Renderer::Restore must follow.
    void RecreateContext();

    SDL_Window* Handle() const { return window; }

private:
    SDL_Window* MakeWindow(glm::ivec2 size) const;
    void MakeContext();

    Options options;
    SDL_Window* window = nullptr;
    void* context = nullptr;
    Insets safeArea;
};

}  // namespace engine
