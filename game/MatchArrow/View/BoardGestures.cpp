/*
 * Turns fingers and wheel into pan, zoom, tap and long press on a node that is seen through its
 * parent. UpdateGestures polls the pointers, pinch before single finger, and a pinch that starts
 * clears the one-finger state, so the two do not move the node together. A press begins as Pending
 * and turns into a drag when the finger goes far enough, or into a preview when it rests long
 * enough on a line. Only a release that is still Pending can be a tap.
 */
#include "MatchArrow/View/BoardGestures.h"

#include <algorithm>

#include "core/Log.h"
#include "core/Now.h"
#include "motion/NodeTweens.h"
#include "ui/Interface.h"

namespace MatchArrow {
using enum InteractionGestureMode;

namespace {
bool IsDown(const Pointers::Pointer& pointer) {
    return pointer.phase != Pointers::Phase::Ended && pointer.phase != Pointers::Phase::Cancelled;
}
}  // namespace

void BoardGestures::UpdateGestures() {
    UpdatePinchGesture();
    UpdatePointerGesture();
}

// ---- One finger

void BoardGestures::OnPress(PointerEvent& event) {
    glm::vec2 point;
    if (pinch || std::ranges::count_if(ui.pointers.All(), IsDown) > 1 || !ui.ToLocal(node, event.position, point))
        return;
    gliding.Kill();
    gestureMode = Pending;
    activePointerId = event.id;
    pointerDownTime = Now(Clock::Unscaled);
    pointerDownScreenPosition = event.position;
    pressedLineId = TryGetLineAtLocalPoint(point);
}

void BoardGestures::OnRelease(PointerEvent& event) {
    if (gestureMode == None || event.id != activePointerId) return;
    // A wrong tap costs a life: neither a finger that the system took away is one, nor a flick within one frame.
    const bool isCancelled = std::ranges::any_of(ui.pointers.All(), [&](const Pointers::Pointer& pointer) {
        return pointer.id == event.id && pointer.phase == Pointers::Phase::Cancelled;
    });
    if (!isCancelled && !TakesOnlyTaps()) FollowFinger(event.position);
    // FollowFinger was skipped if only taps are taken, so the way is measured again: 30 pixels is
    // no tap even then.
    const bool isFlick = glm::distance(event.position, pointerDownScreenPosition) >= DragStartThresholdPixels;
    const bool isTap = gestureMode == Pending && !isCancelled && !isFlick;
    if (gestureMode == PreviewingDirection)
        Log::Verbose("MatchArrow.BoardView: 结束方向预览，lineId={}", *pressedLineId);
    if (gestureMode == DraggingView) LogPlacement("结束拖拽 view");
    const auto lineId = pressedLineId;
    // Before HandleTap, which thus finds the gesture over; the line was copied because this clears
    // it.
    ResetPointerGestureState();
    if (glm::vec2 point; isTap && ui.ToLocal(node, event.position, point)) HandleTap(lineId, point);
}

void BoardGestures::ResetPointerGestureState() {
    gestureMode = None;
    pressedLineId.reset();
}

std::optional<int32_t> BoardGestures::PreviewLineId() const {
    return gestureMode == PreviewingDirection ? pressedLineId : std::nullopt;
}

std::optional<glm::vec2> BoardGestures::TryGetPointerScreenPosition(int id) const {
    for (const Pointers::Pointer& pointer : ui.pointers.All())
        if (pointer.id == id && IsDown(pointer)) return pointer.position;
    return {};
}

void BoardGestures::UpdatePointerGesture() {
    const auto position = gestureMode == None ? std::nullopt : TryGetPointerScreenPosition(activePointerId);
    if (!position || TakesOnlyTaps()) return;
    // The drag is tried first. Distances are from the press point: at 20 pixels a finger is past
    // the 18 of a long press and short of the 22 of a drag, so it stays Pending and can still be a
    // tap.
    FollowFinger(*position);
    if (gestureMode == Pending && pressedLineId &&
        glm::distance(*position, pointerDownScreenPosition) <= LongPressMovementThresholdPixels &&
        Now(Clock::Unscaled) - pointerDownTime >= LongPressDurationSeconds) {
        gestureMode = PreviewingDirection;
        Log::Verbose("MatchArrow.BoardView: 开始方向预览，lineId={}", *pressedLineId);
    }
}

// A quick finger comes far within a frame. All of its way counts but for what it took to be no tap.
void BoardGestures::FollowFinger(glm::vec2 position) {
    const float moved = glm::distance(position, pointerDownScreenPosition);
    if (gestureMode == Pending && moved >= DragStartThresholdPixels) {
        gestureMode = DraggingView;
        LogPlacement("开始拖拽 view");
        // The drag starts where the threshold was crossed: for a jump of 110 pixels the share is
        // 0.2, and the remaining 88 pan the board.
        pointerLastScreenPosition =
            glm::mix(pointerDownScreenPosition, position, DragStartThresholdPixels / std::max(moved, 1.0f));
    }
    // Both ends are taken in the parent's space, where the anchored position is counted; the
    // node's own space moves along with the drag.
    glm::vec2 from, to;
    if (gestureMode != DraggingView || !ui.ToLocal(*node.Parent(), pointerLastScreenPosition, from) ||
        !ui.ToLocal(*node.Parent(), position, to))
        return;
    node.SetAnchoredPosition(PlaceAfter(to - from));
    // Moves on even where PlaceAfter has clamped, so a finger that turns back at the edge pans at
    // once.
    pointerLastScreenPosition = position;
}

// The board's middle stays in the window.
glm::vec2 BoardGestures::PlaceAfter(glm::vec2 way) const {
    const Box window = node.Parent()->Area();
    return glm::clamp(node.Layout().position + way, window.min, window.max);
}

void BoardGestures::BringIntoView(glm::vec2 point) {
    constexpr float GlideSeconds = 0.25f;
    if (Window().Contains(point)) return;
    gliding.Kill();
    // The way is in the node's space, hence the scale: a point 100 right of the centre at scale 2
    // needs 200 to the left.
    gliding = SlideTo(node, PlaceAfter((Window().Centre() - point) * GetCurrentViewScale()), GlideSeconds);
}

// Undoes the node's position and scale: a window from -400 to 400 with the node at 100 and scale 2
// spans -250 to 150 here.
Box BoardGestures::Window() const {
    const Box window = node.Parent()->Area();
    const glm::vec2 origin(node.Position());
    return {(window.min - origin) / GetCurrentViewScale(), (window.max - origin) / GetCurrentViewScale()};
}

// ---- Zoom

void BoardGestures::UpdatePinchGesture() {
    // Fingers must be inside the window to start a pinch, but may leave it once it runs.
    glm::vec2 fingers[2];
    size_t count = 0;
    for (const Pointers::Pointer& pointer : ui.pointers.All())
        if (count < 2 && IsDown(pointer) && (pinch || ui.Contains(*node.Parent(), pointer.position)))
            fingers[count++] = pointer.position;
    const bool mayZoom = interactionEnabled && !TakesOnlyTaps();
    if (mayZoom && count < 2) DebugZoomMiss();
    if (!mayZoom || count < 2) return EndPinchGesture();

    // At least 1, as the first distance becomes a divisor below.
    const float distance = std::max(1.0f, glm::distance(fingers[0], fingers[1]));
    if (!pinch) {
        pinch = {distance, GetCurrentViewScale()};
        ResetPointerGestureState();
        return Log::Verbose("MatchArrow.BoardView: 开始双指缩放，scale={:.2f}", pinch->startScale);
    }
    // Measured from the start of the pinch, so rounding does not add up: from 200 to 300 pixels at
    // 1.2 gives 1.8.
    Zoom(pinch->startScale * distance / pinch->startDistance);
    // Read back after the clamp: pinching inwards at the smallest scale counts as no zoom.
    pinch->peakScaleDelta = std::max(pinch->peakScaleDelta, std::abs(GetCurrentViewScale() - pinch->startScale));
}

// Two fingers that are no pinch, because one of them is beside the window: said once a second.
void BoardGestures::DebugZoomMiss() {
    bool inside[2];
    size_t count = 0;
    for (const Pointers::Pointer& pointer : ui.pointers.All())
        if (count < 2 && IsDown(pointer)) inside[count++] = ui.Contains(*node.Parent(), pointer.position);
    if (count < 2 || Now(Clock::Unscaled) < nextZoomMissTime) return;
    nextZoomMissTime = Now(Clock::Unscaled) + 1;
    Log::Warning(
        "MatchArrow.BoardView: 缩放入口(pinch)被 IsPointerInsideBoardView 拦截，firstInside={}, secondInside={}",
        inside[0], inside[1]);
}

void BoardGestures::EndPinchGesture() {
    if (!pinch) return;
    // Cleared before UserZoomed, so a listener that resets the view finds no pinch to end again.
    const float peak = std::exchange(pinch, {})->peakScaleDelta;
    Log::Verbose("MatchArrow.BoardView: 结束双指缩放，scale={:.2f}, peakDelta={:.2f}", GetCurrentViewScale(), peak);
    if (peak >= significantZoomScaleDelta) UserZoomed();
}

void BoardGestures::OnWheel(PointerEvent& event) {
    if (pinch || TakesOnlyTaps() || std::abs(event.wheel.y) < 0.001f) return;
    Zoom(GetCurrentViewScale() + event.wheel.y * wheelZoomSpeed);
    UserZoomed();
}

void BoardGestures::SetViewScale(float scale) {
    node.SetScale({glm::vec2(std::clamp(scale, MinViewScale, MaxViewScale)), 1});
}

void BoardGestures::Zoom(float scale) {
    SetViewScale(scale);
    ScaleChanged(GetViewScaleNormalized());
}

void BoardGestures::ResetViewTransform() {
    // A running pinch would otherwise bring its zoom back at the next update; ending it may raise
    // UserZoomed before the view is reset.
    EndPinchGesture();
    ResetPointerGestureState();
    gliding.Kill();
    node.SetAnchoredPosition(initialAnchoredPosition);
    Zoom(MinViewScale);
    LogPlacement("ResetViewTransform 还原视图");
}

void BoardGestures::LogPlacement(std::string_view event) const {
    const glm::vec2 at = node.Layout().position;
    Log::Verbose("MatchArrow.BoardView: {}，anchored=({:.2f}, {:.2f}), scale={:.2f}", event, at.x, at.y,
                 GetCurrentViewScale());
}

}  // namespace MatchArrow
