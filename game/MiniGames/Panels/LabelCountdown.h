#pragma once
#include "MiniGames/MiniGames.h"
#include "ui/widgets/Label.h"

namespace MiniGames {

// Seconds that run down on a label, which is written only when another one shows.
class LabelCountdown {
public:
    void Start(Label* on, int32_t seconds);  // hidden for less than 0
    bool Tick();                             // true when it stands at 0

private:
    Ref<Label> label;
    double endsAt = 0;
    int32_t shown = -1;
};

}  // namespace MiniGames
