#pragma once
#include "Golf/View/CamCtrl.h"

namespace Golf {

// The player's eyes, on the camera rig. A ball that is lost lies at its old place at once, and the rig turns back to
// it. They first watch the splash, and then fly after the rig over the land.
class Onlooker : public Component {
public:
    DESCRIBE(Onlooker, Component)

protected:
    void OnCreated() override;
    void OnLateUpdate() override;

private:
    void WatchSplash(glm::vec3);
    void Look(glm::vec3 from, float yaw, float pitch);

    struct Stay {
        glm::vec3 place;
        float yaw, pitch;  // degrees
        float seconds = 0;
    };
    std::optional<Stay> stay;
};

}  // namespace Golf
