/*
 * Moves the child nodes by the tilt of the phone against a measured rest. Each frame reads a pose,
 * averages the first ones into `baseline`, then turns the difference into two angles, those into a
 * smoothed lean within the unit circle, and that into an offset for each layer. Gyroscope and
 * gravity share this path because both are kept as a vec4 of length 1. `tracking` starts afresh on
 * enabling, and the choice of sensor holds until the next one.
 */
#include "MainGame/Common/Effects/GyroParallaxLayer.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>

#include "core/Log.h"
#include "core/Now.h"
#include "device/Device.h"

namespace MainGame {

static constexpr float PositionEpsilon = 0.02f, SmoothSnapEpsilon = 0.0001f, MinLookZ = 0.05f, SensorReadyTimeout = 1;

static glm::vec4 AsPose(glm::quat rotation) {
    return {rotation.x, rotation.y, rotation.z, rotation.w};
}

static glm::quat AsRotation(glm::vec4 pose) {
    // The constructor of glm::quat takes w first, while a pose keeps it last.
    return {pose.w, pose.x, pose.y, pose.z};
}

void GyroParallaxLayer::OnEnabled() {
    tracking = {.gyroActive = source == TiltSource::Gyroscope ||
                              (source == TiltSource::Auto && Device::Current().Attitude().has_value())};
    if (!ReadSensor()) Log::Info("[GyroParallaxLayer] 此设备感觉不到倾斜，{} 保持不动", node.Name());
    RefreshLayers();
}

void GyroParallaxLayer::RefreshLayers() {
    layers.clear();
    for (Node* child : node.Children())
        if (child->HasRect()) layers.push_back({child, child->Layout().position, 1});
    if (layers.empty()) Log::Warning("[GyroParallaxLayer] {} 没有带矩形的子节点，视差不生效", node.Name());
    // Three children with a farWeight of 0.2 get 0.2, 0.6 and 1. A single child keeps the 1 it was
    // given above.
    for (size_t i = 0; i < layers.size(); ++i) {
        if (i < layerWeights.size())
            layers[i].weight = std::clamp(layerWeights[i], 0.f, 1.f);
        else if (layers.size() > 1)
            layers[i].weight = std::lerp(farWeight, 1.f, static_cast<float>(i) / static_cast<float>(layers.size() - 1));
    }
    Shift(tracking.smooth);
}

void GyroParallaxLayer::Recenter() {
    // During the warm-up there is no rest to replace yet, and the measuring simply goes on.
    if (tracking.baselineReady) baseline = tracking.current;
    tracking.steadyElapsed = 0;
    tracking.smooth = {0, 0};
    Shift(tracking.smooth);
}

void GyroParallaxLayer::OnUpdate() {
    const float seconds = FrameSeconds(Clock::Unscaled);
    if (seconds <= 0) return;
    const std::optional<Pose> reading = ReadSensor();
    if (reading) tracking.current = *reading;
    if (reading && !tracking.baselineReady) MeasureRest(seconds);
    // Without a reading the layers go home at once, but `smooth` is kept, and the lean resumes
    // from it.
    if (!reading || !tracking.baselineReady) return Shift({0, 0});
    ApplyTilt(LookAngles() * glm::vec2(invertX ? 1 : -1, invertY ? 1 : -1), seconds);
}

std::optional<GyroParallaxLayer::Pose> GyroParallaxLayer::ReadSensor() const {
    // A missing attitude reads as "not turned" and never as no reading; MeasureRest waits on that
    // value.
    if (tracking.gyroActive) return AsPose(Device::Current().Attitude().value_or(glm::quat(1, 0, 0, 0)));
    const glm::vec3 gravity = Device::Current().Gravity().value_or(glm::vec3(0));
    if (glm::dot(gravity, gravity) < 0.1f) return {};  // falling, or no sensor
    return Pose(glm::normalize(gravity), 0);
}

void GyroParallaxLayer::MeasureRest(float seconds) {
    if (tracking.gyroActive && tracking.warmupElapsed == 0) {
        // A gyroscope that has not woken yet says "not turned".
        tracking.sensorWaitElapsed += seconds;
        // A phone that really lies unturned is held up by this for one second at the longest.
        if (tracking.current.w > 0.999999f && tracking.sensorWaitElapsed < SensorReadyTimeout) return;
    }
    // A rotation and its negative are the same, and would cancel out.
    const bool opposite = tracking.gyroActive && glm::dot(tracking.current, tracking.sum) < 0;
    tracking.sum += opposite ? -tracking.current : tracking.current;
    tracking.warmupElapsed += seconds;
    if (tracking.warmupElapsed < baselineWarmup) return;
    // Dividing by the length gives the mean direction. A sum near zero has none, so the latest
    // pose stands in.
    baseline = glm::length(tracking.sum) > 0.001f ? glm::normalize(tracking.sum) : tracking.current;
    tracking.baselineReady = true;
}

glm::vec2 GyroParallaxLayer::LookAngles() const {
    // For small tilts the difference of two unit vectors is nearly the angle in radians: 10
    // degrees come out as 9.95.
    if (!tracking.gyroActive) return glm::degrees(glm::vec2(baseline - tracking.current));
    // The turn since the rest, seen from the rest itself, so it does not matter how the phone was
    // held at first.
    const glm::vec3 forward = glm::inverse(AsRotation(baseline)) * AsRotation(tracking.current) * glm::vec3(0, 0, 1);
    // Kept above zero, so that even a phone turned right over gives less than 90 degrees.
    const float depth = std::max(forward.z, MinLookZ);
    return glm::degrees(glm::vec2(std::atan2(forward.x, depth), std::atan2(-forward.y, depth)));
}

void GyroParallaxLayer::ApplyTilt(glm::vec2 tilt, float seconds) {
    const float angle = glm::length(tilt);
    if (autoRecenter) DriftToRest(angle, seconds);
    // Dividing by the larger of reference and angle keeps the length at 1 or below: 5 degrees give
    // 0.5, 14 give 1.
    const glm::vec2 wanted = angle <= deadZoneDeg ? glm::vec2(0) : tilt / std::max({referenceTiltDeg, 0.1f, angle});
    // The power makes the pace independent of the frame rate: 0.85 closes 15 percent of the gap in
    // a sixtieth of a second, 28 in a thirtieth.
    tracking.smooth += (wanted - tracking.smooth) * std::clamp(1 - std::pow(smoothing, seconds * 60), 0.f, 1.f);
    if (glm::length(tracking.smooth) < SmoothSnapEpsilon) tracking.smooth = {0, 0};
    Shift(tracking.smooth);
}

void GyroParallaxLayer::DriftToRest(float angle, float seconds) {
    // One frame beyond the limit starts the wait again.
    tracking.steadyElapsed = angle > recenterMaxTiltDeg ? 0 : tracking.steadyElapsed + seconds;
    if (angle > recenterMaxTiltDeg || tracking.steadyElapsed < recenterDelay) return;
    // After recenterTime about 37 percent of the tilt is left, whatever the frame rate.
    const float share = 1 - std::exp(-seconds / std::max(recenterTime, 0.05f));
    // Along the sphere on which both kinds of pose lie.
    baseline = glm::normalize(AsPose(glm::slerp(AsRotation(baseline), AsRotation(tracking.current), share)));
}

// The trembling of a sensor moves nothing; the way back is gone to its end.
void GyroParallaxLayer::Shift(glm::vec2 by) {
    const float least = by == glm::vec2(0) ? 0 : PositionEpsilon;
    for (const Layer& layer : layers) {
        const glm::vec2 target = layer.base + by * (maxOffset * layer.weight);
        if (layer.node && glm::distance(layer.node->Layout().position, target) > least)
            layer.node->SetAnchoredPosition(target);
    }
}

REGISTER(GyroParallaxLayer)

}  // namespace MainGame
