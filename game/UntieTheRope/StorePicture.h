#pragma once
#include <algorithm>

#include "core/maths/Box.h"

// Where the shop's picture has what boards hang from. It covers every shape of screen: content/art/places/store-….svg.
namespace UntieTheRope::StorePicture {

constexpr glm::vec2 Size{1080, 2400};
constexpr float LampAboveMiddle = 766, StringFromMiddle = 254;

inline float Enlarged(glm::vec2 screen) {
    const glm::vec2 share = screen / Size;
    return std::max(share.x, share.y);
}

}  // namespace UntieTheRope::StorePicture
