/*
 * Draws what the enabled cameras see. Components enlist with the Scenery service when enabled and
 * strike themselves off when disabled; of lights and volumes, the earliest enlisted counts. Draw
 * sorts the cameras, renders shadows and then each camera in turn: it culls, sorts and submits the
 * visuals. NeedsDrawing runs this same Draw as a rehearsal, so both follow one path. A visual's
 * MeshFor must come before its WorldBounds, because a line shapes its mesh there.
 */
#include "graphics/scenery/Scenery.h"

#include <algorithm>
#include <array>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>
#include <tuple>

#include "core/Application.h"
#include "core/Changes.h"
#include "graphics/Texture.h"
#include "graphics/gpu/Renderer.h"

namespace engine {
namespace {

Scenery& TheScenery() {
    return Application::Current().Service<Scenery>();
}

// Keeps equals in order and takes no memory; quick for what is nearly sorted.
template <class List, class Rank>
void Arrange(List& list, const Rank& rank) {
    // An insertion sort: ranks 1, 3, 2 put the 2 before the first greater rank, the 3, by rotating
    // just these two.
    const auto before = [&](const auto& one, const auto& other) { return rank(one) < rank(other); };
    for (auto next = list.begin(); next != list.end(); ++next)
        std::rotate(std::upper_bound(list.begin(), next, *next, before), next, next + 1);
}

// The sides of what a camera sees, as planes that face inwards. Near and far are left to the GPU.
class Frustum {
public:
    explicit Frustum(const CameraView& view) {
        // Transposed, because glm keeps columns and the planes are sums of rows: x >= -w in clip
        // space becomes (row 3 + row 0) · point >= 0. They are not normalized, so only the sign of
        // a result means something.
        const glm::mat4 rows = glm::transpose(view.ViewProjection());
        sides = {rows[3] + rows[0], rows[3] - rows[0], rows[3] + rows[1], rows[3] - rows[1]};
    }

