/*
 * Rocks its node about its own z axis between -waveAngle and waveAngle, measured from
 * baseRotation, which Stop restores.
 */
#include "MainGame/Common/Effects/WaveBubble.h"

#include <glm/gtc/quaternion.hpp>

namespace MainGame {

void WaveBubble::OnEnabled() {
    if (playOnEnable) Play();
}

void WaveBubble::Play() {
    waveTween.Kill();
    // The base is copied, so a change to baseRotation shows only after the next Play.
    const auto tilt = [base = baseRotation](Node& bubble, float degrees) {
        bubble.SetRotation(base * glm::angleAxis(glm::radians(degrees), glm::vec3(0, 0, 1)));
    };
    waveTween = Tween::FromTo(node, tilt, -waveAngle, waveAngle, waveDuration);
    waveTween.SetEase(waveEase).SetLoops(waveLoops, Tween::Loop::BackAndForth);
    if (waveLoops < 0) waveTween.SetCalm();
}

void WaveBubble::Stop() {
    waveTween.Kill();
    node.SetRotation(baseRotation);
}

REGISTER(WaveBubble)

}  // namespace MainGame
