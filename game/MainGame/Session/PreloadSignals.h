#pragma once
#include <algorithm>
#include <string>

#include "GameServerApi/Account/UserModels.h"
#include "MainGame/MainGame.h"

namespace MainGame {

// What goes on between a login and the main scene. The preload tells how far it is and ends with exactly one of the
// next two; the login screen shows it and says when the player has seen the end.

struct PreloadProgressSignal {
    PreloadProgressSignal(float ratio, std::string stageLabel, int stepIndex, int totalSteps)
        : Ratio(std::clamp(ratio, 0.0f, 1.0f)),
          StageLabel(std::move(stageLabel)),
          StepIndex(stepIndex),
          TotalSteps(totalSteps) {}
    float Ratio;             // from 0 to 1
    std::string StageLabel;  // translated
    int StepIndex, TotalSteps;
};

struct PreloadCompletedSignal {
    PlayerProfileModel Profile;
    bool IsNewUser = false;
};

struct PreloadFailedSignal {
    std::string StageLabel, ErrorMessage;  // translated
};

// The main scene may come.
struct LoadingFinishedSignal {
    PlayerProfileModel Profile;
    bool IsNewUser = false;
};

}  // namespace MainGame
