/*
 * Draws the stream between two bottles and the sparks around a finished one, both as meshes
 * rebuilt while they run. The stream goes through growing, sustaining and drying up, with one
 * clock that restarts at each phase, and reads its end points from the two bottles as they move.
 * The completion effect drives two spark spirals, one in front and one behind, from a single
 * elapsed time, and a mask keeps the rear one out of the bottle's shape. Both switch their own
 * node off when they are done.
 */
#include "WaterSort/View/Effects.h"

#include <glm/gtc/constants.hpp>

#include "WaterSort/View/BottoleView.h"
#include "core/Log.h"
#include "core/Now.h"
#include "ui/Interface.h"

namespace WaterSort {

namespace {
// A share of 0.2 goes a fifth of the way to white, so black becomes a dark grey. The result is
// opaque, whatever the alpha of the input.
Color Lightened(Color color, float share) {
    return Color::From(glm::mix(color.ToVector(), glm::vec4(1), std::clamp(share, 0.0f, 1.0f))).WithAlpha(255);
}
}  // namespace

// ---- The stream

void WaterPourStreamView::Initialize(BottoleView& source, BottoleView& target, Color streamColor, float width) {
    sourceView = &source;
    targetView = &target;
    baseWidth = std::max(width, 4.0f);
    SetColor(streamColor);
    // The phase is reset before the node is switched on, so a stream used before does not go on
    // with its old phase.
    Enter(StreamPhase::Growing);
    node.SetActive(true);
    Log::Verbose("[WaterPourStreamView] Create: source={}, target={}, width={:.1f}, color={}", source.node.Name(),
                 target.node.Name(), baseWidth, TextForm<Color>::Print(streamColor));
}

void WaterPourStreamView::BeginDryUpAndRelease() {
    // A second call must not restart the clock, or the tail would jump back to the lip.
    if (phase == StreamPhase::DryingUp) return;
    Enter(StreamPhase::DryingUp);
    Log::Verbose("[WaterPourStreamView] BeginDryUp: source={}, target={}", sourceView ? sourceView->node.Name() : "",
                 targetView ? targetView->node.Name() : "");
}

void WaterPourStreamView::Enter(StreamPhase next) {
    phase = next;
    phaseElapsed = 0;
}

// While it dries up it has left its source, but still ends at the surface.
void WaterPourStreamView::OnLateUpdate() {
    // The lower end of the range leaves 0 only while drying up, so this stops the stream once its
    // tail has reached the surface, or at once when a bottle is gone.
    if (!sourceView || !targetView || GetVisibleRange().x >= 1) return StopAndRelease();
    if (phase == StreamPhase::Growing && GetVisibleRange().y >= 1) Enter(StreamPhase::Sustaining);
    pulseTime += FrameSeconds(Clock::Unscaled);
    phaseElapsed += FrameSeconds(Clock::Unscaled);

    const auto local = [toLocal = glm::inverse(node.ToWorld())](glm::vec3 world) {
        return glm::vec2(toLocal * glm::vec4(world, 1));
    };
    // Once it dries up the start stays fixed, because the source is already moving away. The other
    // two points are still read anew, as the level in the target may rise until the last drink
    // lands.
    if (phase != StreamPhase::DryingUp) start = local(sourceView->GetPourOutWorldPoint());
    anchor = local(targetView->GetPourTargetAnchorWorldPoint());
    end = local(targetView->GetPourInWorldPoint());
    Rebuild();
}

// From tail to head, as shares of the whole path. After 0.06 s of the 0.12 s growth it is 0 to
// 0.5, so the head is in the target's mouth; after 0.04 s of the 0.16 s drying it is 0.25 to 1.
glm::vec2 WaterPourStreamView::GetVisibleRange() const {
    const auto share = [this](float duration) { return std::min(phaseElapsed / std::max(duration, 0.01f), 1.0f); };
    return {phase == StreamPhase::DryingUp ? share(dryUpDuration) : 0,
            phase == StreamPhase::Growing ? share(growDuration) : 1};
}

// Two quadratic arcs that meet in the target's mouth, at t = 0.5.
WaterPourStreamView::Sample WaterPourStreamView::EvaluateStream(float t) const {
    const bool isInside = t > 0.5f;
    const glm::vec2 from = isInside ? anchor : start, to = isInside ? end : anchor;
    // Each half of t runs through its own arc from 0 to 1: t = 0.75 is the middle of the arc
    // inside the bottle.
    const float s = isInside ? 2 * t - 1 : 2 * t, across = to.x - from.x;
    // Long throws sag more: 400 across gives 48 in place of the default 36. Inside the bottle
    // about a third of that is left.
    const float sag = (isInside ? 0.35f : 1) * std::max(sagPixels, 0.12f * std::abs(across));
    const glm::vec2 control = (from + to) / 2.0f + glm::vec2(0.08f * across, -sag);
    // Interpolating twice gives the point on the curve, and the line between the two helpers gives
    // its direction. When they coincide there is no direction to scale, so a fixed normal stands
    // in.
    const glm::vec2 first = glm::mix(from, control, s), second = glm::mix(control, to, s), tangent = second - first;
    const float length = glm::length(tangent);
    return {glm::mix(first, second, s), length > 0.005f ? glm::vec2(-tangent.y, tangent.x) / length : glm::vec2(0, 1)};
}

void WaterPourStreamView::Build(DrawMesh& mesh) {
    const glm::vec2 range = GetVisibleRange();
    if (glm::distance(start, end) < 1 || range.y - range.x <= 0.001f) return ShowNone(0);
    const int32_t count = std::max(segmentCount, 2);
    const float width = std::max(baseWidth * (1 + pulseAmplitude * std::sin(pulseTime * pulseSpeed)), 2.0f);
    const auto addEdge = [&](int32_t index, float side) {
        const float t = std::lerp(range.x, range.y, static_cast<float>(index) / static_cast<float>(count));
        const auto [point, normal] = EvaluateStream(t);
        // The tail end is narrowed to look rounded. Apart from that the ribbon thins from 0.88 to
        // 0.68 of its width along the way.
        const float rounding = index == 0 ? 0.55f : 1;
        const glm::vec2 half = normal * side * rounding * width * std::lerp(0.88f, 0.68f, t) / 2.0f;
        for (const glm::vec2 corner : {point - half, point + half})
            mesh.vertices.push_back({{corner, 0}, Color().WithAlpha(235)});
    };
    for (int32_t quad = 0; quad < count; ++quad) {
        addEdge(quad, 1);
        // The far edge is added with its side reversed, so the four corners run round the quad and
        // do not cross.
        addEdge(quad + 1, -1);
    }
    Show(0, mesh, nullptr);
}

// ---- A finished bottle

void WaterBottleCompletionMask::Record(Painter& painter) {
    painter.Draw(Item(), {.writesColor = false, .ownBit = DrawState::OwnBit::Set});
}

void WaterBottleCompletionMask::RecordAfter(Painter& painter) {
    // The bit is cleared again so that the mask acts only on what is drawn between the two calls.
    painter.Draw(Item(), {.writesColor = false, .ownBit = DrawState::OwnBit::Clear});
}

void SparkSpiral::ShowAt(float share) {
    head = share;
    Rebuild();
}

void SparkSpiral::Record(Painter& painter) {
    // The rear half is drawn only where the mask has not set its bit; the front half ignores it.
    painter.Draw(Item(), {.ownBit = isRear ? DrawState::OwnBit::WhereClear : DrawState::OwnBit::Ignore});
}

// Sparks have fixed places on the two strings; each lights up as the head passes it, and shrinks from then on.
void SparkSpiral::Build(DrawMesh& mesh) {
    constexpr int Sparks = 64;
    if (!sprite) return ShowNone(0);
    for (int spark = 0; spark < Sparks; ++spark) {
        // Age 0 is the moment the head passes, 1 the end. The spark at height 0.5 lights at head
        // 0.5, has half its size at 0.8 and is gone at 1.1.
        const float height = static_cast<float>(spark) / Sparks, age = (head - height) / TailShare;
        // Odd sparks are set half a turn off, which makes the second string.
        const float angle = (height * turns + (spark % 2 ? 0.5f : 0)) * glm::two_pi<float>();
        // The sign of the cosine tells near from far, so each lit spark is drawn by just one of
        // the two spirals.
        if (age < 0 || age >= 1 || (std::cos(angle) < 0) != isRear) continue;
        // The radius is half the width up to a height of 0.65, then narrows to 0.3 of it at the
        // top.
        const float radius = 0.5f - 0.2f * glm::smoothstep(0.65f, 1.0f, height);
        const glm::vec2 place = node.Area().At({0.5f + radius * std::sin(angle), height});
        const float size = sparkSize * (1 - age) * (spark % 3 ? 0.6f : 1);
        mesh.AddQuad(Box::Around(place, glm::vec2(size)), sprite->uv);
    }
    Show(0, mesh, sprite->texture);
}

void WaterBottleCompletionEffect::Play(Color liquidColor) {
    elapsed = 0;
    node.SetActive(true);
    rearMask->SetActive(true);
    const Color tint = Lightened(liquidColor, whiteHighlight);
    for (SparkSpiral* spiral : {frontParticles.Get(), rearParticles.Get()}) {
        spiral->SetColor(tint);
        spiral->ShowAt(0);
    }
    // The burst waits out the rise, so it goes off when the head reaches the top.
    corkFirework->cloud.delay = riseDuration;
    corkFirework->cloud.colors = {tint, tint, Lightened(liquidColor, 0.6f), Color::Hex(0xFFC93F)};
    corkFirework->Play();
}

float WaterBottleCompletionEffect::PresentationRemaining() const {
    // Counts to the end of the longest-lived burst particle: with a rise of 0.6 s and a life of up
    // to 1 s, 1.4 s are left after 0.2 s.
    return Running() ? std::max(riseDuration + corkFirework->cloud.life.to - elapsed, 0.0f) : 0;
}

void WaterBottleCompletionEffect::OnUpdate() {
    elapsed += FrameSeconds(Clock::Scaled);
    const float share = elapsed / std::max(riseDuration, 0.01f);
    frontParticles->ShowAt(share);
    rearParticles->ShowAt(share);
    // The share runs past 1 so that the last sparks can fade: with the defaults until 1.6 * 0.6 =
    // 0.96 s. The effect stops only when the burst is over too.
    if (share >= 1 + SparkSpiral::TailShare && PresentationRemaining() <= 0) Stop();
}

void WaterBottleCompletionEffect::OnDisabled() {
    // The mask is a node of its own, switched on by Play, so it is switched off here however the
    // effect ends.
    if (rearMask) rearMask->SetActive(false);
}

REGISTER(WaterPourStreamView, WaterBottleCompletionMask, SparkSpiral, WaterBottleCompletionEffect)

}  // namespace WaterSort
