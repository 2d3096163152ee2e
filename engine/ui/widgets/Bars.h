#pragma once
#include <string>

#include "ui/widgets/Control.h"

namespace engine {

// A track with a coloured part that says how much.
class ProgressBar : public Element {
public:
    float value = 0, least = 0, most = 1;  // beyond its range it stays full or empty
    std::string sprite = "ui/bar";
    Paint color, track;

    float Share() const { return ShareOf(value); }
    // At once, or counted up within some seconds.
    void SetValue(float newValue, float seconds = 0);
    void SetRange(float low, float high);
    ProgressBar();

    bool reverse = false;  // grows from the right
    // A share of the track as it is: above 1 the coloured part goes on beyond the track's end.
    void SetProgress(float share);
    DESCRIBE(ProgressBar, Element, value, least, most, sprite, color, track, reverse)

protected:
    void OnBuilt() override;
    void OnResized() override { Place(); }
    bool OnAnimate(float seconds) override;
    virtual void Place();
    float ShareOf(float amount) const;
    float shown = 0;  // follows the value

private:
    Ref<Image> part;
    bool isBounded = true;
    float from = 0, length = 0, time = 0;
};

// A bar with a knob that follows the finger.
class Slider : public ProgressBar {
public:
    bool whole = false;  // only whole numbers
    bool interactable = true;
    std::string knob = "ui/knob";
    float knobSize = 80;
    Call change;  // with the value

    float Value() const { return value; }
    void SetValue(float newValue);  // tells the listeners
    void SetValueSilently(float newValue);
    Event<float> changed;

    uint8_t Handles() const override { return Press | Drag; }
    bool Touched(glm::vec2 point) const override;
    void OnPress(PointerEvent& event) override;
    void OnRelease(PointerEvent&) override { held = false; }
    void OnDragExpected(PointerEvent& event) override { event.needsThreshold = false; }
    void OnDrag(PointerEvent& event) override;
    DESCRIBE(Slider, ProgressBar, whole, interactable, knob, knobSize, change)

protected:
    void OnBuilt() override;
    void Place() override;

private:
    bool Apply(float newValue);
    void Follow(const PointerEvent& event);
    Ref<Image> handle;
    bool held = false;
};

}  // namespace engine
