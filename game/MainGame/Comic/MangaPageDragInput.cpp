/*
 * Turns the pointer events of one finger into a page drag for the comic. OnPress picks the finger
 * and asks the player once whether it takes input; the later events are checked against that
 * answer. A drag begins only if the player accepts it, and from then on movement and end are
 * passed along.
 */
#include "MainGame/Comic/MangaPageDragInput.h"

#include "MainGame/Comic/MangaSequencePlayer.h"

namespace MainGame {

REGISTER(MangaPageDragInput)

void MangaPageDragInput::ResetGesture() {
    pointerId.reset();
    pressAllowed = dragging = false;
}

void MangaPageDragInput::OnPress(PointerEvent& event) {
    if (pointerId) return;
    pointerId = event.id;
    pressAllowed = Player && Player->CanAcceptInput();
}

void MangaPageDragInput::OnRelease(PointerEvent& event) {
    const bool followed = pointerId == event.id;
    if (!followed || !pressAllowed || dragging) event.mayClick = false;
    // During a drag the finger is kept, since OnDragEnd must still recognise it to end the drag.
    if (followed && !dragging) ResetGesture();
}

void MangaPageDragInput::OnDragBegin(PointerEvent& event) {
    event.mayClick = false;
    const glm::vec2 way = glm::abs(event.position - event.pressPosition);
    // 30 across and 20 up counts as a swipe; 20 across and 30 up does not.
    if (pointerId == event.id && pressAllowed && Player && way.x > way.y)
        dragging = Player->BeginPageDrag(event.pressPosition);
}

void MangaPageDragInput::OnDrag(PointerEvent& event) {
    if (dragging && pointerId == event.id && Player) Player->DragPage(event.position);
}

void MangaPageDragInput::OnDragEnd(PointerEvent& event) {
    if (pointerId != event.id) return;
    if (dragging && Player) Player->EndPageDrag();
    ResetGesture();
}

void MangaPageDragInput::OnDisabled() {
    if (Player) Player->CancelDrag();
    ResetGesture();
}

}  // namespace MainGame
