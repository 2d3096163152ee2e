#pragma once
#include "MainGame/MainGame.h"
#include "core/Node.h"
#include "motion/Tween.h"

namespace MainGame {

// Rocks its node from side to side, as a speech bubble that wants to be noticed.
class WaveBubble : public Component {
public:
    void Play();
    void Stop();  // and stands as it did

    DESCRIBE(WaveBubble, Component, waveAngle, waveDuration, waveEase, waveLoops, playOnEnable, Play, Stop)

protected:
    void OnBuilt() override { baseRotation = node.Rotation(); }
    void OnEnabled() override;
    void OnDisabled() override { Stop(); }

private:
    float waveAngle = 12, waveDuration = 0.5f;  // degrees to each side, seconds for one way
    Ease waveEase = Ease::InOutSine;
    int waveLoops = -1;  // for ever
    bool playOnEnable = true;

    glm::quat baseRotation{1, 0, 0, 0};
    Tween waveTween;
};

}  // namespace MainGame
