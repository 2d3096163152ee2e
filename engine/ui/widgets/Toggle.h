#pragma once
#include <string>
#include <vector>

#include "ui/widgets/Control.h"

namespace engine {

class ToggleGroup;

// On or off: ticks, switches, tabs. `sprite` is its look when off, `onSprite` when on; a `knob` slides across a switch.
// The node `mark` shows only while it is on.
class Toggle : public Control {
public:
    bool on = false;
    std::string onSprite, knob;
    Paint onColor, offTextColor;  // of the sprite that is on, of words while off
    std::string offTextStyle;     // none: the same
    Ref<Node> mark;
    Ref<ToggleGroup> group;  // none: the nearest one above, if there is one
    Call change;             // with "true" or "false"

    bool On() const { return on; }
    void SetOn(bool value);          // tells the listeners
    void SetOnSilently(bool value);  // for what only shows a state
    Event<bool> changed;

    void OnClick(PointerEvent&) override;
    DESCRIBE(Toggle, Control, on, onSprite, knob, onColor, offTextColor, offTextStyle, mark, group, change)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnResized() override;
    void OnDisabled() override;
    bool OnAnimate(float seconds) override;
    void ShowState() override;

private:
    friend class ToggleGroup;
    bool Apply(bool value);
    void PlaceKnob();
    Ref<Image> slider;
    float slid = 0;
    Color onTextColor;
};

// Of its toggles at most one is on; switching one on takes the others off. Put it on a node above them.
class ToggleGroup : public Element {
public:
    bool allowsNone = false;  // the one that is on may be switched off by a tap
    Toggle* Chosen() const;
    int ChosenPlace() const;  // among its toggles in the order of the tree; -1 for none
    Event<Toggle*> changed;   // none when all are off
    DESCRIBE(ToggleGroup, Element, allowsNone)

private:
    friend class Toggle;
    std::vector<Toggle*> Members() const;
};

}  // namespace engine
