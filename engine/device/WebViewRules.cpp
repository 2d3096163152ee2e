/*
 * Converts a page's area from the game's pixels to the display's, and decides from the course of a
 * touch whether a read-only page may have it.
 */
#include "device/WebViewRules.h"

#include "core/maths/Maths.h"

namespace engine {

static constexpr float DirectionSlopDp = 8, HorizontalDominance = 1.5f;

DisplayArea ToDisplay(const Rect& pixels, glm::vec2 screen, glm::vec2 display) {
    const auto scaled = [&](int axis, float length) {
        // A screen side below 1 pixel keeps the scale at 1 instead of dividing by almost nothing.
        return static_cast<int>(Maths::RoundHalfEven((screen[axis] < 1 ? 1 : display[axis] / screen[axis]) * length));
    };
    return {scaled(0, pixels.min.x), scaled(1, screen.y - pixels.max.y), scaled(0, pixels.Size().x),
            scaled(1, pixels.Size().y)};
}

ReadOnlyGestures::ReadOnlyGestures(float density) : slop(DirectionSlopDp * (density > 0 ? density : 1)) {}

// Down always passes, because its direction is still unknown. The first move beyond the slop
// decides until the next Down or Cancel: with (20, 10), 20 > 10 * 1.5 blocks it.
bool ReadOnlyGestures::Swallows(Touch touch, glm::vec2 position) {
    switch (touch) {
        case Touch::Down:
        case Touch::Cancel:
            start = position;
            gesture = Gesture::Undecided;
            return false;
        case Touch::Move:
            if (const glm::vec2 way = glm::abs(position - start);
                gesture == Gesture::Undecided && (way.x > slop || way.y > slop))
                gesture = way.x > way.y * HorizontalDominance ? Gesture::Blocked : Gesture::Scrolls;
            return gesture == Gesture::Blocked;
        case Touch::Up:
            // An undecided touch is a tap, so its end is swallowed too.
            return gesture != Gesture::Scrolls;
        case Touch::OtherFinger:
            gesture = Gesture::Blocked;
            return true;
    }
    return false;
}

}  // namespace engine
