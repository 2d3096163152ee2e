/*
 * Changes the rest length of ropes, once a substep for each awake one. UpdateResponsiveReel first
 * asks PaidOut for a longer length and, if there is none, TakenIn for a shorter one, then hands
 * the result to the rope together with the end at which its length changes. A reel's
 * moveStartLength plus the budget of one move limits both. Reels are found by rope index, so Add
 * has to follow the order of the world's ropes, and it comes before Attach or BeginMove.
 */
#include "DadaZARA/Solver/RopeReels.h"

#include <algorithm>

#include "DadaZARA/World/RopeWorld.h"

namespace DadaZARA {
namespace {

constexpr float UnmovedShare = 0.2f;  // of the reel's speed, for a rope that nobody moves

}  // namespace

void RopeReels::Add(const XpbdRope& rope) {
    reels.push_back({.moveStartLength = rope.SegLen * static_cast<float>(rope.SegCount())});
}

void RopeReels::Attach(const RopeHandle& handle) {
    if (Reel& reel = reels[handle.RopeIndex]; !reel.owner) reel.owner = &handle;
}

void RopeReels::Reset() {
    for (int i = 0; i < std::ssize(reels); ++i)
        reels[i] = {world.Ropes[i].RestLength, world.Handles.FindHandle(i, true)};
}

bool RopeReels::IsAtStart(int rope) const {
    return !reels[rope].owner || reels[rope].owner->IsStart;
}

// ---- Moves

void RopeReels::BeginMove(const RopeHandle& handle) {
    reels[handle.RopeIndex] = {world.Ropes[handle.RopeIndex].RestLength, &handle};
}

float RopeReels::MoveExtensionBudget() const {
    return Max(world.GridSpacing() * world.Settings().MoveExtensionCells, 0);
}

void RopeReels::RebaseMoveStartLength(int rope) {
    if (world.HasRope(rope)) reels[rope].moveStartLength = world.Ropes[rope].RestLength;
}

void RopeReels::PayOut(const RopeHandle& handle, float length, float beyondLimit) {
    // Raised before GetMoveLengthLimit reads it below, so the drop can use its extra length at
    // once.
    reels[handle.RopeIndex].moveStartLength += beyondLimit;
    if (XpbdRope& rope = world.Ropes[handle.RopeIndex]; length > rope.RestLength)
        rope.SetResponsiveLength(Min(length, GetMoveLengthLimit(handle.RopeIndex)), handle.IsStart);
}

// ---- For the solver

void RopeReels::UpdateResponsiveReel(int index, const RopeSubstep& step) {
    XpbdRope& rope = world.Ropes[index];
    const float rest = rope.RestLength, path = RopeGeo::PolylineLength(rope.P);
    bool atStart = IsAtStart(index);
    float length = world.IsWarming() ? rest : PaidOut(index, step, path);
    // What a drive pulls out is added at the driven end, whichever end holds the reel.
    if (length > rest && index == step.drivenRope) atStart = step.drivenHandle->IsStart;
    if (length <= rest && world.Settings().KeepTaut) length = TakenIn(index, step.h, path);
    reels[index].takingUp = length < rest - 1e-6f;
    if (std::abs(length - rest) > 1e-6f) rope.SetResponsiveLength(length, atStart);
}

float RopeReels::PaidOut(int index, const RopeSubstep& step, float path) const {
    const XpbdRope& rope = world.Ropes[index];
    // At a speed of 3 and a substep of 1/240 s a full step is 0.0125, and a rope that nobody moves
    // gets 0.0025 of it.
    float most = UnmovedShare * StepOf(step.h);
    if (index == step.drivenRope) {
        const Vec3 moved = rope.P[step.drivenEnd] - rope.PPrev[step.drivenEnd];
        const bool pulls = moved.y > 1e-6f || Squared(Horizontal(moved)) > 1e-10f;
        // Lowering the end alone pays out nothing: it must go up or sideways, and the path must
        // have grown in this substep.
        if (!pulls || path - RopeGeo::PolylineLength(rope.PPrev) <= 1e-5f) return rope.RestLength;
        most = Max(StepOf(step.h), Length(moved));
    } else if (path <= rope.MaterialPathLimit()) {
        return rope.RestLength;
    }
    return Max(rope.RestLength, std::min({GetMoveLengthLimit(index), path, rope.RestLength + most}));
}

float RopeReels::TakenIn(int index, float h, float path) const {
    const XpbdRope& rope = world.Ropes[index];
    // With a strain of 0.005 a path of 1.005 aims at a length of 1, so the rope stays slightly
    // tense.
    const float strain = Min(Max(world.Settings().ReelTensionStrain, 0), 0.005f);
    // In this order a path that is no number leaves the length alone.
    const float goal = Min(Max(Min(2 * rope.SegLen, GetMoveLengthLimit(index)), path / (1 + strain)), rope.RestLength);
    return Max(goal, rope.RestLength - StepOf(h));
}

float RopeReels::StepOf(float h) const {
    return Max(world.Settings().ReelTightenSpeed, 0) * h;
}

}  // namespace DadaZARA
