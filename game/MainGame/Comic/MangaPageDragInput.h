#pragma once
#include <optional>

#include "MainGame/MainGame.h"
#include "ui/Element.h"

namespace MainGame {

class MangaSequencePlayer;

// Beside a comic's button: follows one finger, hands a sideways swipe to the comic, and keeps the button from clicking
// after a swipe, for a second finger, and for a press that began while the comic was busy.
class MangaPageDragInput : public Element {
public:
    Ref<MangaSequencePlayer> Player;
    void ResetGesture();

    uint8_t Handles() const override { return Press | Drag; }
    void OnPress(PointerEvent& event) override;
    void OnRelease(PointerEvent& event) override;
    void OnDragBegin(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnDragEnd(PointerEvent& event) override;
    DESCRIBE(MangaPageDragInput, Element)

protected:
    void OnDisabled() override;

private:
    std::optional<int> pointerId;
    bool pressAllowed = false, dragging = false;
};

}  // namespace MainGame
