/*
 * Opens an SDL window with an OpenGL ES 3 context, or a surface without a display, and keeps the
 * two together through resizing, turning and the loss of the context. The constructor starts SDL's
 * video, makes the window and then the context, and the destructor undoes this in reverse. Size
 * works out the part of the surface that the game gets from what WholeSize reads. Whenever a
 * context is made or taken over, the context number rises.
 */
#include "graphics/Window.h"

#include <SDL.h>

#include <algorithm>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace engine {
namespace {

[[noreturn]] void Fail(const char* what) {
    throw std::runtime_error(std::string("[Window] ") + what + ": " + SDL_GetError());
}

glm::ivec2 Turned(glm::ivec2 size) {
    return {size.y, size.x};
}

}  // namespace

Window::Window(const Options& wanted) : options(wanted) {
    // Must come before video starts. The override priority also beats a driver named in the
    // environment.
    if (options.offscreen) SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
#if defined(__ANDROID__) || defined(__IPHONEOS__)
    options.staysUpright = false;  // a phone is turned on purpose, for a film
    options.packedPictures = true;
#endif
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");  // an interrupted program ends
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) Fail("There is no video output");
    // SDL is asked which driver it took, since the environment can choose offscreen as well;
    // Resize depends on the answer.
    options.offscreen = std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen";
    if (options.offscreen) options.samples = 1;  // a GPU in software takes its time for more, but shows only one
    try {
        window = MakeWindow(options.size);
        MakeContext();
    } catch (...) {
        // The destructor doesn't run when a constructor throws, so what was already made is undone
        // here.
        if (window) SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        throw;
    }
}

Window::~Window() {
    SDL_GL_DeleteContext(context);
    SDL_DestroyWindow(window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

SDL_Window* Window::MakeWindow(glm::ivec2 size) const {
    // SDL picks the pixel format while it creates the window, so these are set before each one,
    // also before the replacement in Resize.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_RED_SIZE, 8);
    SDL_GL_SetAttribute(SDL_GL_GREEN_SIZE, 8);
    SDL_GL_SetAttribute(SDL_GL_BLUE_SIZE, 8);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
    SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 8);
    SDL_GL_SetAttribute(SDL_GL_MULTISAMPLEBUFFERS, options.samples > 1);
    SDL_GL_SetAttribute(SDL_GL_MULTISAMPLESAMPLES, options.samples > 1 ? options.samples : 0);
    const Uint32 flags = SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI;
    SDL_Window* made =
        SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.x, size.y, flags);
    if (!made) Fail("The window can't be opened");
    return made;
}

void Window::MakeContext() {
    context = SDL_GL_CreateContext(window);
    if (!context) Fail("The device has no OpenGL ES 3");
    SDL_GL_SetSwapInterval(options.waitsForDisplay ? 1 : 0);
    ++contextNumber;
}

glm::ivec2 Window::Size() const {
    const glm::ivec2 whole = WholeSize();
    if (!options.staysUpright) return whole;
    const glm::ivec2 upright = liesOnItsSide ? Turned(whole) : whole;
    // Worked out upright and turned back afterwards. A surface of 1000 x 1000 gives 750 x 1000, as
    // 1000 * 3 / 4 is 750; one of 540 x 1500 gives 540 x 1260, as 540 * 21 / 9 is 1260.
    const glm::ivec2 part{std::min(upright.x, upright.y * 3 / 4),
                          std::min(upright.y, upright.x * 21 / 9)};  // from 3:4 to 9:21
    return liesOnItsSide ? Turned(part) : part;
}

glm::ivec2 Window::WholeSize() const {
    glm::ivec2 size;
    SDL_GL_GetDrawableSize(window, &size.x, &size.y);
    return size;
}

void Window::Resize(glm::ivec2 size) {
    if (!options.offscreen) {
        SDL_SetWindowSize(window, size.x, size.y);
        return;
    }
    // A surface without a display keeps its first size, so the context moves to another one.
    SDL_Window* other = MakeWindow(size);
    // The context moves before the old window goes, so it keeps a surface and all its objects.
    if (SDL_GL_MakeCurrent(other, context) != 0) Fail("The window can't be resized");
    SDL_DestroyWindow(std::exchange(window, other));
}

void Window::Turn() {
    glm::ivec2 size;
    // Asks for the window's size and not for WholeSize: Resize takes window units, which differ
    // from pixels on a high-density display.
    SDL_GetWindowSize(window, &size.x, &size.y);
    liesOnItsSide = !liesOnItsSide;
    Resize(Turned(size));
}

int Window::SwapInterval() {
    return SDL_GL_GetSwapInterval();
}

void Window::SetSwapInterval(int frames) {
    SDL_GL_SetSwapInterval(frames);
}

void Window::Present() {
    SDL_GL_SwapWindow(window);
}

void Window::RecreateContext() {
    SDL_GL_DeleteContext(context);
    MakeContext();
}

void Window::TakeNewContext() {
    context = SDL_GL_GetCurrentContext();
    ++contextNumber;
}

}  // namespace engine
