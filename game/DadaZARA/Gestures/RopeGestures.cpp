/*
 * Runs a drag from press to landing. UpdateInput collects a frame's pointer events and Hear sorts
 * them: some wait in a queue, an ordinary release turns into a flight, and others go on to
 * ProcessPointerEvent, which starts, moves, finishes or cancels. While an end flies, UpdateInput
 * itself feeds in moves at the place where the finger left, then a release once waiting no longer
 * helps. The optional drag says whether a gesture runs and carries a snapshot from before the
 * press changed anything. Each way of ending goes through EndDrag, which hands that snapshot back.
 */
#include "DadaZARA/Gestures/RopeGestures.h"

#include <algorithm>

#include "DadaZARA/Gestures/RopeInputGate.h"
#include "DadaZARA/Gestures/RopePicking.h"
#include "DadaZARA/World/RopeDumps.h"
#include "DadaZARA/World/RopeWorld.h"
#include "core/Log.h"
#include "core/Node.h"

namespace DadaZARA {

namespace Log = engine::Log;

namespace {

constexpr std::string_view Invalid = "invalid:";

Vec3 ScaleOf(const RopeHandle* handle) {
    return handle && handle->Tr ? handle->Tr->Scale() : Vec3(1);
}

void SetScale(RopeHandle* handle, Vec3 scale) {
    if (handle && handle->Tr) handle->Tr->SetScale(scale);
}

}  // namespace

// ---- Pointers

void RopeGestures::UpdateInput() {
    // A frame after the last end has landed, so that everybody has seen how that went.
    if (!drag && !early.empty() && !IsTooEarly(early.front().Position))
        for (const RopePointerEvent& event : std::exchange(early, {})) Hear(event);
    // The replay above empties the queue before its first event, so Hear treats those events like
    // new ones; a press that is again too early starts a new queue.
    pointerEvents.clear();
    world.View().CollectPointerEvents(pointerEvents);
    for (const RopePointerEvent& event : pointerEvents) Hear(event);
    if (IsFlying()) {
        // The finger sends nothing more, so its last place is repeated: the drag keeps its goal
        // and the candidate is looked at anew. A failure in this step ends the drag, hence the
        // test below.
        InjectPointerEvent({drag->pointerId, RopePointerPhase::Move, drag->flight->leftAt});
        if (drag && !GetsThere()) InjectPointerEvent({drag->pointerId, RopePointerPhase::Up, drag->flight->leftAt});
    } else if (drag && drag->pointerId >= 0 &&
               !std::ranges::count(pointerEvents, drag->pointerId, &RopePointerEvent::Id)) {
        // A held pointer has to appear in each frame's events; one frame without it sends the end
        // home. Pointers with a negative id are exempt.
        CancelActiveGesture("touch-lost");
    }
}

void RopeGestures::Hear(const RopePointerEvent& event) {
    const bool isPress = event.Phase == RopePointerPhase::Down;
    // Once one event waits, later ones wait too, or a release could overtake its press. A press
    // that could not start a gesture is dropped here.
    if (!early.empty() || (isPress && IsTooEarly(event.Position))) {
        if (!isPress || CanStartGesture(event.Position)) early.push_back(event);
    } else if (IsFlying()) {
        // The end no longer follows anybody.
    } else if (drag && event.Id == drag->pointerId && event.Phase == RopePointerPhase::Up &&
               !IsBlocked(event.Position)) {
        // Letting go does not finish the drag, which stays set while the end travels on. A blocked
        // release takes the branch below instead and is cancelled there.
        drag->flight = {.leftAt = event.Position};
    } else {
        InjectPointerEvent(event);
    }
}

// The end that the finger is after may be on its way to it, or still come down there.
bool RopeGestures::IsTooEarly(Vec2 point) const {
    // An end that is still landing delays a press that hits no handle, as the press may be meant
    // for it. A press that does hit one goes ahead, unless another end is flying.
    const auto comesDown = [&](const RopeHandle& handle) { return handle.MoveActive && !IsDragging(handle); };
    return IsFlying() || (std::ranges::any_of(world.Handles, comesDown) && !PickHandle(world, point).handle);
}

// Whether waiting still helps. An end may falter on its way: other ropes hold it, or its own still lies in a bend. One
// whose rope is too short for the place comes no nearer once it stands.
bool RopeGestures::GetsThere() {
    constexpr float Arrived = 0.01f, Noticeable = 0.01f, Patience = 0.4f, Moment = 0.05f;
    const RopeHandle& handle = *drag->handle;
    Flight& flight = *drag->flight;
    const float way = Length(Horizontal(handle.Desired - handle.Pin));
    // Within 1 cm is close enough, except when the candidate is refused for length: that depends
    // on how the rope lies and may still pass as it straightens.
    if (way <= Arrived && world.drops.DropCandidateReason() != DropReason::Length) return false;

    flight.stoodFor += world.SimulationDeltaTime;
    // Progress is counted from the best way so far: after 0.300, a way of 0.295 lets the time run
    // on, while 0.289 starts it again at 0. The first call sets the mark, as way begins at
    // LargestFloat.
    if (way < flight.way - Noticeable) flight = {.leftAt = flight.leftAt, .way = way};
    const XpbdRope& rope = world.Ropes[handle.RopeIndex];
    const float distance = Length(Horizontal(handle.Desired - rope.P[rope.EndParticle(!handle.IsStart)]));
    // When the goal is farther from the rope's other end than the limit allows, patience drops
    // from 0.4 to 0.05 seconds.
    const bool isInReach = distance <= world.reels.GetMoveLengthLimit(handle.RopeIndex);
    return flight.stoodFor < (isInReach ? Patience : Moment);
}

void RopeGestures::InjectPointerEvent(const RopePointerEvent& event) {
    try {
        ProcessPointerEvent(event);
    } catch (const std::exception& failure) {
        // A failure midway may leave handle, socket and ropes out of step, so the state from
        // before the press is restored instead of sending the end home.
        Log::Error("[DadaZARA] 拾取状态机异常，已按拖前快照恢复：{}", failure.what());
        RecoverImmediately("exception");
    }
}

void RopeGestures::ProcessPointerEvent(const RopePointerEvent& event) {
    // Recorded for any pointer, even one that has no part in the drag.
    lastPointerPosition = event.Position;
    if (event.Phase == RopePointerPhase::Down) return Press(event);
    if (!drag || event.Id != drag->pointerId) return;
    if (event.Phase == RopePointerPhase::Cancel) return CancelActiveGesture("pointer-cancel");
    // A panel that opens after the finger has left is not in the way of a flying end.
    if (!IsFlying() && IsBlocked(event.Position)) return CancelActiveGesture("ui-blocked");
    if (!drag) return;  // a blocker ended it
    if (event.Phase == RopePointerPhase::Move) return UpdateDrag(event.Position);
    // Down, Cancel and Move have returned above, so this is a release. Listeners are called once
    // the drag has ended.
    FinishDrag(event.Position);
    PointerFeedback();
}

void RopeGestures::Press(const RopePointerEvent& event) {
    if (drag || !CanStartGesture(event.Position)) return;
    const RopePick pick = PickHandle(world, event.Position);
    if (pick.reason == DropReason::Locked) ShowGestureResult("固定端不可拖动");
    if (!pick.handle) return;
    StartDrag(*pick.handle, event.Id, event.Position);
    PointerFeedback();
}

bool RopeGestures::IsBlocked(Vec2 point) const {
    return !IgnoreExternalInputGate && RopeInputGate::IsBlocked(point);
}

bool RopeGestures::CanStartGesture(Vec2 point) const {
    // A flying end does not count as held, so a press during the flight can be queued. Press
    // itself still refuses while a drag exists.
    const bool isHeld = drag && !IsFlying();
    if (!InteractionEnabled || PointerBlocked || world.StressTest || isHeld) return false;
    if (const auto& rig = world.screen.CameraRig;
        rig && (rig->Preview() || rig->InteractionSuppressed() || !rig->ContainsScreenPoint(point)))
        return false;
    if (IsBlocked(point)) return false;
    const auto camera = world.screen.ActiveCamera();
    // An empty pixel box sets no bounds, but without a camera nothing starts.
    return camera && (camera->Pixels().Empty() || camera->Pixels().Contains(point));
}

// ---- The drag

void RopeGestures::StartDrag(RopeHandle& handle, int pointerId, Vec2 point) {
    RopeHandle* partner = world.Handles.FindHandle(handle.RopeIndex, !handle.IsStart);
    // Measured at the pin's own height, before the lift. With the pin at x 1.00 and the press
    // meeting the plane at 0.97, the offset of 0.03 keeps the end from jumping under the finger.
    const auto hit = world.screen.TryPointerWorldAt(point, handle.Pin.y);
    // The snapshot and both scales must be taken before the calls below lift and enlarge the end,
    // or undoing would lead back to an already changed world.
    drag = {.handle = &handle,
            .partner = partner,
            .pointerId = pointerId,
            .originSocketId = handle.SocketId,
            .grabOffset = hit ? handle.Pin - *hit : Vec3(0),
            .scale = ScaleOf(&handle),
            .partnerScale = ScaleOf(partner),
            .snapshot = GestureSnapshot(world)};
    dragScreenPosition = point;
    world.Handles.BeginHandleMove(handle);
    world.Board()->TryOccupy(handle.SocketId, handle.OwnerId);

    handle.LiftTarget = world.Settings().DragLift;
    handle.PendingMove = false;
    world.Handles.SetDrivenHandlePose(handle, {handle.Pin.x, world.HandleHeight() + handle.LiftTarget, handle.Pin.z});

    LastCancelReason.clear();
    if (world.DebugToolsEnabled) world.View().HideResult();
    ApplySelection();
    world.drops.RefreshCandidate();
}

void RopeGestures::UpdateDrag(Vec2 point) {
    dragScreenPosition = point;
    RopeHandle& handle = *drag->handle;
    // The plane is that of the lifted end, not of the floor. A ray that misses it leaves the old
    // goal standing.
    if (const auto hit = world.screen.TryPointerWorldAt(point, world.HandleHeight() + handle.LiftTarget))
        handle.Desired = *hit + drag->grabOffset;
    ApplySelection();
    world.drops.RefreshCandidate();
}

void RopeGestures::ApplySelection() {
    if (!drag) return;
    const float scale = Max(world.Settings().SelectScale, 1);
    SetScale(drag->handle, drag->scale * scale);
    // The partner gets 45 percent of the growth: a SelectScale of 1.2 makes it 1.09. Both start
    // from their scales at the press, so repeated calls do not add up.
    SetScale(drag->partner, drag->partnerScale * ((scale - 1) * 0.45f + 1));
    world.View().SetHighlight(drag->handle->RopeIndex);

    const float height = world.FloorY() + 0.004f;
    const auto below = [&](const RopeHandle& handle) { return Vec3(handle.Pin.x, height, handle.Pin.z); };
    const float radius = world.screen.LogicalToWorld(Max(world.Settings().PickDiameterUi * 0.5f + 8, 30), height);
    world.View().ShowSelection(below(*drag->handle), below(drag->partner ? *drag->partner : *drag->handle),
                               {.radius = Max(radius, 1.15f * world.drops.CandidateRadius()),
                                .width = Max(world.screen.LogicalToWorld(2, height), 0.014f)});
}

// ---- Its ends

void RopeGestures::FinishDrag(Vec2 point) {
    dragScreenPosition = point;
    if (world.DebugToolsEnabled) Log::Info(DragReport(world, *drag->handle));
    if (world.drops.DropCandidateLegal())
        CommitDrag();
    else if (world.drops.HasDropCandidate())
        ReturnDragToOrigin(fmt::format("{}{}", Invalid, world.drops.DropCandidateReason()));
    else
        ReturnDragToOrigin(DropReason::NoCandidate);
}

void RopeGestures::CommitDrag() {
    RopeHandle& handle = *drag->handle;
    const RopeDrops::Candidate candidate = world.drops.Current();
    // The placement can still refuse a legal candidate. No rope has been paid out by then, and the
    // end goes home with that error as its reason.
    if (std::string error; !world.placement.PlaceOnSocket(handle, *candidate.socket, error))
        return ReturnDragToOrigin(fmt::format("{}{}", Invalid, error));

    if (world.Settings().CheckSnapLength) {
        if (candidate.near) {
            handle.SnapAssistActive = true;
            handle.SnapAssistLength = candidate.assist;
        }
        // The assist is 0 for a candidate that is legal without help.
        world.reels.PayOut(handle, candidate.requiredRest, candidate.assist);
    }
    world.Handles.PutDown(handle);
    EndDrag();
    LastCancelReason.clear();
    LastReturnFallback.clear();
    ShowGestureResult("已放置");
}

void RopeGestures::CancelActiveGesture(std::string_view reason) {
    if (drag) ReturnDragToOrigin(reason);
}

void RopeGestures::ReturnDragToOrigin(std::string_view reason) {
    ShowGestureResult(ReturnReasonText(reason));
    // The drag must still exist here, as ReturnFault reads the origin from it. An empty string
    // means success; otherwise both reasons are joined, as in "no-candidate:origin-missing", and
    // the whole world is restored.
    if (const std::string fault = ReturnFault(); !fault.empty()) {
        LastCancelReason = LastReturnFallback = fmt::format("{}:{}", reason, fault);
        return RestoreGestureSnapshot();
    }
    // Taken now, because EndDrag clears the drag that points to it.
    RopeHandle& handle = *drag->handle;
    // The end is home within one substep. Alone, it would tear its rope through whatever lies in between.
    if (const GestureSnapshot snapshot = EndDrag(); snapshot.MatchesWorld(world)) snapshot.RestoreRopes(world);
    // Sets the pose at once instead of letting the end travel. Clearing MoveActive keeps
    // IsTooEarly from taking it for one that is coming down.
    world.Handles.SetDrivenHandlePose(handle, handle.Desired);
    handle.MoveActive = false;
    LastCancelReason = reason;
}

// Gives the end its origin again, or says why it cannot have it.
std::string RopeGestures::ReturnFault() {
    const BoardSocket* origin = world.binding.FindSocket(drag->originSocketId);
    if (!origin) return "origin-missing";
    // The origin may have been locked or taken by another end since the press.
    if (origin->Kind == BoardSocketKind::Locked || world.binding.IsHeldByAnother(*origin, *drag->handle))
        return "origin-occupied";
    std::string error;
    world.placement.TryReturnHandleToSocket(*drag->handle, origin->Id, {}, error);
    return error;
}

void RopeGestures::RecoverImmediately(std::string_view reason) {
    // Without a drag there is no snapshot to restore, so just the active move is cleared.
    if (!drag) {
        world.Handles.activeMove = nullptr;
        return;
    }
    LastCancelReason = reason;
    RestoreGestureSnapshot();
}

void RopeGestures::RestoreGestureSnapshot() {
    RopeHandle& handle = *drag->handle;
    // EndDrag resets the scales first; the snapshot is then applied if the world still matches it.
    const GestureSnapshot snapshot = EndDrag();
    world.Handles.activeMove = nullptr;
    if (snapshot.MatchesWorld(world)) return snapshot.Restore(world);

    Log::Error("[DadaZARA] 手势快照与当前世界结构/对象身份不一致，已保留外部新对象并清理事务。");
    // Nobody holds the end any more, so it must not stay in the air.
    handle.LiftTarget = 0;
    // Without a known socket the end keeps its goal and merely loses its lift.
    handle.Desired = world.binding.TryGetSocketWorld(handle.SocketId).value_or(handle.Desired);
}

void RopeGestures::DiscardGestureForReset() {
    // The snapshot is dropped unused. The waiting events go too, or an old press would be replayed
    // in the reset world.
    if (drag) EndDrag();
    early.clear();
    world.Handles.activeMove = nullptr;
    LastCancelReason.clear();
}

GestureSnapshot RopeGestures::EndDrag() {
    // The drag is moved out and cleared first, so the calls below already find none. Whether the
    // snapshot is applied is up to the caller.
    Drag ended = std::move(*drag);
    drag.reset();
    SetScale(ended.handle, ended.scale);
    SetScale(ended.partner, ended.partnerScale);
    world.drops.Forget();
    world.View().SetHighlight(-1);
    world.View().HideDragMarks();
    // A member of a local is not moved implicitly on return, so without the move the snapshot
    // would be copied.
    return std::move(ended.snapshot);
}

void RopeGestures::ShowGestureResult(std::string_view text) {
    if (world.DebugToolsEnabled) world.View().ShowResult(text);
}

std::string_view RopeGestures::ReturnReasonText(std::string_view reason) {
    constexpr std::pair<std::string_view, std::string_view> Texts[] = {
        {"invalid:occupied", "该点已被占用，已回原位"}, {"invalid:length", "绳长不足，已回原位"},
        {"invalid:path", "绳长/材料不足，已回原位"},    {"no-candidate", "附近没有可放置点，已回原位"},
        {"ui-blocked", "操作被面板拦截，已回原位"},     {"focus-lost", "失去焦点，已回原位"},
        {"application-pause", "应用暂停，已回原位"},    {"pointer-cancel", "触摸取消，已回原位"},
        {"touch-lost", "触摸中断，已回原位"},
    };
    for (const auto& [code, text] : Texts)
        if (code == reason) return text;
    // For codes outside the table: "invalid:" with another reason gets the refusal text, others
    // such as "cancel" the plain one.
    return reason.starts_with(Invalid) ? "该点不可放置，已回原位" : "已回原位";
}

}  // namespace DadaZARA
