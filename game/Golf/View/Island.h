#pragma once
#include "Golf/Rules/Landscape.h"
#include "Golf/View/Ball.h"
#include "ReZazerove/ConfigRegistry.h"
#include "core/reflection/Template.h"
#include "terrain/Terrain.h"

namespace Golf {

// Raises a plan on the Terrain of its node, with sand, trees and the sea's height, and tells their shaders of the ball.
class Island : public Component {
public:
    ConfigLink<IslandPlan> plan;
    // A worker shapes the land, and the rest is spread over some frames.
    Task Raise();
    DESCRIBE(Island, Component, plan, groundMaterial, trees, sand, sea, sun, ball)

protected:
    void OnLateUpdate() override;

private:
    std::string groundMaterial;
    std::vector<TemplateRef> trees;
    Ref<MeshCollider> sand;
    Ref<MeshRenderer> sea;
    Ref<Node> sun;
    Ref<Ball> ball;
    std::shared_ptr<Material> ground;
};

}  // namespace Golf
