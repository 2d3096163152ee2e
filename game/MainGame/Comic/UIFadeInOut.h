#pragma once
#include "MainGame/MainGame.h"
#include "core/Component.h"
#include "motion/Tween.h"

namespace engine {
class CanvasGroup;
class Graphic;
}  // namespace engine

namespace MainGame {

// Fades its node in whenever it becomes active: a panel of a comic.
class UIFadeInOut : public Component {
public:
    float fadeDuration = 0.5f;
    bool preferCanvasGroup = true;  // off: a picture fades along with the group on its node

    void ShowImmediately();  // now and from now on
    void FadeOut();          // and deactivates the node
    DESCRIBE(UIFadeInOut, Component, fadeDuration, preferCanvasGroup, ShowImmediately, FadeOut)

protected:
    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override { fadeTween.Kill(); }

private:
    void FindTargets();
    float Alpha() const;
    void SetAlpha(float alpha);
    void StartFadeTo(float target);
    void Hide();

    Ref<Graphic> image;
    Ref<CanvasGroup> canvasGroup;
    Tween fadeTween;
    bool showImmediately = false;
};

}  // namespace MainGame
