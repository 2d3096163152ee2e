/*
 * Lays the content's children out as pages in a row and moves the content so that one fills the
 * view. Choose checks and records the index and raises OnSwitch; SwitchTo then turns there with a
 * tween, while SetIndex jumps. The end of a drag picks a page and goes through SwitchTo too.
 */
#include "ReZazeroveUI/Widgets/SwitchScrollRect.h"
#include "core/Changes.h"
#include "core/Log.h"

#include <algorithm>
#include <cmath>

namespace ReZazerove {

static constexpr float TurnSeconds = 0.2f;  // for a turn
static constexpr float Flick = 0.2f;        // of a page: so far turns to the next

void SwitchScrollRect::OnBuilt() {
    ScrollView::OnBuilt();
    horizontal = direction == SwitchDirection::Horizontal;
    vertical = !horizontal;
    OnResized();
}

glm::vec2 SwitchScrollRect::PlaceOf(int index) const {
    glm::vec2 place(0);
    // The content moves against the order of its pages: page 2 of a view 500 wide needs it at
    // -1000.
    place[Axis()] = -node.Size()[Axis()] * static_cast<float>(index);
    return place;
}

void SwitchScrollRect::OnResized() {
    if (!Content()) return;
    // A running turn aims at a place that was worked out for the old size.
    turning.Kill();
    const RectLayout page{
        .anchorMin = {0, 0}, .anchorMax = {0, 0}, .pivot = {0, 0}, .position = {0, 0}, .size = node.Size()};
    RectLayout all = page;
    all.size[Axis()] *= static_cast<float>(std::max(1, PageCount()));
    all.position = PlaceOf(currentIndex);
    Content()->SetLayout(all);
    for (int index = 0; index < PageCount(); ++index) {
        RectLayout own = page;
        own.position = -PlaceOf(index);
        Content()->Children()[static_cast<size_t>(index)]->SetLayout(own);
    }
}

bool SwitchScrollRect::Choose(int index) {
    if (index < 0 || index >= PageCount()) return Log::Error("SwitchScrollRect: Index out of range"), false;
    // Choosing the current page raises nothing but still succeeds, so the content is brought back
    // to it.
    if (Changes(currentIndex, index)) OnSwitch(index);
    return true;
}

Tween SwitchScrollRect::SwitchTo(int index) {
    if (!Choose(index)) return {};
    Stop();
    turning.Kill();
    turning = Tween::To(
        *this, [](SwitchScrollRect& it) { return it.Corner(); },
        [](SwitchScrollRect& it, glm::vec2 corner) { it.MoveTo(corner); }, PlaceOf(currentIndex), TurnSeconds);
    return turning.SetEase(Ease::OutQuad);
}

void SwitchScrollRect::SetIndex(int index) {
    if (!Choose(index)) return;
    Stop();
    turning.Kill();
    MoveTo(PlaceOf(currentIndex));
}

void SwitchScrollRect::OnDragBegin(PointerEvent& event) {
    const glm::vec2 way = glm::abs(event.position - event.pressPosition);
    // Only a drag along the pages breaks off a turn.
    if (way[Axis()] > way[1 - Axis()]) turning.Kill();
    ScrollView::OnDragBegin(event);
}

// A swipe past the middle of a page ends on the page that shows most, a shorter flick turns one page.
void SwitchScrollRect::OnDragEnd(PointerEvent& event) {
    ScrollView::OnDragEnd(event);
    if (PageCount() == 0) return;
    // The bound of -1 avoids dividing by 0 in a view without size.
    const float place = Corner()[Axis()] / std::min(-1.0f, PlaceOf(1)[Axis()]);  // in pages
    const auto bounded = [&](int index) { return std::clamp(index, 0, PageCount() - 1); };
    const float moved = place - static_cast<float>(currentIndex);
    const int nearest = bounded(static_cast<int>(std::nearbyint(place)));
    // From page 1, letting go at 1.3 is nearest to 1 but past Flick, so page 2 follows; at 1.1 it
    // falls back to page 1.
    const int next = std::abs(moved) > Flick ? currentIndex + (moved > 0 ? 1 : -1) : currentIndex;
    SwitchTo(nearest == currentIndex ? bounded(next) : nearest);
}

void SwitchScrollRect::OnDisabled() {
    ScrollView::OnDisabled();
    turning.Kill();
    // A turn cut short would leave the content between two pages.
    MoveTo(PlaceOf(currentIndex));
}

REGISTER(SwitchScrollRect)

}  // namespace ReZazerove
