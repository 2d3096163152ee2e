/*
 * Builds ropes with handles and skins from layout strands, and reads a world back into layouts.
 * Ropes are matched by index: rope i of the world is strand i of the layout, so strands have to be
 * added in order. Capture and RetainOnBoard work on a copy, give it an id of its own and pass it
 * through Seal, so a refusal leaves their source as it was.
 */
#include "DadaZARA.Scene/Session/RopeWorldLayouts.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.View/RopeBoardAuthoring.h"
#include "DadaZARA.View/RopeRenderAssets.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "DadaZARA.View/RopeWorldView.h"
#include "DadaZARA/World/RopeWorld.h"
#include "crypto/Crypto.h"

namespace DadaZARA::RopeWorldLayouts {
namespace {

void DemandBakedValuesMatch(const XpbdRope& rope, const RopeLayoutStrandV2& strand) {
    // The sizes come first because the loop below indexes both lists.
    Demand(rope.P.size() == strand.Points.size(), "构造后点数与 Layout 不一致");
    // The limit is on the squared distance, so it allows 1e-5 units: a point that is off by 2e-5
    // gives 4e-10 and is refused.
    for (size_t k = 0; k < rope.P.size(); ++k)
        Demand(Squared(rope.P[k] - strand.Points[k]) < 1e-10f, "构造后第 {0} 个点与 Layout 不一致", k);
    const std::vector<float> rest = RopeLayoutV2::ResolveRest(strand);
    Demand(rope.SegCount() == std::ssize(rest), "构造后段数与 rest 长度不一致");
    // Rest lengths and reel payouts are compared exactly, without the tolerance that the points
    // have.
    for (int k = 0; k < rope.SegCount(); ++k)
        Demand(rope.SegmentRestLength(k) == rest[k], "构造后 rest[{0}] 与 Layout 不一致", k);
    Demand(rope.StartReelPayout == strand.StartPayout && rope.EndReelPayout == strand.EndPayout,
           "构造后卷盘账与 Layout 不一致");
}

void CaptureStrand(const RopeWorld& world, int rope, RopeLayoutStrandV2& strand) {
    strand.CaptureFrom(world.Ropes[rope]);
    const RopeTubeRenderer* tube = TubeOf(world, rope);
    // Without a view there is no tube to ask, and the strand keeps the tint and skin it had.
    if (!tube) return;
    strand.Tint = tube->Tint();
    strand.SkinId = tube->SkinId();
}

void MakePrivate(RopeLayoutV2& layout) {
    layout.LayoutId = "private-" + engine::crypto::NewId();
    layout.Revision = 1;
}

// Refuses a strand whose ends do not already lie on the sockets of the same ids. Existence is
// checked for both ends first, since the later checks dereference the sockets.
void DemandFit(const RopeLayoutStrandV2& strand, size_t index, const IBoard* oldBoard, const IBoard& board) {
    const struct {
        std::string_view name;
        const std::string& id;
        const BoardSocket* socket = nullptr;
    } ends[] = {{"起点", strand.StartSocketId, board.TryGetSocket(strand.StartSocketId)},
                {"终点", strand.EndSocketId, board.TryGetSocket(strand.EndSocketId)}};
    for (const auto& end : ends) Demand(end.socket, "绳{0} {1} socket 不在新棋盘：{2}", index, end.name, end.id);
    for (const auto& end : ends)
        Demand(RopeBoardHash::IsKnownKind(end.socket->Kind), "绳{0} 端点 socket 类型未知", index);
    // Kinds are compared only where the old board knows the id; without an old board this check is
    // passed over.
    for (const auto& end : ends)
        if (const BoardSocket* old = oldBoard ? oldBoard->TryGetSocket(end.id) : nullptr)
            Demand(old->Kind == end.socket->Kind, "绳{0} {1} socket 类型从 {2} 变为 {3}", index, end.name,
                   engine::EnumName(old->Kind), engine::EnumName(end.socket->Kind));
    Demand(strand.Points.size() >= 2, "绳{0} 点云不完整", index);
    for (const auto& end : ends) {
        // The first element of the array is the start, so it goes with the front point and the
        // other with the back.
        const Vec3 point = &end == ends ? strand.Points.front() : strand.Points.back();
        const Vec3 off = point - Vec3(end.socket->X, board.HandleRestHeight(), end.socket->Z);
        // Distance on the plane and height are each held to the tolerance, not their sum. An end
        // that is off by 0.8 of it in both passes, though it lies about 1.13 of it away.
        Demand(Max(Length(Horizontal(off)), std::abs(off.y)) <= RopeLayoutV2::EndpointTolerance,
               "绳{0} {1}与新区块 socket/高度不兼容（不做静默吸附）", index, end.name);
    }
}

}  // namespace

bool AddStrand(RopeWorld& world, const RopeLayoutStrandV2& strand, const RopeSkinCatalog* skins) {
    const auto material = RopeRenderAssets::Shared();
    const int index = world.AddBakedRope(strand.Bake(static_cast<int>(world.Ropes.size())), {material, strand.Tint});
    // The tube is dereferenced, so the world must have a view that already holds one for the new
    // rope. A missing skin does not stop the building; it is only reported at the end.
    const bool skinFound = Dress(*TubeOf(world, index), skins, strand.SkinId);

    const RopeLook grip{material, Lighten(strand.Tint)};
    Demand(world.Handles.AddHandleAtSocket(index, true, strand.StartSocketId, grip), "起点 socket 建把手失败：{0}",
           strand.StartSocketId);
    Demand(world.Handles.AddHandleAtSocket(index, false, strand.EndSocketId, grip), "终点 socket 建把手失败：{0}",
           strand.EndSocketId);
    world.Handles.AlignHandlePinsToBakedPoints(index);
    world.reels.RebaseMoveStartLength(index);
    // Compared last, so that changes made by the handles and the reel steps above are caught too.
    DemandBakedValuesMatch(world.Ropes[index], strand);
    return skinFound;
}

bool Dress(RopeTubeRenderer& tube, const RopeSkinCatalog* skins, const std::string& skinId) {
    // Without a catalog or a default in it the id goes on as given. If the material then falls
    // back, "default" returns false, but an empty id still returns true, as it named nothing.
    const auto standard = skins && (skinId.empty() || skinId == "default") ? skins->Default() : nullptr;
    const std::string& id = standard ? standard->Id : skinId;
    const auto found = RopeRenderAssets::MaterialFor(skins, id);
    tube.SetSkin(found.skin, id);
    return !found.fellBack || skinId.empty();
}

RopeTubeRenderer* TubeOf(const RopeWorld& world, int rope) {
    const auto* view = world.node.Get<RopeWorldView>();
    return view ? view->Tube(rope) : nullptr;
}

// Updates shape and look only: names, socket ids, layout id and hash stay. The world must have at
// least as many ropes as the layout.
void CaptureWarmedLayout(const RopeWorld& world, RopeLayoutV2& layout) {
    for (int i = 0; i < std::ssize(layout.Ropes); ++i) CaptureStrand(world, i, layout.Ropes[i]);
}

RopeLayoutV2 Capture(RopeWorld& world, const RopeLayoutV2& applied) {
    Demand(!world.IsGestureActive(), "手势进行中，拒绝把临时位置捕获为结构基线");
    Demand(world.retraction.RetractedCount() == 0, "收绳中/已收绳，拒绝捕获结构基线");
    Demand(world.Ropes.size() == applied.Ropes.size(), "外部容器数量变化（layout={0}，world={1}），拒绝临时编造 RopeId",
           applied.Ropes.size(), world.Ropes.size());
    // Starting from the applied layout keeps what the world is not asked for, such as the rope
    // ids; the equal counts demanded above make the pairing by index possible.
    RopeLayoutV2 layout = applied;
    for (int i = 0; i < std::ssize(layout.Ropes); ++i) {
        const RopeHandle *start = world.Handles.FindHandle(i, true), *end = world.Handles.FindHandle(i, false);
        Demand(start && end, "绳{0} 缺把手", i);
        CaptureStrand(world, i, layout.Ropes[i]);
        layout.Ropes[i].Name = world.Ropes[i].Name;
        // Sockets are read from the handles, since a move may have taken an end away from where
        // the layout put it.
        layout.Ropes[i].StartSocketId = start->SocketId;
        layout.Ropes[i].EndSocketId = end->SocketId;
    }
    MakePrivate(layout);
    Seal(layout, *world.Board(), "捕获结果校验失败：{0}");
    return layout;
}

RopeLayoutV2 RetainOnBoard(const RopeLayoutV2& source, const IBoard* oldBoard, const IBoard& newBoard) {
    // Each strand is checked before anything is copied, and the points are then carried over
    // unchanged.
    for (size_t i = 0; i < source.Ropes.size(); ++i) DemandFit(source.Ropes[i], i, oldBoard, newBoard);
    RopeLayoutV2 retained = source;
    MakePrivate(retained);
    Seal(retained, newBoard, "保留摆法校验失败：{0}");
    return retained;
}

void Seal(RopeLayoutV2& layout, const IBoard& board, std::string_view complaint) {
    layout.PinTo(board);
    // The old hash belongs to the content before the change, so it is cleared before validation.
    // The layout is altered even if it is then refused.
    layout.ContentHash.clear();
    layout.RulesVersion = RopeRules::Version;
    layout.PhysicsProfileId = RopeRules::PhysicsProfile;
    const RopeLayoutReport report = layout.ValidateAsDraft(board);
    Demand(report.Ok(), complaint, report.JoinedErrors());
}

}  // namespace DadaZARA::RopeWorldLayouts
