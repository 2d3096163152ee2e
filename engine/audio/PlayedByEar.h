#pragma once
#include "core/Component.h"

namespace engine {

// On a scene whose game is played by ear: while it is there, sounds follow a finger as closely as the device can.
class PlayedByEar : public Component {
protected:
    void OnEnabled() override;
    void OnDisabled() override;

private:
    DESCRIBE(PlayedByEar, Component)
};

}  // namespace engine
