/*
 * Gives a canvas a texture-sized orthographic view, so that it fits itself to the picture instead
 * of the screen.
 */
#include "ui/CanvasCamera.h"

#include "graphics/scenery/CameraView.h"
#include "ui/Canvas.h"

namespace engine {

void CanvasCamera::OnBuilt() {
    const glm::vec2 pixels = glm::max(glm::round(size * density), glm::vec2(1));
    picture = std::make_shared<RenderTexture>(glm::ivec2(pixels));

    const CameraView view{.orthographic = true, .halfHeight = size.y / 2, .pixels = {{0, 0}, pixels}};
    Canvas& canvas = node.GetOrAdd<Canvas>();
    canvas.space = CanvasSpace::Camera;
    canvas.takesHits = false;
    canvas.reference = size;
    // Comes last because it fits the canvas with the fields set above. With `size` as reference,
    // the scale follows the density.
    canvas.SetView(view.ViewProjection(), view.pixels);
}

REGISTER(CanvasCamera)

}  // namespace engine
