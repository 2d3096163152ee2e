#pragma once
#include <vector>

#include "ReZazerove/Engine.h"
#include "motion/Tween.h"
#include "ui/Canvas.h"
#include "ui/widgets/Control.h"

namespace ReZazerove {

// Moves a drawer through its places, one with each call, round and round.
class DrawerSwitcher : public Element {
public:
    Ref<Node> drawer;
    std::vector<glm::vec2> positions;  // of the drawer in its parent, from its anchors where it has any
    float switchDuration = 0.3f;       // seconds; below 0.01 at once
    Ease switchEase = Ease::InBack;
    Ref<CanvasGroup> canvasGroup;  // takes no touches while the drawer moves

    void SwitchDrawer();  // on to the next place; not while it moves
    int CurrentIndex() const { return currentIndex; }
    Event<int> OnSwitchAction;  // it has arrived
    DESCRIBE(DrawerSwitcher, Element, drawer, positions, switchDuration, switchEase, canvasGroup, SwitchDrawer)

protected:
    virtual void OnSwitch();  // to the place `currentIndex`

private:
    void Arrived() { OnSwitchAction(currentIndex); }
    void SetLocked(bool value);
    int currentIndex = -1;
    Tween switchTween;
};

// With a button that shows which way it goes next.
class UIDrawerSwitcher : public DrawerSwitcher {
public:
    Ref<Button> switchButton;
    std::vector<SpriteRef> buttonSprites;  // one for each place
    DESCRIBE(UIDrawerSwitcher, DrawerSwitcher, switchButton, buttonSprites)

protected:
    void OnBuilt() override;
    void OnSwitch() override;
};

}  // namespace ReZazerove
