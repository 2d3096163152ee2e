#pragma once
#include "graphics/scenery/Scenery.h"
#include "ui/Element.h"

namespace engine {

// On a canvas above all others: it stands in the world, fills what a camera sees and follows that camera. It is drawn
// after the scenery and below the canvases of the screen.
//
//     <Camera name="camera" orthographic="true" halfHeight="5"/>
//     <Canvas planeDistance="10" BeforeCamera.camera="camera"> … </Canvas>
class BeforeCamera : public Element {
public:
    Ref<Camera> camera;  // none: the main one
    DESCRIBE(BeforeCamera, Element, camera)

protected:
    void OnEnabled() override { Follow(); }
    void OnLateUpdate() override { Follow(); }

private:
    void Follow();
};

}  // namespace engine
