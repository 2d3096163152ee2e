#include "Golf/View/Island.h"

#include "Golf/Directions.h"
#include "Golf/GolfManager.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Platform/VibrationManager.h"
#include "core/LaterFrame.h"
#include "core/Now.h"
#include "core/WorkerPool.h"
#include "graphics/Texture.h"
#include "models/JoinedModels.h"
#include "models/Models.h"

namespace Golf {
namespace {

float Seconds() {
    return static_cast<float>(Now(Clock::Scaled));
}

constexpr float GroveSide = 75;

constexpr int RingCorners = 32;  // a multiple of eight, so that the square's corners are among them
using Ring = std::array<glm::vec3, RingCorners>;

// Bands from each ring to the next, clockwise for who looks into the cup. Their triangles are added to `solid`.
std::shared_ptr<Mesh> Bands(std::initializer_list<Ring> rings, glm::vec3 normal, std::vector<glm::vec3>& solid) {
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
    for (const Ring* outer = rings.begin(); outer + 1 != rings.end(); ++outer)
        for (size_t at = 0; at < RingCorners; ++at) {
            const Ring& inner = outer[1];
            const size_t next = (at + 1) % RingCorners;
            for (const glm::vec3 corner :
                 {(*outer)[at], (*outer)[next], inner[next], (*outer)[at], inner[next], inner[at]}) {
                indices.push_back(static_cast<uint16_t>(vertices.size()));
                vertices.push_back({.position = corner, .normal = normal, .uv = {0, outer - rings.begin()}});
                solid.push_back(corner);
            }
        }
    auto mesh = std::make_shared<Mesh>("Cup");
    mesh->Set(vertices, indices);
    return mesh;
}

}  // namespace

// ---- The island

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
    std::map<std::pair<int, int>, std::vector<Node*>> groves;  // each drawn as one, and left out when nobody sees it
    for (const auto& [foot, scale, kind, stands] : landscape->trees) {
        Node& place = node.AddChild("tree");
        place.SetPosition(foot);
        place.SetScale(scale);
        trees.at(kind % trees.size())->Instantiate(place);
        planted.emplace_back(&place);
        groves[{static_cast<int>(foot.x / GroveSide), static_cast<int>(foot.z / GroveSide)}].push_back(&place);
    }
    for (const auto& [square, standing] : groves) JoinedModels::Join(standing, node);

    sea->properties.Set("_Land", glm::vec4(corner.x, corner.z, drawn->width, drawn->width));
    sea->node.SetWorldPosition(corner + glm::vec3(drawn->width / 2, drawn->seaLevel, drawn->width / 2));
    LeadTheEye(corner, corner + Forward);
    co_await NextFrame();
}

void Island::LeadTheEye(glm::vec3 tee, glm::vec3 hole) {
    if (!landscape) return;
    constexpr float SunAside = 58, ClearAside = 7.5f;  // degrees
    constexpr float CrownReach = 4.5f;
    const glm::vec3 way = Heading(hole - tee).value_or(Forward);
    for (size_t at = 0; at < planted.size(); ++at) {
        const glm::vec3 toTree = Level(planted[at]->WorldPosition() - tee);
        const float distance = glm::length(toTree);
        const float along = glm::dot(toTree, way);
        const bool isBehind =
            distance > glm::distance(tee, hole) && along > distance * std::cos(glm::radians(ClearAside));
        const bool hides =
            along > 0 && along < glm::distance(tee, hole) && glm::distance(toTree, way * along) < CrownReach;
        landscape->trees[at].stands = !isBehind && !hides;
        planted[at]->SetActive(landscape->trees[at].stands);
    }

    const float turn = YawOf(way) + SunAside - YawOf(ForwardOf(*sun));
    sun->SetRotation(glm::angleAxis(glm::radians(turn), Up) * sun->Rotation());
    const glm::vec3 light = ForwardOf(*sun);
    landscape->CastShadows(glm::vec2(light.x, light.z) / -light.y);
    const auto marks = Texture::FromBitmap(landscape->marks, {.opaque = true});
    ground->Set("_Marks", marks);
    sea->properties.Set("_Marks", marks);
    ground->Set("_Aside", glm::vec4(way.z, -way.x, 0, 0));
}

void Island::OnLateUpdate() {
    if (!ground) return;
    const glm::vec3 place = ball->node.WorldPosition();
    const auto landing = ball->Landing();
    ground->Set("_Ball", glm::vec4(place, ball->Body().radius));
    ground->Set("_Landing",
                landing ? glm::vec4(*landing, 0.2f + 0.05f * glm::distance(place, *landing)) : glm::vec4(0));
}

// ---- The hole

void Hole::OnCreated() {
    golfManager = GolfManager::Instance();
    bottom->triggerEntered.Add({this, &Hole::Enter});
}

void Hole::Fit(const Terrain& terrain, glm::vec2 cutSize) {
    const glm::vec3 centre = node.WorldPosition();
    const auto onGround = [&](glm::vec3 offset) { return terrain.GroundAt(centre + offset) - centre; };
    const glm::vec3 half = glm::vec3(cutSize.x, 0, cutSize.y) * 0.505f;  // a little more, against cracks
    constexpr float LipWidth = 0.1f, LipDrop = 0.05f;  // the turf gives way before the cup: no ball hangs over it
    Ring square, lip, rim, band, floor, middle;
    for (size_t at = 0; at < RingCorners; ++at) {
        const glm::vec3 out = FromYaw(360.0f * static_cast<float>(at) / RingCorners);
        square[at] = onGround(out / std::max(std::abs(out.x), std::abs(out.z)) * half);
        lip[at] = onGround(out * (radius + LipWidth));
        rim[at] = onGround(out * radius) - Up * LipDrop;
        band[at] = rim[at] - Up * 0.1f;
        floor[at] = out * radius - Up * depth;
        middle[at] = -Up * (depth + 0.05f);
    }
    const glm::vec3 normal = glm::normalize(
        glm::cross(square[0] - square[RingCorners / 2], square[RingCorners / 4] - square[3 * RingCorners / 4]));
    std::vector<glm::vec3> solid;
    collar->mesh = Bands({square, lip, rim}, normal, solid);
    collar->material = terrain.GetMaterial();
    collar->material->Set("_Flag", glm::vec4(centre, radius));
    liner->mesh = Bands({rim, band, floor, middle}, Up, solid);
    node.GetOrAdd<MeshCollider>().SetTriangles(std::move(solid));
}

// The flag flies across whoever looks at it, and is larger from afar.
void Hole::OnLateUpdate() {
    const Camera* camera = Application::Current().Service<Scenery>().MainCamera();
    if (!camera) return;
    if (Application::Current().Service<Scenery>().Pleases())
        flutter = 14 * std::sin(2.6f * Seconds()) + 6 * std::sin(6.1f * Seconds());
    constexpr float Near = 20, Larger = 1.6f;
    const float away = glm::distance(camera->node.WorldPosition(), node.WorldPosition());
    flag->SetScale(glm::clamp(away / Near, 1.0f, Larger));
    cloth->SetRotation(glm::angleAxis(glm::radians(YawOf(ForwardOf(camera->node)) + flutter), Up));
}

void Hole::Enter(Collider& other) {
    if (other.tag != "Player" || !golfManager || golfManager->GameOver()) return;
    PlaySound("golfCup");
    VibrationManager::VibrateLong();
    golfManager->OnBallInHole();
    Log::Info("高尔夫球入洞！");
}

REGISTER(Island, Hole)

}  // namespace Golf
