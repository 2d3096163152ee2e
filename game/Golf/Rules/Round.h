#pragma once
#include <span>

#include "Golf/Rules/Course.h"
#include "core/maths/Box.h"
#include "ui/Pointers.h"

namespace Golf {

enum class ScoreResult : int32_t { Perfect, Albatross, Eagle, Birdie, Par, Bogey1, Bogey2, Fail };
DESCRIBE_ENUM(ScoreResult, Perfect, Albatross, Eagle, Birdie, Par, Bogey1, Bogey2, Fail)

int ParOf(Difficulty difficulty);
ScoreResult Rate(int shots, int par);

// What the first finger, or the mouse, does in this frame. While a press lies on the interface it does nothing, and
// that holds for the end of such a press too.
struct PlayerInput {
    glm::vec2 Delta{0};  // pixels
    bool HasDelta = false, Released = false, IsPressed = false, BlockedByUI = false;
    void Update(std::span<const Pointers::Pointer> pointers);
};

// Where the sign that points at the hole belongs, in units of the canvas.
struct HoleTip {
    glm::vec2 position{0};
    float arrowAngle = 0;  // degrees, of an arrow that is drawn pointing left

    struct Sight {
        glm::vec2 ball, hole;
        bool holeInFront;
    };
    // Beside the hole while that is seen in `area`, else on the area's border towards it.
    static HoleTip For(const Sight& sight, const Box& area, glm::vec2 offset);
    void Approach(const HoleTip& target, float share);
};

}  // namespace Golf
