/*
 * Draws a value as a coloured part on a track, and in a Slider lets a knob change it. Setters
 * write `value` and bring `shown` along, at once or frame by frame through OnAnimate. Place then
 * turns `shown` into the layout of the part and, overridden in Slider, of the knob. Pointer events
 * go through Follow to Slider::SetValue, which tells the listeners if the value really changed.
 */
#include "ui/widgets/Bars.h"

#include <algorithm>
#include <cmath>

#include "core/Application.h"
#include "motion/Easing.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"

namespace engine {

ProgressBar::ProgressBar() {
    const Theme& theme = Application::Current().Service<Theme>();
    color = theme.FindColor("success").value_or(color);
    track = theme.FindColor("track").value_or(track);
}

void ProgressBar::OnBuilt() {
    Image& back = node.GetOrAdd<Image>();
    back.hit = false;
    back.SetSprite(sprite);
    back.SetColor(track);
    Image& front = PartOf<Image>(node, "part");
    front.hit = false;
    front.SetSprite(sprite);
    front.SetColor(color);
    part = &front;
    shown = value;
    Place();
}

void ProgressBar::Place() {
    // Setters and resizing may come before OnBuilt has made the part; OnBuilt ends with Place and
    // so catches up.
    if (!part) return;
    // Never narrower than its own round ends, but gone at nothing. In whole steps: nobody sees a part of one, and a bar
    // that shrinks for a minute would have the screen drawn in every frame.
    const float share = ShareOf(shown), height = node.Size().y;
    // On a track 400 wide and 20 high, a share of 0.33 gives 132, while 0.01 gives 4 and is raised
    // to 20.
    const float width = std::max(height, std::round(node.Size().x * share));
    part->node.SetActive(share > 0);
    const float start = reverse ? 1 : 0;
    part->node.SetLayout({.anchorMin = {start, 0},
                          .anchorMax = {start, 1},
                          .pivot = {start, 0.5f},
                          .position = {0, 0},
                          .size = {width, 0}});
}

float ProgressBar::ShareOf(float amount) const {
    // An empty or reversed range counts as share 0, which also avoids dividing by zero.
    const float share = most > least ? (amount - least) / (most - least) : 0;
    return isBounded ? glm::clamp(share, 0.0f, 1.0f) : share;
}

void ProgressBar::SetProgress(float share) {
    // SetValue turns the bounds on again, so they are lifted after it and the part is placed a
    // second time. With a range of 0 to 10, a share of 1.2 stores 12 and draws 1.2 tracks.
    SetValue(glm::mix(least, most, share));
    isBounded = false;
    Place();
}

void ProgressBar::SetValue(float newValue, float seconds) {
    value = newValue;
    isBounded = true;
    if (seconds <= 0 || !Running()) {
        shown = value;
        time = length = 0;
        return Place();
    }
    // Starts from what is seen, not from the former value, so a new call midway goes on without a
    // jump. `value` itself is already the new one.
    from = shown;
    time = 0;
    length = seconds;
    Animate();
}

void ProgressBar::SetRange(float low, float high) {
    least = low;
    most = high;
    Place();
}

bool ProgressBar::OnAnimate(float seconds) {
    if (time >= length) return false;
    time = std::min(length, time + seconds);
    // From 0 to 100, half the time shows 87.5, since OutCubic is fast at first.
    shown = glm::mix(from, value, Evaluate(Ease::OutCubic, time / length));
    Place();
    return time < length;
}

// ---- Slider

void Slider::OnBuilt() {
    // The knob comes first because ProgressBar::OnBuilt ends in the virtual Place, which needs
    // `handle` to put the knob where the value is.
    Image& image = PartOf<Image>(node, "knob");
    image.hit = false;
    image.SetSprite(knob);
    handle = &image;
    ProgressBar::OnBuilt();
    image.node.SetPlace(-1);
}

void Slider::Place() {
    ProgressBar::Place();
    if (!handle) return;
    const float share = reverse ? 1 - ShareOf(shown) : ShareOf(shown);
    handle->node.SetLayout({.anchorMin = {share, 0.5f}, .anchorMax = {share, 0.5f}, .size = glm::vec2(knobSize)});
}

bool Slider::Apply(float newValue) {
    if (whole) newValue = std::nearbyint(newValue);
    // The upper limit is kept from falling below `least`, as std::clamp demands; a reversed range
    // yields `least`.
    newValue = std::clamp(newValue, least, std::max(least, most));
    const bool moved = newValue != value;
    ProgressBar::SetValue(newValue);
    return moved;
}

void Slider::SetValueSilently(float newValue) {
    Apply(newValue);
}

void Slider::SetValue(float newValue) {
    if (!Apply(newValue)) return;
    changed(value);
    if (!change) return;
    // Works on a copy, so the stored call stays without an argument and takes the new value next
    // time. A text that has its own bracket is called as it stands.
    Call call = change;
    if (call.text.find('(') == std::string::npos) call.text += "(" + TypeOf<float>().print(&value) + ")";
    call();
}

bool Slider::Touched(glm::vec2 point) const {
    const Box area = node.Area();
    const glm::vec2 away = glm::abs(point - area.Centre()), half = area.Size() * 0.5f;
    // With a knob of 80 on a track 20 high, touches count up to 40 beyond each end and 48 above
    // and below the middle.
    return away.x < half.x + knobSize / 2 && away.y < std::max(half.y, std::max(48.0f, knobSize / 2));
}

void Slider::Follow(const PointerEvent& event) {
    glm::vec2 point;
    if (!held || !ui.ToLocal(node, event.position, point)) return;
    const Box area = node.Area();
    const float share = glm::clamp((point.x - area.min.x) / std::max(1.0f, area.Size().x), 0.0f, 1.0f);
    SetValue(glm::mix(least, most, reverse ? 1 - share : share));
}

void Slider::OnPress(PointerEvent& event) {
    // Decided once for the whole drag: Follow asks for `held` alone until the release clears it.
    held = interactable && InteractableAt(node);
    Follow(event);
}

void Slider::OnDrag(PointerEvent& event) {
    Follow(event);
}

REGISTER(ProgressBar, Slider)

}  // namespace engine
