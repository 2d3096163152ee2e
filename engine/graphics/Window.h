#pragma once
#include <glm/vec2.hpp>
#include <string>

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
        // Packaged pictures go to the GPU as they are, as on every phone. A computer's driver takes them, too, but
        // unpacks them itself in the frame that first shows them; so there workers do it before.
        bool packedPictures = false;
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
    // Width and height change places, also those of the shape that it keeps for the game: as when a phone is turned.
    void Turn();
    int Samples() const { return options.samples; }
    bool TakesPackedPictures() const { return options.packedPictures; }

    void Present();
    // How many of the display's frames each of ours waits for; 0: none. Of the context that is current.
    static int SwapInterval();
    static void SetSwapInterval(int frames);

    // Throws the context away and makes another, as a phone does to a sleeping game.
    void RecreateContext();
    // The system has done so itself.
    void TakeNewContext();
    // Counts them: another number, and nothing is left on the GPU.
    int ContextNumber() const { return contextNumber; }

    SDL_Window* Handle() const { return window; }

private:
    SDL_Window* MakeWindow(glm::ivec2 size) const;
    void MakeContext();

    Options options;
    SDL_Window* window = nullptr;
    bool liesOnItsSide = false;
    void* context = nullptr;
    int contextNumber = 0;
};

}  // namespace engine
