#pragma once
#include <memory>

#include "graphics/Texture.h"
#include "ui/Element.h"

namespace engine {

// On a canvas above all others: it is drawn into a texture in place of the screen, on a clear ground, and takes no
// touches. A RawImage shows the picture, as often and wherever it is wanted.
//
//     <Canvas CanvasCamera.size="840 420"> … </Canvas>
class CanvasCamera : public Element {
public:
    glm::vec2 size{1080, 1920};  // of the canvas, in its units
    float density = 1;           // pixels a unit

    const std::shared_ptr<RenderTexture>& Picture() const { return picture; }
    DESCRIBE(CanvasCamera, Element, size, density)

protected:
    void OnBuilt() override;

private:
    std::shared_ptr<RenderTexture> picture;
};

}  // namespace engine
