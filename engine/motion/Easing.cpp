/*
 * Maps a share of time onto a share of the way along easing curves. Evaluate clamps the share,
 * works out curve family and direction from the number of the enum value, and has In compute the
 * starting curve; the other directions mirror that. Family must therefore keep the order of Ease,
 * which has three values to a family from InSine on.
 */
#include "motion/Easing.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace engine {

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

// Every family is written once, as it starts ("in"); "out" is the same backwards, "in-out" one behind the other.
enum class Family { Sine, Quad, Cubic, Quart, Quint, Expo, Circ, Elastic, Back, Bounce };

float Bounce(float t) {
    // Seen from the end: one half fall, then three hops of falling height.
    const float left = 1 - t;
    // Height is 2.75 squared, so half a Unit from a hop's middle costs 0.25; with the floor of
    // 0.75 the first hop touches 0 at both ends.
    constexpr float Unit = 1 / 2.75f, Height = 7.5625f;
    if (left < Unit) return 1 - Height * left * left;
    const auto hop = [=](float middle, float floor) {
        return 1 - (Height * (left - middle) * (left - middle) + floor);
    };
    if (left < 2 * Unit) return hop(1.5f * Unit, 0.75f);
    if (left < 2.5f * Unit) return hop(2.25f * Unit, 0.9375f);
    return hop(2.625f * Unit, 0.984375f);
}

float In(Family family, float t) {
    constexpr float Overshoot = 1.70158f;
    switch (family) {
        case Family::Sine:
            return 1 - std::cos(t * Pi / 2);
        case Family::Quad:
            return t * t;
        case Family::Cubic:
            return t * t * t;
        case Family::Quart:
            return t * t * t * t;
        case Family::Quint:
            return t * t * t * t * t;
        case Family::Expo:
            // The formula alone would give about 0.001 at 0.
            return t <= 0 ? 0 : std::exp2(10 * (t - 1));
        case Family::Circ:
            return 1 - std::sqrt(1 - t * t);
        case Family::Elastic:
            return t <= 0 || t >= 1 ? t : -std::exp2(10 * (t - 1)) * std::sin((t - 1.075f) * 2 * Pi / 0.3f);
        case Family::Back:
            return t * t * ((Overshoot + 1) * t - Overshoot);
        case Family::Bounce:
            return Bounce(t);
    }
    return t;
}

}  // namespace

float Evaluate(Ease ease, float share) {
    const float t = std::clamp(share, 0.f, 1.f);
    if (ease == Ease::Linear) return t;
    if (ease == Ease::Unset) ease = Ease::OutQuad;
    // InOutQuad is 7 and InSine 2, so place is 5: family 1 (Quad), direction 2. A share of 0.75
    // then gives 1 - 0.25 / 2 = 0.875.
    const int place = static_cast<int>(ease) - static_cast<int>(Ease::InSine);
    const auto family = static_cast<Family>(place / 3);
    switch (place % 3) {
        case 0:
            return In(family, t);
        case 1:
            return 1 - In(family, 1 - t);
        default:
            return t < 0.5f ? In(family, 2 * t) / 2 : 1 - In(family, 2 - 2 * t) / 2;
    }
}

}  // namespace engine
