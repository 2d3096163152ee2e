#pragma once
#include <optional>

#include "motion/Tween.h"
#include "ui/Element.h"

namespace MatchArrow {
using namespace engine;

enum class InteractionGestureMode : int32_t { None, Pending, DraggingView, PreviewingDirection };

// Fingers and wheel on a board that is seen through its parent, a window with a mask. It pans and zooms its node
// itself; what a tap or a long press means is the board's business.
class BoardGestures : public Element {
public:
    static constexpr float MinViewScale = 1, MaxViewScale = 2;
    static constexpr double LongPressDurationSeconds = 0.35;
    static constexpr float LongPressMovementThresholdPixels = 18, DragStartThresholdPixels = 22;

    Event<> UserZoomed;         // after a pinch that was more than a tremble, and for every notch of the wheel
    Event<float> ScaleChanged;  // by anything but SetViewScaleNormalized; 0 to 1

    void SetInteractionEnabled(bool enabled) { interactionEnabled = enabled; }
    float GetCurrentViewScale() const { return node.Scale().x; }
    float GetViewScaleNormalized() const { return GetCurrentViewScale() - MinViewScale; }
    void SetViewScaleNormalized(float share) { SetViewScale(MinViewScale + share); }
    void ResetViewTransform();

    uint8_t Handles() const override { return Press | Wheel; }
    bool Touched(glm::vec2) const override { return interactionEnabled; }  // the whole window, however it is panned
    void OnPress(PointerEvent& event) override;
    void OnRelease(PointerEvent& event) override;
    void OnWheel(PointerEvent& event) override;

    DESCRIBE(BoardGestures, Element, wheelZoomSpeed, significantZoomScaleDelta)

protected:
    // Points are those of the node's own space. The line of a tap is the one under the press.
    virtual std::optional<int32_t> TryGetLineAtLocalPoint(glm::vec2 point) const = 0;
    virtual void HandleTap(std::optional<int32_t> lineId, glm::vec2 releasePoint) = 0;
    virtual bool TakesOnlyTaps() const = 0;

    void OnBuilt() override { initialAnchoredPosition = node.Layout().position; }
    void UpdateGestures();
    void ResetPointerGestureState();
    std::optional<int32_t> PreviewLineId() const;  // the line that is being held
    Box Window() const;                            // in the node's own space
    void BringIntoView(glm::vec2 point);           // it glides there, unless a finger takes hold of it
    bool interactionEnabled = true;

private:
    struct Pinch {
        float startDistance, startScale, peakScaleDelta = 0;
    };
    std::optional<glm::vec2> TryGetPointerScreenPosition(int id) const;
    void UpdatePinchGesture();
    void EndPinchGesture();
    void DebugZoomMiss();
    void UpdatePointerGesture();
    void FollowFinger(glm::vec2 position);
    glm::vec2 PlaceAfter(glm::vec2 way) const;
    void SetViewScale(float scale);
    void Zoom(float scale);
    void LogPlacement(std::string_view event) const;

    float wheelZoomSpeed = 0.15f, significantZoomScaleDelta = 0.1f;

    glm::vec2 initialAnchoredPosition{0};
    InteractionGestureMode gestureMode = InteractionGestureMode::None;
    int activePointerId = 0;
    double pointerDownTime = 0;
    glm::vec2 pointerDownScreenPosition{0}, pointerLastScreenPosition{0};
    std::optional<int32_t> pressedLineId;
    std::optional<Pinch> pinch;
    Tween gliding;
    double nextZoomMissTime = 0;
};

}  // namespace MatchArrow
