#pragma once
#include "core/Component.h"

namespace engine {

// Where the player listens from; one of them is enough, on the main camera. Without any it is the world's origin.
class AudioListener : public Component {
protected:
    void OnLateUpdate() override;

private:
    DESCRIBE(AudioListener, Component)
};

}  // namespace engine
