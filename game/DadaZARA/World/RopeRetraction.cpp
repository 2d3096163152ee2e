/*
 * Runs the departure of a rope from the board as a progress from 0 to 1. BeginRetract marks the
 * rope and hides its handles, UpdateRetract advances the progress and drives the view, and at 1
 * the tube is hidden and the sockets are released. State changes go through Restore, which also
 * keeps the rope's own Retracted flag in step.
 */
#include "DadaZARA/World/RopeRetraction.h"

#include <algorithm>

#include "DadaZARA/World/RopeWorld.h"
#include "core/Node.h"

namespace DadaZARA {

void RopeRetraction::ConfigureRetractionPresentation(float gatherSeconds, float finishSeconds) {
    style.gatherSeconds = Max(gatherSeconds, 0);
    // The minimum of 0.01 keeps the duration above zero, since UpdateRetract divides by it.
    style.duration = style.gatherSeconds + Max(finishSeconds, 0.01f);
}

void RopeRetraction::BeginRetract(int rope) {
    if (StateOf(rope).retracted || !world.judge.CanBeginRetract(rope)) return;
    // The style is copied into the rope's state, so configuring another one later leaves this
    // departure alone.
    Restore(rope, {.retracted = true, .style = style});
    world.solver.sampling.RequestMerge();
    world.Sleeping = false;
    for (RopeHandle& handle : world.Handles) {
        if (handle.RopeIndex != rope) continue;
        handle.Hidden = true;
        handle.LiftTarget = 0;
        handle.PendingMove = handle.MoveActive = false;
        if (handle.Tr) handle.Tr->SetActive(false);
    }
    if (style.gatherSeconds <= 0) ReleaseSockets(rope);
}

void RopeRetraction::UpdateRetract(float dt) {
    for (int rope = 0; rope < std::ssize(states); ++rope) {
        auto& [retracted, progress, own] = states[rope];
        if (!retracted || progress >= 1) continue;
        progress = Min(progress + dt / own.duration, 1);
        if (own.gatherSeconds > 0) {
            // Progress times duration is the elapsed time. With 0.3 s of gathering in a duration
            // of 0.4 s, progress 0.5 is 0.2 s, which leaves 1/3, squared about 0.11.
            const float remaining = 1 - Min(progress * own.duration / own.gatherSeconds, 1);
            world.View().GatherTube(rope, world.Ropes[rope].P.back(), remaining * remaining);
        } else {
            world.View().ShrinkTube(rope, 1 - progress);
        }
        // The end is handled once, because the test at the top of the loop skips finished ropes
        // from then on.
        if (progress < 1) continue;
        world.View().HideTube(rope);
        ReleaseSockets(rope);
    }
}

void RopeRetraction::ReleaseSockets(int rope) {
    for (const RopeHandle& handle : world.Handles)
        if (handle.RopeIndex == rope) world.placement.ReleaseBoardHandle(handle);
}

RopeRetraction::State RopeRetraction::StateOf(int rope) const {
    return rope >= 0 && rope < std::ssize(states) ? states[rope] : State{};
}

void RopeRetraction::Restore(int rope, const State& state) {
    states.resize(world.Ropes.size());
    // Compares with the old state, so it must come before the assignment. Going back from progress
    // 0.8 to 0.3 restores the tube; going forward doesn't.
    if (states[rope].retracted && (!state.retracted || state.progress < states[rope].progress))
        world.View().RestoreTube(rope);
    states[rope] = state;
    world.Ropes[rope].Retracted = state.retracted;
}

bool RopeRetraction::AllRopesRetracted() const {
    return !world.Ropes.empty() && ParticipantCount() == 0;
}

bool RopeRetraction::IsRetractionAnimating() const {
    return std::ranges::any_of(states, [](const State& state) { return state.retracted && state.progress < 1; });
}

int RopeRetraction::RetractedCount() const {
    return static_cast<int>(std::ranges::count_if(states, &State::retracted));
}

float RopeRetraction::RetractionElapsed(int rope) const {
    const State state = StateOf(rope);
    return state.retracted ? state.progress * state.style.duration : -1;
}

bool RopeRetraction::ParticipatesInProjection(int rope) const {
    return StateOf(rope).progress < 1;
}

int RopeRetraction::ParticipantCount() const {
    // Ropes without a state yet count as present: with three ropes and no states the result is 3.
    const auto gone = std::ranges::count_if(states, [](const State& state) { return state.progress >= 1; });
    return static_cast<int>(std::ssize(world.Ropes) - gone);
}

}  // namespace DadaZARA
