#pragma once
#include <cstdint>

namespace MainGame {

// Whom the windows for gifts, dispatches and trainings are about.
struct PanelRelationParam {
    int32_t RelationId = 0;
    int32_t FriendTrainingBindId = 0;  // a training that is still without a topic; 0 for none
};

}  // namespace MainGame
