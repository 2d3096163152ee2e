#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "core/reflection/Reflect.h"

namespace engine {

// clang-format off
enum class Ease : std::uint8_t {
    Unset,  // out-quad for a value; a sequence runs evenly
    Linear,
    InSine,    OutSine,    InOutSine,
    InQuad,    OutQuad,    InOutQuad,
    InCubic,   OutCubic,   InOutCubic,
    InQuart,   OutQuart,   InOutQuart,
    InQuint,   OutQuint,   InOutQuint,
    InExpo,    OutExpo,    InOutExpo,
    InCirc,    OutCirc,    InOutCirc,
    InElastic, OutElastic, InOutElastic,
    InBack,    OutBack,    InOutBack,  // overshoots by a tenth
    InBounce,  OutBounce,  InOutBounce,
};
DESCRIBE_ENUM(Ease, Unset, Linear, InSine, OutSine, InOutSine, InQuad, OutQuad, InOutQuad, InCubic, OutCubic,
              InOutCubic, InQuart, OutQuart, InOutQuart, InQuint, OutQuint, InOutQuint, InExpo, OutExpo, InOutExpo,
              InCirc, OutCirc, InOutCirc, InElastic, OutElastic, InOutElastic, InBack, OutBack, InOutBack, InBounce,
              OutBounce, InOutBounce)
// clang-format on

// A line through keys, smooth where the slopes on both sides of a key agree. Before the first key and behind the last
// it stays level.
struct Curve {
    struct Key {
        float time, value;
        float slopeIn = 0, slopeOut = 0;  // value per time, on the left and on the right of the key
    };
    std::vector<Key> keys;  // by time

    float At(float time) const;
};

// Where something is after a share of its time: 0 at 0, 1 at 1. `share` outside of that counts as the nearer end.
float Evaluate(Ease ease, float share);

// One of the usual easings, or a curve that a designer drew from (0, 0) to (1, 1).
class Easing {
public:
    Easing(Ease ease = Ease::Unset) : ease(ease) {}
    Easing(std::shared_ptr<const Curve> curve) : curve(std::move(curve)) {}

    bool IsUnset() const { return !curve && ease == Ease::Unset; }
    float operator()(float share) const { return curve ? curve->At(share) : Evaluate(ease, share); }

private:
    std::shared_ptr<const Curve> curve;
    Ease ease = Ease::Unset;
};

}  // namespace engine
