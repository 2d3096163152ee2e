/*
 * Gives its node's canvas the view of the chosen or main camera, when enabled and again in each
 * late update.
 */
#include "ui/BeforeCamera.h"

#include "core/Application.h"
#include "ui/Canvas.h"

namespace engine {

void BeforeCamera::Follow() {
    const Camera* followed = camera ? camera.Get() : Application::Current().Service<Scenery>().MainCamera();
    // Without a camera the canvas keeps its last view.
    if (!followed) return;
    const CameraView view = followed->View();
    Canvas& canvas = node.GetOrAdd<Canvas>();
    canvas.space = CanvasSpace::Camera;
    canvas.SetView(view.ViewProjection(), view.pixels);
}

REGISTER(BeforeCamera)

}  // namespace engine
