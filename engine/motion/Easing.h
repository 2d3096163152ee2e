#pragma once

#include <cstdint>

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

// Where something is after a share of its time: 0 at 0, 1 at 1. `share` outside of that counts as the nearer end.
float Evaluate(Ease ease, float share);

}  // namespace engine
