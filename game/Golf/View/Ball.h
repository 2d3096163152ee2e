/*
 * Declares the ball's state, its tuning values and the calls that drive a shot. Two enums hold
 * that state: one tells whether the ball moves, the other how far the player has got with the
 * shot. A launch phase other than None occurs only while the ball is stationary. Callers go
 * through BeginAimPhase and BeginPowerPhase, or hand a velocity straight to QueueLaunch.
 */
#pragma once
#include <vector>

#include "MiniGames/MiniGames.h"
#include "graphics/scenery/Scenery.h"
#include "physics/Physics.h"

namespace Golf {
using namespace MiniGames;

// Only declared here, since CamCtrl.h itself includes this header.
class CamCtrl;
class GolfManager;

enum class MotionState : int32_t { Moving, Stationary };
enum class LaunchPhase : int32_t { None, Aiming, Power };

// Damping for one kind of surface, copied onto the body as a pair so that the two values never mix
// between surfaces.
struct DragPreset {
    float drag = 0, angularDrag = 0;
    DESCRIBE(DragPreset, Record, drag, angularDrag)
};

// The shot: aim, power, flight and roll, until the ball rests again. Its node has a Rigidbody.
class Ball : public Component {
public:
    bool IsStationary() const { return currentMotionState == MotionState::Stationary; }
    bool IsInAimPhase() const { return currentLaunchPhase == LaunchPhase::Aiming; }
    bool IsInLaunchControl() const { return currentLaunchPhase != LaunchPhase::None; }
    // Valid once OnCreated has succeeded, as that throws when no Rigidbody is found.
    Rigidbody& Body() const { return *rb; }

    // False when it is not their turn.
    bool BeginAimPhase();
    bool BeginPowerPhase();
    glm::vec3 GetLaunchDirection() const;
    // A second call before that step replaces the first velocity, and coming to rest or a reset
    // discards it.
    void QueueLaunch(glm::vec3 velocity);  // it leaves with the next physics step

    void ResetBall(glm::vec3 position);
    DragPreset GetSurfaceDragPreset() const;

    Event<> OnBallLaunched;  // it has its velocity by then

    DESCRIBE(Ball, Component, rb, camCtrl, aimLine, stopSpeedThreshold, defaultPower, minPower, maxPower, yawMin,
             yawMax, pitchMin, pitchMax, aimSensitivity, powerSensitivity, lineWidth, lineSegmentCount,
             trajectoryTimeStep, trajectoryMaxTime, trajectoryCollisionMask, sandDragPreset, groundDragPreset,
             skyDragPreset, greenDragPreset, greenTerrainLayer, surfaceProbeOffset, surfaceProbeExtraDistance,
             terrainIgnoreAfterLaunchDuration)

protected:
    void OnCreated() override;
    void OnPhysicsStep() override;
    void OnUpdate() override;

private:
    void EnterStationaryState();
    void EnterMovingState();
    void ExecuteQueuedLaunch();
    void ApplyDragPreset(DragPreset preset);
    bool IsOnGreenLayer(const Physics::Hit& hit) const;
    void Enter(Collider& trigger);
    void Bump(Collider& other, float speed);

    glm::vec3 GetCameraForwardDirection() const;
    void HandleAimingInput();
    void HandlePowerInputAndQueueLaunch();
    void SetupAimLine();
    void DrawAimLine();

    Ref<Rigidbody> rb;
    Ref<CamCtrl> camCtrl;
    Ref<LineRenderer> aimLine;
    // In units a second; a moving ball slower than this is brought to a full stop.
    float stopSpeedThreshold = 0.01f;
    float defaultPower = 5, minPower = 0.1f, maxPower = 30;        // units a second
    float yawMin = -20, yawMax = 20, pitchMin = 0, pitchMax = 70;  // degrees
    float aimSensitivity = 0.15f, powerSensitivity = 0.06f;        // for each pixel
    float lineWidth = 0.06f;
    int lineSegmentCount = 32;
    float trajectoryTimeStep = 0.08f, trajectoryMaxTime = 3;
    uint32_t trajectoryCollisionMask = Physics::AllLayers;
    // Each pair is linear drag, then angular drag. Sand brakes hardest, and the green less than
    // ordinary ground.
    DragPreset sandDragPreset{3, 2}, groundDragPreset{0.2f, 0.05f}, skyDragPreset{0, 0.05f};
    DragPreset greenDragPreset{0.05f, 0.02f};
    std::string greenTerrainLayer;
    float surfaceProbeOffset = 0.02f, surfaceProbeExtraDistance = 0.12f;
    // In seconds, counted down by physics steps.
    float terrainIgnoreAfterLaunchDuration = 0.1f;

    Ref<GolfManager> golfManager;
    MotionState currentMotionState = MotionState::Stationary;
    LaunchPhase currentLaunchPhase = LaunchPhase::None;
    // The offsets are in degrees and relative to baseDirection.
    float currentPower = 0, yawOffset = 0, pitchOffset = 0, terrainIgnoreTimer = 0;
    bool waitForPowerInputRelease = false, powerAdjusted = false;
    glm::vec3 baseDirection{0, 0, 1}, lastPosition{0};
    std::optional<glm::vec3> queuedLaunchVelocity;
    // Kept between frames so that drawing the line can reuse its memory.
    std::vector<glm::vec3> trajectory;
};

}  // namespace Golf
