/*
 * Fits the pegboard's scenery to a world: rings on its sockets, cups on its handles and planks
 * under its bounds. Dress is the entry and its order matters, since the models can be joined only
 * after both Rebind calls have made them. RopeBoardSpacing supplies the one measure, the distance
 * of the nearest sockets, by which rings, cups and the planks' grid are sized. After that only the
 * lit ring changes, in OnLateUpdate.
 */
#include "DadaZARA.View/Pegboard/RopePegboard.h"

#include <algorithm>

#include "DadaZARA.View/RopeContactShadow.h"
#include "DadaZARA.View/RopeRenderAssets.h"
#include "DadaZARA/World/RopeWorld.h"
#include "models/JoinedModels.h"

namespace DadaZARA {

using namespace engine;

REGISTER(RopeSocketHints, RopePegboard)

float RopeBoardSpacing::Measure(const IBoard* board) {
    if (!board) return Default;
    // Comparing pairs grows with the square of the count; the limit of 256 sockets keeps it to
    // 32640 pairs.
    const auto sockets = board->Sockets().first(std::min(board->Sockets().size(), MaxSocketsForPairing));
    float nearest = LargestFloat;
    // Each socket is compared with those before it, so a pair is seen once. Sockets on the same
    // spot are skipped, as they would give a spacing of zero.
    for (size_t one = 0; one < sockets.size(); ++one)
        for (const BoardSocket& other : sockets.first(one))
            if (const float apart = std::hypot(sockets[one].X - other.X, sockets[one].Z - other.Z); apart > 1e-4f)
                nearest = Min(apart, nearest);
    if (nearest < LargestFloat) return nearest;
    return board->ReferenceSpacing() > 0 ? board->ReferenceSpacing() : Default;
}

// With a reference of 1.25, a spacing of 0.625 gives 0.5, while 2.5 would give 2 and is held at
// 1.2.
float RopeBoardSpacing::Scale(float spacing, float reference) {
    return std::clamp(spacing / Max(reference, 1e-4f), MinScale, MaxScale);
}

// ---- Rings

void RopeSocketHints::Rebind(RopeWorld* next) {
    world = next;
    // The old rings go even if the new world gets none.
    rings.clear();
    if (container) Destroy(*container);
    container = nullptr;
    if (!world || !ringTemplate || !world->Board()) return;

    const float scale =
        BaseRingScale * RopeBoardSpacing::Scale(RopeBoardSpacing::Measure(world->Board()), ReferenceSpacing);
    container = &node.AddChild("SocketHints");
    for (const BoardSocket& socket : world->Board()->Sockets()) {
        if (!socket.IsPlacementCandidate()) continue;
        Node& ring = ringTemplate->Instantiate(*container);
        ring.SetWorldPosition({socket.X, RingHeight, socket.Z});
        ring.SetScale(scale);
        Node* selected = ring.Find(SelectedVisualName);
        // Dark until OnLateUpdate lights it. A template without this child still gives a ring,
        // which just cannot light up.
        if (selected) selected->SetActive(false);
        rings.push_back({socket.Id, selected});
    }
}

void RopeSocketHints::OnLateUpdate() {
    const bool legal = world && world->drops.DropCandidateLegal();
    const std::string_view candidate = legal ? world->drops.DropCandidateSocketId() : "";
    for (const Ring& ring : rings)
        if (ring.Selected) ring.Selected->SetActive(ring.SocketId == candidate);
}

// ---- The whole board

void RopePegboard::Dress(RopeWorld& world) {
    RopeContactShadow::Ensure(world).EnabledShadows = false;
    world.node.EachInSubtree<MeshRenderer>([](MeshRenderer& renderer) {
        if (renderer.mesh && renderer.mesh->Name() == "ContentGridMesh") renderer.node.SetActive(false);
    });
    // Without a cup template no cups fly, so the world keeps its own timing.
    if (HandleVisuals->cupTemplate)
        world.retraction.ConfigureRetractionPresentation(RopeHandleVisuals::GatherSeconds,
                                                         RopeHandleVisuals::FinishSeconds);
    HandleVisuals->Rebind(&world);
    SocketHints->Rebind(&world);
    CutPlanks(world);
    JoinModels(world);
}

void RopePegboard::JoinModels(const RopeWorld& world) {
    if (joined) Destroy(*joined);
    joined = &node.AddChild("joined");
    // The rings all hang below one node, but the cups are spread over the handles and must be
    // gathered one by one.
    std::vector<Node*> roots{&SocketHints->node};
    for (const RopeHandle& handle : world.Handles)
        if (Node* cup = handle.Tr ? HandleVisuals->CupOf(handle) : nullptr) roots.push_back(cup);
    JoinedModels::Join(roots, *joined);
}

void RopePegboard::CutPlanks(const RopeWorld& world) {
    planks->node.SetActive(world.Board());
    if (!world.Board()) return;
    if (face) planks->material = face;
    constexpr float RoomForShadow = 0.3f, BelowFloor = 0.01f;
    const BoardRect rect = world.Board()->VisualBounds();
    // A Box is flat: its y holds the world's z, here and in the centre and size below.
    const Box wood = Box{{rect.XMin, rect.ZMin}, {rect.XMax, rect.ZMax}}.Grown(margin);
    // The mesh reaches beyond the wood to leave room for a shadow; _Outline tells the material
    // where the wood itself ends.
    const Vec2 size = wood.Grown(RoomForShadow).Size();
    planks->node.SetWorldPosition({wood.Centre().x, world.FloorY() - BelowFloor, wood.Centre().y});
    planks->node.SetScale({size.x, 1, size.y});
    planks->properties.Set("_Outline", glm::vec4(wood.min, wood.max));
    // The grid starts at the corner of the board's own bounds, not of the wood, and steps by the
    // socket spacing.
    planks->properties.Set("_Grid", glm::vec4(rect.XMin, rect.ZMin, RopeBoardSpacing::Measure(world.Board()), 0));
    BlendOverBoard(*planks, RopeLayer::Planks);
}

}  // namespace DadaZARA
