/*
 * Carries a golf ball through aiming, choosing power, flight and rest. Per-frame updates read the
 * player's drag and draw the predicted path, while physics steps carry out the launch and match
 * the drag to the surface. The two sides meet in queuedLaunchVelocity, which a frame fills and the
 * next physics step empties. BeginAimPhase must succeed before BeginPowerPhase can, and both need
 * a resting ball. Coming to rest ends a shot and records the spot to which water sends the ball
 * back.
 */
#include "Golf/View/Ball.h"

#include "Golf/Directions.h"
#include "Golf/GolfManager.h"
#include "Golf/View/CamCtrl.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "models/Models.h"
#include "terrain/Terrain.h"

namespace Golf {

void Ball::OnCreated() {
    World& world = Application::Current().world;
    if (!rb) rb = node.Get<Rigidbody>();
    if (!camCtrl) camCtrl = world.First<CamCtrl>();
    golfManager = world.First<GolfManager>();
    // A missing camCtrl is tolerated, because GetCameraForwardDirection has fallbacks for it.
    if (!rb || !golfManager) throw std::logic_error("a Ball needs a Rigidbody, and a GolfManager in its scene");

    rb->interpolates = true;
    rb->triggerEntered.Add({this, &Ball::Enter});
    rb->bumped.Add({this, &Ball::Bump});
    ApplyDragPreset(skyDragPreset);
    // This must come before anything can call EnterStationaryState, which uses aimLine unchecked.
    SetupAimLine();
    currentPower = defaultPower;
    // The state already reads Stationary by default, but the body turns kinematic and lastPosition
    // is recorded only once EnterStationaryState runs.
    golfManager->OnGameStart.Add({this, &Ball::EnterStationaryState});
}

void Ball::OnUpdate() {
    // A queued launch survives this check because the ball still counts as stationary until the
    // physics step; EnterStationaryState would drop the velocity.
    if (!IsStationary() && glm::length(rb->Velocity()) < stopSpeedThreshold) EnterStationaryState();
    if (currentLaunchPhase == LaunchPhase::Power) HandlePowerInputAndQueueLaunch();
    if (IsInAimPhase()) HandleAimingInput();
    // Drawing follows the input handling, so the line shows this frame's angles and power.
    if (IsInLaunchControl()) DrawAimLine();
    aimLine->SetEnabled(IsInLaunchControl());
}

// ---- Flight and rest

void Ball::OnPhysicsStep() {
    if (queuedLaunchVelocity) ExecuteQueuedLaunch();
    if (IsStationary()) return;
    // Just after a launch the probe would still find the ground under the ball and brake it, so
    // the sky preset holds until the timer runs out.
    ApplyDragPreset(terrainIgnoreTimer > 0 ? skyDragPreset : GetSurfaceDragPreset());
    terrainIgnoreTimer = std::max(terrainIgnoreTimer - static_cast<float>(World::PhysicsStep), 0.0f);
}

void Ball::QueueLaunch(glm::vec3 velocity) {
    queuedLaunchVelocity = velocity;
    currentLaunchPhase = LaunchPhase::None;
}

void Ball::ExecuteQueuedLaunch() {
    EnterMovingState();
    // The exchange empties the queue as it reads it, so one request launches the ball once.
    rb->SetVelocity(*std::exchange(queuedLaunchVelocity, {}));
    rb->SetAngularVelocity({0, 0, 0});
    // With the default maxPower of 30, a launch faster than 15 sounds like a drive and a slower
    // one like a putt.
    PlaySound(glm::length(rb->Velocity()) > maxPower / 2 ? "golfDrive" : "golfPutt");
    OnBallLaunched();
}

void Ball::EnterMovingState() {
    currentMotionState = MotionState::Moving;
    currentLaunchPhase = LaunchPhase::None;
    rb->SetKinematic(false);
    terrainIgnoreTimer = terrainIgnoreAfterLaunchDuration;
    ApplyDragPreset(skyDragPreset);
}

void Ball::EnterStationaryState() {
    currentMotionState = MotionState::Stationary;
    currentLaunchPhase = LaunchPhase::None;
    rb->SetVelocity({0, 0, 0});
    rb->SetAngularVelocity({0, 0, 0});
    rb->SetKinematic(true);
    ApplyDragPreset(groundDragPreset);
    terrainIgnoreTimer = 0;
    queuedLaunchVelocity.reset();
    // Water returns the ball here, so this is the place from which the next shot is played.
    lastPosition = rb->Position();
    aimLine->SetEnabled(false);
}

void Ball::ResetBall(glm::vec3 position) {
    // The move comes first because EnterStationaryState takes lastPosition from the body.
    rb->Teleport(position);
    yawOffset = pitchOffset = 0;
    currentPower = defaultPower;
    EnterStationaryState();
}

void Ball::Enter(Collider& trigger) {
    if (trigger.tag != "Water" || golfManager->GameOver()) return;
    ResetBall(lastPosition);
    PlaySound("golfSplash");
}

void Ball::Bump(Collider& other, float speed) {
    constexpr float Audible = 3;
    if (speed > Audible) PlaySound(other.tag == "Sand" || other.tag == "Leaves" ? "golfRustle" : "golfBounce");
}

// ---- Surfaces

void Ball::ApplyDragPreset(DragPreset preset) {
    rb->drag = preset.drag;
    rb->angularDrag = preset.angularDrag;
}

DragPreset Ball::GetSurfaceDragPreset() const {
    // With the default offsets the probe's centre starts 0.02 above the ball's centre and ends 0.1
    // below its underside, so a ball slightly off the ground still finds its surface. Whatever is
    // tagged neither Sand nor Ground counts as sky.
    const glm::vec3 start = rb->Position() + Up * surfaceProbeOffset;
    const auto hit = Physics::Current().SphereCast(start, start - Up * (rb->radius + surfaceProbeExtraDistance),
                                                   std::max(0.01f, 0.9f * rb->radius));
    if (hit && hit->collider.tag == "Sand") return sandDragPreset;
    if (hit && hit->collider.tag == "Ground") return IsOnGreenLayer(*hit) ? greenDragPreset : groundDragPreset;
    return skyDragPreset;
}

bool Ball::IsOnGreenLayer(const Physics::Hit& hit) const {
    const Terrain* terrain = hit.collider.node.Get<Terrain>();
    if (!terrain) return false;
    // The layer that dominates at the touched point decides, so a spot with a little green mixed
    // in keeps the ordinary ground drag.
    return terrain->Data()->DominantLayerAt(terrain->PlaceOf(hit.point)) ==
           terrain->Data()->FindLayer(greenTerrainLayer);
}

// ---- Aim and power

bool Ball::BeginAimPhase() {
    if (!IsStationary()) return false;
    currentLaunchPhase = LaunchPhase::Aiming;
    yawOffset = pitchOffset = 0;
    currentPower = defaultPower;
    // The direction is taken once, and later yaw offsets are measured from it rather than from the
    // camera's current view.
    baseDirection = GetCameraForwardDirection();
    return true;
}

bool Ball::BeginPowerPhase() {
    if (!IsStationary() || !IsInAimPhase()) return false;
    currentLaunchPhase = LaunchPhase::Power;
    // The press that is down as this phase begins must end before dragging counts as power.
    waitForPowerInputRelease = true;
    powerAdjusted = false;
    return true;
}

glm::vec3 Ball::GetCameraForwardDirection() const {
    const Camera* main = Application::Current().Service<Scenery>().MainCamera();
    return Heading(ForwardOf(camCtrl ? camCtrl->node : main ? main->node : node)).value_or(Forward);
}

glm::vec3 Ball::GetLaunchDirection() const {
    const float pitch = glm::radians(pitchOffset);
    // Cosine and sine share out the power: at a pitch of 30 degrees, a power of 10 gives about 8.7
    // along the ground and 5 upwards.
    return FromYaw(YawOf(baseDirection) + yawOffset) * std::cos(pitch) + Up * std::sin(pitch);
}

void Ball::HandleAimingInput() {
    const glm::vec2 turn = golfManager->Input.Delta * aimSensitivity;
    // By default a drag of 100 pixels turns the aim by 15 degrees, and 200 pixels stop at the
    // limit of 20 instead of reaching 30.
    yawOffset = std::clamp(yawOffset + turn.x, yawMin, yawMax);
    pitchOffset = std::clamp(pitchOffset - turn.y, pitchMin, pitchMax);
}

void Ball::HandlePowerInputAndQueueLaunch() {
    const PlayerInput& input = golfManager->Input;
    if (waitForPowerInputRelease) {
        // The frame that sees the release is used up too, so that release can't launch the ball.
        waitForPowerInputRelease = input.IsPressed;
        return;
    }
    currentPower = std::clamp(currentPower + input.Delta.y * powerSensitivity, minPower, maxPower);
    powerAdjusted |= std::abs(input.Delta.y) > 0.01f;
    // Letting go without having dragged leaves the phase open. With the defaults, a drag of 50
    // pixels raises the power from 5 to 8 before the launch.
    if (input.Released && powerAdjusted) QueueLaunch(GetLaunchDirection() * currentPower);
}

void Ball::SetupAimLine() {
    if (!aimLine) aimLine = &node.GetOrAdd<LineRenderer>();
    const Color clear = Color().WithAlpha(0), milky = Color().WithAlpha(204);
    // The last colour is transparent, so the line fades out towards its far end.
    aimLine->SetStyle({.startWidth = lineWidth, .endWidth = lineWidth, .colors = {milky, milky, clear}});
    aimLine->material = Models::Current().FindMaterial("Unlit");
    aimLine->state = {.blend = Blend::Over, .twoSided = true};
    aimLine->SetEnabled(false);
}

void Ball::DrawAimLine() {
    const Physics& physics = Physics::Current();
    const glm::vec3 start = rb->Position() + Up * 0.08f, velocity = GetLaunchDirection() * currentPower;
    const glm::vec3 gravity = rb->useGravity ? physics.gravity : glm::vec3(0);
    const auto points = static_cast<size_t>(std::max(lineSegmentCount, 2));
    // The shorter step wins: the defaults give min(0.08, 3 / 31), which is 0.08, so 32 points look
    // 2.48 seconds ahead. At least two points keep the divisor above zero.
    const float step =
        std::min(trajectoryTimeStep, std::max(trajectoryTimeStep, trajectoryMaxTime) / static_cast<float>(points - 1));

    trajectory.assign(1, start);
    while (trajectory.size() < points) {
        const float time = step * static_cast<float>(trajectory.size());
        // Each point is computed from the start, not from the previous one, so no error builds up.
        // Drag is left out of the formula.
        const glm::vec3 next = start + velocity * time + gravity * (time * time / 2);
        // After a hit the remaining points all take the place of impact, which ends the loop and
        // keeps the number of points constant.
        if (const auto hit = physics.Linecast(trajectory.back(), next, trajectoryCollisionMask))
            trajectory.resize(points, hit->point);
        else
            trajectory.push_back(next);
    }
    aimLine->SetPoints(trajectory);
}

REGISTER(Ball)

}  // namespace Golf
