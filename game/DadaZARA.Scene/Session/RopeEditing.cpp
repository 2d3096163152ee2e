/*
 * Turns an editor's wishes to add or delete a rope into layouts that the session is asked to
 * apply. Adding has two halves: Begin checks the request, plans a path and starts a placement job,
 * and TryConfirmAddPreview later submits the layout which that job found. Frames may pass in
 * between, so the preview remembers its world, generation and board, and confirming compares them
 * again. Deleting needs no simulation and goes straight from a captured layout to Apply. Refusals
 * raised by Demand end up in the caller's `error`.
 */
#include "DadaZARA.Scene/Session/RopeEditing.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Scene/Session/RopeRuntimeSession.h"
#include "DadaZARA.Scene/Session/RopeWorldLayouts.h"
#include "crypto/Crypto.h"

namespace DadaZARA {

using engine::Format;

namespace {

// Runs before any path is planned: StrandOf and BuildPathPoints divide by the segment count and
// rely on it being positive. The finite tests keep out infinity, which would pass a plain `> 0`.
void DemandSound(const RopeAddition& rope, const IBoard& board) {
    Demand(rope.Segments >= 2, "段数必须 ≥ 2");
    Demand(rope.Segments <= RopeLayoutV2::MaxSegments, "段数必须 ≤ {0}", RopeLayoutV2::MaxSegments);
    Demand(std::isfinite(rope.Radius) && rope.Radius > 0, "半径必须是有限正数");
    Demand(std::isfinite(rope.MaterialLength) && rope.MaterialLength > 0, "材料长度必须是有限正数");
    const BoardSocket *start = board.TryGetSocket(rope.StartSocketId), *end = board.TryGetSocket(rope.EndSocketId);
    Demand(start, "起点不存在");
    Demand(end, "终点不存在");
    Demand(start != end, "起点与终点不能相同");
    Demand(RopeBoardHash::IsKnownKind(start->Kind) && RopeBoardHash::IsKnownKind(end->Kind), "端点类型未知");
}

// The material is shared out evenly: 2 m over 40 segments gives 0.05 each. A rope without a name
// is called by `number`, so the fourth becomes 绳4.
RopeLayoutStrandV2 StrandOf(const RopeAddition& rope, std::vector<Vec3> path, size_t number) {
    const float segmentLength = rope.MaterialLength / static_cast<float>(rope.Segments);
    return {.RopeId = engine::crypto::NewId(),
            .Name = rope.Name.empty() ? Format("绳{0}", number) : rope.Name,
            .StartSocketId = rope.StartSocketId,
            .EndSocketId = rope.EndSocketId,
            .Segments = rope.Segments,
            .SegLen = segmentLength,
            .Radius = rope.Radius,
            .Points = std::move(path),
            .Rest = std::vector(rope.Segments, segmentLength),
            .SkinId = rope.SkinId,
            .Tint = rope.Tint};
}

}  // namespace

void RopeAddPreviewJob::Cancel(std::string_view reason) {
    if (disposed) return;
    cancelled = true;
    job->Cancel(reason);
    // The placement job keeps its result when cancelled, so a finished candidate has to be dropped
    // here.
    job->Layout.reset();
    // A placement that had already ended writes no Error on Cancel; the reason is filled in here
    // unless a failure is already recorded.
    if (job->Error.empty()) job->Error = reason.empty() ? "已取消" : reason;
}

// Final, unlike Cancel: later calls of Cancel return at once, so the recorded Error is not touched
// again.
void RopeAddPreviewJob::Dispose() {
    cancelled = disposed = true;
    job->Cancel("preview-disposed");
    job->Layout.reset();
}

// ---- Adding

std::unique_ptr<RopeAddPreviewJob> RopeEditing::TryBeginAddPreview(const RopeAddition& rope, std::string& error) {
    return TryMake(error, [&] { return Begin(rope); }).value_or(nullptr);
}

std::unique_ptr<RopeAddPreviewJob> RopeEditing::Begin(const RopeAddition& rope) {
    session.DemandEditing();
    RopeWorld* world = session.CurrentWorld();
    Demand(world, "当前没有 World");
    Demand(!session.IsBusy(), "已有结构请求正在执行");
    Demand(!session.IsWorldMoving(), "拖动/收绳动画中，拒绝添加");
    DemandSound(rope, *world->Board());

    // Captured from the running world, so the new rope is placed among the ropes as they lie now,
    // not as the layout was loaded.
    RopeLayoutV2 baseline = Baseline();
    std::vector<Vec3> path = BuildPathPoints(CornersOf(rope, baseline), rope.Segments);
    const double length = PolylineLength(path), limit = RopeLayoutV2::MaterialLimit(rope.MaterialLength);
    // Refuses early, before a hidden world is built. Seed makes the same test again for the raised
    // path, which can be longer.
    Demand(length <= limit, "路径 {0:F3}m 超过材料上限 {1:F3}m；请加长材料或改路径", length, limit);

    // Must come before TryBegin, because the baseline is moved away there and its rope count would
    // be lost.
    RopeLayoutStrandV2 strand = StrandOf(rope, std::move(path), baseline.Ropes.size() + 1);
    std::string reason;
    auto placement = RopeAddPlacementJob::TryBegin(
        {session.CurrentSetup().board, std::move(baseline), std::move(strand), world->Settings()}, reason);
    Demand(placement != nullptr, "无法从上方安全落位：{0}", reason);
    std::unique_ptr<RopeAddPreviewJob> job(new RopeAddPreviewJob(rope, std::move(placement)));
    // What TryConfirmAddPreview compares later, to tell whether the candidate still fits the
    // session.
    job->World = world;
    job->Generation = session.Generation();
    job->BoardKey = PreviewBoardKey(world->Board());
    return job;
}

// Gives two corners, or three with a via socket. A socket counts as taken when a strand of the
// captured baseline starts or ends on it; the via socket must be free as well, though the new rope
// does not end there.
std::vector<Vec3> RopeEditing::CornersOf(const RopeAddition& rope, const RopeLayoutV2& baseline) const {
    const RopeBoardBinding& board = session.CurrentWorld()->binding;
    const auto isFree = [&](const std::string& id) {
        return std::ranges::none_of(baseline.Ropes, [&](const RopeLayoutStrandV2& strand) {
            return strand.StartSocketId == id || strand.EndSocketId == id;
        });
    };
    Demand(isFree(rope.StartSocketId), "起点已被占用");
    Demand(isFree(rope.EndSocketId), "终点已被占用");
    const Vec3 start = *board.TryGetSocketWorld(rope.StartSocketId), end = *board.TryGetSocketWorld(rope.EndSocketId);
    if (rope.ViaSocketId.empty()) return {start, end};

    const BoardSocket* via = board.FindSocket(rope.ViaSocketId);
    Demand(via, "中转点不存在");
    Demand(via->Id != rope.StartSocketId && via->Id != rope.EndSocketId, "中转点不能与端点相同");
    Demand(isFree(via->Id), "中转点已被占用");
    Demand(RopeBoardHash::IsKnownKind(via->Kind), "中转点类型未知");
    return {start, board.PlaceOf(*via), end};
}

// Returns segments + 1 points, spaced evenly by distance walked along the corners; the first and
// last are the corners themselves. With pieces of 1 m and 3 m and 4 segments, the targets are 1, 2
// and 3 m: the first falls on the middle corner, the second a third of the way into the long
// piece. Needs at least two corners and one segment.
std::vector<Vec3> RopeEditing::BuildPathPoints(std::span<const Vec3> corners, int segments) {
    const auto lengthOf = [&](size_t piece) { return Length(corners[piece + 1] - corners[piece]); };
    const double total = PolylineLength(corners);
    std::vector<Vec3> points{corners.front()};
    size_t piece = 0;
    double walked = 0;
    for (int k = 1; k < segments; ++k) {
        const double target = total * k / segments;
        while (piece + 2 < corners.size() && target > walked + lengthOf(piece)) walked += lengthOf(piece++);
        // A piece of no length would divide by zero; its share is 0, which gives its first corner.
        const double share = lengthOf(piece) > 1e-9f ? (target - walked) / lengthOf(piece) : 0;
        points.push_back(Lerp(corners[piece], corners[piece + 1], Clamp01(static_cast<float>(share))));
    }
    points.push_back(corners.back());
    return points;
}

std::string RopeEditing::PreviewBoardKey(const IBoard* board) {
    return board ? Format("{0}|{1}|{2}", board->BoardId(), board->Revision(), board->GameplayHash()) : "";
}

// Repeats the checks of Begin that time can undo: editing may be shut, a request may have started,
// a rope may be moving, or a socket may have been taken. The world is compared before the board is
// read from the session.
bool RopeEditing::TryConfirmAddPreview(const RopeAddPreviewJob* job, std::string& error) {
    return Passes(error, [&] {
        Demand(job, "预览为空");
        Demand(!job->IsCancelled(), "预览已取消或已释放，不能再提交");
        Demand(job->Succeeded(), "预览尚未完成或没有可用候选");
        session.DemandEditing();
        Demand(!session.IsBusy(), "已有结构请求正在执行");
        Demand(session.IsWorldCurrent(job->World.Get()), "世界已切换，预览失效");
        Demand(session.Generation() == job->Generation, "世界代数已变化，预览失效");
        const IBoard* board = session.CurrentBoard();
        Demand(PreviewBoardKey(board) == job->BoardKey, "棋盘已变化，预览失效");
        Demand(!session.IsWorldMoving(), "拖动/收绳动画中，拒绝添加");
        Demand(!board->TryGetOccupant(job->StartSocketId), "起点已被占用");
        Demand(!board->TryGetOccupant(job->EndSocketId), "终点已被占用");
        Demand(!board->TryGetOccupant(job->ViaSocketId), "中转点已被占用");
        // Passes a copy, so the preview keeps its layout even if the session refuses the request.
        Apply(*job->Layout());
    });
}

// Blocks until the rope has settled or failed. The preview is returned only on success and still
// has to be confirmed.
std::unique_ptr<RopeAddPreviewJob> RopeEditing::TryPreviewAdd(const RopeAddition& rope, std::string& error) {
    auto preview = TryBeginAddPreview(rope, error);
    return preview && preview->job->RunToEnd(error) ? std::move(preview) : nullptr;
}

bool RopeEditing::RequestAddRope(const RopeAddition& rope, std::string& error) {
    const auto preview = TryPreviewAdd(rope, error);
    return preview && TryConfirmAddPreview(preview.get(), error);
}

// ---- Deleting

bool RopeEditing::RequestDeleteRope(std::string_view ropeId, std::string& error) {
    return Passes(error, [&] {
        session.DemandEditing();
        Demand(!session.IsBusy(), "已有结构请求正在执行");
        Demand(session.CurrentWorld(), "当前没有 World");
        Demand(!session.IsWorldMoving(), "拖动/收绳动画中，拒绝删除");
        RopeLayoutV2 layout = Baseline();
        const auto doomed = std::ranges::find(layout.Ropes, ropeId, &RopeLayoutStrandV2::RopeId);
        Demand(doomed != layout.Ropes.end(), "找不到 stableRopeId：{0}", ropeId);
        // Works on a captured copy; the running world is untouched until Apply. The remaining
        // ropes are sealed anew, so a layout that fails validation is never requested.
        layout.Ropes.erase(doomed);
        RopeWorldLayouts::Seal(layout, *session.CurrentBoard(), "删除后校验失败：{0}");
        Apply(std::move(layout));
    });
}

// Callers must have demanded a current world first, as it is dereferenced here.
RopeLayoutV2 RopeEditing::Baseline() const {
    return RopeWorldLayouts::Capture(*session.CurrentWorld(), *session.CurrentLayout());
}

// Turns a request that the session declines into a refusal carrying LastError, so that the
// surrounding Passes reports it like a failed check.
void RopeEditing::Apply(RopeLayoutV2 layout) {
    Demand(session.RequestApply(session.CurrentSetup(), std::move(layout), {.edits = true}), "{0}", session.LastError);
}

}  // namespace DadaZARA
