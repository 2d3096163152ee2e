/*
 * Builds tweens for nodes in two ways. Those with a goal hand a getter, a setter and the end value
 * to Tween::To. Punches and shakes go through Around, which adds an offset to the value found when
 * the tween begins. The PlaceAt functions compute that offset from the share of the time and keep
 * nothing between frames; it is zero at share 1, which brings the node back to its rest.
 */
#include "motion/NodeTweens.h"

#include <cmath>
#include <glm/gtc/quaternion.hpp>
#include <numbers>

#include "core/maths/Random.h"

namespace engine {

namespace {

Tween SlideAxis(Node& node, int axis, float end, float seconds) {
    return Tween::To(
        node, [axis](Node& it) { return it.Layout().position[axis]; },
        [axis](Node& it, float value) {
            // The position is read anew and one axis replaced, so a slide along x and another
            // along y can run at the same time.
            glm::vec2 position = it.Layout().position;
            position[axis] = value;
            it.SetAnchoredPosition(position);
        },
        end, seconds);
}

glm::vec3 PlaceAt(Punch punch, glm::vec3 strength, float share) {
    // A swing is half a sine wave. With 10 swings, share 0.05 is the peak of the first, 0.95 of
    // `strength`, and share 0.15 that of the second, -0.85 of it times `elasticity`.
    const float wave = std::sin(share * static_cast<float>(punch.swings) * std::numbers::pi_v<float>);
    return strength * (1 - share) * (wave < 0 ? wave * punch.elasticity : wave);
}

// Each swing has a goal of its own; between them it moves smoothly.
glm::vec3 PlaceAt(Shake shake, glm::vec3 strength, uint64_t seed, float share) {
    const auto goal = [&](int swing) {
        // Zero at both ends lets the shake leave from rest and return to it even when `fades` is
        // off.
        if (swing <= 0 || swing >= shake.swings) return glm::vec3(0);
        const float side = swing % 2 ? 1.f : -1.f, disorder = std::clamp(shake.randomness / 180, 0.f, 1.f);
        glm::vec3 result;
        for (int axis = 0; axis < 3; axis++) {
            // The bits depend on seed, swing and axis alone, so a goal stays the same through all
            // frames of its swing. The upper 24 of them, which a float holds exactly, become a
            // number from 0 to just below 1.
            const uint64_t bits = Random::Mix(seed + static_cast<uint64_t>(swing * 3 + axis));
            const float random = static_cast<float>(bits >> 40) * 0x1p-24f;
            const float anywhere = shake.harmonic ? side * random : 2 * random - 1;
            // At 90 degrees `disorder` is 0.5. A random 0.25 on side 1 then gives lerp(1, -0.5,
            // 0.5) = 0.25, or with `harmonic` lerp(1, 0.25, 0.5) = 0.625, which cannot change its
            // sign.
            result[axis] = strength[axis] * std::lerp(side, anywhere, disorder);
        }
        return result;
    };
    const float place = share * static_cast<float>(shake.swings), within = place - std::floor(place);
    const int swing = static_cast<int>(place);
    // The slope is 0 at both goals, so the movement has no kink where one swing meets the next.
    const float smooth = within * within * (3 - 2 * within);
    return Mix(goal(swing), goal(swing + 1), smooth) * (shake.fades ? 1 - share : 1.f);
}

// Moves a value around the place where it was when the tween began; `path` gives the distance for a share of the time.
template <class Get, class Set, class Path>
Tween Around(Node& node, Get get, Set set, Path path, float seconds) {
    struct Change final : TweenMotion {
        Change(Node& node, Get get, Set set, Path path) : node(node), get(get), set(set), path(path) {}
        void Begin() override { rest = get(node); }
        // Set from `rest` each time, so nothing adds up over the frames. The conversion drops z
        // where the value has two axes.
        void Show(float share) override { set(node, rest + decltype(rest)(path(share))); }
        Node& node;
        Get get;
        Set set;
        Path path;
        decltype(get(node)) rest{};
    };
    return Tween::Make(node, std::make_unique<Change>(node, get, set, path), seconds);
}

uint64_t NewSeed() {
    return Tweens::Current().NextSeed();
}

constexpr auto GetScale = [](Node& it) { return it.Scale(); };
constexpr auto SetScale = [](Node& it, glm::vec3 value) { it.SetScale(value); };
constexpr auto GetPlace = [](Node& it) { return it.Layout().position; };
constexpr auto SetPlace = [](Node& it, glm::vec2 value) { it.SetAnchoredPosition(value); };

}  // namespace

Tween MoveTo(Node& node, glm::vec3 position, float seconds) {
    return Tween::To(node, std::mem_fn(&Node::Position), std::mem_fn(&Node::SetPosition), position, seconds);
}
Tween MoveToWorld(Node& node, glm::vec3 position, float seconds) {
    return Tween::To(node, std::mem_fn(&Node::WorldPosition), std::mem_fn(&Node::SetWorldPosition), position, seconds);
}
Tween ScaleTo(Node& node, glm::vec3 scale, float seconds) {
    return Tween::To(node, GetScale, SetScale, scale, seconds);
}

Tween TurnTo(Node& node, float angle, float seconds) {
    return Tween::To(node, std::mem_fn(&Node::Rotation), std::mem_fn(&Node::SetRotation),
                     glm::angleAxis(glm::radians(angle), glm::vec3(0, 0, 1)), seconds);
}

Tween SlideTo(Node& node, glm::vec2 position, float seconds) {
    return Tween::To(node, GetPlace, SetPlace, position, seconds);
}
Tween SlideToX(Node& node, float x, float seconds) {
    return SlideAxis(node, 0, x, seconds);
}
Tween SlideToY(Node& node, float y, float seconds) {
    return SlideAxis(node, 1, y, seconds);
}

Tween PunchScale(Node& node, glm::vec3 strength, float seconds, Punch punch) {
    return Around(node, GetScale, SetScale, [=](float share) { return PlaceAt(punch, strength, share); }, seconds);
}
Tween ShakeScale(Node& node, glm::vec3 strength, float seconds, Shake shake) {
    // The seed is drawn once, while the tween is made; drawn inside the body, it would give other
    // goals in each frame.
    const auto path = [=, seed = NewSeed()](float share) { return PlaceAt(shake, strength, seed, share); };
    return Around(node, GetScale, SetScale, path, seconds);
}
Tween ShakePlace(Node& node, glm::vec2 strength, float seconds, Shake shake) {
    const auto path = [=, seed = NewSeed()](float share) {
        return PlaceAt(shake, glm::vec3(strength, 0), seed, share);
    };
    return Around(node, GetPlace, SetPlace, path, seconds);
}

}  // namespace engine
