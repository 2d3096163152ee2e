#pragma once

#include <vector>

#include "contentbuild/sound/Score.h"

namespace content {

constexpr int SampleRate = 48000;

// Two channels of equal length, -1 to 1.
struct Sound {
    std::vector<float> left, right;
};

// Plays a score. What rings on after the end of a looping one comes in at its start, so that the loop has no seam;
// another one is as long as it can be heard.
Sound Synthesize(const Score& score);

}  // namespace content
