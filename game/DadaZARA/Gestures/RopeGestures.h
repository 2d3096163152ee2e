#pragma once
#include <climits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "DadaZARA/Gestures/GestureSnapshot.h"
#include "DadaZARA/Gestures/RopePointerMath.h"
#include "core/Event.h"

namespace DadaZARA {

class RopeWorld;

// The player takes one end, carries it over the board and lets go. A drag ends in one of four ways: the end is placed
// on its drop candidate; it goes back to where it was taken from, and the ropes lie as they did; the whole world is
// restored to the moment of the press; or a reset discards it.
class RopeGestures {
public:
    explicit RopeGestures(RopeWorld& world) : world(world) {}

    // ---- Whether a press may begin one
    bool InteractionEnabled = true;
    bool PointerBlocked = false;            // a developer's panel is under the pointer
    bool IgnoreExternalInputGate = false;   // see RopeInputGate
    bool SandboxProjectionPicking = false;  // handles without a picture are picked at their pin

    // This frame's pointers, from the world's view. An end is slower than a quick finger: one that is let go on its way
    // is put down when it has come to where the finger left, or comes no nearer.
    void UpdateInput();
    // At once, as if it came from there. A world that reads its own input would find an injected finger lost.
    void InjectPointerEvent(const RopePointerEvent& event);
    engine::Event<> PointerFeedback;  // an end was taken, or let go

    bool IsPointerDragging() const { return drag.has_value(); }
    // Its finger has left, and nobody has to do anything for it to land; it also outlasts a pause.
    bool IsFlying() const { return drag && drag->flight; }
    bool IsDragging(const RopeHandle& handle) const { return DraggingHandle() == &handle; }
    RopeHandle* DraggingHandle() const { return drag ? drag->handle : nullptr; }
    int ActivePointerId() const { return drag ? drag->pointerId : INT_MIN; }
    Vec2 DragScreenPosition() const { return dragScreenPosition; }  // stays when the drag has ended
    Vec2 LastPointerPosition() const { return lastPointerPosition; }

    // ---- Ending it from outside
    void CancelActiveGesture(std::string_view reason = "cancel");  // the end goes back
    void RecoverImmediately(std::string_view reason);              // the world is restored
    void DiscardGestureForReset();
    // Why the last drag did not place its end: one of those reasons, "ui-blocked", "pointer-cancel", "touch-lost",
    // "exception", "no-candidate", or "invalid:" and a DropReason. The second is set when it could not go back either.
    std::string LastCancelReason, LastReturnFallback;
    static std::string_view ReturnReasonText(std::string_view reason);

    // Enlarges the dragged end and its partner, and marks them.
    void ApplySelection();

private:
    // Of an end whose finger has left before it came there; an end has a greatest speed.
    struct Flight {
        Vec2 leftAt;               // on the screen
        float way = LargestFloat;  // the least that was left so far
        float stoodFor = 0;        // seconds since then
    };
    struct Drag {
        RopeHandle *handle, *partner;
        int pointerId;
        std::string originSocketId;
        Vec3 grabOffset;  // from where the press met the handle's plane to its pin
        Vec3 scale, partnerScale;
        GestureSnapshot snapshot;
        std::optional<Flight> flight = {};
    };

    void Hear(const RopePointerEvent& event);
    bool IsTooEarly(Vec2 point) const;
    void ProcessPointerEvent(const RopePointerEvent& event);
    void Press(const RopePointerEvent& event);
    bool IsBlocked(Vec2 point) const;
    bool CanStartGesture(Vec2 point) const;
    void StartDrag(RopeHandle& handle, int pointerId, Vec2 point);
    void UpdateDrag(Vec2 point);
    bool GetsThere();
    void FinishDrag(Vec2 point);
    void CommitDrag();
    void ReturnDragToOrigin(std::string_view reason);
    std::string ReturnFault();
    void RestoreGestureSnapshot();
    GestureSnapshot EndDrag();
    void ShowGestureResult(std::string_view text);

    RopeWorld& world;
    std::optional<Drag> drag;
    Vec2 dragScreenPosition{0}, lastPointerPosition{0};
    std::vector<RopePointerEvent> pointerEvents;
    // From a press for an end while one flies or comes down; heard in their order once that has landed.
    std::vector<RopePointerEvent> early;
};

}  // namespace DadaZARA
