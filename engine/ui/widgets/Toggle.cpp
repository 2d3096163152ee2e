/*
 * Switches between on and off, alone or as one of a group, and shows the state by sprite, colours,
 * mark and sliding knob. Both setters go through Apply, which changes state and look but tells
 * nobody; SetOn then calls the listeners, SetOnSilently does not. A group keeps no list: it
 * searches its subtree whenever its members are needed.
 */
#include "ui/widgets/Toggle.h"

#include <algorithm>

#include "core/Application.h"
#include "ui/Interface.h"

namespace engine {

void Toggle::OnBuilt() {
    onTextColor = textColor;
    Control::OnBuilt();
    if (!knob.empty()) {
        Image& image = PartOf<Image>(node, "knob");
        image.hit = false;
        image.SetSprite(knob);
        slider = &image;
        // The knob starts at its end and does not slide there when the screen opens.
        slid = on;
    }
    ShowState();
    PlaceKnob();
}

void Toggle::OnEnabled() {
    // A group that was given explicitly is kept, even if another lies nearer above.
    if (!group) group = node.InAncestors<ToggleGroup>();
}

void Toggle::OnResized() {
    Control::OnResized();
    PlaceKnob();
}

void Toggle::OnDisabled() {
    Control::OnDisabled();
    slid = on;
    PlaceKnob();
}

void Toggle::PlaceKnob() {
    if (!slider || !slider->Shown()) return;
    // Round ends meet: at rest the knob's middle lies over the middle of the switch's half circle.
    const glm::vec2 size = slider->Shown()->size;
    // A switch of 120 by 60 gives 60 - 30 + 2 = 32: the knob lies at -32 when off, at 32 when on.
    const float way = node.Size().x / 2 - node.Size().y / 2 + 2;
    slider->node.SetLayout({.position = {glm::mix(-way, way, slid), 0}, .size = size});
}

void Toggle::ShowState() {
    // First the base, since what follows reads `disabledLook` and replaces the sprite chosen
    // there.
    Control::ShowState();
    if (Background() && !onSprite.empty()) {
        if (on && !(disabledLook && !disabledSprite.empty())) Background()->SetSprite(onSprite);
    }
    if (Background()) Background()->SetColor(on ? onColor : spriteColor);
    // Without an `offTextStyle` words and icon are left alone, so `offTextColor` has no effect
    // then.
    if (Label* words = FaceLabel(); words && !disabledLook && !offTextStyle.empty()) {
        words->SetColor(on ? onTextColor : static_cast<Color>(offTextColor));
        words->SetTextStyle(on ? textStyle : offTextStyle);
    }
    if (Image* sign = FaceIcon();
        sign && !disabledLook && !offTextStyle.empty() && sign->Shown() && sign->Shown()->tintable)
        sign->SetColor(on ? onTextColor : static_cast<Color>(offTextColor));
    if (mark) mark->SetActive(on);
}

bool Toggle::OnAnimate(float seconds) {
    const bool sinks = Control::OnAnimate(seconds);
    const float wanted = on ? 1 : 0, step = seconds * 8;
    // The whole way takes an eighth of a second. The clamp lets the last step land exactly on the
    // end, so the comparison below can stop the animation.
    slid += std::clamp(wanted - slid, -step, step);
    PlaceKnob();
    return sinks || slid != wanted;
}

bool Toggle::Apply(bool value) {
    if (on == value) return false;
    on = value;
    if (!Running())
        slid = on;
    else if (slider)
        Animate();
    ShowState();
    PlaceKnob();
    return true;
}

void Toggle::SetOnSilently(bool value) {
    if (!Apply(value) || !value || !group) return;
    for (Toggle* other : group->Members())
        if (other != this) other->Apply(false);
}

void Toggle::SetOn(bool value) {
    if (!Apply(value)) return;
    // Taken before any listener runs, as one of them may give this toggle another group.
    const Ref<ToggleGroup> shared = group;
    // The others hear first that they are off: whoever listens to all finds one on at the end.
    if (shared && value)
        for (Toggle* other : shared->Members())
            if (other != this && other->Apply(false)) other->changed(false);
    changed(value);
    if (change) {
        Call call = change;
        // "Note" becomes "Note(true)", while a call that brings its own arguments stays as
        // written.
        if (call.text.find('(') == std::string::npos) call.text += value ? "(true)" : "(false)";
        call();
    }
    if (shared) shared->changed(shared->Chosen());
}

void Toggle::OnClick(PointerEvent&) {
    if (!Interactable()) return;
    Used();
    if (on && group && !group->allowsNone) return;
    SetOn(!on);
}

std::vector<Toggle*> ToggleGroup::Members() const {
    std::vector<Toggle*> members;
    node.EachInSubtree<Toggle>([&](Toggle& toggle) {
        // Toggles below that belong to another group, such as a nested one, are left out.
        if (toggle.group == this) members.push_back(&toggle);
    });
    return members;
}

Toggle* ToggleGroup::Chosen() const {
    for (Toggle* toggle : Members())
        if (toggle->on) return toggle;
    return nullptr;
}

int ToggleGroup::ChosenPlace() const {
    const auto members = Members();
    const auto chosen = std::find_if(members.begin(), members.end(), [](const Toggle* toggle) { return toggle->on; });
    return chosen == members.end() ? -1 : static_cast<int>(chosen - members.begin());
}

REGISTER(Toggle, ToggleGroup)

}  // namespace engine
