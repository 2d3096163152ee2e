/*
 * Turns an island plan into visible, solid land and then keeps the ground material informed of the
 * ball. Raise computes the landscape on a worker, then applies land, sand, trees and sea in turn,
 * giving frames back in between. The ground material it finds is the sign for OnLateUpdate to
 * begin.
 */
#include "Golf/View/Island.h"

#include "Golf/Directions.h"
#include "core/LaterFrame.h"
#include "core/WorkerPool.h"
#include "graphics/Texture.h"
#include "models/JoinedModels.h"
#include "models/Models.h"

namespace Golf {

Task Island::Raise() {
    const auto drawn = plan.Get();
    if (!drawn) co_return;
    const glm::vec3 corner = node.WorldPosition();
    const glm::vec3 light = ForwardOf(*sun);
    // The slant is how far light travels sideways for each unit it falls: a direction of (1, -2,
    // 0) gives (0.5, 0). The plan is copied, so the worker holds its own.
    const auto shape = [plan = *drawn, slant = glm::vec2(light.x, light.z) / -light.y] {
        return std::make_unique<Landscape>(plan, slant);
    };
    const auto landscape = co_await Application::Current().Service<WorkerPool>().Compute(shape);

    ground = Models::Current().FindMaterial(groundMaterial);
    node.GetOrAdd<Terrain>().Show(landscape->land, ground);
    if (auto* solid = node.Get<TerrainCollider>()) solid->SetEnabled(false), solid->SetEnabled(true);  // with the land
    co_await LaterFrame();

    sand->SetTriangles(std::move(landscape->sand));
    constexpr float GroveSide = 75;
    std::map<std::pair<int, int>, std::vector<Node*>> groves;  // each drawn as one, and left out when nobody sees it
    for (const auto& [foot, scale, kind] : landscape->trees) {
        Node& place = node.AddChild("tree");
        place.SetPosition(foot);
        place.SetScale(scale);
        // The remainder wraps a kind beyond the list back to its beginning.
        trees.at(kind % trees.size())->Instantiate(place);
        groves[{static_cast<int>(foot.x / GroveSide), static_cast<int>(foot.z / GroveSide)}].push_back(&place);
    }
    constexpr int GrovesAFrame = 2;
    for (int joined = 0; const auto& [square, standing] : groves) {
        // Waits before the first grove and then before every second one, which spreads the joining
        // over frames.
        if (joined++ % GrovesAFrame == 0) co_await LaterFrame();
        JoinedModels::Join(standing, node);
    }

    sea->properties.Set("_Land", glm::vec4(corner.x, corner.z, drawn->width, drawn->width));
    sea->node.SetWorldPosition(corner + glm::vec3(drawn->width / 2, drawn->seaLevel, drawn->width / 2));
    const auto marks = Texture::FromBitmap(landscape->marks, {.opaque = true});
    ground->Set("_Marks", marks);
    sea->properties.Set("_Marks", marks);
    co_await NextFrame();
}

void Island::OnLateUpdate() {
    // Until Raise has found the material there is nothing to update.
    if (!ground) return;
    ground->Set("_Ball", glm::vec4(ball->node.WorldPosition(), ball->Body().radius));
}

REGISTER(Island)

}  // namespace Golf
