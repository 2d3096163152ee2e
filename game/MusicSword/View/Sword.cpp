#include "MusicSword/View/Sword.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/constants.hpp>

#include "core/Application.h"
#include "core/Changes.h"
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
    if (attackEffectImage) attackEffectImage->SetScale({directionSign >= 0 ? 1 : -1, 1, 1});
    const auto fade = [](SwordView& view, float share) {
        if (!view.slash) return;
        view.slash->SetAlpha(1 - share * share);
        view.slash->node.SetAngle(22 - 34 * share);
    };
    flash.Kill();
    flash = Tween::FromTo(*this, fade, 0.0f, 1.0f, duration).OnCompleted(this, [this] { ShowAttack(false); });
}

void SwordView::ShowAttack(bool attacks) {
    if (normalImage) normalImage->SetActive(!attacks);
    if (attackEffectImage) attackEffectImage->SetActive(attacks);
}

// ---- The hand

void SwordController::ConfigureTrajectory(const SwordArc& newArc, float sensitivity) {
    arc = newArc;
    inputSensitivity = sensitivity > 0.001f ? sensitivity : 1.5f;
}

void SwordController::Initialize(const MusicSwordConfigSO& config, SwordView& view) {
    swordView = &view;
    hitEffectDuration = config.swordHitEffectDuration;
    if (config.swordEllipseA > 0) arc.ellipseA = config.swordEllipseA;
    if (config.swordEllipseB > 0) arc.ellipseB = config.swordEllipseB;
    Log::Info("[SwordController] 初始化完成, 剑长={:.2f}, 椭圆 a={:.1f} b={:.1f} c={:.1f} m={:.2f}", Blade().Size().y,
              arc.ellipseA, arc.ellipseB, arc.FocalDistance(), arc.trajectoryM);
}

void SwordController::Reset(glm::vec3 restPosition) {
    Blade().SetWorldPosition(restPosition);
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
    currentX = std::clamp(currentX - static_cast<float>(0.5 * horizontal * seconds), 0.0f, 1.0f);
    UpdateSwordTransform();
}

// The drag is relative: whichever finger takes over, the sword goes on from where it is.
void SwordController::FollowFinger() {
    const Interface& ui = Application::Current().Service<Interface>();
    const auto fingers = ui.pointers.All();
    const auto isDown = [](const Pointers::Pointer& finger) { return finger.phase < Pointers::Phase::Ended; };
    auto finger = drag ? std::ranges::find(fingers, drag->finger, &Pointers::Pointer::id) : fingers.end();
    if (finger == fingers.end() || !isDown(*finger) || finger->phase == Pointers::Phase::Began) {
        drag.reset();
        finger = std::ranges::find_if(fingers, isDown);
        if (finger != fingers.end()) drag = {finger->id, finger->position.x, currentX};
    } else if (finger->phase == Pointers::Phase::Moved) {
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
        if (before * here <= 0) {
            for (int i = 0; i < Halvings; ++i) (before * off((low + high) / 2) <= 0 ? high : low) = (low + high) / 2;
            targetX = (low + high) / 2;
            break;
        }
        if (std::abs(here) < nearest) nearest = std::abs(here), targetX = high;
        before = here;
    }
    const auto distance = TryGetVerticalContactDistance(Obb2D::FromCorners(GetPoseCorners(targetX)), blockAtTop);
    return distance ? std::optional(Contact{*distance, targetX}) : std::nullopt;
}

// ---- The light

// All poses lie on one arc, so a ribbon needs no history: it spans the poses between the sword and a point that lags.
void SwordTrail::Follow(const SwordController& controller, float seconds) {
    constexpr float CatchingUp = 5, Dimming = 6;  // a second
    tailX = glm::mix(controller.CurrentX(), tailX, std::exp(-CatchingUp * seconds));
    glow *= std::exp(-Dimming * seconds);
    // Once it has caught up and gone dark it rests, and so does the screen.
    if (std::abs(tailX - controller.CurrentX()) < 0.0005f) tailX = controller.CurrentX();
    if (glow < 0.003f) glow = 0;
    const glm::vec3 now(tailX, controller.CurrentX(), glow);
    if (!Changes(shown, now)) return;
    const glm::vec2 tip(0, controller.Blade().Area().max.y);
    const auto spokeAt = [&](float x) { return Spoke{controller.PlaceAt(x, {0, 0}), controller.PlaceAt(x, tip)}; };
    for (size_t i = 0; i <= Steps; ++i) {
        const float share = static_cast<float>(i) / Steps;
        line[i] = spokeAt(glm::mix(-0.12f, 1.12f, share));
        ribbon[i] = spokeAt(glm::mix(tailX, controller.CurrentX(), share));
    }
    Rebuild();
}

void SwordTrail::Build(DrawMesh& mesh) {
    struct Rail {
        float along, alpha;  // of the way from hilt to tip
    };
    // `rails` says for each spoke, by its share of the fan, where the band is how bright.
    const auto addBand = [&](const Fan& fan, const auto& rails) {
        for (size_t i = 0; i <= Steps; ++i) {
            const std::array<Rail, 4> across = rails(static_cast<float>(i) / Steps);
            for (size_t rail = 0; rail < across.size(); ++rail) {
                const auto here = static_cast<uint16_t>(mesh.vertices.size());
                const glm::vec2 place = glm::mix(fan[i].hilt, fan[i].tip, across[rail].along);
                mesh.vertices.push_back({{place, 0}, Color::From({1, 1, 1, across[rail].alpha})});
                if (i == 0 || rail == 0) continue;
                const auto beside = static_cast<uint16_t>(here - across.size());
                mesh.AddTriangle(here, here - 1, beside);
                mesh.AddTriangle(here - 1, beside - 1, beside);
            }
        }
    };
    addBand(line, [this](float share) {
        const float alpha = (0.3f + 0.6f * glow) * std::min(1.0f, 4 * std::sin(share * glm::pi<float>()));
        return std::array<Rail, 4>{
            {{0.97f - 0.08f * glow, 0}, {0.99f, alpha}, {1.005f, alpha}, {1.015f + 0.03f * glow, 0}}};
    });
    if (shown.x == shown.y) return Show(0, mesh, nullptr);  // a ribbon without any width leaves stray pixels
    addBand(ribbon, [](float share) {
        return std::array<Rail, 4>{
            {{0.85f - 0.75f * share, 0}, {0.86f, 0.75f * share}, {0.99f, std::sqrt(share)}, {1, 0}}};
    });
    Show(0, mesh, nullptr);
}

REGISTER(SwordView, SwordTrail)

}  // namespace MusicSword
