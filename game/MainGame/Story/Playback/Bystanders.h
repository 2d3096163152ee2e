#pragma once
#include <vector>

#include "MainGame/MainGame.h"
#include "core/Ref.h"

namespace engine {
class FigureView;
}

namespace MainGame {

// The people on the screen that a story interrupts. They step back while others talk in front of it: nobody is there
// twice, and no head stands before another.
class Bystanders {
public:
    float StepBack();  // also those who have come since; the seconds until nobody is left
    void Return();
    void ReturnAtOnce();

private:
    std::vector<Ref<FigureView>> away;
};

}  // namespace MainGame