    // Bounds without any extent are those of a mesh that nobody has measured.
    bool MayShow(const Mesh::Bounds& bounds) const {
        const glm::vec3 middle = (bounds.min + bounds.max) * 0.5f, half = bounds.max - middle;
        // Tests the corner that reaches farthest inwards. For a side x + 4 >= 0, a box with its
        // middle at -5 and half a width of 2 gives -5 + 4 + 2 = 1 and stays. A box outside near a
        // corner of the view may pass too, which costs a draw but loses nothing.
        const auto reachesInside = [&](glm::vec4 side) {
            return glm::dot(side, glm::vec4(middle, 1)) + glm::dot(glm::abs(glm::vec3(side)), half) >= 0;
        };
        return bounds.min == bounds.max || std::ranges::all_of(sides, reachesInside);
    }

private:
    std::array<glm::vec4, 4> sides;
};

// Whether the first camera draws nothing but the backdrop of the second.
bool IsBackdropOf(const Camera& backdrop, const Camera& front) {
    // The mask must be exactly the backdrop's bit: a camera that sees other layers as well is
    // drawn in the ordinary way.
    return backdrop.layers == 1u << BackdropLayer && front.clear == CameraClear::Depth &&
           backdrop.target == front.target;
}

// The result points into the visual, which has to outlive it.
Renderer::MeshDraw HowToDraw(const Visual& visual) {
    return {.material = visual.material.get(),
            .properties = &visual.properties,
            .toWorld = visual.InWorldSpace() ? glm::mat4(1) : visual.node.ToWorld(),
            .state = visual.state,
            .receivesShadows = visual.receivesShadows};
}

}  // namespace

// --- Cameras and light

void Camera::OnEnabled() {
    // The list holds plain pointers, so OnDisabled has to take this one out again before the
    // camera goes.
    TheScenery().cameras.push_back(this);
}

void Camera::OnDisabled() {
    std::erase(TheScenery().cameras, this);
}

glm::vec2 Camera::TargetSize() const {
    return target ? glm::vec2(target->Size()) : TheScenery().Screen();
}

Rect Camera::Pixels() const {
    const glm::vec2 size = TargetSize();
    return {viewport.min * size, viewport.max * size};
}

void Camera::SetPixels(const Rect& pixels) {
    const glm::vec2 size = glm::max(TargetSize(), 1.0f);
    viewport = {pixels.min / size, pixels.max / size};
}

CameraView Camera::View() const {
    return {.placement = node.ToWorld(),
            .orthographic = orthographic,
            .fieldOfView = fieldOfView,
            .halfHeight = halfHeight,
            .nearPlane = nearPlane,
            .farPlane = farPlane,
            .pixels = Pixels(),
            .aspect = aspect};
}

bool Camera::Sees(const Visual& visual) const {
    return layers >> visual.layer & 1 && !visual.isDrawnByAnother;
}

void DirectionalLight::OnEnabled() {
    TheScenery().lights.push_back(this);
}
void DirectionalLight::OnDisabled() {
    std::erase(TheScenery().lights, this);
}

void Volume::OnEnabled() {
    TheScenery().volumes.push_back(this);
}
void Volume::OnDisabled() {
    std::erase(TheScenery().volumes, this);
}

// --- Meshes and lines

void Visual::OnEnabled() {
    TheScenery().visuals.push_back(this);
}
void Visual::OnDisabled() {
    std::erase(TheScenery().visuals, this);
}

// Boxes the turned box: each axis adds its absolute share, so a unit square turned by 45 degrees
// about z gets half a width of 0.5 * 0.707 * 2 = 0.707. Bounds without extent stay without extent,
// and so still count as unmeasured in Frustum::MayShow.
Mesh::Bounds Visual::WorldBounds() const {
    const Mesh* shape = Shape();
    if (!shape) return {};
    const glm::mat4 toWorld = InWorldSpace() ? glm::mat4(1) : node.ToWorld();
    const auto& [low, high] = shape->GetBounds();
    const glm::vec3 middle(toWorld * glm::vec4((low + high) * 0.5f, 1));
    glm::vec3 half(0);
    for (int axis = 0; axis < 3; ++axis) half += glm::abs(glm::vec3(toWorld[axis])) * (high[axis] - low[axis]) * 0.5f;
    return {middle - half, middle + half};
}

LineRenderer::LineRenderer() : mesh("Line") {
    state.twoSided = true;
    castsShadows = receivesShadows = false;
}

void LineRenderer::SetPoints(std::span<const glm::vec3> value) {
    // Setting the same points again, even in each frame, leaves the mesh as it is.
    if (std::ranges::equal(points, value)) return;
    points.assign(value.begin(), value.end());
    changed = true;
}

void LineRenderer::SetStyle(const LineStyle& value) {
    if (style == value) return;
    style = value;
    changed = true;
}

void LineRenderer::SetWorldSpace(bool value) {
    // Joined with |=, so that a change still waiting for MeshFor is not forgotten.
    changed |= worldSpace != value;
    worldSpace = value;
}

// One mesh serves all views and is shaped anew when the viewpoint differs, so the result holds
// until the next call with another one.
Mesh* LineRenderer::MeshFor(const CameraView& view) {
    // An orthographic view has a direction in place of a position.
    const glm::vec3 from(view.orthographic ? view.placement[2] : view.placement[3]);
    if (!worldSpace) {
        const glm::mat4& toWorld = node.ToWorld();
        // The node does not report that it moved, so the points are placed on each call and
        // compared with those of the last.
        bool moved = placed.size() != points.size();
        placed.resize(points.size());
        for (size_t at = 0; at < points.size(); ++at) {
            const glm::vec3 place(toWorld * glm::vec4(points[at], 1));
            moved |= placed[at] != place;
            placed[at] = place;
        }
        changed |= moved;
    }
    if (changed || from != viewpoint) {
        ShapeLine(worldSpace ? points : placed, style, from, view.orthographic, vertices, indices);
        mesh.Set(vertices, indices);
        viewpoint = from;
        changed = false;
    }
    return indices.empty() ? nullptr : &mesh;
}

// --- Drawing

Camera* Scenery::MainCamera() const {
    // Of several marked ones, the first in the list is taken; Draw sorts that list by order.
    const auto found = std::ranges::find(cameras, true, &Camera::isMain);
    return found == cameras.end() ? nullptr : *found;
}

Effects Scenery::FrameEffects() const {
    const Volume* volume = FirstVolume();
    if (!volume) return {};
    const Camera* camera = MainCamera();
    // An effect without a value counts as 0. Without a main camera, the quality alone decides
    // about HDR.
    return {.bloom = volume->bloom.value_or(0),
            .motionBlur = volume->motionBlur.value_or(0),
            .chromaticAberration = volume->chromaticAberration.value_or(0),
            .vignette = volume->vignette.value_or(0),
            .hdr = Application::Current().Service<Quality>().hdr && (!camera || camera->allowsHdr)};
}

bool Scenery::Pleases() const {
    return Application::Current().clocks.Beat() > 0 && !(isCovered && isCovered());
}

// Everything is asked for as if it were drawn, so no change can be forgotten.
bool Scenery::NeedsDrawing(Renderer& renderer) {
    // Compared before the rehearsal, because Draw overwrites wasSeen.
    if (FrameEffects().motionBlur > 0 || wasSeen != !cameras.empty()) return true;  // a trail fades; the last has gone
    if (!wasSeen) return false;
    // Sorting cameras and shaping lines happen in earnest here, too.
    renderer.BeginRehearsal();
    Draw(renderer);
    return renderer.EndRehearsal(Pleases());
}

void Scenery::Draw(Renderer& renderer) {
    wasSeen = !cameras.empty();
    if (!wasSeen) return;
    Arrange(cameras, [](const Camera* camera) { return camera->order; });
    Lighting lighting{.sky = ambient.sky, .equator = ambient.equator, .ground = ambient.ground};
    if (!lights.empty()) {
        // The light shines along z, so the way towards it is the opposite; normalizing removes the
        // node's scale.
        lighting.towardsLight = -glm::normalize(glm::vec3(lights[0]->node.ToWorld()[2]));
        lighting.light = glm::vec3(lights[0]->color.ToVector()) * lights[0]->intensity;
        if (lights[0]->castsShadows) CastShadows(renderer, *lights[0]);
    }
    renderer.SetLighting(lighting);
    for (const Camera* camera : cameras) Draw(renderer, *camera);
    renderer.SetTarget(nullptr);
}

// The map covers a fixed place and not what a camera sees: so it serves all cameras, and no edge crawls when one moves.
void Scenery::CastShadows(Renderer& renderer, const DirectionalLight& light) {
    // A reach of 0 would leave a box without volume. With 5, it runs from 5 units behind the node
    // to 5 before it.
    const float reach = std::max(light.shadowReach, 0.01f);
    const CameraView view{.placement = light.node.ToWorld(),
                          .orthographic = true,
                          .halfHeight = reach,
                          .nearPlane = -reach,
                          .farPlane = reach};
    const Frustum frustum(view);
    bool begun = false;
    for (Visual* visual : visuals) {
        if (visual->isDrawnByAnother || !visual->castsShadows || visual->state.blend != Blend::Opaque ||
            visual->layer == BackdropLayer)
            continue;
        Mesh* mesh = visual->MeshFor(view);
        if (!mesh || !frustum.MayShow(visual->WorldBounds())) continue;
        // Waits for the first visual that casts, so that a scene without any starts no shadow
        // pass.
        if (First(begun)) renderer.BeginShadows(view);
        Renderer::MeshDraw how = HowToDraw(*visual);
        // Replaces the visual's own state: a board casts its shadow whichever side the light
        // meets.
        how.state = {.twoSided = true};
        renderer.Draw(*mesh, how);
    }
}

void Scenery::Draw(Renderer& renderer, const Camera& camera) {
    const CameraView view = camera.View();
    renderer.SetTarget(camera.target.get());
    if (camera.clear != CameraClear::Nothing)
        renderer.ClearView(view, camera.clear == CameraClear::Color ? &camera.background : nullptr);
    // Draw has sorted the cameras, so neighbours in the list are drawn one after the other.
    const auto own = std::ranges::find(cameras, &camera);
    // Must follow the clearing above: the front camera clears depth alone and relies on the
    // colours laid there.
    if (own + 1 != cameras.end() && IsBackdropOf(camera, *own[1])) return;  // comes with that, where it is seen
    const Camera* backdrop = own != cameras.begin() && IsBackdropOf(*own[-1], camera) ? own[-1] : nullptr;

    seen.clear();
    const glm::mat4 toView = view.View();
    const Frustum frustum(view);
    for (Visual* visual : visuals)
        if (Mesh* mesh = camera.Sees(*visual) ? visual->MeshFor(view) : nullptr) {
            const auto [low, high] = visual->WorldBounds();
            if (frustum.MayShow({low, high}))
                seen.push_back({visual, mesh, (toView * glm::vec4((low + high) * 0.5f, 1)).z});
        }
    // What is solid hides what lies behind it, so that nobody shades it; what is blended needs that to be there
    // already.
    Arrange(seen, [](const Seen& one) {
        const bool blended = one.visual->state.blend != Blend::Opaque;
        // Solid before blended, then by order, then blended ones from far to near: distances 4 and
        // 9 rank as -4 and -9, so 9 comes first. Solid ones of equal order keep the order in which
        // they were enabled.
        return std::tuple(blended, one.visual->order, blended ? -one.distance : 0.0f);
    });

    if (seen.empty() && !backdrop) return;
    renderer.SetView(view);
    // Runs after the solid visuals and before the first blended one, or at the end if none is
    // blended. It clears the pointer, so further calls do nothing, and gives the front camera's
    // view back for what follows.
    const auto drawBackdrop = [&] {
        if (!backdrop) return;
        const CameraView behind = backdrop->View();
        renderer.SetView(behind, true);
        for (Visual* visual : visuals)
            if (Mesh* mesh = backdrop->Sees(*visual) ? visual->MeshFor(behind) : nullptr)
                renderer.Draw(*mesh, HowToDraw(*visual));
        renderer.SetView(view);
        backdrop = nullptr;
    };
    for (const Seen& one : seen) {
        if (one.visual->state.blend != Blend::Opaque) drawBackdrop();
        renderer.Draw(*one.mesh, HowToDraw(*one.visual));
    }
    drawBackdrop();
}

REGISTER(Camera, DirectionalLight, Volume, MeshRenderer, LineRenderer)

}  // namespace engine
