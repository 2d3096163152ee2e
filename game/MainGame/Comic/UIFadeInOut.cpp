/*
 * Fades a node through its CanvasGroup, its Graphic or both, starting whenever the node is
 * enabled. Both directions share one tween, and fading out ends by deactivating the node, so the
 * next activation fades in again.
 */
#include "MainGame/Comic/UIFadeInOut.h"

#include "core/Log.h"
#include "ui/Canvas.h"
#include "ui/Graphic.h"

namespace MainGame {

REGISTER(UIFadeInOut)

void UIFadeInOut::OnCreated() {
    FindTargets();
    if (!image && !canvasGroup)
        Log::Warning("[UIFadeInOut] {} 上既没有图像也没有 CanvasGroup，渐变不会生效", node.Name());
}

void UIFadeInOut::OnEnabled() {
    SetAlpha(showImmediately ? 1 : 0);
    if (!showImmediately) StartFadeTo(1);
}

void UIFadeInOut::ShowImmediately() {
    showImmediately = true;
    FindTargets();
    fadeTween.Kill();
    SetAlpha(1);
}

void UIFadeInOut::FadeOut() {
    // With nothing to fade, the node is hidden at once.
    if (!image && !canvasGroup) return Hide();
    StartFadeTo(0);
    fadeTween.OnCompleted(this, &UIFadeInOut::Hide);
}

void UIFadeInOut::FindTargets() {
    image = node.Get<Graphic>();
    canvasGroup = node.Get<CanvasGroup>();
}

float UIFadeInOut::Alpha() const {
    return canvasGroup ? canvasGroup->Alpha() : image ? image->color.ToVector().a : 1;
}

void UIFadeInOut::SetAlpha(float alpha) {
    // By default a picture beside a group is left alone, as the group's alpha already dims it.
    if (image && (!canvasGroup || !preferCanvasGroup)) image->SetAlpha(alpha);
    if (canvasGroup) canvasGroup->SetAlpha(alpha);
}

void UIFadeInOut::StartFadeTo(float target) {
    // The new fade starts from the alpha reached so far, so a fade that is interrupted turns back
    // without a jump.
    fadeTween.Kill();
    fadeTween =
        Tween::FromTo(*this, [](UIFadeInOut& it, float alpha) { it.SetAlpha(alpha); }, Alpha(), target, fadeDuration);
}

void UIFadeInOut::Hide() {
    node.SetActive(false);
}

}  // namespace MainGame
