/*
 * Connects a rope world to the engine: it draws what the world reports and hands back the camera,
 * the pointers and the bodies that can be picked. On being built it finds or adds the world on its
 * node and registers itself there as the view. Tubes are indexed like the world's ropes, and calls
 * for a rope without a tube do nothing. RebuildTubes checks the tubes one after another and may
 * then share the costly mesh building among workers. Drag marks, drop feedback and the gauge come
 * into being on first use as children of the node.
 */
#include "DadaZARA.View/RopeWorldView.h"

#include <algorithm>

#include "DadaZARA.View/RopeBoardAuthoring.h"
#include "DadaZARA.View/RopeContactShadow.h"
#include "DadaZARA.View/RopeDragVisuals.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "DadaZARA/World/RopeWorld.h"
#include "core/Application.h"
#include "core/reflection/Template.h"
#include "graphics/scenery/Scenery.h"
#include "physics/Physics.h"
#include "ui/Interface.h"

namespace DadaZARA {

using namespace engine;

REGISTER(RopeWorldView)

namespace {

MeshRenderer& AddTinted(Node& node, std::shared_ptr<Mesh> mesh, const RopeLook& look, float smoothness) {
    auto& renderer = node.Add<MeshRenderer>();
    renderer.mesh = std::move(mesh);
    renderer.material = look.material;
    RopeRenderAssets::ApplyTint(renderer, look.tint, smoothness);
    return renderer;
}

std::vector<float> Distinct(const IBoard& board, float BoardSocket::* axis) {
    std::vector<float> values;
    for (const BoardSocket& socket : board.Sockets()) values.push_back(socket.*axis);
    std::ranges::sort(values);
    values.erase(std::unique(values.begin(), values.end(), [](float a, float b) { return b - a <= 1e-4f; }),
                 values.end());
    return values;
}

std::shared_ptr<Mesh> GridMesh(const IBoard& board, float halfWidth) {
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;
    // Adds 4 corners and 12 indices for one line. The indices go in first, while the size of
    // `vertices` is still the number of this line's first corner. 16-bit indices reach 65536
    // corners, which is 16384 lines.
    const auto strip = [&](Box line) {
        line = line.Grown(halfWidth);
        for (const int corner : {0, 1, 2, 0, 2, 3, 2, 1, 0, 3, 2, 0})  // both faces
            indices.push_back(static_cast<uint16_t>(vertices.size() + corner));
        for (const Vec2 corner : {Vec2(0, 0), Vec2(0, 1), Vec2(1, 1), Vec2(1, 0)})
            vertices.push_back({.position = {line.At(corner).x, 0, line.At(corner).y}});
    };
    const std::vector<float> columns = Distinct(board, &BoardSocket::X), rows = Distinct(board, &BoardSocket::Z);
    // Taking the front and back needs at least one socket; AddMatrixGridVisual returns early for a
    // board without any.
    for (const float x : columns) strip({{x, rows.front()}, {x, rows.back()}});
    for (const float z : rows) strip({{columns.front(), z}, {columns.back(), z}});

    auto mesh = std::make_shared<Mesh>("ContentGridMesh");
    mesh->Set(vertices, indices);
    mesh->FitBounds();
    return mesh;
}

// Phases without a case of their own count as a move, including that of a finger that rests.
RopePointerPhase PhaseOf(Pointers::Phase phase) {
    switch (phase) {
        case Pointers::Phase::Began:
            return RopePointerPhase::Down;
        case Pointers::Phase::Ended:
            return RopePointerPhase::Up;
        case Pointers::Phase::Cancelled:
            return RopePointerPhase::Cancel;
        default:
            return RopePointerPhase::Move;
    }
}

}  // namespace

void RopeWorldView::OnBuilt() {
    world = &node.GetOrAdd<RopeWorld>();
    world->SetView(Ref(this));
}

// A world that was built out of sight is drawn before its first update.
void RopeWorldView::OnEnabled() {
    if (!world || world->IsContentSandbox || Tubes.empty()) return;
    // PrepareGeometry reads the rope's smoothing revision but doesn't bring it up to date, so this
    // has to come before RebuildTubes.
    world->poses.EnsureRenderSmoothing();
    RebuildTubes();
}

void RopeWorldView::OnLateUpdate() {
    // The gauge lasts only while it is asked for: ShowGauge sets the flag, and this takes it back.
    // A frame without a new call therefore hides the line, and nobody has to remove it.
    if (gauge) gauge->SetEnabled(std::exchange(gaugeWanted, false));
}

// ---- The board

Node* RopeWorldView::AddMatrixGridVisual(const IBoard& board, float lineWidth, std::shared_ptr<Material> material) {
    if (board.Sockets().empty()) return nullptr;
    Node& grid = node.AddChild("ContentGrid");
    grid.SetWorldPosition({0, 0.002f, 0});
    const RopeLook look{.material = std::move(material), .tint = {0.31f, 0.33f, 0.38f, 1}};
    AddTinted(grid, GridMesh(board, Max(lineWidth, 0.0005f)), look, RopeRenderAssets::GridSmoothness).castsShadows =
        false;
    return &grid;
}

Node& RopeWorldView::AddTemplateVisual(const Template& board) {
    // The copy is made under an inactive parent, so that nothing in it starts before its inner
    // views, worlds and authoring components are destroyed. Moving it to the active node comes
    // last for the same reason.
    Node& workshop = node.AddChild("workshop");
    workshop.SetActive(false);
    Node& copy = board.Instantiate(workshop);
    while (auto* view = copy.InSubtree<RopeWorldView>()) Destroy(*view);
    while (auto* inner = copy.InSubtree<RopeWorld>()) Destroy(*inner);
    while (auto* authoring = copy.InSubtree<RopeBoardAuthoring>()) Destroy(*authoring);
    // The colliders stay on their nodes but are switched off, so the decoration takes no part in
    // physics.
    copy.EachInSubtree<Collider>([](Collider& collider) { collider.SetEnabled(false); });
    copy.SetName(copy.Name() + "_Visual");
    copy.SetPosition(Vec3(0));
    copy.SetRotation({1, 0, 0, 0});
    copy.SetScale(1);
    copy.SetParent(node);
    Destroy(workshop);
    return copy;
}

RopeContactShadow& RopeWorldView::EnsureContactShadow() {
    return RopeContactShadow::Ensure(*world);
}

// ---- The player's side

std::optional<RopeCamera> RopeWorldView::SceneCamera() const {
    const Camera* camera = Cam ? Cam.Get() : Application::Current().Service<Scenery>().MainCamera();
    if (!camera) return std::nullopt;
    const CameraView view = camera->View();
    return RopeCamera(view.placement, view.fieldOfView, view.pixels, view.aspect);
}

Vec2 RopeWorldView::ScreenSize() const {
    return Application::Current().Service<Scenery>().Screen();
}

void RopeWorldView::CollectPointerEvents(std::vector<RopePointerEvent>& events) {
    for (const Pointers::Pointer& pointer : Application::Current().Service<Interface>().pointers.All())
        events.push_back({pointer.id, PhaseOf(pointer.phase), pointer.position});
}

std::optional<RopeView::PickBody> RopeWorldView::PickBodyOf(const RopeHandle& handle) const {
    // The handle's own pick renderer goes first, then a mesh renderer on its node. A body that
    // isn't running or has no mesh gives none, so a handle can't be grabbed once its renderer is
    // hidden.
    const MeshRenderer* body = handle.PickRenderer.Get();
    if (!body && handle.Tr) body = handle.Tr->Get<MeshRenderer>();
    if (!body || !body->Running() || !body->mesh) return std::nullopt;
    return PickBody{body->node.ToWorld(), {body->mesh->GetBounds().min, body->mesh->GetBounds().max}};
}

// ---- Ropes and handles

RopeTubeRenderer* RopeWorldView::Tube(int rope) const {
    return rope >= 0 && rope < std::ssize(Tubes) ? Tubes[rope].Get() : nullptr;
}

void RopeWorldView::AddTube(int rope, const RopeLook& look) {
    auto& tube = RopeTubeRenderer::Create(*world, rope, look.radial, look.material, "Rope_" + std::to_string(rope + 1));
    tube.SetTint(look.tint, RopeRenderAssets::RopeSmoothness);
    // Sets the length to exactly rope + 1, so ropes have to be added in rising order. A lower
    // index would cut off the tubes behind it.
    Tubes.resize(rope + 1);
    Tubes[rope] = &tube;
}

// Works in two steps. PrepareGeometry runs here in sequence because it switches renderers on and
// off; BuildGeometry then touches only its own tube, so the batch can be split.
void RopeWorldView::RebuildTubes() {
    meshBatch.clear();
    meshBatch.reserve(Tubes.size());
    int particles = 0;
    for (int index = 0; index < std::ssize(Tubes); ++index)
        if (const XpbdRope& rope = world->Ropes[index];
            Tubes[index] && !rope.Retracted && Tubes[index]->PrepareGeometry()) {
            // Gets here only if the rope isn't retracted and its tube has really changed. The
            // retracted check comes first, so such a tube's record of its last inputs stays as it
            // was.
            meshBatch.emplace_back(Tubes[index].Get(), &rope);
            particles += rope.Count();
        }
    const auto build = [this](int begin, int end) {
        for (int at = begin; at < end; ++at) meshBatch[at].first->BuildGeometry(*meshBatch[at].second);
    };
    const int count = static_cast<int>(meshBatch.size());
    // Sharing needs at least two tubes and enough particles in the batch as a whole. A single tube
    // is built here however long its rope is.
    if (count > 1 && particles >= world->jobs.tubeParticles)
        world->jobs.Share(count, 1, build);
    else
        build(0, count);
}

void RopeWorldView::SetVisualRadius(float radius) {
    for (const auto& tube : Tubes)
        if (tube) tube->SetVisualRadius(radius);
}

void RopeWorldView::SetAttachmentDepth(int rope, bool start, float depth) {
    if (RopeTubeRenderer* tube = Tube(rope)) tube->SetAttachmentDepth(start, depth);
}

// Lights one rope and darkens the others in the same pass. An index that no tube has, such as -1,
// clears the highlight everywhere.
void RopeWorldView::SetHighlight(int rope) {
    for (int other = 0; other < std::ssize(Tubes); ++other)
        if (Tubes[other]) Tubes[other]->SetHighlight(other == rope);
}

void RopeWorldView::AddHandle(RopeHandle& handle, const RopeLook& look) {
    if (!cube) cube = Mesh::Cube();
    AddTinted(*handle.Tr, cube, look, RopeRenderAssets::HandleSmoothness);
}

void RopeWorldView::HideRenderers() {
    node.EachInSubtree<Visual>([](Visual& visual) { visual.SetEnabled(false); });
}

// ---- A rope leaves

void RopeWorldView::ShrinkTube(int rope, float radiusScale) {
    if (RopeTubeRenderer* tube = Tube(rope)) {
        tube->RadiusScale = radiusScale;
        // Rebuild rather than RebuildPrepared, as this call comes for a single rope and can't rely
        // on the smoothing being up to date. The scale stays on the tube for later rebuilds until
        // RestoreTube sets it back to 1.
        tube->Rebuild();
    }
}

void RopeWorldView::GatherTube(int rope, Vec3 anchor, float remaining) {
    if (RopeTubeRenderer* tube = Tube(rope)) tube->RebuildGathering(anchor, remaining);
}

void RopeWorldView::HideTube(int rope) {
    if (RopeTubeRenderer* tube = Tube(rope)) tube->node.SetActive(false);
}

void RopeWorldView::RestoreTube(int rope) {
    if (RopeTubeRenderer* tube = Tube(rope)) {
        tube->node.SetActive(true);
        tube->RadiusScale = 1;
        // Uses the default pose, which undoes the pull towards an anchor that GatherTube may have
        // left in the mesh.
        tube->RebuildPrepared();
    }
}

// ---- The marks of a drag

RopeDragVisuals& RopeWorldView::DragVisuals() {
    if (!dragVisuals) dragVisuals = &node.AddChild("DragVisuals").Add<RopeDragVisuals>();
    return *dragVisuals;
}

void RopeWorldView::ShowSelection(Vec3 center, Vec3 partnerCenter, Ring ring) {
    DragVisuals().ShowSelection(center, partnerCenter, ring.radius, ring.width);
}

void RopeWorldView::ShowAvailable(std::span<const Vec3> centers, Ring ring) {
    DragVisuals().ShowAvailable(centers, ring.radius);
}

void RopeWorldView::ShowCandidate(Vec3 center, Ring ring, std::string_view reason) {
    // An empty reason doubles as the flag that nothing speaks against the candidate.
    DragVisuals().ShowCandidate(center, ring.radius, ring.width, reason.empty(), reason);
}

void RopeWorldView::HideCandidate() {
    // Asks the member and not DragVisuals(), so that hiding doesn't create marks that were never
    // shown.
    if (dragVisuals) dragVisuals->HideCandidate();
}

void RopeWorldView::HideDragMarks() {
    if (dragVisuals) dragVisuals->Hide();
}

// ---- For developers

RopeDropFeedback& RopeWorldView::DropFeedback() {
    if (!dropFeedback) {
        dropFeedback = &node.AddChild("DropFeedback").Add<RopeDropFeedback>();
        dropFeedback->Bind(*world);
    }
    return *dropFeedback;
}

void RopeWorldView::ShowResult(std::string_view text) {
    DropFeedback().ShowResult(text);
}

void RopeWorldView::HideResult() {
    DropFeedback().HideResult();
}

void RopeWorldView::ShowGauge(Vec3 from, Vec3 to, glm::vec4 color) {
    if (!gauge) {
        gauge = &node.AddChild("Gauge").Add<LineRenderer>();
        gauge->material = RopeRenderAssets::Shared();
        gauge->SetStyle({.startWidth = 0.012f, .endWidth = 0.012f});
        BlendOverBoard(*gauge, RopeLayer::Marks);
        // Without the depth test, ropes and handles in front of the line don't cover it.
        gauge->state.testsDepth = false;
    }
    gauge->SetPoints(std::array{from, to});
    RopeRenderAssets::ApplyTint(*gauge, color, 0);
    gaugeWanted = true;
}

}  // namespace DadaZARA
