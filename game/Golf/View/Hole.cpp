/*
 * Builds the cup from rings of points that follow the terrain, and reports a ball that drops into
 * it. Fit makes the collar and the liner as bands between neighbouring rings, and gathers the
 * triangles of both into one collider, so what is seen is also what the ball rolls on. Afterwards
 * the trigger at the bottom tells the GolfManager, unless the game is already over.
 */
#include "Golf/View/Hole.h"

#include "Golf/Directions.h"
#include "Golf/GolfManager.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "models/Models.h"
#include "terrain/Terrain.h"

namespace Golf {
namespace {

constexpr int RingCorners = 32;  // a multiple of eight, so that the square's corners are among them
using Ring = std::array<glm::vec3, RingCorners>;

// Bands from each ring to the next, clockwise for who looks into the cup. Their triangles are added to `solid`.
std::shared_ptr<Mesh> Bands(std::initializer_list<Ring> rings, glm::vec3 normal, std::vector<glm::vec3>& solid) {
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
    // Each pair of neighbouring rings gives 32 quads of two triangles with unshared vertices. Four
    // rings make 3 * 32 * 6 = 576 vertices, well within 16-bit indices.
    for (const Ring* outer = rings.begin(); outer + 1 != rings.end(); ++outer)
        for (size_t at = 0; at < RingCorners; ++at) {
            const Ring& inner = outer[1];
            const size_t next = (at + 1) % RingCorners;
            for (const glm::vec3 corner :
                 {(*outer)[at], (*outer)[next], inner[next], (*outer)[at], inner[next], inner[at]}) {
                indices.push_back(static_cast<uint16_t>(vertices.size()));
                // The second texture coordinate holds the band's number, counted from the
                // outermost.
                vertices.push_back({.position = corner, .normal = normal, .uv = {0, outer - rings.begin()}});
                solid.push_back(corner);
            }
        }
    auto mesh = std::make_shared<Mesh>("Cup");
    mesh->Set(vertices, indices);
    return mesh;
}

}  // namespace

void Hole::OnCreated() {
    golfManager = GolfManager::Instance();
    bottom->triggerEntered.Add({this, &Hole::Enter});
}

void Hole::Fit(const Terrain& terrain, glm::vec2 cutSize) {
    const glm::vec3 centre = node.WorldPosition();
    // Results are relative to the cup's centre, as the meshes hang on its node.
    const auto onGround = [&](glm::vec3 offset) { return terrain.GroundAt(centre + offset) - centre; };
    const glm::vec3 half = glm::vec3(cutSize.x, 0, cutSize.y) * 0.505f;  // a little more, against cracks
    constexpr float LipWidth = 0.1f, LipDrop = 0.05f;  // the turf gives way before the cup: no ball hangs over it
    Ring square, lip, rim, band, floor, middle;
    for (size_t at = 0; at < RingCorners; ++at) {
        const glm::vec3 out = FromYaw(360.0f * static_cast<float>(at) / RingCorners);
        // Dividing by the larger component pushes the circle out to a square: at 45 degrees (0.71,
        // 0.71) becomes (1, 1), a corner.
        square[at] = onGround(out / std::max(std::abs(out.x), std::abs(out.z)) * half);
        lip[at] = onGround(out * (radius + LipWidth));
        rim[at] = onGround(out * radius) - Up * LipDrop;
        band[at] = rim[at] - Up * 0.1f;
        floor[at] = out * radius - Up * depth;
        // All points of this ring coincide, so the last band closes the floor as a shallow cone.
        middle[at] = -Up * (depth + 0.05f);
    }
    // One normal serves the whole collar, taken across two lines that join opposite sides of the
    // square, so it follows the general slope of the ground.
    const glm::vec3 normal = glm::normalize(
        glm::cross(square[0] - square[RingCorners / 2], square[RingCorners / 4] - square[3 * RingCorners / 4]));
    std::vector<glm::vec3> solid;
    collar->mesh = Bands({square, lip, rim}, normal, solid);
    collar->material = terrain.GetMaterial();
    collar->material->Set("_Flag", glm::vec4(centre, radius));
    liner->mesh = Bands({rim, band, floor, middle}, Up, solid);
    // Both calls to Bands must come before this, since the list is moved away here.
    node.GetOrAdd<MeshCollider>().SetTriangles(std::move(solid));
}

// The flag flies across whoever looks at it.
void Hole::OnLateUpdate() {
    const Camera* camera = Application::Current().Service<Scenery>().MainCamera();
    if (!camera) return;
    cloth->SetRotation(glm::angleAxis(glm::radians(YawOf(ForwardOf(camera->node))), Up));
}

void Hole::Enter(Collider& other) {
    // golfManager may be null, as OnCreated doesn't insist on one.
    if (other.tag != "Player" || !golfManager || golfManager->GameOver()) return;
    PlaySound("golfCup");
    golfManager->OnBallInHole();
    Log::Info("高尔夫球入洞！");
}

REGISTER(Hole)

}  // namespace Golf
