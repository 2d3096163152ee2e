#pragma once
#include <memory>

#include "graphics/Display.h"
#include "graphics/DrawList.h"

namespace engine {

class Renderer;
class RenderTexture;
class ShaderLibrary;

// A frame in a texture of its own, and its way from there to the screen:
//
//     picture --> trail (motion blur) --> window (colour fringes, vignette)
//        '------> glow (bloom) -------------^
class FrameApart {
public:
    explicit FrameApart(ShaderLibrary& shaders);

    void Fit(glm::ivec2 size, const Effects& effects);  // before the frame is drawn into the picture
    RenderTexture& Picture() const { return *picture; }
    bool KeepsBrightness() const { return wideRange; }  // beyond white
    // Leaves the renderer at the window.
    void Show(Renderer& renderer, const Effects& effects);

private:
    using Sheet = std::shared_ptr<RenderTexture>;
    void Copy(Renderer& renderer, const Sheet& from, RenderTexture* to, std::shared_ptr<Material> through,
              float alpha = 1);

    Sheet picture, trail, glow;  // the last two only while their effect is on
    bool wideRange = false;
    std::shared_ptr<Material> gather, finish;
    DrawPool pool;
    DrawItem rectangle{pool};
    DrawList list{pool};
};

}  // namespace engine
