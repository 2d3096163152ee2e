#pragma once
#include <optional>
#include <vector>

#include "MainGame/MainGame.h"
#include "core/Node.h"

namespace MainGame {

enum class TiltSource : int32_t { Auto, Gyroscope, Accelerometer };
DESCRIBE_ENUM(TiltSource, Auto, Gyroscope, Accelerometer)

// Shifts its children, the front ones most, when the phone is tilted from the way in which it was held at first. A
// phone that is held still at a slight angle has a new rest after a while. Without a sensor nothing moves.
class GyroParallaxLayer : public Component {
public:
    static constexpr bool HasRectangle = true;

    TiltSource source = TiltSource::Auto;  // the gyroscope, where there is one
    bool invertX = false, invertY = false;
    float maxOffset = 28;  // of the front layer at full tilt
    float referenceTiltDeg = 10, deadZoneDeg = 1.2f;
    float smoothing = 0.85f;          // what is left of a difference after a sixtieth of a second
    float farWeight = 0.2f;           // of the first child; the last has 1
    std::vector<float> layerWeights;  // in place of those, as far as it goes
    float baselineWarmup = 0.25f;     // seconds over which the rest is measured
    bool autoRecenter = true;
    float recenterMaxTiltDeg = 10, recenterDelay = 4, recenterTime = 2;

    void Recenter();       // as it is held now is the rest
    void RefreshLayers();  // after children have come, gone or moved

    DESCRIBE(GyroParallaxLayer, Component, source, invertX, invertY, maxOffset, referenceTiltDeg, deadZoneDeg,
             smoothing, farWeight, layerWeights, baselineWarmup, autoRecenter, recenterMaxTiltDeg, recenterDelay,
             recenterTime, Recenter, RefreshLayers)

protected:
    void OnEnabled() override;
    void OnUpdate() override;
    void OnDisabled() override { Shift({0, 0}); }

private:
    // How the phone is held, of length 1: the four numbers of a rotation, or the direction of gravity and 0.
    using Pose = glm::vec4;
    struct Layer {
        Ref<Node> node;
        glm::vec2 base;
        float weight;
    };
    struct Tracking {
        bool gyroActive = false, baselineReady = false;
        float sensorWaitElapsed = 0, warmupElapsed = 0, steadyElapsed = 0;
        Pose sum{0}, current{0};
        glm::vec2 smooth{0};  // within the unit circle
    };

    std::optional<Pose> ReadSensor() const;
    void MeasureRest(float seconds);
    glm::vec2 LookAngles() const;  // degrees
    void ApplyTilt(glm::vec2 tilt, float seconds);
    void DriftToRest(float angle, float seconds);
    void Shift(glm::vec2 by);

    std::vector<Layer> layers;
    Tracking tracking;
    Pose baseline{0};
};

}  // namespace MainGame
