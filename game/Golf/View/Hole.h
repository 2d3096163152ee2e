#pragma once
#include "Golf/View/Ball.h"

namespace engine {
class Terrain;
}

namespace Golf {

// The cup with its flag. The land is cut open in a square; a collar of turf closes that down to a round hole.
class Hole : public Component {
public:
    void Fit(const Terrain& terrain, glm::vec2 cutSize);
    DESCRIBE(Hole, Component, radius, depth, bottom, collar, liner, cloth)

protected:
    void OnCreated() override;
    void OnLateUpdate() override;

private:
    void Enter(Collider& other);

    float radius = 0.7f, depth = 0.9f;
    Ref<Collider> bottom;  // the trigger
    Ref<MeshRenderer> collar, liner;
    Ref<Node> cloth;
    Ref<GolfManager> golfManager;
};

}  // namespace Golf
