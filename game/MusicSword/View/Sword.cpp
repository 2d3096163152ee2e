/*
 * Draws the sword and moves it along its arc. Finger and keys both change one number from 0 to 1,
 * which the arc turns into an offset and an angle for the blade. The same arc also tells where the
 * blade would stand elsewhere, so contact with a block is found without moving the node.
 * Initialize has to come before any call that touches the blade, and Reset sets the point from
 * which the offsets count.
 */
#include "MusicSword/View/Sword.h"

#include <algorithm>
#include <cmath>

#include "core/Application.h"
#include "core/Log.h"
#include "device/Device.h"
#include "ui/Interface.h"

namespace MusicSword {

Corners WorldCorners(const Node& node) {
    glm::vec3 corners[4];
    node.WorldCorners(corners);
    return {corners[0], corners[1], corners[2], corners[3]};
}

// ---- The picture

void SwordView::ShowHitEffect(float duration, int directionSign) {
    ShowAttack(true);
    // A sign of 0 counts as the right side.
    if (attackEffectImage) attackEffectImage->SetScale({directionSign >= 0 ? 1 : -1, 1, 1});
    // The earlier wait ends first, or it would hide the newer flash: with 0.3 s each and a second
    // hit at 0.2 s, the picture would go at 0.3 s instead of 0.5 s.
    flash.Kill();
    flash = Tween::Wait(*this, duration).OnCompleted(this, [this] { ShowAttack(false); });
}

void SwordView::ShowAttack(bool attacks) {
    if (normalImage) normalImage->SetActive(!attacks);
    if (attackEffectImage) attackEffectImage->SetActive(attacks);
}

// ---- The hand

void SwordController::ConfigureTrajectory(const SwordArc& newArc, float sensitivity) {
    arc = newArc;
    // Zero, negative and tiny values fall back to 1.5, since they would freeze the sword or turn
    // its direction round.
    inputSensitivity = sensitivity > 0.001f ? sensitivity : 1.5f;
}

void SwordController::Initialize(const MusicSwordConfigSO& config, SwordView& view) {
    swordView = &view;
    hitEffectDuration = config.swordHitEffectDuration;
    // Axes of 0 or less leave the arc as it was. A later ConfigureTrajectory replaces the whole
    // arc, these axes included.
    if (config.swordEllipseA > 0) arc.ellipseA = config.swordEllipseA;
    if (config.swordEllipseB > 0) arc.ellipseB = config.swordEllipseB;
    Log::Info("[SwordController] 初始化完成, 剑长={:.2f}, 椭圆 a={:.1f} b={:.1f} c={:.1f} m={:.2f}", Blade().Size().y,
              arc.ellipseA, arc.ellipseB, arc.FocalDistance(), arc.trajectoryM);
}

void SwordController::Reset(glm::vec3 restPosition) {
    Blade().SetWorldPosition(restPosition);
    // Read back after the world position is set, which gives the same point in the parent's space.
    baseLocalPosition = Blade().Position();
    currentX = 0.5f;
    drag.reset();
    UpdateSwordTransform();
}

void SwordController::ReadInput() {
    FollowFinger();
    const Keys& keys = Device::Current().keys;
    const int horizontal = (keys.Held("Right") || keys.Held("D")) - (keys.Held("Left") || keys.Held("A"));
    const double seconds = Application::Current().clocks.Delta(Clock::Scaled);
    // Minus, because 0 is the right end. Holding right takes off 0.5 a second, so the whole arc
    // takes two seconds.
    currentX = std::clamp(currentX - static_cast<float>(0.5 * horizontal * seconds), 0.0f, 1.0f);
    UpdateSwordTransform();
}

// The drag is relative: whichever finger takes over, the sword goes on from where it is.
void SwordController::FollowFinger() {
    const Interface& ui = Application::Current().Service<Interface>();
    const auto fingers = ui.pointers.All();
    const auto isDown = [](const Pointers::Pointer& finger) { return finger.phase < Pointers::Phase::Ended; };
    auto finger = drag ? std::ranges::find(fingers, drag->finger, &Pointers::Pointer::id) : fingers.end();
    // A finger that has just begun starts a new drag even if its id is the old one.
    if (finger == fingers.end() || !isDown(*finger) || finger->phase == Pointers::Phase::Began) {
        drag.reset();
        finger = std::ranges::find_if(fingers, isDown);
        if (finger != fingers.end()) drag = {finger->id, finger->position.x, currentX};
    } else if (finger->phase == Pointers::Phase::Moved) {
        // Measured from the start of the drag, not from the last frame. With sensitivity 1.5, a
        // fifth of the screen to the right takes 0.5 to 0.2.
        const float way = (finger->position.x - drag->pointerStartX) / ui.Screen().x;
        currentX = std::clamp(drag->xAtPointerStart - inputSensitivity * way, 0.0f, 1.0f);
    }
}

void SwordController::OnHitFeedback(int directionSign) {
    swordView->ShowHitEffect(hitEffectDuration, directionSign);
}

void SwordController::UpdateSwordTransform() {
    const SwordArc::Pose pose = arc.EvaluatePose(currentX);
    Blade().SetPosition(baseLocalPosition + glm::vec3(pose.offset, 0));
    Blade().SetAngle(pose.degrees);
}

// ---- Where it could stand

glm::vec2 SwordController::PlaceAt(float x, glm::vec2 onBlade) const {
    return glm::vec2(baseLocalPosition) + arc.EvaluatePose(x).Place(onBlade * glm::vec2(Blade().Scale()));
}

Corners SwordController::GetPoseCorners(float x) const {
    // The order matters: TipX takes corners 1 and 2 as the tip's edge.
    Corners corners{{{0, 0}, {0, 1}, {1, 1}, {1, 0}}};
    for (glm::vec2& corner : corners)
        corner = Blade().Parent()->ToWorld() * glm::vec4(PlaceAt(x, Blade().Area().At(corner)), baseLocalPosition.z, 1);
    return corners;
}

float SwordController::TipX(float x) const {
    const Corners corners = GetPoseCorners(x);
    return (corners[1].x + corners[2].x) / 2;
}

// The tip need not move one way all along the arc, so the arc is sampled, and the first crossing is then halved in.
std::optional<SwordController::Contact> SwordController::TryGetBeatContact(const Obb2D& blockAtTop) const {
    if (arc.ellipseA <= 0 || arc.ellipseB <= 0) return {};
    constexpr int Samples = 64, Halvings = 24;
    const auto off = [&](float x) { return TipX(x) - blockAtTop.Center.x; };
    float targetX = 0, before = off(0), nearest = std::abs(before);
    for (int sample = 1; sample <= Samples; ++sample) {
        float high = static_cast<float>(sample) / Samples, low = high - 1.0f / Samples;
        const float here = off(high);
        // A change of sign, or a zero, means that the tip crosses the block's centre within this
        // step.
        if (before * here <= 0) {
            // Keeps the half in which the sign changes. The low end keeps the sign of `before`, so
            // that value holds for all the halvings.
            for (int i = 0; i < Halvings; ++i) (before * off((low + high) / 2) <= 0 ? high : low) = (low + high) / 2;
            targetX = (low + high) / 2;
            break;
        }
        // Without a crossing, the sample nearest to the centre is taken.
        if (std::abs(here) < nearest) nearest = std::abs(here), targetX = high;
        before = here;
    }
    const auto distance = TryGetVerticalContactDistance(Obb2D::FromCorners(GetPoseCorners(targetX)), blockAtTop);
    return distance ? std::optional(Contact{*distance, targetX}) : std::nullopt;
}

REGISTER(SwordView)

}  // namespace MusicSword
