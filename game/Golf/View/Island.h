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
    // Dresses the island for a hole: the mown stripes lead to the flag, no tree stands close behind it, and the sun is
    // to the upper left of who looks there from the tee.
    void LeadTheEye(glm::vec3 tee, glm::vec3 hole);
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
    std::unique_ptr<Landscape> landscape;
    std::vector<Ref<Node>> planted;  // as the landscape counts its trees
};

// The cup with its flag. The land is cut open in a square; a collar of turf closes that down to a round hole.
class Hole : public Component {
public:
    void Fit(const Terrain& terrain, glm::vec2 cutSize);
    DESCRIBE(Hole, Component, radius, depth, bottom, collar, liner, flag, cloth)

protected:
    void OnCreated() override;
    void OnLateUpdate() override;

private:
    void Enter(Collider& other);

    float radius = 0.7f, depth = 0.9f, flutter = 0;
    Ref<Collider> bottom;  // the trigger
    Ref<MeshRenderer> collar, liner;
    Ref<Node> flag, cloth;
    Ref<GolfManager> golfManager;
};

}  // namespace Golf
