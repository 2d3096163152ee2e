#pragma once
#include <glm/mat4x4.hpp>
#include <memory>

#include "core/Color.h"
#include "graphics/Bitmap.h"
#include "graphics/FrameStatistics.h"

namespace engine {

class DrawList;
class Gpu;
class RenderTexture;
class ShaderLibrary;
class Window;

// Draws into the window and into render textures. A frame:
//
//     renderer.BeginFrame(clocks.scaled);
//     renderer.Clear(cream);
//     renderer.DrawOverlay(canvas);
//     renderer.EndFrame();
//     window.Present();
class Renderer {
public:
    Renderer(Window& window, ShaderLibrary& shaders);
    ~Renderer();

    // The time is what shaders see; it should stand still with the game.
    void BeginFrame(double seconds);
    // What this frame cost. Frames that nobody begins count towards the next one.
    const FrameStatistics& EndFrame();

    // Where the following calls draw; none for the window, as at the start of each frame.
    void SetTarget(RenderTexture* target);
    glm::ivec2 TargetSize() const { return targetSize; }
    void Clear(Color color);

    void Draw(DrawList& list, const glm::mat4& viewProjection);
    // List units are the target's pixels, from the lower left.
    void DrawOverlay(DrawList& list);

    // The target's pixels, with whatever has been drawn so far.
    Bitmap ReadPixels();

    // After Window::RecreateContext: everything is made again as it is drawn.
    void Restore();

private:
    Window& window;
    ShaderLibrary& shaders;
    std::unique_ptr<Gpu> gpu;
    std::shared_ptr<class Material> plain;  // for items without a material
    glm::ivec2 targetSize{0};
    FrameStatistics finished;
};

}  // namespace engine
