/*
 * Scatters points of light over its rectangle and moves and draws them. Scatter fixes a home,
 * depth, size and phase for each; OnUpdate adds wandering, lean and the push of fingers to the
 * home and writes `shownAt`, from which alone Build makes its quads. Depth ties the look together:
 * deeper values are larger, brighter and move further. Since homes are places in the area of the
 * moment, a new size needs Regenerate.
 */
#include "MainGame/Common/Effects/LightpointGridGraphic.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "ReZazerove/Tools/MyTool.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/maths/Maths.h"
#include "core/maths/Random.h"
#include "device/Device.h"
#include "graphics/Material.h"
#include "ui/Interface.h"

namespace MainGame {

// From 0 to 1 across the area; the middle on an axis without a length.
static glm::vec2 ShareOf(const Box& area, glm::vec2 place) {
    const glm::vec2 size = area.Size(), way = place - area.min;
    return {size.x > 0 ? way.x / size.x : 0.5f, size.y > 0 ? way.y / size.y : 0.5f};
}

void LightpointGridGraphic::OnBuilt() {
    hit = false;
    Graphic::OnBuilt();
    if (mask) MakeMaterial().Set("_MaskTex", mask->texture);
    // Without a material there is nothing to draw with, so it reports this and switches itself
    // off.
    if (!material.empty()) return;
    Log::Error("[LightpointGridGraphic] 未设置材质资产（materialAsset），请拖入使用 LightpointGrid shader 的材质。");
    SetEnabled(false);
}

// ---- Where the points are at home

void LightpointGridGraphic::Scatter(int count) {
    constexpr int AttemptsForEach = 12;
    Box area = node.Area();
    // A rectangle without extent would put all points on one line or spot, so that axis is widened
    // by 100 each way. With noise it is left as it is.
    for (int axis : {0, 1})
        if (!point.useNoise && area.Size()[axis] <= 1) area.min[axis] -= 100, area.max[axis] += 100;
    const auto [smallest, largest] = std::minmax(point.minSize, point.maxSize);
    Random& luck = Luck();
    points.clear();
    // The limit ends the search when the noise lets few places through: 18 points get at most 216
    // attempts, and there may be fewer points or none.
    for (int attempt = 0; attempt < count * AttemptsForEach && std::ssize(points) < count; ++attempt) {
        const glm::vec2 place = area.At({luck.Real(0, 1), luck.Real(0, 1)});
        // Measured in shares of the area, so the pattern stretches with the rectangle.
        const glm::vec2 inField = ShareOf(area, place) * point.noiseScale;
        if (point.useNoise && Maths::Noise(inField.x + point.noiseSeed, inField.y + point.noiseSeed * 1.37f + 7.13f) <
                                  point.noiseThreshold)
            continue;
        const float depth = luck.Real(0, 1);
        points.push_back(
            {place, depth, std::lerp(smallest, largest, depth), luck.Real(0, 2 * std::numbers::pi_v<float>)});
    }
    Rebuild();
}

void LightpointGridGraphic::Regenerate() {
    Scatter(std::max(point.count, 1));
}

void LightpointGridGraphic::RandomizeSeed() {
    point.noiseSeed = Luck().Real(0, 1000);
    Regenerate();
}

void LightpointGridGraphic::RegenerateNoise() {
    if (points.empty()) return Regenerate();
    // A copy, since Scatter clears the points. It asks for as many as there are now, but noise may
    // yield fewer, hence the loop over the new ones. Rebuilding each also drops its push.
    const std::vector<Lightpoint> before = points;
    Scatter(static_cast<int>(before.size()));
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = {points[i].basePos, before[i].depth, before[i].size, before[i].phase};
}

void LightpointGridGraphic::SetNativeSizeFromMask() {
    if (!mask) return Log::Warning("[LightpointGridGraphic] 未设置遮罩纹理，无法设置原生尺寸。");
    // Layout fields that are not named here go back to their defaults.
    node.SetLayout({.pivot = node.Layout().pivot, .position = node.Layout().position, .size = mask->size});
    Regenerate();
}

std::vector<glm::vec2> LightpointGridGraphic::GetNormalizedPointPositions() const {
    std::vector<glm::vec2> shares;
    if (!node.Area().Empty())
        for (const Lightpoint& light : points) shares.push_back(ShareOf(node.Area(), light.basePos));
    return shares;
}

// ---- Where they are now

void LightpointGridGraphic::OnUpdate() {
    if (points.empty()) return;
    const Clocks& clocks = Application::Current().clocks;
    touches.clear();
    for (const Pointers::Pointer& pointer : ui.pointers.All())
        if (glm::vec2 local; ui.ToLocal(node, pointer.position, local)) touches.push_back(local);
    // As long as nobody touches them they only please.
    const double beat = clocks.Beat() * clocks.TimeScale();
    // Untouched, it moves only in frames with a beat and then by the beat's length; with a finger
    // down it moves by the time of the frame.
    if (touches.empty() && beat == 0) return;
    const auto seconds = static_cast<float>(touches.empty() ? beat : clocks.Delta(Clock::Scaled));
    FollowTilt(seconds);

    const Box area = node.Area();
    // The share of a push that survives this step: with a returnSpeed of 4, under 2 percent after
    // a second.
    const float kept = std::exp(-repel.returnSpeed * seconds);
    const glm::vec2 lean = parallax.enabled ? parallaxSmooth * std::max(parallax.strength, 0.f) : glm::vec2(0);
    for (Lightpoint& light : points) {
        // Taken from the clock and not added up, so skipped frames do not change the path. The
        // phase keeps the points out of step.
        const double angle = drift.speed * clocks.Now(Clock::Scaled) + light.phase;
        // The factor 1.3 sets the two axes at different paces, so the path is no plain circle.
        const glm::vec2 wander(std::cos(angle), std::sin(1.3 * angle));
        // With a radius of 12 a point of depth 0 wanders by 3.6 and one of depth 1 by 15.6; the
        // lean leaves depth 0 where it is.
        const glm::vec2 place =
            light.basePos + wander * (std::max(drift.radius, 0.f) * (light.depth + 0.3f)) + lean * light.depth;
        // The force is taken where the point has already been pushed to, so it weakens as the
        // point gets away.
        light.repelOffset = kept * (light.repelOffset + seconds * Repulsion(place + light.repelOffset, light.size));
        light.shownAt = place + light.repelOffset;
        // Half the size is taken off each side so that the whole square stays inside. Only the
        // shown place is held back, while repelOffset may reach beyond the edge.
        if (const Box inside = area.Grown(-light.size / 2); !area.Empty())
            light.shownAt = glm::max(inside.min, glm::min(light.shownAt, inside.max));
    }
    Rebuild();
}

void LightpointGridGraphic::FollowTilt(float seconds) {
    if (!parallax.enabled) {
        // OnUpdate ignores the lean while this is off; fading it keeps an old one from jumping
        // back later.
        parallaxSmooth *= 1 - std::min(1.f, 5 * seconds);
        return;
    }
    const glm::vec2 tilt(Device::Current().Gravity().value_or(glm::vec3(0)));
    parallaxSmooth += (tilt - parallaxSmooth) * std::clamp(1 - std::pow(parallax.smoothing, seconds * 60), 0.f, 1.f);
}

glm::vec2 LightpointGridGraphic::Repulsion(glm::vec2 place, float size) const {
    glm::vec2 force(0);
    // Falls evenly to nothing at the radius: with the defaults, a size of 24 at distance 80 is
    // pushed by 0.5 * 10 * 24 = 120 units a second. A touch right on the point gives no direction
    // and is skipped, which also avoids a division by zero.
    for (const glm::vec2 touch : touches)
        if (const float distance = glm::distance(place, touch); distance > 0.0001f && distance < repel.radius)
            force += (place - touch) / distance * (1 - distance / repel.radius) * repel.strength * size;
    return force;
}

// ---- Drawing

void LightpointGridGraphic::Build(DrawMesh& mesh) {
    using Corners = std::array<glm::vec2, 4>;
    const Box area = node.Area();
    if (points.empty() || area.Empty()) return ShowNone(0);
    // Turns a share of the picture into its place on the texture, which may hold other sprites
    // too.
    const auto within = [](const SpriteRef& picture, glm::vec2 share) {
        return picture ? glm::mix(picture->uv.min, picture->uv.max, share) : share;
    };
    // Each corner carries two texture places, one in the light and one in the mask by its position
    // in the area. The tint is cut at 1 because depthBrightness can lift it above.
    const auto addQuad = [&](const Corners& places, const Corners& shares, glm::vec4 tint) {
        for (size_t i = 0; i < places.size(); ++i)
            mesh.vertices.push_back({glm::vec3(places[i], 0), Color::From(glm::min(tint, 1.f)),
                                     within(point.lightTexture, shares[i]), within(mask, ShareOf(area, places[i]))});
    };

    const Corners square{{{0, 0}, {0, 1}, {1, 1}, {1, 0}}};
    for (const Lightpoint& light : points) {
        const Box box = Box::Around(light.shownAt, glm::vec2(light.size));
        const glm::vec4 brightness(glm::vec3(1 + point.depthBrightness * light.depth), 1);
        addQuad({box.min, box.At({0, 1}), box.max, box.At({1, 0})}, square, point.color.ToVector() * brightness);
    }

    // With fadeEnds a line is laid across the light picture from edge to edge; otherwise it takes
    // the colour of the centre throughout.
    const glm::vec2 first(line.fadeEnds ? 0 : 0.5f, 0.5f), last(line.fadeEnds ? 1 : 0.5f, 0.5f);
    // Each pair once, which for 18 points makes 153 distances a frame.
    for (size_t i = 0; i < points.size(); ++i)
        for (size_t j = i + 1; j < points.size(); ++j) {
            const glm::vec2 from = points[i].shownAt, to = points[j].shownAt;
            const float distance = glm::distance(from, to);
            // Points in the same spot have no direction, and the next line divides by the
            // distance.
            if (distance < 0.001f || distance >= line.connectDistance) continue;
            const glm::vec2 side = glm::vec2(from.y - to.y, to.x - from.x) * (line.width / 2 / distance);
            // The line pales with length: at 70 of 140 it has half its alpha.
            addQuad({from - side, from + side, to + side, to - side}, {first, first, last, last},
                    line.color.ToVector() * glm::vec4(1, 1, 1, 1 - distance / line.connectDistance));
        }
    Show(0, mesh, point.lightTexture ? point.lightTexture->texture : nullptr);
}

REGISTER(LightpointGridGraphic)

}  // namespace MainGame
