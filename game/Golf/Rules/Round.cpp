/*
 * Holds the arithmetic of a round, apart from any scene: par and score, the reading of the
 * pointers, and the place and angle of the sign that points at the hole. HoleTip::For works out
 * where the sign belongs, and Approach moves a shown sign part of the way there.
 */
#include "Golf/Rules/Round.h"

#include <algorithm>
#include <glm/glm.hpp>
#include <limits>

namespace Golf {
namespace {

// Where the line from `from` through `towards` first crosses the border; `towards` if it never does.
glm::vec2 OnBorder(const Box& area, glm::vec2 from, glm::vec2 towards) {
    const glm::vec2 way = towards - from;
    glm::vec2 found = towards;
    float nearest = std::numeric_limits<float>::infinity();
    for (const int axis : {0, 1})
        for (const float edge : {area.min[axis], area.max[axis]}) {
            // A line along this edge never crosses it, and its step would be a division by zero.
            if (std::abs(way[axis]) <= 1e-6f) continue;
            const float along = (edge - from[axis]) / way[axis];
            const glm::vec2 point = from + way * along;
            const int other = 1 - axis;
            // Skips crossings behind `from`, ones beyond a nearer crossing, and ones that miss the
            // side itself.
            if (along <= 0 || along >= nearest || point[other] < area.min[other] || point[other] > area.max[other])
                continue;
            nearest = along;
            found = point;
        }
    return found;
}

}  // namespace

int ParOf(Difficulty difficulty) {
    return difficulty == Difficulty::Hard ? 6 : difficulty == Difficulty::Medium ? 5 : 3;
}

ScoreResult Rate(int shots, int par) {
    if (shots == 1) return ScoreResult::Perfect;
    // Counts in the enum's order, so the results from Albatross to Fail must stay in sequence
    // around Par. 2 shots at par 6 are -4, held at -3: Albatross.
    return static_cast<ScoreResult>(static_cast<int>(ScoreResult::Par) + std::clamp(shots - par, -3, 3));
}

void PlayerInput::Update(std::span<const Pointers::Pointer> pointers) {
    *this = {.BlockedByUI = std::ranges::any_of(pointers, &Pointers::Pointer::taken)};
    if (BlockedByUI || pointers.empty()) return;
    const Pointers::Pointer& first = pointers.front();
    Delta = first.delta;
    HasDelta = Delta != glm::vec2(0);
    Released = first.phase == Pointers::Phase::Ended || first.phase == Pointers::Phase::Cancelled;
    IsPressed = true;
}

HoleTip HoleTip::For(const Sight& sight, const Box& area, glm::vec2 offset) {
    // Without room above the hole the sign goes below: at 180 under a top of 200, an offset of 60
    // becomes -60.
    if (area.max.y - sight.hole.y < std::abs(offset.y)) offset.y = -std::abs(offset.y);
    const bool isSeen = sight.holeInFront && area.Contains(sight.hole);
    const glm::vec2 position =
        glm::clamp(isSeen ? sight.hole + offset : OnBorder(area, sight.ball, sight.hole), area.min, area.max);
    // Behind the camera the arrow points outwards from the ball; pointing from the border at the
    // hole could turn it back into the picture.
    const glm::vec2 direction = sight.holeInFront ? sight.hole - position : position - sight.ball;
    if (glm::dot(direction, direction) <= 1e-4f) return {position, 90};
    return {position, glm::degrees(std::atan2(direction.y, direction.x)) + 180};
}

void HoleTip::Approach(const HoleTip& target, float share) {
    position = glm::mix(position, target.position, share);
    // Turns the shorter way round: from 350 to 10 is 20 degrees, not -340. The sum isn't wrapped,
    // so it may pass 360.
    arrowAngle += std::remainder(target.arrowAngle - arrowAngle, 360.0f) * share;
}

}  // namespace Golf
