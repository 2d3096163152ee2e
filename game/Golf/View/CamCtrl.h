#pragma once
#include <glm/ext/quaternion_float.hpp>

#include "Golf/View/Ball.h"
#include "ui/Theme.h"

namespace Golf {

enum class CameraMode : int32_t { Orbit, Transition, Follow, Frozen };

// Moves its node, which carries the camera: around the resting ball as the player drags, behind the ball in flight, and
// not at all once the ball has dropped. Its parent stands at the world's origin.
class CamCtrl : public Component {
public:
    CameraMode Mode() const { return currentMode; }
    bool CanMoveCamera() const;
    void SetLockState(bool locked) { isLocked = locked; }

    void ResetForNewRound();
    void SetHolePosition(glm::vec3 position) { holeWorldPos = position; }
    void SetInitialProjection(glm::vec3 ballPosition, glm::vec3 holePosition);  // behind the ball, at once
    void EnterFollowMode();
    void ExitFollowMode();
    void BeginModeTransition(CameraMode target, float seconds = -1);  // below 0: the usual time
    void FreezeAfterHole();

    DESCRIBE(CamCtrl, Component, ball, radiusXZ, rotateSensitivity, heightSensitivity, minHeightOffsetFromBall,
             maxHeightOffsetFromBall, minWorldMaxHeight, viewOffsetFromBall, collisionMask, cameraBuffer, followOffset,
             followSmooth, orbitSmooth, modeTransitionDuration, orbitReturnTransitionDuration, minFollowDistanceToBall,
             maxDirectionChangeSpeed)

protected:
    void OnCreated() override;
    void OnLateUpdate() override;

private:
    struct Pose {
        glm::vec3 position;
        glm::quat rotation;
    };
    void HandleCameraInput();
    void UpdateCameraTransform();
    void UpdateFollowCamera();
    void UpdateTransitionCamera();
    void TurnWithBall();
    void SyncOrbitToHoleAlignment();
    void EnforceMinHeight();
    void Approach(const Pose& target, float rate);

    Pose GetOrbitCameraTarget();
    Pose GetFollowCameraTarget();
    glm::vec3 ResolveCameraCollision(glm::vec3 ballPos, glm::vec3 targetPos) const;
    float InHeightRange(float height) const;
    glm::vec3 GetBallViewPosition() const;
    std::optional<glm::vec3> TowardsHole() const;
    Pose LookingAt(glm::vec3 point, glm::vec3 from) const;

    Ref<Ball> ball;
    float radiusXZ = 2;
    float rotateSensitivity = 0.2f, heightSensitivity = 0.04f;  // degrees and units for each pixel
    float minHeightOffsetFromBall = 2, maxHeightOffsetFromBall = 20, minWorldMaxHeight = 80;
    glm::vec3 viewOffsetFromBall{0, 1, 0};
    uint32_t collisionMask = Physics::AllLayers;
    float cameraBuffer = 0.05f;
    glm::vec3 followOffset{0, 7.5f, -12};
    float followSmooth = 4.2f, orbitSmooth = 6;
    float modeTransitionDuration = 0.5f, orbitReturnTransitionDuration = 1.5f;
    float minFollowDistanceToBall = 6, maxDirectionChangeSpeed = 30;

    Ref<GolfManager> golfManager;
    CameraMode currentMode = CameraMode::Orbit, transitionTargetMode = CameraMode::Orbit;
    bool isLocked = false;
    float yaw = 0, desiredY = 0;  // of the orbit: where it looks, and from how high
    float modeTransitionTimer = 0, dirDeviationTimer = 0;
    glm::vec3 smoothedVelocityDir{0, 0, 1}, launchDir{0, 0, 1};
    std::optional<glm::vec3> holeWorldPos;
    Pose frozenTarget{};
};

}  // namespace Golf
