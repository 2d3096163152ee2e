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
    const auto shape = [plan = *drawn] { return std::make_unique<Landscape>(plan); };
    landscape = co_await Application::Current().Service<WorkerPool>().Compute(shape);

    ground = Models::Current().FindMaterial(groundMaterial);
    node.GetOrAdd<Terrain>().Show(landscape->land, ground);
    if (auto* solid = node.Get<TerrainCollider>()) solid->SetEnabled(false), solid->SetEnabled(true);  // with the land
    co_await LaterFrame();

    sand->SetTriangles(std::move(landscape->sand));
    constexpr float GroveSide = 75;
    std::map<std::pair<int, int>, std::vector<Node*>> groves;  // each drawn as one, and left out when nobody sees it
    for (const auto& [foot, scale, kind, stands] : landscape->trees) {
        Node& place = node.AddChild("tree");
        place.SetPosition(foot);
        place.SetScale(scale);
        trees.at(kind % trees.size())->Instantiate(place);
        planted.emplace_back(&place);
        groves[{static_cast<int>(foot.x / GroveSide), static_cast<int>(foot.z / GroveSide)}].push_back(&place);
    }
    constexpr int GrovesAFrame = 2;
    for (int joined = 0; const auto& [square, standing] : groves) {
        if (joined++ % GrovesAFrame == 0) co_await LaterFrame();
        JoinedModels::Join(standing, node);
    }

    sea->properties.Set("_Land", glm::vec4(corner.x, corner.z, drawn->width, drawn->width));
    sea->node.SetWorldPosition(corner + glm::vec3(drawn->width / 2, drawn->seaLevel, drawn->width / 2));
    LeadTheEye(corner, corner + Forward);
    co_await NextFrame();
}

void Island::LeadTheEye(glm::vec3 tee, glm::vec3 hole) {
    if (!landscape) return;
    ClearTheView(tee, hole);
    flag = hole;
    const glm::vec3 way = Heading(hole - tee).value_or(Forward);
    ground->Set("_Tee", glm::vec4(tee, 0));
    ground->Set("_Aside", glm::vec4(way.z, -way.x, 0, 0));
    TurnTheSun(way);
}

// No tree stands between tee and flag, nor behind the flag as one sees it from the tee.
void Island::ClearTheView(glm::vec3 tee, glm::vec3 hole) {
    constexpr float ClearAside = 7.5f;  // degrees
    constexpr float CrownReach = 4.5f;
    const glm::vec3 way = Heading(hole - tee).value_or(Forward);
    const float toFlag = glm::distance(tee, hole);
    for (size_t at = 0; at < planted.size(); ++at) {
        const glm::vec3 toTree = Level(planted[at]->WorldPosition() - tee);
        const float distance = glm::length(toTree), along = glm::dot(toTree, way);
        const bool isBehind = distance > toFlag && along > distance * std::cos(glm::radians(ClearAside));
        const bool hides = along > 0 && along < toFlag && glm::distance(toTree, way * along) < CrownReach;
        landscape->trees[at].stands = !isBehind && !hides;
        planted[at]->SetActive(landscape->trees[at].stands);
    }
}

// To the upper left of who looks along `way`, with the shadows that it casts there.
void Island::TurnTheSun(glm::vec3 way) {
    constexpr float Aside = 58;  // degrees
    const float turn = YawOf(way) + Aside - YawOf(ForwardOf(*sun));
    sun->SetRotation(glm::angleAxis(glm::radians(turn), Up) * sun->Rotation());
    const glm::vec3 light = ForwardOf(*sun);
    landscape->CastShadows(glm::vec2(light.x, light.z) / -light.y);
    const auto marks = Texture::FromBitmap(landscape->marks, {.opaque = true});
    ground->Set("_Marks", marks);
    sea->properties.Set("_Marks", marks);
    sunnyWay = way;
}

// Whoever has played past the flag looks back at it, and would have the sun on his right. It changes over while his
// view swings round.
void Island::KeepTheSunAside() {
    constexpr float MostAside = 60, CupReach = 1;  // degrees, metres
    const glm::vec3 way = Level(flag - ball->node.WorldPosition());
    const float distance = glm::length(way);
    if (!ball->IsStationary() || distance < CupReach) return;
    if (glm::dot(way, sunnyWay) < distance * std::cos(glm::radians(MostAside))) TurnTheSun(way / distance);
}

void Island::OnLateUpdate() {
    if (!ground) return;
    KeepTheSunAside();
    const glm::vec3 place = ball->node.WorldPosition();
    const auto landing = ball->Landing();
    ground->Set("_Ball", glm::vec4(place, ball->Body().radius));
    ground->Set("_Landing",
                landing ? glm::vec4(*landing, 0.2f + 0.05f * glm::distance(place, *landing)) : glm::vec4(0));
}

REGISTER(Island)

}  // namespace Golf
