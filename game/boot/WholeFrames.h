#pragma once

namespace engine {
struct FrameStatistics;
}

namespace Boot {

// A screen that comes a moment later looks better than one that comes in pieces. So a frame that lacks a picture is not
// shown, for half a second at most; only what follows a finger is never kept from the eye.
class WholeFrames {
public:
    bool MayShow(const engine::FrameStatistics& frame);
    bool IsKeepingBack() const { return framesWithHoles > 0; }

private:
    int framesWithHoles = 0;  // in a row
    double firstAt = 0;       // of these
};

}  // namespace Boot
