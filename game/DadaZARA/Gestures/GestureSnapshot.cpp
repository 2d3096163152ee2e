/*
 * Copies the state of a world and later writes it back. Ropes and handles are matched by index
 * alone, so a world must pass MatchesWorld before Restore or RestoreRopes is called on it.
 */
#include "DadaZARA/Gestures/GestureSnapshot.h"

#include "DadaZARA/World/RopeWorld.h"
#include "core/Node.h"

namespace DadaZARA {

GestureSnapshot::GestureSnapshot(const RopeWorld& world)
    : board(world.Board()),
      reels(world.reels.Capture()),
      freeTimers(world.judge.freeTimers),
      holdings(world.binding.CaptureBoardOccupancy()),
      activeMove(world.Handles.activeMove) {
    for (int i = 0; i < std::ssize(world.Ropes); ++i)
        ropes.push_back({world.Ropes[i].CaptureDeployment(), world.retraction.StateOf(i)});
    // A handle without Tr gets an entry too, so that the indices stay aligned.
    for (const RopeHandle& handle : world.Handles)
        handles.push_back({handle, handle.Tr ? handle.Tr->Scale() : Vec3(1)});
}

bool GestureSnapshot::MatchesWorld(const RopeWorld& world) const {
    return board == world.Board() && ropes.size() == world.Ropes.size() && handles.size() == world.Handles.size();
}

void GestureSnapshot::Restore(RopeWorld& world) const {
    // Comes first because RestoreRopes passes over ropes that are retracted, and over their
    // handles.
    for (int i = 0; i < std::ssize(ropes); ++i) world.retraction.Restore(i, ropes[i].retraction);
    RestoreRopes(world);
    world.judge.freeTimers = freeTimers;
    world.binding.RestoreBoardOccupancy(holdings);
}

// Leaves the judge's timers, the board occupancy and the retraction states as they are; Restore
// adds those.
void GestureSnapshot::RestoreRopes(RopeWorld& world) const {
    for (size_t i = 0; i < ropes.size(); ++i)
        if (!world.Ropes[i].Retracted) world.Ropes[i].ResetDeployment(ropes[i].deployment);
    for (size_t i = 0; i < handles.size(); ++i) {
        RopeHandle& handle = world.Handles[i];
        if (world.Ropes[handle.RopeIndex].Retracted) continue;
        // Overwrites only the HandleState part; what RopeHandle itself adds keeps its present
        // value.
        static_cast<HandleState&>(handle) = handles[i].state;
        handle.ClearMovePath();
        // One that was sent along a path goes straight to its socket now.
        if (const auto place = world.binding.TryGetSocketWorld(handle.SocketId); place && handle.MoveActive)
            handle.Desired = {place->x, handle.Desired.y, place->z};
        // Must follow the state, since it takes the pin just restored.
        world.Handles.SetDrivenHandlePose(handle, handle.Pin);
        if (!handle.Tr) continue;
        handle.Tr->SetScale(handles[i].scale);
        handle.Tr->SetActive(!handle.Hidden);
    }
    world.reels.Restore(reels);
    world.Handles.activeMove = activeMove;
    // The ropes have jumped, so neither the solver's activity nor the world may go on as if at
    // rest.
    world.solver.activity.Disturb();
    world.Sleeping = false;
}

}  // namespace DadaZARA
