#include "DadaZARA.View/RopeWorldView.h"

#include <algorithm>

#include "DadaZARA.View/RopeBoardAuthoring.h"
#include "DadaZARA/World/RopeWorld.h"
#include "core/Application.h"
#include "core/Template.h"
#include "graphics/Scenery.h"
#include "ui/Interface.h"

namespace DadaZARA {

using namespace engine;

REGISTER(RopeWorldView)

namespace {

MeshRenderer& AddTinted(Node& node, std::shared_ptr<Mesh> mesh, const RopeLook& look, float smoothness) {
    auto& renderer = node.Add<MeshRenderer>();
    renderer.mesh = std::move(mesh);
    renderer.material = look.material;
    renderer.properties.Set("_BaseColor", look.tint);
    renderer.properties.Set("_Smoothness", smoothness);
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
    const auto strip = [&](Box line) {
        line = line.Grown(halfWidth);
        for (const int corner : {0, 1, 2, 0, 2, 3, 2, 1, 0, 3, 2, 0})  // both faces
            indices.push_back(static_cast<uint16_t>(vertices.size() + corner));
        for (const Vec2 corner : {Vec2(0, 0), Vec2(0, 1), Vec2(1, 1), Vec2(1, 0)})
            vertices.push_back({.position = {line.At(corner).x, 0, line.At(corner).y}});
    };
    const std::vector<float> columns = Distinct(board, &BoardSocket::X), rows = Distinct(board, &BoardSocket::Z);
    for (const float x : columns) strip({{x, rows.front()}, {x, rows.back()}});
    for (const float z : rows) strip({{columns.front(), z}, {columns.back(), z}});

    auto mesh = std::make_shared<Mesh>("ContentGridMesh");
    mesh->Set(vertices, indices);
    mesh->FitBounds();
    return mesh;
}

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
    node.GetOrAdd<RopeWorld>().SetView(Ref(this));
}

Node* RopeWorldView::AddMatrixGridVisual(const IBoard& board, float lineWidth, std::shared_ptr<Material> material) {
    if (board.Sockets().empty()) return nullptr;
    Node& grid = node.AddChild("ContentGrid");
    grid.SetWorldPosition({0, 0.002f, 0});
    const RopeLook look{.material = std::move(material), .tint = {0.31f, 0.33f, 0.38f, 1}};
    AddTinted(grid, GridMesh(board, Max(lineWidth, 0.0005f)), look, 0.05f).castsShadows = false;
    return &grid;
}

Node& RopeWorldView::AddTemplateVisual(const Template& board) {
    Node& workshop = node.AddChild("workshop");
    workshop.SetActive(false);
    Node& copy = board.Instantiate(workshop);
    while (auto* view = copy.InSubtree<RopeWorldView>()) Destroy(*view);
    while (auto* world = copy.InSubtree<RopeWorld>()) Destroy(*world);
    while (auto* authoring = copy.InSubtree<RopeBoardAuthoring>()) Destroy(*authoring);
    copy.SetName(copy.Name() + "_Visual");
    copy.SetPosition(Vec3(0));
    copy.SetRotation({1, 0, 0, 0});
    copy.SetScale(1);
    copy.SetParent(node);
    Destroy(workshop);
    return copy;
}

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
    const MeshRenderer* body = handle.PickRenderer.Get();
    if (!body && handle.Tr) body = handle.Tr->Get<MeshRenderer>();
    if (!body || !body->Running() || !body->mesh) return std::nullopt;
    return PickBody{body->node.ToWorld(), {body->mesh->GetBounds().min, body->mesh->GetBounds().max}};
}

void RopeWorldView::AddHandle(RopeHandle& handle, const RopeLook& look) {
    if (!cube) cube = Mesh::Cube();
    AddTinted(*handle.Tr, cube, look, 0.55f);
}

void RopeWorldView::HideRenderers() {
    node.EachInSubtree<Visual>([](Visual& visual) { visual.SetEnabled(false); });
}

}  // namespace DadaZARA
