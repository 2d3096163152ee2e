/*
 * Keeps the choices for one new rope and a preview job that matches them. Whatever alters the rope
 * ends in RefreshPreview, which drops the old job and error and asks for a new job once both ends
 * are chosen. Pump then advances that job frame by frame until it succeeds or fails, and TryCommit
 * passes on only a finished one that still fits the session's world and board.
 */
#include "DadaZARA.Tools/Editor/RopePlacementDraft.h"

#include "DadaZARA.View/RopeRenderAssets.h"

namespace DadaZARA {

using namespace engine;

void RopePlacementDraft::Reset(RopeRuntimeSession* forSession) {
    session = forSession;
    rope.StartSocketId = rope.EndSocketId = rope.ViaSocketId = "";
    manualMaterial.reset();
    pickVia = false;
    const RopeSkinCatalog* skins = session ? session->ResolveSkinCatalog() : nullptr;
    if (rope.SkinId.empty() && skins && skins->Default()) rope.SkinId = skins->Default()->Id;
    RefreshPreview();
}

// ---- Sockets

std::string_view RopePlacementDraft::Choose(const std::string& socketId) {
    // One choice ends the picking of a via point. Once A is set, each further choice replaces B.
    const bool isVia = std::exchange(pickVia, false), isStart = !isVia && rope.StartSocketId.empty();
    if (!isVia && socketId == rope.StartSocketId) return "A/B 不能是同一点";
    (isVia ? rope.ViaSocketId : isStart ? rope.StartSocketId : rope.EndSocketId) = socketId;
    RefreshPreview();
    return isVia ? "已选择中转点" : isStart ? "已选择 A 起点" : "";
}

void RopePlacementDraft::StepBack() {
    // One call clears one socket, the latest in this order, and stops there.
    for (std::string* socket : {&rope.ViaSocketId, &rope.EndSocketId, &rope.StartSocketId})
        if (!std::exchange(*socket, "").empty()) return RefreshPreview();
}

void RopePlacementDraft::PressVia() {
    if (pickVia || rope.ViaSocketId.empty()) return ToggleViaPick();
    // The via point is set here and comes first in StepBack, so it is the one cleared.
    StepBack();
}

// ---- Make

void RopePlacementDraft::SetPreviewSkin(std::string skinId) {
    rope.SkinId = std::move(skinId);
    RefreshPreview();
}

void RopePlacementDraft::SetPreviewTint(glm::vec4 tint) {
    rope.Tint = tint;
    RefreshPreview();
}

void RopePlacementDraft::CyclePreviewSkin() {
    const RopeSkinCatalog* catalog = session ? session->ResolveSkinCatalog() : nullptr;
    if (!catalog) return;
    const auto skins = catalog->Selectable();
    if (skins.empty()) return;
    const auto found = std::ranges::find_if(skins, [&](const RopeSkin& skin) { return skin->Id == rope.SkinId; });
    // A skin that is not in the list counts as place 0, so the next one is at 1.
    const auto place = static_cast<size_t>(found - skins.begin()) % skins.size();
    SetPreviewSkin(skins[(place + 1) % skins.size()]->Id);
}

void RopePlacementDraft::CyclePreviewTint() {
    const glm::vec4* found = std::ranges::find(PreviewTints, rope.Tint);
    // The last tint, or one not in the list, leads back to the first.
    SetPreviewTint(std::end(PreviewTints) - found > 1 ? found[1] : PreviewTints[0]);
}

void RopePlacementDraft::AdjustMaterial(float delta) {
    manualMaterial = std::max(rope.MaterialLength + delta, 0.05f);
    RefreshPreview();
}

void RopePlacementDraft::UseComputedMaterial() {
    manualMaterial.reset();
    RefreshPreview();
}

void RopePlacementDraft::AdjustRadius(float delta) {
    rope.Radius = std::clamp(rope.Radius + delta, 0.02f, 0.12f);
    RefreshPreview();
}

void RopePlacementDraft::AddSegments() {
    rope.Segments = std::clamp(rope.Segments + 4, 8, 120);
    RefreshPreview();
}

// ---- The preview

float RopePlacementDraft::ComputedMaterial(const RopeWorld& world) const {
    constexpr float Least = 0.2f;
    const auto start = world.binding.TryGetSocketWorld(rope.StartSocketId);
    const auto end = world.binding.TryGetSocketWorld(rope.EndSocketId);
    if (!start || !end) return Least;
    const Vec3 via = world.binding.TryGetSocketWorld(rope.ViaSocketId).value_or(*start);
    // Without a via point the first leg is 0. Ends 2 apart get 2 * 1.1 + 0.15 = 2.35.
    return std::max((Length(via - *start) + Length(*end - via)) * 1.1f + 0.15f, Least);
}

void RopePlacementDraft::RefreshPreview() {
    job.reset();
    error.clear();
    const RopeWorld* world = session ? session->CurrentWorld() : nullptr;
    if (world && !rope.StartSocketId.empty() && !rope.EndSocketId.empty()) {
        rope.MaterialLength = manualMaterial.value_or(ComputedMaterial(*world));
        rope.Name = Format("绳{0}", world->Ropes.size() + 1);
        job = session->editing.TryBeginAddPreview(rope, error);
    }
    changed();
}

// Needs a job; callers make sure of one first.
bool RopePlacementDraft::IsStale() const {
    return !session || !session->IsWorldCurrent(job->World.Get()) || session->Generation() != job->Generation ||
           RopeEditing::PreviewBoardKey(session->CurrentBoard()) != job->BoardKey;
}

void RopePlacementDraft::Pump(float frameSeconds) {
    if (!IsChecking()) return;
    if (IsStale()) {
        // A stale job goes without an error, and none follows until the next change.
        job.reset();
        return changed();
    }
    constexpr float Step = RopeAddPlacementJob::StepSeconds;
    // A frame of 2.4 steps takes 3. Longer frames also stop at 3, so a slow frame does not make
    // the next one slower still.
    for (int steps = std::clamp(static_cast<int>(std::ceil(frameSeconds / Step)), 1, 3); steps > 0; --steps)
        if (!job->Step(Step)) break;
    if (job->Running()) return;
    if (!job->Succeeded()) {
        // The error is read before the job that holds it is dropped.
        error = job->Error().empty() ? "预览未完成" : job->Error();
        job.reset();
    }
    changed();
}

bool RopePlacementDraft::TryCommit(std::string& refusal) {
    std::string reason;
    // The order matters: HasPreview proves there is a job before IsStale looks into it, and
    // `reason` is read only after the session has refused. The draft keeps ownership of the job.
    refusal = IsChecking()                                                ? "正在检查路径与碰撞，请稍候"
              : !HasPreview() || IsStale()                                ? "预览尚未完成或已失效，请重新选择"
              : !session->editing.TryConfirmAddPreview(job.get(), reason) ? "放置失败：" + reason
                                                                          : "";
    return refusal.empty();
}

}  // namespace DadaZARA
