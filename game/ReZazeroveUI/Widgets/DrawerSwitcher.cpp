/*
 * Steps a drawer through a list of positions and tells listeners when it arrives. SwitchDrawer
 * advances the index and leaves the moving to the virtual OnSwitch; whether a tween runs
 * afterwards decides if arrival is reported at once or on completion. An override must therefore
 * still call the base, as the version with a button does before it changes its sprite.
 */
#include "ReZazeroveUI/Widgets/DrawerSwitcher.h"

#include "core/Log.h"
#include "motion/NodeTweens.h"

namespace ReZazerove {

void DrawerSwitcher::SwitchDrawer() {
    if (!drawer || positions.empty()) return Log::Warning("DrawerSwitcher 配置有误");
    if (switchTween.Running()) return;
    // The index starts at -1, so the first call leads to position 0; three positions then give 0,
    // 1, 2, 0.
    currentIndex = (currentIndex + 1) % static_cast<int>(positions.size());
    OnSwitch();
    if (!switchTween.Running()) return Arrived();
    SetLocked(true);
    switchTween.OnCompleted(this, &DrawerSwitcher::Arrived).OnEnded(this, [this] { SetLocked(false); });
}

void DrawerSwitcher::OnSwitch() {
    const glm::vec2 place = positions[static_cast<size_t>(currentIndex)];
    // Positions hold only x and y, so the drawer keeps its own depth.
    const glm::vec3 point(place, drawer->Position().z);
    if (switchDuration < 0.01f)
        drawer->HasRect() ? drawer->SetAnchoredPosition(place) : drawer->SetPosition(point);
    else
        switchTween =
            (drawer->HasRect() ? SlideTo(*drawer, place, switchDuration) : MoveTo(*drawer, point, switchDuration))
                .SetEase(switchEase);
}

void DrawerSwitcher::SetLocked(bool value) {
    if (canvasGroup) canvasGroup->locked = value;
}

void UIDrawerSwitcher::OnBuilt() {
    if (switchButton) switchButton->clicked.AddOnce({this, &UIDrawerSwitcher::SwitchDrawer});
}

void UIDrawerSwitcher::OnSwitch() {
    DrawerSwitcher::OnSwitch();
    Image* image = switchButton ? switchButton->node.Get<Image>() : nullptr;
    if (!image) return;
    const auto index = static_cast<size_t>(CurrentIndex());
    if (index >= buttonSprites.size()) Log::Warning("UIDrawerSwitcher 按钮精灵配置有误");
    // Without a sprite for this place null is passed, so that the previous place's sprite is not
    // set again.
    image->SetOverride(index < buttonSprites.size() ? buttonSprites[index] : nullptr);
    image->TakeNativeSize();
}

REGISTER(DrawerSwitcher, UIDrawerSwitcher)

}  // namespace ReZazerove
