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
    void StepBack();  // also those who have come since
    void Return();

private:
    std::vector<Ref<FigureView>> away;
};

}  // namespace MainGame
