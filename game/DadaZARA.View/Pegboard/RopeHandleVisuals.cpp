/*
 * Puts a cup model under the handles of a bound world and plays a rope's departure from the
 * world's retraction clock. Rebind tears down the old cups and makes new ones; after that
 * OnLateUpdate sends a rope that has both its cups either to Play or to Rest. Poses are worked out
 * from the elapsed time and from what AddCup and Detach stored, not from the previous frame. A cup
 * hangs under its handle at rest and under the world's node in flight.
 */
#include "DadaZARA.View/Pegboard/RopeHandleVisuals.h"

#include <algorithm>

#include "DadaZARA.View/Pegboard/RopePegboard.h"
#include "DadaZARA.View/RopeDragVisuals.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "DadaZARA.View/RopeWorldView.h"
#include "DadaZARA/World/RopeWorld.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Platform/VibrationManager.h"
#include "core/Changes.h"
#include "core/maths/Euler.h"
#include "models/JoinedModels.h"

namespace DadaZARA {

using namespace engine;

REGISTER(RopeHandleVisuals)

namespace {

// In the mesh's own units, before any node scale. A model without a mesh counts as 0.25 high.
float MeshHeight(const Node& model) {
    const auto* body = model.InSubtree<MeshRenderer>();
    return body && body->mesh ? body->mesh->GetBounds().max.y - body->mesh->GetBounds().min.y : 0.25f;
}

}  // namespace

// ---- Bubbles

RopeRetractionBubbles::RopeRetractionBubbles(Node& parent, glm::vec4 tint)
    : root(&parent.AddChild("RopeRetractionBubbles")) {
    auto& joined = root->Add<JoinedLines>();
    for (int count = 0; count < BubbleCount; ++count) {
        auto& line = root->AddChild("Bubble").Add<LineRenderer>();
        line.SetWorldSpace(false);
        // The circle has radius 1, so the scale that Show gives the node is the ring's radius.
        line.SetPoints(LevelCircle<RingSegments>(Vec3(0), 1));
        line.SetStyle({.closed = true, .startWidth = 0.027f, .endWidth = 0.027f});
        line.material = RopeRenderAssets::Shared();
        RopeRenderAssets::ApplyTint(line, glm::mix(tint, glm::vec4(1), 0.45f), 0.35f);
        joined.Add(line);
    }
}

// At spacing 1.25 and progress 0.5 the rings have radius 1.25 * 0.0655 = 0.082, lie on a circle of
// 1.25 * 0.415 = 0.519 and have risen by 0.09. Past 0.61 the smoothstep shrinks them, to nothing
// at 1.
void RopeRetractionBubbles::Show(Vec3 center, float spacing, float progress) {
    root->SetActive(true);
    root->SetWorldPosition(center + Up * 0.27f);
    const float room = std::clamp(spacing, 0.625f, 1.5f);
    const float size = room * (0.038f + 0.055f * progress) * (1 - glm::smoothstep(0.61f, 1.0f, progress));
    const auto places = LevelCircle<BubbleCount>(Vec3(0), room * (0.17f + 0.49f * progress));
    for (size_t at = 0; at < places.size(); ++at) {
        // Bubbles are found by their place among the children, so nothing may be put before them
        // under the root. The odd ones keep to 0.72 of the circle, which breaks up its even look.
        Node& bubble = *root->Children()[at];
        bubble.SetPosition(places[at] * (at % 2 == 0 ? 1 : 0.72f) + Up * (0.18f * progress));
        bubble.SetScale(size);
    }
}

// ---- Cups

void RopeHandleVisuals::Rebind(RopeWorld* next) {
    // This must run while `world` is still the old one: RemoveCup resets the attachment depths
    // there.
    for (const Retraction& cups : retractions) {
        RemoveCup(cups.Start);
        RemoveCup(cups.End);
        if (cups.Bubbles && cups.Bubbles->Root()) Destroy(*cups.Bubbles->Root());
    }
    retractions.clear();
    world = next;
    if (!world || !cupTemplate) return;
    boardSpacing = RopeBoardSpacing::Measure(world->Board());
    retractions.resize(world->Ropes.size());
    for (RopeHandle& handle : world->Handles) {
        // A handle without a node or a rope gets no cup; its slot stays empty and the rope is then
        // not animated.
        if (!handle.Tr || !world->HasRope(handle.RopeIndex)) continue;
        Retraction& cups = retractions[handle.RopeIndex];
        (handle.IsStart ? cups.Start : cups.End) = AddCup(handle);
    }
}

Node* RopeHandleVisuals::CupOf(const RopeHandle& handle) const {
    if (handle.RopeIndex >= std::ssize(retractions)) return nullptr;
    const Retraction& cups = retractions[handle.RopeIndex];
    return (handle.IsStart ? cups.Start : cups.End).Model.Get();
}

RopeHandleVisuals::HandleVisual RopeHandleVisuals::AddCup(RopeHandle& handle) {
    Node& model = cupTemplate->Instantiate(*handle.Tr);
    const float rest = world->Board() ? world->Board()->HandleRestHeight() : 0.13f;
    const float height = Max(rest - TopGapBelowPin, 0.05f);
    Vec3 scale = model.Scale() * RopeBoardSpacing::Scale(boardSpacing, ReferenceSpacing);
    // The width follows the board's spacing, but the height is forced: with a rest height of 0.13
    // the cup becomes 0.11 high, whatever its mesh measures. A mesh of almost no height is left
    // alone, to avoid dividing by zero.
    if (const float made = scale.y * MeshHeight(model); made > 1e-4f) scale.y *= height / made;
    // The length of the first column is the handle's world scale along x. Dividing by it below
    // keeps the cup's size and drop in world units under a scaled handle.
    float handleScale = Length(Vec3(handle.Tr->ToWorld()[0]));
    if (handleScale <= 1e-4f) handleScale = 1;

    HandleVisual cup{.Model = &model,
                     .Handle = &handle,
                     .LocalPosition = Up * (-rest / handleScale),
                     .LocalScale = scale / handleScale,
                     .LocalRotation = model.Rotation()};
    cup.Attach();
    // Half way up the cup, measured down from the pin: 0.13 - 0.11 / 2 = 0.075.
    world->Handles.SetHandleAttachmentDepth(handle, Max(rest - height / 2, 0));
    model.EachInSubtree<MeshRenderer>([&](MeshRenderer& part) {
        RopeRenderAssets::ApplyTint(part, TintOf(handle.RopeIndex), HandleVisualSmoothness);
        if (part.Enabled() && !handle.PickRenderer) handle.PickRenderer = &part;
    });
    // The handle's own picture is hidden only once there is a renderer to pick instead, and it is
    // remembered so that RemoveCup can show it again.
    if (auto* own = handle.Tr->Get<MeshRenderer>(); own && own->Enabled() && handle.PickRenderer) {
        cup.DebugRenderer = own;
        own->SetEnabled(false);
    }
    return cup;
}

void RopeHandleVisuals::RemoveCup(const HandleVisual& cup) {
    if (cup.DebugRenderer) cup.DebugRenderer->SetEnabled(true);
    if (cup.Model) Destroy(*cup.Model);
    // The handle belongs to the world, so it must not be touched once the world is gone.
    if (!world || !cup.Handle) return;
    cup.Handle->PickRenderer = nullptr;
    world->Handles.SetHandleAttachmentDepth(*cup.Handle, 0);
}

// The tube's tint comes first, so that cup and rope match as drawn; the look is used while there
// is no tube.
glm::vec4 RopeHandleVisuals::TintOf(int rope) const {
    const auto* view = world->node.Get<RopeWorldView>();
    const RopeTubeRenderer* tube = view ? view->Tube(rope) : nullptr;
    return tube ? tube->Tint() : world->LookOf(rope).tint;
}

void RopeHandleVisuals::HandleVisual::Attach() const {
    Model->SetParent(*Handle->Tr);
    Model->SetPosition(LocalPosition);
    Model->SetRotation(LocalRotation);
    Model->SetScale(LocalScale);
}

// Keeps the cup where it is seen and records its pose relative to the pin, from which Play works.
// It must run once per flight: a second call would record a pose that is already animated.
void RopeHandleVisuals::HandleVisual::Detach(Node& parent) {
    Model->SetParent(parent, true);
    Model->SetActive(true);
    PinOffset = Model->WorldPosition() - Handle->Pin;
    WorldRotation = Model->Rotation();
    DetachedScale = Model->Scale();
}

void RopeHandleVisuals::OnLateUpdate() {
    if (!world) return;
    for (int rope = 0; rope < std::ssize(retractions); ++rope) {
        Retraction& cups = retractions[rope];
        if (cups.Start.Model && cups.End.Model) {
            const float elapsed = world->retraction.RetractionElapsed(rope);
            // The flight lasts 0.85 seconds in all. Before and after it the cups rest on their
            // handles.
            const bool leaving = elapsed >= 0 && elapsed < GatherSeconds + FinishSeconds &&
                                 world->retraction.ParticipatesInProjection(rope);
            leaving ? Play(cups, elapsed) : Rest(cups, elapsed);
        }
        // Cups in flight are left out, since hiding the handle would otherwise hide the animation
        // too.
        for (const HandleVisual* cup : {&cups.Start, &cups.End})
            if (cup->Model && !cups.Detached) cup->Model->SetActive(!cup->Handle->Hidden);
    }
}

void RopeHandleVisuals::Rest(Retraction& cups, float elapsed) {
    if (std::exchange(cups.Detached, false)) {
        cups.Start.Attach();
        cups.End.Attach();
    }
    if (cups.Bubbles) cups.Bubbles->Hide();
    // The sound is armed again only when the clock has gone back below zero, not when the flight
    // ends, so one retraction sounds once.
    if (elapsed < 0) cups.PlayedSound = false;
}

void RopeHandleVisuals::Play(Retraction& cups, float elapsed) {
    HandleVisual &start = cups.Start, &end = cups.End;
    if (First(cups.Detached)) {
        start.Detach(world->node);
        end.Detach(world->node);
    }
    if (First(cups.PlayedSound)) {
        ReZazerove::PlaySound("untie_rope.cup_up");
        ReZazerove::VibrationManager::VibrateShort();
    }

    // The flight slows towards its end: after 0.25 seconds gather is 0.5, flown 0.75 and the turn
    // 135 degrees.
    const float gather = Clamp01(elapsed / GatherSeconds), flown = gather * (2 - gather);
    const float finish = Clamp01((elapsed - GatherSeconds) / FinishSeconds), size = 1 - finish * finish;
    const glm::quat turn = Euler({180 * flown, 0, 0});
    // The offset is turned along with the cup, so the cup swings about its pin and ends upside
    // down over the other one.
    start.Model->SetWorldPosition(Lerp(start.Handle->Pin, end.Handle->Pin, flown) + turn * (size * start.PinOffset));
    start.Model->SetRotation(turn * start.WorldRotation);
    start.Model->SetScale(size * start.DetachedScale);
    end.Model->SetWorldPosition(end.Handle->Pin + end.PinOffset - Up * (0.14f * finish));
    end.Model->SetScale(size * end.DetachedScale);

    if (elapsed >= GatherSeconds) {
        // Made on first need and then kept for later retractions; Rebind destroys them.
        if (!cups.Bubbles) cups.Bubbles.emplace(world->node, TintOf(end.Handle->RopeIndex));
        cups.Bubbles->Show(end.Handle->Pin, boardSpacing, finish);
    } else if (cups.Bubbles) {
        cups.Bubbles->Hide();
    }
}

}  // namespace DadaZARA
