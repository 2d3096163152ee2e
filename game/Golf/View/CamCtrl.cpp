/*
 * Places the camera each late update according to one of four modes. Orbit circles the resting
 * ball, Follow trails it in flight, Transition eases between those two, and Frozen holds a final
 * pose. Most modes compute a target pose, pull it in front of obstacles and let Approach close
 * part of the distance. EnterFollowMode expects the ball to have its launch velocity already,
 * while the return to orbit happens by itself once the ball rests.
 */
#include "Golf/View/CamCtrl.h"

#include "Golf/Directions.h"
#include "Golf/GolfManager.h"
#include "core/Now.h"

namespace Golf {
namespace {

// The view turns with a ball only when that has run this far off its line for this long.
constexpr float OffLineDegrees = 45, OffLineSeconds = 2, LeastTurningSpeed = 0.3f;

float DegreesFrom(glm::vec3 from, glm::vec3 to) {
    // The remainder gives the shorter way round with its sign: from 350 to 10 degrees the result
    // is 20, not -340.
    return std::remainder(YawOf(to) - YawOf(from), 360.0f);
}

}  // namespace

void CamCtrl::OnCreated() {
    if (!ball) ball = Application::Current().world.First<Ball>();
    golfManager = Application::Current().world.First<GolfManager>();
    // The orbit starts from where the camera already stands, so the first frames don't swing it
    // round. Straight above the ball there is no heading, and yaw keeps its value.
    if (const auto way = Heading(GetBallViewPosition() - node.Position())) yaw = YawOf(*way);
    desiredY = node.Position().y;
}

void CamCtrl::OnLateUpdate() {
    if (!ball) return;
    // A ball that stops during the transition into Follow is noticed only once that transition is
    // over.
    if (currentMode == CameraMode::Follow && ball->IsStationary()) ExitFollowMode();
    switch (currentMode) {
        case CameraMode::Orbit:
            if (CanMoveCamera()) HandleCameraInput();
            return UpdateCameraTransform();
        case CameraMode::Transition:
            return UpdateTransitionCamera();
        case CameraMode::Follow:
            return UpdateFollowCamera();
        case CameraMode::Frozen:
            return Approach(frozenTarget, followSmooth);
    }
}

bool CamCtrl::CanMoveCamera() const {
    // During aiming and power the same drag steers the shot, so it must not turn the camera as
    // well.
    return currentMode == CameraMode::Orbit && !isLocked && ball && ball->IsStationary() && !ball->IsInLaunchControl();
}

// ---- Changes of mode

void CamCtrl::ResetForNewRound() {
    currentMode = CameraMode::Orbit;
    isLocked = false;
    modeTransitionTimer = dirDeviationTimer = 0;
}

void CamCtrl::SetInitialProjection(glm::vec3 ballPosition, glm::vec3 holePosition) {
    smoothedVelocityDir = launchDir = Heading(holePosition - ballPosition).value_or(Forward);
    dirDeviationTimer = 0;
    yaw = YawOf(launchDir);
    desiredY = ballPosition.y + minHeightOffsetFromBall;
    glm::vec3 place =
        ResolveCameraCollision(ballPosition, ballPosition - launchDir * radiusXZ + Up * minHeightOffsetFromBall);
    // An obstacle pulls the place towards the ball and so downwards; this lifts it back to the
    // wanted height.
    place.y = std::max(place.y, desiredY);
    node.SetPosition(place);
    node.SetRotation(LookingAt(ballPosition + viewOffsetFromBall, place).rotation);
}

void CamCtrl::EnterFollowMode() {
    smoothedVelocityDir = Heading(ForwardOf(node)).value_or(smoothedVelocityDir);
    // The ball's own course is preferred, then the camera's view, then the last known direction.
    if (ball) smoothedVelocityDir = Heading(ball->Body().Velocity()).value_or(smoothedVelocityDir);
    launchDir = smoothedVelocityDir;
    dirDeviationTimer = 0;
    BeginModeTransition(CameraMode::Follow);
}

void CamCtrl::ExitFollowMode() {
    SyncOrbitToHoleAlignment();
    BeginModeTransition(CameraMode::Orbit, orbitReturnTransitionDuration);
    isLocked = false;
}

void CamCtrl::BeginModeTransition(CameraMode target, float seconds) {
    currentMode = CameraMode::Transition;
    transitionTargetMode = target;
    // A request for zero seconds still becomes 0.01.
    modeTransitionTimer = std::max(seconds < 0 ? modeTransitionDuration : seconds, 0.01f);
}

void CamCtrl::FreezeAfterHole() {
    // The camera stays where it is and turns to the hole. Without a known hole the point equals
    // the camera's place, and LookingAt keeps the present rotation.
    frozenTarget = LookingAt(holeWorldPos.value_or(node.Position()), node.Position());
    currentMode = CameraMode::Frozen;
    modeTransitionTimer = 0;
}

void CamCtrl::UpdateTransitionCamera() {
    if (transitionTargetMode == CameraMode::Follow)
        Approach(GetFollowCameraTarget(), followSmooth);
    else
        Approach(GetOrbitCameraTarget(), orbitSmooth);
    // The timer decides only when the mode changes; the speed of the movement comes from Approach.
    // Orbit sets its rotation outright, so a transition cut short would show as a jerk.
    modeTransitionTimer = std::max(modeTransitionTimer - FrameSeconds(Clock::Scaled), 0.0f);
    if (modeTransitionTimer == 0) currentMode = transitionTargetMode;
}

// ---- Around the ball

void CamCtrl::HandleCameraInput() {
    // Movements of one pixel or less in a frame are ignored. A drag of 100 pixels to the side
    // turns the orbit by 20 degrees with the default sensitivity.
    if (!golfManager || glm::length(golfManager->Input.Delta) <= 1) return;
    yaw += golfManager->Input.Delta.x * rotateSensitivity;
    desiredY = InHeightRange(desiredY + golfManager->Input.Delta.y * heightSensitivity);
}

void CamCtrl::UpdateCameraTransform() {
    Approach(GetOrbitCameraTarget(), orbitSmooth);
    EnforceMinHeight();
    // The rotation comes last because it depends on the position after smoothing and the height
    // limit.
    node.SetRotation(LookingAt(GetBallViewPosition() + viewOffsetFromBall, node.Position()).rotation);
}

CamCtrl::Pose CamCtrl::GetOrbitCameraTarget() {
    const glm::vec3 centre = GetBallViewPosition();
    // desiredY is a height in the world, not above the ball, so it is limited again whenever the
    // ball may have moved.
    desiredY = InHeightRange(desiredY);
    glm::vec3 place = ResolveCameraCollision(centre, Level(centre) - FromYaw(yaw) * radiusXZ + Up * desiredY);
    place.y = InHeightRange(place.y);
    return LookingAt(centre + viewOffsetFromBall, place);
}

void CamCtrl::SyncOrbitToHoleAlignment() {
    if (!ball) return;
    const glm::vec3 centre = GetBallViewPosition();
    // The view turns to the hole for the next shot; without one it keeps the present line from
    // camera to ball.
    yaw = YawOf(TowardsHole().value_or(Heading(centre - node.Position()).value_or(Forward)));
    desiredY = centre.y + minHeightOffsetFromBall;
}

// ---- Behind the ball

void CamCtrl::UpdateFollowCamera() {
    Approach(GetFollowCameraTarget(), followSmooth);
    EnforceMinHeight();
}

CamCtrl::Pose CamCtrl::GetFollowCameraTarget() {
    TurnWithBall();
    const glm::vec3 centre = GetBallViewPosition();
    glm::vec3 place =
        ResolveCameraCollision(centre, centre - smoothedVelocityDir * std::abs(followOffset.z) + Up * followOffset.y);
    const glm::vec3 away = Level(place - centre);
    if (const float gap = glm::length(away); gap > 0.01f && gap < minFollowDistanceToBall)
        place += away * (minFollowDistanceToBall / gap - 1);
    return LookingAt(centre + viewOffsetFromBall, place);
}

void CamCtrl::TurnWithBall() {
    const glm::vec3 velocity = Level(ball->Body().Velocity());
    // A slow ball has no dependable course, so neither the direction nor the timer changes.
    if (glm::length(velocity) <= LeastTurningSpeed) return;
    const bool isOffLine = std::abs(DegreesFrom(launchDir, velocity)) >= OffLineDegrees;
    dirDeviationTimer = isOffLine ? dirDeviationTimer + FrameSeconds(Clock::Scaled) : 0;
    if (dirDeviationTimer < OffLineSeconds) return;
    // At the default 30 degrees a second, a frame of 1/60 second turns the view by at most half a
    // degree.
    const float most = maxDirectionChangeSpeed * FrameSeconds(Clock::Scaled);
    smoothedVelocityDir =
        FromYaw(YawOf(smoothedVelocityDir) + std::clamp(DegreesFrom(smoothedVelocityDir, velocity), -most, most));
}

// ---- Places

void CamCtrl::Approach(const Pose& target, float rate) {
    // The exponential makes the smoothing independent of the frame rate: two short frames cover
    // the same share as one of their combined length. At rate 6, a frame of 1/60 second covers
    // about 9.5 percent.
    const float share = 1 - std::exp(-std::max(rate, 0.01f) * FrameSeconds(Clock::Scaled));
    node.SetPosition(glm::mix(node.Position(), target.position, share));
    node.SetRotation(glm::normalize(glm::slerp(node.Rotation(), target.rotation, share)));
}

void CamCtrl::EnforceMinHeight() {
    const glm::vec3 place = node.Position();
    node.SetPosition({place.x, std::max(place.y, GetBallViewPosition().y + minHeightOffsetFromBall), place.z});
}

float CamCtrl::InHeightRange(float height) const {
    const float base = GetBallViewPosition().y;
    // With the defaults, a ball at height 10 allows 12 to 80, and one at 70 allows 72 to 90. The
    // outer max lets the lower limit win if the two ever cross.
    return std::max(base + minHeightOffsetFromBall,
                    std::min(height, std::max(minWorldMaxHeight, base + maxHeightOffsetFromBall)));
}

glm::vec3 CamCtrl::ResolveCameraCollision(glm::vec3 ballPos, glm::vec3 targetPos) const {
    // Normalizing a vector of no length would give NaN, so such short distances return early.
    if (glm::distance(ballPos, targetPos) <= 0.001f) return targetPos;
    const auto hit = Physics::Current().Linecast(ballPos, targetPos, collisionMask);
    // Stops cameraBuffer short of the obstacle, on the ball's side of it.
    return hit ? hit->point - glm::normalize(targetPos - ballPos) * cameraBuffer : targetPos;
}

glm::vec3 CamCtrl::GetBallViewPosition() const {
    return (ball ? ball->node : node).WorldPosition();
}

std::optional<glm::vec3> CamCtrl::TowardsHole() const {
    return holeWorldPos ? Heading(*holeWorldPos - GetBallViewPosition()) : std::nullopt;
}

// Turned as it is now where there is no such direction.
CamCtrl::Pose CamCtrl::LookingAt(glm::vec3 point, glm::vec3 from) const {
    // A vertical view runs parallel to Up, which leaves the look rotation undefined; the check on
    // Heading catches that as well as two equal points.
    return {from, Heading(point - from) ? glm::quatLookAtLH(glm::normalize(point - from), Up) : node.Rotation()};
}

REGISTER(CamCtrl)

}  // namespace Golf
