#pragma once
#include <glm/vec2.hpp>

#include "graphics/Rect.h"

// What a system's web view needs to know to behave as WebView promises, whatever the system is.
namespace engine {

// A place as the system's views count: whole pixels of the display, from its upper left corner.
struct DisplayArea {
    int left = 0, top = 0, width = 0, height = 0;
    bool operator==(const DisplayArea&) const = default;
};
// The game may draw fewer pixels than the display has.
DisplayArea ToDisplay(const Rect& pixels, glm::vec2 screen, glm::vec2 display);

// The touches of a page that is only read: a drag up or down scrolls it. Taps, drags to the side and second fingers
// are kept from it.
class ReadOnlyGestures {
public:
    enum class Touch { Down, Move, Up, Cancel, OtherFinger };

    explicit ReadOnlyGestures(float density);  // pixels of the display for one of a plain screen
    bool Swallows(Touch touch, glm::vec2 position = {0, 0});

private:
    enum class Gesture { Undecided, Scrolls, Blocked };

    float slop;
    glm::vec2 start{0};
    Gesture gesture = Gesture::Undecided;
};

}  // namespace engine
